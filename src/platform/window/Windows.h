// What programs do with windows, whichever class they are of. What is special to a class is said to its
// object:
//
//     const HWND list = CreateWindow({u"COMBOBOX", parent, {0, 0, 200, 24}, WS_CHILD | WS_VISIBLE |
//     WS_TABSTOP}); As<window::ComboBox>(list)->SetCurSel(2);
//
// Windows live on the thread that made them; only PostMessage reaches them from elsewhere. Handles are never
// used again. Everything accepts a stale one and does nothing.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/threads/Clock.h"
#include "platform/window/Constants.h"
#include "platform/window/Drawing.h"
#include "platform/window/Question.h"

struct NewWindow {
    std::u16string_view windowClass;  // empty: a plain one; of an unknown class there is no window
    HWND parent = HWND::None;         // None: a window of its own on the desktop
    Rect place;                       // in the parent's client coordinates; a child's own begin at its corner
    uint32_t style = 0;
    uint32_t exStyle = 0;
    uint32_t id = 0;
    std::u16string_view text = {};
};
HWND CreateWindow(const NewWindow& wanted);
bool IsWindow(HWND window);

HWND GetParent(HWND window);
bool IsChild(HWND parent, HWND window);  // at any depth; a window isn't its own child
std::vector<HWND> GetChildren(HWND window);
HWND GetDlgItem(HWND window, uint32_t id);  // among the children
uint32_t GetDlgCtrlID(HWND window);

Rect GetWindowRect(HWND window);  // on the screen
Rect GetPlace(HWND window);       // in the parent's client coordinates
Rect GetClientRect(HWND window);
void MoveWindow(HWND window, const Rect& place);
Point ClientToScreen(HWND window, Point point);
Point ScreenToClient(HWND window, Point point);

void ShowWindow(HWND window, bool show);
bool IsWindowVisible(HWND window);  // with all its parents
void EnableWindow(HWND window, bool enable);
bool IsWindowEnabled(HWND window);  // itself
uint32_t GetStyle(HWND window);
void ModifyStyle(HWND window, uint32_t remove, uint32_t add);

void SetWindowText(HWND window, std::u16string_view text);
std::u16string GetWindowText(HWND window);
void SetFont(HWND window, const Font& font);
void SetWindowContextHelpId(HWND window, uint32_t id);
uint32_t GetWindowContextHelpId(HWND window);

// GetFocus names the new window while the old one still handles WM_KILLFOCUS. When that handler moves the
// focus on, its wish holds.
void SetFocus(HWND window);
HWND GetFocus();
void EnterWindow(HWND window);  // the focus, as by Tab: the text of a field is selected
HWND GetNextDlgTabItem(HWND window, HWND from, bool backwards);  // the window itself when there is none in it
bool IsDialogMessage(HWND window, const MSG& message);           // true: it was Tab, and has been handled

void InvalidateRect(HWND window);  // WM_PAINT comes when nothing more urgent waits

// A new period replaces the old one; never more than one WM_TIMER waits.
void SetTimer(HWND window, uint32_t id, uint32_t milliseconds);
void KillTimer(HWND window, uint32_t id);
void SetTimerClock(const Clock& clock);  // of the calling thread's timers

// As they were when the message was taken out that is being handled.
bool IsKeyPressed(uint32_t key);  // VK_SHIFT, VK_CONTROL or VK_MENU
Point GetCursorPos();

enum class Cursor { Arrow, Hand, Splitter };
void SetCursor(Cursor cursor);  // in WM_SETCURSOR; holds until the next one

std::optional<std::u16string> GetClipboardText();
void SetClipboardText(std::u16string_view text);
// With the desktop's program for it. Nothing but http, https and existing files; false: it wasn't opened.
bool OpenLink(std::u16string_view link);

// Nothing of the window is drawn anew while one of these exists for it or for a parent.
class PaintLock {
  public:
    explicit PaintLock(HWND window);
    ~PaintLock();
    PaintLock(const PaintLock&) = delete;
    PaintLock& operator=(const PaintLock&) = delete;

  private:
    const HWND window_;
};

// Sees each message of the thread as it is taken out, and may change it; number 0 goes nowhere. The oldest
// one sees it first.
class MessageHook {
  public:
    explicit MessageHook(std::function<void(MSG& message)> hook);
    ~MessageHook();
    MessageHook(const MessageHook&) = delete;
    MessageHook& operator=(const MessageHook&) = delete;

  private:
    const std::shared_ptr<std::function<void(MSG& message)>> hook_;
};

// Dispatches everything until the handle is signalled.
void RunLoop(const HANDLE& until);

struct MenuItem {
    uint32_t id = 0;
    std::u16string text;  // empty: a line
    bool isEnabled = true;
    bool isChecked = false;
};
// Runs until something is chosen or the menu is closed. The choice goes to the owner as WM_COMMAND.
void TrackPopupMenu(HWND owner, const std::vector<MenuItem>& items, Point onScreen);

// Runs until it is answered. NoButton: nobody is there.
MessageResult AskUser(HWND owner, const Question& question);

// The window and all below it, a line each: class, id, place, text, what is unusual in its state, the focus.
std::string DescribeWindows(HWND window);
// As it is shown, as PNG; false: the thread has no screen that could, or the file can't be written.
bool SavePicture(HWND window, std::u16string_view path);

namespace window {
class Window;
std::shared_ptr<Window> Find(HWND window);  // null for a stale one
}  // namespace window

// The object behind the window. For a stale handle, or one of another class, it is one that nobody sees.
template <class Control>
std::shared_ptr<Control> As(HWND window) {
    if (auto control = std::dynamic_pointer_cast<Control>(window::Find(window))) return control;
    // Lives on for those who look through a part of it: for (const HWND child : As<Window>(w)->GetChildren())
    static thread_local std::shared_ptr<Control> nobody;
    return nobody = std::make_shared<Control>();
}
