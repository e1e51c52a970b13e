/*
 * Reads integers and decimal numbers from UTF-16 text and narrows doubles to integers. ReadStart
 * takes white space and a sign for both kinds of parser. ReadInteger then collects a magnitude
 * that saturates, which ParseInt32 and ParseUInt32 fit into their own ranges. ParseDouble finds
 * the extent of the number itself and leaves only the conversion to strtod_l.
 */
#include "platform/text/Numbers.h"

#include <locale.h>
#include <stdlib.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <string>

namespace text {

namespace {

constexpr bool IsDigit(char16_t unit) {
    return unit >= u'0' && unit <= u'9';
}

// What stands before the digits of any number.
struct Start {
    size_t length = 0;
    bool negative = false;
};

// At most one sign is taken and nothing may stand between it and the digits, so "- 5" holds no
// number.
Start ReadStart(std::u16string_view text) {
    Start start;
    while (start.length < text.size() &&
           (text[start.length] == u' ' || (text[start.length] >= u'\t' && text[start.length] <= u'\r')))
        ++start.length;
    if (start.length < text.size() && (text[start.length] == u'-' || text[start.length] == u'+'))
        start.negative = text[start.length++] == u'-';
    return start;
}

struct Integer {
    uint64_t magnitude = 0;  // beyond 32 bits it only says "too large"
    size_t length = 0;
    bool negative = false;
};

Integer ReadInteger(std::u16string_view text, int radix) {
    // Larger than any digit in radix 36, so it ends the digit loop for every radix. Reading past
    // the end gives it too.
    constexpr int kNoDigit = 36;
    const auto digit = [&](size_t at) -> int {
        const char16_t unit = at < text.size() ? text[at] : u'\0';
        if (IsDigit(unit)) return unit - u'0';
        const char16_t letter = unit | 0x20;
        return letter >= u'a' && letter <= u'z' ? letter - u'a' + 10 : kNoDigit;
    };

    const Start start = ReadStart(text);
    size_t at = start.length;
    const bool zeroFirst = digit(at) == 0;
    // "0x" is a prefix only when a hexadecimal digit follows. Otherwise "0xg" is the number 0 with
    // length 1.
    if ((radix == 0 || radix == 16) && zeroFirst && digit(at + 1) == 33 /* x */ && digit(at + 2) < 16) {
        radix = 16;
        at += 2;
    } else if (radix == 0) {
        // The zero isn't skipped: it counts as a digit, so a lone "0" is still a number.
        radix = zeroFirst ? 8 : 10;
    }
    if (radix < 2 || radix > 36) return {};

    // Above every 32-bit value, yet small enough that multiplying by 36 can't overflow. Once
    // reached, it stays, while the loop goes on to find the length.
    constexpr uint64_t kTooLarge = uint64_t{1} << 33;
    const size_t first = at;
    uint64_t magnitude = 0;
    for (; digit(at) < radix; ++at)
        magnitude = std::min(magnitude * radix + digit(at), kTooLarge);
    // Without digits the length is 0, even if white space or a sign was read.
    return at == first ? Integer{} : Integer{magnitude, at, start.negative};
}

}  // namespace

ParsedNumber<int32_t> ParseInt32(std::u16string_view text, int radix) {
    const Integer number = ReadInteger(text, radix);
    const int64_t value =
        number.negative ? -static_cast<int64_t>(number.magnitude) : static_cast<int64_t>(number.magnitude);
    // "2147483648" gives 2147483647 and counts as out of range; "-2147483648" fits exactly.
    const int64_t nearest =
        std::clamp<int64_t>(value, std::numeric_limits<int32_t>::min(), std::numeric_limits<int32_t>::max());
    return {static_cast<int32_t>(nearest), number.length, nearest != value};
}

ParsedNumber<uint32_t> ParseUInt32(std::u16string_view text, int radix) {
    const Integer number = ReadInteger(text, radix);
    constexpr uint32_t kMax = std::numeric_limits<uint32_t>::max();
    // The magnitude is tested before the sign: "-1" wraps to 4294967295 and is in range,
    // "-4294967296" is not.
    if (number.magnitude > kMax) return {kMax, number.length, true};
    const auto value = static_cast<uint32_t>(number.magnitude);
    return {number.negative ? 0 - value : value, number.length, false};
}

ParsedNumber<double> ParseDouble(std::u16string_view text) {
    const auto skipDigits = [&](size_t at) {
        while (at < text.size() && IsDigit(text[at]))
            ++at;
        return at;
    };
    const Start start = ReadStart(text);
    size_t end = skipDigits(start.length);
    // Counts digits on both sides of the point, so "5." and ".5" are numbers and "." is not.
    size_t digits = end - start.length;
    if (end < text.size() && text[end] == u'.') {
        const size_t fraction = end + 1;
        digits += skipDigits(fraction) - fraction;
        end = skipDigits(fraction);
    }
    if (digits == 0) return {};
    const std::u16string_view mantissa = text.substr(start.length, end - start.length);
    if (end < text.size() && (text[end] == u'e' || text[end] == u'E')) {
        const size_t sign = end + 1;
        const size_t exponent =
            sign < text.size() && (text[sign] == u'-' || text[sign] == u'+') ? sign + 1 : sign;
        // An exponent counts only with a digit in it: "2e+" is read as 2 with length 1.
        if (skipDigits(exponent) > exponent) end = skipDigits(exponent);
    }

    // Made once and kept, so that the point is "." whatever the process locale says.
    static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
    const std::string number(text.begin() + static_cast<ptrdiff_t>(start.length),
                             text.begin() + static_cast<ptrdiff_t>(end));
    const double value = strtod_l(number.c_str(), nullptr, plain);
    // "1e-400" comes out as 0 although its mantissa isn't, so it is out of range. The exponent is
    // left out of this test because "0e5" really is 0.
    const bool vanished = value == 0 && mantissa.find_first_of(u"123456789") != mantissa.npos;
    return {start.negative ? -value : value, end, std::isinf(value) || vanished};
}

int32_t TruncateToInt32(double value) {
    if (!std::isfinite(value)) return 0;
    // fmod is exact and leaves less than 2 to the 32nd, which fits int64_t; the last cast keeps
    // the low 32 bits. 4294967297.0 gives 1 and 3000000000.0 gives -1294967296.
    const double low = std::fmod(std::trunc(value), 4294967296.0);
    return static_cast<int32_t>(static_cast<int64_t>(low));
}

int64_t TruncateToInt64(double value) {
    constexpr double kLimit = 9223372036854775808.0;  // 2 to the 63rd, the first one too large
    // NaN has to go first: it fails both comparisons below and would reach a cast that is
    // undefined for it.
    if (std::isnan(value)) return 0;
    if (value >= kLimit) return std::numeric_limits<int64_t>::max();
    // The lower limit itself is a double and fits, so the test is "<" here but ">=" above.
    if (value < -kLimit) return std::numeric_limits<int64_t>::min();
    return static_cast<int64_t>(value);
}

}  // namespace text
