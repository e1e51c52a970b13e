/*
 * Turns the calls of a test into entries of the thread's queue, in the order in which they are
 * made. Nothing reaches the program until Run takes messages out and dispatches them. Steps given
 * to Then wait in a list of their own, and the desktop fetches them one by one through the
 * callback set in the constructor. Menus and questions are read from the plain screen, and their
 * answers are posted rather than called directly.
 */
#include "platform/window/User.h"

#include "platform/window/Bars.h"
#include "platform/window/Desktop.h"
#include "platform/window/PlainScreen.h"

using window::Desktop;

namespace {

window::PlainScreen& Plain() {
    // The cast throws std::bad_cast when the thread has another kind of screen, so questions and
    // menus can be answered here only on the plain one.
    return dynamic_cast<window::PlainScreen&>(Desktop::OfThread().GetScreen());
}

// What the user does with a control's own parts.
template <class Control, class Act>
void Do(HWND window, const Act& act) {
    // The window is kept as a handle and looked up when the action runs, not when it is queued.
    Desktop::OfThread().Append(window, [=] { act(*As<Control>(window)); });
}

}  // namespace

User::User() {
    Desktop::OfThread().SetUser([this] {
        if (steps_.empty()) return false;
        // The step leaves the list before it runs, because it may itself call Then. Only one runs
        // per call, so the program can deal with its effects before the next.
        const std::function<void()> step = std::move(steps_.front());
        steps_.pop_front();
        step();
        return true;
    });
}

User::~User() {
    // The callback holds a pointer to this object and must not outlive it.
    Desktop::OfThread().SetUser(nullptr);
}

void User::Then(std::function<void()> act) {
    steps_.push_back(std::move(act));
}

// Empties the queue, then goes round again as long as Idle reports that there was something to do,
// since that may have queued new messages.
void User::Run() {
    do
        for (MSG message; PeekMessage(message);)
            DispatchMessage(message);
    while (Desktop::OfThread().Idle());
    Desktop::OfThread().BeforeSleep();
}

void User::Press(uint32_t key, Modifiers modifiers) {
    // The codes of these keys equal the characters they type, so the code serves as the text.
    // Other keys, such as arrows or F1, carry none.
    const bool isLetter = key == VK_SPACE || (key >= '0' && key <= '9') || (key >= 'A' && key <= 'Z');
    const bool isControl = key == VK_BACK || key == VK_TAB || key == VK_RETURN || key == VK_ESCAPE;
    std::u16string text;
    if (isLetter || isControl) text = static_cast<char16_t>(key);
    // Letter codes are capitals: 'A' is 65 and becomes 'a', 97, without shift. Digits stay as they
    // are even with shift.
    if (key >= 'A' && !modifiers.shift && !text.empty()) text[0] = static_cast<char16_t>(key + ('a' - 'A'));
    for (const bool isDown : {true, false})
        Desktop::OfThread().Append(
            window::KeyPress{key, text, isDown, modifiers.shift, modifiers.control, modifiers.alt});
}

void User::Type(std::u16string_view text) {
    Desktop::OfThread().Append(window::KeyPress{0, std::u16string(text)});
}

void User::MoveMouse(HWND window, Point at) {
    Desktop::OfThread().Append(window::MouseEvent{window, WM_MOUSEMOVE, at});
}

void User::Click(HWND window, std::optional<Point> at) {
    const Rect place = GetPlace(window);
    const Point where = at.value_or(Point{place.width / 2, place.height / 2});
    for (const uint32_t message : {WM_MOUSEMOVE, WM_LBUTTONDOWN, WM_LBUTTONUP})
        Desktop::OfThread().Append(window::MouseEvent{window, message, where});
    // Comes after the three mouse messages, so the program has seen them before the control acts
    // on the click.
    Do<window::Window>(window, [=](window::Window& clicked) { clicked.ClickAt(where); });
}

void User::TurnWheel(HWND window, int32_t notches) {
    // A notch counts 120, and positive turns go up: one notch moves a ScrollView's offset back by
    // 48.
    Desktop::OfThread().Append(window::MouseEvent{window, WM_MOUSEWHEEL, {}, 120 * notches});
}

void User::Pick(HWND list, int32_t index) {
    Desktop::OfThread().Append(window::MouseEvent{list, WM_LBUTTONDOWN});
    Do<window::ComboBox>(list, [=](window::ComboBox& box) { box.Open(); });
    Do<window::ComboBox>(list, [=](window::ComboBox& box) { box.Pick(index); });
    Do<window::TabControl>(list, [=](window::TabControl& tabs) { tabs.Pick(index); });
}

void User::Pick(HWND tree, window::HTREEITEM item) {
    Do<window::TreeView>(tree, [=](window::TreeView& view) { view.Pick(item); });
}

void User::ClickRight(HWND tree, window::HTREEITEM item) {
    Do<window::TreeView>(tree, [=](window::TreeView& view) { view.ClickRight(item); });
}

void User::PickDate(HWND picker, const SYSTEMTIME& date) {
    Desktop::OfThread().Append(window::MouseEvent{picker, WM_LBUTTONDOWN});
    // The picker reports the new date first and the closing of the calendar after it, as two
    // separate entries.
    Do<window::DatePicker>(picker, [=](window::DatePicker& box) { box.Change(date); });
    Do<window::DatePicker>(picker, [=](window::DatePicker& box) { box.CloseCalendar(); });
}

void User::PressTool(HWND toolbar, uint32_t id) {
    Do<window::Toolbar>(toolbar, [=](window::Toolbar& bar) { bar.Press(id); });
}

void User::Close(HWND topLevel) {
    // Only asks: a message map may swallow WM_CLOSE and keep the window open.
    Desktop::OfThread().Append(topLevel, [=] { SendMessage(topLevel, WM_CLOSE, 0, 0); });
}

std::optional<Question> User::GetQuestion() const {
    if (Plain().questions.empty()) return std::nullopt;
    return Plain().questions.back().question;
}

void User::Answer(MessageResult button) {
    auto& questions = Plain().questions;
    if (questions.empty()) return;
    // Copied, because pop_back destroys the entry. The newest question is answered first, and with
    // none open nothing happens.
    const auto onAnswered = questions.back().onAnswered;
    questions.pop_back();
    Desktop::OfThread().Post([=] { onAnswered(button); });
}

std::vector<MenuItem> User::GetMenu() const {
    return Plain().menus.empty() ? std::vector<MenuItem>() : Plain().menus.back().items;
}

void User::Choose(uint32_t id) {
    auto& menus = Plain().menus;
    if (menus.empty()) return;
    // Works as in Answer: the newest menu closes, and its callback runs later from the queue.
    const auto onClosed = menus.back().onClosed;
    menus.pop_back();
    Desktop::OfThread().Post([=] { onClosed(id); });
}
