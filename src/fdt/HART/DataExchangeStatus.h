// How one HART transaction ended.
#pragma once

#include <cstdint>

struct CDataExchangeStatus {
    uint8_t deviceStatus = 0;
    bool isCommandResponse = true;  // false: the exchange failed on the bus
    uint8_t code = 0;               // the response code, 0 for success; else the communication status
    bool isDataMissing = false;     // the device succeeded, but its reply was empty where it should have data

    bool Succeeded() const { return isCommandResponse && code == 0; }
};
