// Hears of every change of a parameter's value, when nobody holds the values any more: it may call the frame.
// What it reads of them it reads in a ValueScope.
#pragma once

#include <cstdint>

enum class MemoryKind;

class IParameterObserver {
  public:
    virtual ~IParameterObserver() = default;
    // After a typed write.
    virtual void OnValueChanged(int32_t parameterId, MemoryKind memoryKind) = 0;
    // After bytes came from the device or a data set.
    virtual void OnRawValueSet(int32_t parameterId, MemoryKind memoryKind) = 0;
};
