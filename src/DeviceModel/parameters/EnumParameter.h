// Enumerations: a number that stands for one of a list of defined entries.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "DeviceModel/parameters/NumericValueWrapper.h"
#include "DeviceModel/parameters/ParameterBase.h"

struct CPossibleEnumValue {
    uint32_t value;  // of a bit enumeration: the bit mask
    std::u16string descriptionKey;
    std::u16string helpKey;
    int32_t statusClass = 0;  // 0 ok, 1 warning, 2 error, 3 normal, 4 maintenance required,
                              // 5 out of specification, 6 function check, 7 failure
};

// What enumerations and bit enumerations share: an unsigned number, shown and typed in decimal, and the list
// of entries that says what it means. Of two entries with the same value the first one counts.
class CEnumeratedParameter : public CPrimitiveParameter {
  public:
    const std::vector<CPossibleEnumValue>& GetEntries() const { return entries_; }
    void SetDefaultValue(uint32_t value) { defaultValue_ = value; }  // for ApplyDefaultValue
    void ApplyDefaultValue() override;
    void SetDisplayStyle(int32_t style) { displayStyle_ = style; }
    int32_t GetDisplayStyle() const { return displayStyle_; }

    std::u16string GetDisplayValue() const override;
    bool SetFromEngineeringValue(std::u16string_view text, std::u16string& error) override;

  protected:
    CEnumeratedParameter(IVirtualMemory& memory, int32_t id, std::u16string_view name, DataType dataType,
                         std::unique_ptr<CNumericValueWrapper> value);

    virtual std::optional<uint32_t> GetInitialValue() const = 0;  // when no default was set; none: keep it
    virtual bool Accepts(uint32_t value) const = 0;               // from a user; devices may send any value

    void AddEntry(CPossibleEnumValue entry) { entries_.push_back(std::move(entry)); }
    void RemoveEntries() { entries_.clear(); }
    const CPossibleEnumValue* FindEntry(uint32_t value) const;
    std::u16string GetDescriptionKey(uint32_t value) const;  // "UNKNOWN_VALUE" without an entry
    std::u16string GetHelpKey(uint32_t value) const;         // likewise

  private:
    std::vector<CPossibleEnumValue> entries_;
    std::optional<uint32_t> defaultValue_;
    int32_t displayStyle_ = 0;
};

// Descriptions and helps are text keys, "UNKNOWN_VALUE" for a value without an entry. Display style 2 shows
// option buttons, 3 plain text, any other a combo box.
class CEnumParameter : public CEnumeratedParameter {
  public:
    void AddEnumValue(uint32_t value, std::u16string descriptionKey, std::u16string helpKey);
    void ClearEntries() { RemoveEntries(); }
    uint32_t GetEntryCount() const { return static_cast<uint32_t>(GetEntries().size()); }
    bool HasValue(uint32_t value) const { return FindEntry(value) != nullptr; }
    std::u16string GetDescriptionForValue(uint32_t value) const { return GetDescriptionKey(value); }
    std::u16string GetHelpForValue(uint32_t value) const { return GetHelpKey(value); }
    std::optional<uint32_t> GetValueAt(uint32_t index) const;

    // Of the current value:
    std::u16string GetSelectedDescription() const;
    std::u16string GetSelectedHelp() const;
    uint32_t GetSelectedIndex() const;  // 0 also for a value without an entry

    // How option buttons are laid out.
    bool IsHorizontal() const { return false; }
    int32_t GetOptionsPerLine() const { return -1; }

  protected:
    using CEnumeratedParameter::CEnumeratedParameter;

  private:
    std::optional<uint32_t> GetInitialValue() const override;
    bool Accepts(uint32_t value) const override { return HasValue(value); }
};

// Fixes the width of an enumeration or a bit enumeration.
template <class Base, DataType DataTypeCode, class ValueWrapper>
class TEnumeratedParameter : public Base {
  public:
    TEnumeratedParameter(IVirtualMemory& memory, int32_t id, std::u16string_view name)
        : Base(memory, id, name, DataTypeCode, std::make_unique<ValueWrapper>(memory, id)) {}
};

class CEnum8Parameter : public TEnumeratedParameter<CEnumParameter, DataType::Enum8, CUInt8ValueWrapper> {
  public:
    using TEnumeratedParameter::TEnumeratedParameter;
    CEnum8Parameter& SetValue(uint8_t value);  // whether it has an entry or not
    // Marks what a user entered: reading back the dependents of another parameter leaves it alone.
    bool SetFromEngineeringValue(std::u16string_view text, std::u16string& error) override;
};

using CEnum16Parameter = TEnumeratedParameter<CEnumParameter, DataType::Enum16, CUInt16ValueWrapper>;
using CEnum24Parameter = TEnumeratedParameter<CEnumParameter, DataType::Enum24, CUInt24ValueWrapper>;
using CEnum32Parameter = TEnumeratedParameter<CEnumParameter, DataType::Enum32, CUInt32ValueWrapper>;
