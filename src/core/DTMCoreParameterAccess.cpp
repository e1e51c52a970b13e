// What the user interfaces show and change. What they enter goes into the working copy of their memory, until
// it is applied or discarded.
#include "DeviceModel/hart/CommandAssembler.h"
#include "DeviceModel/hart/Communication.h"
#include "DeviceModel/hart/CommunicationOptimizer.h"
#include "DeviceModel/layout/MenuBuilder.h"
#include "DeviceModel/layout/UILayoutDescription.h"
#include "DeviceModel/parameters/StandardHartParameters.h"
#include "DtmSpecific/ParameterCatalogue.h"
#include "core/DTMCore.h"
#include "fdt/dtm/UserDialog.h"
#include "foundation/Conversions.h"
#include "foundation/Guards.h"
#include "foundation/LanguageSupport.h"
#include "foundation/StringUtilities.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

namespace {

// Every reply brings the device status. This one is read for it, because it tells of faults, too.
constexpr int32_t kFaultSignaling = Catalogue::ParameterId(u"actuator_fault_signaling");

// ManageEditSession compares the raw kind with these two, and MapUIKind has no case for either and
// just casts them. So 1 and 2 have to stay the numbers of MemoryKind::Offline and
// MemoryKind::Online, or an edit would land in one memory and be applied from another.
constexpr int32_t kOfflineKind = 1;
constexpr int32_t kOnlineKind = 2;

// Older user interfaces have kinds of their own. One that nobody knows has no memory.
MemoryKind MapUIKind(int32_t uiKind) {
    // Several kinds share one memory: 0, 4 and 12 work on the online values. 5 is moved to memory
    // 3. Any other number passes through as it is, so 1 stays 1 and 2 stays 2.
    switch (uiKind) {
        case 0:
        case 4:
        case 12:
            return MemoryKind::Online;
        case 5:
            return static_cast<MemoryKind>(3);
        default:
            return static_cast<MemoryKind>(uiKind);
    }
}

// This tests the raw number, not the mapped one. Kinds 4 and 12 see the online memory through
// MapUIKind but don't count as online here, so a Read from kind 4 is answered with true in
// QueueEditCommand and no request is made.
bool IsOnlineKind(int32_t uiKind) {
    return uiKind == 0 || uiKind == kOnlineKind;
}

int32_t ToId(std::u16string_view text) {
    return static_cast<int32_t>(CConversions::to_uint(text, 10));
}

// What the user interfaces show while a device method gets a value ready.
std::u16string MakeWaitingPage() {
    // The layout writes into this same document, so the view and the caption added below are part
    // of what page->xml() returns.
    const IXMLDOMDocument2Ptr page =
        LoadXml(u"<MethodPage><UILayoutDescription/><ControlData/><Response/></MethodPage>");
    CUILayoutDescription layout(page);
    layout.AddView(1);
    layout.AddCaptionControl(1, CStringUtilities::Trim(GetLanguageText(u"DTMCOREIMPL_EDITACTION_RUN")));
    return page->xml();
}

}  // namespace

// ---- layouts, views and values

HRESULT CDTMCore::Give(const Location& entry, BSTR* result,
                       const std::function<std::u16string(IUIService&)>& text) {
    // The result is assigned last. If the text can't be got, the caller's string stays as it was
    // and the answer is E_FAIL.
    if (!result) return E_POINTER;
    const bool done = Run(entry, [&] {
        IUIService* const service = model_.GetUIService();  // there is none before the set-up
        // Before the set-up the caller gets an empty string together with S_OK. Detach hands the
        // string over, so the caller has to free it.
        const _bstr_t given = service ? text(*service) : std::u16string();
        *result = _bstr_t(given).Detach();
    });
    return done ? S_OK : E_FAIL;
}

HRESULT CDTMCore::GetLayoutDescription(BSTR progId, int32_t uiKind, BSTR* layout) {
    return Give(u"CDTMCore::GetLayoutDescription", layout, [&](IUIService& service) {
        return service.GetLayoutDescription(Frame().GetUserInfo(), TextOf(progId), MapUIKind(uiKind));
    });
}

