/*
 * Pins down exact results of the text helpers: conversion between UTF-8 and UTF-16, case mapping,
 * and the reading and truncation of numbers. The number readers return a value, the length
 * consumed and a range flag together, so a caller can go on behind the number, or tell by a length
 * of 0 that there was none. The tables hold inputs on both sides of the limits.
 */
#include "platform/text/Text.h"

#include <cmath>
#include <limits>

#include "platform/text/Numbers.h"

namespace {

using namespace std::string_literals;

using text::ParseDouble;
using text::ParseInt32;
using text::ParseUInt32;

TEST(Utf8, KeepsWhatIsWellFormed) {
    // These sit on the edges between one, two, three and four bytes and on both sides of the
    // surrogates. The s suffix keeps the NUL and the z after it.
    const std::u16string wide = u"a\u00FF\u07FF\u0800\uD7FF\uE000\uFFFD\U00010000\U0010FFFF\0z"s;
    EXPECT_EQ(text::ToUtf8(wide),
              "a\xC3\xBF\xDF\xBF\xE0\xA0\x80\xED\x9F\xBF\xEE\x80\x80\xEF\xBF\xBD"
              "\xF0\x90\x80\x80\xF4\x8F\xBF\xBF\0z"s);
    EXPECT_EQ(text::FromUtf8(text::ToUtf8(wide)), wide);
}

TEST(Utf8, ReplacesWhatIsMalformed) {
    EXPECT_EQ(text::ToUtf8(u"a\xD800z\xDC00"), "a\xEF\xBF\xBDz\xEF\xBF\xBD");
    // Each byte that fits nowhere gives its own U+FFFD, so E2 82 without its third byte gives two,
    // and a z that follows is kept.
    const std::pair<std::string_view, std::u16string_view> cases[] = {
        {"a\x80z", u"a\uFFFDz"},                            // continues nothing
        {"\xC0\xAF", u"\uFFFD\uFFFD"},                      // a slash in disguise
        {"\xE0\x80\xAF", u"\uFFFD\uFFFD\uFFFD"},            // the same, longer
        {"\xED\xA0\x80", u"\uFFFD\uFFFD\uFFFD"},            // a surrogate
        {"\xF4\x90\x80\x80", u"\uFFFD\uFFFD\uFFFD\uFFFD"},  // beyond the last character
        {"\xE2\x82", u"\uFFFD\uFFFD"},                      // cut off
        {"\xE2\x82z", u"\uFFFD\uFFFDz"},
        {"\xFFz", u"\uFFFDz"},
    };
    for (const auto& [narrow, wide] : cases)
        EXPECT_EQ(text::FromUtf8(narrow), wide);
}

TEST(LetterCase, MapsUnitByUnit) {
    // U+00D7 lies among the capitals but has no small form. U+10400 has one, yet it takes two
    // units and is left as it is.
    EXPECT_EQ(text::ToLower(u"ABZ[\u00C4\u00D7\u0416\U00010400"), u"abz[\u00E4\u00D7\u0436\U00010400");
    // U+00DF would need two letters as a capital, so it stays and the length does not change.
    EXPECT_EQ(text::ToUpper(u"abz{\u00E4\u00F7\u0436\u00DF"), u"ABZ{\u00C4\u00F7\u0416\u00DF");
    EXPECT_TRUE(text::EqualsIgnoringCase(u"Stra\u00DFe \u00C4", u"sTRA\u00DFE \u00E4"));
    EXPECT_FALSE(text::EqualsIgnoringCase(u"abc", u"ab"));
    // The two differ by 0x20, as A and a do, but are no letters.
    EXPECT_FALSE(text::EqualsIgnoringCase(u"@", u"`"));
}

TEST(Numbers, ReadsIntegersAsStrtolDoes) {
    struct Case {
        std::u16string_view text;
        int radix;
        int32_t value;
        size_t length;
        bool outOfRange = false;
    };
    constexpr int32_t kMin = std::numeric_limits<int32_t>::min();
    constexpr int32_t kMax = std::numeric_limits<int32_t>::max();
    // length includes blanks and sign: four blanks, the minus and two digits make 7. Digits beyond
    // the range are still consumed, so the long row of nines gives the largest value, length 26
    // and the flag. A 0x without a hex digit behind it is just the 0, length 1. Radix 0 goes by
    // the prefix; 1 and 37 read nothing.
    const Case cases[] = {
        {u" \t\r\n-12 ", 10, -12, 7},
        {u"+7x", 10, 7, 2},
        {u"0x1F", 16, 31, 4},
        {u"1f", 16, 31, 2},
        {u"-0X1f", 0, -31, 5},
        {u"017", 0, 15, 3},
        {u"19", 0, 19, 2},
        {u"0xg", 16, 0, 1},
        {u"0x", 0, 0, 1},
        {u"z", 36, 35, 1},
        {u"12", 2, 1, 1},
        {u"2147483647", 10, kMax, 10},
        {u"2147483648", 10, kMax, 10, true},
        {u"-2147483648", 10, kMin, 11},
        {u"-2147483649", 10, kMin, 11, true},
        {u"99999999999999999999999999", 10, kMax, 26, true},
        {u"", 10, 0, 0},
        {u"  ", 10, 0, 0},
        {u" -", 10, 0, 0},
        {u"- 1", 10, 0, 0},
        {u"\u0661", 10, 0, 0},
        {u"1", 37, 0, 0},
        {u"1", 1, 0, 0},
    };
    for (const Case& c : cases) {
        const auto number = ParseInt32(c.text, c.radix);
        EXPECT_EQ(number.value, c.value) << text::ToUtf8(c.text);
        EXPECT_EQ(number.length, c.length) << text::ToUtf8(c.text);
        EXPECT_EQ(number.outOfRange, c.outOfRange) << text::ToUtf8(c.text);
    }

    EXPECT_EQ(ParseUInt32(u"4294967295", 10).value, 4294967295);
    EXPECT_FALSE(ParseUInt32(u"4294967295", 10).outOfRange);
    EXPECT_TRUE(ParseUInt32(u"4294967296", 10).outOfRange);
    EXPECT_EQ(ParseUInt32(u"-1", 10).value, 4294967295);
}

TEST(Numbers, ReadsDecimalFloatsOnly) {
    constexpr double kInfinity = std::numeric_limits<double>::infinity();
    struct Case {
        std::u16string_view text;
        double value;
        size_t length;
        bool outOfRange = false;
    };
    // An exponent counts only with digits, so 1e stops at length 1. 1e-400 falls to 0 with the
    // flag; 0e-999 is a true 0 without it, and 4.9e-324 still fits as the smallest positive
    // double.
    const Case cases[] = {
        {u" -1.5e2x", -150, 7},
        {u".5", 0.5, 2},
        {u"5.", 5, 2},
        {u"1,5", 1, 1},
        {u"1e", 1, 1},
        {u"1e+", 1, 1},
        {u"0x10", 0, 1},
        {u"0.1", 0.1, 3},
        {u"1e400", kInfinity, 5, true},
        {u"-1e400", -kInfinity, 6, true},
        {u"1e-400", 0, 6, true},
        {u"4.9e-324", 4.9e-324, 8},
        {u"0e-999", 0, 6},
        {u"nan", 0, 0},
        {u"inf", 0, 0},
        {u".", 0, 0},
        {u"e5", 0, 0},
        {u"", 0, 0},
        {u"-", 0, 0},
    };
    for (const Case& c : cases) {
        const auto number = ParseDouble(c.text);
        EXPECT_EQ(number.value, c.value) << text::ToUtf8(c.text);
        EXPECT_EQ(number.length, c.length) << text::ToUtf8(c.text);
        EXPECT_EQ(number.outOfRange, c.outOfRange) << text::ToUtf8(c.text);
    }
}

TEST(Numbers, TruncatesEveryDouble) {
    constexpr double kInfinity = std::numeric_limits<double>::infinity();
    EXPECT_EQ(text::TruncateToInt32(-1.9), -1);
    // The 32-bit form keeps the low 32 bits: -4294967297 is -2^32 - 1, which leaves -1, and 1e300
    // is a multiple of 2^32, which leaves 0.
    EXPECT_EQ(text::TruncateToInt32(4294967295.0), -1);
    EXPECT_EQ(text::TruncateToInt32(-4294967297.5), -1);
    EXPECT_EQ(text::TruncateToInt32(1e300), 0);
    EXPECT_EQ(text::TruncateToInt32(kInfinity), 0);
    EXPECT_EQ(text::TruncateToInt32(std::nan("")), 0);
    EXPECT_EQ(text::TruncateToInt64(-1.9), -1);
    // The 64-bit form stops at its limits instead of wrapping.
    EXPECT_EQ(text::TruncateToInt64(9223372036854775808.0), std::numeric_limits<int64_t>::max());
    EXPECT_EQ(text::TruncateToInt64(-kInfinity), std::numeric_limits<int64_t>::min());
    EXPECT_EQ(text::TruncateToInt64(std::nan("")), 0);
}

}  // namespace
