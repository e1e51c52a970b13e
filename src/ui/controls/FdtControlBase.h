// What all controls share: their windows, the state of the value, and the way to the edit model.
//
// Most show a value in one row: label, state icon, the window that holds the value, unit. A ControlData
// element comes in whenever something has changed; while it is applied the control raises no events, so
// nothing travels back. A value that isn't available is neither shown nor edited, except where an entry
// waits.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/window/WindowImpl.h"
#include "ui/ApplicationView.h"
#include "ui/Events.h"
#include "ui/UIController.h"
#include "ui/XmlHelpers.h"
#include "ui/controls/LayoutElement.h"

class CFdtControlBase : public IFdtControl {
  public:
    uint32_t GetControlId() const override { return controlId_; }
    const std::u16string& GetTag() const override { return tag_; }
    bool GetShowInstanceDatasetIcon() const override { return showsInstanceDatasetIcon_; }
    ControlState GetState() const override { return state_; }
    virtual bool IsSetting() const { return !isFixedReadOnly_ && isEnabled_; }  // only people change it
    bool IsEditable() const;                                                    // at this moment
    bool IsInvalid() override;
    bool IsModified() const override { return isModified_; }
    HWND GetInputWindow() const override { return value_; }
    void SetControlData(const IXMLDOMNodePtr& element) override;
    void UpdateEnabledState() override {}
    Size GetSize() const override;
    Point GetPosition() const override;
    void MoveTo(Point position) override;

  protected:
    static constexpr Size kUsualSize = {200, 24};
    struct Row {
        std::u16string_view windowClass;  // of the value
        uint32_t style = WS_TABSTOP;
        uint32_t exStyle = WS_EX_CLIENTEDGE;
        Size size = kUsualSize;
        int32_t unitWidth = 40;  // 0: there is no unit
    };

    CFdtControlBase(const LayoutElement& element, CGenericApplicationView& view);
    void CreateRow(const Row& row, const LayoutElement& element);
    HWND CreateLabel(const LayoutElement& element, const Rect& place);
    Rect GetLabelPlace(const LayoutElement& element) const;  // at the left of a row
    HWND CreateStateIcon(Point at);
    // Moves with the control from now on, and counts for its size.
    void AddWindow(HWND window) { windows_.push_back(window); }

    // The messages of the value's window, notifications among them as OCM_...
    virtual bool HandleMessage(uint32_t, WPARAM, LPARAM, LRESULT&) { return false; }
    // The parts of a ControlData element that only this kind of control reads.
    virtual void ApplyValue(const IXMLDOMNodePtr&) {}
    // Why the DTM shouldn't get what the user has entered; none: it may.
    virtual std::optional<std::u16string> FindInputError() { return std::nullopt; }
    // Whether it shows what the user has entered and the DTM doesn't have.
    virtual bool IsUnsent() const { return false; }
    // What the DTM won't take stays, with its mark, until it has it or the user enters something else.
    bool IsKept() { return IsUnsent() && (refusal_ || FindInputError()); }
    virtual HWND GetTipWindow() const { return label_; }
    virtual std::u16string_view GetErrorAttribute() const { return u"./@semanticError"; }

    void UpdateState();
    // Hands a value to the edit model, whose refusal shows in the state.
    template <class Event>
    void Commit(std::u16string_view value, bool isValid = true) {
        if (isBlocked_ || view_.IsRetired()) return;
        refusal_.reset();
        Event event{{tag_, std::u16string(value), isValid, showsInstanceDatasetIcon_}};
        Fire(event);
        if (event.failed) {
            refusal_ = event.message;
            TakeBackEdit<Event>();
        }
        UpdateState();
    }
    // The user has gone back to what the DTM has.
    void ForgetRefusal() {
        refusal_.reset();
        UpdateState();
    }
    template <class Event>
    void Fire(Event& event) {
        if (!view_.IsRetired()) GetController().FireEvent(event);
    }
    bool IsBlocked() const { return isBlocked_; }
    bool IsAvailable() const { return isAvailable_; }
    bool IsFixedReadOnly() const { return isFixedReadOnly_; }
    // For those that the DTM may enable although the layout doesn't.
    void LetDataEnable() { isEnabled_ = !std::exchange(isFixedReadOnly_, false); }
    CUIController& GetController() const { return view_.GetController(); }
    CGenericApplicationView& GetView() const { return view_; }

    CWindowImpl label_;
    CWindowImpl stateIcon_;
    CWindowImpl unit_;

  private:
    // Passes the messages of the value's window on.
    class ValueWindow : public CWindowImpl {
      public:
        explicit ValueWindow(CFdtControlBase& control) : control_(control) {}

      protected:
        bool ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override {
            const auto held = control_.view_.weak_from_this().lock();
            return control_.HandleMessage(message, wParam, lParam, result);
        }

      private:
        CFdtControlBase& control_;
    };

    // Nobody wants the choice before the refused one.
    template <class Event>
    void TakeBackEdit() {
        if (!isModified_ || !valueBeforeEdit_) return;
        Event event{{.tag = tag_, .value = *valueBeforeEdit_}};
        Fire(event);
    }

    bool IsKnown() const;
    void ShowWindows(bool isVisible);
    Rect GetBounds() const;  // on the screen
    void SetUnit(std::u16string_view unit);
    std::u16string GetStateText() const;

    CGenericApplicationView& view_;
    const uint32_t controlId_;
    const std::u16string tag_;
    const bool hasIconTooltips_;
    const bool showsInstanceDatasetIcon_;
    bool isFixedReadOnly_;
    std::vector<HWND> windows_;
    CWindowImpl unknown_;  // stands in for a value that isn't known

    bool isBlocked_ = false;
    bool isModified_ = false;
    bool isAvailable_ = true;
    bool isRefreshing_ = false;
    bool isEnabled_ = true;
    std::optional<std::u16string> valueBeforeEdit_;  // as the DTM has it
    std::optional<std::u16string> semanticError_;    // of the DTM
    std::optional<std::u16string> refusal_;          // of what was entered last
    ControlState state_ = ControlState::Normal;
    bool wasEntry_ = false;

  protected:
    ValueWindow value_{*this};
};

// One that only shows something.
class CShownControl : public CFdtControlBase {
  public:
    bool IsSetting() const final { return false; }
    bool IsModified() const final { return false; }
    HWND GetInputWindow() const final { return HWND::None; }

  protected:
    using CFdtControlBase::CFdtControlBase;
};
