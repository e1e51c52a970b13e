// What goes between the device and the data set as a whole: identification, upload and download.
#pragma once

#include <cstdint>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

class IIdentificationService {
  public:
    virtual ~IIdentificationService() = default;
    virtual bool IsExpectedDeviceTypeConnected() = 0;  // never raises; see GetErrorText
    virtual std::u16string GetErrorText() const = 0;
    // Of the device that was found last.
    virtual uint32_t GetSerialNumber() const = 0;
    virtual uint8_t GetDeviceStatus() const = 0;
};

// What an upload and a download have in common: both transfer a list of parameters, in its order. Ask the
// user when the frame requests one, then perform it on the worker. A stop takes effect before the next
// parameter.
class ITransferService {
  public:
    virtual ~ITransferService() = default;
    virtual void AddItem(int32_t parameterId) = 0;
    virtual void RemoveItem(int32_t parameterId) = 0;  // the first of them
    virtual void ClearItems() = 0;
    virtual bool ContainsItem(int32_t parameterId) const = 0;
    // Asks the user when edits of the data set wait. False: he wants to keep them.
    virtual bool HandleUnappliedData() = 0;
};

class IUploadService : public virtual ITransferService {
  public:
    // False: the data set is as it was before.
    virtual bool PerformUploadFromDevice(std::stop_token stop) = 0;
};

class IDownloadService : public virtual ITransferService {
  public:
    // True: the device took every value.
    virtual bool PerformDownloadToDevice(std::stop_token stop) = 0;
    // What no download writes, because only the device knows it. Where the data set has something else, it is
    // read anew after the download. The device's own number is the last one.
    virtual void SetDeviceData(const std::vector<int32_t>& parameterIds) = 0;
    // Has the device told anything else than a download would leave in it and in the data set?
    virtual bool DoesDeviceDiffer() const = 0;
    // Has the last one sent it? The device may have it, whatever became of the answer.
    virtual bool HasSent(int32_t parameterId) const = 0;
};

// An optional receiver of audit-trail events.
class IAuditTrailSink {
  public:
    virtual ~IAuditTrailSink() = default;
    virtual bool IsEnabled() const = 0;
    virtual void AddEvent(std::u16string_view event, bool flag) = 0;
    virtual void EndTransaction() = 0;
};
