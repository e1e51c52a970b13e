// Enumerations and bits as groups of buttons, and buttons that run something.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "ui/Choices.h"
#include "ui/Validators.h"
#include "ui/areas/ActionArea.h"
#include "ui/controls/FdtControlBase.h"

// One of a group. While it is disabled its text can still be read.
class CChoiceButton final : public CWindowImpl {
  public:
    explicit CChoiceButton(std::function<void()> onClick) : onClick_(std::move(onClick)) {}

  protected:
    bool ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;

  private:
    const std::function<void()> onClick_;
};

class CButtonGroupControl : public CFdtControlBase {
  public:
    HWND GetInputWindow() const override;
    void UpdateEnabledState() override;

  protected:
    CButtonGroupControl(const LayoutElement& element, CGenericApplicationView& view);
    Point GetFirstPlace() const;
    void AddButton(const Rect& place, uint32_t style, std::u16string_view text);
    HWND GetButton(size_t index) const { return *buttons_[index]; }
    virtual void OnClick(size_t index) = 0;

  private:
    std::vector<std::unique_ptr<CChoiceButton>> buttons_;
};

class CFdtOptionControl final : public CButtonGroupControl {
  public:
    CFdtOptionControl(const LayoutElement& element, CGenericApplicationView& view);

  protected:
    void ApplyValue(const IXMLDOMNodePtr& element) override;
    bool IsUnsent() const override { return choices_.GetSelectedIndex() != known_; }
    void OnClick(size_t index) override;

  private:
    void Select(int32_t index);

    CChoiceCollection choices_;
    int32_t known_ = -1;  // the DTM's value, which may be none of the choices
};

// A box is ticked when the value has all of its bits.
class CFdtBitEnumeratedControl final : public CButtonGroupControl {
  public:
    CFdtBitEnumeratedControl(const LayoutElement& element, CGenericApplicationView& view);

  protected:
    void ApplyValue(const IXMLDOMNodePtr& element) override;
    std::optional<std::u16string> FindInputError() override;
    bool IsUnsent() const override { return bits_ != known_; }
    std::u16string_view GetErrorAttribute() const override { return u"./@inconsistentFlag"; }
    void OnClick(size_t index) override;

  private:
    void ShowBits();

    std::vector<uint32_t> masks_;
    uint32_t bits_ = 0;
    uint32_t known_ = 0;  // the DTM's value
    std::unique_ptr<IValidator> validator_;
};

// Runs a device method, or answers a page of one.
class CFdtButtonControl : public CFdtControlBase {
  public:
    CFdtButtonControl(const LayoutElement& element, CGenericApplicationView& view);

    HWND GetInputWindow() const override { return button_; }
    void UpdateEnabledState() override;

  protected:
    struct InRow {};
    CFdtButtonControl(const LayoutElement& element, CGenericApplicationView& view, InRow);
    void ApplyValue(const IXMLDOMNodePtr& element) override;
    HWND GetTipWindow() const override { return button_; }
    void CreateButton(const Rect& place, std::u16string_view text);
    HWND GetButton() const { return button_; }

  private:
    class ActionButton : public CPushButton {
      public:
        explicit ActionButton(CFdtButtonControl& control) : control_(control) {}

      protected:
        bool ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;

      private:
        CFdtButtonControl& control_;
    };

    const int32_t actionId_;
    ActionButton button_{*this};
};

// A label, and a button with a text and perhaps an icon of its own.
class CFdtLabelButtonControl final : public CFdtButtonControl {
  public:
    CFdtLabelButtonControl(const LayoutElement& element, CGenericApplicationView& view);

  protected:
    void ApplyValue(const IXMLDOMNodePtr& element) override;

  private:
    void SetButtonText(std::u16string_view text);
};
