// A user interface without a window: it registers with the DTM as the real ones do, records what it is told,
// and does what a program asks of it. For programs that nobody sees, and for tests.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "contracts/ControlNotification.h"
#include "contracts/DtmServices.h"

class ScriptedControl final : public ComObject<IDtmActiveXControl, IUpdateUI> {
  public:
    // From now on the frame opens a control of this class for every user interface of the DTM.
    static void ReplaceControls();
    // The control behind what the frame has opened; null for one of another class.
    static ScriptedControl* From(const com_ptr<IDtmActiveXControl>& control);

    ScriptedControl(std::u16string_view progId, int32_t uiKind) : progId_(progId), uiKind_(uiKind) {}

    bool IsOpen() const { return bool(dtm_); }
    bool MayEdit() const { return isDataSetLocked_; }
    // What the DTM has said about the value; empty: it took it.
    std::u16string Enter(int32_t parameterId, std::u16string_view value);
    bool Manage(EditCode code, std::u16string_view data = {});
    std::u16string Describe(int32_t parameterId);  // a ControlData element
    bool ReadFromDevice(int32_t parameterId);      // true: a notification will tell when it has come
    std::u16string GetLayout();
    std::u16string GetLayoutOfView(int32_t viewId);
    std::u16string GetViewData(std::u16string_view listOfControls);

    // Device methods: their pages come as notifications, and wait for an answer.
    bool StartMethod(std::u16string_view name);
    void Answer(std::u16string_view page);
    void CancelMethod();

    std::vector<std::pair<ControlNotification, std::u16string>> notifications;  // oldest first
    std::function<void(ControlNotification kind, std::u16string_view payload)> onNotification;
    bool mayClose = true;
    bool Has(ControlNotification kind, std::u16string_view payload = {}) const;

    HRESULT Init(BSTR invokeId, BSTR functionCall, IUnknown* dtm, VARIANT_BOOL* result) override;
    HRESULT PrepareToRelease(VARIANT_BOOL* result) override;
    HRESULT UpdateUI(int32_t kind, const _variant_t& payload) override;

  private:
    const std::u16string progId_;
    const int32_t uiKind_;
    com_ptr<IUnknown> dtm_;
    _bstr_t invokeId_;
    bool isDataSetLocked_ = false;
};
