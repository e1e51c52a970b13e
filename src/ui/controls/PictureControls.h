// What only shows something: pictures, banners, bars and displays.
#pragma once

#include "ui/Validators.h"
#include "ui/controls/FdtControlBase.h"
#include "ui/controls/InputFormat.h"

// A picture, whose ground is left out. With an action it is a button, too.
class CFdtImageControl final : public CFdtControlBase {
  public:
    CFdtImageControl(const LayoutElement& element, CGenericApplicationView& view);

    bool HasPicture() const { return picture_.has_value(); }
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
class CFdtStaticControl final : public CShownControl {
  public:
    CFdtStaticControl(const LayoutElement& element, CGenericApplicationView& view);

  protected:
    bool HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;
};

// A number as a bar between its limits, which stand beside it.
class CFdtFloatBarControl final : public CShownControl {
  public:
    CFdtFloatBarControl(const LayoutElement& element, CGenericApplicationView& view);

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

// A number in a display that can be read from afar.
class CFdtAnalogDisplayControl final : public CShownControl {
  public:
    CFdtAnalogDisplayControl(const LayoutElement& element, CGenericApplicationView& view);

  protected:
    void ApplyValue(const IXMLDOMNodePtr& element) override;
    std::optional<std::u16string> FindInputError() override;

  private:
    HWND display_ = HWND::None;
    CInputFormat format_;
    std::u16string number_;
    std::unique_ptr<IValidator> validator_;
};
