#include "DeviceModel/parameters/NumericValueWrapper.h"

#include <bit>
#include <limits>

#include "DeviceModel/parameters/BinaryBuffer.h"
#include "DeviceModel/parameters/IVirtualMemory.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "foundation/Conversions.h"
#include "foundation/Exceptions.h"
#include "foundation/LanguageSupport.h"
#include "platform/text/Format.h"
#include "platform/text/Text.h"

namespace {

// Every type has GetDouble besides.
enum Operation : uint32_t {
    ReadsShort = 1 << 0,
    ReadsInt = 1 << 1,
    ReadsChar = 1 << 2,
    ReadsUShort = 1 << 3,
    ReadsUInt = 1 << 4,
    ReadsUChar = 1 << 5,
    ReadsFloat = 1 << 6,
    WritesShort = 1 << 7,
    WritesInt = 1 << 8,
    WritesChar = 1 << 9,
    WritesUShort = 1 << 10,
    WritesUInt = 1 << 11,
    WritesUChar = 1 << 12,
    WritesFloat = 1 << 13,
    WritesDouble = 1 << 14,
};

constexpr uint32_t kWritesUnsigned = WritesChar | WritesUShort | WritesUInt | WritesUChar;
constexpr double kFloatMax = std::numeric_limits<float>::max();
constexpr double kDoubleMax = std::numeric_limits<double>::max();

using enum NumericType::Form;

// clang-format off
constexpr NumericType kNumericTypes[] = {
    // type            size  form      minimum       maximum     operations
    {DataType::UInt8,  1,    Unsigned, 0,            255,        ReadsInt | ReadsUShort | ReadsUInt | ReadsUChar |
                                                                 WritesChar | WritesUInt | WritesUChar},
    {DataType::UInt16, 2,    Unsigned, 0,            65535,      ReadsUShort | ReadsUInt | kWritesUnsigned},
    {DataType::UInt24, 3,    Unsigned, 0,            16777215,   ReadsUInt | kWritesUnsigned},
    {DataType::UInt32, 4,    Unsigned, 0,            4294967295, ReadsInt | ReadsUInt | kWritesUnsigned},
    {DataType::Int8,   1,    Signed,   -128,         127,        ReadsShort | ReadsInt | ReadsChar |
                                                                 WritesInt | WritesChar},
    {DataType::Int16,  2,    Signed,   -32768,       32767,      ReadsShort | ReadsInt |
                                                                 WritesShort | WritesInt | WritesChar | WritesUChar},
    {DataType::Int24,  3,    Signed,   -8388608,     8388607,    ReadsInt | WritesShort | WritesInt | WritesChar},
    {DataType::Int32,  4,    Signed,   -2147483648., 2147483647, ReadsInt | WritesShort | WritesInt | WritesChar |
                                                                 WritesUShort | WritesUChar},
    {DataType::Float,  4,    Float,    -kFloatMax,   kFloatMax,  ReadsFloat | WritesFloat |
                                                                 WritesShort | WritesChar | WritesUChar},
    {DataType::Double, 8,    Double,   -kDoubleMax,  kDoubleMax, WritesFloat | WritesDouble |
                                                                 WritesShort | WritesChar | WritesUChar},
};
// clang-format on

const NumericType& FindNumericType(DataType code) {
    const auto* type = std::ranges::find(kNumericTypes, code, &NumericType::code);
    if (type == std::end(kNumericTypes)) throw std::invalid_argument("Not a numeric type");
    return *type;
}

}  // namespace

CNumericValueWrapper::CNumericValueWrapper(DataType type, IVirtualMemory& memory, int32_t parameterId)
    : CValueWrapper(type, memory, parameterId), numericType_(FindNumericType(type)) {
    constexpr uint8_t kZero[8] = {};
    SetOffset(memory.GetBuffer(false)->AppendBytes(kZero, numericType_.size));
}

void CNumericValueWrapper::RaiseOutOfRange() const {
    if (numericType_.form == Signed)
        throw std::range_error("Int32 used for Int24Parameters is bigger than INT24_MAX");
    const std::u16string message = text::Format(GetLanguageText(u"EDMERROR_ENGINEERING_VALUE_OUT_OF_RANGE"),
                                                numericType_.minimum, numericType_.maximum);
    throw std::range_error(text::ToUtf8(message));
}

void CNumericValueWrapper::Require(uint32_t operation) const {
    if (!(numericType_.operations & operation)) throw std::exception();
}

uint32_t CNumericValueWrapper::GetSize(uint16_t) const {
    return numericType_.size;
}

std::u16string CNumericValueWrapper::ToString(uint16_t) const {
    switch (numericType_.form) {
        case Unsigned:
            return CConversions::to_string(static_cast<uint32_t>(LoadInteger()));
        case Signed:
            return CConversions::to_string(static_cast<int32_t>(LoadInteger()));
        default:
            return CConversions::to_string(GetDouble());
    }
}

