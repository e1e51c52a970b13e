// What waits, queues and apartments share (private to the platform).
//
// One lock guards every wait object, every queue and every wait in progress. Whoever makes something true
// that a thread may be waiting for calls SettleWaits before letting go of the lock: it completes, in the
// order of their arrival, the waits that can now end. So while the lock is free no wait is left that could
// have ended, no signal gets lost, and nobody has to poll.
#pragma once

#include <atomic>
#include <chrono>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <vector>

#include "platform/threads/Handles.h"
#include "platform/threads/Queue.h"

namespace com {
struct Apartment;
}

namespace threads {

extern std::mutex stateLock;

// What a thread does by itself, or one call that it serves. Two others can't go on before the call has ended:
// its caller, and what the thread was doing when the call came in. Nor can those who wait for them.
class Activity {
  public:
    Activity() : Activity(nullptr, nullptr) {}
    Activity(const Activity* interrupted, const Activity* caller);

    uint64_t GetNumber() const { return heldUp_.back(); }  // never used again
    bool HoldsUp(uint64_t activity) const;                 // also itself

  private:
    std::vector<uint64_t> heldUp_;  // in the order in which they began; the last one is this
};

// A call of another apartment, as it stands in the queue. One that is dropped unserved answers its caller
// when it is destroyed.
class QueuedCall {
  public:
    explicit QueuedCall(const Activity* caller) : caller_(caller) {}  // null: nobody waits for it
    virtual ~QueuedCall() = default;
    void Serve();

  private:
    virtual void Run() = 0;  // lets no exception out

    const Activity* const caller_;
};

using Deadline = std::optional<std::chrono::steady_clock::time_point>;  // none: wait for ever
Deadline DeadlineIn(uint32_t milliseconds);

// Where a thread sleeps whose windows are on a screen.
class Sleeper {
  public:
    virtual ~Sleeper() = default;
    virtual void Sleep(Deadline deadline) = 0;  // may end earlier, for any reason
    virtual void Wake() = 0;                    // from any thread, with stateLock held
};

// What a thread's windows add to its queue. Only the thread itself calls it, without stateLock.
class WindowQueue {
  public:
    virtual ~WindowQueue() = default;
    virtual bool HasMessage() = 0;
    virtual bool Take(MSG& message, uint64_t end) = 0;
    virtual void Filter(MSG& message) = 0;  // of every message that is taken out
    virtual LRESULT Dispatch(const MSG& message) = 0;
    virtual bool PrepareDestroy(HWND window) = 0;  // false: that is under way
    virtual void Forget(HWND window) = 0;
    virtual void BeforeSleep() = 0;  // makes everything look as it is
    virtual void KeepUp() = 0;       // who never sleeps hears of the user all the same
    virtual bool Idle() = 0;         // there is nothing to do; true: now there is
    virtual Deadline GetNextTimer() = 0;
    virtual Sleeper* GetSleeper() = 0;  // null: the thread sleeps as any other
};

struct Thread {
    // Messages and calls are one queue. They lie apart, with the number of their arrival, because a thread
    // that waits for a call takes the calls only.
    template <class Item>
    struct Arrived {
        uint64_t number;
        Item item;
    };

    std::atomic<uint32_t> id = 0;  // the system's own; 0: not yet running

    // Only the thread itself writes these. While it waits, others read them under stateLock.
    const Activity ownWork;
    const Activity* activity = &ownWork;

    // Only the thread itself uses these.
    uint32_t initialised = 0;
    bool multithreaded = false;
    std::unique_ptr<WindowQueue> windows;  // null until it has some

    // Guarded by stateLock; what only the thread itself writes, it also reads without.
    std::shared_ptr<Thread> self;  // until the thread ends
    std::shared_ptr<com::Apartment> apartment;
    uint64_t arrivals = 0;
    std::deque<Arrived<MSG>> messages;
    std::deque<Arrived<std::unique_ptr<QueuedCall>>> calls;
    bool ended = false;
    uint32_t exitCode = 0;  // final when the thread has ended
};

void AdoptThread(const std::shared_ptr<Thread>& thread);  // the calling thread is this one from now on
Thread& CurrentThread();                                  // any thread has one from its first use on
void ForgetWindows(const Thread& thread);                 // of a thread that ends

uint64_t NextArrival();  // a number for something that joins the calling thread's queue

// What in the calling thread's queue ends a wait.
enum class Until { HandlesOnly, Call, AnyInput };

// The one wait that all others are made of. Returns what WaitForMultipleObjects does, or the number of
// handles when no handle ended it but the queue did.
uint32_t Wait(std::span<const HANDLE> handles, bool all, Deadline deadline, Until until);

void SettleWaits();  // with stateLock held

// Waits for any of the handles and serves the calls of other apartments meanwhile. Nothing may be thrown
// here: the one who answers a call works on the caller's stack.
uint32_t WaitServingCalls(std::span<const HANDLE> handles, Deadline deadline) noexcept;

}  // namespace threads

// What a HANDLE stands for. Both are called with threads::stateLock held.
class WaitObject {
  public:
    virtual ~WaitObject() = default;
    virtual bool IsSignalled(const threads::Thread& waiting) const = 0;
    virtual bool Take(threads::Thread& waiting) = 0;  // ends a wait; true: a mutex that its owner abandoned
};
