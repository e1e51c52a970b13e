// What only shows something: pictures, banners and bars.
#pragma once

#include "ui/controls/FdtControlBase.h"

// A picture, whose ground is left out. With an action it is a button, too.
class CFdtImageControl final : public CFdtControlBase {
  public:
    CFdtImageControl(const LayoutElement& element, CGenericApplicationView& view);

    HWND GetInputWindow() const override { return HWND::None; }
    void UpdateEnabledState() override;

  protected:
    void ApplyValue(const IXMLDOMNodePtr& element) override;
    bool HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;

  private:
    void Load(std::u16string_view path, Size size);

    const int32_t actionId_;
    std::optional<Picture> picture_;
};

// A heading on a ground that runs from dark to light green.
class CFdtStaticControl final : public CFdtControlBase {
  public:
    CFdtStaticControl(const LayoutElement& element, CGenericApplicationView& view);

    HWND GetInputWindow() const override { return HWND::None; }
    bool IsEditable() const override { return false; }

  protected:
    void ApplyValue(const IXMLDOMNodePtr&) override {}
    bool HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;
};

// A number as a bar between its limits, which stand beside it.
class CFdtFloatBarControl final : public CFdtControlBase {
  public:
    CFdtFloatBarControl(const LayoutElement& element, CGenericApplicationView& view);

    HWND GetInputWindow() const override { return HWND::None; }
    bool IsEditable() const override { return false; }
    bool IsModified() const override { return false; }

  protected:
    void ApplyValue(const IXMLDOMNodePtr& element) override;
    std::optional<std::u16string> FindInputError() override;

  private:
    void AddText(CWindowImpl& text, const Rect& place, uint32_t style);

    CWindowImpl valueText_;
    CWindowImpl minimumText_;
    CWindowImpl maximumText_;
    std::optional<double> minimum_;
    std::optional<double> maximum_;
    std::optional<double> number_;
};