HRESULT CDTMCore::GetLayoutDescriptionForView(BSTR progId, int32_t uiKind, int32_t viewId, BSTR* layout) {
    return Give(u"CDTMCore::GetLayoutDescriptionForView", layout, [&](IUIService& service) {
        return service.GetLayoutDescriptionForView(Frame().GetUserInfo(), TextOf(progId), MapUIKind(uiKind),
                                                   static_cast<uint32_t>(viewId));
    });
}

HRESULT CDTMCore::GetViewData(BSTR progId, int32_t uiKind, int32_t viewId, BSTR* viewData) {
    return Give(u"CDTMCore::GetViewData", viewData, [&](IUIService& service) {
        return service.GetViewData(Frame().GetUserInfo(), TextOf(progId), MapUIKind(uiKind),
                                   static_cast<uint32_t>(viewId));
    });
}

HRESULT CDTMCore::GetViewDataForControls(int32_t uiKind, BSTR listOfControls, BSTR* viewData) {
    return Give(u"CDTMCore::GetViewDataForControls", viewData, [&](IUIService& service) {
        // This overload needs neither user nor ProgId: the list of controls says what is wanted.
        // HasPreEditActions reads its flag from the same view data.
        return service.GetViewData(MapUIKind(uiKind), TextOf(listOfControls));
    });
}

HRESULT CDTMCore::GetParameterDescription(int32_t uiKind, int32_t parameterId, int32_t* valueType,
                                          BSTR* controlData) {
    // Give looks at the string's pointer only, so this one is checked here, before the service is
    // asked.
    if (!valueType) return E_POINTER;
    return Give(u"CDTMCore::GetParameterDescription", controlData, [&](IUIService& service) {
        ParameterCategory category{};
        const std::u16string description =
            service.GetParameterDescription(MapUIKind(uiKind), parameterId, category);
        *valueType = static_cast<int32_t>(category);
        return description;
    });
}

HRESULT CDTMCore::SetEngineeringValue(int32_t uiKind, int32_t parameterId, BSTR value, BSTR* errorText) {
    const Location here = u"CDTMCore::SetEngineeringValue";
    const bool done = Run(here, [&] {
        IUIService* const service = model_.GetUIService();
        // A refused value is no failure of the call: it returns S_OK and the reason in errorText.
        // An empty text therefore means success, and a missing service has to be thrown instead of
        // being answered with an empty one.
        if (!service) throw CBaseException(here, ErrorCode::NotInitialized);  // no text means "accepted"
        const MemoryKind kind = MapUIKind(uiKind);
        // Online and offline values go to the classes that keep the edits until they are applied
        // or discarded. Values of other memories have no such keeper and go to the service
        // directly.
        const std::u16string error =
            kind == MemoryKind::Online    ? onlineEdits_.Enter(parameterId, TextOf(value))
            : kind == MemoryKind::Offline ? offlineEdits_.Enter(parameterId, TextOf(value))
                                          : service->SetEngineeringValue(kind, parameterId, TextOf(value));
        // A caller that doesn't want the reason may pass null. It can't tell a refused value from
        // an accepted one then, as both give S_OK.
        if (errorText) *errorText = _bstr_t(error).Detach();
        SendNavigationUpdate(kind);
    });
    return done ? S_OK : E_FAIL;
}

HRESULT CDTMCore::GetUIKind(BSTR functionCall, int32_t* uiKind) {
    if (!uiKind) return E_POINTER;
    const bool done = Run(u"CDTMCore::GetUIKind", [&] {
        const std::u16string id =
            CXMLUtilities::GetNodeValue(LoadXml(TextOf(functionCall)), u"//@func:functionId", true);
        // The frame's function ids are one higher than the kinds: 2 becomes kind 1 (offline), 3
        // becomes kind 2 (online). For any other id *uiKind keeps what the caller has put there,
        // and the call still succeeds.
        const int32_t functionId = CConversions::to_int(id, 10);
        if (functionId == 2) *uiKind = kOfflineKind;
        if (functionId == 3) *uiKind = kOnlineKind;
    });
    return done ? S_OK : E_FAIL;
}

// ---- requests for the device

ICommunicationOptimizer* CDTMCore::GetReadOptimizer() {
    // Both steps can give null: there may be no communication service yet, or one without an
    // observer. Callers have to check.
    ICommunication* const communication = model_.GetCommunicationService();
    return communication ? communication->GetObserver() : nullptr;
}

