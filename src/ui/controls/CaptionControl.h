// The heading of a group: bold, with a line to the right edge of the content.
#pragma once

#include "ui/controls/FdtControlBase.h"

class CFdtCaptionControl final : public CFdtControlBase {
  public:
    CFdtCaptionControl(const LayoutElement& element, CGenericApplicationView& view);

    HWND GetInputWindow() const override { return HWND::None; }
    bool IsEditable() const override { return false; }
    void SetLabelColumnWidth(int32_t width) override;

  protected:
    void ApplyValue(const IXMLDOMNodePtr& element) override;
    bool HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;
};
