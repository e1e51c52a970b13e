// The course of every call, and the DTM's life from its creation to its release. Documents are in
// DTMDocuments.cpp, the calls of the user interfaces in DTMUserInterfaces.cpp.
#include "fdt/dtm/DTMBase.h"

#include "fdt/HART/ErrorCodes.h"
#include "foundation/Conversions.h"
#include "foundation/Guards.h"
#include "foundation/LanguageSupport.h"
#include "foundation/MessageDecoupler.h"
#include "foundation/XMLLoader.h"
#include "platform/com/Classes.h"

// ---- the course of a call

bool CDTMBase::Run(const Location& entry, const std::function<void()>& body) {
    // The body can cost the DTM its other references; this one keeps the members valid until the
    // error has been logged.
    const com_ptr<IDtm> alive(this);
    impl_.Log(LogLevel::LibraryTrace, entry, u"");
    return LogErrors(GetDeviceTag(), entry, body);
}

HRESULT CDTMBase::Answer(const Location& entry, std::optional<DTMCondition> condition, VARIANT_BOOL* result,
                         const std::function<bool()>& body) {
    if (!result) return E_POINTER;
    *result = VARIANT_FALSE;
    // A state that doesn't allow the call raises in VerifyCondition, so the body is skipped and
    // the result stays VARIANT_FALSE. S_OK goes back all the same: the frame has to look at the
    // result, not at the HRESULT.
    Run(entry, [&] {
        if (condition) impl_.VerifyCondition(*condition);
        if (body()) *result = VARIANT_TRUE;
    });
    return S_OK;
}

// The text is given out as far as it came, also when a later step has failed.
HRESULT CDTMBase::AnswerText(const Location& entry, std::optional<DTMCondition> condition, BSTR* result,
                             const std::function<void(std::u16string& text)>& body) {
    if (!result) return E_POINTER;
    std::u16string text;
    Run(entry, [&] {
        if (condition) impl_.VerifyCondition(*condition);
        body(text);
    });
    *result = _bstr_t(text).Detach();
    return S_OK;
}

// ---- creation and release

bool CDTMBase::Initialize() {
    const Location here = u"CDTMBase::Initialize";
    const com_ptr<IDtm> alive(this);
    InitializeLogger();
    const bool isReady = LogErrors(GetDeviceTag(), here, [&] {
        const auto channels = CreateInstance<IChannelCollection>(CLSID_ChannelDictionary);
        if (!channels) throw CBaseException(here, ErrorCode::ComCreationFailed, u"CChannelDictionary");
        impl_.Initialize(*this, static_cast<IDtm*>(this), channels);
        impl_.SetMessageDecoupler(CMessageDecoupler::Create(this));
    });
    // Terminate takes back what was set up before the failure, as the steps above may have been
    // done only in part.
    if (!isReady) {
        Terminate();
        return false;
    }
    // Kept apart from the steps above: a failure here is logged, but the DTM is still usable and
    // Initialize returns true. Without a language, LCID 1033 is taken.
    LogErrors(GetDeviceTag(), here, [&] {
        const std::u16string language = GetLanguageSupport()->GetLanguage();
        const std::u16string lcid = language.empty() ? u"1033" : language;
        Callback_SetLanguage(lcid);
        impl_.SetLanguage(lcid);
    });
    impl_.Log(LogLevel::LibraryTrace, here, u"");
    return true;
}

// Can run twice for one DTM, from AsynchronousReleaseDTM and again from FinalRelease, so each step
// has to bear a repetition. The channels go first, since they point to this object and its
// handlers.
void CDTMBase::Terminate() {
    LogErrors(GetDeviceTag(), u"CDTMBase::Terminate", [&] {
        ClearChannels();
        impl_.Terminate();
    });
}

// From here on the frame has nothing to do with the DTM any more. It is destroyed with its last reference,
// which may be this one.
void CDTMBase::AsynchronousReleaseDTM() {
    const Location here = u"CDTMBase::AsynchronousReleaseDTM";
    impl_.Log(LogLevel::LibraryTrace, here, u"");
    // Has its own error handling, so that a lock that can't be given up doesn't keep the DTM from
    // being released.
    LogErrors(GetDeviceTag(), here, [&] { GetPersistenceManager().GiveUpLock(); });
    impl_.SignalPreparedToRelease();
    Terminate();
    // The member is emptied before the reference goes, at the end of the scope. That may destroy
    // the object, so nothing after this line may touch a member.
    const com_ptr<IUnknown> last = std::exchange(self_, nullptr);
}

