// Hears of every change of a parameter's value.
#pragma once

#include <cstdint>

class IParameterObserver {
  public:
    virtual ~IParameterObserver() = default;
    virtual void OnValueChanged(int32_t parameterId, int32_t memoryKind) = 0;  // a typed write
    virtual void OnRawValueSet(int32_t parameterId,
                               int32_t memoryKind) = 0;  // bytes from the device or a data set
};
