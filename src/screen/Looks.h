// How windows look: the colours, fonts and measures of the desktop.
//
// The heart's lengths are units, of which the desktop's font is 11 high. Edges are rounded to pixels, not
// sizes, so what touches in the heart also touches on the screen.
#pragma once

#include <QtWidgets>

#include "platform/window/Drawing.h"
#include "screen/QtScreen.h"

namespace screen {

// Before the QApplication exists, and after.
void PrepareLooks(const Looks& looks);
void ApplyLooks(const Looks& looks);

int ToPixels(int32_t units);
QRect ToPixels(const Rect& units);
int32_t ToUnits(double pixels);

QFont ToQt(const Font& font);
QColor ToQt(COLORREF color);
QIcon ToQt(const Icon& icon);
QPixmap ToPixmap(const Image& image, const QWidget& shownOn);
inline QString ToQt(std::u16string_view text) {
    return QString::fromUtf16(text.data(), static_cast<qsizetype>(text.size()));
}
inline std::u16string FromQt(const QString& text) {
    return text.toStdU16String();
}
// Where Qt takes "&" for a mark of its own.
QString WithoutMnemonics(std::u16string_view text);
// As markup, for which Qt might take the text anyway.
QString ToTip(std::u16string_view text);

void Replay(const Drawing& drawing, QPainter& painter);
COLORREF GetColor(int32_t index);

}  // namespace screen
