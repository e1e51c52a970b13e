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

#include "platform/window/Lists.h"
#include "platform/window/Screen.h"

struct Modifiers {
    bool shift = false;
    bool control = false;
    bool alt = false;
};

class User {
  public:
    User();
    virtual ~User();
    User(const User&) = delete;
    User& operator=(const User&) = delete;

    void Then(std::function<void()> act);  // when the program has nothing left to do
    void Run();                            // until that is so, and everything has been done

    virtual void Press(uint32_t key, Modifiers modifiers = {});  // and lets go
    virtual void Type(std::u16string_view text);
    virtual void MoveMouse(HWND window, Point at);
    virtual void Click(HWND window, std::optional<Point> at = {});  // none: in the middle
    virtual void TurnWheel(HWND window, int32_t notches);
    virtual void Pick(HWND list, int32_t index);  // in a drop-down list or among tabs
    virtual void Pick(HWND tree, window::HTREEITEM item);
    virtual void ClickRight(HWND tree, window::HTREEITEM item);
    virtual void PickDate(HWND picker, const SYSTEMTIME& date);  // in the calendar
    virtual void PressTool(HWND toolbar, uint32_t id);
    virtual void Close(HWND topLevel);

    // What is open, and its answer: a button, or a menu's id.
    virtual std::optional<Question> GetQuestion() const;
    virtual void Answer(MessageResult button);
    virtual std::vector<MenuItem> GetMenu() const;
    virtual void Choose(uint32_t id);

  private:
    std::deque<std::function<void()>> steps_;
};
