/*
 * Gives Qt's Fusion style the desktop's colours and proportions. MakePalette spreads a few shades
 * over Qt's colour roles. Most overrides in Style copy the option they get, change the copy's
 * colours or font metrics and let the base class draw or measure with it. Scroll bars are the
 * exception: their parts are worked out in subControlRect, which the drawing also asks, so the
 * visible handle and the one that answers the mouse stay together.
 */
#include "screen/Style.h"

#include "platform/window/Panes.h"
#include "screen/Looks.h"

namespace screen {

namespace {

struct Shades {
    QColor window, button, field, text, faint, selection;
};
const Shades kLight = {"#f6f6f7", "#fcfcfc", "#ffffff", "#1e1e20", "#8b8b90", "#3584e4"};
const Shades kDark = {"#36363a", "#4a4a50", "#242427", "#f2f2f3", "#8f8f96", "#3584e4"};

// A share of 1 gives the colour, 0 the ground. The result is opaque, whatever the two were.
QColor Mix(const QColor& color, const QColor& ground, double share) {
    const auto mix = [&](float a, float b) {
        return static_cast<float>(share) * a + static_cast<float>(1 - share) * b;
    };
    return QColor::fromRgbF(mix(color.redF(), ground.redF()), mix(color.greenF(), ground.greenF()),
                            mix(color.blueF(), ground.blueF()));
}

// A selected row is only tinted, so that its icons can be told apart as on any other.
QStyleOptionViewItem Tinted(const QStyleOption& option) {
    // The cast holds only for options that really are of a view's item, so call this just for
    // elements where Qt passes one.
    QStyleOptionViewItem tinted = static_cast<const QStyleOptionViewItem&>(option);
    for (const QPalette::ColorGroup group : {QPalette::Active, QPalette::Inactive, QPalette::Disabled}) {
        const QColor field = tinted.palette.color(group, QPalette::Base);
        // With the light shades the blue (53, 132, 228) on white becomes about (194, 218, 247).
        // White text would vanish on that, so selected text takes the ordinary text colour. All
        // groups are changed, as Qt picks one by whether the window is active and the item
        // enabled.
        tinted.palette.setColor(group, QPalette::Highlight,
                                Mix(tinted.palette.color(group, QPalette::Highlight), field, 0.3));
        tinted.palette.setColor(group, QPalette::HighlightedText,
                                tinted.palette.color(group, QPalette::Text));
    }
    return tinted;
}

// Boxes and circles get an edge that is a little darker than their ground. On a dark one nobody would see it.
// The edge of a circle is smoothed, and so fainter.
QStyleOptionButton Edged(const QStyleOption& option, bool isRound) {
    QStyleOptionButton edged = static_cast<const QStyleOptionButton&>(option);
    const QColor ground = option.palette.color(QPalette::Window);
    const QColor text = option.palette.color(QPalette::WindowText);
    // Judged by the option's own palette, so it also fits a widget whose colours differ from the
    // application's.
    const bool isDark = ground.lightness() < text.lightness();
    // Only the copy's Window colour changes, from which the edge is derived. In the light shades
    // red goes from 246 to about 214, as 0.15 * 30 + 0.85 * 246. On a dark ground a box takes 0.6
    // of the text's colour and a circle all of it.
    edged.palette.setColor(QPalette::Window, Mix(text, ground, !isDark ? 0.15 : isRound ? 1 : 0.6));
    return edged;
}

// Qt measures ticks, arrows and margins by the resolution only. They shall fit the font, so the style hears
// of the resolution at which its usual font would be as large.
QFontMetrics ScaledMetrics(const QFont& font) {
    constexpr double kInch = 0.0254;
    constexpr double kUsualSize = 9.0 / 72;
    QImage device(1, 1, QImage::Format_RGB32);
    // A font 24 pixels high, taken as 9 points or 1/8 inch, means 192 dots per inch, which is 7559
    // per metre. The image has no other use than to carry this number into the font.
    device.setDotsPerMeterY(static_cast<int>(QFontInfo(font).pixelSize() / kUsualSize / kInch));
    return QFontMetrics(QFont(font, &device));
}

}  // namespace

Style::Style(const QFont& font) : QProxyStyle("fusion"), scaled_(ScaledMetrics(font)) {}

template <class Option>
Option Style::Scaled(const Option& option) const {
    // The caller's option stays untouched. The copy has just the type the template is called with,
    // so a plain QStyleOption carries none of the fields of a larger one.
    Option scaled = option;
    scaled.fontMetrics = scaled_;
    return scaled;
}

QPalette MakePalette(bool isDark) {
    const Shades& shades = isDark ? kDark : kLight;
    // Qt derives the remaining roles from these two colours; the lines below replace those that
    // matter here.
    QPalette palette(shades.button, shades.window);
    for (const QPalette::ColorRole role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText,
                                           QPalette::ToolTipText, QPalette::BrightText})
        palette.setColor(role, shades.text);
    palette.setColor(QPalette::Base, shades.field);
    palette.setColor(QPalette::AlternateBase, shades.window);
    palette.setColor(QPalette::ToolTipBase, shades.button);
    palette.setColor(QPalette::PlaceholderText, shades.faint);
    palette.setColor(QPalette::Highlight, shades.selection);
    palette.setColor(QPalette::HighlightedText, Qt::white);
    palette.setColor(QPalette::Link, shades.selection);
    // A faint line: for red in the light shades 0.2 * 30 + 0.8 * 246, about 203.
    palette.setColor(QPalette::Mid, Mix(shades.text, shades.window, 0.2));
    palette.setColor(QPalette::Light, shades.window);  // below each line, which stays thin so
    // The calls above without a group set the role for all groups, so the disabled colours must
    // come after them or they would be overwritten.
    for (const QPalette::ColorRole role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText})
        palette.setColor(QPalette::Disabled, role, shades.faint);
    palette.setColor(QPalette::Disabled, QPalette::Base, shades.window);
    palette.setColor(QPalette::Disabled, QPalette::Highlight, shades.faint);
    return palette;
}

