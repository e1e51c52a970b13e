/*
 * Ties the device model, the branding file, the frame and the device's connection together into
 * one DTM. Initialize finds the folder, settings and branding; OnInitNew then builds the model for
 * one device type and subscribes to its tag and to state changes. The tag and the address each
 * exist twice, in tag_ and address_ and as parameters of the model, and much of the code here
 * keeps the two in step. Work that follows a change of the device goes through queue_ and isn't
 * done inside the notification.
 */
#include "core/DTMCore.h"

#include "DeviceModel/layout/MenuBuilder.h"
#include "fdt/documents/DTMInformationDocument.h"
#include "foundation/Conversions.h"
#include "foundation/Guards.h"
#include "foundation/LanguageSupport.h"
#include "foundation/Paths.h"
#include "foundation/StringUtilities.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "platform/files/Files.h"
#include "platform/text/Format.h"
#include "platform/text/Text.h"
#include "platform/window/Windows.h"

namespace {

constexpr int32_t kPollingAddress = 1;  // parameters that every HART device has
constexpr size_t kTagLength = 8;

constexpr int32_t kOfflineFunction = 2;
constexpr int32_t kOnlineFunction = 3;
constexpr int32_t kAboutFunction = 10;

// Packed ASCII has fewer; the device's own tools take these too.
bool IsTagCharacter(char16_t c) {
    // Space to underscore and the small letters. The one gap is 96, the backquote; from 123 on
    // nothing is taken. Since small letters pass, "pump" isn't changed by
    // Callback_SetParameterDocument.
    return (c >= 32 && c <= 95) || (c >= 97 && c <= 122);
}

// What fits a device: without the blanks that fill it up there.
std::u16string ToTag(std::u16string_view text) {
    // Cuts first and trims afterwards, so blanks at the cut go as well: "PUMP 12 NORTH" becomes
    // "PUMP 12 " and then "PUMP 12". A text of blanks becomes empty, which
    // Callback_SetParameterDocument relies on.
    return CStringUtilities::TrimRight(text.substr(0, kTagLength));
}

constexpr std::u16string_view kAddressInDocument =
    u"//dtmPara:BusInformation/dtmPara:SlaveAddress/@slaveAddress";

// Fills address and returns its number. When the document's address can't be read, the error is
// held and replaced by one in the user's language that quotes the text as written.
uint8_t ReadAddress(const CDTMParameterDocumentImpl& document, CSlaveAddressInfo& address) {
    const Location here = u"CDTMCore::ReadAddress";
    uint8_t number = 0;
    const CBaseException error = HoldErrors(here, [&] {
        document.ReadBusInformation(address);
        number = address.GetSlaveAddress();
    });
    if (!error.IsSet()) return number;
    // Taken from the document itself, since address may not hold what was written there.
    const std::u16string written =
        CXMLUtilities::GetNodeValue(document.GetDocument(), kAddressInDocument, false);
    throw CBaseException(here, text::Format(GetLanguageText(u"ADDRESS_NOT_VALID"), written),
                         error.GetDetail());
}

uint32_t ToNumber(const _variant_t& value) {
    // Goes by way of text, so that a number and a string with its decimal digits are treated
    // alike.
    return CConversions::to_uint(value.ToText(), 10);
}

}  // namespace

CDTMCore::CDTMCore(const Clock& clock) : clock_(clock), model_(clock) {
    // The callback holds this, so the object must stay where it is for as long as access_ may
    // call.
    access_.FollowDevice([this](uint8_t pollingAddress) { OnDeviceMoved(pollingAddress); });
}

bool CDTMCore::Initialize() {
    // Comes first: the settings are read from this folder, and the language file and help page are
    // looked for in it later.
    moduleFolder_ = GetDllFolder();
    settings_ = ReadSettings(moduleFolder_);
    branding_.Initialize(u".\\XML\\DTMInfo.xml");
    return CDTMBase::Initialize();
}

// ---- languages

