// The library of a HART device's methods: commands, with masks that decide which status ends the method or
// repeats the command, and pages that tell what the device reported.
#pragma once

#include <array>

#include "DeviceModel/hart/CommandSelector.h"
#include "DeviceModel/methods/BuiltInLibrary.h"

// A mask meets a status byte when they share a bit. Changed masks stay with the method, also for its next
// runs.
class CHARTBuiltInMasks {
  public:
    void ResetMasks() { *this = {}; }
    void IgnoreAllResponseCodes() { responseCodeAbort = responseCodeRetry = 0; }
    void IgnoreAllDeviceStatus() { deviceStatusAbort = deviceStatusRetry = 0; }
    void IgnoreAllMoreStatusDeviceStatus() { moreStatusDeviceStatusAbort = 0; }
    void IgnoreAllMoreStatusResponseCodes() { moreStatusResponseCodeAbort = moreStatusResponseCodeRetry = 0; }
    void SetMoreStatusPollingMask() { moreStatusPolling = 0xFF; }

    uint8_t responseCodeAbort = 0x50;
    uint8_t responseCodeRetry = 0x00;
    uint8_t moreStatusResponseCodeAbort = 0x50;  // tested by nothing, as the one below and the polling mask
    uint8_t moreStatusResponseCodeRetry = 0x00;
    uint8_t deviceStatusAbort = 0x80;
    uint8_t deviceStatusRetry = 0x00;
    uint8_t moreStatusDeviceStatusAbort = 0x80;
    uint8_t moreStatusDeviceStatusRetry = 0x00;
    uint8_t communicationStatusRetry = 0xFF;
    uint8_t moreStatusPolling = 0x00;
    uint8_t communicationStatusAbort = 0xFF;
    static constexpr uint32_t RetryLimit = 3;
};

// After a send, bytes 0 and 1 both hold the response code (or the communication status), byte 2 the device
// status. GetMoreStatus tells the response code in byte 0 and the communication status in byte 1.
using StatusBytes = std::array<uint8_t, 3>;

class CHARTResponseCode;
class Location;
struct CDataExchangeStatus;

class CHARTBuiltInLibrary : public CBuiltInLibraryBase {
  public:
    using CBuiltInLibraryBase::CBuiltInLibraryBase;

    CHARTBuiltInMasks& GetMasks() { return masks_; }

    // Each raises CBuiltInAbortException when the exchange fails or a mask says so; the frame has been told
    // why, and the status is that of the last reply.
    void Send(const CCommandIdentifier& command, StatusBytes& status);
    void SendCommand(const CCommandIdentifier& command);
    // Command 48. Fills `data` with what the reply holds, and with 0 behind it.
    void GetMoreStatus(StatusBytes& status, std::span<uint8_t> data);

    // Raises unless a device of the expected type answers. Returns its serial number.
    uint32_t Identify();

    // The device says with this code that it hasn't carried the command out.
    bool IsRefusal(int32_t command, uint8_t responseCode) const;
    std::u16string DescribeResponse(int32_t command, uint8_t responseCode) const;
    void DisplayResponseStatus(int32_t command, uint8_t responseCode);
    // A line for each bit that is set, and the note behind them.
    void DisplayXmtrStatus(int32_t parameterId, int32_t value, std::u16string_view note = {});

  private:
    template <class Body>
    void Communicate(const Location& here, Body&& body);  // until the body answers true
    [[noreturn]] void Abort(const Location& here, std::u16string reason) const;
    void CheckDeviceStatus(int32_t reasonsToAbort, const Location& here) const;
    void CheckAbortMasks(const CCommandIdentifier& command, const CDataExchangeStatus& status,
                         const Location& here) const;
    bool HasToBeRepeated(const CDataExchangeStatus& status) const;
    bool ReadMoreStatus(const CDataExchangeStatus& status, const Location& here) const;
    bool JudgeMoreStatus(const CDataExchangeStatus& status, const Location& here) const;
    const CHARTResponseCode* FindResponseCode(int32_t command, uint8_t code) const;
    std::u16string DescribeBits(int32_t parameterId, int32_t value) const;
    void DisplayStatus(const std::u16string& text);

    CHARTBuiltInMasks masks_;
};
