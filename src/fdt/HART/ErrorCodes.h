// Error codes of the way to the device.
#pragma once

#include <cstdint>

namespace CommunicationErrorCode {
inline constexpr uint16_t ThreadingModelNotSupported = 531;
inline constexpr uint16_t NoParentChannel = 542;
inline constexpr uint16_t NoCommunicationReference = 546;
inline constexpr uint16_t InvalidData = 555;
inline constexpr uint16_t CommunicationError = 563;  // the answer is one; it stands in the detail
inline constexpr uint16_t RequestDenied = 567;
inline constexpr uint16_t NoResponse = 568;
inline constexpr uint16_t SchemaVersion = 573;
inline constexpr uint16_t NotConnected = 578;
inline constexpr uint16_t AlreadyConnected = 2402;
}  // namespace CommunicationErrorCode