void CDTMCore::ResetReadOptimizer() {
    // The optimizer remembers which reads are on their way. Once such reads are taken out of the
    // queue this has to be forgotten, or QueueRead would go on refusing values that nothing will
    // bring.
    if (ICommunicationOptimizer* const optimizer = GetReadOptimizer()) optimizer->Clear();
}

// Whatever reads online values may be cancelled while it waits or runs. A cancel that meets none of them is
// forgotten, or it would end the next one.
std::unique_ptr<CommandRequest> CDTMCore::MakeOnlineRequest(std::function<void()> work,
                                                            CommandRequest::Kind kind,
                                                            std::u16string_view key) {
    {
        // Counted when the request is made, not when it is queued, and counted down only in its
        // end. Each request made here therefore needs its end called exactly once, whatever
        // becomes of it, or the number never gets back to 0.
        const std::scoped_lock hold(onlineRequestsLock_);
        ++onlineRequests_;
    }
    // With two requests, the first end takes the number from 2 to 1 and leaves a cancel standing
    // for the other. The second takes it to 0, and only then is the cancel forgotten. The lock
    // keeps a new cancel from slipping in between the two steps.
    const auto end = [this](bool) {
        const std::scoped_lock hold(onlineRequestsLock_);
        if (--onlineRequests_ > 0) return;
        if (IOnlineConsistencyService* const service = model_.GetOnlineConsistencyService())
            service->ForgetAbort();
    };
    return std::make_unique<CommandRequest>(std::move(work), end, kind, key);
}

void CDTMCore::CancelConsistencyUpload() {
    // Held until the abort is set. Otherwise the last request could end right after the number was
    // checked, and the abort would stay behind and hit the next request.
    const std::scoped_lock hold(onlineRequestsLock_);
    IOnlineConsistencyService* const service = model_.GetOnlineConsistencyService();
    if (onlineRequests_ == 0 || !service) return;
    service->Abort();
    work_.OnConnectionEnded();
}

bool CDTMCore::QueueConsistencyUpload() {
    // Cleared before the upload is queued, so that reads asked for from now on aren't held back by
    // what was noted for earlier ones.
    ResetReadOptimizer();
    return queue_.PushFront(
        MakeOnlineRequest([this] { work_.ReadAllOnline(); }, CommandRequest::Kind::Other, u""));
}

CPrimitiveParameter* CDTMCore::FindOnlineValue(int32_t parameterId) {
    // Null has three causes: there is no communication service, the id is unknown or belongs to
    // something other than a primitive parameter, or the value isn't exchanged with the device.
    // Callers treat them alike.
    if (!model_.GetCommunicationService()) return nullptr;
    auto* const value =
        dynamic_cast<CPrimitiveParameter*>(GetMemory(MemoryKind::Online).LookupParameter(parameterId));
    return value && value->IsCommunicated() ? value : nullptr;
}

// What waits to be applied may come from the device: then it is no edit any more.
void CDTMCore::ReadOnline(const std::function<void()>& read) {
    // The scope lasts only while the ids are collected. It is gone again when read() runs, so it
    // isn't held while the device is being waited for.
    const auto findEdits = [this] {
        const ValueScope scope(*model_.GetParameters());
        return GetMemory(MemoryKind::Online).GetModifiedParameterIds();
    };
    const std::vector<int32_t> edits = findEdits();
    read();
    // If 5 and 9 were edited and the read brings 9, the lists differ ([5, 9] and [5]) and the
    // navigation is sent anew. With equal lists nothing is sent.
    if (findEdits() != edits) SendNavigationUpdate(MemoryKind::Online);
}

