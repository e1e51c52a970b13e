/*
 * Implements Clock on the real system. Calendar time comes from system_clock and is split into
 * fields by Now, ticks come from steady_clock, and Wait turns its limit into a deadline for the
 * thread layer.
 */
#include "platform/threads/Clock.h"

#include <chrono>
#include <ctime>
#include <thread>

#include "platform/threads/ProcessWide.h"
#include "platform/threads/Thread.h"

namespace {

using namespace std::chrono;

SYSTEMTIME Now(std::tm* (*toFields)(const std::time_t*, std::tm*)) {
    // The clock is read once, so the milliseconds belong to the second beside them. Rounding down
    // keeps them from 0 to 999 even before 1970.
    const auto now = floor<milliseconds>(system_clock::now());
    const auto second = floor<seconds>(now);
    const std::time_t time = system_clock::to_time_t(second);
    std::tm fields{};
    toFields(&time, &fields);
    const auto narrow = [](auto value) { return static_cast<uint16_t>(value); };
    // The order has to follow the fields of SYSTEMTIME. tm counts years from 1900 and months from
    // 0.
    return {narrow(fields.tm_year + 1900), narrow(fields.tm_mon + 1), narrow(fields.tm_mday),
            narrow(fields.tm_hour),        narrow(fields.tm_min),     narrow(fields.tm_sec),
            narrow((now - second).count())};
}

class RealClock final : public Clock {
  public:
    // Setting the system time doesn't move these ticks. Compare two by unsigned subtraction, which
    // stays right across one wrap.
    uint32_t GetTickCount() const override {
        return static_cast<uint32_t>(
            duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count());
    }
    void Sleep(uint32_t duration) const override {
        if (duration == 0)
            std::this_thread::yield();
        else
            std::this_thread::sleep_for(milliseconds(duration));
    }
    uint32_t Wait(std::span<const HANDLE> handles, uint32_t milliseconds) const override {
        return threads::WaitServingCalls(handles, threads::DeadlineIn(milliseconds));
    }
    SYSTEMTIME GetLocalTime() const override { return Now(localtime_r); }
    SYSTEMTIME GetSystemTime() const override { return Now(gmtime_r); }
};

}  // namespace

const Clock& SystemClock() {
    return ProcessWide<RealClock>();
}