void CDTMBase::OnMessage(uint32_t message, WPARAM wParam, LPARAM) {
    if (message != CMessageDecoupler::DecoupledMessage) return;
    // The message owns the string it carries. It is taken over only once the message is known to
    // be the decoupled one, and freed even if the request raises.
    const std::unique_ptr<std::u16string> invokeId(reinterpret_cast<std::u16string*>(wParam));
    impl_.CloseActiveXRequest(*invokeId, false);
}

// ---- IDtm

HRESULT CDTMBase::Environment(BSTR systemTag, IFdtContainer* container, VARIANT_BOOL* result) {
    return Answer(u"CDTMBase::_Environment", DTMCondition::Environment, result, [&] {
        impl_.SetSystemTag(TextOf(systemTag));
        impl_.SetContainer(container);
        const std::u16string schemas = impl_.GetXmlSchemaPath();
        if (!schemas.empty()) GetXMLLoader()->AddSchemaFolder(schemas, true);
        // A new data set comes here as NewCreated from the InitNew without arguments, becomes
        // NewEnabled, and gets to Running through the InitNew with a device type. A loaded one
        // comes as ExistingCreated and is Running at once.
        const bool isNew = impl_.GetState() == DTMState::NewCreated;
        impl_.SetState(isNew ? DTMState::NewEnabled : DTMState::Running, false, u"");
        // Last, so that a step that raises above leaves no reference to itself behind, which would
        // keep the DTM alive with nobody to release it.
        self_ = static_cast<IDtm*>(this);
        return true;
    });
}

HRESULT CDTMBase::InitNew(BSTR deviceType, VARIANT_BOOL* result) {
    const Location here = u"CDTMBase::_InitNew";
    return Answer(here, DTMCondition::InitNew, result, [&] {
        CDeviceType type(TextOf(deviceType), &impl_);
        if (!IsDeviceTypeSupported(type)) {
            SignalError(ErrorCode::DeviceTypeNotSupported, here);
            impl_.Log(LogLevel::Error, here, u"Device type was not accepted!", TextOf(deviceType));
            return false;
        }
        // The device may still change the type, which is passed by reference, before it is stored.
        // A refused type has left above with the state as it was.
        OnInitNew(type);
        impl_.SetDeviceType(type);
        impl_.SetState(DTMState::Running, false, u"");
        GetPersistenceManager().Publish(false, true);
        return true;
    });
}

HRESULT CDTMBase::Config(BSTR userInformation, VARIANT_BOOL* result) {
    return Answer(u"CDTMBase::_Config", DTMCondition::Config, result, [&] {
        impl_.SetUserInfo(TextOf(userInformation));
        impl_.SetState(DTMState::Configured, false, u"");
        return true;
    });
}

HRESULT CDTMBase::SetCommunication(IFdtCommunication* communication, VARIANT_BOOL* result) {
    const Location here = u"CDTMBase::_SetCommunication";
    return Answer(here, DTMCondition::SetCommunication, result, [&] {
        if (!communication) throw CBaseException(here, CommunicationErrorCode::NoParentChannel);
        // Channel and state are set before the device is asked, so that OnSetCommunication can
        // already work with them.
        impl_.SetCommunication(communication);
        impl_.SetState(DTMState::CommunicationSet, false, u"");
        bool isReady = false;
        // Caught here and not in Answer: a raise has to count as a refusal and reach the lines
        // below, which take back the channel and return to Configured.
        LogErrors(GetDeviceTag(), here, [&] { isReady = OnSetCommunication(); });
        if (isReady) return true;
        impl_.SetCommunication(nullptr);
        impl_.SetState(DTMState::Configured, false, u"");
        return false;
    });
}

// Raises rather than returning a flag: Answer then logs the reason, and the frame gets
// VARIANT_FALSE with the state unchanged.
void CDTMBase::RefuseWhileBusy(const Location& entry) const {
    if (impl_.IsBusy()) throw CBaseException(entry, ErrorCode::Busy);
}

