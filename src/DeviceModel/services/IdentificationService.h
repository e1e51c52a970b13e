// Tells whether the device at the other end is of the type that this DTM was made for.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "DeviceModel/services/ITransferService.h"
#include "platform/threads/Clock.h"

class CHartAccessSynchron;

class CHARTIdentificationService : public IIdentificationService {
  public:
    explicit CHARTIdentificationService(CHartAccessSynchron& access, const Clock& clock = SystemClock());

    // The two bytes of the expanded device type code, and the device revision.
    void SetExpectedIdentity(uint8_t deviceType1, uint8_t deviceType2, uint8_t deviceRevision) {
        expected_ = Identity{deviceType1, deviceType2, deviceRevision};
    }

    // Holds the access to the device from the first question to the answer.
    bool IsExpectedDeviceTypeConnected() override;
    std::u16string GetErrorText() const override { return errorText_; }
    uint32_t GetSerialNumber() const override { return serialNumber_; }
    uint8_t GetDeviceStatus() const override { return deviceStatus_; }

  private:
    using Identity = std::array<uint8_t, 3>;

    std::u16string PerformDataExchange();
    bool CheckCommand0Response(std::u16string_view reply);

    CHartAccessSynchron& access_;
    const Clock& clock_;
    std::optional<Identity> expected_;  // without one no device is the right one
    uint32_t serialNumber_ = 0;
    uint8_t deviceStatus_ = 0;
    std::u16string errorText_;  // of the last check; the general one when that found no reason
};
