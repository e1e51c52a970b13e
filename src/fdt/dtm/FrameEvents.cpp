// What the DTM tells the frame on its own initiative.
#include "contracts/DtmServices.h"
#include "fdt/dtm/DTMBaseImpl.h"
#include "foundation/Conversions.h"
#include "foundation/Guards.h"
#include "foundation/XMLLoader.h"

namespace {

constexpr VARIANT_BOOL ToVariant(bool value) {
    return value ? VARIANT_TRUE : VARIANT_FALSE;
}

constexpr char16_t kScanSchema[] = u"x-schema:DTMTopologyScanSchema.xml";
// For a frame that can't read the response: the scan has ended.
constexpr char16_t kEmptyScan[] =
    u"<?xml version='1.0'?><TopologyScan xmlns='x-schema:DTMTopologyScanSchema.xml'"
    u" xmlns:dtmInfo='x-schema:DTMInformationSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'/>";

bool IsTopologyScan(std::u16string_view response) {
    return !HoldErrors(u"CDTMBaseImpl::SignalScanResponse", [&] {
                GetXMLLoader()->CheckNamespace(LoadXml(response), kScanSchema);
            }).IsSet();
}

}  // namespace

template <class Interface, class Call>
void CDTMBaseImpl::Tell(const Location& caller, std::u16string_view method, const Call& call) const {
    LogErrors(GetDeviceTag(), caller, [&] {
        const com_ptr<Interface> frame = AskContainer<Interface>();
        if (!frame) return;
        const HRESULT hr = call(*frame);
        if (FAILED(hr))
            Log(LogLevel::Error, caller, std::u16string(method) + u" failed!", CConversions::to_string(hr));
    });
}

void CDTMBaseImpl::SignalParameterChanged() {
    const _bstr_t systemTag = GetSystemTag();
    Tell<IDtmEvents>(u"CDTMBaseImpl::SignalParameterChanged", u"OnParameterChanged", [&](IDtmEvents& frame) {
        return frame.OnParameterChanged(systemTag.GetBSTR(), _bstr_t().GetBSTR());
    });
}

bool CDTMBaseImpl::SignalSaveRequest() {
    const Location here = u"CDTMBaseImpl::SignalSaveRequest";
    const _bstr_t systemTag = GetSystemTag();
    Reply reply;
    Tell<IFdtContainer>(here, u"SaveRequest", [&](IFdtContainer& frame) {
        reply.hr = frame.SaveRequest(systemTag.GetBSTR(), &reply.value);
        if (SUCCEEDED(reply.hr) && !reply.IsYes())
            Log(LogLevel::Error, here, u"SaveRequest was not accepted!");
        return reply.hr;
    });
    return reply.IsYes();
}

void CDTMBaseImpl::SignalFunctionChanged() {
    const _bstr_t systemTag = GetSystemTag();
    Tell<IDtmEvents>(u"CDTMBaseImpl::SignalFunctionChanged", u"OnFunctionChanged",
                     [&](IDtmEvents& frame) { return frame.OnFunctionChanged(systemTag.GetBSTR()); });
}

void CDTMBaseImpl::SignalFunctionFinished(std::u16string_view invokeId, bool success) {
    const _bstr_t id(invokeId);
    Tell<IDtmEvents>(
        u"CDTMBaseImpl::SignalFunctionFinished", u"OnInvokedFunctionFinished",
        [&](IDtmEvents& frame) { return frame.OnInvokedFunctionFinished(id.GetBSTR(), ToVariant(success)); });
}

void CDTMBaseImpl::SingalApplicationClosed(std::u16string_view invokeId) {
    const _bstr_t id(invokeId);
    Tell<IDtmEvents>(u"CDTMBaseImpl::SingalApplicationClosed", u"OnApplicationClosed",
                     [&](IDtmEvents& frame) { return frame.OnApplicationClosed(id.GetBSTR()); });
}

