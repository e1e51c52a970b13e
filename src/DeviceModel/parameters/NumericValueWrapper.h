// The value wrappers of the ten numeric types. They differ in a table only: width, form, limits, and the
// typed operations that each of them supports.
#pragma once

#include "DeviceModel/parameters/ValueWrapper.h"

struct NumericType {
    enum class Form : uint8_t { Unsigned, Signed, Float, Double };

    DataType code;  // of DataType
    uint8_t size;
    Form form;
    double minimum;
    double maximum;
    uint32_t operations;  // the typed getters and setters, a bit each

    bool IsFloatingPoint() const { return form == Form::Float || form == Form::Double; }
    bool Holds(double value) const { return value >= minimum && value <= maximum; }  // never NaN
};

class CNumericValueWrapper : public CValueWrapper {
  public:
    // Reserves the value's bytes, as zero, at the end of the memory's main buffer.
    CNumericValueWrapper(DataType type, IVirtualMemory& memory, int32_t parameterId);

    const NumericType& GetNumericType() const { return numericType_; }
    void SetNumber(double value);  // any that the type holds
    // What the setters raise for a value that the type doesn't hold.
    [[noreturn]] void RaiseOutOfRange() const;

    std::u16string ToString(uint16_t index = Whole) const override;
    uint32_t GetSize(uint16_t index = Whole) const override;

    int16_t GetShort(uint16_t index = Whole) const override;
    int32_t GetInt(uint16_t index = Whole) const override;
    int8_t GetChar(uint16_t index = Whole) const override;
    uint16_t GetUShort(uint16_t index = Whole) const override;
    uint32_t GetUInt(uint16_t index = Whole) const override;
    uint8_t GetUChar(uint16_t index = Whole) const override;
    double GetDouble(uint16_t index = Whole) const override;
    float GetFloat(uint16_t index = Whole) const override;
    void SetFloat(float value, uint16_t index = Whole) override;
    void SetDouble(double value, uint16_t index = Whole) override;
    void SetShort(int16_t value, uint16_t index = Whole) override;
    void SetInt(int32_t value, uint16_t index = Whole) override;
    void SetChar(int8_t value, uint16_t index = Whole) override;
    void SetUShort(uint16_t value, uint16_t index = Whole) override;
    void SetUInt(uint32_t value, uint16_t index = Whole) override;
    void SetUChar(uint8_t value, uint16_t index = Whole) override;

  private:
    void Require(uint32_t operation) const;
    uint64_t LoadBits() const;
    int64_t LoadInteger() const;
    template <class Integer>
    Integer GetInteger(uint32_t operation) const;
    void SetInteger(uint32_t operation, int64_t value);
    void StoreInteger(int64_t value);  // the low bits, as many as the type has
    template <class Real>
    void StoreReal(Real value);
    void Store(uint64_t bits);

    const NumericType& numericType_;
};

template <DataType DataTypeCode>
class TNumericValueWrapper final : public CNumericValueWrapper {
  public:
    static constexpr DataType Type = DataTypeCode;
    TNumericValueWrapper(IVirtualMemory& memory, int32_t parameterId)
        : CNumericValueWrapper(Type, memory, parameterId) {}
};

using CUInt8ValueWrapper = TNumericValueWrapper<DataType::UInt8>;
using CUInt16ValueWrapper = TNumericValueWrapper<DataType::UInt16>;
using CUInt24ValueWrapper = TNumericValueWrapper<DataType::UInt24>;
using CUInt32ValueWrapper = TNumericValueWrapper<DataType::UInt32>;
using CInt8ValueWrapper = TNumericValueWrapper<DataType::Int8>;
using CInt16ValueWrapper = TNumericValueWrapper<DataType::Int16>;
using CInt24ValueWrapper = TNumericValueWrapper<DataType::Int24>;
using CInt32ValueWrapper = TNumericValueWrapper<DataType::Int32>;
using CFloatValueWrapper = TNumericValueWrapper<DataType::Float>;
using CDoubleValueWrapper = TNumericValueWrapper<DataType::Double>;
