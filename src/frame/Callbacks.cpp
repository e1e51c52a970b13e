/*
 * Shuts off callbacks and background work and waits for what is still running. CallGate and
 * WorkThread both describe running code by a RunningCode, change their state under a mutex and
 * wait after releasing it.
 */
#include "frame/Callbacks.h"

#include <condition_variable>
#include <deque>
#include <optional>
#include <utility>

#include "platform/com/Apartment.h"

namespace {

GUID CurrentLogicalThread() {
    GUID id;
    CoGetCurrentLogicalThreadId(&id);
    return id;
}

}  // namespace

RunningCode::RunningCode(HANDLE ended) : logicalThread_(CurrentLogicalThread()), ended_(std::move(ended)) {}

void RunningCode::WaitForEnd() const {
    if (CoHoldsUpLogicalThread(logicalThread_)) return;  // it waits for us
    uint32_t index = 0;
    // In a single-threaded apartment this wait still serves incoming COM calls, which the running
    // code may need to finish.
    CoWaitForMultipleHandles(INFINITE, &ended_, 1, &index);
}

bool CallGate::IsClosed() const {
    const std::lock_guard lock(lock_);
    return isClosed_;
}

void CallGate::Close() {
    std::list<RunningCode> calls;
    {
        const std::lock_guard lock(lock_);
        isClosed_ = true;
        // Waiting on a copy leaves the lock free, which Pass needs to take a finished call off the
        // list.
        calls = calls_;
    }
    for (const RunningCode& call : calls)
        call.WaitForEnd();
}

void CallGate::Pass(const std::function<void()>& call, bool isLast) {
    std::list<RunningCode> running;
    running.emplace_back(CreateEvent(true, false));
    const auto self = running.begin();
    {
        const std::lock_guard lock(lock_);
        // exchange returns the old state: the last call itself gets through an open gate but
        // closes it for those that follow.
        if (std::exchange(isClosed_, isClosed_ || isLast)) return;
        // Splicing moves the list node, so `self` stays valid.
        calls_.splice(calls_.end(), running);
    }
    call();
    {
        const std::lock_guard lock(lock_);
        running.splice(running.end(), calls_, self);
    }
    self->SignalEnd();
}

struct WorkThread::State {
    std::mutex lock;
    std::condition_variable changed;
    std::deque<std::function<void()>> work;
    std::optional<RunningCode> running;
    HANDLE thread;
    bool isStopped = false;
};

WorkThread::WorkThread() : state_(std::make_shared<State>()) {}

void WorkThread::Post(std::function<void()> work) {
    const std::lock_guard lock(state_->lock);
    if (state_->isStopped) return;
    state_->work.push_back(std::move(work));
    state_->changed.notify_one();
    if (!state_->thread) {
        // The thread shares the state, which therefore outlives the WorkThread if need be. Run
        // first waits for the lock held here, so it finds the handle stored.
        state_->thread = CreateThread([state = state_] {
            Run(*state);
            return 0u;
        });
    }
}

void WorkThread::Run(State& state) {
    std::unique_lock lock(state.lock);
    state.running.emplace(state.thread);
    while (true) {
        state.changed.wait(lock, [&] { return state.isStopped || !state.work.empty(); });
        // Stopping comes before work that is still queued.
        if (state.isStopped) return;
        auto work = std::move(state.work.front());
        state.work.pop_front();
        // Unlocked, so that the work may itself call Post or Stop.
        lock.unlock();
        work();
        work = nullptr;  // with all that it holds, while nothing is locked
        lock.lock();
    }
}

void WorkThread::Stop() {
    // Declared outside the locked block, so that the dropped work is destroyed after the lock is
    // released.
    decltype(State::work) dropped;
    HANDLE thread;
    std::optional<RunningCode> running;
    {
        const std::lock_guard lock(state_->lock);
        state_->isStopped = true;
        state_->changed.notify_one();
        dropped.swap(state_->work);
        running = state_->running;
        thread = state_->thread;
    }
    if (running)
        running->WaitForEnd();
    else if (thread)
        WaitForSingleObject(thread, INFINITE);  // it hasn't even begun
}
