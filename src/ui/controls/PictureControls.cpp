/*
 * Shows values as pictures, banners, bars and a digital display. Each control makes its windows in
 * the constructor and takes new data in ApplyValue, except the banner, whose text is fixed at
 * creation. Attributes that an update lacks mostly leave the earlier state in place, so the bar
 * and the display keep their numbers as members. From these FindInputError judges the value, apart
 * from what is drawn.
 */
#include "ui/controls/PictureControls.h"

#include "foundation/Conversions.h"
#include "foundation/Paths.h"
#include "platform/text/Numbers.h"
#include "ui/controls/Gauges.h"

using window::ProgressBar;

namespace {

constexpr Font kBold = {.weight = 700};

// The whole text must be a number within range: "12.5" is read, while "12.5 bar" and an empty text
// give nothing.
std::optional<double> ReadNumber(std::u16string_view text) {
    const auto number = text::ParseDouble(text);
    const bool isNumber = number.length > 0 && number.length == text.size() && !number.outOfRange;
    return isNumber ? std::optional(number.value) : std::nullopt;
}

}  // namespace

// ---- pictures

CFdtImageControl::CFdtImageControl(const LayoutElement& element, CGenericApplicationView& view)
    : CFdtControlBase(element, view),
      actionId_(static_cast<int32_t>(StringToULong(element.GetAttribute(u"actionId", u"-1")))) {
    LetDataEnable();
    // A static reports clicks only with SS_NOTIFY, so it is set just for pictures that have an
    // action; an id of -1 means none.
    value_.Create({u"STATIC", view, {}, WS_CHILD | WS_VISIBLE | (actionId_ == -1 ? 0 : SS_NOTIFY)});
    AddWindow(value_);
    UpdateEnabledState();
    // Comes after Create, because Load moves and repaints the window.
    Load(element.GetAttribute(u"imagePath"),
         {element.GetNumber(u"width", 0), element.GetNumber(u"height", 0)});
}

void CFdtImageControl::Load(std::u16string_view path, Size size) {
    const std::optional<Picture> loaded = path.empty() ? std::nullopt : Picture::Load(MakeAbsolutePath(path));
    // Without a path, or when loading fails, the earlier picture stays, and so does the window's
    // size.
    if (!loaded) return;
    // Scales only when both dimensions are given; with one missing or 0 the picture keeps its own
    // size. The window then takes the size of the result.
    picture_ = size.width > 0 && size.height > 0 ? loaded->Scaled(size) : *loaded;
    const Rect place = GetPlace(value_);
    MoveWindow(value_, {place.x, place.y, picture_->GetSize().width, picture_->GetSize().height});
    InvalidateRect(value_);
}

void CFdtImageControl::UpdateEnabledState() {
    // A disabled window gets no mouse input, so the action can't be fired either while editing
    // isn't allowed.
    EnableWindow(value_, IsEditable());
}

void CFdtImageControl::ApplyValue(const IXMLDOMNodePtr& element) {
    Load(SelectNodeValue(element, u"./@imagePath"),
         {CConversions::to_int(SelectNodeValue(element, u"./@width", u"0"), 10),
          CConversions::to_int(SelectNodeValue(element, u"./@height", u"0"), 10)});
}

bool CFdtImageControl::HandleMessage(uint32_t message, WPARAM wParam, LPARAM, LRESULT&) {
    // Until a picture has been loaded, painting falls through to the return of false below.
    if (message == WM_PAINT && picture_) {
        Painter::From(wParam).Stretch(*picture_, GetClientRect(value_), picture_->GetPixel({}));
        return true;
    }
    if (message != WM_LBUTTONUP || actionId_ == -1) return false;
    CActionEvent event{actionId_};
    Fire(event);
    return true;
}

// ---- banners

CFdtStaticControl::CFdtStaticControl(const LayoutElement& element, CGenericApplicationView& view)
    : CShownControl(element, view) {
    value_.Create({u"STATIC", view, {0, 0, 400, 20}, WS_CHILD | WS_VISIBLE, 0, 0, element.label});
    AddWindow(value_);
}

bool CFdtStaticControl::HandleMessage(uint32_t message, WPARAM wParam, LPARAM, LRESULT&) {
    constexpr int32_t kSteps = 255;
    constexpr int32_t kMargin = 10;
    constexpr int32_t kBegin[] = {32, 151, 64};
    constexpr int32_t kEnd[] = {140, 200, 90};
    if (message != WM_PAINT) return false;
    Painter& painter = Painter::From(wParam);
    const Rect client = GetClientRect(value_);
    // Paints the gradient as vertical strips. Each one ends where the next begins, so rounding
    // leaves no gaps: at a width of 400 the first runs from 0 to 1 and the second from 1 to 3.
    // Where the window is narrower than the number of steps, some strips are empty and are
    // skipped.
    for (int32_t step = 0; step < kSteps; ++step) {
        const int32_t left = client.width * step / kSteps;
        const int32_t right = client.width * (step + 1) / kSteps;
        // Moves a channel from its begin to its end colour in integers: red starts at 32 and
        // reaches 139 in the last strip.
        const auto mix = [&](size_t channel) {
            return static_cast<uint8_t>(kBegin[channel] + (kEnd[channel] - kBegin[channel]) * step / kSteps);
        };
        if (right > left) painter.Fill({left, 0, right - left, client.height}, RGB(mix(0), mix(1), mix(2)));
    }
    // Drawn last, since the strips cover the whole window.
    painter.Text(GetWindowText(value_), {kMargin, 0, client.width - kMargin, client.height}, kBold,
                 RGB(255, 255, 255));
    return true;
}

// ---- bars

