/*
 * Keeps the state of a window, carries messages to whoever handles them, and adds the simple
 * controls. Setters compare, store, and then tell the desktop by Touch that the state has changed,
 * or by Invalidate that the window needs painting. A message passes through Send, which tries the
 * attached message maps first and falls back to the virtual HandleMessage. Controls report to
 * their parent by Notify and NotifyWith, again through Send. Handlers may destroy the window they
 * are called for, so code that goes on after a message checks the handle or holds a shared
 * pointer.
 */
#include "platform/window/Window.h"

#include <algorithm>

#include "platform/text/Format.h"
#include "platform/text/Text.h"
#include "platform/window/Desktop.h"
#include "platform/window/WindowImpl.h"

namespace window {

Rect Window::GetScreenRect() const {
    // A place is relative to the parent, so the origins of all parents add up: a child at 10,5 in
    // a parent at 100,50 is at 110,55.
    Rect rect = place_;
    for (const Window* above = parent_; above; above = above->parent_)
        rect = rect.MovedBy(above->place_.x, above->place_.y);
    return rect;
}

bool Window::IsVisible() const {
    return HasStyle(WS_VISIBLE) && handle_ != HWND::None && (!parent_ || parent_->IsVisible());
}

// Like IsVisible, this asks all parents: a single disabled or hidden one makes everything inside
// it unusable.
bool Window::IsUsable() const {
    return HasStyle(WS_VISIBLE) && !HasStyle(WS_DISABLED) && handle_ != HWND::None &&
           (!parent_ || parent_->IsUsable());
}

bool Window::Contains(const Window& other) const {
    // The search starts at the other window itself, so a window contains itself.
    for (const Window* above = &other; above; above = above->parent_)
        if (above == this) return true;
    return false;
}

void Window::Touch() {
    if (desktop_) desktop_->Touch(*this);
}

void Window::Invalidate() {
    if (desktop_) desktop_->Invalidate(*this);
}

void Window::MoveTo(const Rect& wanted) {
    const Rect place = AdjustPlace(wanted);
    if (place == place_) return;
    // Compared before place_ is overwritten. A mere move sends WM_WINDOWPOSCHANGED but neither
    // repaints nor sends WM_SIZE.
    const bool isResized = place.GetSize() != place_.GetSize();
    place_ = place;
    Touch();
    if (isResized) {
        Invalidate();
        // Runs before the messages, so that panes and scrolled children are already in place when
        // the program's handlers hear of the new size.
        OnResized();
    }
    Send(WM_WINDOWPOSCHANGED);
    if (isResized)
        Send(WM_SIZE, 0, MakeLong(static_cast<uint32_t>(place.width), static_cast<uint32_t>(place.height)));
}

void Window::Show(bool show) {
    if (HasStyle(WS_VISIBLE) == show) return;
    // Flipping is right only because the check above has made sure that the state differs.
    style_ ^= WS_VISIBLE;
    Touch();
    // Under a hidden parent the window still can't be seen, so there is nothing to reveal yet.
    if (show && desktop_ && IsVisible()) desktop_->Reveal(*this);
}

void Window::Enable(bool enable) {
    if (!HasStyle(WS_DISABLED) == enable) return;
    style_ ^= WS_DISABLED;
    Touch();
    Invalidate();
}

void Window::SetStyle(uint32_t style) {
    constexpr uint32_t kOwnFunctions = WS_VISIBLE | WS_DISABLED;
    // Visibility and usability stay as they are whatever the caller passes; they change through
    // Show and Enable, which do more than set a bit.
    const uint32_t changed = (style_ & kOwnFunctions) | (style & ~kOwnFunctions);
    if (changed == style_) return;
    style_ = changed;
    Touch();
}

void Window::SetExStyle(uint32_t exStyle) {
    exStyle_ = exStyle;
    Touch();
}

void Window::SetText(std::u16string_view text) {
    if (text_ == text) return;
    text_ = text;
    Touch();
    Invalidate();
}

void Window::SetFont(const Font& font) {
    if (font_ == font) return;
    font_ = font;
    Touch();
    Invalidate();
}

void Window::SetTip(std::u16string_view text) {
    if (tip_ == text) return;
    tip_ = text;
    Touch();
}

void Window::LockPainting(bool lock) {
    // Locks are counted, so each one needs its own unlock.
    paintLocks_ += lock ? 1 : -1;
    Touch();
}

LRESULT Window::Send(uint32_t message, WPARAM wParam, LPARAM lParam) {
    // Keeps the object alive until the end, even if a handler destroys the window. The loop holds
    // its current link in the same way, and stops once the handle is gone.
    const std::shared_ptr<Window> self = shared_from_this();
    for (std::shared_ptr<MapLink> link = maps_; link && handle_ != HWND::None; link = link->next) {
        LRESULT result = 0;
        // The first map that handles the message decides the result, and HandleMessage is not
        // reached. A link whose map is null is passed over.
        if (link->map && link->map->ProcessWindowMessage(message, wParam, lParam, result)) return result;
    }
    return handle_ == HWND::None ? 0 : HandleMessage(message, wParam, lParam);
}

void Window::DetachMaps() {
    for (std::shared_ptr<MapLink> link = maps_; link; link = link->next)
        if (link->map) link->map->Forget();
}

LRESULT Window::HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_CLOSE:
            DestroyWindow(handle_);
            return 0;
        case WM_LBUTTONDOWN:
            if (TakesFocusByClick()) desktop_->SetFocus(handle_);
            return 0;
        case WM_MOUSEWHEEL:
            // Climbs from parent to parent until a window uses the turn, such as a ScrollView with
            // a vertical bar.
            return parent_ ? parent_->Send(message, wParam, lParam) : 0;
        case WM_KEYDOWN:
            if (wParam == VK_F1) desktop_->AskForHelp(*this);
            return 0;
        default:
            return 0;
    }
}

