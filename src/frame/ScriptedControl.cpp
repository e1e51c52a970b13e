/*
 * Takes the place of the DTM's offline and online user interfaces and does by method calls what a
 * user would do by hand. ReplaceControls registers the class under both ProgIDs, so a frame that
 * opens one of them gets this object. Init keeps the DTM and PrepareToRelease lets go of it; the
 * calls that act for the user belong between the two. What the DTM sends through UpdateUI is
 * collected in notifications, where Has looks for it.
 */
#include "frame/ScriptedControl.h"

#include <algorithm>

#include "platform/com/Classes.h"

namespace {

struct UserInterface {
    const char16_t* progId;
    int32_t uiKind;
    GUID classId;
};
constexpr UserInterface kUserInterfaces[] = {
    {ProgIds::OfflineUI, 1, "{5B2F7C1E-40C3-4B83-9C55-0E1A7D3F6B01}"_guid},
    {ProgIds::OnlineUI, 2, "{5B2F7C1E-40C3-4B83-9C55-0E1A7D3F6B02}"_guid},
};

template <class Call>
std::u16string TextFrom(const Call& call) {
    // Takes over the string that the call hands out, and frees it at the end.
    _bstr_t text;
    call(text.GetAddress());
    return text;
}

}  // namespace

void ScriptedControl::ReplaceControls() {
    for (const UserInterface& userInterface : kUserInterfaces) {
        // Leads from the ProgID to the class id; the registration below leads from there to an
        // object.
        SetClassesRootValue(std::u16string(userInterface.progId) + u"\\CLSID",
                            StringFromGUID(userInterface.classId));
        // The captured reference stays valid, since the table lives as long as the program.
        RegisterClass(userInterface.classId, [&userInterface](const GUID& iid, void** object) {
            return MakeObject<ScriptedControl>(userInterface.progId, userInterface.uiKind)
                ->QueryInterface(iid, object);
        });
    }
}

// Null for a control of another class, and for an empty pointer.
ScriptedControl* ScriptedControl::From(const com_ptr<IDtmActiveXControl>& control) {
    return dynamic_cast<ScriptedControl*>(control.Get());
}

// ---- as the frame sees it

HRESULT ScriptedControl::Init(BSTR invokeId, BSTR, IUnknown* dtm, VARIANT_BOOL* result) {
    *result = VARIANT_FALSE;
    dtm_ = dtm;
    invokeId_ = TextOf(invokeId);
    const auto services = dtm_.As<IDTMBaseServices>();
    if (!services) return S_OK;
    VARIANT_BOOL locked = VARIANT_FALSE;
    services->RegisterActiveXControl(_bstr_t(progId_).GetBSTR(), invokeId_.GetBSTR(), this, VARIANT_TRUE,
                                     &locked);
    // A lock that wasn't granted doesn't keep the control from opening. It is only remembered, so
    // that PrepareToRelease can tell the DTM whether there is one to give back.
    isDataSetLocked_ = locked == VARIANT_TRUE;
    *result = VARIANT_TRUE;
    return S_OK;
}

HRESULT ScriptedControl::PrepareToRelease(VARIANT_BOOL* result) {
    *result = VARIANT_FALSE;
    // Refuses before anything is touched, so the control goes on working and can be asked again.
    if (!mayClose) return S_OK;
    // Both calls need dtm_, so they come before it is dropped. Their answers aren't looked at: a
    // DTM that refuses them doesn't keep the control open.
    Manage(EditCode::Close);
    Manage(EditCode::Cancel, u"CancelConsistencyUpload");
    if (const auto services = dtm_.As<IDTMBaseServices>()) {
        VARIANT_BOOL done;
        services->UnregisterActiveXControl(invokeId_.GetBSTR(),
                                           isDataSetLocked_ ? VARIANT_TRUE : VARIANT_FALSE, &done);
    }
    // Otherwise the control would keep the DTM alive for as long as anyone holds the control.
    dtm_ = nullptr;
    *result = VARIANT_TRUE;
    return S_OK;
}

HRESULT ScriptedControl::UpdateUI(int32_t kind, const _variant_t& payload) {
    const auto notification = static_cast<ControlNotification>(kind);
    // Stored before the handler runs, so that Has finds it from inside the handler.
    notifications.emplace_back(notification, payload.ToText());
    if (onNotification) onNotification(notification, payload.ToText());
    return S_OK;
}

