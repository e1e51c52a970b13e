/*
 * Runs posted functions one after another on a single thread, which the first Post starts. Run
 * takes them from a queue under State's lock and calls them without it; Stop drops those still
 * queued and waits for the thread. The thread shares ownership of State.
 */
#include "frame/WorkThread.h"

#include <condition_variable>
#include <deque>
#include <mutex>
#include <optional>

#include "platform/com/CallGate.h"

struct WorkThread::State {
    std::mutex lock;
    std::condition_variable changed;
    std::deque<std::function<void()>> work;
    std::optional<com::RunningCode> running;
    // Null until the first Post, because make_shared value-initialises State.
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
        state_->thread = CreateThread([state = state_] {
            Run(*state);
            return 0u;
        });
    }
}

void WorkThread::Run(State& state) {
    std::unique_lock lock(state.lock);
    // Post stores the handle under the lock, so it is there once Run holds that lock.
    state.running.emplace(state.thread);
    while (true) {
        state.changed.wait(lock, [&] { return state.isStopped || !state.work.empty(); });
        if (state.isStopped) return;
        auto work = std::move(state.work.front());
        state.work.pop_front();
        lock.unlock();
        work();
        work = nullptr;  // with all that it holds, while nothing is locked
        lock.lock();
    }
}

void WorkThread::Stop() {
    // Outlives the lock below, so the dropped functions are destroyed with nothing locked.
    decltype(State::work) dropped;
    HANDLE thread;
    std::optional<com::RunningCode> running;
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
