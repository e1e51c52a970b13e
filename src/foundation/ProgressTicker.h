// Keeps the frame's progress display moving while something long runs that reports no progress of its own.
//
//     const std::unique_ptr<CProgressTicker> ticker = CProgressTicker::Create();
//     ticker->Start(notification, nullptr, true);
//     ticker->RunProgress(1500, 1, title);
//     ... the long work ...
//     ticker->StopProgress(true);
#pragma once

#include <cstdint>
#include <memory>
#include <string_view>

class IDTMNotification;

// Told when a timed run has reached its end.
class IProgressFinished {
  public:
    virtual ~IProgressFinished() = default;
    virtual void OnProgressFinished() = 0;
};

class CProgressTicker {
  public:
    enum class State : int32_t { TimedRun = 0, SteppingRun = 1, Stopped = 2, Idle = 3 };

    static std::unique_ptr<CProgressTicker> Create();

    virtual ~CProgressTicker() = default;
    // `show` goes with every report but the last of a run, which hides the display.
    virtual bool Start(IDTMNotification* sink, IProgressFinished* finished, bool show) = 0;
    virtual void Stop() = 0;
    // Steps through 0 to 100 percent again and again until StopProgress. False: a run is active.
    virtual bool RunProgress(uint32_t interval, int32_t step, std::u16string_view title) = 0;
    // Reports how much of the duration has passed, and ends with it. The duration is unsigned (20'000u).
    virtual bool RunProgress(uint32_t interval, uint32_t duration, std::u16string_view title) = 0;
    virtual State StopProgress(bool pumpMessages) = 0;
    virtual State GetState() const = 0;
};
