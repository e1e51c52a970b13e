// Real time for the calling thread's timers, for tests that don't want to wait for the next one.
#pragma once

#include "frame/ManualClock.h"
#include "platform/window/Desktop.h"

class SkippingClock final : public ManualClock {
  public:
    SkippingClock() { SetTimerClock(*this); }
    ~SkippingClock() override { SetTimerClock(SystemClock()); }

    uint32_t GetTickCount() const override {
        return ManualClock::GetTickCount() + SystemClock().GetTickCount();
    }
    // To where the next timer is due.
    void Skip() const {
        using std::chrono::milliseconds;
        const threads::Deadline next = window::Desktop::OfThread().GetNextTimer();
        if (!next) return;
        const auto left = ceil<milliseconds>(*next - std::chrono::steady_clock::now());
        Sleep(static_cast<uint32_t>(std::max(left, milliseconds(0)).count()));
    }
};