HRESULT CDTMBase::PrepareToReleaseCommunication(VARIANT_BOOL* result) {
    const Location here = u"CDTMBase::_PrepareToReleaseCommunication";
    return Answer(here, DTMCondition::PrepareToReleaseCommunication, result, [&] {
        RefuseWhileBusy(here);
        bool completesLater = false;
        if (!OnPrepareToReleaseCommunication(completesLater)) return false;
        // If the device completes later, it has to send this signal itself. The state stays the
        // same here; ReleaseCommunication changes it.
        if (!completesLater) impl_.SignalPreparedToReleaseCommunication();
        return true;
    });
}

HRESULT CDTMBase::ReleaseCommunication(VARIANT_BOOL* result) {
    return Answer(u"CDTMBase::_ReleaseCommunication", DTMCondition::ReleaseCommunication, result, [&] {
        // A refusal keeps both the channel and the state, so the connection can be used further.
        if (!OnReleaseCommunication()) return false;
        impl_.SetCommunication(nullptr);
        impl_.SetState(DTMState::Configured, false, u"");
        return true;
    });
}

HRESULT CDTMBase::PrepareToDelete(VARIANT_BOOL* result) {
    const Location here = u"CDTMBase::_PrepareToDelete";
    return Answer(here, DTMCondition::PrepareToDelete, result, [&] {
        RefuseWhileBusy(here);
        if (!OnPrepareToDelete()) return false;
        // Comes after OnPrepareToDelete, so the device may have agreed and the call still fails
        // over an open control. OnPrepareToDelete must therefore not take the deletion for
        // certain.
        if (impl_.GetUIManager().HasRegisteredControls()) throw CBaseException(here, ErrorCode::OpenViews);
        impl_.SetState(DTMState::Destroyed, false, u"");
        return true;
    });
}

HRESULT CDTMBase::PrepareToRelease(VARIANT_BOOL* result) {
    const Location here = u"CDTMBase::_PrepareToRelease";
    return Answer(here, DTMCondition::PrepareToRelease, result, [&] {
        RefuseWhileBusy(here);
        if (!OnPrepareToRelease()) return false;
        impl_.GetUIManager().Shutdown();
        // Has to come before the Zombie state. Its errors are logged inside, so a refused lock
        // doesn't stop the release.
        if (impl_.GetState() == DTMState::Configured) LockPublishUnlockSequence();
        impl_.SetState(DTMState::Zombie, false, u"");
        impl_.Log(LogLevel::LibraryTrace, here, u"DTM is in zombie state");
        impl_.PostReleaseRequest();  // comes back as AsynchronousReleaseDTM, after this call
        return true;
    });
}

HRESULT CDTMBase::SetLanguage(int32_t languageId, VARIANT_BOOL* result) {
    return Answer(u"CDTMBase::_SetLanguage", DTMCondition::SetLanguage, result, [&] {
        const std::u16string lcid = CConversions::to_string(languageId);
        if (lcid == impl_.GetLanguage()) return true;
        // The device comes first: if it raises, the old language stays stored, and the same
        // request later isn't taken for one already done.
        Callback_SetLanguage(lcid);
        impl_.SetLanguage(lcid);
        impl_.SignalFunctionChanged();
        return true;
    });
}

HRESULT CDTMBase::InvokeFunctionRequest(BSTR invokeId, BSTR functionCall, VARIANT_BOOL* result) {
    return Answer(u"CDTMBase::_InvokeFunctionRequest", DTMCondition::InvokeFunctionRequest, result, [&] {
        // VARIANT_TRUE tells the frame only that nothing was raised here, not how the function
        // ended.
        impl_.GetFunctionManager().ExecuteFunction(TextOf(invokeId), TextOf(functionCall));
        return true;
    });
}

HRESULT CDTMBase::PrivateDialogEnabled(VARIANT_BOOL enabled, VARIANT_BOOL* result) {
    return Answer(u"CDTMBase::_PrivateDialogEnabled", DTMCondition::PrivateDialogEnabled, result, [&] {
        // Only VARIANT_TRUE, which is -1, allows dialogs; a 1 counts as a no.
        impl_.CanOpenPrivateDialog(enabled == VARIANT_TRUE);
        return true;
    });
}

// ---- IPersistStreamInit: the results are those of COM

