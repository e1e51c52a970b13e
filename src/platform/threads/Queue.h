// One queue per thread carries posted window messages and the calls of other apartments, in order.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>

#include "platform/threads/Handles.h"

using WPARAM = uintptr_t;
using LPARAM = intptr_t;
using LRESULT = intptr_t;

inline constexpr uint32_t WM_CLOSE = 0x0010;
inline constexpr uint32_t WM_NCDESTROY = 0x0082;
inline constexpr uint32_t WM_TIMER = 0x0113;
inline constexpr uint32_t WM_APP = 0x8000;

// Belongs to the thread that made it. The number is never used again.
enum class HWND : uint64_t { None = 0 };

using WNDPROC = std::function<LRESULT(HWND window, uint32_t message, WPARAM wParam, LPARAM lParam)>;

HWND CreateMessageWindow(WNDPROC procedure);  // never shown; for the others see window/Windows.h
// From any thread; false: the window is gone.
bool PostMessage(HWND window, uint32_t message, WPARAM wParam, LPARAM lParam);
// Only on the window's own thread; elsewhere it does nothing and returns 0.
LRESULT SendMessage(HWND window, uint32_t message, WPARAM wParam, LPARAM lParam);
// WM_CLOSE destroys the window; nothing else has an effect.
LRESULT DefWindowProc(HWND window, uint32_t message, WPARAM wParam, LPARAM lParam);
// Delivers WM_NCDESTROY as the last message; what is still queued for the window is dropped.
bool DestroyWindow(HWND window);

struct InputEvent;  // of window/Screen.h

struct MSG {
    HWND window = HWND::None;
    uint32_t message = 0;
    WPARAM wParam = 0;
    LPARAM lParam = 0;
    std::shared_ptr<const InputEvent> input = nullptr;  // what the user did; null: it comes from the program
};

// Where the calling thread's queue ends at this moment.
uint64_t GetQueueEnd();
// Takes the calling thread's next message; false: none stands before that end. What was posted comes first,
// then what its windows have: input, painting, timers. Calls of other apartments that stand before the
// message, or before the end, are served on the way.
bool PeekMessage(MSG& message, uint64_t end = GetQueueEnd());
LRESULT DispatchMessage(const MSG& message);

// As WaitForMultipleObjects, but also returns `count` when the calling thread's queue holds something. With
// waitAll it doesn't ask for an input message on top of the handles.
uint32_t MsgWaitForMultipleObjects(uint32_t count, const HANDLE* handles, bool waitAll,
                                   uint32_t milliseconds);
