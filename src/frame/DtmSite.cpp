/*
 * Leads one DTM from its creation to its release and answers the calls that it makes meanwhile.
 * Steps go out through Agrees; calls come in through the interface methods further down, and those
 * that tell something are appended to events by Record. Where a step ends later, the code sends
 * the request and lets WaitUntil dispatch messages until the matching event is in that list. Open
 * user interfaces stand in controls_ under an invoke id, by which they are found for closing.
 * Because calls come in during a dispatch or an outgoing call, both lists can change in the middle
 * of a method.
 */
#include "frame/DtmSite.h"

#include <algorithm>

#include "contracts/DtmServices.h"
#include "frame/ControlWindow.h"
#include "frame/Documents.h"
#include "platform/com/Classes.h"
#include "platform/text/Format.h"
#include "platform/text/Numbers.h"
#include "platform/text/Text.h"
#include "platform/threads/Clock.h"
#include "platform/threads/Queue.h"

namespace {

constexpr char16_t kUser[] =
    u"<FDT xmlns='x-schema:FDTUserInformationSchema.xml'>"
    u"<FDTUserInformation userLevel='planningEngineer' administrator='1' oemService='0'/></FDT>";

constexpr uint32_t kBetweenLooks = 10;  // milliseconds

_bstr_t MakeFunctionCall(int32_t functionId) {
    return text::Format(
        u"<FDT xmlns='x-schema:DTMFunctionCallSchema.xml' xmlns:func='x-schema:DTMFunctionsSchema.xml'"
        u" xmlns:ops='x-schema:FDTOperationPhaseSchema.xml'>"
        u"<FDTFunctionCall func:functionId='%d' ops:operationPhase='engineering'/></FDT>",
        functionId);
}

constexpr char16_t kPhase[] =
    u"<FDT xmlns='x-schema:FDTOperationPhaseSchema.xml' operationPhase='engineering'/>";

int32_t ToNumber(std::u16string_view text) {
    return text::ParseInt32(text, 10).value;
}

// The call went well, and the DTM agreed.
template <class Call>
bool Agrees(const Call& call) {
    // Starts as false, so that a call which succeeds without writing an answer counts as a
    // refusal.
    VARIANT_BOOL result = VARIANT_FALSE;
    return SUCCEEDED(call(&result)) && result == VARIANT_TRUE;
}

}  // namespace

void DtmSite::Dispatch() {
    MSG message;
    while (PeekMessage(message))
        DispatchMessage(message);
}

bool DtmSite::WaitUntil(const std::function<bool()>& isTrue, uint32_t patience) {
    const uint32_t start = SystemClock().GetTickCount();
    // The condition is looked at before the time. So even a patience of 0 gets one look, and what
    // the last dispatch brought about still counts.
    while (!isTrue()) {
        // Unsigned subtraction stays right when the tick count wraps: from 0xFFFFFFF0 to 0x10 it
        // gives 32 milliseconds.
        const uint32_t passed = SystemClock().GetTickCount() - start;
        // Past this line patience - passed is above zero. With a patience of 25 and 18 passed, the
        // wait below lasts 7 milliseconds at most instead of 10.
        if (passed >= patience) return false;
        // What it waits for may come about without a message.
        MsgWaitForMultipleObjects(0, nullptr, false, std::min(patience - passed, kBetweenLooks));
        Dispatch();
    }
    return true;
}

// With an empty text the name alone decides, whatever text the event has.
bool DtmSite::HasEvent(std::string_view name, std::u16string_view text) const {
    return std::ranges::any_of(events, [&](const DtmEvent& event) {
        return event.name == name && (text.empty() || event.text == text);
    });
}

// ---- the DTM's life

bool DtmSite::Create() {
    const std::optional<GUID> classId = CLSIDFromProgID(ProgIds::Dtm);
    // dtm_ is replaced in either case, so a failed start leaves no earlier DTM in it.
    dtm_ = classId ? CreateInstance<IDtm>(*classId) : nullptr;
    return bool(dtm_);
}