// One command brings several values: what a queued read will bring isn't asked for again.
bool CDTMCore::QueueRead(int32_t wantedId, std::u16string_view key, bool front) {
    // The device status is replaced by the fault signaling right here, so the optimizer, the
    // request and the clean-up after a refused push all use the same id.
    const bool isStatus = wantedId == StandardHartParameter::DeviceStatus;
    const int32_t parameterId = isStatus ? kFaultSignaling : wantedId;
    const auto read = [this, isStatus, parameterId] {
        isStatus ? work_.ReadSilently(parameterId) : work_.ReadParameter(parameterId);
    };
    // The request is made inside this function, thus only after the optimizer has agreed, because
    // MakeOnlineRequest counts it at once.
    const auto push = [&] {
        auto request = MakeOnlineRequest([this, read] { ReadOnline(read); }, CommandRequest::Kind::Read, key);
        return front ? queue_.PushFront(std::move(request)) : queue_.PushBack(std::move(request));
    };
    ICommunicationOptimizer* const optimizer = GetReadOptimizer();
    // Held from the question to the push, so that asking whether a read is needed and queueing it
    // are one step for others that take this lock.
    const Threading::CScopedLock hold(dynamic_cast<Threading::ILockable*>(model_.GetCommunicationService()));
    // If one command brings values A and B and the read of A is queued, asking for B ends here. So
    // false doesn't have to mean failure: the value may already be on its way.
    if (optimizer && !optimizer->IsReadNeeded(parameterId)) return false;
    if (push()) return true;
    // The queue has refused, so nothing will bring the value. If the optimizer kept the command,
    // later reads of it would be turned down as not needed.
    if (optimizer) optimizer->ForgetReadCommand(parameterId);
    if (auto* const commands = dynamic_cast<ICommandBasedCommunication*>(model_.GetCommunicationService()))
        commands->GetCommandAssembler()->SignalResponseParametersReceived(
            commands->GetCommandIdentifierForParameterRead(parameterId));  // whoever waits for it goes on
    return false;
}

HRESULT CDTMCore::ReadParameterRequest(int32_t, BSTR key, int32_t parameterId, VARIANT_BOOL front,
                                       VARIANT_BOOL* queued) {
    return Answer(u"CDTMCore::ReadParameterRequest", {}, queued, [&] {
        CPrimitiveParameter* const value = FindOnlineValue(parameterId);
        // The user interface's kind is ignored: requests of this sort concern the online memory
        // alone. An unknown id is answered with false, not with an error.
        if (!value) return false;
        if (Frame().GetState() == DTMState::Online)
            return QueueRead(parameterId, TextOf(key), front == VARIANT_TRUE);
        // Without a connection nothing is queued. The value is marked first, then what depends on
        // it is updated, and the controls are told last, so that one which fetches the value on
        // the notification finds the new state. The answer is false, as no request is waiting.
        const ValueScope scope(*model_.GetParameters());
        IVirtualMemory& memory = GetMemory(MemoryKind::Online);
        if (!value->IsComputed()) value->SetValid(false);             // shows as not available
        memory.GetBufferAdministration()->UpdateBeneathEdits(false);  // and what follows from it
        memory.Notify(ControlNotification::ReceivedFromDevice, parameterId);
        return false;
    });
}

bool CDTMCore::QueueWrite(int32_t parameterId, std::u16string_view key, bool front) {
    // After a write the value has to be read again, so a read noted earlier must not make the next
    // one look superfluous. If the push is refused, this costs no more than an extra read.
    if (ICommunicationOptimizer* const optimizer = GetReadOptimizer())
        optimizer->ForgetReadCommand(parameterId);
    // A write has no end function and isn't in the number of online requests, so
    // CancelConsistencyUpload doesn't find anything to cancel when only writes are waiting.
    auto request =
        std::make_unique<CommandRequest>([this, parameterId] { work_.WriteParameter(parameterId); }, nullptr,
                                         CommandRequest::Kind::Write, key);
    return front ? queue_.PushFront(std::move(request)) : queue_.PushBack(std::move(request));
}

HRESULT CDTMCore::WriteParameterRequest(int32_t, BSTR key, int32_t parameterId, VARIANT_BOOL front,
                                        VARIANT_BOOL* queued) {
    return Answer(u"CDTMCore::WriteParameterRequest", {}, queued, [&] {
        return FindOnlineValue(parameterId) && QueueWrite(parameterId, TextOf(key), front == VARIANT_TRUE);
    });
}

HRESULT CDTMCore::CancelRequests(CommandRequest::Kind kind, BSTR key, VARIANT_BOOL all, VARIANT_BOOL* done) {
    return Answer(u"CDTMCore::CancelRequests", {}, done, [&] {
        // No key means all requests of this kind. An empty key is still a key, the one that
        // QueueEditCommand gives to its reads and writes. The answer is true even if nothing was
        // waiting.
        queue_.Remove(kind, all == VARIANT_TRUE ? std::nullopt : std::optional(TextOf(key)));
        ResetReadOptimizer();
        return true;
    });
}

