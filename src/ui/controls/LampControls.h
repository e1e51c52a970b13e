// Bits as round lamps, each with a label and a colour of its own.
#pragma once

#include "ui/controls/CaptionControl.h"

class CLampsControl : public CShownControl {
  public:
    void UpdateEnabledState() override;

  protected:
    using CShownControl::CShownControl;

    void CreateLamps(Point icon, const LayoutElement& element);  // beside the state icon, which stands there
    void ApplyValue(const IXMLDOMNodePtr& element) override;
    std::u16string_view GetErrorAttribute() const override { return u"./@inconsistentFlag"; }
    virtual bool HasLamp(uint32_t /*mask*/) const { return true; }

  private:
    struct Lamp {
        uint32_t mask;
        HWND light;
        HWND label;
    };
    Lamp& GetLamp(uint32_t mask);
    void ShowLabel(const IXMLDOMNodePtr& bit);

    std::vector<Lamp> lamps_;  // from top to bottom
};

// Has its label at the left.
class CFdtLEDControl final : public CLampsControl {
  public:
    CFdtLEDControl(const LayoutElement& element, CGenericApplicationView& view);
};

// Has it above, as a heading.
class CFdtLEDControl2 final : public CLampsControl {
  public:
    CFdtLEDControl2(const LayoutElement& element, CGenericApplicationView& view);

    void SetLabelColumnWidth(int32_t width) override { heading_.Widen(width); }

  private:
    CHeading heading_;
};

// Shows one bit of several, with only the bit's own label.
class CFdtBitControl final : public CLampsControl {
  public:
    CFdtBitControl(const LayoutElement& element, CGenericApplicationView& view);

  protected:
    bool HasLamp(uint32_t mask) const override { return mask == mask_; }

  private:
    const uint32_t mask_;
};