uint64_t CNumericValueWrapper::LoadBits() const {
    return GetMemory().GetBuffer(true)->ReadBits(GetOffset(), numericType_.size);
}

int64_t CNumericValueWrapper::LoadInteger() const {
    const uint64_t bits = LoadBits();
    if (numericType_.form == Unsigned) return static_cast<int64_t>(bits);
    const int unused = 64 - 8 * numericType_.size;
    return static_cast<int64_t>(bits << unused) >> unused;  // extends the sign
}

template <class Integer>
Integer CNumericValueWrapper::GetInteger(uint32_t operation) const {
    Require(operation);
    return static_cast<Integer>(LoadInteger());
}

int16_t CNumericValueWrapper::GetShort(uint16_t) const {
    return GetInteger<int16_t>(ReadsShort);
}
int32_t CNumericValueWrapper::GetInt(uint16_t) const {
    return GetInteger<int32_t>(ReadsInt);
}
int8_t CNumericValueWrapper::GetChar(uint16_t) const {
    return GetInteger<int8_t>(ReadsChar);
}
uint16_t CNumericValueWrapper::GetUShort(uint16_t) const {
    return GetInteger<uint16_t>(ReadsUShort);
}
uint32_t CNumericValueWrapper::GetUInt(uint16_t) const {
    return GetInteger<uint32_t>(ReadsUInt);
}
uint8_t CNumericValueWrapper::GetUChar(uint16_t) const {
    return GetInteger<uint8_t>(ReadsUChar);
}

double CNumericValueWrapper::GetDouble(uint16_t) const {
    switch (numericType_.form) {
        case Float:
            return std::bit_cast<float>(static_cast<uint32_t>(LoadBits()));
        case Double:
            return std::bit_cast<double>(LoadBits());
        default:
            return static_cast<double>(LoadInteger());
    }
}

float CNumericValueWrapper::GetFloat(uint16_t) const {
    Require(ReadsFloat);
    return std::bit_cast<float>(static_cast<uint32_t>(LoadBits()));
}

void CNumericValueWrapper::SetFloat(float value, uint16_t) {
    Require(WritesFloat);
    if (numericType_.form == Float)
        StoreReal(value);
    else
        StoreReal(static_cast<double>(value));
}

void CNumericValueWrapper::SetDouble(double value, uint16_t) {
    Require(WritesDouble);
    StoreReal(value);
}

void CNumericValueWrapper::SetShort(int16_t value, uint16_t) {
    SetInteger(WritesShort, value);
}
void CNumericValueWrapper::SetInt(int32_t value, uint16_t) {
    SetInteger(WritesInt, value);
}
void CNumericValueWrapper::SetChar(int8_t value, uint16_t) {
    SetInteger(WritesChar, value);
}
void CNumericValueWrapper::SetUShort(uint16_t value, uint16_t) {
    SetInteger(WritesUShort, value);
}
void CNumericValueWrapper::SetUInt(uint32_t value, uint16_t) {
    SetInteger(WritesUInt, value);
}
void CNumericValueWrapper::SetUChar(uint8_t value, uint16_t) {
    SetInteger(WritesUChar, value);
}

// Device methods rely on what becomes of an integer that the type doesn't hold: unsigned types ignore a
// negative one and refuse one that is too large, Int24 refuses both, the other signed types ignore one that
// is too large and keep the low bits of one that is too small.
void CNumericValueWrapper::SetInteger(uint32_t operation, int64_t value) {
    Require(operation);
    const auto number = static_cast<double>(value);
    if (!numericType_.Holds(number)) {
        if (numericType_.form == Unsigned && value < 0) return;
        if (numericType_.form == Unsigned || numericType_.size == 3) RaiseOutOfRange();
        if (value > 0) return;
        return StoreInteger(value);
    }
    SetNumber(number);
}

void CNumericValueWrapper::SetNumber(double value) {
    switch (numericType_.form) {
        case Float:
            return StoreReal(static_cast<float>(value));
        case Double:
            return StoreReal(value);
        default:
            return StoreInteger(static_cast<int64_t>(value));
    }
}

void CNumericValueWrapper::StoreInteger(int64_t value) {
    const ValueScope scope(GetMemory());
    const uint64_t bits = static_cast<uint64_t>(value) & ~uint64_t{0} >> (64 - 8 * numericType_.size);
    if (AddIfMissing() || bits != LoadBits()) Store(bits);
}

// Compared as numbers, so that NaN is written again each time.
template <class Real>
void CNumericValueWrapper::StoreReal(Real value) {
    const ValueScope scope(GetMemory());
    using Bits = std::conditional_t<sizeof(Real) == 4, uint32_t, uint64_t>;
    if (AddIfMissing() || value != std::bit_cast<Real>(static_cast<Bits>(LoadBits())))
        Store(std::bit_cast<Bits>(value));
}

void CNumericValueWrapper::Store(uint64_t bits) {
    GetMemory().GetBuffer(true)->WriteBits(bits, GetOffset(), numericType_.size);
    GetMemory().NotifyValueChanged(GetParameterId());
}
