// For whoever hears only some of what the DTM tells its frame: the rest is ignored, and no request is
// accepted.
#pragma once

#include "foundation/DTMNotification.h"

// Answers a DTM's notifications with nothing, so that a test double can derive from it and
// override just the signals it wants to hear. The signals without a result have empty bodies; the
// two that return a bool say false, which tells the caller that its request wasn't taken up. It
// holds no state, so the order of the signals doesn't matter.
class CSilentDTMNotification : public IDTMNotification {
  public:
    void SignalParameterChanged() override {}
    bool SignalSaveRequest() override { return false; }
    void SignalFunctionChanged() override {}
    void SignalFunctionFinished(std::u16string_view, bool) override {}
    // Spelled as in the interface: with another spelling, override wouldn't compile.
    void SingalApplicationClosed(std::u16string_view) override {}
    void SignalPreparedToRelease() override {}
    void SignalScanResponse(std::u16string_view, std::u16string_view) override {}
    void SignalError(std::u16string_view) override {}
    void SignalOnlineStateChanged(bool) override {}
    void SignalPreparedToReleaseCommunication() override {}
    void SignalProgress(std::u16string_view, uint16_t, bool) override {}
    void SignalUploadFinished(std::u16string_view, bool) override {}
    void SignalDownloadFinished(std::u16string_view, bool) override {}
    void SignalPrint(int32_t, bool) override {}
    bool SignalAuditTrailTransaction(bool) override { return false; }
    void SignalAuditTrailEvent(std::u16string_view) override {}
    void SignalExplorerMethod1(std::u16string_view, std::u16string_view) override {}
    void SignalExplorerMethod4(std::u16string_view, std::u16string_view) override {}
    void SignalExplorerMethod3(std::u16string_view, std::u16string_view) override {}
};
