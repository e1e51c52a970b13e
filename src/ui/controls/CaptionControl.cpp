#include "ui/controls/CaptionControl.h"

#include <algorithm>

namespace {

constexpr Font kBold = {.weight = 700};

}  // namespace

void CHeading::Take(HWND label) {
    SubclassWindow(label);
    SetFont(label, kBold);
}

void CHeading::Widen(int32_t width) {
    Rect place = GetPlace(*this);
    place.width = std::max(place.width, width);
    MoveWindow(*this, place);
}

bool CHeading::ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM, LRESULT&) {
    if (message != WM_PAINT) return false;
    Painter& painter = Painter::From(wParam);
    const Rect client = GetClientRect(*this);
    const std::u16string text = GetWindowText(*this);
    painter.Text(text, client, kBold, GetSysColor(COLOR_WINDOWTEXT));
    const int32_t left = text.empty() ? 2 : MeasureText(text + u" ", kBold).width + 2;
    const int32_t middle = (client.height - 1) / 2;
    painter.Line({left, middle}, {client.width - 2, middle}, GetSysColor(COLOR_BTNSHADOW));
    painter.Line({left, middle + 1}, {client.width - 2, middle + 1}, GetSysColor(COLOR_BTNHIGHLIGHT));
    return true;
}

CFdtCaptionControl::CFdtCaptionControl(const LayoutElement& element, CGenericApplicationView& view)
    : CShownControl(element, view) {
    const Size size = element.GetSize({400, 20});
    heading_.Take(CreateLabel(element, {0, 0, size.width, size.height}));
}
