// A HART device that answers as a test tells it. Without a word it echoes the data of every command.
#pragma once

#include <functional>
#include <string>

#include "frame/SimulatedDevice.h"

class ScriptedDevice final : public SimulatedDevice {
  public:
    struct Answer {
        std::u16string data;  // hexadecimal, as in the request
        int code = 8;
        int deviceStatus = 64;
        bool isLostOnTheBus = false;  // then the code is the communication status
    };

    // Set before the requests; read by whichever thread the channel answers on.
    std::function<Answer(int command, const std::u16string& data)> answer =
        [](int, const std::u16string& data) { return Answer{data}; };

    uint8_t GetPollingAddress() const override { return 0; }
    Reply Execute(uint8_t command, const wire::Bytes& data) override {
        const Answer given = answer(command, wire::ToHex(data));
        return {.command = command,
                .isCommunicationStatus = given.isLostOnTheBus,
                .code = static_cast<uint8_t>(given.code),
                .deviceStatus = static_cast<uint8_t>(given.deviceStatus),
                .data = wire::FromHex(given.data).value()};
    }
};
