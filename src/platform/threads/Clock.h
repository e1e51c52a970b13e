// Time and sleep, handed in where a test must not wait for them.
#pragma once

#include <cstdint>

struct SYSTEMTIME {
    uint16_t wYear = 0;
    uint16_t wMonth = 0;
    uint16_t wDay = 0;
    uint16_t wHour = 0;
    uint16_t wMinute = 0;
    uint16_t wSecond = 0;
    uint16_t wMilliseconds = 0;
};

class Clock {
  public:
    virtual ~Clock() = default;
    virtual uint32_t GetTickCount() const = 0;            // milliseconds, wraps around after 49 days
    virtual void Sleep(uint32_t milliseconds) const = 0;  // 0 yields
    virtual SYSTEMTIME GetLocalTime() const = 0;
    virtual SYSTEMTIME GetSystemTime() const = 0;  // UTC
};

const Clock& SystemClock();
