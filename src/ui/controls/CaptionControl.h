// The heading of a group: bold, with a line to the right edge of the content.
#pragma once

#include "ui/controls/FdtControlBase.h"

class CHeading final : public CWindowImpl {
  public:
    void Take(HWND label);
    void Widen(int32_t width);

  protected:
    bool ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;
};

class CFdtCaptionControl final : public CShownControl {
  public:
    CFdtCaptionControl(const LayoutElement& element, CGenericApplicationView& view);

    void SetLabelColumnWidth(int32_t width) override { heading_.Widen(width); }

  private:
    CHeading heading_;
};
