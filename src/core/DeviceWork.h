// What the DTM does with its device, on its worker: transfers, the values that a user interface shows and
// changes online, and printing. The frame and the user interfaces hear of it.
//
// No setting goes to a device whose identity hasn't been accepted since the connection was made.
#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

class CDTMBaseImpl;
class CHartAccessSynchron;
class CPrimitiveParameter;
class CRequestQueue;
class IDeviceModel;
class IVirtualMemory;
class Location;
enum class MemoryKind;

class CDeviceWork {
  public:
    CDeviceWork(CDTMBaseImpl& frame, IDeviceModel& model, CHartAccessSynchron& access,
                const CRequestQueue& queue)
        : frame_(frame), model_(model), access_(access), queue_(queue) {}

    // The end goes to the frame under the request's invoke id.
    void Upload(std::u16string_view invokeId);
    void Download(std::u16string_view invokeId);
    void TellUploadFailed(std::u16string_view invokeId, bool wasTaken);  // of one that never ran
    void TellDownloadFailed(std::u16string_view invokeId, bool wasTaken);

    // For the online user interface; without communication they do nothing.
    void PrepareOnlineAccess();
    void ReadParameter(int32_t id);
    void WriteParameter(int32_t id);
    void ExecuteCommand(std::u16string_view command);  // a CommandIdentifier document
    void ExecutePreEditAction(MemoryKind memoryKind, std::u16string_view listOfControls);
    void ExecutePostEditAction(MemoryKind memoryKind, int32_t parameterId);
    void ApplyModifedOnlineParameters();

    std::u16string Print(std::u16string_view functionCall);
    void CloseConnection();

    // Whose identity was accepted, and what the online values say, holds for one connection.
    void ForgetDevice();
    void OnConnectionEnded();      // as that, but a refused device stays refused
    bool IsIdentityCheckNeeded();  // a refusal counts as told then

  private:
    enum class Identity { Unknown, Accepted, Refused };
    struct Transfer;

    template <class Perform, class Finished>
    void Run(const Transfer& transfer, std::u16string_view invokeId, const Perform& perform,
             const Finished& finished);
    void AlignOnlineMemory();
    bool CheckDeviceIdentity();
    bool IsAccepted() const { return identity_ == Identity::Accepted; }
    bool HasAcceptedDevice();  // still
    template <class Work>
    void DoOnline(const Location& caller, const Work& work);  // with the accepted device
    template <class Action>
    void ExecuteEditAction(const Action& action, std::u16string_view disconnectedKey);
    std::vector<CPrimitiveParameter*> CollectModifiedParameters() const;
    void WriteModifiedParameters(const std::vector<CPrimitiveParameter*>& parameters);
    std::vector<uint8_t> Commit(const CPrimitiveParameter& edit) const;  // returns the value before
    void Revoke(const CPrimitiveParameter& edit, const std::vector<uint8_t>& before) const;
    IVirtualMemory& OnlineMemory() const;

    CDTMBaseImpl& frame_;
    IDeviceModel& model_;
    CHartAccessSynchron& access_;
    const CRequestQueue& queue_;
    std::atomic<Identity> identity_ = Identity::Unknown;
    std::atomic<uint32_t> acceptedConnection_ = 0;
    uint32_t acceptedSerialNumber_ = 0;  // only for the worker
};
