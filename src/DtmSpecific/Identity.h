// Who the actuator is on a HART line: what its identity reply says, and what the DTM expects of it.
#pragma once

#include <cstdint>

namespace Identity {
inline constexpr uint16_t Manufacturer = 250;  // a reserved code: no maker's
inline constexpr uint16_t PrivateLabel = Manufacturer;
inline constexpr uint16_t DeviceType = 0xFA01;
inline constexpr uint8_t DeviceRevision = 2;
}  // namespace Identity
