// The data of all controls of a view in one ViewData document.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

class IParameterDescriptionBuilder;
class IVirtualMemory;

class IViewBuilder {
  public:
    virtual ~IViewBuilder() = default;
    // Both answer "<ViewData />" after a failure, which the log has.
    virtual std::u16string GetViewData(std::u16string_view listOfControls) = 0;
    virtual std::u16string GetViewData(std::u16string_view layout, uint32_t viewId) = 0;
    virtual void SetParameterStore(IVirtualMemory* memory) = 0;
    virtual void SetParameterDescriptionBuilder(IParameterDescriptionBuilder* builder) = 0;
};
