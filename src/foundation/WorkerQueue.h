// Work for a thread of its own: items are handled one after the other, the front one next.
//
// Stop lets the worker finish what is queued and refuses what comes after; call it before the queue is
// destroyed, and not from the worker. The handler runs without any lock of the queue and lets no exception
// out.
#pragma once

#include <algorithm>
#include <deque>
#include <memory>

#include "foundation/Exceptions.h"
#include "foundation/ThreadRunner.h"
#include "platform/com/Apartment.h"
#include "platform/threads/Clock.h"

namespace Threading {

// Which items RemoveIf takes out.
template <class Item>
class CPredicateBase {
  public:
    virtual ~CPredicateBase() = default;
    virtual bool operator()(Item*) { return false; }
};

// What the worker thread is for COM.
enum class ComMode : int32_t { None = 0, Apartment = 1, Multithreaded = 2 };

template <class Handler, class Item>
class CWorkerQueue {
  public:
    using HandlerFunction = void (Handler::*)(Item*);

    explicit CWorkerQueue(ComMode comMode) : comMode_(comMode) {}
    virtual ~CWorkerQueue() = default;

    void Start(Handler* handler, HandlerFunction function) {
        const CAutoLock lock(startStopLock_.GetCriticalSection());
        if (thread_.IsValid()) return;
        handler_ = handler;
        function_ = function;
        thread_ = CThreadRunner<CWorkerQueue>().Start(this, &CWorkerQueue::ThreadProc);
        if (!thread_.IsValid()) throw TextException("CWorkerQueue: Thread creation failed!");
        running_ = true;
        paused_ = false;
    }

    // False: the queue isn't running, and the item is still the caller's.
    bool PushFront(std::unique_ptr<Item>& item) {
        return Push([&] { items_.push_front(std::move(item)); });
    }
    bool PushBack(std::unique_ptr<Item>& item) {
        return Push([&] { items_.push_back(std::move(item)); });
    }
    // In front, but behind those that are there already and may not be overtaken.
    bool PushFront(std::unique_ptr<Item>& item, CPredicateBase<Item>& staysAhead) {
        return Push([&] {
            const auto last =
                std::find_if(items_.rbegin(), items_.rend(),
                             [&](const std::unique_ptr<Item>& other) { return staysAhead(other.get()); });
            items_.insert(last.base(), std::move(item));
        });
    }
    bool PushFront(std::unique_ptr<Item>&& item) { return PushFront(item); }
    bool PushBack(std::unique_ptr<Item>&& item) { return PushBack(item); }

    uint32_t RemoveIf(CPredicateBase<Item>& isVoid) {
        std::deque<std::unique_ptr<Item>> removed;  // destroyed after the lock is left: items may call others
        const CAutoLock lock(listLock_.GetCriticalSection());
        for (std::unique_ptr<Item>& item : items_)
            if (isVoid(item.get())) removed.push_back(std::move(item));
        std::erase(items_, nullptr);
        return static_cast<uint32_t>(removed.size());
    }

    uint32_t GetSize() const {  // without the one being handled
        const CAutoLock lock(listLock_.GetCriticalSection());
        return static_cast<uint32_t>(items_.size());
    }

    bool IsStarted() const {
        const CAutoLock lock(startStopLock_.GetCriticalSection());
        return thread_.IsValid();
    }

    // Takes effect between two items. With `wait` it returns when the worker rests, or after a little more
    // than 100 ms. Without a worker there is nothing to pause.
    void Pause(bool wait) {
        {
            const CAutoLock lock(startStopLock_.GetCriticalSection());
            if (!thread_.IsValid()) return;
            resume_.Reset();
            pause_.Set();
        }
        const uint32_t start = SystemClock().GetTickCount();
        while (wait && !IsPaused() && SystemClock().GetTickCount() - start <= 100) {
            PumpMessages();
            SystemClock().Sleep(10);
        }
    }

    void Resume() {
        const CAutoLock lock(startStopLock_.GetCriticalSection());
        pause_.Reset();
        resume_.Set();
    }

    void Wake() {
        Resume();
        work_.Set();
    }

    void Stop(bool pumpMessages) {
        HANDLE thread;
        {
            const CAutoLock lock(startStopLock_.GetCriticalSection());
            if (!thread_.IsValid()) return;
            thread = thread_.GetHandle();
            running_ = false;
            Wake();
            stop_.Set();
        }
        if (pumpMessages)
            WaitForSingleObjectPumpingMessages(thread, INFINITE);
        else
            WaitForSingleObject(thread, INFINITE);

        const CAutoLock lock(startStopLock_.GetCriticalSection());
        if (thread_.GetHandle() != thread) return;  // another thread stopped it too, and it may run anew
        stop_.Reset();
        thread_.Close();
        function_ = nullptr;
    }

  protected:
    virtual std::unique_ptr<Item> Pop() {
        const CAutoLock lock(listLock_.GetCriticalSection());
        std::unique_ptr<Item> item;
        if (!items_.empty()) {
            item = std::move(items_.front());
            items_.pop_front();
        }
        if (items_.empty()) work_.Reset();
        return item;
    }

  private:
    template <class Insert>
    bool Push(const Insert& insert) {
        const CAutoLock lock(startStopLock_.GetCriticalSection());
        if (!running_) return false;
        CAutoLock listLock(listLock_.GetCriticalSection());
        insert();
        const bool wasEmpty = items_.size() == 1;
        listLock.Unlock();
        if (wasEmpty) Wake();
        return true;
    }

    bool IsPaused() const {
        const CAutoLock lock(startStopLock_.GetCriticalSection());
        return paused_;
    }

    void SetPaused(bool paused) {
        const CAutoLock lock(startStopLock_.GetCriticalSection());
        paused_ = paused;
    }

    uint32_t ThreadProc() {
        if (comMode_ == ComMode::Apartment) CoInitialize();
        if (comMode_ == ComMode::Multithreaded) CoInitializeEx(COINIT_MULTITHREADED);
        // The lowest signalled event wins: a pause goes before work, and work before the end.
        enum : uint32_t { kPause, kWork, kStop };
        const HANDLE events[] = {pause_.GetHandle(), work_.GetHandle(), stop_.GetHandle()};
        for (uint32_t event = kWork; event != kStop;) {
            event = WaitForMultipleObjects(3, events, false, INFINITE);
            if (event == kPause) {
                SetPaused(true);
                WaitForSingleObject(resume_.GetHandle(), INFINITE);
                SetPaused(false);
            } else if (event == kWork) {
                if (const std::unique_ptr<Item> item = Pop()) (handler_->*function_)(item.get());
            }
        }
        if (comMode_ != ComMode::None) CoUninitialize();
        return 0;
    }

    const ComMode comMode_;
    Handler* handler_ = nullptr;
    HandlerFunction function_ = nullptr;

    // startStopLock_ is taken before listLock_.
    CCriticalSection startStopLock_;
    ThreadInfo thread_;
    bool running_ = false;  // items are accepted
    bool paused_ = false;
    CCriticalSection listLock_;
    std::deque<std::unique_ptr<Item>> items_;

    CEvent stop_{true, false};
    CEvent work_{true, false};  // set while there are items
    CEvent pause_{false, false};
    CEvent resume_{false, false};
};

}  // namespace Threading
