/*
 * Implements the one wait behind all others, the state of each thread and the record of which
 * activity holds up which. A wait that can't end at once is listed under stateLock. Whoever
 * changes something then calls SettleWaits, which takes the objects on the sleeper's behalf,
 * stores the result and wakes it. WaitServingCalls repeats such waits and runs the queued calls in
 * between. A thread's state is made on first use and taken apart by EndThread.
 */
#include "platform/threads/Thread.h"

#include <pthread.h>
#include <unistd.h>

#include <algorithm>
#include <condition_variable>
#include <iterator>
#include <system_error>

#include "platform/threads/ProcessWide.h"

namespace threads {

// Initialised at compile time, so constructors of other globals can already lock it.
constinit std::mutex stateLock;

namespace {

// With more handles the results for "abandoned" and for "signalled" would overlap.
constexpr size_t kMostHandles = 64;

// Lives on the stack of the waiting thread and is listed by plain pointer only while that thread
// sleeps. Once it is listed, other threads may write the result, under stateLock.
struct WaitInProgress {
    Thread& thread;
    std::span<const HANDLE> handles;
    bool all;
    Until until;
    Sleeper* sleeper = nullptr;
    std::optional<uint32_t> result{};
    std::condition_variable settled{};

    bool QueueEndsIt() const {
        return (until != Until::HandlesOnly && !thread.calls.empty()) ||
               (until == Until::AnyInput && !thread.messages.empty());
    }

    // Ends the wait if that is possible now, and only then takes anything.
    bool Settle() {
        // Handles go before the queue. If the second of three handles is the first one signalled,
        // the result is WAIT_OBJECT_0 + 1, or WAIT_ABANDONED_0 + 1 for an abandoned mutex; if only
        // the queue ends the wait, it is 3.
        const auto signalled = [&](const HANDLE& handle) { return handle->IsSignalled(thread); };
        const auto first = std::ranges::find_if(handles, signalled);
        // all_of is true for an empty range, so without the check for empty a wait for no handles
        // would end at once.
        if (all && !handles.empty() && std::ranges::all_of(handles, signalled))
            TakeAll();
        else if (!all && first != handles.end())
            result = static_cast<uint32_t>(first - handles.begin()) + Take(*first);
        else if (QueueEndsIt())
            result = static_cast<uint32_t>(handles.size());
        return result.has_value();
    }

    // Until it is settled, or something else might have happened.
    void SleepUntil(Deadline deadline);
    void Wake() {
        if (sleeper)
            sleeper->Wake();
        else
            settled.notify_one();
    }

  private:
    uint32_t Take(const HANDLE& handle) { return handle->Take(thread) ? WAIT_ABANDONED_0 : WAIT_OBJECT_0; }

