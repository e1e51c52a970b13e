/*
 * Provides events, mutexes and thread handles as WaitObjects, which answer whether they are
 * signalled and change their state when a wait takes them. The waiting itself is done by
 * threads::Wait. SetEvent, ResetEvent and ReleaseMutex change an object under stateLock, and where
 * that may let a waiter go on they call SettleWaits before giving up the lock. Named objects are
 * found through a map that doesn't keep them alive.
 */
#include "platform/threads/Handles.h"

#include <map>
#include <string>
#include <system_error>
#include <thread>

#include "platform/threads/ProcessWide.h"
#include "platform/threads/Thread.h"

using threads::stateLock;
using threads::Thread;

namespace {

class Event final : public WaitObject {
  public:
    Event(bool manualReset, bool initialState) : manualReset_(manualReset), signalled_(initialState) {}

    bool IsSignalled(const Thread&) const override { return signalled_; }
    bool Take(Thread&) override {
        // A manual event stays signalled after a wait; any other is reset by the wait that takes
        // it.
        signalled_ = manualReset_;
        return false;
    }
    void Put(bool signalled) { signalled_ = signalled; }

  private:
    const bool manualReset_;
    bool signalled_;
};

class Mutex final : public WaitObject {
  public:
    // No lock is needed for this Take, since no other thread can know the object yet.
    explicit Mutex(Thread* owner) {
        if (owner) Take(*owner);
    }

    // The owner itself also sees the mutex as signalled, which is what makes it recursive.
    bool IsSignalled(const Thread& waiting) const override {
        return !owner_ || owner_->ended || owner_.get() == &waiting;
    }
    bool Take(Thread& waiting) override {
        const bool abandoned = owner_ && owner_->ended;
        // The depth of the ended owner must not carry over: left at 2, it would make the new owner
        // release three times. The result tells the wait that the mutex was abandoned.
        if (abandoned) depth_ = 0;
        owner_ = waiting.self;
        ++depth_;
        return abandoned;
    }
    bool Release(const Thread& releasing) {
        if (owner_.get() != &releasing) return false;
        // Only the last of the nested releases frees the mutex.
        if (--depth_ == 0) owner_ = nullptr;
        return true;
    }

  private:
    // Shared, so that "ended" can still be read after the owner's thread is gone.
    std::shared_ptr<Thread> owner_;
    uint32_t depth_ = 0;
};

// Holds the thread's record, not the thread, so dropping the handle doesn't affect a running body.
// Take changes nothing: once the thread has ended, every later wait succeeds too.
class ThreadEnd final : public WaitObject {
  public:
    explicit ThreadEnd(std::shared_ptr<Thread> thread) : thread_(std::move(thread)) {}

    bool IsSignalled(const Thread&) const override { return thread_->ended; }
    bool Take(Thread&) override { return false; }
    std::optional<uint32_t> GetExitCode() const {
        return thread_->ended ? std::optional(thread_->exitCode) : std::nullopt;
    }

  private:
    const std::shared_ptr<Thread> thread_;
};

struct NamedObjects {
    std::map<std::u16string, std::weak_ptr<WaitObject>> byName;  // guarded by stateLock
};

// Null when the name belongs to an object of another kind.
template <class Object, class... Arguments>
HANDLE Create(std::u16string_view name, Arguments... arguments) {
    if (name.empty()) return std::make_shared<Object>(arguments...);

    // Held from lookup to creation, so two threads can't both make an object for one name.
    const std::lock_guard lock(stateLock);
    auto& named = ProcessWide<NamedObjects>().byName;
    std::erase_if(named, [](const auto& entry) { return entry.second.expired(); });
    // A new name gets an empty entry here, whose lock() gives null just like that of an expired
    // one.
    std::weak_ptr<WaitObject>& entry = named[std::u16string(name)];
    HANDLE object = entry.lock();
    if (!object)
        entry = object = std::make_shared<Object>(arguments...);
    else if (!dynamic_cast<Object*>(object.get()))
        object = nullptr;
    return object;
}

// False for a null handle or one of another kind. Only setting settles waits, as a reset can't
// satisfy one.
bool PutEvent(const HANDLE& handle, bool signalled) {
    Event* const event = dynamic_cast<Event*>(handle.get());
    if (!event) return false;
    const std::lock_guard lock(stateLock);
    event->Put(signalled);
    if (signalled) threads::SettleWaits();
    return true;
}

}  // namespace

HANDLE CreateEvent(bool manualReset, bool initialState, std::u16string_view name) {
    return Create<Event>(name, manualReset, initialState);
}

bool SetEvent(const HANDLE& event) {
    return PutEvent(event, true);
}

bool ResetEvent(const HANDLE& event) {
    return PutEvent(event, false);
}

HANDLE CreateMutex(bool initialOwner, std::u16string_view name) {
    return Create<Mutex>(name, initialOwner ? &threads::CurrentThread() : nullptr);
}

bool ReleaseMutex(const HANDLE& handle) {
    Mutex* const mutex = dynamic_cast<Mutex*>(handle.get());
    if (!mutex) return false;
    const Thread& thread = threads::CurrentThread();
    const std::lock_guard lock(stateLock);
    if (!mutex->Release(thread)) return false;
    threads::SettleWaits();
    return true;
}

HANDLE CreateThread(std::function<uint32_t()> body, uint32_t* threadId) {
    if (!body) return nullptr;
    const std::shared_ptr<Thread> thread = std::make_shared<Thread>();
    HANDLE handle = std::make_shared<ThreadEnd>(thread);
    try {
        // The lambda shares the record, so it outlives the caller's handle. The thread is
        // detached, so it needs no join.
        std::thread([thread, body = std::move(body)] {
            threads::AdoptThread(thread);
            thread->exitCode = body();
        }).detach();
    } catch (const std::system_error&) {
        return nullptr;
    }
    if (threadId) {
        // Blocks while the id is still 0, so the caller never gets an id that isn't set yet.
        thread->id.wait(0);
        *threadId = thread->id;
    }
    return handle;
}

// None can also mean that the handle is null or not a thread.
std::optional<uint32_t> GetExitCode(const HANDLE& handle) {
    const ThreadEnd* const thread = dynamic_cast<const ThreadEnd*>(handle.get());
    if (!thread) return std::nullopt;
    const std::lock_guard lock(stateLock);
    return thread->GetExitCode();
}

uint32_t GetCurrentThreadId() {
    return threads::CurrentThread().id;
}

uint32_t WaitForMultipleObjects(uint32_t count, const HANDLE* handles, bool waitAll, uint32_t milliseconds) {
    if (count == 0) return WAIT_FAILED;
    // HandlesOnly sets this apart from Clock::Wait, which serves calls meanwhile.
    return threads::Wait({handles, count}, waitAll, threads::DeadlineIn(milliseconds),
                         threads::Until::HandlesOnly);
}

// The handle serves as an array of one.
uint32_t WaitForSingleObject(const HANDLE& handle, uint32_t milliseconds) {
    return WaitForMultipleObjects(1, &handle, false, milliseconds);
}
