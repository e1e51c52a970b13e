// The desktop's own shapes with calmer lists and scroll bars, and its colours, light or dark.
#pragma once

#include <QtWidgets>

namespace screen {

// The colours come apart from Style, whose constructor knows only a font: a change between light
// and dark needs another palette.
QPalette MakePalette(bool isDark);

class Style final : public QProxyStyle {
  public:
    explicit Style(const QFont& font);

    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* result) const override;
    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override;
    QRect subControlRect(ComplexControl control, const QStyleOptionComplex* option, SubControl part,
                         const QWidget* widget) const override;
    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                       const QWidget* widget) const override;
    void drawControl(ControlElement element, const QStyleOption* option, QPainter* painter,
                     const QWidget* widget) const override;
    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
                            const QWidget* widget) const override;

  private:
    // Gives back a copy, since Qt lends its options as const and the caller's must stay as it is.
    // The option's own type is kept, so the extra fields of a derived one aren't sliced off.
    template <class Option>
    Option Scaled(const Option& option) const;

    // Fixed when the style is made: another font takes another Style.
    const QFontMetrics scaled_;
};

}  // namespace screen