bool Window::Notify(uint32_t code) {
    // The control's id is in the low word and the code in the high one. The result is false if the
    // parent's handler has destroyed this window.
    if (parent_) parent_->Send(WM_COMMAND, MakeLong(id_, code), static_cast<LPARAM>(handle_));
    return handle_ != HWND::None;
}

LRESULT Window::NotifyWith(NMHDR& notification, int32_t code) {
    notification.hwndFrom = handle_;
    notification.idFrom = id_;
    notification.code = code;
    // The parent gets a pointer to the caller's own structure, so it can write an answer there,
    // but the pointer holds only during the call.
    return parent_ ? parent_->Send(WM_NOTIFY, id_, reinterpret_cast<LPARAM>(&notification)) : 0;
}

// Hands a key or a character to the screen's widget, once per keystroke. True means that the
// message has been dealt with, even if nothing was passed on.
bool Window::PassTyping(uint32_t message, WPARAM wParam) {
    if (message != WM_KEYDOWN && message != WM_CHAR) return false;
    KeyPress pressed = desktop_->GetLastKey();
    if (message == WM_KEYDOWN) {
        // Ctrl+A carries text as well, but counts as a command and is passed on as a key at once.
        const bool isTyped =
            pressed.key == wParam && !pressed.text.empty() && !pressed.control && !pressed.alt;
        if (isTyped) return true;  // WM_CHAR follows
        pressed.key = static_cast<uint32_t>(wParam);
        pressed.text.clear();
    } else {
        const char16_t unit = static_cast<char16_t>(wParam);
        // A character beyond 16 bits comes as two messages: for U+1F600, D83D is only remembered,
        // and DE00 then sends both as one text. A first half not followed by its second is
        // dropped.
        const char16_t firstHalf = std::exchange(highSurrogate_, text::IsHighSurrogate(unit) ? unit : u'\0');
        const bool isSecondHalf = text::IsLowSurrogate(unit);
        // Also swallows a second half without a first, and control characters such as tab or
        // escape. Backspace is let through and becomes a key again below.
        if (highSurrogate_ || (isSecondHalf && !firstHalf) || (unit < u' ' && unit != VK_BACK)) return true;
        pressed = {};
        if (unit == VK_BACK)
            pressed.key = VK_BACK;
        else
            pressed.text = isSecondHalf ? std::u16string{firstHalf, unit} : std::u16string{unit};
    }
    // The widget must have the window's present state before the key works on it.
    desktop_->Update(*this);
    desktop_->GetScreen().PassKey(*this, pressed);
    return true;
}

