// Text is UTF-16 in 16-bit units everywhere inside; UTF-8 only at the edge (files, terminal, what()).
#pragma once

#include <string>
#include <string_view>

namespace text {

std::string ToUtf8(std::u16string_view wide);      // a lone surrogate becomes U+FFFD
std::u16string FromUtf8(std::string_view narrow);  // so does every malformed byte

// The two units that a character beyond U+FFFF takes.
constexpr bool IsHighSurrogate(char32_t unit) {
    return unit >= 0xD800 && unit < 0xDC00;
}
constexpr bool IsLowSurrogate(char32_t unit) {
    return unit >= 0xDC00 && unit < 0xE000;
}

// Simple case mapping, one unit to one unit, whatever the process locale is.
char16_t ToLower(char16_t unit);
char16_t ToUpper(char16_t unit);
std::u16string ToLower(std::u16string_view text);
std::u16string ToUpper(std::u16string_view text);
bool EqualsIgnoringCase(std::u16string_view a, std::u16string_view b);

}  // namespace text
