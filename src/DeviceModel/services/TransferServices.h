// What goes between the device and the data set as a whole: identification, upload and download.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

class IIdentificationService {
  public:
    virtual ~IIdentificationService() = default;
    virtual bool IsExpectedDeviceTypeConnected() = 0;  // never raises; see GetErrorText
    virtual std::u16string GetErrorText() const = 0;
};

// Call HandleUnappliedData and SetInvokeId when the frame asks, then PerformUploadFromDevice on the worker.
class IUploadService {
  public:
    virtual ~IUploadService() = default;
    virtual bool PerformUploadFromDevice(bool& aborted) = 0;  // false: the data set is as it was before
    virtual void AddItem(int32_t parameterId) = 0;
    virtual void RemoveItem(int32_t parameterId) = 0;
    virtual void ClearItems() = 0;
    virtual void Abort(std::u16string_view invokeId) = 0;  // any thread
    virtual void SetInvokeId(std::u16string_view invokeId) = 0;
    virtual bool HandleUnappliedData() = 0;  // true: the transfer may go ahead
    virtual bool ContainsItem(int32_t parameterId) const = 0;
};

class IDownloadService {
  public:
    virtual ~IDownloadService() = default;
    virtual bool PerformDownloadToDevice(bool& aborted) = 0;  // true: the device took every value
    virtual void AddItem(int32_t parameterId) = 0;
    virtual void RemoveItem(int32_t parameterId) = 0;
    virtual void ClearItems() = 0;
    virtual void Abort(std::u16string_view invokeId) = 0;
    virtual void SetInvokeId(std::u16string_view invokeId) = 0;
    virtual bool HandleUnappliedData() = 0;
    virtual bool ContainsItem(int32_t parameterId) const = 0;
};

// An optional receiver of audit-trail events.
class IAuditTrailSink {
  public:
    virtual ~IAuditTrailSink() = default;
    virtual bool IsEnabled() const = 0;
    virtual void AddEvent(std::u16string_view event, bool flag) = 0;
    virtual void EndTransaction() = 0;
};
