// Time, sleep and waits with a limit, handed in where a test must not wait for them.
#pragma once

#include <cstdint>
#include <span>

#include "platform/threads/Handles.h"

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
    // Until one of the handles is signalled, but at most so long: gives its index, the lowest of several, or
    // WAIT_TIMEOUT. Serves the calls of other apartments meanwhile.
    virtual uint32_t Wait(std::span<const HANDLE> handles, uint32_t milliseconds) const = 0;
    virtual SYSTEMTIME GetLocalTime() const = 0;
    virtual SYSTEMTIME GetSystemTime() const = 0;  // UTC
};

const Clock& SystemClock();
