// Typed access to one parameter's value in the buffers of its memory.
//
// Getters see an open edit (the working copy). Setters skip a value that is there already, write exactly the
// value's size and tell the memory. What a wrapper doesn't support raises a plain std::exception.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

class CBinaryBuffer;
class IVirtualMemory;

// What a parameter's value is. The user interface and stored texts know the types by these numbers.
enum class DataType {
    UInt8 = 10,
    UInt16 = 11,
    UInt24 = 12,
    UInt32 = 13,
    Int8 = 18,
    Int16 = 19,
    Int24 = 20,
    Int32 = 21,
    Index8 = 40,
    Index16 = 41,
    Index24 = 42,
    Index32 = 43,
    Float = 50,
    Double = 51,
    Enum8 = 60,  // the types from here on are not numeric
    Enum16 = 61,
    Enum24 = 62,
    Enum32 = 63,
    BitEnum8 = 70,
    BitEnum16 = 71,
    BitEnum24 = 72,
    BitEnum32 = 73,
    PackedAscii = 80,
    Ascii = 81,
    BitString = 82,
    OctetString = 83,
    Date = 90,
};

// Types that people and documents treat alike, whatever their width is.
enum class DataFamily { Integer, Index, Float, Enumeration, BitEnumeration, Text, Date, Custom };

constexpr DataFamily FamilyOf(DataType type) {
    const auto isFrom = [type](DataType first, DataType last) { return type >= first && type <= last; };
    if (isFrom(DataType::UInt8, DataType::Int32)) return DataFamily::Integer;
    if (isFrom(DataType::Index8, DataType::Index32)) return DataFamily::Index;
    if (isFrom(DataType::Float, DataType::Double)) return DataFamily::Float;
    if (isFrom(DataType::Enum8, DataType::Enum32)) return DataFamily::Enumeration;
    if (isFrom(DataType::BitEnum8, DataType::BitEnum32)) return DataFamily::BitEnumeration;
    if (isFrom(DataType::PackedAscii, DataType::OctetString)) return DataFamily::Text;
    return type == DataType::Date ? DataFamily::Date : DataFamily::Custom;
}

class CValueWrapper {
  public:
    // The only element index in use: the whole value.
    static constexpr uint16_t Whole = 0xFFFF;

    CValueWrapper(DataType type, IVirtualMemory& memory, int32_t parameterId);
    virtual ~CValueWrapper() = default;
    CValueWrapper(const CValueWrapper&) = delete;
    CValueWrapper& operator=(const CValueWrapper&) = delete;

    // The bytes in the main buffer; raises the buffer's read error when it doesn't hold all of them.
    virtual std::span<const uint8_t> GetRawData(uint16_t index = Whole) const;
    // Into both buffers, without a notification. An open edit stays, over the new value.
    virtual void SetRawData(std::span<const uint8_t> bytes, uint16_t index = Whole);
    // An older data set can end before this value.
    bool IsMissing() const;
    // Whether the main buffer holds exactly these bytes; false when it doesn't hold all of the value.
    bool HasRawData(std::span<const uint8_t> bytes) const;

    virtual std::u16string ToString(uint16_t index = Whole) const;
    virtual void SetString(std::u16string_view text, uint16_t index = Whole);

    virtual int16_t GetShort(uint16_t index = Whole) const;
    virtual int32_t GetInt(uint16_t index = Whole) const;
    virtual int8_t GetChar(uint16_t index = Whole) const;
    virtual uint16_t GetUShort(uint16_t index = Whole) const;
    virtual uint32_t GetUInt(uint16_t index = Whole) const;
    virtual uint8_t GetUChar(uint16_t index = Whole) const;
    virtual double GetDouble(uint16_t index = Whole) const;
    virtual float GetFloat(uint16_t index = Whole) const;
    virtual void SetFloat(float value, uint16_t index = Whole);
    virtual void SetDouble(double value, uint16_t index = Whole);
    virtual void SetShort(int16_t value, uint16_t index = Whole);
    virtual void SetInt(int32_t value, uint16_t index = Whole);
    virtual void SetChar(int8_t value, uint16_t index = Whole);
    virtual void SetUShort(uint16_t value, uint16_t index = Whole);
    virtual void SetUInt(uint32_t value, uint16_t index = Whole);
    virtual void SetUChar(uint8_t value, uint16_t index = Whole);

    virtual void SetDay(uint8_t day, uint16_t index = Whole);
    virtual uint8_t GetDay(uint16_t index = Whole) const;
    virtual void SetMonth(uint8_t month, uint16_t index = Whole);
    virtual uint8_t GetMonth(uint16_t index = Whole) const;
    virtual void SetYear(int16_t year, uint16_t index = Whole);
    virtual int16_t GetYear(uint16_t index = Whole) const;

    // Comparisons of raw bytes: missing on both sides is equal, missing on one side is different.
    virtual bool IsEqual(const CValueWrapper& other) const;
    virtual bool EqualsWorkingCopy() const;
    virtual bool IsEqualToBuffer(const CBinaryBuffer& buffer) const;
    virtual bool IsNumeric() const;
    virtual uint32_t GetSize(uint16_t index = Whole) const;
    virtual void CopyWorkingToMain();
    virtual void CopyMainToWorking();
    // The value's bytes in another copy of the buffer.
    void CopyToWorking(const CBinaryBuffer& source);
    void CopyToMain(const CBinaryBuffer& source);

    DataType GetType() const { return type_; }

  protected:
    void SetOffset(uint32_t offset) { offset_ = offset; }  // once, when the value's bytes are reserved
    std::span<const uint8_t> FindIn(const CBinaryBuffer& buffer) const;  // empty: not wholly there
    // Before a write; true: it was missing. Both buffers get it and all that lies before it, as it was in the
    // beginning, so that only what is then written counts as an edit.
    bool AddIfMissing();
    uint32_t GetOffset() const { return offset_; }
    IVirtualMemory& GetMemory() const { return memory_; }
    int32_t GetParameterId() const { return parameterId_; }

  private:
    DataType type_;
    uint32_t offset_ = 0;
    int32_t parameterId_;
    IVirtualMemory& memory_;
};
