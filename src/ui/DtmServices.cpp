/*
 * Wraps the COM interfaces of a DTM in calls that take and give plain C++ types. Connect has to
 * run first: it fetches the interfaces and keeps the invoke id that registering, unregistering and
 * closing pass along. Most failures are thrown as _com_error by Check; registering, reading an
 * item and queueing reads are milder and don't throw for a failed call.
 */
#include "ui/DtmServices.h"

namespace {

void Check(HRESULT hr) {
    if (FAILED(hr)) throw _com_error(hr);
}

// Only the lack of an interface is no failure.
template <class Interface>
com_ptr<Interface> Query(IUnknown* object) {
    com_ptr<Interface> found;
    // A null object is treated like one that lacks the interface: both give a null pointer. Any
    // other failure throws in Check.
    const HRESULT hr = object ? object->QueryInterface(Interface::iid, found.Receive()) : E_NOINTERFACE;
    if (hr != E_NOINTERFACE) Check(hr);
    return found;
}

template <class Call>
std::u16string TextFrom(const Call& call) {
    _bstr_t text;
    // The check comes before the text is used, so a failed call never passes for an empty text.
    Check(call(text.GetAddress()));
    return text;
}

}  // namespace

void CDtmServices::Connect(IUnknown* dtm, std::u16string_view invokeId) {
    invokeId_ = invokeId;
    ui_ = Query<IDTMUIServices>(dtm);
    // The information is asked of the object behind ui_ if there is one, else of the DTM itself.
    info_ = Query<IDTMInfoServices>(ui_ ? static_cast<IUnknown*>(ui_.Get()) : dtm);
    base_ = Query<IDTMBaseServices>(dtm);
    parameters_ = Query<IParameterAccess>(dtm);
    methods_ = Query<IMethodInteraction>(dtm);
    user_ = Query<IUserInteraction>(dtm);
}

bool CDtmServices::Register(IDtmActiveXControl* control, bool& isDataSetLocked) {
    VARIANT_BOOL locked = VARIANT_FALSE;
    // Generic, since the two interfaces offer the same call without sharing a type for it.
    const auto registerAt = [&](auto& services) {
        return SUCCEEDED(services->RegisterActiveXControl(progId_.GetBSTR(), invokeId_.GetBSTR(), control,
                                                          VARIANT_TRUE, &locked));
    };
    // Where ui_ exists, its answer is final: base_ isn't tried after a refusal. With neither, the
    // result is false.
    const bool isRegistered = ui_ ? registerAt(ui_) : base_ && registerAt(base_);
    // The lock counts only if registering worked; otherwise the caller gets false whatever the
    // call left in locked.
    isDataSetLocked = isRegistered && locked == VARIANT_TRUE;
    return isRegistered;
}

void CDtmServices::Unregister(bool unlock) {
    VARIANT_BOOL done = VARIANT_FALSE;
    const VARIANT_BOOL unlocks = unlock ? VARIANT_TRUE : VARIANT_FALSE;
    // The same preference as in Register, so the control is taken off where it was put on. The
    // outcome isn't passed on.
    if (ui_)
        ui_->UnregisterActiveXControl(invokeId_.GetBSTR(), unlocks, &done);
    else if (base_)
        base_->UnregisterActiveXControl(invokeId_.GetBSTR(), unlocks, &done);
}

void CDtmServices::RequestClose() {
    Check(base_->CloseRequest(invokeId_.GetBSTR()));
}

std::u16string CDtmServices::GetDtmInfo() const {
    return TextFrom([&](BSTR* text) { return info_ ? info_->GetDTMInfo(text) : base_->GetDTMInfo(text); });
}

std::u16string CDtmServices::GetItem(std::u16string_view key) const {
    _variant_t value;
    // An item that can't be read looks like an empty one to the caller.
    return SUCCEEDED(base_->GetItem(_bstr_t(key).GetBSTR(), &value)) ? value.ToText() : u"";
}

void CDtmServices::Print() {
    VARIANT_BOOL accepted = VARIANT_FALSE;
    // The number sent depends on the kind of interface: 3 for kOnlineUI, 2 for the others.
    const int32_t functionId = uiKind_ == kOnlineUI ? 3 : 2;
    Check(base_->SetItem(_bstr_t(u"PrintRequest").GetBSTR(), _variant_t(functionId), &accepted));
}

void CDtmServices::ShowHelp(uint32_t topic) {
    VARIANT_BOOL isShown = VARIANT_FALSE;
    Check(base_->SetItem(_bstr_t(u"ShowHelp").GetBSTR(), _variant_t(topic), &isShown));
}

