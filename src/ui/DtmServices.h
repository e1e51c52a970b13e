// The DTM as its user interfaces talk to it: texts in, texts out, and every failure raised as _com_error. An
// interface that the DTM lacks fails with E_POINTER when it is needed.
#pragma once

#include <string>
#include <string_view>

#include "contracts/DtmServices.h"
#include "platform/window/Question.h"

inline constexpr int32_t kOfflineUI = 1;
inline constexpr int32_t kOnlineUI = 2;

class CDtmServices {
  public:
    CDtmServices(std::u16string_view progId, int32_t uiKind) : progId_(progId), uiKind_(uiKind) {}

    void Connect(IUnknown* dtm, std::u16string_view invokeId);  // null: to none
    bool HasParameterAccess() const { return bool(parameters_); }
    bool CanAsk() const { return bool(user_); }

    // Registered, and whether the data set may be changed.
    bool Register(IDtmActiveXControl* control, bool& isDataSetLocked);
    void Unregister(bool unlock);
    void RequestClose();
    const com_ptr<IDTMBaseServices>& GetBaseServices() const { return base_; }
    const com_ptr<IDTMInfoServices>& GetInfoServices() const { return info_; }

    std::u16string GetDtmInfo() const;
    std::u16string GetItem(std::u16string_view key) const;  // empty when it can't be had
    void Print();
    void ShowHelp(uint32_t topic);

    std::u16string GetLayout() const;
    std::u16string GetLayoutOfView(int32_t viewId) const;
    std::u16string GetViewData(std::u16string_view listOfControls) const;
    std::u16string Describe(int32_t parameterId) const;
    std::u16string SetValue(int32_t parameterId,
                            std::u16string_view value);  // why it is refused; empty: it isn't
    bool Manage(EditCode code, std::u16string_view data = {});
    void RequestRead(uint32_t parameterId);
    void CancelReads();

    bool ExecuteMethod(std::u16string_view name);
    void CancelMethod();
    void Respond(std::u16string_view methodPage);

    void ShowMessage(MessageType type, std::u16string_view title, std::u16string_view text);
    // Without somebody to ask the answer is `unasked`.
    MessageResult Ask(std::u16string_view title, std::u16string_view text, MessageButtons buttons,
                      DefaultButton defaultButton, MessageResult unasked);

  private:
    const _bstr_t progId_;
    const int32_t uiKind_;
    _bstr_t invokeId_;
    com_ptr<IDTMUIServices> ui_;  // these two in place of the next, where a DTM has them
    com_ptr<IDTMInfoServices> info_;
    com_ptr<IDTMBaseServices> base_;
    com_ptr<IParameterAccess> parameters_;
    com_ptr<IMethodInteraction> methods_;
    com_ptr<IUserInteraction> user_;
};
