// Keeps the thread's queue from ever being empty: its one message posts itself again.
#pragma once

#include "platform/threads/Queue.h"

class EndlessMessages {
  public:
    EndlessMessages() { PostMessage(window_, WM_APP, 0, 0); }
    ~EndlessMessages() { DestroyWindow(window_); }
    EndlessMessages(const EndlessMessages&) = delete;
    EndlessMessages& operator=(const EndlessMessages&) = delete;

  private:
    const HWND window_ = CreateMessageWindow([](HWND window, uint32_t message, WPARAM, LPARAM) -> LRESULT {
        return PostMessage(window, message, 0, 0);
    });
};
