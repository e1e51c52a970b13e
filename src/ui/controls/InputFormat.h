// Which characters a number may be typed with: by the type of the value, or by the format that the device
// gives for editing it.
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
    bool IsHexadecimal() const { return kind_ == Kind::Hexadecimal; }
    bool Accepts(std::u16string_view text) const;
    // Whether the character may be typed there, though the number isn't complete yet.
    bool AcceptsTyping(std::u16string_view text, size_t position, char16_t character) const;

  private:
    enum class Kind { Nothing, Unsigned, Signed, AnyFloat, Float, Decimal, Hexadecimal };

    Kind kind_ = Kind::Nothing;
    bool mayBeNegative_ = false;
    bool mayHaveExponent_ = false;
    size_t longest_ = 0;     // of the text; 0 with an edit format
    size_t mostDigits_ = 0;  // 0: any number
    size_t mostDecimals_ = 0;
};