// Tells the DTM who works with it, as fixed in kUser. Both ways to start end with this step.
bool DtmSite::Configure() {
    return Agrees([&](VARIANT_BOOL* result) { return dtm_->Config(_bstr_t(kUser).GetBSTR(), result); });
}

// The order is fixed: empty persistent state, environment, device type, user. The first refusal
// ends the start, but dtm_ stays set then, until DropDtm or another start.
bool DtmSite::StartNew() {
    const _bstr_t systemTag(systemTag_);
    if (!Create() || FAILED(dtm_.As<IPersistStreamInit>()->InitNew())) return false;
    if (!Agrees([&](auto* result) { return dtm_->Environment(systemTag.GetBSTR(), this, result); }))
        return false;

    // The frame's user would choose one of the device types that the DTM offers. This one has one.
    _bstr_t information;
    dtm_.As<IDtmInformation>()->GetInformation(information.GetAddress());
    const IXMLDOMNodePtr offered = LoadDocument(information.view())->selectSingleNode(u"//fdt:DtmDeviceType");
    if (!offered) return false;
    // The chosen element goes back to the DTM as the XML that it was offered in.
    const _bstr_t deviceType(offered->xml());
    return Agrees([&](auto* result) { return dtm_->InitNew(deviceType.GetBSTR(), result); }) && Configure();
}

bool DtmSite::StartStored(std::string_view dataSet) {
    const com_ptr<IStream> stream = CreateMemoryStream();
    stream->Write(dataSet.data(), static_cast<uint32_t>(dataSet.size()), nullptr);
    // Writing has left the position at the end, and Load reads from where the stream stands.
    stream->Seek(0, STREAM_SEEK_SET, nullptr);
    const _bstr_t systemTag(systemTag_);
    // Load takes the place of the persistent InitNew here, and no device type is passed.
    return Create() && SUCCEEDED(dtm_.As<IPersistStreamInit>()->Load(stream.Get())) &&
           Agrees([&](auto* result) { return dtm_->Environment(systemTag.GetBSTR(), this, result); }) &&
           Configure();
}

bool DtmSite::SetCommunication(IFdtCommunication* channel) {
    return Agrees([&](auto* result) { return dtm_->SetCommunication(channel, result); });
}

// Needs a DTM: dtm_ is used without a check.
bool DtmSite::Ask(HRESULT (IDtm::*step)(VARIANT_BOOL* result)) {
    return Agrees([&](auto* result) { return ((*dtm_).*step)(result); });
}

bool DtmSite::ReleaseCommunication(uint32_t patience) {
    static constexpr char kReady[] = "OnPreparedToReleaseCommunication";
    // An event left from an earlier release would end the wait below at once, before the DTM is
    // ready this time.
    std::erase_if(events, [](const DtmEvent& event) { return event.name == kReady; });
    return Ask(&IDtm::PrepareToReleaseCommunication) &&
           WaitUntil([&] { return HasEvent(kReady); }, patience) && Ask(&IDtm::ReleaseCommunication);
}

bool DtmSite::ReleaseDtm(uint32_t patience) {
    static constexpr char kReady[] = "OnPreparedToRelease";
    // The controls go first, as they hold references to the DTM. If one refuses to close, the DTM
    // isn't asked at all.
    if (!CloseControls() || !Ask(&IDtm::PrepareToRelease)) return false;
    // When the time runs out dtm_ is kept, so the frame can still reach the DTM.
    if (!WaitUntil([&] { return HasEvent(kReady); }, patience)) return false;
    DropDtm();
    return true;
}

// ---- what the frame asks for

bool DtmSite::Request(TransferRequest transfer, std::u16string_view invokeId) {
    const auto parameter = dtm_.As<IDtmOnlineParameter>();
    // True means only that the DTM has taken the request; how the transfer went is told by its
    // event.
    return Agrees([&](auto* result) {
        return ((*parameter).*transfer)(_bstr_t(invokeId).GetBSTR(), _bstr_t().GetBSTR(), result);
    });
}

