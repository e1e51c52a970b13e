// A calendar date from 1900 to 2155, shown and typed as year-month-day. Days aren't checked against months.
#pragma once

#include "DeviceModel/parameters/ParameterBase.h"

class CDateParameter final : public CPrimitiveParameter {
  public:
    CDateParameter(IVirtualMemory& memory, int32_t id, std::u16string_view name);

    void ApplyDefaultValue() override;  // 2000-01-01
    std::u16string GetDisplayValue() const override;
    bool SetFromEngineeringValue(std::u16string_view text, std::u16string& error) override;

  private:
    class CDateValueWrapper;
};
