// A HART device that is busy says so in place of an answer, and has to be asked again.
#pragma once

#include <cstdint>

#include "fdt/HART/DataExchangeStatus.h"
#include "platform/threads/Clock.h"

inline constexpr uint8_t kBusyResponseCode = 32;

inline bool IsBusy(const CDataExchangeStatus& status) {
    return status.isCommandResponse && status.code == kBusyResponseCode;
}

// `ask` exchanges once more and returns the new status. Returns how often it was needed; the device may still
// be busy then.
template <class Ask>
uint32_t RepeatWhileBusy(CDataExchangeStatus& status, const Clock& clock, const Ask& ask) {
    constexpr uint32_t kRepetitions = 11;
    constexpr uint32_t kPause = 200;  // milliseconds
    uint32_t repetitions = 0;
    for (; IsBusy(status) && repetitions < kRepetitions; ++repetitions) {
        clock.Sleep(kPause);
        status = ask();
    }
    return repetitions;
}
