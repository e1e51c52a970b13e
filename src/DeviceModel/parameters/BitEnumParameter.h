// Bit enumerations: a number whose bits, or groups of bits, have meanings of their own. Every number is
// accepted; the entries describe bits and restrict nothing.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "DeviceModel/parameters/EnumParameter.h"

// Descriptions and helps are text keys, "UNKNOWN_VALUE" for a mask without an entry of its own. Display
// styles 1 and 2 show LEDs, any other shows check boxes.
class CBitEnumParameter : public CEnumeratedParameter {
  public:
    void AddBitEnumValue(uint32_t mask, std::u16string descriptionKey, std::u16string helpKey,
                         int32_t statusClass = 0);
    void ClearBits() { RemoveEntries(); }
    uint32_t GetBitCount() const { return static_cast<uint32_t>(GetEntries().size()); }
    uint32_t GetMaskAt(uint32_t index) const;  // raises beyond the last entry
    std::u16string GetDescriptionForMask(uint32_t mask) const { return GetDescriptionKey(mask); }
    std::u16string GetHelpForMask(uint32_t mask) const { return GetHelpKey(mask); }

  protected:
    using CEnumeratedParameter::CEnumeratedParameter;

  private:
    std::optional<uint32_t> GetInitialValue() const override { return 0; }
    bool Accepts(uint32_t) const override { return true; }
};

using CBitEnum8Parameter = TEnumeratedParameter<CBitEnumParameter, DataType::BitEnum8, CUInt8ValueWrapper>;
using CBitEnum16Parameter = TEnumeratedParameter<CBitEnumParameter, DataType::BitEnum16, CUInt16ValueWrapper>;
using CBitEnum24Parameter = TEnumeratedParameter<CBitEnumParameter, DataType::BitEnum24, CUInt24ValueWrapper>;
using CBitEnum32Parameter = TEnumeratedParameter<CBitEnumParameter, DataType::BitEnum32, CUInt32ValueWrapper>;
