// One queue per thread carries posted window messages and the calls of other apartments, in order.
#pragma once

#include <cstdint>
#include <functional>

#include "platform/threads/Handles.h"

using WPARAM = uintptr_t;
using LPARAM = intptr_t;
using LRESULT = intptr_t;

inline constexpr uint32_t WM_CLOSE = 0x0010;
inline constexpr uint32_t WM_NCDESTROY = 0x0082;
inline constexpr uint32_t WM_KEYFIRST = 0x0100;
inline constexpr uint32_t WM_KEYLAST = 0x0108;
inline constexpr uint32_t WM_TIMER = 0x0113;
inline constexpr uint32_t WM_MOUSEFIRST = 0x0200;
inline constexpr uint32_t WM_MOUSELAST = 0x020D;
inline constexpr uint32_t WM_APP = 0x8000;

// A message window: never shown, belongs to the thread that made it. The number is never used again.
enum class HWND : uint64_t { None = 0 };

using WNDPROC = std::function<LRESULT(HWND window, uint32_t message, WPARAM wParam, LPARAM lParam)>;

HWND CreateMessageWindow(WNDPROC procedure);
WNDPROC SetWindowProc(HWND window, WNDPROC procedure);  // returns the one before
// From any thread; false: the window is gone.
bool PostMessage(HWND window, uint32_t message, WPARAM wParam, LPARAM lParam);
// Only on the window's own thread; elsewhere it does nothing and returns 0.
LRESULT SendMessage(HWND window, uint32_t message, WPARAM wParam, LPARAM lParam);
// WM_CLOSE destroys the window; nothing else has an effect.
LRESULT DefWindowProc(HWND window, uint32_t message, WPARAM wParam, LPARAM lParam);
// Delivers WM_NCDESTROY as the last message; what is still queued for the window is dropped.
bool DestroyWindow(HWND window);

struct MSG {
    HWND window;
    uint32_t message;
    WPARAM wParam;
    LPARAM lParam;
};

// Where the calling thread's queue ends at this moment.
uint64_t GetQueueEnd();
// Takes the calling thread's next posted message; false: none stands before that end. Calls of other
// apartments that stand before the message, or before the end, are served on the way.
bool PeekMessage(MSG& message, uint64_t end = GetQueueEnd());
LRESULT DispatchMessage(const MSG& message);

// As WaitForMultipleObjects, but also returns `count` when the calling thread's queue holds something. With
// waitAll it doesn't ask for an input message on top of the handles.
uint32_t MsgWaitForMultipleObjects(uint32_t count, const HANDLE* handles, bool waitAll,
                                   uint32_t milliseconds);
