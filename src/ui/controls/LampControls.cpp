/*
 * Shows the bits of a number as a column of lamps with labels. The constructors place a label or
 * heading and call CreateLamps, which makes the containing window and applies the first value;
 * later values come through ApplyValue as well. That makes or refreshes a lamp for each bit
 * described, then lights the lamps by the number. The list of lamps, keyed by mask, is the state
 * that lasts between updates.
 */
#include "ui/controls/LampControls.h"

#include <algorithm>
#include <map>

#include "foundation/Conversions.h"
#include "ui/controls/Gauges.h"

namespace {

constexpr int32_t kLampSize = 20;
constexpr int32_t kStep = 25;  // from lamp to lamp, and from a lamp to its label

COLORREF GetColor(std::u16string_view status) {
    constexpr COLORREF kGreen = RGB(0, 255, 0);
    constexpr COLORREF kYellow = RGB(255, 255, 0);
    constexpr COLORREF kRed = RGB(255, 0, 0);
    static const std::map<std::u16string_view, COLORREF> kColors = {
        {u"ok", kGreen},
        {u"normal", kGreen},
        {u"warning", kYellow},
        {u"out_of_specification", kYellow},
        {u"maintenance_required", RGB(0, 0, 255)},
        {u"function_check", RGB(255, 128, 0)},
        {u"error", kRed},
        {u"failure", kRed},
    };
    const auto known = kColors.find(status);
    // A status that is missing or unknown shows as green.
    return known == kColors.end() ? kGreen : known->second;
}

uint32_t GetNumber(const IXMLDOMNodePtr& element) {
    return CConversions::to_ulong(SelectNodeValue(element, u"./@value", u"0"), 10);
}

}  // namespace

void CLampsControl::CreateLamps(Point icon, const LayoutElement& element) {
    constexpr int32_t kFromIcon = 26;
    CreateStateIcon(icon);
    // Starts without a size, since ApplyValue makes it as large as the lamps need. It must exist
    // before that call, because the lamps are its children.
    value_.Create({u"", GetView(), {icon.x + kFromIcon, icon.y, 0, 0}, WS_CHILD | WS_VISIBLE});
    AddWindow(value_);
    ApplyValue(element.node);
    UpdateEnabledState();
}

void CLampsControl::UpdateEnabledState() {
    EnableWindow(value_, GetController().IsEditable());
}

// Finds the lamp for a mask, or adds one below the others: the third gets top 50. The reference
// holds only until another lamp is added, as the vector may move its elements.
CLampsControl::Lamp& CLampsControl::GetLamp(uint32_t mask) {
    const auto known = std::ranges::find(lamps_, mask, &Lamp::mask);
    if (known != lamps_.end()) return *known;
    const int32_t top = kStep * static_cast<int32_t>(lamps_.size());
    const HWND light = CreateGauge(value_, {0, top, kLampSize, kLampSize}, ILamp::progId);
    // Without SS_NOTIFY a static lets the mouse through, and its tip wouldn't show. The width
    // follows in ShowLabel, once the text is known.
    const HWND label = CreateWindow(
        {u"STATIC", value_, {kStep, top, 0, kLampSize}, WS_CHILD | WS_VISIBLE | SS_NOTIFY | SS_CENTERIMAGE});
    return lamps_.emplace_back(Lamp{mask, light, label});
}

void CLampsControl::ShowLabel(const IXMLDOMNodePtr& bit) {
    const Lamp& lamp = GetLamp(GetNumber(bit));
    const std::u16string text = SelectNodeValue(bit, u"./@label");
    const std::u16string tip = SelectNodeValue(bit, u"./@tooltip");
    GetHostedControl(lamp.light).As<ILamp>()->SetColor(GetColor(SelectNodeValue(bit, u"./@status")));
    SetWindowText(lamp.label, text);
    Rect place = GetPlace(lamp.label);
    place.width = MeasureText(text).width;
    MoveWindow(lamp.label, place);
    for (const HWND window : {GetDlgItem(lamp.light, 0), lamp.label})
        As<window::Window>(window)->SetTip(tip);
}

void CLampsControl::ApplyValue(const IXMLDOMNodePtr& element) {
    std::vector<IXMLDOMNodePtr> bits;
    const IXMLDOMNodeListPtr all = element->selectNodes(u".//BitEnumerator");
    for (int32_t i = 0; i < all->length(); ++i)
        if (HasLamp(GetNumber(all->item(i)))) bits.push_back(all->item(i));
    const auto isKnown = [&](const IXMLDOMNodePtr& bit) {
        return std::ranges::find(lamps_, GetNumber(bit), &Lamp::mask) != lamps_.end();
    };
    // Lamps are made anew when the set of bits changes: with lamps 1, 2 and 4, either bits 1 and 2
    // or bits 1, 2 and 8 cause it. An element that describes no bits only brings a new number, so
    // the lamps stay.
    if (!bits.empty() && (bits.size() != lamps_.size() || !std::ranges::all_of(bits, isKnown))) {
        std::ranges::for_each(GetChildren(value_), DestroyWindow);
        lamps_.clear();
    }
    std::ranges::for_each(bits, [&](const IXMLDOMNodePtr& bit) { ShowLabel(bit); });

    const uint32_t value = GetNumber(element);
    Rect place = GetPlace(value_);
    for (const auto& [mask, light, label] : lamps_) {
        // The lamp with mask 0 stands for "no bit set". A value of 5 lights masks 1 and 4 but not
        // 2; a mask of several bits lights up with any of them.
        const bool isLit = mask == 0 ? value == 0 : (value & mask) != 0;
        GetHostedControl(light).As<ILamp>()->SetLit(isLit);
        // The width only grows, also over later updates, while the height is simply that of the
        // last lamp, the lowest one.
        place.width = std::max(place.width, GetPlace(label).Right());
        place.height = GetPlace(label).Bottom();
    }
    MoveWindow(value_, place);
}

CFdtLEDControl::CFdtLEDControl(const LayoutElement& element, CGenericApplicationView& view)
    : CLampsControl(element, view) {
    const Rect label = GetLabelPlace(element);
    CreateLabel(element, label);
    CreateLamps({label.width, 0}, element);
}

CFdtLEDControl2::CFdtLEDControl2(const LayoutElement& element, CGenericApplicationView& view)
    : CLampsControl(element, view) {
    constexpr int32_t kHeight = 20;
    heading_.Take(CreateLabel(element, {0, 0, 400, kHeight}));
    CreateLamps({0, kHeight}, element);
}

// CreateLamps already asks HasLamp, so it has to run from this constructor's body: there mask_ is
// set and the override in effect, which wouldn't be so in the base's constructor.
CFdtBitControl::CFdtBitControl(const LayoutElement& element, CGenericApplicationView& view)
    : CLampsControl(element, view), mask_(StringToULong(element.GetAttribute(u"bitMask"))) {
    CreateLamps({}, element);
}
