// What the DTM tells the frame on its own initiative. No failure reaches the caller unless a comment says so.
#pragma once

#include <cstdint>
#include <string_view>

class IDTMNotification {
  public:
    virtual ~IDTMNotification() = default;
    virtual void SignalParameterChanged() = 0;
    virtual bool SignalSaveRequest() = 0;  // true only when the frame accepted it
    virtual void SignalFunctionChanged() = 0;
    virtual void SignalFunctionFinished(std::u16string_view invokeId, bool success) = 0;
    virtual void SingalApplicationClosed(std::u16string_view invokeId) = 0;
    virtual void SignalPreparedToRelease() = 0;
    virtual void SignalScanResponse(std::u16string_view invokeId, std::u16string_view response) = 0;
    virtual void SignalError(std::u16string_view message) = 0;
    virtual void SignalOnlineStateChanged(bool online) = 0;
    virtual void SignalPreparedToReleaseCommunication() = 0;
    virtual void SignalProgress(std::u16string_view title, uint16_t percent, bool show) = 0;
    // After a success these two publish the data set first, and raise what goes wrong with that.
    virtual void SignalUploadFinished(std::u16string_view invokeId, bool success) = 0;
    virtual void SignalDownloadFinished(std::u16string_view invokeId, bool success) = 0;
    virtual void SignalPrint(int32_t functionId, bool checkFlag) = 0;
    virtual bool SignalAuditTrailTransaction(bool start) = 0;
    virtual void SignalAuditTrailEvent(std::u16string_view event) = 0;
    // For frames with an explorer view; others don't hear of them.
    virtual void SignalExplorerMethod1(std::u16string_view first, std::u16string_view second) = 0;
    virtual void SignalExplorerMethod4(std::u16string_view first, std::u16string_view second) = 0;
    virtual void SignalExplorerMethod3(std::u16string_view first, std::u16string_view second) = 0;
};