// The file may have the language itself, or the one that its country shares with others. What a translation
// lacks stays English.
void CDTMCore::Callback_SetLanguage(std::u16string_view lcid) {
    constexpr std::u16string_view english = u"1033";
    CLanguageSupport& texts = *GetLanguageSupport();
    // Asked for the present language, it does nothing, and the controls aren't told.
    if (texts.GetLanguage() == lcid) return;
    const std::u16string path = CombinePath(moduleFolder_, u".\\NLS\\Language.xml");
    const auto load = [&](std::u16string_view code) {  // false: it isn't listed, and nothing has changed
        const CBaseException error = HoldErrors(u"CDTMCore::Callback_SetLanguage",
                                                [&] { texts.SetLanguageFromFile(path, code, true); });
        // An unlisted language is an expected answer and gives false. Any other error, as with an
        // unreadable file, goes on to the caller.
        if (error.IsSet() && error.GetErrorCode() != ErrorCode::LanguageNotSupported) throw error;
        return !error.IsSet();
    };
    std::u16string code(lcid);
    if (!load(code)) {
        // The low ten bits of a Windows language id are the primary language, without the country.
        // Swiss German, 2055 or 0x807, becomes 7, and English, 1033 or 0x409, becomes 9.
        code = CConversions::to_string(CConversions::to_uint(lcid, 10) & 0x3FF);
        if (texts.GetLanguage() == code) return;
        if (!load(code))
            throw CBaseException(u"CDTMCore::Callback_SetLanguage", u"Language ID not supported", code);
    }
    if (code != english) {  // beneath it
        // The first load has shown that the language exists. Now English is laid down and the
        // language loaded again over it. The order matters: with English last, its texts would win
        // and it would be the present language.
        load(english);
        load(code);
    }
    Frame().GetUIManager().NotifyAllControls(ControlNotification::DTMInfo, u"<DTMInfo languageChanged='1'/>");
}

// ---- the device types

bool CDTMCore::IsDeviceTypeSupported(CDeviceType& deviceType) {
    CDTMInformationDocumentImpl supported;
    supported.LoadTemplate(branding_.GetDTMInformation()->xml());
    CDeviceType type;
    // Device types are matched by name alone. Other version details may differ.
    for (int32_t i = 0; i < supported.GetDeviceTypeCount(); ++i)
        if (supported.GetDeviceType(i, type) && type.GetVerInfo_Name() == deviceType.GetVerInfo_Name())
            return true;
    return false;
}

void CDTMCore::FillInformationDocument(CDTMInformationDocumentImpl& document) {
    document.LoadTemplate(branding_.GetDTMInformation()->xml());
    CDeviceType type;
    for (int32_t i = 0; i < document.GetDeviceTypeCount(); ++i) {
        // type is reused from one round to the next. Without this line, an entry that can't be
        // read could pass on the previous type's name and icon.
        if (!document.GetDeviceType(i, type)) continue;
        const std::u16string icon = branding_.GetDeviceIconPath(type.GetVerInfo_Name());
        if (!icon.empty()) type.AddDeviceIcon(DeviceGraphicState::None, icon);
    }
}

std::u16string CDTMCore::Callback_GetDeviceIdentificationInformation(CDeviceType& deviceType,
                                                                     std::u16string_view protocolId) {
    return branding_.GetDeviceIdentInformation(deviceType.GetVerInfo_Name(), protocolId)->xml();
}

// ---- the set-up for the device type

