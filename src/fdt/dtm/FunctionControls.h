// The user interfaces of the DTM's functions, which the frame opens.
#pragma once

#include <cstdint>
#include <string_view>

class IFunction;

class IFunctionControls {
  public:
    virtual ~IFunctionControls() = default;
    virtual bool IsControlRegistered(std::u16string_view progId,
                                     int32_t functionId) const = 0;  // is it open?
    virtual bool OpenActiveXRequest(const IFunction& function) = 0;  // false: the frame refused
};
