// A thread that is an apartment and dispatches its queue until it goes, as the frame's thread does.
#pragma once

#include <functional>
#include <memory>
#include <utility>

#include "platform/com/Apartment.h"
#include "platform/threads/Queue.h"

// Runs work on a second thread that has its own COM apartment and message window. Post hands a
// heap-allocated function to that window as a message; the thread's loop dispatches it, and the
// window's procedure runs and frees it. Do adds a wait to this, and Stop ends the loop through the
// same queue.
inline void DispatchQueue() {
    for (MSG message; PeekMessage(message);)
        DispatchMessage(message);
}

class ApartmentThread {
  public:
    ApartmentThread() {
        const HANDLE ready = CreateEvent(true, false);
        thread_ = CreateThread([this, ready] {
            CoInitialize();
            window_ = CreateMessageWindow([](HWND, uint32_t, WPARAM work, LPARAM) -> LRESULT {
                (*std::unique_ptr<std::function<void()>>(reinterpret_cast<std::function<void()>*>(work)))();
                return 0;
            });
            // window_ is written before the event is set, so Post finds it once the constructor
            // has returned.
            SetEvent(ready);
            while (MsgWaitForMultipleObjects(1, &stop_, false, INFINITE) != WAIT_OBJECT_0)
                DispatchQueue();
            CoUninitialize();
            return 0u;
        });
        WaitForSingleObject(ready, INFINITE);
    }
    ~ApartmentThread() { Stop(); }

    void Post(std::function<void()> work) {
        auto posted = std::make_unique<std::function<void()>>(std::move(work));
        // A posted message owns the function; when posting fails, the unique_ptr still frees it.
        if (PostMessage(window_, WM_APP, reinterpret_cast<WPARAM>(posted.get()), 0)) posted.release();
    }
    // Waits for the work and serves calls meanwhile.
    void Do(const std::function<void()>& work) {
        const HANDLE done = CreateEvent(true, false);
        Post([&, done] {
            work();
            SetEvent(done);
        });
        uint32_t index;
        CoWaitForMultipleHandles(INFINITE, &done, 1, &index);
    }
    void Stop() {  // everything posted before is done first
        Post([this] { SetEvent(stop_); });
        WaitForSingleObject(thread_, INFINITE);
    }

  private:
    // Created before the constructor's body starts the thread that waits on it.
    const HANDLE stop_ = CreateEvent(true, false);
    HANDLE thread_;
    HWND window_{};
};