HRESULT CDTMCore::CancelReadRequests(BSTR key, VARIANT_BOOL all, VARIANT_BOOL* done) {
    return CancelRequests(CommandRequest::Kind::Read, key, all, done);
}

HRESULT CDTMCore::CancelWriteRequests(BSTR key, VARIANT_BOOL all, VARIANT_BOOL* done) {
    return CancelRequests(CommandRequest::Kind::Write, key, all, done);
}

// ---- edit sessions

HRESULT CDTMCore::ManageEditSession(int32_t uiKind, int32_t code, BSTR data, VARIANT_BOOL* result) {
    if (!result) return E_POINTER;
    *result = VARIANT_FALSE;
    // Codes that return inside the switch are done at once on the caller's thread and leave the
    // result at VARIANT_FALSE, except for Close. S_OK with VARIANT_FALSE is thus the normal answer
    // to Apply or Discard. The codes that break go on to the queue below.
    const bool done = Run(u"CDTMCore::ManageEditSession", [&] {
        if (!model_.GetUIService()) return;  // nothing is set up that could be edited
        const std::u16string text(TextOf(data));
        const MemoryKind kind = MapUIKind(uiKind);
        switch (static_cast<EditCode>(code)) {
            case EditCode::Cancel:
                // Any other text leaves the switch and ends in the default of QueueEditCommand,
                // which has nothing to do for it and reports success.
                if (text == u"CancelConsistencyUpload") return CancelConsistencyUpload();
                break;
            case EditCode::Apply:
                return ApplyModifiedParameters(uiKind);
            case EditCode::Discard:
                return DiscardModifiedParameters(kind);
            case EditCode::ApplyValue:
                return ApplyEditSessionData(text);
            case EditCode::UpdateNavigation:
                return SendNavigationUpdate(kind);
            case EditCode::Close:
                // The question comes before the flags are read, because the user may take a while
                // to answer. A release or a writing that has begun meanwhile still keeps the user
                // interface from closing.
                if (uiKind == kOfflineKind) AskToApplyOfflineChanges();
                if (!isClosing_ && !(IsOnlineKind(uiKind) && onlineEdits_.AreBeingWritten()))
                    *result = VARIANT_TRUE;
                return;
            default:
                break;
        }
        queue_.Start();
        // VARIANT_TRUE means that the command is taken care of, not that a request is waiting. A
        // full queue gives VARIANT_FALSE before the command is even looked at.
        if (!queue_.IsFull() && QueueEditCommand(uiKind, code, text)) *result = VARIANT_TRUE;
    });
    return done ? S_OK : E_FAIL;
}

// Only the online user interface works with the device.
bool CDTMCore::QueueEditCommand(int32_t uiKind, int32_t code, const std::u16string& data) {
    // For commands that concern the device, "!isOnline ||" answers true for other user interfaces
    // without doing anything: a Write from kind 1 succeeds and sends nothing.
    const MemoryKind kind = MapUIKind(uiKind);
    const bool isOnline = IsOnlineKind(uiKind);
    switch (static_cast<EditCode>(code)) {
        case EditCode::UploadConsistently:
            return !isOnline || QueueConsistencyUpload();
        // QueueRead returns false both when the value is already on its way and when the push is
        // refused. IsShut tells them apart: with the queue open the caller may wait for the value,
        // with the queue shut it gets false.
        case EditCode::Read:
            // One that isn't queued comes with another one.
            return !isOnline || QueueRead(ToId(data), u"", false) || !queue_.IsShut();
        case EditCode::Write:
            // Writes go to the front and overtake the reads, which the case above puts at the
            // back.
            return !isOnline || QueueWrite(ToId(data), u"", true);
        case EditCode::CancelReads:
            if (isOnline) {
                queue_.Remove(CommandRequest::Kind::Read);
                ResetReadOptimizer();
            }
            return true;
        case EditCode::CancelWrites:
            if (isOnline) queue_.Remove(CommandRequest::Kind::Write);
            return true;
        case EditCode::Print:
            model_.GetDocumentationService()->RequestPrinting(ToId(data));
            return true;
        case EditCode::RegisterDocumentation:
            // The condition is the other way round here: online user interfaces register nothing.
            // The text is copied because it is parsed later by the worker, so a document that
            // doesn't load isn't noticed in this answer.
            return isOnline || queue_.PushBack(std::make_unique<CommandRequest>([this, data] {
                const IXMLDOMDocument2Ptr document = LoadValidXml(data);
                model_.GetDocumentationService()->RegisterFunctionDocumentation(
                    ToId(CXMLUtilities::GetAttributeValue(document, u"//UserDocumentation", u"functionId",
                                                          false)),
                    CXMLUtilities::GetNodeValue(document, u"//UserDocumentation/DocumentationData", false));
            }));
        case EditCode::PreEditActions:
            // Asked first, since QueueEditAction locks the user interfaces. Without an action the
            // answer is false, and nothing is shown or queued.
            return HasPreEditActions(kind, data) &&
                   QueueEditAction([this, kind, data] { work_.ExecutePreEditAction(kind, data); });
        case EditCode::PostEditAction:
            return HasPostEditAction(kind, ToId(data)) &&
                   QueueEditAction([this, kind, data] { work_.ExecutePostEditAction(kind, ToId(data)); });
        case EditCode::ExecuteCommand:
            return !isOnline || queue_.PushBack(std::make_unique<CommandRequest>(
                                    [this, data] { work_.ExecuteCommand(data); }));
        default:
            return true;  // of newer user interfaces: there is nothing to do for them
    }
}

