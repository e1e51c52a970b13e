// The pictures of the device types, from the branding data.
#pragma once

#include <string>
#include <string_view>

class IDevicePictures {
  public:
    virtual ~IDevicePictures() = default;
    // Absolute; empty: there is none. An empty name means the present device type.
    virtual std::u16string GetLargeDevicePicturePath(std::u16string_view deviceTypeName) const = 0;
};
