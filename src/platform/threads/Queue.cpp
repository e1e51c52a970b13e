/*
 * Keeps the table of windows for the whole process and lets threads exchange messages through it.
 * Posting appends to the queue of the window's owner and settles waits, while sending runs the
 * procedure at once, and only on the owner. PeekMessage merges that queue with the calls of other
 * apartments by arrival number, then turns to the thread's WindowQueue. stateLock covers the table
 * and the queues, but procedures and calls run without it, since they may come back into these
 * functions.
 */
#include "platform/threads/Queue.h"

#include <algorithm>
#include <map>

#include "platform/threads/ProcessWide.h"
#include "platform/threads/Thread.h"

using threads::stateLock;
using threads::Thread;

namespace {

// Shared, so that a procedure may replace itself or destroy its window while it runs.
using SharedProc = std::shared_ptr<const WNDPROC>;

// The shared owner keeps the Thread object alive for as long as the entry stands, so PostMessage
// can follow it from another thread.
struct Window {
    std::shared_ptr<Thread> owner;
    SharedProc procedure;
};

// Guarded by stateLock.
std::map<HWND, Window>& Windows() {
    return ProcessWide<std::map<HWND, Window>>();
}

}  // namespace

HWND CreateMessageWindow(WNDPROC procedure) {
    // Counted up only under the lock below. The first window gets 1, so HWND::None is never handed
    // out.
    static uint64_t last = 0;
    Window window{threads::CurrentThread().self,
                  std::make_shared<const WNDPROC>(procedure ? std::move(procedure) : DefWindowProc)};
    const std::lock_guard lock(stateLock);
    const HWND created{++last};
    Windows().emplace(created, std::move(window));
    return created;
}

bool PostMessage(HWND window, uint32_t message, WPARAM wParam, LPARAM lParam) {
    const std::lock_guard lock(stateLock);
    const auto found = Windows().find(window);
    if (found == Windows().end()) return false;
    Thread& owner = *found->second.owner;
    // The number comes from the counter that calls use too; that is what lets PeekMessage order
    // the two deques against each other.
    owner.messages.push_back({owner.arrivals++, {window, message, wParam, lParam, nullptr}});
    threads::SettleWaits();
    return true;
}

LRESULT SendMessage(HWND window, uint32_t message, WPARAM wParam, LPARAM lParam) {
    const Thread& thread = threads::CurrentThread();
    SharedProc procedure;
    {
        const std::lock_guard lock(stateLock);
        const auto found = Windows().find(window);
        if (found == Windows().end() || found->second.owner.get() != &thread) return 0;
        procedure = found->second.procedure;
    }
    // Called without stateLock: the mutex isn't recursive, and the procedure may post, send or
    // destroy.
    return (*procedure)(window, message, wParam, lParam);
}

LRESULT DefWindowProc(HWND window, uint32_t message, WPARAM, LPARAM) {
    if (message == WM_CLOSE) DestroyWindow(window);
    return 0;
}

bool DestroyWindow(HWND window) {
    Thread& thread = threads::CurrentThread();
    // Asked first, so that a procedure which destroys its window again while that is under way
    // gets false.
    if (thread.windows && !thread.windows->PrepareDestroy(window)) return false;
    Window destroyed;
    {
        const std::lock_guard lock(stateLock);
        const auto found = Windows().find(window);
        if (found == Windows().end() || found->second.owner.get() != &thread) return false;
        destroyed = std::move(found->second);
        Windows().erase(found);
        std::erase_if(thread.messages, [&](const auto& queued) { return queued.item.window == window; });
    }
    // The window is unknown by now, so nothing can come after this.
    (*destroyed.procedure)(window, WM_NCDESTROY, 0, 0);
    if (thread.windows) thread.windows->Forget(window);
    return true;
}

void threads::ForgetWindows(const Thread& thread) {
    std::map<HWND, Window> forgotten;  // their procedures go after the lock is released
    const std::lock_guard lock(stateLock);
    for (auto window = Windows().begin(); window != Windows().end();) {
        // Fetched before the extraction, which takes the node and its iterator out of the map.
        // Extracting moves the node whole, so no procedure is destroyed under the lock.
        const auto next = std::next(window);
        if (window->second.owner.get() == &thread) forgotten.insert(Windows().extract(window));
        window = next;
    }
}

uint64_t GetQueueEnd() {
    const Thread& thread = threads::CurrentThread();
    if (thread.windows) thread.windows->HasMessage();  // timers that are due count
    const std::lock_guard lock(stateLock);
    return thread.arrivals;
}

bool PeekMessage(MSG& message, uint64_t end) {
    Thread& thread = threads::CurrentThread();
    // With end 7, a call numbered 3 and a message numbered 5, the first round serves the call and
    // the second returns the message. An empty deque counts as end, so two empty ones leave the
    // loop. What arrives while a call is served gets a number of 7 or more and stays queued.
    for (;;) {
        std::unique_ptr<threads::QueuedCall> call;
        {
            const std::lock_guard lock(stateLock);
            auto& messages = thread.messages;
            auto& calls = thread.calls;
            const uint64_t nextMessage = messages.empty() ? end : messages.front().number;
            const uint64_t nextCall = calls.empty() ? end : calls.front().number;
            if (std::min(nextMessage, nextCall) >= end) break;
            if (nextMessage < nextCall) {
                message = messages.front().item;
                messages.pop_front();
            } else {
                call = std::move(calls.front().item);
                calls.pop_front();
            }
        }
        if (!call) {
            if (thread.windows) thread.windows->Filter(message);
            return true;
        }
        call->Serve();
    }
    return thread.windows && thread.windows->Take(message, end);
}

LRESULT DispatchMessage(const MSG& message) {
    const Thread& thread = threads::CurrentThread();
    // Without a WindowQueue the rules of SendMessage apply: a message whose window has gone
    // meanwhile yields 0.
    return thread.windows ? thread.windows->Dispatch(message)
                          : SendMessage(message.window, message.message, message.wParam, message.lParam);
}

uint32_t MsgWaitForMultipleObjects(uint32_t count, const HANDLE* handles, bool waitAll,
                                   uint32_t milliseconds) {
    return threads::Wait({handles, count}, waitAll, threads::DeadlineIn(milliseconds),
                         threads::Until::AnyInput);
}