bool DtmSite::Cancel(std::u16string_view invokeId) {
    const auto parameter = dtm_.As<IDtmOnlineParameter>();
    return Agrees([&](auto* result) { return parameter->CancelAction(_bstr_t(invokeId).GetBSTR(), result); });
}

bool DtmSite::Transfer(TransferRequest request, std::string_view finished, uint32_t patience) {
    // Transfers and controls share one counter, so no number is given twice: after "transfer 1"
    // the next control is "control 2".
    const std::u16string invokeId = text::Format(u"transfer %d", ++lastInvokeId_);
    // Searches anew each time instead of keeping an iterator, because events may grow during the
    // dispatch and move its elements.
    const auto end = [&] {
        return std::ranges::find_if(
            events, [&](const DtmEvent& event) { return event.name == finished && event.text == invokeId; });
    };
    // Three things must hold: the request was taken, its end came in time under this invoke id,
    // and that end reports success. The last search finds the event that the wait has just seen.
    return Request(request, invokeId) && WaitUntil([&] { return end() != events.end(); }, patience) &&
           end()->value == VARIANT_TRUE;
}

bool DtmSite::Upload(uint32_t patience) {
    return Transfer(&IDtmOnlineParameter::UploadRequest, "OnUploadFinished", patience);
}

bool DtmSite::Download(uint32_t patience) {
    return Transfer(&IDtmOnlineParameter::DownloadRequest, "OnDownloadFinished", patience);
}

void DtmSite::AllowDialogs() {
    Agrees([&](auto* result) { return dtm_->PrivateDialogEnabled(VARIANT_TRUE, result); });
}

void DtmSite::ShowHelp() {
    Agrees([&](auto* result) {
        return dtm_.As<IDTMBaseServices>()->SetItem(_bstr_t(u"ShowHelp").GetBSTR(), _variant_t(0), result);
    });
}

// Fetches the whole parameter document from the DTM for each query, so nothing here goes stale.
std::u16string DtmSite::FindParameter(std::u16string_view query) {
    _bstr_t parameters;
    dtm_.As<IDtmParameter>()->GetParameters(_bstr_t().GetBSTR(), parameters.GetAddress());
    return FindText(LoadDocument(parameters.view()), query);
}

bool DtmSite::HasNewDataSet() {
    return FindParameter(u"//FDT/@fdt:dataSetState") == u"default";
}

uint8_t DtmSite::GetPollingAddress() {
    return static_cast<uint8_t>(ToNumber(FindParameter(u"//@slaveAddress")));
}

bool DtmSite::SetPollingAddress(uint8_t address) {
    const auto parameter = dtm_.As<IDtmParameter>();
    _bstr_t parameters;
    parameter->GetParameters(_bstr_t().GetBSTR(), parameters.GetAddress());
    const IXMLDOMDocument2Ptr document = LoadDocument(parameters.view());
    // The DTM gets its own document back with this one value changed; whatever else it wrote is
    // returned with it. If the attribute is missing, nothing is sent.
    const IXMLDOMNodePtr shown = document->selectSingleNode(u"//@slaveAddress");
    if (!shown) return false;
    shown->putText(text::Format(u"%u", uint32_t{address}));
    return Agrees([&](auto* result) {
        return parameter->SetParameters(_bstr_t().GetBSTR(), _bstr_t(document->xml()).GetBSTR(), result);
    });
}

std::u16string DtmSite::Print(int32_t functionId) {
    _bstr_t document;
    dtm_.As<IDtmDocumentation>()->GetDocumentation(MakeFunctionCall(functionId).GetBSTR(),
                                                   document.GetAddress());
    return document;
}

// Reads back the attribute that MakeFunctionCall writes. OpenControlFor needs it for calls that
// come from the DTM, where only the document is known.
int32_t DtmSite::GetFunctionId(std::u16string_view functionCall) {
    return ToNumber(FindText(LoadDocument(functionCall), u"//@func:functionId"));
}

