// What the DTM's user interfaces ask for, and what the frame tells about the data set.
#include "fdt/dtm/DTMBase.h"
#include "foundation/Guards.h"
#include "foundation/LanguageSupport.h"
#include "foundation/XmlBuilder.h"

// ---- IFdtEvents

HRESULT CDTMBase::OnChildParameterChanged(BSTR) {
    Run(u"CDTMBase::_OnChildParameterChanged", [] {});
    return S_OK;
}

HRESULT CDTMBase::OnParameterChanged(BSTR, BSTR) {
    Run(u"CDTMBase::_OnParameterChanged", [] {});
    return S_OK;
}

// Some frames tell everybody who has the data set, also the one that gets it, and not always when it is free
// again. Whoever asks for it learns that anyway.
HRESULT CDTMBase::OnLockDataSet(BSTR, BSTR) {
    Run(u"CDTMBase::_OnLockDataSet", [] {});
    return S_OK;
}

HRESULT CDTMBase::OnUnlockDataSet(BSTR, BSTR, VARIANT_BOOL* result) {
    return Answer(u"CDTMBase::_OnUnlockDataSet", {}, result, [] { return false; });  // nobody has to wait
}

// ---- IDTMBaseServices: in every state

HRESULT CDTMBase::CloseRequest(BSTR invokeId) {
    Run(u"CDTMBase::_CloseRequest", [&] { impl_.GetUIManager().CloseRequest(TextOf(invokeId)); });
    return S_OK;
}

HRESULT CDTMBase::GetText(BSTR key, BSTR* text) {
    if (!text) return E_POINTER;
    *text = _bstr_t(GetLanguageText(TextOf(key))).Detach();
    return S_OK;
}

HRESULT CDTMBase::LockDataSet(VARIANT_BOOL* locked) {
    return Answer(u"CDTMBase::_LockDataSet", {}, locked,
                  [&] { return GetPersistenceManager().LockDataSet(); });
}

HRESULT CDTMBase::UnlockDataSet(VARIANT_BOOL* done) {
    return Answer(u"CDTMBase::_UnlockDataSet", {}, done, [&] {
        GetPersistenceManager().UnlockDataSet();
        return true;
    });
}

HRESULT CDTMBase::GetVersionInfo(BSTR* version) {  // the frame has it from GetInformation
    return AnswerText(u"CDTMBase::_GetVersionInfo", {}, version, [](std::u16string&) {});
}

// These three tell the caller what went wrong, as COM does.
HRESULT CDTMBase::Report(const Location& entry, const std::function<void()>& body) {
    const com_ptr<IDtm> alive(this);
    const CBaseException error = HoldErrors(entry, body);
    if (!error.IsSet()) return S_OK;
    LogError(GetDeviceTag(), error);
    return error.SetErrorInfo({}, {});
}

HRESULT CDTMBase::GetDTMInfo(BSTR* info) {
    if (!info) return E_POINTER;
    const Location here = u"CDTMBase::_GetDTMInfo";
    impl_.Log(LogLevel::LibraryTrace, here, u"");
    std::u16string xml = u"<DTMInfo/>";
    const HRESULT hr = Report(here, [&] {
        xml = CXmlBuilder(xml, {{u"state", CDTMStateMachine::GetStateText(impl_.GetState())},
                                {u"dataSetState", DataSetStateToString(impl_.GetDataSetState())},
                                {u"tag", GetDeviceTag()},
                                {u"deviceDescription", u""},
                                {u"name", impl_.GetDeviceType().GetVerInfo_Name()},
                                {u"userLevel", UserLevelToString(impl_.GetUserInfo().GetUserLevel())},
                                {u"isPrivateDialogEnabled", impl_.IsPrivateDialogEnabled()},
                                {u"modifiedInDevice", impl_.IsModifiedInDevice()}})
                  .GetXML();
    });
    *info = _bstr_t(xml).Detach();
    return hr;
}

HRESULT CDTMBase::GetItem(BSTR key, _variant_t* value) {
    if (!value) return E_POINTER;
    return Report(u"CDTMBase::_GetItem", [&] { *value = Callback_GetItem(TextOf(key)); });
}

HRESULT CDTMBase::SetItem(BSTR key, const _variant_t& value, VARIANT_BOOL* accepted) {
    if (!accepted) return E_POINTER;
    *accepted = VARIANT_FALSE;
    return Report(u"CDTMBase::_SetItem", [&] {
        if (Callback_SetItem(TextOf(key), value)) *accepted = VARIANT_TRUE;
    });
}

HRESULT CDTMBase::RegisterActiveXControl(BSTR progId, BSTR invokeId, IDtmActiveXControl* control,
                                         VARIANT_BOOL lockDataSet, VARIANT_BOOL* locked) {
    const Location here = u"CDTMBase::_RegisterActiveXControl";
    return Answer(here, {}, locked, [&] {
        if (!impl_.IsInitialized()) throw CBaseException(here, ErrorCode::NotInitialized);  // released
        impl_.GetUIManager().RegisterControl(TextOf(progId), TextOf(invokeId), control);
        return lockDataSet != VARIANT_TRUE || GetPersistenceManager().LockDataSet();
    });
}

HRESULT CDTMBase::UnregisterActiveXControl(BSTR invokeId, VARIANT_BOOL unlock, VARIANT_BOOL* done) {
    return Answer(u"CDTMBase::_UnregisterActiveXControl", {}, done, [&] {
        const std::u16string notifiedAs = impl_.GetUIManager().UnregisterControl(TextOf(invokeId));
        if (!notifiedAs.empty()) OnControlClosed(notifiedAs);
        if (unlock == VARIANT_TRUE) GetPersistenceManager().UnlockDataSet();
        return true;
    });
}
