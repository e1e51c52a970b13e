// State, flags and set-up. What goes to the frame is in FrameEvents.cpp and FrameServices.cpp.
#include "fdt/dtm/DTMBaseImpl.h"

#include "fdt/dtm/DTMOwner.h"
#include "foundation/GIT.h"
#include "foundation/Guards.h"
#include "foundation/LanguageSupport.h"
#include "foundation/MessageDecoupler.h"
#include "foundation/XMLLoader.h"
#include "platform/threads/ProcessWide.h"

namespace {

// All DTMs of the process share the schemas and the language texts, which go with the last one.
struct Instances {
    std::mutex lock;  // over counting and releasing together: another DTM may just be starting
    int32_t count = 0;
};

}  // namespace

// The trace asks callback_ for the device tag when that level is enabled, so the callback must
// outlive this object.
CDTMBaseImpl::~CDTMBaseImpl() {
    Log(LogLevel::LibraryTrace, u"CDTMBaseImpl::~CDTMBaseImpl", u"");
}

// The count goes up and the flag is set before any member is wired, so that Terminate has
// something to undo even if a later step raises. The members are handed this object's own address,
// as well as those of deviceType_, callback_, uiManager_ and workingThreads_, so all of these must
// stay in place while they are in use.
void CDTMBaseImpl::Initialize(IDTMOwner& owner, IUnknown* dtm, com_ptr<IChannelCollection> channels) {
    {
        Instances& instances = ProcessWide<Instances>();
        const std::scoped_lock hold(instances.lock);
        ++instances.count;
    }
    isInitialized_ = true;
    channels_ = std::move(channels);
    linkedDTMs_.SetContainerServices(this);
    persistenceAdapter_.Initialize(this, &deviceType_);
    persistenceManager_.Initialize(this, this, this, &callback_, &persistenceAdapter_);
    parameterDocument_.Initialize(&owner, u"");
    functionManager_.Initialize(this, this, &uiManager_, &callback_);
    uiManager_.Initialize(this, this, &workingThreads_, dtm);
    onlineStateObserver_.Initialize(*stateMachine_.GetStateTracker());
}

void CDTMBaseImpl::Terminate() {
    Log(LogLevel::LibraryTrace, u"CDTMBaseImpl::Terminate", u"");
    // The exchange lets a single caller through. A second Terminate, or one without an Initialize,
    // leaves here, so that the process-wide count drops once for each Initialize.
    if (!isInitialized_.exchange(false)) return;
    onlineStateObserver_.Terminate();
    uiManager_.Terminate();
    // Clears the cookie, after which GetContainer looks up 0. The observer and the user interfaces
    // are ended while the frame can still be reached.
    SetContainer(nullptr);
    SetCommunication(nullptr);
    stateMachine_.GetStateTracker()->RemoveAllTriggers();
    channels_ = nullptr;
    // DTMs that are still borrowed are only logged here, not given back.
    if (borrowedDTMs_ != 0)
        Log(LogLevel::Warning, u"CDTMBaseImpl::Terminate",
            u"Imbalance between GetDTMForSystemTag and ReleaseDTMForSystemTag detected!");

    Instances& instances = ProcessWide<Instances>();
    // With two DTMs the first Terminate brings the count from 2 to 1 and returns, and the second
    // reaches 0 and releases. The lock stays held to the end of the method, so an Initialize on
    // another thread waits until the caches are gone.
    const std::scoped_lock hold(instances.lock);
    if (--instances.count > 0) return;
    GetXMLLoader()->ReleaseSchemaCache();
    GetLanguageSupport()->Clear();
}

// Uses the decoupler without a check, so SetMessageDecoupler must have been called with one
// before.
void CDTMBaseImpl::PostReleaseRequest() const {
    decoupler_->PostReleaseRequest();
}

void CDTMBaseImpl::Log(LogLevel level, const Location& location, std::u16string_view message,
                       std::u16string_view detail) const {
    // The level is tested first so that a disabled one doesn't cost a call to the callback for the
    // tag.
    if (GetLogger()->IsEnabled(level))
        GetLogger()->Log(level, GetDeviceTag(), location.Text(), message, detail);
}

// ---- what the frame gives

namespace {

// Registers the new object before the old cookie is swapped out and revoked. If registering
// raises, the old entry therefore stays in force. Null stores 0, and the swap makes sure that two
// threads never revoke the same old cookie.
template <class Interface>
void Exchange(std::atomic<uint32_t>& cookie, Interface* object) {
    GetGIT()->RevokeInterface(
        cookie.exchange(object ? GetGIT()->RegisterInterface(object, Interface::iid) : 0));
}

}  // namespace

void CDTMBaseImpl::SetContainer(IFdtContainer* container) {
    Exchange(containerCookie_, container);
    // Without a container the schema path keeps its last value.
    if (!container) return;
    _bstr_t path;
    container->GetXMLSchemaPath(path.GetAddress());
    schemaPath_ = path.str();
}

void CDTMBaseImpl::SetCommunication(IFdtCommunication* communication) {
    Exchange(communicationCookie_, communication);
}

com_ptr<IFdtContainer> CDTMBaseImpl::GetContainer() const {
    return GetGIT()->GetInterface<IFdtContainer>(containerCookie_);
}

com_ptr<IFdtCommunication> CDTMBaseImpl::GetCommunication() {
    return GetGIT()->GetInterface<IFdtCommunication>(communicationCookie_);
}

