/*
 * Sets up how the application looks and converts between the units, colours, fonts and pictures of
 * the windows and those of Qt. PrepareLooks has to run before the QApplication exists and
 * ApplyLooks after it. The latter derives the unit from the font, and ToPixels, ToUnits and all
 * that build on them rely on it. Replay paints a recorded drawing with these conversions. The
 * palette can change later, when the desktop's portal answers.
 */
#include "screen/Looks.h"

#include <QtDBus>
#include <cmath>

#include "screen/Style.h"

namespace screen {

namespace {

// The height of the application's font in units. If that font is 22 pixels high, a unit is 2
// pixels.
constexpr double kFontUnits = 11;

// Shared by all conversions. Sizes worked out before ApplyLooks sets it are in plain pixels and
// don't change afterwards.
double unit = 1;  // in pixels

constexpr char kPortal[] = "org.freedesktop.portal.Desktop";
constexpr char kPortalPath[] = "/org/freedesktop/portal/desktop";
constexpr char kSettings[] = "org.freedesktop.portal.Settings";

// The icon must not be empty, which both ToQt and ToPixmap check. The bytes aren't copied, so the
// drawing has to live until the image is read. Drawing at the final size keeps the lines sharp.
QImage DrawIcon(const Icon& icon, QSize pixels) {
    QByteArray bytes =
        QByteArray::fromRawData(icon.drawing->data(), static_cast<qsizetype>(icon.drawing->size()));
    QBuffer buffer(&bytes);
    QImageReader reader(&buffer, "svg");
    reader.setScaledSize(pixels);
    return reader.read();
}

class IconEngine final : public QIconEngine {
  public:
    explicit IconEngine(const Icon& icon) : icon_(icon) {}

    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State) override {
        const QPixmap drawn = QPixmap::fromImage(DrawIcon(icon_, size));
        // Only the disabled look differs: the style derives it from the drawn icon and the
        // palette.
        if (mode != QIcon::Disabled) return drawn;
        QStyleOption option;
        option.palette = QGuiApplication::palette();
        return QApplication::style()->generatedIconPixmap(mode, drawn, &option);
    }
    void paint(QPainter* painter, const QRect& area, QIcon::Mode mode, QIcon::State state) override {
        const double ratio = painter->device()->devicePixelRatio();
        // On a screen with a ratio of 2, an area of 16 by 16 gets an icon of 32 by 32 pixels
        // instead of a blurred one.
        painter->drawPixmap(area, pixmap(area.size() * ratio, mode, state));
    }
    QIconEngine* clone() const override { return new IconEngine(icon_); }

  private:
    const Icon icon_;
};

QImage ToImage(const Picture& picture, std::optional<COLORREF> leftOut) {
    const Picture::Pixels& pixels = picture.GetPixels();
    // Uses the picture's own memory, four bytes for each pixel and no gap between rows. Without a
    // colour to leave out, the result still points there, so the picture has to outlive it.
    const QImage image(reinterpret_cast<const uchar*>(pixels.colors.data()), pixels.size.width,
                       pixels.size.height, 4 * pixels.size.width, QImage::Format_RGB32);
    if (!leftOut) return image;
    QImage cut = image.convertToFormat(QImage::Format_ARGB32);
    // Makes exactly this colour transparent. A shade next to it stays opaque.
    cut.setAlphaChannel(image.createMaskFromColor(ToQt(*leftOut).rgb(), Qt::MaskOutColor));
    return cut;
}

// Asks the desktop's portal whether it is dark, and again whenever a setting changes. One that hangs takes
// long to answer, so nobody waits for it.
void AskWhetherDark(const QDBusConnection& bus) {
    QDBusMessage question = QDBusMessage::createMethodCall(kPortal, kPortalPath, kSettings, "Read");
    question << "org.freedesktop.appearance"
             << "color-scheme";
    auto* const call = new QDBusPendingCallWatcher(bus.asyncCall(question), qApp);
    QObject::connect(call, &QDBusPendingCallWatcher::finished, [=] {
        // Not deleted at once, because this runs in a signal of the watcher itself.
        call->deleteLater();
        // Without arguments this is an invalid variant, which counts as 0 below.
        QVariant answer = call->reply().arguments().value(0);
        while (answer.canConvert<QDBusVariant>())  // a variant in a variant
            answer = answer.value<QDBusVariant>().variant();
        constexpr uint kDark = 1;
        // Anything but 1 means light, and after an error the palette stays as it was. Setting it
        // makes Input invalidate all windows.
        if (!call->isError()) QApplication::setPalette(MakePalette(answer.toUInt() == kDark));
    });
}

void FollowDesktop() {
    // Without a session bus there is no portal to ask, and the palette from ApplyLooks remains.
    const bool isThere = qEnvironmentVariableIsSet("DBUS_SESSION_BUS_ADDRESS") ||
                         QFile::exists(qEnvironmentVariable("XDG_RUNTIME_DIR") + "/bus");
    if (!isThere) return;
    QDBusConnection bus = QDBusConnection::sessionBus();
    AskWhetherDark(bus);
    // A signal of the bus needs a slot with a name. The timer has one.
    auto* const changed = new QTimer(qApp);
    // With an interval of 0 it fires when the event loop runs next. Several signals that arrive
    // together restart it and so lead to one question.
    changed->setSingleShot(true);
    QObject::connect(changed, &QTimer::timeout, [=] { AskWhetherDark(bus); });
    bus.connect(kPortal, kPortalPath, kSettings, "SettingChanged", changed, SLOT(start()));
}

}  // namespace

