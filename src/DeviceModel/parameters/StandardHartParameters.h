// The parameters that every HART device has.
#pragma once

#include "DeviceModel/parameters/Initializers.h"

namespace StandardHartParameter {
inline constexpr int32_t DeviceStatus = 0;
inline constexpr int32_t PollingAddress = 1;
inline constexpr int32_t Tag = 2;
}  // namespace StandardHartParameter

// Creates them: polling address, tag and device status, in this order and before all others, because their
// values open the buffer of every stored data set.
class CStandardHartParameterInitializer : public CParameterInitializerBase {
  public:
    using CParameterInitializerBase::CParameterInitializerBase;
    void Initialize() override;
};
