/*
 * Places two panes beside a bar, and scrolls content that is larger than its window. The splitter
 * keeps the bar as a share of its width and works out every pixel position from that, so
 * PlacePanes has to run after a change of size, share or shown pane. The scroll view keeps an
 * offset instead: ScrollTo limits it and moves the child windows by the difference, and resizing,
 * new content, the wheel and Reveal all go through it.
 */
#include "platform/window/Panes.h"

#include <algorithm>
#include <utility>

#include "platform/window/Windows.h"

namespace window {

// ---- splitter

void Splitter::SetPane(size_t index, HWND window) {
    panes_[index] = window;
}

int32_t Splitter::GetPosition() const {
    // Adding 0.5 rounds to the nearest pixel: a share of 0.5 in a width of 301 gives 151.
    return static_cast<int32_t>(share_ * GetPlace().width + 0.5);
}

void Splitter::SetPosition(int32_t x) {
    const int32_t width = GetPlace().width;
    // With no width there is nothing to divide by, so the old share stays. A negative x gives a
    // negative share, which GetBar limits to 0 when it places the bar.
    if (width > 0) share_ = std::min(1.0, static_cast<double>(x) / width);
    PlacePanes();
}

void Splitter::ShowOnly(std::optional<size_t> pane) {
    only_ = pane;
    PlacePanes();
}

Rect Splitter::GetBar() const {
    // An empty bar cannot be hit, so no drag starts while one pane is shown alone.
    if (only_) return {};
    const int32_t left = std::clamp(GetPosition(), 0, std::max(GetPlace().width - kBarWidth, 0));
    return {left, 0, kBarWidth, GetPlace().height};
}

void Splitter::PlacePanes() {
    Touch();
    const Rect all = {0, 0, GetPlace().width, GetPlace().height};
    // The other pane is neither moved nor hidden here.
    if (only_) return MoveWindow(panes_[*only_], all);
    const Rect bar = GetBar();
    MoveWindow(panes_[0], {0, 0, bar.x, all.height});
    MoveWindow(panes_[1], {bar.Right(), 0, std::max(all.width - bar.Right(), 0), all.height});
}

void Splitter::OnResized() {
    PlacePanes();
}

LRESULT Splitter::HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam) {
    // The low word is signed: 0xFFFB means -5, left of the window, and a drag then stops at 0.
    const int32_t x = static_cast<int16_t>(LOWORD(static_cast<uint64_t>(lParam)));
    switch (message) {
        case WM_COMMAND:
        case WM_NOTIFY:
        case WM_CTLCOLOREDIT:
        case WM_CTLCOLORBTN:
        case WM_CTLCOLORSTATIC:
            return GetParent() ? GetParent()->Send(message, wParam, lParam) : 0;
        case WM_SETCURSOR: {
            const Point mouse = ScreenToClient(GetHandle(), GetCursorPos());
            if (IsDragged() || GetBar().Contains(mouse)) SetCursor(Cursor::Splitter);
            return 0;
        }
        case WM_LBUTTONDOWN:
            if (GetBar().Contains({x, 0})) draggedTo_ = GetBar().x;
            return 0;
        case WM_MOUSEMOVE:
            if (!IsDragged()) return 0;
            draggedTo_ = std::clamp(x, 0, std::max(GetPlace().width - kBarWidth, 0));
            Touch();
            return 0;
        case WM_LBUTTONUP:
            // The drag is ended before the panes move, so whatever runs because of the move no
            // longer sees one.
            if (IsDragged()) SetPosition(std::exchange(draggedTo_, -1));
            return 0;
        default:
            return Window::HandleMessage(message, wParam, lParam);
    }
}

// ---- scrolling

bool ScrollView::HasBar(bool isVertical) const {
    // For example, content of 95 x 120 in a place of 100 x 100 is too high, and the vertical bar
    // leaves a width of 86, so the horizontal bar is needed too.
    const Rect& place = GetPlace();
    const bool isHigher = content_.height > place.height;
    const bool isWider = content_.width > place.width;
    // The bar of one direction takes room from the other.
    return isVertical ? isHigher || (isWider && content_.height > place.height - kBarWidth)
                      : isWider || (isHigher && content_.width > place.width - kBarWidth);
}

Rect ScrollView::GetClientRect() const {
    const Rect& place = GetPlace();
    return {0, 0, std::max(place.width - (HasBar(true) ? kBarWidth : 0), 0),
            std::max(place.height - (HasBar(false) ? kBarWidth : 0), 0)};
}

void ScrollView::SetContentSize(Size size) {
    content_ = size;
    Touch();
    // Smaller content may put the old offset out of reach; ScrollTo pulls it back.
    ScrollTo(offset_);
}

void ScrollView::ScrollTo(Point offset) {
    const Rect client = GetClientRect();
    const Point reachable = {std::clamp(offset.x, 0, std::max(content_.width - client.width, 0)),
                             std::clamp(offset.y, 0, std::max(content_.height - client.height, 0))};
    // Children move against the offset: going from 0 to 30 gives a step of -30.
    const Point step = {offset_.x - reachable.x, offset_.y - reachable.y};
    if (step == Point()) return;
    offset_ = reachable;
    Touch();
    const std::vector<HWND> children = ::GetChildren(GetHandle());
    for (const HWND child : children)
        MoveWindow(child, ::GetPlace(child).MovedBy(step.x, step.y));
}

void ScrollView::Reveal(const Rect& area) {
    const Rect client = GetClientRect();
    const auto step = [](int32_t begin, int32_t end, int32_t room) {
        // An area that starts before the client area, or doesn't fit into it, is aligned at its
        // beginning. Otherwise only what sticks out at the end counts: with room for 100, an area
        // from 90 to 120 scrolls by 20.
        if (begin < 0 || end - begin > room) return begin;
        return std::max(end - room, 0);
    };
    ScrollTo({offset_.x + step(area.x, area.Right(), client.width),
              offset_.y + step(area.y, area.Bottom(), client.height)});
}

void ScrollView::OnResized() {
    ScrollTo(offset_);
}

LRESULT ScrollView::HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam) {
    if (message != WM_MOUSEWHEEL || !HasBar(true)) return Window::HandleMessage(message, wParam, lParam);
    constexpr int32_t kNotch = 120;
    constexpr int32_t kStep = 48;
    // The remainder is carried over, with its sign. A full notch gives 120 * 48 / 120 = 48 units;
    // three turns of 1 add up to 144, which scrolls one unit and keeps 24.
    turned_ += static_cast<int32_t>(static_cast<intptr_t>(wParam)) * kStep;
    const int32_t units = turned_ / kNotch;
    turned_ %= kNotch;
    ScrollTo({offset_.x, offset_.y - units});
    return 0;
}

std::string ScrollView::DescribeState() const {
    return offset_ == Point() ? ""
                              : "scrolled " + std::to_string(offset_.x) + "," + std::to_string(offset_.y);
}

}  // namespace window