void CDTMCore::OnInitNew(CDeviceType& deviceType) {
    // It may have failed half-way, and the frame may try again.
    if (!deviceTypeName_.empty())
        throw CBaseException(u"CDTMCore::OnInitNew", ErrorCode::RejectedByStateMachine,
                             u"It has been set up already");
    RegisterUserInterfaceFunctions();
    // A name that isn't empty is the mark of a set-up. It is set before the model is built, so a
    // failure in one of the steps below leaves a further call refused.
    deviceTypeName_ = deviceType.GetVerInfo_Name();
    // Until a device or a document brings another one, the DTM is named after its type, cut to
    // eight characters.
    tag_.SetValue(ToTag(deviceTypeName_));
    address_.SetSlaveAddress(0);
    InitializeDeviceModel();
    // Needs the model from the line before, whose memories it writes to.
    LinkSlaveAddressWithDeviceModel();
    for (const MemoryKind kind : {MemoryKind::Online, MemoryKind::Offline})
        GetMemory(kind).GetPrimitiveParameter(kTag)->AddObserver(this);

    // The casts give the list one element type. A restored address_ doesn't reach the model by
    // itself; OnStateChanged links it again at ExistingCreated.
    for (IPersistence* part : {static_cast<IPersistence*>(&tag_), static_cast<IPersistence*>(&address_),
                               model_.GetPersistenceService()->GetPersistence()})
        GetPersistenceManager().RegisterPersistentObject(*part);

    using enum DTMState;
    CStateTracker& tracker = *Frame().GetStateMachine().GetStateTracker();
    // These settle which changes OnStateChanged hears of. Going between CommunicationSet and
    // Configured, in either direction, changes the functions on offer; falling back from Online or
    // GoingOffline ends a connection. A new case in OnStateChanged needs its trigger here.
    tracker.AddTransitionTrigger(CommunicationSet, Configured, this);
    tracker.AddTransitionTrigger(Configured, CommunicationSet, this);
    tracker.AddStateTrigger(ExistingCreated, this);
    for (const DTMState connected : {Online, GoingOffline})
        tracker.AddTransitionTrigger(connected, CommunicationSet, this);
}

void CDTMCore::RegisterUserInterfaceFunctions() {
    CFunctionManagerImpl& functions = Frame().GetFunctionManager();
    // The ids are used again for the documentation sections in InitializeDeviceModel, so both
    // places have to agree.
    functions.AddStandardFunction(kOfflineFunction, ApplicationId::OfflineParameterize, ProgIds::OfflineUI,
                                  Availability::Always, true);
    functions.AddStandardFunction(kOnlineFunction, ApplicationId::OnlineParameterize, ProgIds::OnlineUI,
                                  Availability::Online, true);
    functions.AddActiveXFunction(kAboutFunction, u"DTMCOREIMPL_ABOUTDTM_FUNCTION_LABEL", ProgIds::AboutUI,
                                 Availability::Always, false);
}

void CDTMCore::InitializeDeviceModel() {
    auto interfaces = std::make_unique<CHartBaseLibraryInterfaces>();
    interfaces->dtmBase = &Frame();
    interfaces->uiManager = &Frame().GetUIManager();
    interfaces->moduleFolder = moduleFolder_;
    interfaces->deviceType = &GetDeviceType();
    interfaces->containerServices = &Frame();
    interfaces->functionManager = &Frame().GetFunctionManager();
    interfaces->userInfo = &Frame().GetUserInfo();
    interfaces->dtmStatus = &Frame();
    interfaces->persistenceManager = &GetPersistenceManager();
    interfaces->hartAccess = &access_;
    // The structure is handed over here, so each member must be filled before this line. They are
    // plain addresses, most of them of parts of this object or its frame, which must outlive their
    // use by the model.
    model_.InitializeForDTM(std::move(interfaces), {ProgIds::OfflineUI, ProgIds::OnlineUI});

    // With the name set, a request for the large picture without a device type finds the one of
    // this DTM.
    branding_.SetDeviceTypeName(deviceTypeName_);
    model_.GetUIService()->SetBrandingManager(&branding_);
    model_.GetUIService()->SetDescriptionOption(10);
    GetMemory(MemoryKind::Online).AddNotificationTarget(ProgIds::ObserveUI);
    IDocumentationService& printing = *model_.GetDocumentationService();
    // Filed under the id of the function, by which a PrintRequest names what to print: 2 is the
    // offline section, 3 the online one.
    printing.AddDocumentation(kOfflineFunction, MemoryKind::Offline, u"Offline UI", u"offline section");
    printing.AddDocumentation(kOnlineFunction, MemoryKind::Online, u"Online UI", u"online section");
}