CFdtFloatBarControl::CFdtFloatBarControl(const LayoutElement& element, CGenericApplicationView& view)
    : CShownControl(element, view) {
    constexpr int32_t kGap = 5;
    constexpr int32_t kHeight = 24;
    constexpr int32_t kLimitHeight = 32;
    const int32_t width = view.GetLabelWidth();
    const bool isVertical = !element.GetFlag(u"horizontalBar", true);
    const int32_t left = kGap + 16;
    CreateStateIcon({});
    CreateLabel(element, {left, 0, width, kHeight});
    // With a label width of 100, a horizontal bar is 205 wide, just as much as the label, the gap
    // and the value's text above it. A vertical one is 150 high and begins one row lower, at 58,
    // as the value's text stands between the label and the bar.
    const Rect bar = isVertical ? Rect{left, 2 * (kHeight + kGap), kHeight, 3 * width / 2}
                                : Rect{left, kHeight + kGap, 2 * width + kGap, kHeight};
    value_.Create({u"msctls_progress32", view, bar,
                   WS_CHILD | WS_VISIBLE | PBS_SMOOTH | (isVertical ? PBS_VERTICAL : 0)});
    AddWindow(value_);
    if (isVertical) {
        AddText(valueText_, {left, kHeight + kGap, width, kHeight}, 0);
        // A vertical progress bar fills upwards, so the minimum stands at its lower end and the
        // maximum at the top.
        AddText(minimumText_, {bar.Right() + kGap, bar.Bottom() - 16, width / 2, kLimitHeight}, 0);
        AddText(maximumText_, {bar.Right() + kGap, bar.y, width / 2, kLimitHeight}, 0);
    } else {
        AddText(valueText_, {left + width + kGap, 0, width, kHeight}, SS_RIGHT);
        AddText(minimumText_, {left, bar.Bottom() + kGap, width / 2, kLimitHeight}, 0);
        // Set back by its own width and aligned right, so that the text ends where the bar does.
        AddText(maximumText_, {bar.Right() - width / 2, bar.Bottom() + kGap, width / 2, kLimitHeight},
                SS_RIGHT);
    }
    SetFont(valueText_, kBold);
}

void CFdtFloatBarControl::AddText(CWindowImpl& text, const Rect& place, uint32_t style) {
    text.Create({u"STATIC", GetView(), place, WS_CHILD | WS_VISIBLE | style});
    AddWindow(text);
}

void CFdtFloatBarControl::ApplyValue(const IXMLDOMNodePtr& element) {
    const std::u16string unit = SelectNodeValue(element, u"./@unit");
    // A missing attribute leaves both text and number as they were. One that is there but is no
    // number is still shown, while its number is cleared: the bar then stays where it is, and
    // FindInputError reports an error.
    const auto read = [&](std::u16string_view xpath, HWND window, std::optional<double>& number) {
        const auto text = FindNodeValue(element, xpath);
        if (!text) return;
        SetWindowText(window, *text + unit);
        number = ReadNumber(*text);
    };
    read(u"./@min", minimumText_, minimum_);
    read(u"./@max", maximumText_, maximum_);
    read(u"./@value", valueText_, number_);
    if (!minimum_ || !maximum_ || !number_) return;
    const double range = *maximum_ - *minimum_;
    // Avoids dividing by a range of 0 or less: the bar is then full if the value lies above the
    // maximum, else empty. With limits 0 and 200, a value of 50 gives 0.25 and position 25; values
    // outside the limits stop at the ends.
    const double share = range > 0 ? (*number_ - *minimum_) / range : *number_ > *maximum_;
    As<ProgressBar>(value_)->SetPosition(static_cast<int32_t>(100 * std::clamp(share, 0.0, 1.0)));
}

std::optional<std::u16string> CFdtFloatBarControl::FindInputError() {
    // Both limits belong to the range. A limit or value that isn't known counts as an error, too.
    if (minimum_ && maximum_ && number_ && *minimum_ <= *number_ && *number_ <= *maximum_)
        return std::nullopt;
    return GetController().GetTextResource().GetText(u"FdtFloatBarControl_Value_Out_Of_Range");
}

// ---- displays

CFdtAnalogDisplayControl::CFdtAnalogDisplayControl(const LayoutElement& element,
                                                   CGenericApplicationView& view)
    : CShownControl(element, view) {
    CreateRow({.windowClass = u"", .style = 0, .exStyle = 0}, element);
    // The gauge fills the row's value window, so that one must have its size already.
    display_ =
        CreateGauge(value_, {0, 0, GetPlace(value_).width, GetPlace(value_).height}, INumberDisplay::progId);
    ApplyValue(element.node);
}

void CFdtAnalogDisplayControl::ApplyValue(const IXMLDOMNodePtr& element) {
    validator_ = CreateValidator(element, GetController().GetTextResource());
    // Without a value the last text stays, and is judged by the new validator.
    number_ = SelectNodeValue(element, u"./@value", number_);
    format_.SetEditFormat(SelectNodeValue(element, u"./@editFormat"));
    const auto display = GetHostedControl(display_).As<INumberDisplay>();
    // A text that is no number leaves the old one on display, but it is still what FindInputError
    // checks.
    if (const auto number = ReadNumber(number_)) display->SetValue(*number);
    display->SetDecimals(static_cast<int32_t>(format_.GetDecimals()));
}

std::optional<std::u16string> CFdtAnalogDisplayControl::FindInputError() {
    // Without a validator any text is accepted. The error text is asked for only after a check has
    // failed.
    if (!validator_ || validator_->Validate(number_)) return std::nullopt;
    return validator_->GetErrorText();
}
