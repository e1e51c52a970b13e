// Uploads and downloads, from the request to the end. They run in the order in which they were asked for, and
// each is one of its own, whatever its invoke id.
//
// Meanwhile the data set takes neither entries nor parameters of the frame. The frame and the user interfaces
// hear of the end when it does again. Whoever has cancelled a transfer hears only that its progress isn't
// shown any more, unless it has succeeded all the same.
#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <string_view>
#include <vector>

class CDTMBaseImpl;
class CDeviceWork;
class COfflineEdits;
class CRequestQueue;
class IDeviceModel;

class CTransfers {
  public:
    // `onEnd` hears of the end of each that has run, before the frame does.
    CTransfers(CDTMBaseImpl& frame, IDeviceModel& model, CRequestQueue& queue, CDeviceWork& device,
               COfflineEdits& edits, std::function<void(bool hasSucceeded)> onEnd)
        : frame_(frame), model_(model), queue_(queue), device_(device), edits_(edits), onEnd_(onEnd) {}

    // False: the user wants to keep what he has entered, or the queue takes nothing.
    bool RequestUpload(std::u16string_view invokeId);
    bool RequestDownload(std::u16string_view invokeId);
    void Cancel(std::u16string_view invokeId);  // all that have it
    bool AreThereAny();                         // that wait or run

  private:
    struct Direction;
    struct Transfer;

    bool Request(const Direction& direction, std::u16string_view invokeId);
    void Perform(Transfer& transfer);
    void Upload(Transfer& transfer);
    void Download(Transfer& transfer);
    void End(const std::shared_ptr<Transfer>& ending, bool wasTaken);
    bool Remove(const std::shared_ptr<Transfer>& transfer);

    CDTMBaseImpl& frame_;
    IDeviceModel& model_;
    CRequestQueue& queue_;
    CDeviceWork& device_;
    COfflineEdits& edits_;
    const std::function<void(bool hasSucceeded)> onEnd_;

    std::mutex lock_;  // nobody is called while it is held
    std::vector<std::shared_ptr<Transfer>> transfers_;
};