void CDTMCore::LinkSlaveAddressWithDeviceModel() {
    LogErrors(GetDeviceTag(), u"CDTMCore::LinkSlaveAddressWithDeviceModel", [&] {
        // The raw value of the polling address is a single byte.
        const uint8_t address[] = {address_.GetSlaveAddress()};
        // Not as an edit: what the user has entered and not applied yet stays that.
        for (const MemoryKind kind : {MemoryKind::Offline, MemoryKind::Online})
            GetMemory(kind).GetPrimitiveParameter(kPollingAddress)->SetRawValue(address);
        // It is where the device is looked for. Which one it has it tells itself.
        CPrimitiveParameter& told = *GetMemory(MemoryKind::Online).GetPrimitiveParameter(kPollingAddress);
        // Comes after the loop, which has just written a value there too. The offline value is
        // left as written.
        told.SetTimeStamp(0);
        told.SetValid(false);
    });
}

// ---- the parameter document

void CDTMCore::FillParameterDocument(CDTMParameterDocumentImpl& document) {
    // The address is written even when the model has no export service; then it is all that the
    // document gets from here.
    document.SetBusInformation(address_);
    if (IExportService* const service = model_.GetExportService()) service->WriteExportedVariables(document);
}

// All of it or nothing: what may be refused comes first. True: the data set has changed.
bool CDTMCore::Callback_SetParameterDocument(const CDTMParameterDocumentImpl& document) {
    const Location here = u"CDTMCore::Callback_SetParameterDocument";
    // An upload would replace it, and so would what a failed one puts back.
    if (transfers_.AreThereAny()) throw CBaseException(here, ErrorCode::Busy);
    // A new device's tag is blank. Then the present one stays, and so does the address where there is none:
    // without one the next connection would fail.
    std::u16string tag = ToTag(document.GetTag());
    if (tag.empty()) tag = GetDeviceTag();
    // Worked on as a copy. address_ keeps its value until nothing can be refused any more.
    CSlaveAddressInfo address = address_;
    if (document.GetDocument()->selectSingleNode(u"//dtmPara:BusInformation/dtmPara:SlaveAddress")) {
        const uint8_t wanted = ReadAddress(document, address);
        // With a connection in place, a document that repeats the present address is still taken;
        // a different one is refused.
        if (Frame().GetStateMachine().IsCommunicationAvailable() && wanted != address_.GetSlaveAddress())
            throw CBaseException(here, ErrorCode::RejectedByStateMachine,
                                 u"The connection is one to the present address");
    }
    // The last step that can refuse the document. It undoes its own changes before it throws, and
    // tag_ and address_ haven't been touched by then.
    bool isChanged = TakeExportedValues(document);

    // One character outside the set puts the whole tag in capitals. It is a warning and the
    // document is still taken.
    if (!std::ranges::all_of(tag, IsTagCharacter)) {
        tag = CStringUtilities::ToUpper(tag);
        Frame().SignalError(
            u"Warning: The tag was translated as Packed ASCII string as it should only contain Packed ASCII "
            u"characters.");
    }
    // Has to stand before the assignments, after which nothing would differ. The tag is compared
    // in its final form, so a blank one in the document, replaced by the present one above,
    // doesn't count as a change.
    isChanged |= tag != GetDeviceTag() || !address.IsEqual(address_);
    tag_.SetValue(tag);
    if (!address.IsEqual(address_)) address_ = address;
    // Reads address_, so it has to follow the assignment.
    LinkSlaveAddressWithDeviceModel();
    return isChanged;
}

