// How a user-interface control shows one parameter: a ControlData document with its texts, its state, and
// what its type needs.
#pragma once

#include <cstdint>
#include <string>

#include "platform/xml/Dom.h"

class CParameterBase;
class CPrimitiveParameter;
class IVirtualMemory;

class IParameterDescriptionBuilder {
  public:
    virtual ~IParameterDescriptionBuilder() = default;
    // "<ControlData />" when it can't be described; the log says why.
    virtual std::u16string GetParameterDescription(uint32_t parameterId, bool enabled) = 0;
    virtual void SetParameterStore(IVirtualMemory* memory) = 0;
    virtual void SetMaxValueAge(int32_t seconds) = 0;  // an older online value counts as not available
};

// The controls have a class for each.
enum class ParameterCategory : int32_t {
    Numeric = 0,
    String = 1,
    Enumeration = 2,
    BitEnumeration = 3,
    Other = 4,
    NotPrimitive = 5,
    DateAndTime = 6,
};

class ICustomParameterDescriptionBuilder : public IParameterDescriptionBuilder {
  public:
    using IParameterDescriptionBuilder::GetParameterDescription;
    virtual std::u16string GetParameterDescription(uint32_t parameterId, ParameterCategory& category) = 0;
};

class CParameterDescriptionBuilder : public ICustomParameterDescriptionBuilder {
  public:
    CParameterDescriptionBuilder(IVirtualMemory* memory, int32_t maxValueAge)
        : store_(memory), maxValueAge_(maxValueAge) {}

    std::u16string GetParameterDescription(uint32_t parameterId, bool enabled) override;
    std::u16string GetParameterDescription(uint32_t parameterId, ParameterCategory& category) override;
    void SetParameterStore(IVirtualMemory* memory) override { store_ = memory; }
    void SetMaxValueAge(int32_t seconds) override { maxValueAge_ = seconds; }

    IVirtualMemory* GetParameterStore() const { return store_; }
    int32_t GetMaxValueAge() const { return maxValueAge_; }

    // For data types that only one device has.
    virtual void AddCustomAttributes(const CPrimitiveParameter&, const IXMLDOMElementPtr& /*controlData*/) {}
    virtual ParameterCategory GetCustomCategory(const CPrimitiveParameter&) {
        return ParameterCategory::Other;
    }

  private:
    ParameterCategory GetCategory(uint32_t parameterId);

    IVirtualMemory* store_;
    int32_t maxValueAge_;
};

// Both let failures out, and are called in a scope that holds the lock of the values.

void FillParameterControlData(const CParameterBase& parameter, CParameterDescriptionBuilder& builder,
                              const IXMLDOMElementPtr& controlData, bool withValidators);

struct ParameterState {
    bool isAvailable = true;
    bool isOutdated = false;  // not available, but a setting that can be edited while it is read again
    bool isChanged = false;   // the user has edited it and not applied it yet
    bool hasSemanticError = false;
    std::u16string errorText;
};
ParameterState GetParameterState(const CParameterBase* parameter,
                                 const CParameterDescriptionBuilder& builder);
