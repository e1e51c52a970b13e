// Numbers from text by the rules of strtol and strtod, but in fixed widths and whatever the process locale
// is.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

namespace text {

template <class Number>
struct ParsedNumber {
    Number value = 0;
    size_t length = 0;        // characters used, leading white space included; 0: there is no number
    bool outOfRange = false;  // value then holds the nearest limit; a double: infinity or 0
};

// radix 2 to 36, or 0: the prefix decides (0x hexadecimal, 0 octal, else decimal).
ParsedNumber<int32_t> ParseInt32(std::u16string_view text, int radix);
ParsedNumber<uint32_t> ParseUInt32(std::u16string_view text, int radix);  // a minus wraps, as in C
ParsedNumber<double> ParseDouble(std::u16string_view text);  // decimal only: no hex, "nan" or "inf"

// Conversions that are defined for every double: NaN gives 0, what doesn't fit keeps its low bits.
int32_t TruncateToInt32(double value);
int64_t TruncateToInt64(double value);  // saturates beyond 64 bits

}  // namespace text
