// All windows of one thread: their focus, input, timers and painting, as part of the thread's queue.
//
// The queue gives posted messages and calls as they arrived, then what the user did, then WM_PAINT, then
// WM_TIMER. A key finds its window when it is taken out: it goes where the focus went.
#pragma once

#include <chrono>
#include <deque>
#include <map>
#include <unordered_map>

#include "platform/threads/Clock.h"
#include "platform/window/Screen.h"

namespace window {

class Desktop final : public threads::WindowQueue {
  public:
    static Desktop& OfThread();  // the calling thread's
    Desktop();
    ~Desktop() override;

    // The screen must outlive the thread's windows, and be taken away (null) before it ends.
    void SetScreen(Screen* screen);
    Screen& GetScreen() const { return *screen_; }
    void SetClock(const Clock& clock) { clock_ = &clock; }

    // Makes a window that nobody has heard of yet; null: its class or its parent doesn't exist.
    std::shared_ptr<Window> Make(const NewWindow& wanted);
    // Sends it its first message. None: it is gone since.
    HWND Begin(Window& made, uint32_t message);
    std::shared_ptr<Window> Find(HWND window) const;
    void SetFocus(HWND window);
    HWND GetFocus() const { return focus_; }

    // What a screen appends. Whatever the user does marks its window, so that the widget shows the truth
    // again.
    void Append(KeyPress key);
    void Append(MouseEvent event);
    void Append(HWND window, std::function<void()> act);
    // What isn't input: no wait drops it, and nothing modal stops it.
    void Post(std::function<void()> act);
    void Activate(HWND topLevel);  // by the user; None: another program's
    void InvalidateAll();          // the desktop's colours have changed

    // A person for tests: does the next thing whenever the thread waits for input and there is none. False:
    // that was all.
    void SetUser(std::function<bool()> next) { user_ = std::move(next); }
    bool HasUser() const { return user_ != nullptr; }

    bool IsKeyPressed(uint32_t key) const;
    Point GetCursorPos() const { return cursorPosition_; }
    void WantCursor(Cursor cursor) { cursor_ = cursor; }

    void AddHook(std::shared_ptr<std::function<void(MSG&)>> hook) { hooks_.push_back(std::move(hook)); }
    void RemoveHook(const std::shared_ptr<std::function<void(MSG&)>>& hook) { std::erase(hooks_, hook); }
    void SetTimer(HWND window, uint32_t id, uint32_t milliseconds);
    void KillTimer(HWND window, uint32_t id);

    void Touch(Window& window);
    void Invalidate(Window& window);
    void Reveal(Window& window);  // it can be seen now, with all below it
    void Update(Window& window);  // brings the screen up to date about this one now
    void PaintAll();
    void AskForHelp(Window& focused);
    const KeyPress& GetLastKey() const {
        return lastKey_;
    }  // with the modifiers of the message taken out last
    // While a question or a menu is open nothing else gets what the user does, nor what he did before.
    void BlockInput(bool block);

    // threads::WindowQueue
    bool HasMessage() override;
    bool Take(MSG& message, uint64_t end) override;
    void Filter(MSG& message) override;
    LRESULT Dispatch(const MSG& message) override;
    bool PrepareDestroy(HWND window) override;
    void Forget(HWND window) override;
    void BeforeSleep() override;
    void KeepUp() override;
    bool Idle() override;
    threads::Deadline GetNextTimer() override;
    threads::Sleeper* GetSleeper() override { return screen_->GetSleeper(); }

  private:
    struct Timer {
        HWND window;
        uint32_t id;
        uint32_t period;
        uint32_t due;
        uint64_t waitsSince;  // 0: it isn't due yet
    };

    void KeepFocusUsable();
    void MakeActive(HWND topLevel);
    bool TakeInput(MSG& message, uint64_t end);
    bool TakeKey(const KeyPress& key, MSG& message);
    bool TakeMouse(const MouseEvent& event, MSG& message);
    bool TakePaint(MSG& message, uint64_t end);
    bool TakeTimer(MSG& message, uint64_t end);
    void NoteDueTimers();
    std::shared_ptr<InputEvent> NewInput();

    std::unique_ptr<Screen> plainScreen_;
    Screen* screen_;
    const Clock* clock_ = &SystemClock();
    std::unordered_map<uint64_t, std::shared_ptr<Window>> windows_;  // by handle

    HWND focus_ = HWND::None;
    HWND toldOfFocus_ = HWND::None;  // has had WM_SETFOCUS, and no WM_KILLFOCUS yet
    HWND shownFocus_ = HWND::None;
    std::map<HWND, HWND> lastFocus_;  // of top-level windows that aren't active

    HWND inbox_;
    std::deque<std::function<void()>> posted_;  // one for each message in the inbox
    std::deque<std::shared_ptr<InputEvent>> input_;
    std::map<uint32_t, HWND> pressed_;  // the window that got a key's press
    KeyPress lastKey_;
    int32_t blocks_ = 0;
    Point cursorPosition_;
    Cursor cursor_ = Cursor::Arrow;

    std::map<uint64_t, HWND> invalid_;  // by the number of their arrival
    std::vector<HWND> touched_;
    std::chrono::steady_clock::time_point lastSleep_;
    std::vector<Timer> timers_;
    std::vector<std::shared_ptr<std::function<void(MSG&)>>> hooks_;
    std::function<bool()> user_;
};

}  // namespace window
