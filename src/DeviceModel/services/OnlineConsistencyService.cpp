#include "DeviceModel/services/OnlineConsistencyService.h"

#include "DeviceModel/BaseLibraryInterfaces.h"
#include "DeviceModel/hart/Communication.h"
#include "DeviceModel/hart/CommunicationOptimizer.h"
#include "DeviceModel/parameters/IVirtualMemory.h"
#include "fdt/HART/ConnectionScope.h"
#include "fdt/HART/ErrorCodes.h"
#include "foundation/Conversions.h"
#include "foundation/DTMNotification.h"
#include "foundation/Guards.h"
#include "foundation/LanguageSupport.h"

void COnlineConsistencyService::CheckAborted(const char16_t* caller) {
    if (!aborted_) return;
    consistent_ = false;
    throw CBaseException(caller, u"Online Consistency Aborted", u"");
}

void COnlineConsistencyService::ReportProgress(std::u16string_view title, uint16_t percent, bool show) const {
    if (interfaces_.dtmBase) interfaces_.dtmBase->SignalProgress(title, percent, show);
}

void COnlineConsistencyService::TellControls(ControlNotification kind, std::u16string_view payload) const {
    if (interfaces_.uiManager) interfaces_.uiManager->NotifyAllControls(kind, payload);
}

bool COnlineConsistencyService::CreateConsistentOnlineDataSet() {
    const Location here = u"COnlineConsistencyService::CreateConsistentOnlineDataSet";
    const CBaseException error = HoldErrors(here, [&] {
        SignalStart();
        const CConnectionScope connection(access_);
        ReadParameters(SelectParametersToRead());
        // The status after the last command may have failed without an error.
        if (connection.HasEnded()) throw CBaseException(here, CommunicationErrorCode::NotConnected);
        memory_.GetBufferAdministration()->UpdateBeneathEdits(true);
    });
    consistent_ = !error.IsSet();
    ICommunicationOptimizer* const optimizer = communication_.GetObserver();
    if (error.IsSet() && optimizer) optimizer->Clear();
    SignalResult(!error.IsSet());
    return !error.IsSet();
}

void COnlineConsistencyService::SignalStart() {
    CheckAborted(u"COnlineConsistencyService::SignalStart");
    ReportProgress(u"", 0, true);
    TellControls(ControlNotification::ConsistencyStarted, u"");
    TellControls(ControlNotification::ConsistencyProgress, u"0");
}

std::vector<int32_t> COnlineConsistencyService::SelectParametersToRead() const {
    const std::vector<int32_t> ids = mode_ == Mode::ReadableParameters
                                         ? memory_.GetReadableParameterIds()
                                         : memory_.GetParameterIdsWithUpdaters();
    return PlanReads(communication_, ids);
}

void COnlineConsistencyService::ReadParameters(const std::vector<int32_t>& ids) {
    const std::u16string title = GetLanguageText(u"ONLINE_CONSISTENCY_LOADING");
    double done = 0;
    for (const int32_t id : ids) {
        CheckAborted(u"COnlineConsistencyService::ReadParameters");
        communication_.ReadParameter(id);
        const auto percent = static_cast<uint16_t>(++done / static_cast<double>(ids.size()) * 100);
        ReportProgress(title, percent, true);
        TellControls(ControlNotification::ConsistencyProgress, CConversions::to_string(uint32_t{percent}));
    }
}

void COnlineConsistencyService::SignalResult(bool succeeded) {
    TellControls(ControlNotification::ConsistencyProgress, u"100");
    ReportProgress(u"", 100, true);
    TellControls(ControlNotification::ConsistencyEnded, succeeded  ? u"success"
                                                        : aborted_ ? u"canceled"
                                                                   : u"error");
    ReportProgress(u"", 100, false);
    aborted_ = false;
}