void Window::Paint() {
    const std::shared_ptr<Window> self = shared_from_this();
    // Cleared before any handler runs, so that it can't wipe out a mark made during painting.
    isInvalid_ = false;
    ControlColors colors;
    // The parent may fill in the colours through the pointer in wParam.
    if (const uint32_t ask = GetColorMessage(); ask && parent_)
        parent_->Send(ask, reinterpret_cast<WPARAM>(&colors), static_cast<LPARAM>(handle_));
    Painter eraser;
    Send(WM_ERASEBKGND, reinterpret_cast<WPARAM>(&eraser));
    for (const auto& drawn : eraser.GetDrawing())
        if (const auto* area = std::get_if<DrawnArea>(&drawn)) colors.background = area->color;
    // A background alone could leave the text unreadable, so a fitting colour is chosen for it.
    if (colors.background && !colors.text) colors.text = ReadableOn(*colors.background);
    Painter painter;
    Send(WM_PAINT, reinterpret_cast<WPARAM>(&painter));
    colors_ = colors;
    drawing_ = painter.GetDrawing();
    Touch();
}

// ---- classes without much behaviour

void Static::SetImage(const Image& image) {
    if (image_ == image) return;
    image_ = image;
    Touch();
    const Size size = GetSize(image);
    // The control takes the size of its image and keeps its position; an image without a size
    // leaves it as it is.
    if (size != Size()) MoveTo({GetPlace().x, GetPlace().y, size.width, size.height});
}

LRESULT Static::HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam) {
    if (message != WM_LBUTTONUP || !HasStyle(SS_NOTIFY))
        return Window::HandleMessage(message, wParam, lParam);
    Notify(STN_CLICKED);
    return 0;
}

std::string Static::DescribeState() const {
    return std::holds_alternative<std::monostate>(image_) ? "" : "image";
}

void Button::SetCheck(bool isChecked) {
    // Only the checked button of a radio group is a tab stop. This comes before the comparison, so
    // the style is put right even when the check doesn't change.
    if (IsRadio()) SetStyle(isChecked ? GetStyle() | WS_TABSTOP : GetStyle() & ~WS_TABSTOP);
    if (isChecked_ == isChecked) return;
    isChecked_ = isChecked;
    Touch();
}

void Button::SetImage(const Image& image) {
    image_ = image;
    Touch();
}

void Button::Click() {
    if (IsCheckBox()) SetCheck(!isChecked_);
    // The whole group is settled before the parent is notified, so its handler finds exactly the
    // new choice.
    if (IsRadio())
        for (Button* const button : GetGroup())
            button->SetCheck(button == this);
    Notify(BN_CLICKED);
}

std::vector<Button*> Button::GetGroup() const {
    std::vector<Button*> group;
    if (!GetParent()) return group;
    bool isInside = false;
    for (Window* const sibling : GetParent()->GetChildren()) {
        // WS_GROUP marks the first window of a group. Before this button is found, the mark
        // discards what was collected; afterwards it ends the search. With A and C marked in A B C
        // D, B gets A and B, and D gets C and D. Only radio buttons are collected.
        if (sibling->HasStyle(WS_GROUP)) {
            if (isInside) break;
            group.clear();
        }
        isInside |= sibling == this;
        Button* const button = dynamic_cast<Button*>(sibling);
        if (button && button->IsRadio()) group.push_back(button);
    }
    return group;
}

void Button::MoveInGroup(int32_t step) {
    const std::vector<Button*> group = GetGroup();
    const auto count = static_cast<int32_t>(group.size());
    const auto self = static_cast<int32_t>(std::ranges::find(group, this) - group.begin());
    for (int32_t distance = 1; distance < count; ++distance) {
        // The remainder of a negative number is negative in C++, hence the second one: from 0 with
        // step -1 among 3, -1 becomes 2. The distance stays below the count, so the search never
        // returns to this button.
        const int32_t index = ((self + step * distance) % count + count) % count;
        const std::shared_ptr<Window> next = group[static_cast<size_t>(index)]->shared_from_this();
        if (!next->IsUsable()) continue;
        GetDesktop()->SetFocus(next->GetHandle());
        // Moving the focus can run handlers that hide, disable or destroy the button; the shared
        // pointer keeps it valid for this second check.
        if (next->IsUsable()) static_cast<Button&>(*next).Click();
        return;
    }
}

