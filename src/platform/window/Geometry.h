// Points, sizes and rectangles, in the units that windows are laid out in.
#pragma once

#include <algorithm>
#include <cstdint>

struct Point {
    int32_t x = 0;
    int32_t y = 0;

    bool operator==(const Point&) const = default;
};

struct Size {
    int32_t width = 0;
    int32_t height = 0;

    bool operator==(const Size&) const = default;
};

struct Rect {
    int32_t x = 0;
    int32_t y = 0;
    int32_t width = 0;
    int32_t height = 0;

    bool operator==(const Rect&) const = default;
    int32_t Right() const { return x + width; }
    int32_t Bottom() const { return y + height; }
    Point TopLeft() const { return {x, y}; }
    Size GetSize() const { return {width, height}; }
    bool IsEmpty() const { return width <= 0 || height <= 0; }
    bool Contains(Point point) const {
        return point.x >= x && point.x < Right() && point.y >= y && point.y < Bottom();
    }
    Rect MovedBy(int32_t dx, int32_t dy) const { return {x + dx, y + dy, width, height}; }
    Rect Shrunk(int32_t margin) const {
        return {x + margin, y + margin, std::max(width - 2 * margin, 0), std::max(height - 2 * margin, 0)};
    }
    // The smallest one around both; one that is all zero counts as none.
    Rect UnitedWith(const Rect& other) const {
        if (*this == Rect()) return other;
        if (other == Rect()) return *this;
        const int32_t left = std::min(x, other.x);
        const int32_t top = std::min(y, other.y);
        return {left, top, std::max(Right(), other.Right()) - left, std::max(Bottom(), other.Bottom()) - top};
    }
};
