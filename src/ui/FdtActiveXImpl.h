// The object of a user interface: what the frame opens and closes, and the DTM notifies.
//
// While the user interface is busy, notifications wait in order, and behind a waiting one every other waits,
// too. Once it is free they are taken, one a message. Only the status bar is never behind: a question may
// stay open for long.
#pragma once

#include <deque>
#include <memory>

#include "contracts/ControlNotification.h"
#include "contracts/DtmControl.h"
#include "platform/window/Hosting.h"
#include "ui/DtmServices.h"
#include "ui/EditModel.h"
#include "ui/UIController.h"

class CFdtActiveXImpl : public ExtendedObject<DialogControl, IDtmActiveXControl, IUpdateUI> {
  public:
    struct Kind {
        std::u16string_view progId;
        const GUID& classId;
        int32_t uiKind;
        Size dialogUnits;
        std::unique_ptr<IUIEditModel> (*makeEditModel)(CUIController& controller, CDtmServices& dtm);
    };
    explicit CFdtActiveXImpl(const Kind& kind);

    HRESULT Init(BSTR invokeId, BSTR functionCall, IUnknown* dtm, VARIANT_BOOL* result) override;
    HRESULT PrepareToRelease(VARIANT_BOOL* result) override;
    HRESULT UpdateUI(int32_t kind, const _variant_t& payload) override;

  protected:
    bool HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;

  private:
    struct UpdateUIInfo {
        ControlNotification kind;
        std::u16string data;
        bool operator==(const UpdateUIInfo&) const = default;
    };

    void Start();
    void RefreshHeader();
    void OnDtmInfo(const std::u16string& changes);
    void ShowStatus(const std::u16string& changes);
    void OnFree();
    bool IsDtmReleased() const;
    void ProcessQueuedUpdate();
    HRESULT Deliver(const UpdateUIInfo& update);

    const Kind kind_;
    CDtmServices dtm_;
    CTextProvider texts_;
    CUIController controller_;
    std::unique_ptr<IUIEditModel> editModel_;  // null until it has started, and after the release
    std::deque<UpdateUIInfo> queue_;
    bool isAskedToClose_ = false;  // at this moment
    bool wantsToClose_ = false;    // the frame did, while it was busy
};
