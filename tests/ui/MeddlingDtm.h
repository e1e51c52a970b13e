// Stands between the real DTM and one of its user interfaces: passes everything on but what a test changes.
#pragma once

#include <functional>
#include <set>
#include <string>

#include "contracts/Dtm.h"
#include "contracts/DtmServices.h"

// Answers a user interface in place of the DTM, so that a test can watch its calls, refuse them or
// alter what comes back. The methods hand their name, a member pointer and their arguments to
// Pass, which tells onCall, looks the name up in refused and then either returns E_FAIL or calls
// the wrapped DTM. Those that return a layout or values go through Change, which uses Pass too and
// lets onDocument rewrite the text. The public fields are looked at during a call, so a test may
// alter them while the user interface is open.
class MeddlingDtm final
    : public ComObject<IDTMBaseServices, IParameterAccess, IMethodInteraction, IUserInteraction> {
  public:
    explicit MeddlingDtm(com_ptr<IDtm> dtm) : dtm_(std::move(dtm)) {}

    // The names are those given to Pass, such as "SetItem". ManageEditSession adds its code, so
    // code 3 is refused with "ManageEditSession 3", and the bare name matches no call.
    std::set<std::string> refused;                             // calls that fail
    // Looked up before Pass is reached: onCall doesn't hear of such a call, refused can't fail it,
    // and the DTM doesn't learn that its edit session was to change.
    std::set<int32_t> granted;                                 // edit codes that get VARIANT_TRUE and no more
    // Stored before Pass, so it holds the text even if the call is then refused.
    std::u16string response;                                   // to a method's page, the last one
    // Called before refused is looked up, so it hears of refused calls too, and may still add the
    // name to refused to fail the very call that it is told of.
    std::function<void(const std::string& call)> onCall;       // before it is passed on
    // Runs after failed and refused calls as well, with whatever the answer holds by then.
    std::function<void(std::u16string& document)> onDocument;  // layouts and values, before they go back
    // QueryInterface calls this without a check, so a test has to put in a function that can be
    // called; an empty one would throw std::bad_function_call.
    std::function<bool(const GUID& iid)> lacks = [](const GUID&) { return false; };

    HRESULT QueryInterface(const GUID& iid, void** object) override {
        // Queries are answered here and not handed to the DTM, so a user interface that asks for
        // its next interface still ends up with this object in between.
        return lacks(iid) ? E_NOINTERFACE : ComObject::QueryInterface(iid, object);
    }

    HRESULT CloseRequest(BSTR id) override {
        return Pass("CloseRequest", &IDTMBaseServices::CloseRequest, id);
    }
    HRESULT GetText(BSTR key, BSTR* text) override {
        return Pass("GetText", &IDTMBaseServices::GetText, key, text);
    }
    HRESULT LockDataSet(VARIANT_BOOL* done) override {
        return Pass("LockDataSet", &IDTMBaseServices::LockDataSet, done);
    }
    HRESULT UnlockDataSet(VARIANT_BOOL* done) override {
        return Pass("UnlockDataSet", &IDTMBaseServices::UnlockDataSet, done);
    }
    HRESULT GetVersionInfo(BSTR* version) override {
        return Pass("GetVersionInfo", &IDTMBaseServices::GetVersionInfo, version);
    }
    HRESULT GetDTMInfo(BSTR* info) override {
        return Pass("GetDTMInfo", &IDTMBaseServices::GetDTMInfo, info);
    }
    HRESULT GetItem(BSTR key, _variant_t* value) override {
        return Pass("GetItem", &IDTMBaseServices::GetItem, key, value);
    }
    HRESULT SetItem(BSTR key, const _variant_t& value, VARIANT_BOOL* done) override {
        return Pass("SetItem", &IDTMBaseServices::SetItem, key, value, done);
    }
    HRESULT RegisterActiveXControl(BSTR progId, BSTR id, IDtmActiveXControl* control, VARIANT_BOOL lock,
                                   VARIANT_BOOL* locked) override {
        return Pass("RegisterActiveXControl", &IDTMBaseServices::RegisterActiveXControl, progId, id, control,
                    lock, locked);
    }
    HRESULT UnregisterActiveXControl(BSTR id, VARIANT_BOOL unlock, VARIANT_BOOL* done) override {
        return Pass("UnregisterActiveXControl", &IDTMBaseServices::UnregisterActiveXControl, id, unlock,
                    done);
    }

    HRESULT GetLayoutDescription(BSTR progId, int32_t kind, BSTR* layout) override {
        return Change(layout, "GetLayoutDescription", &IParameterAccess::GetLayoutDescription, progId, kind);
    }
    HRESULT GetLayoutDescriptionForView(BSTR progId, int32_t kind, int32_t viewId, BSTR* layout) override {
        return Change(layout, "GetLayoutDescriptionForView", &IParameterAccess::GetLayoutDescriptionForView,
                      progId, kind, viewId);
    }
    HRESULT GetViewData(BSTR progId, int32_t kind, int32_t viewId, BSTR* data) override {
        return Change(data, "GetViewData", &IParameterAccess::GetViewData, progId, kind, viewId);
    }
    HRESULT GetViewDataForControls(int32_t kind, BSTR controls, BSTR* data) override {
        return Change(data, "GetViewDataForControls", &IParameterAccess::GetViewDataForControls, kind,
                      controls);
    }
    HRESULT GetParameterDescription(int32_t kind, int32_t id, int32_t* type, BSTR* data) override {
        // The type goes straight from the DTM to the caller's variable; the description alone
        // passes through onDocument.
        return Change(data, "GetParameterDescription", &IParameterAccess::GetParameterDescription, kind, id,
                      type);
    }
    HRESULT SetEngineeringValue(int32_t kind, int32_t id, BSTR value, BSTR* error) override {
        // The error text is left as the DTM gives it, because Pass doesn't call onDocument.
        return Pass("SetEngineeringValue", &IParameterAccess::SetEngineeringValue, kind, id, value, error);
    }
    HRESULT ReadParameterRequest(int32_t kind, BSTR key, int32_t id, VARIANT_BOOL front,
                                 VARIANT_BOOL* queued) override {
        return Pass("ReadParameterRequest", &IParameterAccess::ReadParameterRequest, kind, key, id, front,
                    queued);
    }
    HRESULT WriteParameterRequest(int32_t kind, BSTR key, int32_t id, VARIANT_BOOL front,
                                  VARIANT_BOOL* queued) override {
        return Pass("WriteParameterRequest", &IParameterAccess::WriteParameterRequest, kind, key, id, front,
                    queued);
    }
    HRESULT CancelReadRequests(BSTR key, VARIANT_BOOL all, VARIANT_BOOL* done) override {
        return Pass("CancelReadRequests", &IParameterAccess::CancelReadRequests, key, all, done);
    }
    HRESULT CancelWriteRequests(BSTR key, VARIANT_BOOL all, VARIANT_BOOL* done) override {
        return Pass("CancelWriteRequests", &IParameterAccess::CancelWriteRequests, key, all, done);
    }
    HRESULT ManageEditSession(int32_t kind, int32_t code, BSTR data, VARIANT_BOOL* result) override {
        if (granted.contains(code)) {
            *result = VARIANT_TRUE;
            return S_OK;
        }
        // With the code in the name a test can refuse one step of an edit session and let the
        // others through.
        return Pass("ManageEditSession " + std::to_string(code), &IParameterAccess::ManageEditSession, kind,
                    code, data, result);
    }
    HRESULT GetUIKind(BSTR call, int32_t* kind) override {
        return Pass("GetUIKind", &IParameterAccess::GetUIKind, call, kind);
    }

    HRESULT ExecuteMethod(BSTR progId, BSTR name, VARIANT_BOOL* started) override {
        return Pass("ExecuteMethod", &IMethodInteraction::ExecuteMethod, progId, name, started);
    }
    HRESULT CancelMethod(BSTR ignored, VARIANT_BOOL* done) override {
        return Pass("CancelMethod", &IMethodInteraction::CancelMethod, ignored, done);
    }
    HRESULT SetMethodResponse(BSTR text, VARIANT_BOOL* done) override {
        response = TextOf(text);
        return Pass("SetMethodResponse", &IMethodInteraction::SetMethodResponse, text, done);
    }

    HRESULT ShowMessage(int32_t type, BSTR title, BSTR text) override {
        return Pass("ShowMessage", &IUserInteraction::ShowMessage, type, title, text);
    }
    HRESULT AskQuestion(int32_t type, BSTR title, BSTR text, int32_t buttons, int32_t defaultButton,
                        int32_t* answer) override {
        return Pass("AskQuestion", &IUserInteraction::AskQuestion, type, title, text, buttons, defaultButton,
                    answer);
    }

  private:
    // The arguments stand in std::type_identity_t so that Parameters is deduced from the member
    // pointer alone. Otherwise SetItem's const _variant_t& would be deduced a second time as a
    // plain _variant_t, and the two would clash.
    template <class Interface, class... Parameters>
    HRESULT Pass(const std::string& name, HRESULT (Interface::*call)(Parameters...),
                 std::type_identity_t<Parameters>... arguments) {
        if (onCall) onCall(name);
        // A refused call leaves the caller's out parameters untouched. In the other branch the
        // temporary from As lives until the end of the statement, so the interface is held during
        // the call.
        return refused.contains(name) ? E_FAIL : (dtm_.As<Interface>().Get()->*call)(arguments...);
    }
    // Puts its own string behind the other arguments, so it suits just those methods whose last
    // parameter is the BSTR* for the document. The callers therefore name that parameter first and
    // leave it out of the rest.
    template <class Call, class... Arguments>
    HRESULT Change(BSTR* document, const std::string& name, Call call, Arguments... arguments) {
        // Owns the DTM's string and frees it on return; the caller gets a new one, detached so
        // that it becomes the caller's to free.
        _bstr_t answer;
        const HRESULT hr = Pass(name, call, arguments..., answer.GetAddress());
        std::u16string text = answer.str();
        if (onDocument) onDocument(text);
        *document = _bstr_t(text).Detach();
        // The result is the DTM's own or E_FAIL, whatever onDocument has done to the text, and
        // *document has been set in both cases.
        return hr;
    }

    const com_ptr<IDtm> dtm_;
};
