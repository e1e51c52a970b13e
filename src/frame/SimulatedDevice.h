// What a HART line can lead to: command number and data bytes in, reply out. Any thread may use it.
#pragma once

#include <cstdint>

#include "frame/Wire.h"

class SimulatedDevice {
  public:
    struct Reply {
        enum class Arrival { Complete, WithoutLastHalfByte, Never, ConnectionLost };
        Arrival arrival = Arrival::Complete;
        uint32_t delay = 0;  // in milliseconds
        uint8_t command = 0;
        bool isCommunicationStatus = false;  // what `code` is: this, or a response code
        uint8_t code = 0;
        uint8_t deviceStatus = 0;
        wire::Bytes data = {};
    };

    virtual ~SimulatedDevice() = default;
    virtual uint8_t GetPollingAddress() const = 0;
    virtual Reply Execute(uint8_t command, const wire::Bytes& data) = 0;
};
