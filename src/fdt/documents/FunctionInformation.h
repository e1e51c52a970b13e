// What the device model asks about the functions that the DTM offers its frame.
#pragma once

#include <cstdint>
#include <string>

class IFunctionInformation {
  public:
    virtual ~IFunctionInformation() = default;
    virtual std::u16string GetControlProgId(int32_t functionId) const = 0;  // empty: it has no control
    virtual bool IsPrintable(int32_t functionId) const = 0;
};