int Style::styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                     QStyleHintReturn* result) const {
    if (hint == SH_ComboBox_Popup) return 0;  // the list opens below its field
    if (hint == SH_UnderlineShortcut || hint == SH_EtchDisabledText ||
        hint == SH_DialogButtonBox_ButtonsHaveIcons)
        return 0;
    return QProxyStyle::styleHint(hint, option, widget, result);
}

int Style::pixelMetric(PixelMetric metric, const QStyleOption*, const QWidget* widget) const {
    // The same width that the heart leaves free beside a scrolling view's client area.
    if (metric == PM_ScrollBarExtent) return ToPixels(window::ScrollView::kBarWidth);
    // Callers may pass no option at all, so a blank one carries the metrics.
    const QStyleOption scaled = Scaled(QStyleOption());
    return QProxyStyle::pixelMetric(metric, &scaled, widget);
}

QRect Style::subControlRect(ComplexControl control, const QStyleOptionComplex* option, SubControl part,
                            const QWidget* widget) const {
    // Uses the same metrics as drawComplexControl, so the arrow is drawn where it can be clicked.
    if (const auto* const box = qstyleoption_cast<const QStyleOptionComboBox*>(option)) {
        const QStyleOptionComboBox scaled = Scaled(*box);
        return QProxyStyle::subControlRect(control, &scaled, part, widget);
    }
    const auto* const bar = qstyleoption_cast<const QStyleOptionSlider*>(option);
    if (control != CC_ScrollBar || !bar) return QProxyStyle::subControlRect(control, option, part, widget);
    // There are no arrow buttons, so the groove takes the whole bar.
    if (part == SC_ScrollBarAddLine || part == SC_ScrollBarSubLine) return {};
    if (part == SC_ScrollBarGroove) return bar->rect;

    const bool isVertical = bar->orientation == Qt::Vertical;
    const int room = isVertical ? bar->rect.height() : bar->rect.width();
    const int range = bar->maximum - bar->minimum;
    // The handle has the share of the bar that the page has of the whole. A bar of 200 pixels with
    // a range of 100 and a page of 200 gets 200 * 200 / 300 = 133. The product is taken in 64
    // bits, as long content could overflow an int, and the divisor is at least 1 for a bar without
    // range and page.
    const int share =
        static_cast<int>(static_cast<qint64>(room) * bar->pageStep / std::max(range + bar->pageStep, 1));
    // Long content would leave a handle too small to grab, so it has at least 24 units. In a bar
    // shorter than that the lower limit is the bar itself, as clamp needs its limits in order.
    const int length = std::clamp(share, std::min(ToPixels(24), room), room);
    // The handle's begin can move only over what its length leaves free. In the example above that
    // is 67 pixels, so at the maximum it reaches from 67 to 200.
    const int begin = sliderPositionFromValue(bar->minimum, bar->maximum, bar->sliderPosition, room - length,
                                              bar->upsideDown);
    const auto cut = [&](int from, int to) {
        return isVertical ? QRect(0, from, bar->rect.width(), to - from)
                          : QRect(from, 0, to - from, bar->rect.height());
    };
    // The areas before and after the handle meet it without a gap, so a click along the bar hits
    // one of the three.
    if (part == SC_ScrollBarSlider) return cut(begin, begin + length);
    return part == SC_ScrollBarSubPage ? cut(0, begin) : cut(begin + length, room);
}