void CDTMBaseImpl::SignalPreparedToRelease() {
    const _bstr_t systemTag = GetSystemTag();
    Tell<IDtmEvents>(u"CDTMBaseImpl::SignalPreparedToRelease", u"OnPreparedToRelease",
                     [&](IDtmEvents& frame) { return frame.OnPreparedToRelease(systemTag.GetBSTR()); });
}

// FDT 1.2 has one document for the answer; later ones go to an interface of their own.
void CDTMBaseImpl::SignalScanResponse(std::u16string_view invokeId, std::u16string_view response) {
    const Location here = u"CDTMBaseImpl::SignalScanResponse";
    const _bstr_t id(invokeId), xml(response), emptyScan(kEmptyScan);
    LogErrors(GetDeviceTag(), here, [&] {
        if (IsTopologyScan(response))
            Tell<IDtmEvents>(here, u"OnScanResponse", [&](IDtmEvents& frame) {
                return frame.OnScanResponse(id.GetBSTR(), xml.GetBSTR());
            });
        else if (AskContainer<IDtmScanEvents>())
            Tell<IDtmScanEvents>(here, u"OnScanResponse", [&](IDtmScanEvents& frame) {
                return frame.OnScanResponse(id.GetBSTR(), xml.GetBSTR());
            });
        else if (const auto frame = AskContainer<IDtmEvents>();
                 frame && GetFdtVersion() == FdtVersion::Fdt_1_2)
            frame->OnScanResponse(id.GetBSTR(), emptyScan.GetBSTR());
    });
}

void CDTMBaseImpl::SignalError(std::u16string_view message) {
    const _bstr_t systemTag = GetSystemTag(), text(message);
    Tell<IDtmEvents>(u"CDTMBaseImpl::SignalError", u"OnErrorMessage", [&](IDtmEvents& frame) {
        return frame.OnErrorMessage(systemTag.GetBSTR(), text.GetBSTR());
    });
}

void CDTMBaseImpl::SignalOnlineStateChanged(bool online) {
    const _bstr_t systemTag = GetSystemTag();
    Tell<IDtmEvents>(u"CDTMBaseImpl::SignalOnlineStateChanged", u"OnOnlineStateChanged",
                     [&](IDtmEvents& frame) {
                         return frame.OnOnlineStateChanged(systemTag.GetBSTR(), ToVariant(online));
                     });
}

void CDTMBaseImpl::SignalPreparedToReleaseCommunication() {
    const _bstr_t systemTag = GetSystemTag();
    Tell<IDtmEvents>(
        u"CDTMBaseImpl::SignalPreparedToReleaseCommunication", u"OnPreparedToReleaseCommunication",
        [&](IDtmEvents& frame) { return frame.OnPreparedToReleaseCommunication(systemTag.GetBSTR()); });
}

void CDTMBaseImpl::SignalProgress(std::u16string_view title, uint16_t percent, bool show) {
    // A ticker tells it from a thread of its own, whose end the worker waits for.
    const CWorkingThreads::Scope working(workingThreads_);
    const _bstr_t systemTag = GetSystemTag(), text(title);
    Tell<IDtmEvents>(u"CDTMBaseImpl::SignalProgress", u"OnProgress", [&](IDtmEvents& frame) {
        return frame.OnProgress(systemTag.GetBSTR(), text.GetBSTR(), static_cast<int16_t>(percent),
                                ToVariant(show));
    });
}

template <class Finished>
void CDTMBaseImpl::SignalTransferFinished(const Location& caller, std::u16string_view method,
                                          const Finished& finished, std::u16string_view invokeId,
                                          bool success) {
    if (success) {
        SetIsModifiedInDevice(false);
        persistenceManager_.Publish(true, false);
    }
    const _bstr_t id(invokeId);
    Tell<IDtmEvents>(caller, method,
                     [&](IDtmEvents& frame) { return (frame.*finished)(id.GetBSTR(), ToVariant(success)); });
}

