#include "onlineui/EditModel.h"

#include <algorithm>

#include "foundation/Conversions.h"
#include "foundation/Guards.h"
#include "foundation/XMLUtilities.h"
#include "ui/XmlHelpers.h"

namespace onlineui {

namespace {

constexpr int32_t kFewestStaleViews = 20;
constexpr uint32_t kCyclicRefresh = 10;
constexpr uint32_t kClearStatusText = 11;
constexpr uint32_t kStatusTextStays = 5000;  // milliseconds
constexpr uint32_t kForgetHealth = 12;
constexpr uint32_t kForgetLiveValues = 13;
constexpr uint32_t kNewsCount = 3;  // cycles
constexpr uint32_t WM_UI_UPLOAD_FAILED = 0x9021;

// Parameters
constexpr std::u16string_view kStatusByte = u"0";
constexpr std::u16string_view kFaultSignaling = u"49";

constexpr uint32_t kMoreStatus = 0x10;

// What the status byte says; the first row that fits counts.
constexpr struct {
    uint32_t bits;
    DeviceHealth status;
} kStatusRows[] = {
    {0x80, DeviceHealth::Failure},           // malfunction
    {0x08, DeviceHealth::FunctionalCheck},   // loop current fixed
    {0x07, DeviceHealth::OffSpecification},  // loop current saturated, a variable out of limits
    {kMoreStatus, DeviceHealth::MaintenanceRequired},
};
constexpr int32_t kAlarmPages[] = {1005005, 1005012};  // the tree has one of them

std::set<uint32_t> FindParameters(const IXMLDOMDocument2Ptr& viewData, std::u16string_view query) {
    std::set<uint32_t> ids;
    const IXMLDOMNodeListPtr found = viewData->selectNodes(query);
    for (int32_t i = 0; i < found->length(); ++i)
        ids.insert(StringToULong(found->item(i)->text()));
    return ids;
}

// A setting, also while it has no limit and can't be edited.
bool IsBreakoutTorque(const IXMLDOMNodePtr& value) {
    return SelectNodeValue(value, u"./@openBreakoutSetting") == u"1";
}

// The live values: nobody reads them again and again, and what the DTM still tells of them gets old.
void MarkAsOld(const IXMLDOMDocument2Ptr& values) {
    const IXMLDOMNodeListPtr live = values->selectNodes(u"//*[@refreshing='1']");
    for (int32_t i = 0; i < live->length(); ++i) {
        const IXMLDOMNodePtr value = live->item(i);
        CXMLUtilities::SetAttributeValue(value, {}, u"refreshing", u"0");
        if (!IsBreakoutTorque(value)) CXMLUtilities::SetAttributeValue(value, {}, u"awaited", u"1");
    }
}

}  // namespace

CEditModel::CEditModel(CUIController& controller, CDtmServices& dtm)
    : CEditModelBase(controller, dtm, kFewestStaleViews),
      checks_(controller, dtm, [this](bool isOutdated) { ResumeAfterChecks(isOutdated); }) {
    methods_.onEnded = [this](bool isOutdated) {
        if (isOutdated) ReloadUserInterface();
        controller_.RefreshViewState();
    };
}

// ---- start

void CEditModel::Start() {
    timers_.Create({u"", controller_.GetHostWindow(), {}, WS_CHILD});
    const std::u16string interval = dtm_.GetItem(u"CyclicTimeInterval");
    LogErrors({}, u"CEditModel::ReadCyclicTimeInterval", [&] {
        if (!interval.empty()) cyclicInterval_ = CConversions::to_ulong(interval, 10);
    });
    controller_.GetNavigationArea().OfferMenu();
    controller_.GetNavigationArea().ShowStates(CNavigationArea::StateSource::Dtm);
    SetupAreas(EditSource::Device);
    if (!dtm_.HasParameterAccess()) return;
    const IXMLDOMDocument2Ptr info = LoadXmlDocument(dtm_.GetDtmInfo());
    const std::u16string state = info ? SelectNodeValue(info, u"//@state") : u"";
    const bool isConnected = state == u"CommunicationSet" || state == u"GoingOnline" || state == u"Online";
    // Asked before the DTM hears that it shall begin: an actuator that was refused is checked anew then.
    const bool areChecksExpected = AreChecksNeeded() && isConnected;
    OnStateChanged(state);
    controller_.SetLayout(dtm_.GetLayout());
    if (areChecksExpected) {
        controller_.HideToolbar(true);
        checks_.Expect();
    } else {
        ResumeAfterChecks(false);
    }
    controller_.RefreshViewState();
}

bool CEditModel::AreChecksNeeded() {
    const auto isNeeded = [&](std::u16string_view item) {
        const std::u16string answer = dtm_.GetItem(item);
        return answer.empty() || CConversions::to_bool(answer);
    };
    const bool checksIdentity = isNeeded(u"IsIdentityCheckNeeded");
    const bool readsAll = isNeeded(u"IsConsistencyUploadNeeded");
    return checksIdentity || readsAll;
}

void CEditModel::ResumeAfterChecks(bool isOutdated) {
    SetTimer(timers_, kClearStatusText, kStatusTextStays);
    if (methods_.IsMethodRunning()) {
        controller_.GetNavigationArea().Enable(false);
        methods_.OnNotification(ControlNotification::ValueChanged, {});
        return;
    }
    controller_.HideToolbar(false);
    if (isOutdated) ReloadUserInterface();
    controller_.RefreshAllViews();
    RefreshActiveView(true);
    RefreshMarks();
}

// ---- the DTM

void CEditModel::OnStateChanged(std::u16string_view state) {
    const bool wasOnline = std::exchange(isOnline_, state == u"Online");
    if (isOnline_ != wasOnline) {
        arrived_.clear();
        lonelyFaults_ = 0;
        controller_.GetStatusArea().SetHealth(DeviceHealth::Unknown);  // until this connection's first reply
    }
    requested_.clear();
    if (std::exchange(isStarting_, false) || state == u"CommunicationSet")
        dtm_.Manage(EditCode::UploadConsistently);
}

void CEditModel::OnDtmStateDocument(const std::u16string& data) {
    const IXMLDOMDocument2Ptr info = LoadXmlDocument(data);
    if (!info) return;
    if (const std::u16string state = SelectNodeValue(info, u"//@state"); !state.empty()) {
        OnStateChanged(state);
        controller_.RefreshAllViews();
        RefreshActiveView(true);
        controller_.RefreshViewState();
    }
    if (SelectNodeValue(info, u"/DTMInfo/@languageChanged") != u"1") return;
    SetupAreas(EditSource::Device);
    ReloadUserInterface();
    controller_.RefreshViewState();
}

void CEditModel::InternalUpdateUI(ControlNotification kind, const std::u16string& data) {
    // The DTM waits for this call to return, so no box may open in it.
    if (kind == ControlNotification::ConsistencyEnded && data == u"error")
        PostMessage(timers_, WM_UI_UPLOAD_FAILED, 0, 0);
    if (kind == ControlNotification::ReceivedFromDevice && (data == kStatusByte || data == kFaultSignaling))
        ShowHealth(data == kFaultSignaling);
    if (checks_.OnNotification(kind, data) || methods_.OnNotification(kind, data)) return;
    CStatusArea& status = controller_.GetStatusArea();
    switch (kind) {
        case ControlNotification::DTMInfo:
            return OnDtmStateDocument(data);
        case ControlNotification::ReceivedFromDevice:
            OnValueReceived(CConversions::to_uint(data, 10));
            [[fallthrough]];
        case ControlNotification::AttributeChanged:
            return ShowValue(CConversions::to_uint(data, 10));
        case ControlNotification::PageChanged:
        case ControlNotification::ValueChanged:
            return ReloadUserInterface();
        case ControlNotification::NavigationChanged:
            return RefreshMarks();
        case ControlNotification::PageValuesChanged:
        case ControlNotification::DownloadEnded:
        case ControlNotification::UploadEnded:
            requested_.clear();
            RefreshActiveView(true);
            return RefreshMarks();
        case ControlNotification::WritingStarted:
            status.SetProgressRange(CConversions::to_ushort(data, 10));
            status.SetProgressPos(0);
            return ShowWriting(true);
        case ControlNotification::ParameterWritten:
            status.SetProgressPos(CConversions::to_ushort(data, 10));
            return ShowWriting(true);
        case ControlNotification::WritingEnded:
            status.ShowProgress(false);
            status.SetText({});
            SetApplying(false);
            requested_.clear();  // a failed write takes along what goes with it
            RefreshActiveView(true);
            RefreshMarks();
            // What wasn't written is still marked, for the user to see.
            if (std::exchange(closesWhenWritten_, false) && !HasEdits()) RequestClose();
            return;
        default:
            return;
    }
}

// ---- the actuator's health

// It counts for some cycles only: nobody asks the actuator while the page of a procedure waits.
void CEditModel::ShowHealth(bool isFaultNew) {
    SetTimer(timers_, kForgetHealth, kNewsCount * cyclicInterval_);
    DeviceHealth status = DeviceHealth::Unknown;
    if (isOnline_) LogErrors({}, u"CEditModel::ShowHealth", [&] { status = ReadHealth(isFaultNew); });
    controller_.GetStatusArea().SetHealth(status);
}

// Every reply has the status byte, few have the fault. One that both told of has gone when the byte says so,
// which may be newer than the fault that is heard of. So a fault counts alone only when it comes again.
DeviceHealth CEditModel::ReadHealth(bool isFaultNew) {
    const auto read = [&](std::u16string_view parameterId) -> std::optional<uint32_t> {
        const IXMLDOMDocument2Ptr value =
            LoadXmlDocument(dtm_.Describe(CConversions::to_long(parameterId, 10)));
        if (!value || SelectNodeValue(value, u"/ControlData/@available") != u"1") return std::nullopt;
        return StringToULong(SelectNodeValue(value, u"/ControlData/@value"));
    };
    const std::optional<uint32_t> bits = read(kStatusByte);
    if (!bits) return DeviceHealth::Unknown;
    if (isFaultNew) {
        const bool isLonely = !(*bits & kMoreStatus) && read(kFaultSignaling) == 1u;
        lonelyFaults_ = isLonely ? lonelyFaults_ + 1 : 0;
    }
    const auto fitting = std::ranges::find_if(kStatusRows, [&](const auto& row) { return *bits & row.bits; });
    if (fitting != std::end(kStatusRows)) return fitting->status;
    return lonelyFaults_ > 1 ? DeviceHealth::MaintenanceRequired : DeviceHealth::Ok;
}

bool CEditModel::OnStatusAreaEvent(CStatusAreaEvent&) {
    CNavigationArea& tree = controller_.GetNavigationArea();
    return IsWindowEnabled(tree) &&
           std::ranges::any_of(kAlarmPages, [&](int32_t viewId) { return tree.SelectView(viewId); });
}

// ---- values

void CEditModel::RefreshActiveView(bool reads) {
    const IApplicationView* const view = controller_.GetActiveView();
    if (!view || !dtm_.HasParameterAccess()) return;
    const std::u16string controls = view->BuildControlList();
    const IXMLDOMDocument2Ptr viewData = LoadXmlDocument(dtm_.GetViewData(controls));
    if (!viewData) return;
    FindLiveValues(viewData);
    Show(view->GetViewId(), viewData);
    if (reads && !methods_.IsMethodRunning() && dtm_.Manage(EditCode::PreEditActions, controls))
        methods_.BeginEditAction();
    RequestMissingValues(viewData);
    if (!reads) return;
    RequestValues(FindParameters(viewData, u"//*/@parameterID"));
    SetTimer(timers_, kCyclicRefresh, cyclicInterval_);
}

void CEditModel::Show(int32_t viewId, const IXMLDOMDocument2Ptr& values) {
    if (!values) return;
    if (!isOnline_ || !checks_.IsActuatorKnown()) MarkAsOld(values);
    controller_.SetViewControlData(viewId, values->xml());
}

void CEditModel::ShowValue(uint32_t id) {
    const IXMLDOMDocument2Ptr value = LoadXmlDocument(dtm_.Describe(static_cast<int32_t>(id)));
    const bool isLost = value && SelectNodeValue(value, u"/ControlData/@available") == u"0";
    if (isLost) requested_.insert(id);  // its answer didn't come: the next cycle asks again
    Show(controller_.GetActiveViewId(), value);
}

// As after a while without news: a question may stay open for long, and a transfer comes first.
void CEditModel::ForgetLiveValues() {
    KillTimer(timers_, kForgetLiveValues);
    arrived_.clear();
    const IApplicationView* const view = controller_.GetActiveView();
    if (!view || !dtm_.HasParameterAccess() || methods_.IsMethodRunning()) return;
    const IXMLDOMDocument2Ptr viewData = LoadXmlDocument(dtm_.GetViewData(view->BuildControlList()));
    if (!viewData) return;
    MarkAsOld(viewData);
    controller_.SetViewControlData(view->GetViewId(), viewData->xml());
}

void CEditModel::OnConnectionLost() {
    controller_.GetStatusArea().SetHealth(DeviceHealth::Unknown);
    ForgetLiveValues();
}

// Marks those that haven't come since the page was opened. What nobody reads is computed from the others, so
// it waits for all of them.
void CEditModel::FindLiveValues(const IXMLDOMDocument2Ptr& viewData) {
    refreshing_.clear();
    std::vector<IXMLDOMNodePtr> awaited, computed;
    const IXMLDOMNodeListPtr live = viewData->selectNodes(u"//*[@refreshing='1']");
    for (int32_t i = 0; i < live->length(); ++i) {
        const IXMLDOMNodePtr value = live->item(i);
        if (SelectNodeValue(value, u"./@handling") == u"ParameterHandlingNone") {
            computed.push_back(value);
            continue;
        }
        refreshing_.push_back(StringToULong(SelectNodeValue(value, u"./@parameterID")));
        if (!arrived_.contains(refreshing_.back()) && !IsBreakoutTorque(value)) awaited.push_back(value);
    }
    if (!awaited.empty()) awaited.insert(awaited.end(), computed.begin(), computed.end());
    for (const IXMLDOMNodePtr& value : awaited)
        CXMLUtilities::SetAttributeValue(value, {}, u"awaited", u"1");
}

void CEditModel::OnValueReceived(uint32_t id) {
    const auto hasArrived = [&](uint32_t live) { return arrived_.contains(live); };
    const bool isLive = std::ranges::count(refreshing_, id) > 0;
    const bool isAwaited = arrived_.insert(id).second && isLive;
    if (isLive) SetTimer(timers_, kForgetLiveValues, kNewsCount * cyclicInterval_);
    if (isAwaited && std::ranges::all_of(refreshing_, hasArrived)) RefreshActiveView();
}

void CEditModel::RequestValues(const std::set<uint32_t>& ids) {
    if (!isOnline_ || !checks_.IsIdle()) return;
    for (const uint32_t id : ids)
        dtm_.RequestRead(id);
}

// Each is asked for once, until the next cycle.
void CEditModel::RequestMissingValues(const IXMLDOMDocument2Ptr& viewData) {
    if (!isOnline_) return;
    std::set<uint32_t> ids = FindParameters(viewData, u"//*[@available='0']/@parameterID");
    for (const uint32_t id : ids)
        if (!requested_.contains(id)) dtm_.RequestRead(id);
    requested_ = std::move(ids);
}

void CEditModel::CancelReads() {
    if (dtm_.HasParameterAccess()) dtm_.CancelReads();
    requested_.clear();
}

void CEditModel::OnValueSet(const CValueEvent& event) {
    if (!event.applyImmediately && !methods_.IsMethodRunning() &&
        dtm_.Manage(EditCode::PostEditAction, event.tag))
        methods_.BeginEditAction();
}

void CEditModel::OnTimer(uint32_t id) {
    if (id == kClearStatusText) {
        KillTimer(timers_, kClearStatusText);
        controller_.GetStatusArea().SetText({});
        controller_.GetStatusArea().ShowProgress(false);
    }
    if (id == kForgetHealth) {
        KillTimer(timers_, kForgetHealth);
        controller_.GetStatusArea().SetHealth(DeviceHealth::Unknown);
    }
    if (id == kForgetLiveValues) ForgetLiveValues();
    if (id != kCyclicRefresh || !isOnline_ || isApplying_ || !checks_.IsIdle()) return;  // nobody would read
    if (!std::exchange(requested_, {}).empty()) RefreshActiveView();
    RequestValues({refreshing_.begin(), refreshing_.end()});
    RequestValues({StringToULong(kStatusByte)});  // comes along with most live values
}

void CEditModel::OnMessage(uint32_t message, WPARAM wParam) {
    // A box may stay open overnight.
    if (message == WM_TIMER && wParam == kCyclicRefresh && controller_.IsBusy()) return;
    const CUIController::Busy busy(controller_);
    if (message == WM_TIMER) OnTimer(static_cast<uint32_t>(wParam));
    if (message == WM_UI_UPLOAD_FAILED) {
        dtm_.ShowMessage(MessageType::Exclamation, GetText(u"ONLINEUI_MSGBOX_TITLE"),
                         GetText(u"ERROR_CREATING_ONLINE_CONSISTENCY"));
        dtm_.Manage(EditCode::ReportUploadFailure, u"error");
    }
}

bool CEditModel::Timers::ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM, LRESULT&) {
    return !LogErrors({}, u"CEditModel::OnTimer", [&] { owner_.OnMessage(message, wParam); });
}

