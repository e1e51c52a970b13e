// The data of all controls of a view in one ViewData document, in their order.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

class CXmlBuilder;
class IOperations;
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

class CViewBuilder final : public IViewBuilder {
  public:
    // The instance builder describes the data set, whatever the store of the request is.
    CViewBuilder(IVirtualMemory* store, IParameterDescriptionBuilder& builder,
                 IParameterDescriptionBuilder& instanceBuilder, const IOperations* operations);

    std::u16string GetViewData(std::u16string_view listOfControls) override;
    std::u16string GetViewData(std::u16string_view layout, uint32_t viewId) override;
    void SetParameterStore(IVirtualMemory* memory) override;
    void SetParameterDescriptionBuilder(IParameterDescriptionBuilder* builder) override {
        builder_ = builder;
    }

  private:
    bool HasPreEditAction(std::u16string_view tag) const;
    void AddControl(const CXmlBuilder& view, std::u16string_view tag, IParameterDescriptionBuilder& builder,
                    bool enabled) const;
    void AddMethod(const CXmlBuilder& view, std::u16string_view name) const;

    IVirtualMemory* store_;
    IParameterDescriptionBuilder* builder_;
    IParameterDescriptionBuilder& instanceBuilder_;
    const IOperations* operations_;  // null: there are no methods
};
