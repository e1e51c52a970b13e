#include "ui/controls/CaptionControl.h"

#include <algorithm>

namespace {

constexpr Font kBold = {.weight = 700};

}  // namespace

CFdtCaptionControl::CFdtCaptionControl(const LayoutElement& element, CGenericApplicationView& view)
    : CFdtControlBase(element, view) {
    value_.Create({u"STATIC",
                   view,
                   {0, 0, element.width.value_or(400), element.height.value_or(20)},
                   WS_CHILD | WS_VISIBLE,
                   0,
                   0,
                   element.label});
    SetFont(value_, kBold);
    AddWindow(value_);
}

void CFdtCaptionControl::ApplyValue(const IXMLDOMNodePtr& element) {
    if (const auto label = FindNodeValue(element, u"./@label")) SetWindowText(value_, *label);
}

void CFdtCaptionControl::SetLabelColumnWidth(int32_t width) {
    Rect place = GetPlace(value_);
    place.width = std::max(place.width, width);
    MoveWindow(value_, place);
}

bool CFdtCaptionControl::HandleMessage(uint32_t message, WPARAM wParam, LPARAM, LRESULT&) {
    if (message != WM_PAINT) return false;
    Painter& painter = Painter::From(wParam);
    const Rect client = GetClientRect(value_);
    const std::u16string text = GetWindowText(value_);
    painter.Text(text, client, kBold, GetSysColor(COLOR_WINDOWTEXT));
    const int32_t left = text.empty() ? 2 : MeasureText(text + u" ", kBold).width + 2;
    const int32_t middle = (client.height - 1) / 2;
    painter.Line({left, middle}, {client.width - 2, middle}, GetSysColor(COLOR_BTNSHADOW));
    painter.Line({left, middle + 1}, {client.width - 2, middle + 1}, GetSysColor(COLOR_BTNHIGHLIGHT));
    return true;
}
