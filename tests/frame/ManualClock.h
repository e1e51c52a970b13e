// Time that passes only by sleeping and waiting, at once.
#pragma once

#include <atomic>

#include "platform/threads/Clock.h"

class ManualClock : public Clock {
  public:
    uint32_t GetTickCount() const override { return now_; }
    void Sleep(uint32_t milliseconds) const override { now_ += milliseconds; }
    uint32_t Wait(std::span<const HANDLE> handles, uint32_t milliseconds) const override {
        const uint32_t result =
            SystemClock().Wait(handles, milliseconds == INFINITE ? INFINITE : realWait_.load());
        if (result == WAIT_TIMEOUT) Sleep(milliseconds);
        return result;
    }
    void SetRealWait(uint32_t milliseconds) { realWait_ = milliseconds; }  // for others to act meanwhile
    SYSTEMTIME GetLocalTime() const override { return {}; }
    SYSTEMTIME GetSystemTime() const override { return {}; }

  private:
    std::atomic<uint32_t> realWait_ = 0;
    mutable std::atomic<uint32_t> now_ = 0xFFFFFF00;  // wraps around soon
};
