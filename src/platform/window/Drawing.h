// Fonts, colours, pictures and icons are values: there is nothing to select, put back or delete. What a
// window draws is recorded, and a screen replays it whenever it must.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "platform/window/Geometry.h"

using COLORREF = uint32_t;  // 0x00BBGGRR

constexpr COLORREF RGB(uint8_t red, uint8_t green, uint8_t blue) {
    return red | COLORREF(green) << 8 | COLORREF(blue) << 16;
}
// Black or white, whichever can be read on it.
COLORREF ReadableOn(COLORREF background);

inline constexpr int32_t COLOR_ACTIVECAPTION = 2;
inline constexpr int32_t COLOR_WINDOW = 5;
inline constexpr int32_t COLOR_WINDOWTEXT = 8;
inline constexpr int32_t COLOR_CAPTIONTEXT = 9;
inline constexpr int32_t COLOR_HIGHLIGHT = 13;
inline constexpr int32_t COLOR_HIGHLIGHTTEXT = 14;
inline constexpr int32_t COLOR_BTNFACE = 15;  // the background of dialogs
inline constexpr int32_t COLOR_BTNSHADOW = 16;
inline constexpr int32_t COLOR_GRAYTEXT = 17;
inline constexpr int32_t COLOR_BTNTEXT = 18;
inline constexpr int32_t COLOR_BTNHIGHLIGHT = 20;
COLORREF GetSysColor(int32_t index);  // the desktop's

// The default one is the desktop's own.
struct Font {
    int32_t height = -11;  // negative: of the letters; positive: of the line
    int32_t weight = 400;  // 700: bold

    bool operator==(const Font&) const = default;
};
Size MeasureText(std::u16string_view text, const Font& font = {});

class Picture {
  public:
    // A BMP file with 24 or 32 bits; none: it can't be read, or is none.
    static std::optional<Picture> Load(std::u16string_view path);
    static std::optional<Picture> Read(std::string_view file);

    Size GetSize() const { return size_; }
    Picture Scaled(Size size) const;          // it keeps its pixels, and so stays sharp on a fine screen
    COLORREF GetPixel(Point position) const;  // of the original; black outside

    struct Pixels {
        Size size;
        std::vector<uint32_t> colors;  // 0xFFRRGGBB, row by row from the top
    };
    const Pixels& GetPixels() const { return *pixels_; }
    bool operator==(const Picture&) const = default;  // the same pixels, not equal ones

  private:
    std::shared_ptr<const Pixels> pixels_;
    Size size_;
};

// An SVG drawing; a null one shows nothing.
struct Icon {
    std::shared_ptr<const std::string> drawing;
    Size size;

    explicit operator bool() const { return drawing != nullptr; }
    bool operator==(const Icon&) const = default;
};
Icon LoadIcon(std::u16string_view path, Size size);  // null: there is no such file

using Image = std::variant<std::monostate, Icon, Picture>;
Size GetSize(const Image& image);

class ImageList {
  public:
    int32_t Add(const Icon& icon);  // -1 for a null one
    void Clear() { icons_.clear(); }
    int32_t GetCount() const { return static_cast<int32_t>(icons_.size()); }
    Icon GetAt(int32_t index) const;  // null outside

  private:
    std::vector<Icon> icons_;
};

enum class TextAlign { Left, Center, Right };

struct DrawnArea {
    Rect area;
    COLORREF color;
    bool isRound;
};
struct DrawnLine {  // one pixel wide; `to` itself isn't drawn
    Point from;
    Point to;
    COLORREF color;
};
struct DrawnText {  // one line, in the middle of the height
    std::u16string text;
    Rect area;
    Font font;
    COLORREF color;
    TextAlign align;
};
struct DrawnPicture {
    Picture picture;
    Rect area;
    std::optional<COLORREF> leftOut;
};
using Drawing = std::vector<std::variant<DrawnArea, DrawnLine, DrawnText, DrawnPicture>>;

// Comes along with WM_PAINT and WM_ERASEBKGND, in the window's client coordinates.
class Painter {
  public:
    static Painter& From(uintptr_t wParam) { return *reinterpret_cast<Painter*>(wParam); }

    void Fill(const Rect& area, COLORREF color) { drawing_.push_back(DrawnArea{area, color, false}); }
    void FillRound(const Rect& area, COLORREF color) { drawing_.push_back(DrawnArea{area, color, true}); }
    void Line(Point from, Point to, COLORREF color) { drawing_.push_back(DrawnLine{from, to, color}); }
    void Text(std::u16string_view text, const Rect& area, const Font& font, COLORREF color,
              TextAlign align = TextAlign::Left) {
        drawing_.push_back(DrawnText{std::u16string(text), area, font, color, align});
    }
    void Stretch(const Picture& picture, const Rect& area, std::optional<COLORREF> leftOut = {}) {
        drawing_.push_back(DrawnPicture{picture, area, leftOut});
    }

    const Drawing& GetDrawing() const { return drawing_; }

  private:
    Drawing drawing_;
};

// Comes along with WM_CTLCOLOR...: what the handler leaves alone stays as the screen has it.
struct ControlColors {
    std::optional<COLORREF> background;
    std::optional<COLORREF> text;

    static ControlColors& From(uintptr_t wParam) { return *reinterpret_cast<ControlColors*>(wParam); }
    bool operator==(const ControlColors&) const = default;
};