bool CDTMCore::TakeExportedValues(const CDTMParameterDocumentImpl& document) {
    IExportService* const service = model_.GetExportService();
    if (!service) return false;
    // Lasts to the end of the method and so covers the reading as well as the way back after an
    // error.
    const ValueScope scope(*model_.GetParameters());
    CBinaryBuffer& values = *GetMemory(MemoryKind::Offline).GetBuffer(false);
    // values refers to the live buffer, while these two are copies. They serve to undo a failed
    // import, and before also shows whether a successful one has changed anything.
    const CBinaryBuffer before = values, edits = *GetMemory(MemoryKind::Offline).GetBuffer(true);
    const CBaseException error =
        HoldErrors(u"CDTMCore::TakeExportedValues", [&] { service->ReadExportedParameters(document); });
    if (!error.IsSet()) return !values.IsEqual(before);
    GetMemory(MemoryKind::Offline).GetBuffer(true)->Assign(edits);
    values.Assign(before);
    // Runs when both buffers are back, so that the updaters work on the restored values and not on
    // half an import.
    GetMemory(MemoryKind::Offline).RunUpdaters(true);
    // Thrown on after the restoring, so the caller stops before it sets the tag or the address.
    throw error;
}

// ---- what the user interfaces ask for by name

_variant_t CDTMCore::Callback_GetItem(std::u16string_view key) {
    if (key == u"CompanyLogoPath") return branding_.GetCompanyLogoPath();
    if (key == u"CompanyHomePageURL") return branding_.GetCompanyHomePageURL();
    if (key == u"DeviceImagePath") return branding_.GetDevicePicturePath(deviceTypeName_);
    if (key == u"ABOUT_VIEW_URL") return branding_.GetAboutFilePath();
    if (key == u"DeviceCategory") return GetLanguageText(u"ID_CATEGORY_OF_DEVICE");
    if (key == u"Manufacturer") return GetDeviceType().GetVerInfo_Vendor();
    if (key == u"DTMVersion")
        return CXMLUtilities::GetAttributeValue(branding_.GetDTMInformation(),
                                                u"./DtmInfo/fdt:VersionInformation", u"version", false);
    if (key == u"AreChangesBeingWritten") return onlineEdits_.AreBeingWritten() ? u"1" : u"0";
    if (key == u"IsIdentityCheckNeeded") return work_.IsIdentityCheckNeeded() ? u"1" : u"0";
    if (key == u"CyclicTimeInterval") return _variant_t::FromBits(VT_UINT, settings_.cyclicTimeInterval);
    if (key == u"LanguageCode") return GetLanguageSupport()->GetLanguage();
    if (key == u"IsConsistencyUploadNeeded") {
        // Without the service the answer is neither "0" nor "1": control falls to the end and
        // gives an empty value, the same as for an unknown key.
        const IOnlineConsistencyService* const service = model_.GetOnlineConsistencyService();
        if (service) return service->IsConsistent() ? u"0" : u"1";
    }
    if (key == u"OfflineUIIcons") {
        // The service may be of another class. Then the cast gives null and the answer is empty.
        auto* const menus = dynamic_cast<CMenuBuilder*>(model_.GetUIService());
        if (menus) return menus->GetNavigationDescription(MemoryKind::Offline, ProgIds::OfflineUI);
    }
    return {};
}

bool CDTMCore::Callback_SetItem(std::u16string_view key, const _variant_t& value) {
    if (key == u"MaxNumberOfWorkerQueueItems") {
        queue_.SetLimit(ToNumber(value));
    } else if (key == u"PrintRequest") {
        const auto functionId = static_cast<int32_t>(ToNumber(value));
        // Without a documentation service nothing is printed, and the answer is still true.
        if (IDocumentationService* const service = model_.GetDocumentationService())
            service->RequestPrinting(functionId);
    } else if (key == u"ShowHelp") {
        // Where private dialogs are disabled, ShowHelp isn't called and the answer is true. The
        // topic is the low 16 bits: 65541 becomes 5.
        return !Frame().IsPrivateDialogEnabled() || ShowHelp(ToNumber(value) & 0xFFFF);
    } else {
        // Stricter than Callback_GetItem, which answers an unknown key with an empty value.
        throw CBaseException(u"CDTMCore::Callback_SetItem", ErrorCode::ItemNotFound, std::u16string(key));
    }
    return true;
}

