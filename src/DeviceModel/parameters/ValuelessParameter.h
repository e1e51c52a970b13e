// A parameter without a value of its own, such as a group of parameters: every operation on its value raises.
#pragma once

#include "DeviceModel/parameters/ParameterBase.h"

class CValuelessParameter : public CParameterBase {
  public:
    void SetRawValue(std::span<const uint8_t> bytes) override;
    uint32_t GetSize() const override { return 0; }
    std::span<const uint8_t> GetRawData() const override;
    std::span<const uint8_t> GetBufferData() const override;
    CValueWrapper* GetValueWrapper() const override;
    std::u16string GetDisplayValue() const override;
    bool SetFromEngineeringValue(std::u16string_view text, std::u16string& error) override;
    std::u16string GetUnit() const override;

  protected:
    using CParameterBase::CParameterBase;
};