    // Take stands first in the condition, so every object is taken even after an abandoned one was
    // found. If the objects at 1 and 2 are abandoned, the result names 1.
    void TakeAll() {
        result = WAIT_OBJECT_0;
        for (size_t i = 0; i < handles.size(); ++i)
            if (Take(handles[i]) == WAIT_ABANDONED_0 && result == WAIT_OBJECT_0)
                result = WAIT_ABANDONED_0 + static_cast<uint32_t>(i);
    }
};

std::vector<WaitInProgress*>& WaitsInProgress() {
    return ProcessWide<std::vector<WaitInProgress*>>();
}

void WaitInProgress::SleepUntil(Deadline deadline) {
    std::unique_lock lock(stateLock);
    // Tried again because stateLock was free since the last attempt; a signal given in between has
    // found no entry to settle.
    if (Settle()) return;
    std::vector<WaitInProgress*>& waits = WaitsInProgress();
    waits.push_back(this);
    const auto ended = [&] { return result.has_value(); };
    if (sleeper) {
        // SettleWaits needs the lock to reach this entry, so it can't be held during the sleep.
        // The condition variable below releases it by itself.
        lock.unlock();
        sleeper->Sleep(deadline);
        lock.lock();
    } else if (deadline) {
        settled.wait_until(lock, *deadline, ended);
    } else {
        settled.wait(lock, ended);
    }
    // Must happen under the lock and before the return, or the list would keep a pointer into a
    // stack frame that is gone.
    std::erase(waits, this);
}

void EndThread(void* ending) {
    // The Thread holds a reference to itself; moving it into this local breaks the cycle yet keeps
    // the object alive until the function ends.
    const std::shared_ptr<Thread> thread = std::move(static_cast<Thread*>(ending)->self);
    // Takes stateLock itself, so it has to come before the lock below.
    ForgetWindows(*thread);
    thread->windows.reset();

    // Dropped after the lock is released: that answers the callers.
    decltype(thread->calls) calls;
    std::shared_ptr<com::Apartment> apartment;
    const std::lock_guard lock(stateLock);
    thread->ended = true;
    thread->messages.clear();
    calls.swap(thread->calls);
    apartment.swap(thread->apartment);
    SettleWaits();
}

// A key of the thread library rather than a thread_local object: its end comes after that of all thread_local
// objects, and the main thread keeps its state while the globals are destroyed.
pthread_key_t ThreadKey() {
    static const pthread_key_t key = [] {
        pthread_key_t created;
        if (const int error = pthread_key_create(&created, EndThread))
            throw std::system_error(error, std::generic_category(), "pthread_key_create");
        return created;
    }();
    return key;
}

}  // namespace

Activity::Activity(const Activity* interrupted, const Activity* caller) {
    static constinit std::atomic<uint64_t> last = 0;
    const std::vector<uint64_t> none;
    // Merging needs both lists sorted, and the new number is larger than any in them, so the
    // result is sorted too. Interrupted {1, 4} and caller {1, 3} give {1, 3, 4}, and then 5 is
    // added.
    std::ranges::set_union(interrupted ? interrupted->heldUp_ : none, caller ? caller->heldUp_ : none,
                           std::back_inserter(heldUp_));
    heldUp_.push_back(++last);
}

bool Activity::HoldsUp(uint64_t activity) const {
    return std::ranges::binary_search(heldUp_, activity);
}

void QueuedCall::Serve() {
    Thread& thread = CurrentThread();
    const Activity* const interrupted = thread.activity;
    const Activity call(interrupted, caller_);
    // Points into this stack frame, so it must be put back before the return. Run lets no
    // exception out, so a plain assignment is enough.
    thread.activity = &call;
    Run();
    thread.activity = interrupted;
}

void AdoptThread(const std::shared_ptr<Thread>& thread) {
    thread->id = static_cast<uint32_t>(gettid());
    // Wakes those who wait on the atomic for the id to become something other than 0.
    thread->id.notify_all();
    thread->self = thread;
    pthread_setspecific(ThreadKey(), thread.get());
}

Thread& CurrentThread() {
    if (void* const known = pthread_getspecific(ThreadKey())) return *static_cast<Thread*>(known);
    const std::shared_ptr<Thread> thread = std::make_shared<Thread>();
    AdoptThread(thread);
    // The reference outlives the local pointer because AdoptThread stored another owner in self.
    return *thread;
}

Deadline DeadlineIn(uint32_t milliseconds) {
    if (milliseconds == INFINITE) return std::nullopt;
    return std::chrono::steady_clock::now() + std::chrono::milliseconds(milliseconds);
}

uint64_t NextArrival() {
    Thread& thread = CurrentThread();
    const std::lock_guard lock(stateLock);
    return thread.arrivals++;
}

uint32_t Wait(std::span<const HANDLE> handles, bool all, Deadline deadline, Until until) {
    // 64 handles pass and 65 fail. Null handles are refused here because Settle dereferences each
    // one it looks at.
    if (handles.size() > kMostHandles || std::ranges::count(handles, nullptr) > 0) return WAIT_FAILED;

    Thread& thread = CurrentThread();
    WindowQueue* const windows = thread.windows.get();
    const bool endsWithInput = windows && until == Until::AnyInput;
    if (endsWithInput) windows->KeepUp();
    WaitInProgress wait{thread, handles, all, until};
    {
        const std::lock_guard lock(stateLock);
        // Ahead of any look at the deadline, so a wait of 0 milliseconds still takes a handle that
        // is signalled.
        if (wait.Settle()) return *wait.result;
    }
    for (;;) {
        const Deadline timer = endsWithInput ? windows->GetNextTimer() : std::nullopt;
        // The earlier of the two. With a timer due in 200 ms and a deadline in 500 ms, the thread
        // sleeps 200 ms, finds the deadline not reached and goes round again, where HasMessage is
        // asked.
        const Deadline end = timer && (!deadline || *timer < *deadline) ? timer : deadline;
        if (windows) {
            if (endsWithInput && (windows->HasMessage() || windows->Idle()))
                return static_cast<uint32_t>(handles.size());
            windows->BeforeSleep();
            wait.sleeper = windows->GetSleeper();
        }
        wait.SleepUntil(end);
        if (wait.result) return *wait.result;
        // Input that is there at the deadline wins over the timeout: the next round returns the
        // number of handles.
        if (deadline && std::chrono::steady_clock::now() >= *deadline &&
            !(endsWithInput && windows->HasMessage()))
            return WAIT_TIMEOUT;
    }
}

void SettleWaits() {
    // A wait that has its result is passed over, as settling it twice would take its objects
    // twice.
    for (WaitInProgress* const wait : WaitsInProgress())
        if (!wait->result && wait->Settle()) wait->Wake();
}

uint32_t WaitServingCalls(std::span<const HANDLE> handles, Deadline deadline) noexcept {
    Thread& thread = CurrentThread();
    for (Until until = Until::Call;;) {
        const uint32_t result = Wait(handles, false, deadline, until);
        if (result != handles.size()) return result;

        std::unique_ptr<QueuedCall> call;
        {
            const std::lock_guard lock(stateLock);
            // Until::Call ends a wait through the queue only when a call is there, so front() has
            // an element.
            call = std::move(thread.calls.front().item);
            thread.calls.pop_front();
        }
        call->Serve();
        // Calls that never cease must not keep the wait from ending.
        if (deadline && std::chrono::steady_clock::now() >= *deadline) until = Until::HandlesOnly;
    }
}

}  // namespace threads