bool CDTMCore::HasPreEditActions(MemoryKind kind, std::u16string_view listOfControls) {
    // Needs the UI service; ManageEditSession has turned back before this if there is none. The
    // flag stands at the root element and has to be exactly "1". Anything else counts as no
    // action.
    const std::u16string viewData = model_.GetUIService()->GetViewData(kind, listOfControls);
    return CXMLUtilities::GetAttributeValue(LoadXml(viewData)->documentElement(), u"", u"preEditActionFlag",
                                            false) == u"1";
}

bool CDTMCore::HasPostEditAction(MemoryKind kind, int32_t parameterId) {
    // An unknown id or a parameter that isn't primitive gives null and so counts as having no
    // action. An action number of 0 means the same.
    const auto* const value =
        dynamic_cast<CPrimitiveParameter*>(GetMemory(kind).LookupParameter(parameterId));
    return value && value->GetPostEditAction() != 0;
}

// The user interfaces are locked from the page on until they hear of the end.
bool CDTMCore::QueueEditAction(std::function<void()> action) {
    // Sent before the push. The other way round the worker could be done first, its end would
    // overtake the start, and the user interfaces would stay locked.
    Frame().GetUIManager().NotifyAllControls(ControlNotification::EditActionsStarted, MakeWaitingPage());
    // The end ignores whether the action has succeeded: the user interfaces have to be unlocked
    // after a failure, too.
    return queue_.PushBack(std::make_unique<CommandRequest>(std::move(action), [this](bool) {
        Frame().GetUIManager().NotifyAllControls(ControlNotification::EditActionsEnded, u"");
    }));
}

// ---- applying and discarding

void CDTMCore::ApplyModifiedParameters(int32_t uiKind) {
    if (uiKind == kOfflineKind) return ApplyOfflineParameters();
    if (uiKind != kOnlineKind) return;
    queue_.Start();
    // Marks the edits as being written before the request is queued. From here until EndWriting,
    // ManageEditSession refuses to close the online user interface. If it returns false, nothing
    // is queued.
    if (!onlineEdits_.BeginWriting()) return;
    auto request = std::make_unique<CommandRequest>([this] { work_.ApplyModifedOnlineParameters(); },
                                                    [this](bool) {
                                                        // First the mark is taken back, then the controls
                                                        // are told, so that one which closes on the
                                                        // notification isn't refused any more.
                                                        onlineEdits_.EndWriting();
                                                        Frame().GetUIManager().NotifyAllControls(
                                                            ControlNotification::WritingEnded, u"");
                                                    },
                                                    CommandRequest::Kind::Apply);
    // As while the communication is being released. Nobody may believe that they are written.
    if (!queue_.PushFront(std::move(request)))
        throw CBaseException(u"CDTMCore::ApplyModifiedParameters", ErrorCode::Busy);
}