std::u16string CDtmServices::GetLayout() const {
    return TextFrom(
        [&](BSTR* text) { return parameters_->GetLayoutDescription(progId_.GetBSTR(), uiKind_, text); });
}

std::u16string CDtmServices::GetLayoutOfView(int32_t viewId) const {
    return TextFrom([&](BSTR* text) {
        return parameters_->GetLayoutDescriptionForView(progId_.GetBSTR(), uiKind_, viewId, text);
    });
}

std::u16string CDtmServices::GetViewData(std::u16string_view listOfControls) const {
    return TextFrom([&](BSTR* text) {
        // The temporary _bstr_t lives until the call has returned, so its pointer is good for the
        // whole call. Don't store it for later.
        return parameters_->GetViewDataForControls(uiKind_, _bstr_t(listOfControls).GetBSTR(), text);
    });
}

std::u16string CDtmServices::Describe(int32_t parameterId) const {
    // The call wants a place for the kind; only the text is handed on.
    int32_t kind = 0;
    return TextFrom(
        [&](BSTR* text) { return parameters_->GetParameterDescription(uiKind_, parameterId, &kind, text); });
}

std::u16string CDtmServices::SetValue(int32_t parameterId, std::u16string_view value) {
    return TextFrom([&](BSTR* text) {
        return parameters_->SetEngineeringValue(uiKind_, parameterId, _bstr_t(value).GetBSTR(), text);
    });
}

bool CDtmServices::Manage(EditCode code, std::u16string_view data) {
    VARIANT_BOOL result = VARIANT_FALSE;
    // There are two kinds of no: a failed call throws, while one that works but declines gives
    // false.
    Check(parameters_->ManageEditSession(uiKind_, static_cast<int32_t>(code), _bstr_t(data).GetBSTR(),
                                         &result));
    return result == VARIANT_TRUE;
}

void CDtmServices::RequestRead(uint32_t parameterId) {
    VARIANT_BOOL isQueued = VARIANT_FALSE;
    // Neither the call's result nor isQueued is passed on, so the caller can't tell from here
    // whether a value will come.
    parameters_->ReadParameterRequest(uiKind_, progId_.GetBSTR(), static_cast<int32_t>(parameterId),
                                      VARIANT_FALSE, &isQueued);
}

void CDtmServices::CancelReads() {
    VARIANT_BOOL done = VARIANT_FALSE;
    // Goes by the program id alone, so it isn't limited to one parameter.
    parameters_->CancelReadRequests(progId_.GetBSTR(), VARIANT_FALSE, &done);
}

bool CDtmServices::ExecuteMethod(std::u16string_view name) {
    VARIANT_BOOL isStarted = VARIANT_FALSE;
    // False means that the call worked but the method wasn't started; a failed call throws
    // instead.
    Check(methods_->ExecuteMethod(progId_.GetBSTR(), _bstr_t(name).GetBSTR(), &isStarted));
    return isStarted == VARIANT_TRUE;
}

void CDtmServices::CancelMethod() {
    VARIANT_BOOL done = VARIANT_FALSE;
    Check(methods_->CancelMethod(_bstr_t().GetBSTR(), &done));
}

void CDtmServices::Respond(std::u16string_view methodPage) {
    VARIANT_BOOL done = VARIANT_FALSE;
    Check(methods_->SetMethodResponse(_bstr_t(methodPage).GetBSTR(), &done));
}

void CDtmServices::ShowMessage(MessageType type, std::u16string_view title, std::u16string_view text) {
    // Without IUserInteraction the message is dropped silently.
    if (user_)
        Check(user_->ShowMessage(static_cast<int32_t>(type), _bstr_t(title).GetBSTR(),
                                 _bstr_t(text).GetBSTR()));
}

MessageResult CDtmServices::Ask(std::u16string_view title, std::u16string_view text, MessageButtons buttons,
                                DefaultButton defaultButton, MessageResult unasked) {
    // With nobody to ask, the caller's own fallback is the answer, so it should be one the caller
    // can go on with. Once the user can be asked, unasked plays no part.
    if (!user_) return unasked;
    int32_t answer = 0;
    Check(user_->AskQuestion(static_cast<int32_t>(MessageType::Question), _bstr_t(title).GetBSTR(),
                             _bstr_t(text).GetBSTR(), static_cast<int32_t>(buttons),
                             static_cast<int32_t>(defaultButton), &answer));
    return static_cast<MessageResult>(answer);
}
