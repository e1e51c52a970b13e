#include "fdt/HART/ResponseBuffer.h"

#include <algorithm>

#include "fdt/HART/CommunicationProvider.h"
#include "platform/com/Apartment.h"

// The place of the thread that waits. Whoever answers it only leaves a result there: the thread itself gives
// the place up, so that nobody else can take it, and the event with it, before the thread has seen its
// answer.
class CResponseBuffer::Place {
  public:
    Place(CResponseBuffer& buffer, RequestItem& answer) : buffer_(buffer), waiter_{answer, {}} {
        buffer_.waiter_ = &waiter_;
        buffer_.ended_.Reset();
    }
    ~Place() { Leave(); }
    Place(const Place&) = delete;
    Place& operator=(const Place&) = delete;

    std::optional<WaitResult> Leave() {
        const CAutoLock lock(buffer_.lock_.GetCriticalSection());
        if (buffer_.waiter_ == &waiter_) buffer_.waiter_ = nullptr;
        return waiter_.result;
    }

  private:
    CResponseBuffer& buffer_;
    Waiter waiter_;
};

void CResponseBuffer::Enable(bool enabled) {
    const CAutoLock lock(lock_.GetCriticalSection());
    enabled_ = enabled;
    if (!enabled) EndWait(WaitResult::Aborted);
}

void CResponseBuffer::SetDispatchMessageOnWait(bool on) {
    const CAutoLock lock(lock_.GetCriticalSection());
    dispatchMessages_ = on;
}

bool CResponseBuffer::AddResponse(std::unique_ptr<RequestItem> answer) {
    if (!answer) return false;
    const CAutoLock lock(lock_.GetCriticalSection());
    if (!enabled_) return false;
    if (waiter_ && !waiter_->result && answer->Matches(waiter_->answer)) {
        waiter_->answer = *answer;
        EndWait(WaitResult::Answered);
    } else {
        answers_.push_back(std::move(answer));
    }
    return true;
}

WaitResult CResponseBuffer::Wait(RequestItem& answer, uint32_t milliseconds,
                                 const std::function<bool()>& isStillExpected) {
    CAutoLock lock(lock_.GetCriticalSection());
    if (TakeMatchingResponse(answer)) return WaitResult::Answered;
    if (waiter_) return WaitResult::Busy;
    if (!enabled_) return WaitResult::Aborted;
    Place place(*this, answer);
    const bool dispatchMessages = dispatchMessages_;
    lock.Unlock();

    const bool isExpected = !isStillExpected || isStillExpected();
    const bool timedOut = isExpected && Block(milliseconds, dispatchMessages);
    return place.Leave().value_or(timedOut ? WaitResult::TimedOut : WaitResult::Aborted);
}

// True when the time ran out. Calls of other apartments are served in any case: the answer may be on its way
// through a frame that asks this very thread for something first.
bool CResponseBuffer::Block(uint32_t milliseconds, bool dispatchMessages) const {
    const HANDLE& ended = ended_.GetHandle();
    if (dispatchMessages)
        return WaitForObjectsPumpingMessages(1, &ended, false, milliseconds) == WAIT_TIMEOUT;
    uint32_t index = 0;
    return CoWaitForMultipleHandles(milliseconds, &ended, 1, &index) == RPC_S_CALLPENDING;
}

void CResponseBuffer::Flush() {
    const CAutoLock lock(lock_.GetCriticalSection());
    answers_.clear();
}

void CResponseBuffer::DropResponse(std::u16string_view invokeId) {
    const CAutoLock lock(lock_.GetCriticalSection());
    RequestItem dropped;
    dropped.SetInvokeId(invokeId);
    TakeMatchingResponse(dropped);
}

bool CResponseBuffer::TakeMatchingResponse(RequestItem& wanted) {
    const auto found =
        std::ranges::find_if(answers_, [&](const auto& answer) { return answer->Matches(wanted); });
    if (found == answers_.end()) return false;
    wanted = **found;
    answers_.erase(found);
    return true;
}

void CResponseBuffer::EndWait(WaitResult result) {
    if (!waiter_) return;
    waiter_->result = result;
    ended_.Set();
}
