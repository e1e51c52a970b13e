// The place of an outside dialog in a view. The dialog belongs to the controller and may go at any time; from
// then on the place is empty.
#pragma once

#include "ui/WindowObject.h"
#include "ui/controls/FdtControl.h"
#include "ui/controls/LayoutElement.h"

class CGenericApplicationView;

class CFdtCustomDialogControl final : public IFdtControl {
  public:
    CFdtCustomDialogControl(const LayoutElement& element, CGenericApplicationView& view);

    uint32_t GetControlId() const override { return id_; }
    const std::u16string& GetTag() const override { return tag_; }
    bool GetShowInstanceDatasetIcon() const override { return false; }
    void SetControlData(const IXMLDOMNodePtr&) override {}
    void UpdateEnabledState() override {}
    ControlState GetState() const override { return ControlState::Normal; }
    bool IsInvalid() override { return false; }
    bool IsModified() const override { return false; }
    HWND GetInputWindow() const override { return HWND::None; }
    Size GetSize() const override { return GetPlace(GetDialog()).GetSize(); }
    Point GetPosition() const override { return GetPlace(GetDialog()).TopLeft(); }
    void MoveTo(Point position) override;
    void ShowDialog() override;
    void HideDialog() override;
    void ReleaseDialog() override;

  private:
    HWND GetDialog() const;
    template <class Call>
    void Ask(Call call) const;

    CGenericApplicationView& view_;
    const uint32_t id_;         // also the dialog's
    const std::u16string tag_;  // empty: the DTM has no value for it
    Point position_;            // in the view's content
};