HRESULT CDTMBase::Persist(const Location& entry, std::optional<DTMCondition> condition,
                          const std::function<void()>& body) {
    // Unlike in Answer, a refused state or a raise reaches the caller as E_FAIL, since these
    // methods have no separate result for it.
    const bool done = Run(entry, [&] {
        if (condition) impl_.VerifyCondition(*condition);
        body();
    });
    return done ? S_OK : E_FAIL;
}

HRESULT CDTMBase::GetClassID(GUID* classId) {
    if (!classId) return E_POINTER;
    *classId = Callback_GetClassID();
    return S_OK;
}

// If the question itself fails, the answer is S_FALSE, the same as for an unchanged data set.
HRESULT CDTMBase::IsDirty() {
    bool isDirty = false;
    Run(u"CDTMBase::_IsDirty", [&] { isDirty = GetPersistenceManager().IsDirty(); });
    return isDirty ? S_OK : S_FALSE;
}

HRESULT CDTMBase::Load(IStream* stream) {
    if (!stream) return E_POINTER;
    return Persist(u"CDTMBase::_Load", DTMCondition::PersistLoad, [&] {
        GetPersistenceManager().Load(stream);
        // Reached only after a complete load. After a failed one the state stays, and InitNew
        // below asks HasFailedToLoad.
        impl_.SetState(DTMState::ExistingCreated, false, u"");
    });
}

HRESULT CDTMBase::Save(IStream* stream, int32_t clearDirty) {
    if (!stream) return E_POINTER;
    // The release publishes a last time, and not every frame saves at once when it is asked to.
    const bool isLate = impl_.GetState() == DTMState::Zombie && GetPersistenceManager().GetSizeMax() > 0;
    // The state check is left out only for a Zombie that has something to save; a Zombie with size
    // 0 is checked like any other.
    return Persist(u"CDTMBase::_Save", isLate ? std::nullopt : std::optional(DTMCondition::PersistSave),
                   [&] { GetPersistenceManager().Save(stream, clearDirty != 0); });
}

HRESULT CDTMBase::GetSizeMax(uint64_t* bytes) {
    if (!bytes) return E_POINTER;
    *bytes = 0;
    return Persist(u"CDTMBase::_GetSizeMax", {}, [&] { *bytes = GetPersistenceManager().GetSizeMax(); });
}

HRESULT CDTMBase::InitNew() {
    const Location here = u"CDTMBase::_InitNew (IPersistInit)";
    return Persist(here, DTMCondition::PersistInitNew, [&] {
        // Stops a frame that turns to a new data set after a failed Load, as saving that one would
        // overwrite the stored data.
        if (GetPersistenceManager().HasFailedToLoad())
            throw CBaseException(here, ErrorCode::RejectedByStateMachine,
                                 u"The stored data set couldn't be loaded, and would be lost");
        impl_.SetState(DTMState::NewCreated, false, u"");
    });
}

// ---- the data set and channels

void CDTMBase::LockPublishUnlockSequence() {
    LogErrors(GetDeviceTag(), u"CDTMBase::LockPublishUnlockSequence", [&] {
        // Tests false when the lock wasn't granted; then nothing is published, and no error is
        // raised.
        const CDataSetLock lock(GetPersistenceManager());
        if (lock) GetPersistenceManager().Publish(true, false);
    });
}

com_ptr<IFdtChannel> CDTMBase::AddChannel(std::u16string_view id, int32_t flags,
                                          IChannelCommunicationHandler* communication,
                                          IChannelTopologyHandler* topology, int32_t context) {
    // IDTMOwner is a protected base, so the conversion has to happen in this member; MakeObject
    // couldn't do it.
    IDTMOwner& owner = *this;
    // Kept here as CChannel besides the collection that the frame sees, because Disconnect isn't
    // part of IFdtChannel. A channel replaced there under the same id stays in this list and is
    // still disconnected at the end.
    channels_.push_back(MakeObject<CChannel>(flags, owner, communication, topology, context));
    impl_.AddChannel(id, channels_.back());
    return channels_.back();
}

void CDTMBase::ClearChannels() {
    // The list is emptied before the first Disconnect, so a second call finds nothing to do, while
    // the loop holds the references until it ends.
    for (const com_ptr<CChannel>& channel : std::exchange(channels_, {}))
        channel->Disconnect();  // the frame may keep it longer
    impl_.ClearChannels();
}