std::vector<DtmFunction> DtmSite::GetFunctions() {
    _bstr_t offered;
    dtm_->GetFunctions(_bstr_t(kPhase).GetBSTR(), offered.GetAddress());
    std::vector<DtmFunction> functions;
    // Takes elements at any depth, so functions within groups end up in the same flat list.
    const IXMLDOMNodeListPtr elements = LoadDocument(offered.view())->selectNodes(u"//*[@functionId]");
    while (const IXMLDOMNodePtr element = elements->nextNode()) {
        // Status is looked for only among the element's direct children, so that of a nested
        // function doesn't count for the one around it.
        if (FindText(element, u"./Status/@hidden") == u"1") continue;
        const int32_t id = ToNumber(GetAttribute(element, u"functionId"));
        // The DTM is asked for a ProgID for each function that is shown, and a control counts as
        // present only if that ProgID leads to a class id.
        functions.push_back({id, GetAttribute(element, u"label"), FindText(element, u".//@applicationId"),
                             FindText(element, u"./Status/@enabled") == u"1",
                             CLSIDFromProgID(GetControlClass(MakeFunctionCall(id)).view()).has_value()});
    }
    return functions;
}

// ---- user interfaces

_bstr_t DtmSite::GetControlClass(const _bstr_t& functionCall) {
    _bstr_t progId;
    dtm_.As<IDtmActiveXInformation>()->GetActiveXProgId(functionCall.GetBSTR(), progId.GetAddress());
    return progId;
}

com_ptr<IDtmActiveXControl> DtmSite::OpenControl(int32_t functionId) {
    return OpenControlFor(MakeFunctionCall(functionId));
}

// Tries the class in a window first and without one afterwards, enters the control in the list and
// then initializes it. Null means that neither way gave a control, or that Init refused.
com_ptr<IDtmActiveXControl> DtmSite::OpenControlFor(const _bstr_t& functionCall) {
    const _bstr_t progId = GetControlClass(functionCall);
    OpenedControl opened;
    opened.invokeId = text::Format(u"control %d", ++lastInvokeId_);
    opened.functionId = GetFunctionId(functionCall.view());
    // The window's cross takes the same way as a request of the DTM, so onCloseRequest hears of
    // both. The id is captured as a copy, since opened ends with this method.
    opened.window = std::make_shared<ControlWindow>([this, invokeId = opened.invokeId] {
        VARIANT_BOOL closed = VARIANT_FALSE;
        CloseActiveXControlRequest(_bstr_t(invokeId).GetBSTR(), &closed);
    });
    opened.control = opened.window->Open(systemTag_, progId.view(), controlParent);
    if (!opened.control) {  // one without a window
        // From here on the entry has no window, and GetWindow answers None for it.
        opened.window = nullptr;
        const std::optional<GUID> classId = CLSIDFromProgID(progId.view());
        if (classId) opened.control = CreateInstance<IDtmActiveXControl>(*classId);
    }
    if (!opened.control) return nullptr;
    // Entered before Init, so that a call coming in during Init can already find the control by
    // its id. The list gets a copy; the local one keeps the control alive even if the entry is
    // removed meanwhile.
    controls_.push_back(opened);
    if (onControls) onControls();
    if (Agrees([&](auto* result) {
            return opened.control->Init(_bstr_t(opened.invokeId).GetBSTR(), functionCall.GetBSTR(),
                                        dtm_.Get(), result);
        }))
        return opened.control;
    // The entry was made before Init, so it has to go again. onControls is then called a second
    // time.
    Forget(opened.invokeId);
    return nullptr;
}

HWND DtmSite::OpenedControl::GetWindow() const {
    return window ? HWND(*window) : HWND::None;
}

HWND DtmSite::GetControlWindow() const {
    return controls_.empty() ? HWND::None : controls_.back().GetWindow();
}

