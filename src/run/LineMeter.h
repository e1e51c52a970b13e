// Tells what takes the time while the DTM talks to its device. It stands between the DTM and the parent
// channel, and it is the clock by which the DTM pauses.
#pragma once

#include <chrono>
#include <mutex>
#include <optional>

#include "contracts/FdtCommunication.h"
#include "platform/threads/Clock.h"

class LineMeter final : public Clock {
  public:
    using Duration = std::chrono::nanoseconds;

    explicit LineMeter(const Clock& clock = SystemClock()) : clock_(clock) {}

    // The channel as the DTM gets it. The meter must outlive it.
    com_ptr<IFdtCommunication> Watch(com_ptr<IFdtCommunication> channel);

    Duration GetWaitingTime() const;  // for the channel, or in pauses between exchanges
    uint32_t GetExchangeCount() const;

    uint32_t GetTickCount() const override { return clock_.GetTickCount(); }
    void Sleep(uint32_t milliseconds) const override;
    uint32_t Wait(std::span<const HANDLE> handles, uint32_t milliseconds) const override {
        return clock_.Wait(handles, milliseconds);
    }
    SYSTEMTIME GetLocalTime() const override { return clock_.GetLocalTime(); }
    SYSTEMTIME GetSystemTime() const override { return clock_.GetSystemTime(); }

  private:
    class Channel;
    class Events;
    using Moment = std::chrono::steady_clock::time_point;

    void BeginWaiting(bool isExchange = false);
    void EndWaiting();

    const Clock& clock_;
    mutable std::mutex lock_;  // over everything below
    mutable Duration waited_{};
    std::optional<Moment> since_;  // one thread talks to the device at a time
    uint32_t exchanges_ = 0;
};