bool ScriptedControl::Has(ControlNotification kind, std::u16string_view payload) const {
    return std::ranges::any_of(notifications, [&](const auto& notification) {
        return notification.first == kind && (payload.empty() || notification.second == payload);
    });
}

// ---- as its user does

std::u16string ScriptedControl::Enter(int32_t parameterId, std::u16string_view value) {
    return TextFrom([&](BSTR* error) {
        const HRESULT hr = dtm_.As<IParameterAccess>()->SetEngineeringValue(uiKind_, parameterId,
                                                                            _bstr_t(value).GetBSTR(), error);
        // Without this, a failed call that wrote no text would look like an entry without an
        // error.
        if (FAILED(hr)) *error = _bstr_t(u"failed").Detach();
    });
}

bool ScriptedControl::Manage(EditCode code, std::u16string_view data) {
    const auto access = dtm_.As<IParameterAccess>();
    VARIANT_BOOL result = VARIANT_FALSE;
    // Without the interface the answer is false, so PrepareToRelease may call this for a DTM that
    // doesn't have it.
    return access &&
           SUCCEEDED(access->ManageEditSession(uiKind_, static_cast<int32_t>(code), _bstr_t(data).GetBSTR(),
                                               &result)) &&
           result == VARIANT_TRUE;
}

std::u16string ScriptedControl::Describe(int32_t parameterId) {
    return TextFrom([&](BSTR* description) {
        int32_t valueType = 0;
        dtm_.As<IParameterAccess>()->GetParameterDescription(uiKind_, parameterId, &valueType, description);
    });
}

bool ScriptedControl::ReadFromDevice(int32_t parameterId) {
    const auto access = dtm_.As<IParameterAccess>();
    // The same key goes into both calls, so the cancelling concerns requests made under this
    // ProgID.
    const _bstr_t key(progId_);
    VARIANT_BOOL queued = VARIANT_FALSE;
    access->CancelReadRequests(key.GetBSTR(), VARIANT_FALSE, &queued);  // it is to be read anew
    access->ReadParameterRequest(uiKind_, key.GetBSTR(), parameterId, VARIANT_TRUE, &queued);
    // True means that the request is queued, not that the value has been read.
    return queued == VARIANT_TRUE;
}

std::u16string ScriptedControl::GetLayout() {
    return TextFrom([&](BSTR* layout) {
        dtm_.As<IParameterAccess>()->GetLayoutDescription(_bstr_t(progId_).GetBSTR(), uiKind_, layout);
    });
}

std::u16string ScriptedControl::GetLayoutOfView(int32_t viewId) {
    return TextFrom([&](BSTR* layout) {
        dtm_.As<IParameterAccess>()->GetLayoutDescriptionForView(_bstr_t(progId_).GetBSTR(), uiKind_, viewId,
                                                                 layout);
    });
}

std::u16string ScriptedControl::GetViewData(std::u16string_view listOfControls) {
    return TextFrom([&](BSTR* viewData) {
        dtm_.As<IParameterAccess>()->GetViewDataForControls(uiKind_, _bstr_t(listOfControls).GetBSTR(),
                                                            viewData);
    });
}

bool ScriptedControl::StartMethod(std::u16string_view name) {
    VARIANT_BOOL started = VARIANT_FALSE;
    dtm_.As<IMethodInteraction>()->ExecuteMethod(_bstr_t(progId_).GetBSTR(), _bstr_t(name).GetBSTR(),
                                                 &started);
    // Tells only that the method has started; its end isn't waited for.
    return started == VARIANT_TRUE;
}

void ScriptedControl::Answer(std::u16string_view page) {
    // The interface demands a place for its answer, which isn't passed on.
    VARIANT_BOOL done;
    dtm_.As<IMethodInteraction>()->SetMethodResponse(_bstr_t(page).GetBSTR(), &done);
}

void ScriptedControl::CancelMethod() {
    VARIANT_BOOL done;
    dtm_.As<IMethodInteraction>()->CancelMethod(_bstr_t().GetBSTR(), &done);
}
