// Plays the person in front of the windows, for tests. What it does goes into the queue of the calling
// thread, as from a screen; Run lets the program deal with it.
//
//     User user;
//     user.Click(field);
//     user.Type(u"42");
//     user.Press(VK_RETURN);
//     user.Run();
//
// A question or a menu holds up the program until it is answered: say beforehand what comes next.
//
//     user.Then([&] { user.Answer(MessageResult::Yes); });
//     user.Click(closeButton);
//     user.Run();
#pragma once

#include <deque>
#include <functional>

#include "platform/window/Bars.h"
#include "platform/window/Desktop.h"
#include "platform/window/Lists.h"
#include "platform/window/PlainScreen.h"

struct Modifiers {
    bool shift = false;
    bool control = false;
    bool alt = false;
};

class User {
  public:
    User() {
        Desktop::OfThread().SetUser([this] {
            if (steps_.empty()) return false;
            const std::function<void()> step = std::move(steps_.front());
            steps_.pop_front();
            step();
            return true;
        });
    }
    virtual ~User() { Desktop::OfThread().SetUser(nullptr); }
    User(const User&) = delete;
    User& operator=(const User&) = delete;

    // When the program has nothing left to do.
    void Then(std::function<void()> act) { steps_.push_back(std::move(act)); }
    // Until that is so, and everything has been done.
    void Run() {
        do
            for (MSG message; PeekMessage(message);)
                DispatchMessage(message);
        while (Desktop::OfThread().Idle());
        Desktop::OfThread().BeforeSleep();
    }

    // And lets go.
    virtual void Press(uint32_t key, Modifiers modifiers = {}) {
        const bool isLetter = key == VK_SPACE || (key >= '0' && key <= '9') || (key >= 'A' && key <= 'Z');
        const bool isControl = key == VK_BACK || key == VK_TAB || key == VK_RETURN || key == VK_ESCAPE;
        std::u16string text;
        if (isLetter || isControl) text = static_cast<char16_t>(key);
        if (key >= 'A' && !modifiers.shift && !text.empty())
            text[0] = static_cast<char16_t>(key + ('a' - 'A'));
        for (const bool isDown : {true, false})
            Desktop::OfThread().Append(
                window::KeyPress{key, text, isDown, modifiers.shift, modifiers.control, modifiers.alt});
    }
    virtual void Type(std::u16string_view text) {
        Desktop::OfThread().Append(window::KeyPress{0, std::u16string(text)});
    }
    virtual void MoveMouse(HWND window, Point at) {
        Desktop::OfThread().Append(window::MouseEvent{window, WM_MOUSEMOVE, at});
    }
    // Without a place: in the middle.
    virtual void Click(HWND window, std::optional<Point> at = {}) {
        const Rect place = GetPlace(window);
        const Point where = at.value_or(Point{place.width / 2, place.height / 2});
        for (const uint32_t message : {WM_MOUSEMOVE, WM_LBUTTONDOWN, WM_LBUTTONUP})
            Desktop::OfThread().Append(window::MouseEvent{window, message, where});
        Do<window::Window>(window, [=](window::Window& clicked) { clicked.ClickAt(where); });
    }
    virtual void TurnWheel(HWND window, int32_t notches) {
        Desktop::OfThread().Append(window::MouseEvent{window, WM_MOUSEWHEEL, {}, 120 * notches});
    }
    // In a drop-down list or among tabs.
    virtual void Pick(HWND list, int32_t index) {
        Desktop::OfThread().Append(window::MouseEvent{list, WM_LBUTTONDOWN});
        Do<window::ComboBox>(list, [=](window::ComboBox& box) { box.Open(); });
        Do<window::ComboBox>(list, [=](window::ComboBox& box) { box.Pick(index); });
        Do<window::TabControl>(list, [=](window::TabControl& tabs) { tabs.Pick(index); });
    }
    virtual void Pick(HWND tree, window::HTREEITEM item) {
        Do<window::TreeView>(tree, [=](window::TreeView& view) { view.Pick(item); });
    }
    virtual void ClickRight(HWND tree, window::HTREEITEM item) {
        Do<window::TreeView>(tree, [=](window::TreeView& view) { view.ClickRight(item); });
    }
    // In the calendar.
    virtual void PickDate(HWND picker, const SYSTEMTIME& date) {
        Desktop::OfThread().Append(window::MouseEvent{picker, WM_LBUTTONDOWN});
        Do<window::DatePicker>(picker, [=](window::DatePicker& box) { box.Change(date); });
        Do<window::DatePicker>(picker, [=](window::DatePicker& box) { box.CloseCalendar(); });
    }
    virtual void PressTool(HWND toolbar, uint32_t id) {
        Do<window::Toolbar>(toolbar, [=](window::Toolbar& bar) { bar.Press(id); });
    }
    virtual void Close(HWND topLevel) {
        Desktop::OfThread().Append(topLevel, [=] { SendMessage(topLevel, WM_CLOSE, 0, 0); });
    }

    // What is open, and its answer: a button, or a menu's id.
    virtual std::optional<Question> GetQuestion() const {
        if (Plain().questions.empty()) return std::nullopt;
        return Plain().questions.back().question;
    }
    virtual void Answer(MessageResult button) {
        auto& questions = Plain().questions;
        if (questions.empty()) return;
        const auto onAnswered = questions.back().onAnswered;
        questions.pop_back();
        Desktop::OfThread().Post([=] { onAnswered(button); });
    }
    virtual std::vector<MenuItem> GetMenu() const {
        return Plain().menus.empty() ? std::vector<MenuItem>() : Plain().menus.back().items;
    }
    virtual void Choose(uint32_t id) {
        auto& menus = Plain().menus;
        if (menus.empty()) return;
        const auto onClosed = menus.back().onClosed;
        menus.pop_back();
        Desktop::OfThread().Post([=] { onClosed(id); });
    }

  protected:
    using Desktop = window::Desktop;

  private:
    static window::PlainScreen& Plain() {
        return dynamic_cast<window::PlainScreen&>(Desktop::OfThread().GetScreen());
    }
    // What the user does with a control's own parts.
    template <class Control, class Act>
    static void Do(HWND window, const Act& act) {
        Desktop::OfThread().Append(window, [=] { act(*As<Control>(window)); });
    }

    std::deque<std::function<void()>> steps_;
};