// False for an unknown id too, not only for a control that refuses.
bool DtmSite::CloseControl(std::u16string_view invokeId) {
    const auto found = std::ranges::find(controls_, invokeId, &OpenedControl::invokeId);
    if (found == controls_.end()) return false;
    // A reference of its own, because calls may come in during PrepareToRelease and change
    // controls_; found may not be valid afterwards. For the same reason Forget searches again by
    // the id.
    const com_ptr<IDtmActiveXControl> control = found->control;
    if (!Agrees([&](auto* closed) { return control->PrepareToRelease(closed); })) return false;
    Forget(invokeId);
    return true;
}

void DtmSite::Forget(std::u16string_view invokeId) {
    const auto found = std::ranges::find(controls_, invokeId, &OpenedControl::invokeId);
    if (found == controls_.end()) return;
    // The control and its window are let go of at the end of the method, after the list has been
    // changed and onControls has run. Whatever their end sets off meets a list without them.
    const OpenedControl closed = std::move(*found);  // goes when nobody finds it any more
    controls_.erase(found);
    if (onControls) onControls();
}

bool DtmSite::CloseControls() {
    // Closes the oldest first. The id is copied, since a view into the entry would dangle once
    // Forget removes it. A refusal stops the loop; those closed before it stay closed.
    while (!controls_.empty())
        if (!CloseControl(std::u16string(controls_.front().invokeId))) return false;
    return true;
}

HRESULT DtmSite::OpenActiveXControlRequest(BSTR, BSTR functionCall, VARIANT_BOOL* result) {
    *result = OpenControlFor(TextOf(functionCall)) ? VARIANT_TRUE : VARIANT_FALSE;
    return S_OK;
}

HRESULT DtmSite::CloseActiveXControlRequest(BSTR invokeId, VARIANT_BOOL* result) {
    const std::u16string wanted(TextOf(invokeId));
    // With a handler the DTM hears true at once, whatever becomes of the control later. Without
    // one CloseControl decides, and its refusal goes back to the caller.
    if (onCloseRequest) onCloseRequest(wanted);
    *result = onCloseRequest || CloseControl(wanted) ? VARIANT_TRUE : VARIANT_FALSE;
    return S_OK;
}

// ---- the container

HRESULT DtmSite::GetXMLSchemaPath(BSTR* result) {
    *result = _bstr_t(schemaFolder_).Detach();
    return S_OK;
}

HRESULT DtmSite::LockDataSet(BSTR, VARIANT_BOOL* result) {
    // Works on a copy of the handler, which may therefore replace onLock while it runs. The two
    // conditions are read after it, so what changes during the wait still counts.
    if (const auto wait = onLock) wait();
    *result = grantsDataSet && locks == 0 ? VARIANT_TRUE : VARIANT_FALSE;
    // A lock is granted only at 0, so a second request is refused until the first lock is given
    // back.
    if (*result) ++locks;
    return S_OK;
}

HRESULT DtmSite::UnlockDataSet(BSTR, VARIANT_BOOL* result) {
    *result = locks > 0 ? VARIANT_TRUE : VARIANT_FALSE;
    // An unlock without a lock is answered with false and leaves the count at 0.
    if (*result) --locks;
    return S_OK;
}

HRESULT DtmSite::SaveRequest(BSTR, VARIANT_BOOL* result) {
    *result = VARIANT_FALSE;
    if (!savesDataSet || !dtm_) return S_OK;
    // At once: later the DTM may be in no state for it.
    const auto persistence = dtm_.As<IPersistStreamInit>();
    uint64_t size = 0;
    if (FAILED(persistence->GetSizeMax(&size))) return S_OK;
    std::string bytes(size, '\0');
    const com_ptr<IStream> stream = CreateMemoryStream();
    // The 0 leaves the DTM's mark for unsaved changes in place. Until keep has taken the bytes the
    // save may still fail, and the DTM must go on counting as changed.
    if (FAILED(persistence->Save(stream.Get(), 0))) return S_OK;
    stream->Seek(0, STREAM_SEEK_SET, nullptr);
    uint32_t read = 0;
    stream->Read(bytes.data(), static_cast<uint32_t>(bytes.size()), &read);
    if (read != bytes.size() || (keep && !keep(bytes))) return S_OK;
    // What this writes is thrown away; the call is made for the 1, which clears that mark.
    // dataSet_ is replaced only now, so a save that failed before leaves the previous one intact.
    persistence->Save(CreateMemoryStream().Get(), 1);  // now it counts as saved
    dataSet_ = std::move(bytes);
    *result = VARIANT_TRUE;
    // Only a save that went through becomes an event.
    return Record("SaveRequest");
}

