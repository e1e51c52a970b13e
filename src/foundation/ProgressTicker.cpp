#include <algorithm>

#include "foundation/Conversions.h"
#include "foundation/DTMNotification.h"
#include "foundation/Exceptions.h"
#include "foundation/ProgressTickerImpl.h"
#include "foundation/ThreadRunner.h"
#include "platform/com/Apartment.h"
#include "platform/threads/Clock.h"

std::unique_ptr<CProgressTicker> CProgressTicker::Create() {
    return std::make_unique<CProgressTickerImpl>();
}

CProgressTickerImpl::~CProgressTickerImpl() {
    Stop();
}

CProgressTicker::State CProgressTickerImpl::GetState() const {
    const CAutoLock lock(lock_.GetCriticalSection());
    return state_;
}

void CProgressTickerImpl::SetState(State state) {
    const CAutoLock lock(lock_.GetCriticalSection());
    state_ = state;
}

bool CProgressTickerImpl::IsRunActive() const {
    const State state = GetState();
    return state == State::SteppingRun || state == State::TimedRun;
}

bool CProgressTickerImpl::Start(IDTMNotification* sink, IProgressFinished* finished, bool show) {
    if (IsRunActive()) return true;  // it uses these values
    sink_ = sink;
    finished_ = finished;
    show_ = show;
    if (GetState() != State::Stopped) return true;

    events_ = std::make_unique<Events>();
    if (events_->start.GetHandle() && events_->cancel.GetHandle() && events_->exit.GetHandle())
        thread_ =
            Threading::CThreadRunner<CProgressTickerImpl>().Start(this, &CProgressTickerImpl::ThreadProc);
    if (!thread_.IsValid()) {
        events_ = nullptr;
        return false;
    }
    SetState(State::Idle);
    return true;
}

void CProgressTickerImpl::Stop() {
    if (GetState() == State::Stopped) return;
    events_->exit.Set();
    WaitForSingleObjectPumpingMessages(thread_.GetHandle(), INFINITE);
    thread_.Close();
    events_ = nullptr;
    SetState(State::Stopped);
}

bool CProgressTickerImpl::RunProgress(uint32_t interval, int32_t step, std::u16string_view title) {
    if (GetState() != State::Stopped && step > 100)
        throw CBaseException(u"CProgressTickerImpl::RunProgress", ErrorCode::InvalidArgument,
                             u"dwPercentStep=" + CConversions::to_string(step));
    if (GetState() == State::Idle) step_ = step;
    return Run(State::SteppingRun, interval, title);
}

bool CProgressTickerImpl::RunProgress(uint32_t interval, uint32_t duration, std::u16string_view title) {
    if (GetState() == State::Idle) {
        if (duration == INFINITE) return false;
        duration_ = duration;
    }
    return Run(State::TimedRun, interval, title);
}

bool CProgressTickerImpl::Run(State run, uint32_t interval, std::u16string_view title) {
    const State state = GetState();
    if (state == State::Stopped)
        throw CBaseException(u"CProgressTickerImpl::RunProgress", ErrorCode::NotInitialized);
    if (state != State::Idle) return false;
    interval_ = interval;
    title_ = title;
    // A stop without a run may have left it set. Only here: the worker could lose a stop that comes at once.
    events_->cancel.Reset();
    SetState(run);
    if (events_->start.Set()) return true;
    SetState(State::Idle);
    return false;
}

CProgressTicker::State CProgressTickerImpl::StopProgress(bool pumpMessages) {
    if (events_) events_->cancel.Set();
    while (IsRunActive()) {
        if (pumpMessages) PumpMessages();
        SystemClock().Sleep(0);
    }
    return GetState();
}

uint32_t CProgressTickerImpl::ThreadProc() {
    CoInitialize();
    const HANDLE events[] = {events_->exit.GetHandle(), events_->start.GetHandle()};
    while (WaitForMultipleObjects(2, events, false, INFINITE) == WAIT_OBJECT_0 + 1) {
        Report(0, show_);
        if (GetState() == State::SteppingRun)
            RunSteps();
        else
            RunTimed();
        Report(100, false);
        SetState(State::Idle);
    }
    CoUninitialize();
    return 0;
}

bool CProgressTickerImpl::EndsWithin(uint32_t milliseconds) const {
    const HANDLE events[] = {events_->exit.GetHandle(), events_->cancel.GetHandle()};
    return WaitForMultipleObjects(2, events, false, milliseconds) != WAIT_TIMEOUT;
}

void CProgressTickerImpl::RunSteps() {
    int32_t percent = 0;
    while (!EndsWithin(interval_)) {
        percent = std::clamp(percent + step_, 0, 100);
        Report(static_cast<uint16_t>(percent), show_);
        if (percent == 100) percent = 0;
    }
}

void CProgressTickerImpl::RunTimed() {
    const uint32_t start = SystemClock().GetTickCount();
    uint32_t elapsed = 0;
    while (elapsed < duration_) {
        if (EndsWithin(std::min(interval_, duration_ - elapsed))) return;
        elapsed = SystemClock().GetTickCount() - start;
        if (elapsed < duration_)
            Report(static_cast<uint16_t>((uint64_t{elapsed} * 100 + duration_ / 2) / duration_), show_);
    }
    if (finished_) finished_->OnProgressFinished();
}

void CProgressTickerImpl::Report(uint16_t percent, bool show) const {
    sink_->SignalProgress(title_, percent, show);
}
