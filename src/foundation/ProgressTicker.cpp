#include "foundation/ProgressTicker.h"

#include <algorithm>

#include "foundation/Conversions.h"
#include "foundation/DTMNotification.h"
#include "foundation/Exceptions.h"
#include "foundation/ThreadRunner.h"
#include "platform/com/Apartment.h"
#include "platform/threads/Clock.h"

namespace {

class CProgressTickerImpl final : public CProgressTicker {
  public:
    ~CProgressTickerImpl() override;
    bool Start(IDTMNotification* sink, IProgressFinished* finished, bool show) override;
    void Stop() override;
    bool RunProgress(uint32_t interval, int32_t step, std::u16string_view title) override;
    bool RunProgress(uint32_t interval, uint32_t duration, std::u16string_view title) override;
    State StopProgress(bool pumpMessages) override;
    State GetState() const override;

  private:
    struct Events {
        Threading::CEvent start{false, false};
        Threading::CEvent cancel{false, false};
        Threading::CEvent exit{true, false};
    };

    bool Run(State run, uint32_t interval, std::u16string_view title);
    void SetState(State state);
    bool IsRunActive() const;
    uint32_t ThreadProc();
    void RunSteps();
    void RunTimed();
    bool EndsWithin(uint32_t milliseconds) const;  // the run is cancelled or the ticker stopped
    void Report(uint16_t percent, bool show) const;

    IDTMNotification* sink_ = nullptr;
    IProgressFinished* finished_ = nullptr;
    bool show_ = true;

    // Written while no run is active, read by the run.
    uint32_t interval_ = 0;
    uint32_t duration_ = 0;
    int32_t step_ = 0;
    std::u16string title_;

    std::unique_ptr<Events> events_;  // while started
    Threading::ThreadInfo thread_;
    mutable Threading::CCriticalSection lock_;  // over state_
    State state_ = State::Stopped;
};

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
        SystemClock().Sleep(1);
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

}  // namespace

std::unique_ptr<CProgressTicker> CProgressTicker::Create() {
    return std::make_unique<CProgressTickerImpl>();
}