bool CEditModel::OnViewActivated(CViewActivatedEvent& event) {
    KillTimer(timers_, kCyclicRefresh);
    CancelReads();
    arrived_.clear();
    controller_.RefreshAllViews();
    return CEditModelBase::OnViewActivated(event);
}

bool CEditModel::OnViewChanging(CViewChangingEvent& event) {
    const bool isHandled = CEditModelBase::OnViewChanging(event);
    if (event.allow) CancelReads();
    return isHandled;
}

bool CEditModel::HasEdits() {
    return controller_.GetNavigationArea().GetHighestRootState() == ControlState::Modified;
}

// ---- commands

bool CEditModel::IsEditable() const {
    const bool isConnected = isOnline_ && checks_.IsActuatorKnown();
    return CEditModelBase::IsEditable() && (isConnected || methods_.HasPage());
}

void CEditModel::OnViewSelected() {
    CEditModelBase::OnViewSelected();
    const IApplicationView* const view = controller_.GetActiveView();
    if (!view) return;
    if (methods_.IsMethodRunning())
        return methods_.EnableDialogOk(view->GetState() != ControlState::SemanticError);
    // Edits of another page, which the actuator refused, can be applied again from here.
    const bool hasEdits = view->HasModifiedValidControls() || HasEdits();
    if (!isApplying_) EnableOkAndApply(hasEdits && !view->HasInvalidControls());
}

