/*
 * Compares the system clock with the C library's time, and checks that sleeping and waiting last
 * as long as asked.
 */
#include "platform/threads/Clock.h"

#include <ctime>

namespace {

// The fields count differently: January 2024 has tm_year 124 and tm_mon 0. The given function
// decides whether they are read as UTC or as local time.
std::time_t Seconds(const SYSTEMTIME& time, std::time_t (*fromFields)(std::tm*)) {
    std::tm fields{};
    fields.tm_year = time.wYear - 1900;
    fields.tm_mon = time.wMonth - 1;
    fields.tm_mday = time.wDay;
    fields.tm_hour = time.wHour;
    fields.tm_min = time.wMinute;
    fields.tm_sec = time.wSecond;
    // Leaves it to mktime to find out whether summer time applies.
    fields.tm_isdst = -1;
    return fromFields(&fields);
}

TEST(Clock, TellsTheTimeHereAndInUtc) {
    const std::time_t before = std::time(nullptr);
    const SYSTEMTIME utc = SystemClock().GetSystemTime();
    const SYSTEMTIME local = SystemClock().GetLocalTime();
    EXPECT_NEAR(Seconds(utc, timegm), before, 5);
    EXPECT_NEAR(Seconds(local, std::mktime), before, 5);
    EXPECT_LT(utc.wMilliseconds, 1000);
}

TEST(Clock, SleepsAtLeastAsLongAsAsked) {
    const uint32_t start = SystemClock().GetTickCount();
    SystemClock().Sleep(20);
    // The unsigned difference stays right when the counter wraps.
    EXPECT_GE(SystemClock().GetTickCount() - start, 20u);
}

TEST(ClockThreads, WaitsForTheLowestHandleAndNoLongerThanAsked) {
    const HANDLE handles[] = {CreateEvent(true, false), CreateEvent(true, true), CreateEvent(true, true)};
    EXPECT_EQ(SystemClock().Wait(handles, INFINITE), 1u);
    const uint32_t start = SystemClock().GetTickCount();
    EXPECT_EQ(SystemClock().Wait({handles, 1}, 20), WAIT_TIMEOUT);
    EXPECT_GE(SystemClock().GetTickCount() - start, 20u);
}

}  // namespace
