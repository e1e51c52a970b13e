// Name, maker, version and date of the device type, as documents show them.
#pragma once

#include <string>

class IVersionInformation {
  public:
    virtual ~IVersionInformation() = default;
    virtual std::u16string GetVerInfo_Name() const = 0;
    virtual std::u16string GetVerInfo_Vendor() const = 0;
    virtual std::u16string GetVerInfo_Version() const = 0;
    virtual std::u16string GetVerInfo_Date(bool localized) const = 0;  // localized: as the user writes dates
};
