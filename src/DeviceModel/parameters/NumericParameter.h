// Numeric parameters: a raw number for the device, and the engineering value that people see and type,
// (raw + offset) * scaling factor.
#pragma once

#include <cstdint>
#include <limits>
#include <string>
#include <string_view>
#include <vector>

#include "DeviceModel/parameters/NumericValueWrapper.h"
#include "DeviceModel/parameters/ParameterBase.h"

struct CNumericRange {  // of raw values, both ends included
    static constexpr double Lowest = std::numeric_limits<double>::lowest();
    static constexpr double Highest = std::numeric_limits<double>::max();

    double minimum = Lowest;
    double maximum = Highest;
};

class CNumericOptions {
  public:
    // printf-like. Kept in small letters: "%.1F" means "%.1f".
    void SetDisplayFormat(std::u16string_view format);
    const std::u16string& GetDisplayFormat() const { return displayFormat_; }
    // How the user interface's input field filters what is typed.
    void SetEditFormat(std::u16string_view format) { editFormat_ = format; }
    const std::u16string& GetEditFormat() const { return editFormat_; }

  private:
    std::u16string displayFormat_;
    std::u16string editFormat_;
};

class CNumericParameter : public CPrimitiveParameter {
  public:
    // Only users are held to them: what a device sends is stored, and reported. Without ranges every value is
    // in range.
    void AppendRange(const CNumericRange& range) { ranges_.push_back(range); }
    void AddRange(double minimum, double maximum) { AppendRange({minimum, maximum}); }
    void ReplaceRanges(std::vector<CNumericRange> ranges);
    void SetRangeMin(double minimum, uint32_t index = 0);  // creates the first range when there is none
    void SetRangeMax(double maximum, uint32_t index = 0);
    const std::vector<CNumericRange>& GetRanges() const { return ranges_; }
    const CNumericRange* GetFirstRange() const { return ranges_.empty() ? nullptr : &ranges_.front(); }
    bool IsInRange(double rawValue) const;
    bool IsValueInRange() const;
    bool HasUnrestrictedRange() const;  // the only range is that of the type
    bool HasRestrictingRange() const;   // some range doesn't hold every number

    CNumericOptions& GetNumericOptions() { return options_; }
    const CNumericOptions& GetNumericOptions() const { return options_; }
    void SetDisplayFormat(std::u16string_view format);
    void SetEditFormat(std::u16string_view format);
    void SetScalingFactor(double factor);
    double GetScalingFactor() const { return scalingFactor_; }
    void SetOffset(double offset);
    double GetOffset() const { return offset_; }
    void SetDefaultValue(double engineeringValue);
    void ApplyDefaultValue() override;

    double ToEngineering() const;  // of the current value
    double FromEngineering(double engineeringValue) const;
    std::u16string FormatValue(double engineeringValue) const;
    std::u16string GetDisplayValue() const override;
    // The 24-bit types raise std::range_error for a number that they can't hold.
    bool SetFromEngineeringValue(std::u16string_view text, std::u16string& error) override;
    bool ValidateNumeric(std::u16string& error) const;  // of the current value

    // The first range's limits as engineering values, else those of the type.
    std::u16string GetMinValueText() const;
    std::u16string GetMaxValueText() const;
    std::u16string GetRangeErrorText() const;
    std::u16string GetFormatErrorText() const;

  protected:
    CNumericParameter(IVirtualMemory& memory, int32_t id, std::u16string_view name, DataType dataType,
                      std::unique_ptr<CNumericValueWrapper> value);

  private:
    CNumericValueWrapper& GetNumber() const { return static_cast<CNumericValueWrapper&>(*GetValueWrapper()); }
    double ToNumber(double engineeringValue) const;
    std::u16string GetTypeLimitText(double limit) const;

    const NumericType& type_;  // of the stored value; index parameters have a data type of their own
    CNumericOptions options_;
    std::vector<CNumericRange> ranges_;
    double offset_ = 0.0;
    double scalingFactor_ = 1.0;
    double defaultValue_ = 0.0;
};

// One numeric type. The data type differs from the stored one for index parameters only.
template <class ValueWrapper>
class TNumericParameter : public CNumericParameter {
  public:
    TNumericParameter(IVirtualMemory& memory, int32_t id, std::u16string_view name,
                      DataType dataType = ValueWrapper::Type)
        : CNumericParameter(memory, id, name, dataType, std::make_unique<ValueWrapper>(memory, id)) {}
};

class CUInt8Parameter : public TNumericParameter<CUInt8ValueWrapper> {
  public:
    using TNumericParameter::TNumericParameter;
    uint8_t GetValue() const { return GetValueWrapper()->GetUChar(); }
    void OnEditDiscarded() override;

    static constexpr uint8_t kNoLimit = 101;  // of the breakout torque
    bool HasNoLimit() const { return IsOpenBreakoutSetting() && GetValue() == kNoLimit; }
    // The torque to go back to when it gets a limit again.
    void SaveRestoreValue(uint8_t value);
    uint8_t GetRestoreValue() const { return restoreValue_; }

  private:
    uint8_t restoreValue_ = 0;
};

class CUInt16Parameter : public TNumericParameter<CUInt16ValueWrapper> {
  public:
    using TNumericParameter::TNumericParameter;
    uint16_t GetValue() const { return GetValueWrapper()->GetUShort(); }
    CUInt16Parameter& SetValue(uint16_t value);
    int32_t DivideBy(int32_t divisor) const;  // truncated; raises std::invalid_argument for 0
};

using CUInt24Parameter = TNumericParameter<CUInt24ValueWrapper>;
using CUInt32Parameter = TNumericParameter<CUInt32ValueWrapper>;

class CInt8Parameter : public TNumericParameter<CInt8ValueWrapper> {
  public:
    using TNumericParameter::TNumericParameter;
    int8_t GetValue() const { return GetValueWrapper()->GetChar(); }
    CInt8Parameter& SetValue(int8_t value);
};

class CInt16Parameter : public TNumericParameter<CInt16ValueWrapper> {
  public:
    using TNumericParameter::TNumericParameter;
    int16_t GetValue() const { return GetValueWrapper()->GetShort(); }
    CInt16Parameter& SetValue(int16_t value);
    void Increment();  // wraps around
};

using CInt24Parameter = TNumericParameter<CInt24ValueWrapper>;

class CInt32Parameter : public TNumericParameter<CInt32ValueWrapper> {
  public:
    using TNumericParameter::TNumericParameter;
    int32_t GetValue() const { return GetValueWrapper()->GetInt(); }
    CInt32Parameter& SetValue(int32_t value);
};

class CFloatParameter : public TNumericParameter<CFloatValueWrapper> {
  public:
    using TNumericParameter::TNumericParameter;
    float GetValue() const { return GetValueWrapper()->GetFloat(); }
    CFloatParameter& SetValue(float value);
    void AssignFrom(const CFloatParameter& other) { SetValue(other.GetValue()); }
};

class CDoubleParameter : public TNumericParameter<CDoubleValueWrapper> {
  public:
    using TNumericParameter::TNumericParameter;
    double GetValue() const { return GetValueWrapper()->GetDouble(); }
    CDoubleParameter& SetValue(double value);
};
