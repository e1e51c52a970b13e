// The local variables of a device method: parameters that live for one run, found by id and by name. Of two
// with one name the first stays.
#pragma once

#include <map>
#include <optional>

#include "DeviceModel/parameters/VirtualMemory.h"

class CMethodVariableVM final : public CVirtualMemory, public ILocalVariableAccess {
  public:
    CMethodVariableVM(ICommonServices& services, std::u16string_view name)
        : CVirtualMemory(nullptr, services, name, false), services_(services) {}

    using CVirtualMemory::GetNumericParameter;
    using CVirtualMemory::GetParameter;
    using CVirtualMemory::GetPrimitiveParameter;

    void AddParameter(std::unique_ptr<CParameterBase> parameter, int32_t id) override;
    // Null after logging the miss.
    CParameterBase* GetParameter(std::u16string_view name) const override;
    CPrimitiveParameter* GetPrimitiveParameter(std::u16string_view name) const override;
    CPrimitiveParameter* GetNumericParameter(std::u16string_view name) const override;

  private:
    std::optional<int32_t> FindId(std::u16string_view name) const;

    ICommonServices& services_;
    std::map<std::u16string, int32_t, std::less<>> ids_;
};
