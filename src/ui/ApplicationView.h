// The pages at the right: one that holds controls, and one that holds such pages behind tabs.
#pragma once

#include <algorithm>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/window/WindowImpl.h"
#include "ui/LayoutManager.h"
#include "ui/controls/FdtControl.h"

class CUIController;

inline constexpr int32_t kUsualLabelWidth = 250;

// One that goes lives on until nobody works in it any more: whoever handles a message there holds it.
class IApplicationView : public std::enable_shared_from_this<IApplicationView> {
  public:
    virtual ~IApplicationView() = default;
    virtual int32_t GetViewId() const = 0;
    virtual HWND GetWindow() const = 0;
    virtual const std::u16string& GetShape() const = 0;             // of the layout that it was built from
    virtual void SetControlData(std::u16string_view viewData) = 0;  // ControlData elements
    virtual std::u16string BuildControlList()
        const = 0;  // a ListOfControls element; empty: nothing to ask for
    virtual void UpdateControlsEnabledState() = 0;
    virtual ControlState GetState() const = 0;    // the highest of its controls
    virtual bool HasInvalidControls() const = 0;  // that the user can set right
    virtual bool HasModifiedValidControls() const = 0;
    virtual void Reveal(HWND inside) = 0;              // scrolls as far as it must
    virtual std::u16string GetFocusedTag() const = 0;  // of the control that has the focus
    virtual void FocusTag(std::u16string_view tag) = 0;
    virtual Point GetScrollPosition() const = 0;
    virtual void SetScrollPosition(Point position) = 0;
    virtual void OnActivate() = 0;  // it is shown, or another one is: custom dialogs come and go with it
    virtual void OnDeactivate() = 0;
    virtual void Retire() = 0;  // it is about to go: its controls raise no events any more
};

class CGenericApplicationView : public CWindowImpl, public IApplicationView {
  public:
    CGenericApplicationView(int32_t viewId, std::u16string shape, CUIController& controller);
    ~CGenericApplicationView() override;

    // Its window, hidden and empty. Takes all controls before the first of them is shown.
    void Create(HWND parent);
    void SetLabelWidth(int32_t width) { labelWidth_ = width; }
    void SetLayoutManager(LayoutManager manager) { layoutManager_ = manager; }
    // One whose id is taken already is dropped.
    void AddControl(std::unique_ptr<IFdtControl> control);
    void Arrange();

    // For its controls.
    CUIController& GetController() const { return controller_; }
    int32_t GetLabelWidth() const { return labelWidth_; }
    bool IsRetired() const { return isRetired_; }
    void OnControlStateChanged();

    int32_t GetViewId() const override { return viewId_; }
    HWND GetWindow() const override { return *this; }
    const std::u16string& GetShape() const override { return shape_; }
    void SetControlData(std::u16string_view viewData) override;
    std::u16string BuildControlList() const override;
    void UpdateControlsEnabledState() override;
    ControlState GetState() const override { return state_; }
    bool HasInvalidControls() const override;
    bool HasModifiedValidControls() const override;
    void Reveal(HWND inside) override;
    std::u16string GetFocusedTag() const override;
    void FocusTag(std::u16string_view tag) override;
    Point GetScrollPosition() const override;
    void SetScrollPosition(Point position) override;
    void OnActivate() override { std::ranges::for_each(order_, &IFdtControl::ShowDialog); }
    void OnDeactivate() override { std::ranges::for_each(order_, &IFdtControl::HideDialog); }
    void Retire() override;

  protected:
    bool ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;

  private:
    void ReachAllUnits();
    const IFdtControl* FindControl(HWND inside) const;  // null: there is none

    const int32_t viewId_;
    const std::u16string shape_;
    CUIController& controller_;
    int32_t labelWidth_ = kUsualLabelWidth;
    LayoutManager layoutManager_ = LayoutManager::None;
    std::map<uint32_t, std::unique_ptr<IFdtControl>> controls_;  // by id, which isn't the order of the layout
    std::vector<IFdtControl*> order_;
    CWindowImpl divider_;
    ControlState state_ = ControlState::Normal;
    HWND lastFocus_ = HWND::None;
    bool isRetired_ = false;
};

// Pages behind tabs. To the edit model only the page that is shown counts.
class CGenericTabbedApplicationView : public CWindowImpl, public IApplicationView {
  public:
    CGenericTabbedApplicationView(int32_t viewId, std::u16string shape, CUIController& controller);

    void Create(HWND parent);
    void AddPage(std::u16string_view label, std::shared_ptr<CGenericApplicationView> page);

    int32_t GetViewId() const override { return viewId_; }
    HWND GetWindow() const override { return *this; }
    const std::u16string& GetShape() const override { return shape_; }
    void SetControlData(std::u16string_view viewData) override;
    std::u16string BuildControlList() const override;
    void UpdateControlsEnabledState() override;
    ControlState GetState() const override;
    bool HasInvalidControls() const override;
    bool HasModifiedValidControls() const override;
    void Reveal(HWND inside) override;
    std::u16string GetFocusedTag() const override;
    void FocusTag(std::u16string_view tag) override;
    Point GetScrollPosition() const override;
    void SetScrollPosition(Point position) override;
    void OnActivate() override;
    void OnDeactivate() override;
    void Retire() override;

  protected:
    bool ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;

  private:
    CGenericApplicationView* GetPage() const;  // the one that is shown; null: there is none
    void ShowPage();

    const int32_t viewId_;
    const std::u16string shape_;
    CUIController& controller_;
    CWindowImpl tabs_;
    std::vector<std::shared_ptr<CGenericApplicationView>> pages_;
};