LRESULT Button::HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam) {
    // Space pushes every kind of button, Return only those that are neither check boxes nor radio
    // buttons. The click comes when the key is released.
    const bool isPushed = wParam == VK_SPACE || (wParam == VK_RETURN && !IsCheckBox() && !IsRadio());
    if (message == WM_KEYUP && isPushed) Click();
    if (message == WM_KEYDOWN && IsRadio()) {
        if (wParam == VK_UP || wParam == VK_LEFT) MoveInGroup(-1);
        if (wParam == VK_DOWN || wParam == VK_RIGHT) MoveInGroup(1);
    }
    // The click or the move may have destroyed this button.
    return GetHandle() == HWND::None ? 0 : Window::HandleMessage(message, wParam, lParam);
}

std::string Button::DescribeState() const {
    return isChecked_ ? "checked" : "";
}

void ProgressBar::SetRange(int32_t minimum, int32_t maximum) {
    minimum_ = minimum;
    maximum_ = maximum;
    // Brings the old position into the new range.
    SetPosition(position_);
}

void ProgressBar::SetPosition(int32_t position) {
    // The upper limit is raised to the minimum if need be, because std::clamp is undefined for
    // reversed limits: a range of 10 to 5 gives 10.
    position_ = std::clamp(position, minimum_, std::max(minimum_, maximum_));
    Touch();
}

DatePicker::DatePicker() : date_(SystemClock().GetLocalTime()) {}

void DatePicker::SetDate(const SYSTEMTIME& date) {
    date_ = date;
    Touch();
}

// The user's way to a new date, which notifies the parent; SetDate, the program's way, doesn't.
void DatePicker::Change(const SYSTEMTIME& date) {
    SetDate(date);
    NMHDR notification;
    NotifyWith(notification, DTN_DATETIMECHANGE);
}

void DatePicker::CloseCalendar() {
    NMHDR notification;
    NotifyWith(notification, DTN_CLOSEUP);
}

LRESULT DatePicker::HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam) {
    const bool isHelp = message == WM_KEYDOWN && wParam == VK_F1;
    // PassTyping would swallow F1 as well, and the base class could no longer ask for help.
    if (!isHelp && PassTyping(message, wParam)) return 0;
    return Window::HandleMessage(message, wParam, lParam);
}

std::string DatePicker::DescribeState() const {
    return text::ToUtf8(
        text::Format(u"%04d-%02d-%02d", int32_t(date_.wYear), int32_t(date_.wMonth), int32_t(date_.wDay)));
}

int32_t TabControl::Add(std::u16string_view label) {
    labels_.emplace_back(label);
    // The first tab added is selected without a notification.
    if (selected_ < 0) selected_ = 0;
    Touch();
    return static_cast<int32_t>(labels_.size()) - 1;
}

void TabControl::SetLabels(const std::vector<std::u16string>& labels) {
    labels_ = labels;
    const auto last = static_cast<int32_t>(labels.size()) - 1;
    // Without labels both limits are -1, so nothing is selected. With labels the lower limit is 0,
    // so an earlier -1 becomes the first tab, and an index past the end the last.
    selected_ = std::clamp(selected_, std::min(last, 0), last);
    Touch();
}

void TabControl::SetCurSel(int32_t index) {
    if (index < 0 || index >= static_cast<int32_t>(labels_.size()) || index == selected_) return;
    selected_ = index;
    Touch();
}

void TabControl::Pick(int32_t index) {
    const int32_t before = selected_;
    SetCurSel(index);
    // SetCurSel ignores an index out of range, so an arrow key at either end changes nothing and
    // sends no notification.
    if (selected_ == before) return;
    NMHDR notification;
    NotifyWith(notification, TCN_SELCHANGE);
}

LRESULT TabControl::HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_KEYDOWN && (wParam == VK_LEFT || wParam == VK_RIGHT)) {
        Pick(selected_ + (wParam == VK_LEFT ? -1 : 1));
        return 0;
    }
    return Window::HandleMessage(message, wParam, lParam);
}

std::string TabControl::DescribeState() const {
    return selected_ < 0 ? "" : text::ToUtf8(labels_[static_cast<size_t>(selected_)]);
}

}  // namespace window