void PrepareLooks(const Looks& looks) {
    // Qt reads the variable when the application object is created. A scale of 1 leaves alone what
    // the user may have set there.
    if (looks.scale != 1) qputenv("QT_SCALE_FACTOR", QByteArray::number(looks.scale));
}

void ApplyLooks(const Looks& looks) {
    // KDE's colours are known to Qt, which also follows them.
    const bool isKde = qgetenv("XDG_CURRENT_DESKTOP").contains("KDE");
    // A choice in the looks wins everywhere. Without one, KDE keeps Qt's colours, and other
    // desktops start light until the portal answers.
    if (looks.isDark || !isKde) QApplication::setPalette(MakePalette(looks.isDark.value_or(false)));
    if (!looks.isDark && !isKde) FollowDesktop();
    if (looks.fontSize > 0) {
        QFont font = QApplication::font();
        font.setPointSize(looks.fontSize);
        QApplication::setFont(font);
    }
    // The style and the unit both depend on the font, so they come after it.
    QApplication::setStyle(new Style(QApplication::font()));
    // QFontInfo tells the size of the font that is really used, also when it was given in points.
    unit = QFontInfo(QApplication::font()).pixelSize() / kFontUnits;
}

int ToPixels(int32_t units) {
    // Halves go up on both sides of zero: with a unit of 1.5, 1 becomes 2 and -1 becomes -1.
    return static_cast<int>(std::floor(units * unit + 0.5));
}

// Rounds the edges and not the width, so that neighbours meet without a gap. With a unit of 1.5,
// the area from 1 to 2 covers pixel 2, and the one from 2 to 3 covers pixels 3 and 4. A QRect made
// of two points includes the second, hence the - 1.
QRect ToPixels(const Rect& units) {
    return {QPoint(ToPixels(units.x), ToPixels(units.y)),
            QPoint(ToPixels(units.Right()) - 1, ToPixels(units.Bottom()) - 1)};
}

// The way back from ToPixels: with a unit of 1.5, 3 units are 5 pixels, and 5 / 1.5 rounds to 3
// again.
int32_t ToUnits(double pixels) {
    return static_cast<int32_t>(std::floor(pixels / unit + 0.5));
}

QFont ToQt(const Font& font) {
    QFont result = QApplication::font();
    constexpr double kLineUnits = 13;  // of a font that is 11 high
    // A negative height is that of the characters, a positive one that of the whole line. So -11
    // and 13 both mean the usual size, and 26 means 22. The usual size leaves the application's
    // font as it is, without rounding.
    const double size = font.height < 0 ? -font.height : font.height * kFontUnits / kLineUnits;
    if (size != kFontUnits) result.setPixelSize(std::max(ToPixels(static_cast<int32_t>(size + 0.5)), 1));
    if (font.weight >= 600) result.setBold(true);
    return result;
}

QColor ToQt(COLORREF color) {
    // A COLORREF has red in the lowest byte, so 0x0000FF is red and 0xFF0000 is blue.
    return QColor(color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF);
}

QIcon ToQt(const Icon& icon) {
    return icon ? QIcon(new IconEngine(icon)) : QIcon();
}