void CEditModel::SetApplying(bool isApplying) {
    isApplying_ = isApplying;
    controller_.GetNavigationArea().Enable(!isApplying);
    controller_.RefreshAllViews();
}

// For a while only: the end isn't heard of before the user has read what went wrong.
void CEditModel::ShowWriting(bool hasBegun) {
    controller_.GetStatusArea().SetText(GetText(u"applyModifiedParameters_label"));
    controller_.GetStatusArea().ShowProgress(hasBegun);
    SetTimer(timers_, kClearStatusText, kStatusTextStays);
}

bool CEditModel::ApplyChanges() {
    SetApplying(true);
    EnableOkAndApply(false);
    ShowWriting(false);
    // The DTM writes later, and tells of the end in any case.
    if (CEditModelBase::ApplyChanges()) return true;
    SetApplying(false);
    controller_.RefreshViewState();
    return false;
}

bool CEditModel::HandleAction(const CActionEvent& event) {
    const bool isMethodRunning = methods_.IsMethodRunning();
    if (event.actionId == Commands::Cancel) {
        const bool isSure =
            !isMethodRunning ||
            dtm_.Ask(GetText(u"ONLINEUI_MSGBOX_TITLE"), GetText(u"ONLINEUI_CANNOT_CLOSE_UI"),
                     MessageButtons::YesNo, DefaultButton::No, MessageResult::NoButton) == MessageResult::Yes;
        if (!isSure) return true;
        if (!isApplying_) DiscardChanges();  // what was applied is written
        RequestClose();
    } else if (!isMethodRunning && ApplyChanges()) {
        closesWhenWritten_ = event.actionId == Commands::Ok;
    }
    return true;
}

bool CEditModel::CanClose() {
    if (isClosingConfirmed_ || !methods_.IsMethodRunning()) return true;
    dtm_.ShowMessage(MessageType::Information, GetText(u"ONLINEUI_MSGBOX_TITLE"),
                     GetText(u"ONLINEUI_CANNOT_CLOSE_UI"));
    return false;
}

void CEditModel::Shutdown() {
    timers_.Destroy();
    methods_.CancelMethod();
    if (!dtm_.HasParameterAccess()) return;
    CancelReads();
    dtm_.Manage(EditCode::Cancel, u"CancelConsistencyUpload");
}

}  // namespace onlineui