// Nobody looks for a page by himself that he doesn't know of: whoever has no browser hears where it lies.
bool CDTMCore::ShowHelp(uint32_t topic) {
    // The page's name is one of the language texts, so the help follows the chosen language. Topic
    // 12 is opened as that page with "#12" behind it.
    const std::u16string page = CombinePath(moduleFolder_, GetLanguageText(u"DTM_ONLINE_HELP"));
    if (OpenLink(page + text::Format(u"#%u", topic))) return true;
    Frame().SignalError(
        text::Format(GetLanguageText(u"HELP_NOT_SHOWN"), text::FromUtf8(files::ToNative(page))));
    return false;
}

// ---- what happens in the DTM

void CDTMCore::OnStateChanged(DTMState oldState, DTMState newState, std::u16string_view) {
    // By the triggers set in OnInitNew, the old state is Online or GoingOffline here. This way
    // ends without SignalFunctionChanged.
    if (newState == DTMState::CommunicationSet && oldState != DTMState::Configured)
        return work_.OnConnectionEnded();
    // address_ is a persistent object and may have been restored since OnInitNew linked it, so the
    // model gets it again.
    if (newState == DTMState::ExistingCreated) LinkSlaveAddressWithDeviceModel();
    Frame().SignalFunctionChanged();
}

std::u16string CDTMCore::GetTagOf(MemoryKind memoryKind) {
    const ValueScope scope(*model_.GetParameters());
    return GetMemory(memoryKind).GetPrimitiveParameter(kTag)->GetDisplayValue();
}

// The DTM is called as its device is.
void CDTMCore::TakeTagOf(MemoryKind memoryKind) {
    tag_.SetValue(GetTagOf(memoryKind));
    Frame().SignalParameterChanged();
}

void CDTMCore::OnValueChanged(int32_t, MemoryKind memoryKind) {
    // An offline edit doesn't rename the DTM.
    if (memoryKind == MemoryKind::Online) TakeTagOf(memoryKind);
}

void CDTMCore::OnRawValueSet(int32_t, MemoryKind memoryKind) {
    // An upload that fails leaves the DTM its name.
    if (memoryKind == MemoryKind::Offline && transfers_.AreThereAny()) {
        // Just noted here. OnTransferEnded takes the tag over once the transfer has succeeded.
        isTagReceived_ = true;
        return;
    }
    // Nothing is signalled or queued when the tag that was set is the one the DTM has already.
    if (GetTagOf(memoryKind) == GetDeviceTag()) return;
    TakeTagOf(memoryKind);
    // Left to the queue, so that the data set isn't locked and published in the middle of this
    // notification.
    queue_.PushBack(std::make_unique<CommandRequest>([this] { LockPublishUnlockSequence(); }));
}

void CDTMCore::OnTransferEnded(bool hasSucceeded) {
    // The exchange has to come first. With hasSucceeded in front, a failed transfer would leave
    // the mark standing, and the next one would take over a tag that it hadn't received.
    if (isTagReceived_.exchange(false) && hasSucceeded) TakeTagOf(MemoryKind::Offline);
}

// The next connection is made to the new address already. The frame has to know it, too, also when the user
// has applied it and left: nobody would find the actuator again.
void CDTMCore::OnDeviceMoved(uint8_t pollingAddress) {
    // Set at once, while the model and the frame are told later from the queue.
    address_.SetSlaveAddress(pollingAddress);
    // Reads address_ when it runs, not when it is queued. If the device moves to 3 and then to 5
    // before that, both requests publish 5.
    const auto publish = [this] {
        LinkSlaveAddressWithDeviceModel();
        Frame().SignalParameterChanged();
        LockPublishUnlockSequence();
    };
    queue_.PushLast(std::make_unique<CommandRequest>(publish, nullptr, CommandRequest::Kind::Publish));
}
