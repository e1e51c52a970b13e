#pragma once

#include <memory>
#include <string>

#include "foundation/ProgressTicker.h"
#include "foundation/Threading.h"

class CProgressTickerImpl : public CProgressTicker {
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