void CDTMBaseImpl::SignalUploadFinished(std::u16string_view invokeId, bool success) {
    SignalTransferFinished(u"CDTMBaseImpl::SignalUploadFinished", u"OnUploadFinished",
                           &IDtmEvents::OnUploadFinished, invokeId, success);
}

void CDTMBaseImpl::SignalDownloadFinished(std::u16string_view invokeId, bool success) {
    SignalTransferFinished(u"CDTMBaseImpl::SignalDownloadFinished", u"OnDownloadFinished",
                           &IDtmEvents::OnDownloadFinished, invokeId, success);
}

void CDTMBaseImpl::SignalPrint(int32_t functionId, bool) {
    const _bstr_t systemTag = GetSystemTag();
    Tell<IDtmEvents>(u"CDTMBaseImpl::SignalPrint", u"OnPrint", [&](IDtmEvents& frame) {
        const _bstr_t functionCall = functionManager_.GetPrintFunctionCall(
            functionId, false, OperationPhase::None, ApplicationId::None);
        return frame.OnPrint(systemTag.GetBSTR(), functionCall.GetBSTR());
    });
}

bool CDTMBaseImpl::SignalAuditTrailTransaction(bool start) {
    const Location here = u"CDTMBaseImpl::SignalAuditTrailTransaction";
    const _bstr_t systemTag = GetSystemTag();
    Reply reply;
    LogErrors(GetDeviceTag(), here, [&] {
        const auto frame = AskContainer<IDtmAuditTrailEvents>();
        if (!frame) return;
        reply.hr = start ? frame->OnStartTransaction(systemTag.GetBSTR(), &reply.value)
                         : frame->OnEndTransaction(systemTag.GetBSTR(), &reply.value);
        if (!reply.IsYes())
            Log(LogLevel::Error, here, start ? u"OnStartTransaction failed!" : u"OnEndTransaction failed!",
                CConversions::to_string(reply.hr));
    });
    return reply.IsYes();
}

void CDTMBaseImpl::SignalAuditTrailEvent(std::u16string_view event) {
    const Location here = u"CDTMBaseImpl::SignalAuditTrailEvent";
    const _bstr_t systemTag = GetSystemTag(), xml(event);
    LogErrors(GetDeviceTag(), here, [&] {
        GetXMLLoader()->Validate(u"CDTMBaseImpl::SignalAuditTrailEvent", event, true);
        if (const auto frame = AskContainer<IDtmAuditTrailEvents>())
            frame->OnAuditTrailEvent(systemTag.GetBSTR(), xml.GetBSTR());
    });
}

template <class Method>
void CDTMBaseImpl::SignalExplorer(const Location& caller, const Method& method, std::u16string_view first,
                                  std::u16string_view second) {
    LogErrors(GetDeviceTag(), caller, [&] {
        const auto explorer = AskContainer<IExplorerViewServices>();
        if (!explorer) return;
        ((*explorer).*method)(_bstr_t(first).GetBSTR(), _bstr_t(second).GetBSTR());
        uiManager_.NotifyControl(ProgIds::ExplorerUI, ControlNotification::ExplorerEvent, second);
    });
}

void CDTMBaseImpl::SignalExplorerMethod1(std::u16string_view first, std::u16string_view second) {
    SignalExplorer(u"CDTMBaseImpl::SignalExplorerMethod1", &IExplorerViewServices::Method1, first, second);
}

void CDTMBaseImpl::SignalExplorerMethod4(std::u16string_view first, std::u16string_view second) {
    SignalExplorer(u"CDTMBaseImpl::SignalExplorerMethod4", &IExplorerViewServices::Method4, first, second);
}

void CDTMBaseImpl::SignalExplorerMethod3(std::u16string_view first, std::u16string_view second) {
    SignalExplorer(u"CDTMBaseImpl::SignalExplorerMethod3", &IExplorerViewServices::Method3, first, second);
}