void CDTMBaseImpl::SetUserInfo(std::u16string_view xml) {
    RethrowErrors(u"CDTMBaseImpl::SetUserInfo", [&] { userInfo_.LoadFromXML(xml); });
}

void CDTMBaseImpl::SetDeviceType(const CDeviceType& deviceType) {
    Log(LogLevel::LibraryTrace, u"CDTMBaseImpl::SetDeviceType", u"");
    // Copies into the existing member, because the persistence adapter holds its address since
    // Initialize.
    deviceType.CopyTo(deviceType_);
}

void CDTMBaseImpl::SetFdtVersion(FdtVersion version) {
    if (version == GetFdtVersion()) return;
    if (version == FdtVersion::Fdt_1_2_1)
        versionExtender_ = std::make_unique<CFdtVersionExtender_1_2_1>(*this);
    else
        versionExtender_ = std::make_unique<CFdtVersionExtender_1_2>(*this);
    Log(LogLevel::LibraryTrace, u"CDTMBaseImpl::SetFdtVersion",
        u"Running in " + FdtVersionToString(GetFdtVersion()));
}

// ---- channels

void CDTMBaseImpl::AddChannel(std::u16string_view id, const com_ptr<IFdtChannel>& channel) {
    // A collection that doesn't offer IChannelDictionary can't be filled from here, and the
    // channel is then dropped without an error.
    const auto dictionary = channels_.As<IChannelDictionary>();
    if (!dictionary) return;
    const _bstr_t channelId(id);
    // The channel learns its id before it is added under that id. One without
    // IChannelConfiguration is added all the same.
    if (const auto configuration = channel.As<IChannelConfiguration>())
        configuration->SetChannelId(channelId.GetBSTR());
    dictionary->AddChannel(channelId.GetBSTR(), channel.Get());
}

void CDTMBaseImpl::ClearChannels() {
    if (const auto dictionary = channels_.As<IChannelDictionary>()) dictionary->Clear();
}

// ---- state and flags

void CDTMBaseImpl::SetState(DTMState newState, bool skipCheck, std::u16string_view reason) {
    // Setting the present state again does nothing, so it isn't refused even where the state
    // machine would forbid the step.
    if (newState == GetState()) return;
    RethrowErrors(u"CDTMBaseImpl::SetState", [&] { stateMachine_.SetState(newState, skipCheck, reason); });
}

namespace {

[[noreturn]] void Refuse(const Location& caller, std::u16string condition, DTMState state) {
    throw CBaseException(caller, ErrorCode::RejectedByStateMachine,
                         condition + u" [State:" + CDTMStateMachine::GetStateText(state) + u"]");
}

}  // namespace

// Answers true or raises, never false, so callers may ignore the result. Before Initialize and
// after Terminate every incoming call is refused, whatever the state.
bool CDTMBaseImpl::VerifyCondition(DTMCondition incomingCall) const {
    if (isInitialized_ && stateMachine_.IsCallAllowed(incomingCall)) return true;
    Refuse(u"CDTMBaseImpl::VerifyCondition", CDTMStateMachine::GetConditionText(incomingCall), GetState());
}

// What the DTM may ask of the frame depends on the FDT version in use, so the extender decides and
// not the state machine.
bool CDTMBaseImpl::VerifyCondition(OutgoingCall call) const {
    if (versionExtender_->IsOutgoingCallAllowed(call)) return true;
    Refuse(u"CDTMBaseImpl::VerifyCondition (outgoing)",
           CFdtVersionExtenderBase::GetOutgoingConditionName(call), GetState());
}

void CDTMBaseImpl::TellControls(std::u16string_view attribute, std::u16string_view value) {
    // For modifiedInDevice and 1 this gives a DTMInfo element with modifiedInDevice='1'. The value
    // goes in unescaped, so callers must pass text without quotes or markup characters.
    std::u16string info = u"<DTMInfo ";
    info.append(attribute).append(u"='").append(value).append(u"' />");
    uiManager_.NotifyAllControls(ControlNotification::DTMInfo, info);
}

template <class Value>
void CDTMBaseImpl::ChangeStored(std::atomic<Value>& value, Value newValue, std::u16string_view attribute,
                                std::u16string_view text) {
    // Also while they are told, which only queues: what they hear last is what holds.
    const std::scoped_lock hold(changeLock_);
    // An unchanged value is neither announced nor marks the data set as dirty. If it goes from
    // false to true twice, only the first call gets past this line.
    if (value.exchange(newValue) == newValue) return;
    TellControls(attribute, text);
    persistenceAdapter_.SetDirty();
}

void CDTMBaseImpl::SetDataSetState(DataSetState state) {
    ChangeStored(dataSetState_, state, u"dataSetState", DataSetStateToString(state));
}

void CDTMBaseImpl::SetIsModifiedInDevice(bool modified) {
    ChangeStored(isModifiedInDevice_, modified, u"modifiedInDevice", modified ? u"1" : u"0");
}

// This flag isn't part of the stored data set, so it bypasses ChangeStored and leaves the data set
// clean. The frame is told as well, through SignalFunctionChanged.
void CDTMBaseImpl::CanOpenPrivateDialog(bool enabled) {
    if (isPrivateDialogEnabled_.exchange(enabled) == enabled) return;
    TellControls(u"isPrivateDialogEnabled", enabled ? u"1" : u"0");
    SignalFunctionChanged();
}