void Style::drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                          const QWidget* widget) const {
    if (element == PE_PanelScrollAreaCorner) return;  // between scroll bars that have no frames either
    if (element == PE_PanelItemViewRow) {
        const QStyleOptionViewItem tinted = Tinted(*option);
        return QProxyStyle::drawPrimitive(element, &tinted, painter, widget);
    }
    if (element == PE_IndicatorBranch) {
        const QStyleOption scaled = Scaled(*option);
        return QProxyStyle::drawPrimitive(element, &scaled, painter, widget);
    }
    if (element == PE_IndicatorCheckBox || element == PE_IndicatorRadioButton) {
        const QStyleOptionButton edged = Edged(*option, element == PE_IndicatorRadioButton);
        return QProxyStyle::drawPrimitive(element, &edged, painter, widget);
    }
    const auto* const frame = qstyleoption_cast<const QStyleOptionFrame*>(option);
    // Only a field with the application's usual ground is changed; one that was given a colour of
    // its own keeps it.
    if (element == PE_PanelLineEdit && frame && frame->state.testFlag(State_ReadOnly) &&
        frame->palette.color(QPalette::Base) == QApplication::palette().color(QPalette::Base)) {
        QStyleOptionFrame readOnly = *frame;  // looks as if it were part of the dialog
        readOnly.palette.setBrush(QPalette::Base, frame->palette.brush(QPalette::Window));
        return QProxyStyle::drawPrimitive(element, &readOnly, painter, widget);
    }
    QProxyStyle::drawPrimitive(element, option, painter, widget);
}

void Style::drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                        const QWidget* widget) const {
    if (element == CE_TabBarTabShape) {
        // The base draws first, as its tab would cover the coloured line. The line leaves one
        // pixel free at each side for the tab's own edge.
        QProxyStyle::drawControl(element, option, painter, widget);
        const QRect& tab = option->rect;
        if (option->state.testFlag(State_Selected))
            painter->fillRect(tab.left() + 1, tab.top(), tab.width() - 2, ToPixels(2),
                              option->palette.color(QPalette::Highlight));
        return;
    }
    if (element != CE_ItemViewItem) return QProxyStyle::drawControl(element, option, painter, widget);
    // The same tint as for PE_PanelItemViewRow, so that the item and the rest of its row match.
    const QStyleOptionViewItem tinted = Tinted(*option);
    QProxyStyle::drawControl(element, &tinted, painter, widget);
}

void Style::drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                               const QWidget* widget) const {
    if (const auto* const box = qstyleoption_cast<const QStyleOptionComboBox*>(option)) {
        const QStyleOptionComboBox scaled = Scaled(*box);
        return QProxyStyle::drawComplexControl(control, &scaled, painter, widget);
    }
    if (control != CC_ScrollBar) return QProxyStyle::drawComplexControl(control, option, painter, widget);
    // True while the handle is being used; it is then drawn with more of the text's colour.
    const bool isHeld = option->activeSubControls & SC_ScrollBarSlider;
    const int margin = ToPixels(4);
    // Only the drawing is made smaller. The mouse still gets the full rectangle, and so a handle
    // that is easier to hit than it looks.
    const QRect handle = subControlRect(control, option, SC_ScrollBarSlider, widget)
                             .adjusted(margin, margin / 2, -margin, -margin / 2);
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(Qt::NoPen);
    painter->setBrush(Mix(option->palette.color(QPalette::WindowText),
                          option->palette.color(QPalette::Window), isHeld ? 0.5 : 0.3));
    // Half of the shorter side makes the ends fully round.
    const double radius = std::min(handle.width(), handle.height()) / 2.0;
    painter->drawRoundedRect(handle, radius, radius);
    painter->restore();
}

}  // namespace screen