QPixmap ToPixmap(const Image& image, const QWidget& shownOn) {
    const Size units = GetSize(image);
    const double ratio = shownOn.devicePixelRatio();
    // In pixels of the screen: at a unit of 1.5 and a ratio of 2, 16 units are drawn with 48
    // pixels. Setting the ratio on the pixmap makes it take up 24 again. Without an icon or a
    // picture the pixmap stays null.
    const QSize size = ToPixels(Rect{0, 0, units.width, units.height}).size() * ratio;
    QPixmap pixmap;
    if (const Icon* const icon = std::get_if<Icon>(&image); icon && *icon)
        pixmap = QPixmap::fromImage(DrawIcon(*icon, size));
    else if (const Picture* const picture = std::get_if<Picture>(&image))
        pixmap = QPixmap::fromImage(
            ToImage(*picture, {}).scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    pixmap.setDevicePixelRatio(ratio);
    return pixmap;
}

QString WithoutMnemonics(std::u16string_view text) {
    // Qt takes a single & as the mark of a shortcut letter. Doubled, it is shown as one, so "R&D"
    // stays readable.
    return ToQt(text).replace('&', "&&");
}

// Left to itself, Qt breaks also a short one into several lines.
QString ToTip(std::u16string_view text) {
    // Qt shows no tip for an empty text, but it would for the tags alone.
    if (text.empty()) return {};
    const int most = ToPixels(360);
    // Measured without wrapping, so the widest line decides. A longer text gets a table of fixed
    // width, in which Qt wraps it.
    const bool isShort = QFontMetrics(QToolTip::font()).size(0, ToQt(text)).width() <= most;
    const QString begin =
        isShort ? "<div style='white-space: nowrap'>"
                : QString("<table cellspacing='0' cellpadding='0' width='%1'><tr><td>").arg(most);
    // Escaping comes first, or the line breaks would be shown as text.
    return begin + ToQt(text).toHtmlEscaped().replace('\n', "<br>");
}

namespace {

void Draw(QPainter& painter, const DrawnArea& drawn) {
    const QRect area = ToPixels(drawn.area);
    if (!drawn.isRound) return painter.fillRect(area, ToQt(drawn.color));
    // An outline would make the ellipse larger than its area.
    painter.setPen(Qt::NoPen);
    painter.setBrush(ToQt(drawn.color));
    painter.drawEllipse(area);
}

void Draw(QPainter& painter, const DrawnLine& drawn) {
    const QPoint from(ToPixels(drawn.from.x), ToPixels(drawn.from.y));
    const QPoint to(ToPixels(drawn.to.x), ToPixels(drawn.to.y));
    painter.setPen(ToQt(drawn.color));
    painter.drawLine(from, to);
}

void Draw(QPainter& painter, const DrawnText& drawn) {
    painter.setFont(ToQt(drawn.font));
    painter.setPen(ToQt(drawn.color));
    const int align = drawn.align == TextAlign::Left     ? Qt::AlignLeft
                      : drawn.align == TextAlign::Center ? Qt::AlignHCenter
                                                         : Qt::AlignRight;
    // One line, centred in height. Line breaks in the text count as spaces.
    painter.drawText(ToPixels(drawn.area), align | Qt::AlignVCenter | Qt::TextSingleLine, ToQt(drawn.text));
}

void Draw(QPainter& painter, const DrawnPicture& drawn) {
    painter.drawImage(ToPixels(drawn.area), ToImage(drawn.picture, drawn.leftOut));
}

}  // namespace

void Replay(const Drawing& drawing, QPainter& painter) {
    painter.setRenderHints(QPainter::SmoothPixmapTransform | QPainter::Antialiasing);
    // In the order of recording, so later parts cover earlier ones. A new kind of part needs its
    // own Draw above, or this doesn't compile.
    for (const auto& drawn : drawing)
        std::visit([&](const auto& what) { Draw(painter, what); }, drawn);
}

// Takes the colour from the palette as it is now, so a caller that keeps it misses a later change.
// An index that isn't listed gives the window's background.
COLORREF GetColor(int32_t index) {
    const auto role = [&] {
        switch (index) {
            case COLOR_WINDOW:
                return QPalette::Base;
            case COLOR_WINDOWTEXT:
                return QPalette::Text;
            case COLOR_HIGHLIGHT:
            case COLOR_ACTIVECAPTION:
                return QPalette::Highlight;
            case COLOR_HIGHLIGHTTEXT:
            case COLOR_CAPTIONTEXT:
                return QPalette::HighlightedText;
            case COLOR_BTNSHADOW:
                return QPalette::Mid;
            case COLOR_BTNHIGHLIGHT:
                return QPalette::Light;
            case COLOR_GRAYTEXT:
                return QPalette::PlaceholderText;
            case COLOR_BTNTEXT:
                return QPalette::ButtonText;
            default:
                return QPalette::Window;
        }
    }();
    const QColor color = QApplication::palette().color(role);
    return RGB(static_cast<uint8_t>(color.red()), static_cast<uint8_t>(color.green()),
               static_cast<uint8_t>(color.blue()));
}

}  // namespace screen