// A transfer may begin while the frame is asked for the data set.
void CDTMCore::ApplyOfflineParameters() {
    if (offlineEdits_.AreWaiting()) {
        const CDataSetLock lock(GetPersistenceManager());
        // Left before Apply, so the edits keep waiting and the user can try again once the data
        // set can be locked.
        if (!lock) return Frame().SignalError(GetLanguageText(u"LOCKING_DATASET_FAILED_CHANGES_NOT_APPLIED"));
        const std::vector<int32_t> applied = offlineEdits_.Apply();
        // If the ids 2 and 40 were applied, the tag is among them and has to be taken over from
        // the offline memory as well, because the DTM keeps a copy of it in tag_.
        if (std::ranges::count(applied, kTag) > 0) TakeTagOf(MemoryKind::Offline);
        // The data set is marked as changed before it is published. If nothing was applied it
        // stays unmarked, and the check at the end tells whether a transfer is the reason.
        if (!applied.empty()) {
            Frame().SetDataSetState(DataSetState::ValidModified);
            GetPersistenceManager().SetDirty();
            return GetPersistenceManager().Publish(true, true);
        }
    }
    // Reached when nothing was waiting or nothing could be applied. The user hears of it only if
    // edits were really given up.
    if (offlineEdits_.DropGivenUp()) Frame().SignalError(GetLanguageText(u"CHANGES_REPLACED_BY_TRANSFER"));
}

void CDTMCore::DiscardModifiedParameters(MemoryKind kind) {
    if (kind == MemoryKind::Offline) return offlineEdits_.Discard();
    if (kind == MemoryKind::Online) return onlineEdits_.Discard();
    // Other memories have no edits kept here. ManageEditSession turns this into E_FAIL.
    throw CBaseException(u"CDTMCore::DiscardModifiedParameters", ErrorCode::InvalidArgument);
}

// Always into the data set, whoever asks.
void CDTMCore::ApplyEditSessionData(std::u16string_view data) {
    // Errors end in the log, so ManageEditSession still returns S_OK after a document that can't
    // be read. One without an ApplyData element is ignored.
    LogErrors(GetDeviceTag(), u"CDTMCore::ApplyEditSessionData", [&] {
        const IXMLDOMNodePtr entered = LoadValidXml(data)->selectSingleNode(u"//ApplyData");
        if (!entered) return;
        const int32_t id = ToId(CXMLUtilities::GetAttributeValue(entered, u"", u"parameterId", true));
        const _bstr_t value = CXMLUtilities::GetAttributeValue(entered, u"", u"newValue", true);
        _bstr_t error;
        const HRESULT hr = SetEngineeringValue(kOfflineKind, id, value.GetBSTR(), error.GetAddress());
        // Both checks are needed, since a refused value comes with S_OK and a text. What follows
        // applies all offline edits that are waiting, not just this value.
        if (SUCCEEDED(hr) && error.length() == 0) ApplyOfflineParameters();
    });
}

void CDTMCore::AskToApplyOfflineChanges() {
    LogErrors(GetDeviceTag(), u"CDTMCore::AskToApplyOfflineChanges", [&] {
        if (!offlineEdits_.AreWaiting()) return;
        const MessageResult answer = CUserDialog(&Frame()).ShowDialog(
            MessageType::Question, GetLanguageText(u"OFFLINEUI_MSGBOX_TITLE"),
            GetLanguageText(u"OFFLINEUI_ASK_USER_CLOSE_UI_V11"), MessageButtons::YesNo, DefaultButton::No);
        // Only a clear Yes applies the changes. Any other answer discards them, so no edits are
        // left waiting once the question has been answered.
        if (answer == MessageResult::Yes)
            ApplyOfflineParameters();
        else
            DiscardModifiedParameters(MemoryKind::Offline);
    });
}

void CDTMCore::SendNavigationUpdate(MemoryKind kind) {
    auto* const menus = dynamic_cast<CMenuBuilder*>(model_.GetUIService());
    // Callers may pass any kind: those without a navigation of their own are skipped, and so is a
    // service that builds no menus or doesn't exist yet.
    if (!menus || (kind != MemoryKind::Offline && kind != MemoryKind::Online)) return;
    const std::u16string_view control = kind == MemoryKind::Offline ? ProgIds::OfflineUI : ProgIds::OnlineUI;
    Frame().GetUIManager().NotifyControl(control, ControlNotification::NavigationChanged,
                                         menus->GetNavigationDescription(kind, control));
}
