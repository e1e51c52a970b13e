#include "platform/com/CallGate.h"

#include <utility>

#include "platform/com/Apartment.h"
#include "platform/threads/Thread.h"

namespace com {

RunningCode::RunningCode(HANDLE ended)
    : activity_(threads::CurrentThread().activity->GetNumber()), ended_(std::move(ended)) {}

void RunningCode::WaitForEnd() const {
    if (threads::CurrentThread().activity->HoldsUp(activity_)) return;  // it waits for us
    uint32_t index = 0;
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
        if (std::exchange(isClosed_, isClosed_ || isLast)) return;
        calls_.splice(calls_.end(), running);
    }
    call();
    {
        const std::lock_guard lock(lock_);
        running.splice(running.end(), calls_, self);
    }
    self->SignalEnd();
}

}  // namespace com
