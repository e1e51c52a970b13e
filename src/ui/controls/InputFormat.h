// What counts as a number in a field: by the format that the device gives for editing it, else by the type of
// the value. Limits are the validator's.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

class CInputFormat {
  public:
    // Both leave things as they are when they don't know the text.
    void SetValueType(std::u16string_view name);     // "EUInt8"
    void SetEditFormat(std::u16string_view format);  // "%8.3f", "%5d", "%4X"

    size_t GetDecimals() const { return mostDecimals_; }  // that the edit format names; else 0
    bool IsHexadecimal() const { return format_ == Format::Hexadecimal; }
    bool IsDecimal() const {  // "12.5"
        return format_ == Format::Float || (format_ == Format::None && type_ == Type::Float);
    }
    bool Accepts(std::u16string_view text) const;

  private:
    enum class Type { Unknown, Unsigned, Signed, Float };
    enum class Format { None, Float, Decimal, Hexadecimal };

    Type type_ = Type::Unknown;
    size_t longest_ = 0;  // text of that type
    Format format_ = Format::None;
    size_t mostDigits_ = 0;  // 0: any number
    size_t mostDecimals_ = 0;
};
