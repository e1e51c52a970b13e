/*
 * Reads BMP pictures and SVG icons into values that share their data when copied, and asks the
 * thread's screen for colours and text sizes. Load hands a file to Read, which checks all sizes
 * before it reads a pixel. Failure is an empty optional, a null icon or -1.
 */
#include "platform/window/Drawing.h"

#include <algorithm>

#include "platform/files/Files.h"
#include "platform/window/Desktop.h"

// The weights add up to 1000, so the sum runs from 0 to 255000. Full green gives 149685 and so
// black, full red 76245 and so white.
COLORREF ReadableOn(COLORREF background) {
    const uint32_t red = background & 0xFF;
    const uint32_t green = background >> 8 & 0xFF;
    const uint32_t blue = background >> 16 & 0xFF;
    return 299 * red + 587 * green + 114 * blue > 128'000 ? RGB(0, 0, 0) : RGB(255, 255, 255);
}

COLORREF GetSysColor(int32_t index) {
    return window::Desktop::OfThread().GetScreen().GetColor(index);
}

Size MeasureText(std::u16string_view text, const Font& font) {
    return window::Desktop::OfThread().GetScreen().Measure(text, font);
}

std::optional<Picture> Picture::Load(std::u16string_view path) {
    const files::FileContent file = files::ReadFile(path);
    return file.error == files::ERROR_SUCCESS ? Read(file.bytes) : std::nullopt;
}

// BMP file, little endian:
//   "BM"  u32 file size  u32 unused  u32 where the pixels begin
//   u32 header size (40 or more)  i32 width  i32 height (negative: from the top)
//   u16 1  u16 bits a pixel  u32 compression (0; with 32 bits also 3: masks of red, green and blue follow)
//   rows of blue, green, red and, with 32 bits, unused bytes; each row filled up to 4 bytes
std::optional<Picture> Picture::Read(std::string_view file) {
    // Checks no bounds: callers must have compared the file's size first. The cast to uint8_t
    // keeps bytes above 0x7F from filling the higher bits.
    const auto read = [&](size_t position, size_t bytes) {
        uint32_t value = 0;
        for (size_t i = 0; i < bytes; ++i)
            value |= uint32_t(static_cast<uint8_t>(file[position + i])) << 8 * i;
        return value;
    };
    constexpr size_t kHeaders = 54;
    // Also keeps the product of row and height below at 2^30 or less, so it can't overflow.
    constexpr int32_t kLargest = 16384;
    if (file.size() < kHeaders || !file.starts_with("BM")) return std::nullopt;
    const size_t begin = read(10, 4);
    const auto width = static_cast<int32_t>(read(18, 4));
    // In 64 bits, as the lowest 32-bit number has no positive counterpart there.
    const auto signedHeight = static_cast<int64_t>(static_cast<int32_t>(read(22, 4)));
    const int64_t height = std::abs(signedHeight);
    const uint32_t bits = read(28, 2);
    const uint32_t compression = read(30, 4);
    const bool hasMasks = bits == 32 && compression == 3 && file.size() >= kHeaders + 12;
    // Only the masks that match the order of uncompressed pixels, so one loop reads both.
    const bool hasUsualMasks =
        hasMasks && read(54, 4) == 0xFF0000 && read(58, 4) == 0xFF00 && read(62, 4) == 0xFF;
    const bool isKnown =
        read(14, 4) >= 40 && (bits == 24 || bits == 32) && (compression == 0 || hasUsualMasks);
    if (!isKnown || width <= 0 || width > kLargest || height == 0 || height > kLargest) return std::nullopt;
    const size_t bytes = bits / 8;
    // Rounded up to 4: 5 pixels of 3 bytes are 15, and the row takes 16.
    const size_t row = (static_cast<size_t>(width) * bytes + 3) / 4 * 4;
    // begin is checked first, or the subtraction would wrap.
    if (begin > file.size() || row * static_cast<size_t>(height) > file.size() - begin) return std::nullopt;

    const auto pixels = std::make_shared<Pixels>();
    pixels->size = {width, static_cast<int32_t>(height)};
    pixels->colors.reserve(static_cast<size_t>(width) * static_cast<size_t>(height));
    for (int64_t y = 0; y < height; ++y) {
        // Rows are turned round unless the height is negative: of 3 rows, y 0 reads the last.
        const size_t line = begin + row * static_cast<size_t>(signedHeight < 0 ? y : height - 1 - y);
        for (size_t x = 0; x < static_cast<size_t>(width); ++x)
            pixels->colors.push_back(0xFF000000 | read(line + x * bytes, 3));
    }
    Picture picture;
    picture.size_ = pixels->size;
    picture.pixels_ = pixels;
    return picture;
}

Picture Picture::Scaled(Size size) const {
    Picture scaled = *this;
    scaled.size_ = size;
    return scaled;
}

namespace {

// 0xFF302010 becomes 0x00102030, without the top byte.
uint32_t SwapRedAndBlue(uint32_t color) {
    return (color & 0xFF) << 16 | (color & 0xFF00) | (color >> 16 & 0xFF);
}

}  // namespace

COLORREF Picture::GetPixel(Point position) const {
    // Without pixels nothing is inside, so pixels_ isn't touched below.
    const Size size = pixels_ ? pixels_->size : Size();
    if (!Rect{0, 0, size.width, size.height}.Contains(position)) return 0;
    return SwapRedAndBlue(pixels_->colors[static_cast<size_t>(position.y) * static_cast<size_t>(size.width) +
                                          static_cast<size_t>(position.x)]);
}

Icon LoadIcon(std::u16string_view path, Size size) {
    files::FileContent file = files::ReadFile(path);
    // Looks only for the tag; the drawing itself isn't checked.
    if (file.error != files::ERROR_SUCCESS || file.bytes.find("<svg") == std::string::npos) return {};
    return {std::make_shared<const std::string>(std::move(file.bytes)), size};
}

Size GetSize(const Image& image) {
    // A null icon counts as empty, whatever its size says.
    if (const auto* icon = std::get_if<Icon>(&image)) return *icon ? icon->size : Size();
    if (const auto* picture = std::get_if<Picture>(&image)) return picture->GetSize();
    return {};
}

int32_t ImageList::Add(const Icon& icon) {
    if (!icon) return -1;
    icons_.push_back(icon);
    return GetCount() - 1;
}

// The -1 from Add gives a null icon again.
Icon ImageList::GetAt(int32_t index) const {
    return index < 0 || index >= GetCount() ? Icon() : icons_[static_cast<size_t>(index)];
}
