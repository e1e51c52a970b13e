// Time that passes only by sleeping, at once.
#pragma once

#include <atomic>

#include "platform/threads/Clock.h"

class ManualClock : public Clock {
  public:
    uint32_t GetTickCount() const override { return now_; }
    void Sleep(uint32_t milliseconds) const override { now_ += milliseconds; }
    SYSTEMTIME GetLocalTime() const override { return {}; }
    SYSTEMTIME GetSystemTime() const override { return {}; }

  private:
    mutable std::atomic<uint32_t> now_ = 0xFFFFFF00;  // wraps around soon
};
