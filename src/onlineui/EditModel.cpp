/*
 * Runs the user interface for a connected actuator: it shows the active page, keeps its live
 * values fresh and hands the user's entries to the DTM for writing. InternalUpdateUI receives the
 * DTM's notifications, OnMessage the timers. What is allowed depends on isOnline_, on checks_ and
 * on whether methods_ has a method running. Writing spans several calls: ApplyChanges sets
 * isApplying_, and WritingEnded clears it and may close the window. Start has to come first, as it
 * creates the window that carries the timers.
 */
#include "onlineui/EditModel.h"

#include <algorithm>

#include "foundation/Conversions.h"
#include "foundation/Guards.h"
#include "ui/XmlHelpers.h"

namespace onlineui {

namespace {

constexpr int32_t kFewestStaleViews = 20;
// The timers' identifiers have to differ: setting one that already runs restarts it, and OnTimer
// tells them apart by these numbers.
constexpr uint32_t kCyclicRefresh = 10;
constexpr uint32_t kClearStatusText = 11;
constexpr uint32_t kStatusTextStays = 5000;  // milliseconds
constexpr uint32_t kForgetHealth = 12;
constexpr uint32_t kForgetLiveValues = 13;
// At an interval of 2000 ms, what was heard counts for 3 * 2000 = 6000 ms.
constexpr uint32_t kNewsCount = 3;  // cycles
constexpr uint32_t WM_UI_UPLOAD_FAILED = 0x9021;
constexpr int32_t kAlarmPages[] = {1005005, 1005012};  // the tree has one of them

// Wider than isOnline_, which needs "Online": on the way there, checks can already be expected.
bool HasCommunication(std::u16string_view state) {
    return state == u"CommunicationSet" || state == u"GoingOnline" || state == u"Online";
}

}  // namespace

CEditModel::CEditModel(CUIController& controller, CDtmServices& dtm)
    : CEditModelBase(controller, dtm, kFewestStaleViews),
      health_(dtm),
      checks_(controller, dtm, [this](bool isOutdated) { ResumeAfterChecks(isOutdated); }) {
    methods_.onEnded = [this](bool isOutdated) {
        if (isOutdated) ReloadUserInterface();
        controller_.RefreshViewState();
    };
}

// ---- start

void CEditModel::Start() {
    // The window comes first, since the timers and the posted message need it.
    timers_.Create({u"", controller_.GetHostWindow(), {}, WS_CHILD});
    const std::u16string interval = dtm_.GetItem(u"CyclicTimeInterval");
    // If the interval can't be converted, cyclicInterval_ keeps the value it has.
    LogErrors({}, u"CEditModel::ReadCyclicTimeInterval", [&] {
        if (!interval.empty()) cyclicInterval_ = CConversions::to_ulong(interval, 10);
    });
    controller_.GetNavigationArea().OfferMenu();
    controller_.GetNavigationArea().ShowStates(CNavigationArea::StateSource::Dtm);
    SetupAreas(EditSource::Device);
    if (!dtm_.HasParameterAccess()) return;
    const std::u16string state = ReadDtmState();
    // Asked before the DTM hears that it shall begin: an actuator that was refused is checked anew then.
    const bool areChecksExpected = AreChecksNeeded() && HasCommunication(state);
    OnStateChanged(state);
    controller_.SetLayout(dtm_.GetLayout());
    // By a window that has been closed since.
    if (dtm_.GetItem(u"AreChangesBeingWritten") == u"1") SetApplying(true);
    // With checks ahead, the page is filled when they end and checks_ calls ResumeAfterChecks;
    // otherwise that happens at once. Expect does nothing if they are already running since
    // OnStateChanged.
    if (areChecksExpected) {
        controller_.HideToolbar(true);
        checks_.Expect();
    } else {
        ResumeAfterChecks(false);
    }
    controller_.RefreshViewState();
}

// No answer counts as needed, and one of the two is enough.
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
    // Leaves the result of the checks to be read for five seconds.
    SetTimer(timers_, kClearStatusText, kStatusTextStays);
    if (methods_.IsMethodRunning()) {
        // The end of the checks may have just enabled the tree, which stays locked during a
        // method. The method gets a ValueChanged, so that the reload can follow when it ends.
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

std::u16string CEditModel::ReadDtmState() const {
    // A document that can't be loaded gives an empty state, which counts as neither online nor
    // having communication.
    const IXMLDOMDocument2Ptr info = LoadXmlDocument(dtm_.GetDtmInfo());
    return info ? SelectNodeValue(info, u"//@state") : u"";
}

// From "GoingOnline" to "Online", or back, what was known of the values and the health is given
// up; a second "Online" in a row just lets the values be asked for anew.
void CEditModel::OnStateChanged(std::u16string_view state) {
    const bool wasOnline = std::exchange(isOnline_, state == u"Online");
    if (isOnline_ != wasOnline) {
        values_.AwaitAll();
        health_.OnConnectionChanged();
        controller_.GetStatusArea().SetHealth(DeviceHealth::Unknown);  // until this connection's first reply
    }
    values_.AskAnew();
    // The exchange stands first so that it runs in any case: the first state heard of begins the
    // upload whatever it is, a later one if it is "CommunicationSet".
    if (std::exchange(isStarting_, false) || state == u"CommunicationSet")
        dtm_.Manage(EditCode::UploadConsistently);
}

void CEditModel::OnDtmStateDocument(const std::u16string& data) {
    const IXMLDOMDocument2Ptr info = LoadXmlDocument(data);
    if (!info) return;
    // One document can carry a state, a change of language or both, so the second part runs after
    // the first.
    if (const std::u16string state = SelectNodeValue(info, u"//@state"); !state.empty()) {
        OnStateChanged(state);
        // Expected checks can't come without communication; calling them off lets
        // ResumeAfterChecks run.
        if (!HasCommunication(state)) checks_.ExpectNothing();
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
    // Stands before the receivers below, since one of them may keep the notification to itself.
    if (kind == ControlNotification::ReceivedFromDevice && CHealth::IsToldBy(data)) ShowHealth(data);
    // What checks_ takes, methods_ doesn't hear of; the switch gets what neither wanted.
    if (checks_.OnNotification(kind, data) || methods_.OnNotification(kind, data)) return;
    CStatusArea& status = controller_.GetStatusArea();
    switch (kind) {
        case ControlNotification::DTMInfo:
            return OnDtmStateDocument(data);
        case ControlNotification::ReceivedFromDevice:
            // A received value is first noted, then shown like one whose attribute changed.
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
            values_.AskAnew();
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
            values_.AskAnew();  // a failed write takes along what goes with it
            RefreshActiveView(true);
            // HasEdits below reads the tree's marks, so they are brought up to date first. The
            // wish to close counts once: if edits remain, the window stays, and a later Apply
            // doesn't close it.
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
void CEditModel::ShowHealth(std::u16string_view newValueId) {
    // Setting a running timer starts it afresh, so the health is forgotten three intervals after
    // its latest news. If it can't be read, it is Unknown at once.
    SetTimer(timers_, kForgetHealth, kNewsCount * cyclicInterval_);
    DeviceHealth health = DeviceHealth::Unknown;
    if (isOnline_) LogErrors({}, u"CEditModel::ShowHealth", [&] { health = health_.Read(newValueId); });
    controller_.GetStatusArea().SetHealth(health);
}

bool CEditModel::OnStatusAreaEvent(CStatusAreaEvent&) {
    CNavigationArea& tree = controller_.GetNavigationArea();
    // The pages are tried in turn until the tree selects one: 1005012 if it doesn't have 1005005.
    // While the tree is locked, the event stays unhandled.
    return IsWindowEnabled(tree) &&
           std::ranges::any_of(kAlarmPages, [&](int32_t viewId) { return tree.SelectView(viewId); });
}

// ---- values

void CEditModel::RefreshActiveView(bool reads) {
    // Shows what the DTM holds for the active page. With reads, it also lets the DTM run its
    // actions before editing, requests the page's values and starts the cycle anew. The cycle
    // itself and arriving values call it without, or each would set off another round.
    const IApplicationView* const view = controller_.GetActiveView();
    if (!view || !dtm_.HasParameterAccess()) return;
    const std::u16string controls = view->BuildControlList();
    const IXMLDOMDocument2Ptr viewData = LoadXmlDocument(dtm_.GetViewData(controls));
    if (!viewData) return;
    values_.FindLive(viewData);
    Show(view->GetViewId(), viewData);
    // When Manage returns true, the actions go on as a method, and methods_ takes over.
    if (reads && !methods_.IsMethodRunning() && dtm_.Manage(EditCode::PreEditActions, controls))
        methods_.BeginEditAction();
    if (isOnline_)
        for (const uint32_t id : values_.TakeMissing(viewData))
            dtm_.RequestRead(id);
    if (!reads) return;
    RequestValues(CPageValues::FindAll(viewData));
    SetTimer(timers_, kCyclicRefresh, cyclicInterval_);
}

// Values are marked as old without a connection, and while an identity check leaves open whose
// they are. Null, from a document that couldn't be loaded, is ignored.
void CEditModel::Show(int32_t viewId, const IXMLDOMDocument2Ptr& values) {
    if (!values) return;
    if (!isOnline_ || !checks_.IsActuatorKnown()) CPageValues::MarkAsOld(values);
    controller_.SetViewControlData(viewId, values->xml());
}

void CEditModel::ShowValue(uint32_t id) {
    const IXMLDOMDocument2Ptr value = LoadXmlDocument(dtm_.Describe(static_cast<int32_t>(id)));
    const bool isLost = value && SelectNodeValue(value, u"/ControlData/@available") == u"0";
    if (isLost) values_.OnLost(id);  // the next cycle asks again
    Show(controller_.GetActiveViewId(), value);
}

// As after a while without news: a question may stay open for long, and a transfer comes first.
void CEditModel::ForgetLiveValues() {
    // The timer would repeat if it weren't killed. The page is marked as old even if the
    // connection still stands; Show wouldn't do that, so the data goes to the controller directly.
    KillTimer(timers_, kForgetLiveValues);
    values_.AwaitAll();
    const IApplicationView* const view = controller_.GetActiveView();
    if (!view || !dtm_.HasParameterAccess() || methods_.IsMethodRunning()) return;
    const IXMLDOMDocument2Ptr viewData = LoadXmlDocument(dtm_.GetViewData(view->BuildControlList()));
    if (!viewData) return;
    CPageValues::MarkAsOld(viewData);
    controller_.SetViewControlData(view->GetViewId(), viewData->xml());
}

void CEditModel::OnConnectionLost() {
    controller_.GetStatusArea().SetHealth(DeviceHealth::Unknown);
    ForgetLiveValues();
}

void CEditModel::OnValueReceived(uint32_t id) {
    // Each live value puts the forgetting off by three intervals, so it happens when none has
    // arrived for that long.
    if (values_.IsLive(id)) SetTimer(timers_, kForgetLiveValues, kNewsCount * cyclicInterval_);
    if (values_.OnReceived(id)) RefreshActiveView();
}

void CEditModel::RequestValues(const std::set<uint32_t>& ids) {
    // During the checks the DTM reads the values by itself.
    if (!isOnline_ || !checks_.IsIdle()) return;
    for (const uint32_t id : ids)
        dtm_.RequestRead(id);
}

void CEditModel::CancelReads() {
    if (dtm_.HasParameterAccess()) dtm_.CancelReads();
    // Cancelled requests bring no reply, so their values have to be asked for again.
    values_.AskAnew();
}

void CEditModel::OnValueSet(const CValueEvent& event) {
    // No edit action begins while a method runs, nor for a value that is applied immediately.
    if (!event.applyImmediately && !methods_.IsMethodRunning() &&
        dtm_.Manage(EditCode::PostEditAction, event.tag))
        methods_.BeginEditAction();
}

// Windows timers repeat, so those meant to fire once are killed here or in ForgetLiveValues.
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
    if (values_.AskAnew()) RefreshActiveView();
    RequestValues(values_.GetLive());
    RequestValues({StringToULong(CHealth::kStatusByte)});  // comes along with most live values
}

// Marks the controller as busy while a message is handled. The test comes before that mark, or it
// would find its own. A cycle dropped here is made up for by the next one, while the other timers
// still do their work.
void CEditModel::OnMessage(uint32_t message, WPARAM wParam) {
    // A box may stay open overnight.
    if (message == WM_TIMER && wParam == kCyclicRefresh && controller_.IsBusy()) return;
    const CUIController::Busy busy(controller_);
    if (message == WM_TIMER) OnTimer(static_cast<uint32_t>(wParam));
    if (message == WM_UI_UPLOAD_FAILED) {
        // The message was posted, so the DTM's call doesn't wait for this box. The DTM hears of
        // the failure after ShowMessage returns.
        dtm_.ShowMessage(MessageType::Exclamation, GetText(u"ONLINEUI_MSGBOX_TITLE"),
                         GetText(u"ERROR_CREATING_ONLINE_CONSISTENCY"));
        dtm_.Manage(EditCode::ReportUploadFailure, u"error");
    }
}

bool CEditModel::Timers::ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM, LRESULT&) {
    // An exception must not leave a window procedure, so the guard encloses all of the handling.
    return !LogErrors({}, u"CEditModel::OnTimer", [&] { owner_.OnMessage(message, wParam); });
}

// The page left behind needs no more reading: its cycle stops and its requests are cancelled
// before the base class turns to the new page. RefreshActiveView with reads starts the cycle
// again.
bool CEditModel::OnViewActivated(CViewActivatedEvent& event) {
    KillTimer(timers_, kCyclicRefresh);
    CancelReads();
    values_.AwaitAll();
    controller_.RefreshAllViews();
    return CEditModelBase::OnViewActivated(event);
}

bool CEditModel::OnViewChanging(CViewChangingEvent& event) {
    const bool isHandled = CEditModelBase::OnViewChanging(event);
    // The base class may refuse the change, and then the reads of this page go on.
    if (event.allow) CancelReads();
    return isHandled;
}

bool CEditModel::HasEdits() {
    // Reads the marks of the tree, so RefreshMarks has to come first where the latest entries
    // matter.
    return controller_.GetNavigationArea().GetHighestRootState() == ControlState::Modified;
}

// ---- commands

bool CEditModel::IsEditable() const {
    // The page of a method can take entries without a connection, as long as the base class allows
    // editing.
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
    // While applying, both buttons stay disabled, as ApplyChanges left them.
    if (!isApplying_) EnableOkAndApply(hasEdits && !view->HasInvalidControls());
}

// What ApplyChanges or Start sets is taken back by WritingEnded, or by ApplyChanges itself when it
// fails.
void CEditModel::SetApplying(bool isApplying) {
    isApplying_ = isApplying;
    controller_.GetNavigationArea().Enable(!isApplying);
    controller_.RefreshAllViews();
}

// For a while only: the end isn't heard of before the user has read what went wrong.
void CEditModel::ShowWriting(bool hasBegun) {
    controller_.GetStatusArea().SetText(GetText(u"applyModifiedParameters_label"));
    controller_.GetStatusArea().ShowProgress(hasBegun);
    // Starts afresh with each value written, so the text goes five seconds after the last one if
    // WritingEnded hasn't removed it before.
    SetTimer(timers_, kClearStatusText, kStatusTextStays);
}

bool CEditModel::ApplyChanges() {
    // Tree and buttons are locked before the entries are passed on, so that they can't be applied
    // twice. True means that writing was accepted, not that it is done; a failure is undone here
    // at once.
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
        // Without a method nothing is asked. With one, No is the default, and an answer other than
        // Yes keeps the window open.
        const bool isSure =
            !isMethodRunning ||
            dtm_.Ask(GetText(u"ONLINEUI_MSGBOX_TITLE"), GetText(u"ONLINEUI_CANNOT_CLOSE_UI"),
                     MessageButtons::YesNo, DefaultButton::No, MessageResult::NoButton) == MessageResult::Yes;
        if (!isSure) return true;
        if (!isApplying_) DiscardChanges();  // what was applied is written
        RequestClose();
    } else if (!isMethodRunning && ApplyChanges()) {
        // OK leaves the closing to WritingEnded; Apply sets the wish back to false. After a failed
        // ApplyChanges this line isn't reached, so no wish is set.
        closesWhenWritten_ = event.actionId == Commands::Ok;
    }
    return true;
}

bool CEditModel::CanClose() {
    // Comes first, so a closing that was confirmed isn't held up again, not even by a method.
    if (isClosingConfirmed_) return true;
    if (!methods_.IsMethodRunning()) return MayCloseWithEdits();
    dtm_.ShowMessage(MessageType::Information, GetText(u"ONLINEUI_MSGBOX_TITLE"),
                     GetText(u"ONLINEUI_CANNOT_CLOSE_UI"));
    return false;
}

// Where nobody can answer, or nobody could follow the answer, the entries wait in the DTM.
bool CEditModel::MayCloseWithEdits() {
    // While applying there is nothing left to ask: the DTM goes on writing without this window,
    // and the next one learns of it in Start.
    if (isApplying_ || IsObserver() || !dtm_.CanAsk()) return true;
    RefreshMarks();  // the last entry's may still be on its way
    const IApplicationView* const view = controller_.GetActiveView();
    const bool isInvalid = view && view->HasInvalidControls();
    // No question is asked without edits or invalid entries, nor when the DTM answers Close with
    // false.
    if ((!isInvalid && !HasEdits()) || !dtm_.Manage(EditCode::Close)) return true;
    const MessageResult answer = AskAboutChanges(isInvalid, HasEdits(), DefaultButton::Cancel);
    // The question got no answer, so the window closes and the entries stay in the DTM. Yes goes
    // on below, and Settle handles the rest.
    if (answer == MessageResult::NoButton) return true;
    if (answer != MessageResult::Yes) return Settle(answer);
    // The question may have been open for long.
    if (ReadDtmState() == u"Online" && ApplyChanges()) return true;
    // Reached when the connection is gone or applying failed: the window stays open with the
    // edits, and the message appears if Manage still returns true.
    if (dtm_.Manage(EditCode::Close))
        dtm_.ShowMessage(MessageType::Information, GetText(u"ONLINEUI_MSGBOX_TITLE"),
                         GetText(u"CHANGES_NEED_CONNECTION"));
    return false;
}

void CEditModel::Shutdown() {
    // Goes first, so that no timer comes in while the rest is taken down. The method is cancelled
    // even without parameter access; the reads and the upload need it.
    timers_.Destroy();
    methods_.CancelMethod();
    if (!dtm_.HasParameterAccess()) return;
    CancelReads();
    dtm_.Manage(EditCode::Cancel, u"CancelConsistencyUpload");
}

}  // namespace onlineui
