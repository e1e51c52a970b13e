// What shows windows to people, and tells what they do. A thread without one has the plain screen, which
// shows nothing.
//
// A screen never calls the program: it only appends to the thread's queue (Desktop::Append...).
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <variant>

#include "platform/threads/Thread.h"
#include "platform/window/Edit.h"
#include "platform/window/Windows.h"

namespace window {

struct KeyPress {
    uint32_t key = 0;     // VK_...; 0: text alone, as an input method commits it
    std::u16string text;  // what it types
    bool isDown = true;
    bool shift = false;
    bool control = false;
    bool alt = false;
};

struct MouseEvent {
    HWND window = HWND::None;
    uint32_t message = WM_MOUSEMOVE;
    Point position = {};  // in the window
    int32_t wheel = 0;
};

// What the user did to the window: "entry 3 picked". It happens only when the window is still there and
// usable.
struct UserAction {
    HWND window = HWND::None;
    std::function<void()> act;
};

// Another window of the desktop has become the active one; None: another program's.
struct Activation {
    HWND topLevel = HWND::None;
};

}  // namespace window

struct InputEvent {
    uint64_t number = 0;
    std::variant<window::KeyPress, window::MouseEvent, window::UserAction, window::Activation> what;
};

namespace window {

class Screen {
  public:
    virtual ~Screen() = default;

    virtual bool IsSeen() const = 0;  // by anybody, who could answer a question
    // Makes the window look like its state; its parents have been shown before.
    virtual void Show(Window& shown) = 0;
    virtual void Drop(HWND dropped) = 0;
    virtual void ShowFocus(HWND focused) = 0;
    virtual void SetCursor(HWND below, Cursor cursor) = 0;

    // A key that nobody has swallowed. The widget deals with it, and what it makes of it comes back by
    // Edit::Change or DatePicker::Change, before this returns.
    virtual void PassKey(Window& target, const KeyPress& key) = 0;
    virtual Selection GetSelection(const Edit& edit) = 0;

    virtual Size Measure(std::u16string_view text, const Font& font) = 0;
    virtual COLORREF GetColor(int32_t index) = 0;

    // The answers come by Desktop::Post.
    virtual void OpenMenu(HWND owner, const std::vector<MenuItem>& items, Point onScreen,
                          std::function<void(uint32_t id)> onClosed) = 0;  // 0: nothing was chosen
    virtual void OpenQuestion(HWND owner, const Question& question,
                              std::function<void(MessageResult answer)> onAnswered) = 0;

    virtual std::optional<std::u16string> GetClipboardText() = 0;
    virtual void SetClipboardText(std::u16string_view text) = 0;
    virtual bool OpenLink(const std::string& url) = 0;
    virtual bool SavePicture(Window& shown, const std::string& path) = 0;

    // Where the thread sleeps; null: as threads without windows do.
    virtual threads::Sleeper* GetSleeper() = 0;
};

}  // namespace window