// ---- what the DTM tells

HRESULT DtmSite::Record(std::string_view name, BSTR text, int32_t value) {
    // Copies the text, because the BSTR belongs to the caller and may be gone after the call.
    events.push_back({std::string(name), std::u16string(TextOf(text)), value});
    if (onEvent) onEvent(DtmEvent(events.back()));  // a copy: more may come meanwhile
    return S_OK;
}

HRESULT DtmSite::OnApplicationClosed(BSTR invokeId) {
    return Record("OnApplicationClosed", invokeId);
}
HRESULT DtmSite::OnDownloadFinished(BSTR invokeId, VARIANT_BOOL success) {
    // VARIANT_TRUE is -1, so a success arrives in value as -1; Transfer compares with the
    // constant, not with 1.
    return Record("OnDownloadFinished", invokeId, success);
}
HRESULT DtmSite::OnErrorMessage(BSTR, BSTR message) {
    return Record("OnErrorMessage", message);
}
HRESULT DtmSite::OnFunctionChanged(BSTR) {
    return Record("OnFunctionChanged");
}
HRESULT DtmSite::OnInvokedFunctionFinished(BSTR invokeId, VARIANT_BOOL success) {
    return Record("OnInvokedFunctionFinished", invokeId, success);
}
HRESULT DtmSite::OnOnlineStateChanged(BSTR, VARIANT_BOOL online) {
    return Record("OnOnlineStateChanged", nullptr, online);
}
HRESULT DtmSite::OnParameterChanged(BSTR, BSTR parameter) {
    return Record("OnParameterChanged", parameter);
}
HRESULT DtmSite::OnPreparedToRelease(BSTR) {
    return Record("OnPreparedToRelease");
}
HRESULT DtmSite::OnPreparedToReleaseCommunication(BSTR) {
    return Record("OnPreparedToReleaseCommunication");
}
HRESULT DtmSite::OnPrint(BSTR, BSTR functionCall) {
    return Record("OnPrint", functionCall);
}
HRESULT DtmSite::OnProgress(BSTR, BSTR title, int16_t percent, VARIANT_BOOL show) {
    // Goes past Record, so only onEvent sees it. A percent of 40 arrives as 40 while it is shown,
    // and as -1 once show is false.
    if (onEvent) onEvent({"OnProgress", std::u16string(TextOf(title)), show ? percent : -1});
    return S_OK;
}
HRESULT DtmSite::OnScanResponse(BSTR invokeId, BSTR) {
    return Record("OnScanResponse", invokeId);
}
HRESULT DtmSite::OnUploadFinished(BSTR invokeId, VARIANT_BOOL success) {
    return Record("OnUploadFinished", invokeId, success);
}

HRESULT DtmSite::UserDialog(BSTR, BSTR userMessage, BSTR* answer) {
    std::u16string button = onUserDialog ? onUserDialog(TextOf(userMessage)) : u"";
    // An empty button, from the handler or for want of one, falls back to the default named in the
    // message itself.
    if (button.empty()) button = FindText(LoadDocument(TextOf(userMessage)), u"//@messageDefault");
    *answer = _bstr_t(u"<FDT xmlns='x-schema:FDTUserMessageSchema.xml'><FDTUserMessage resultMessage='" +
                      button + u"'/></FDT>")
                  .Detach();
    // Recorded when the answer is already written, so onEvent comes too late to choose the button.
    return Record("UserDialog", userMessage);
}
