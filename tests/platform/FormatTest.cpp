/*
 * Checks a printf-like formatter for UTF-16 templates. The template decides the layout, but each
 * argument is printed by its own type, so a letter that does not fit it cannot misread it.
 * Placeholders that cannot be filled stay in the result as they are, and the width and precision a
 * template may ask for are bounded.
 */
#include "platform/text/Format.h"

#include <cmath>
#include <limits>

#include "platform/text/Text.h"

namespace {

using text::Format;

TEST(Format, PrintsNumbersAsPrintfDoes) {
    // Infinity has no digits to fill with zeros, so %05g pads it with spaces.
    constexpr double kInfinity = std::numeric_limits<double>::infinity();
    // A precision sets the least number of digits and switches off zero padding: %5.3d turns -7
    // into "-007" and then " -007", while %05.3d gives 7 as "  007". Zero with precision 0 prints
    // nothing. A negative value in hexadecimal has the width of its own type: 8 digits for int, 16
    // for int64_t.
    const std::pair<std::u16string, std::u16string_view> cases[] = {
        {Format(u"[%04d-%02d-%02d %2d:%03d]", 2024, 3, 5, 9, 15), u"[2024-03-05  9:015]"},
        {Format(u"%d|%-5d|%5d|%05d|%+d|% d", -7, -7, -7, -7, 7, 7), u"-7|-7   |   -7|-0007|+7| 7"},
        {Format(u"%.3d|%5.3d|%05.3d|%.0d", 7, -7, 7, 0), u"007| -007|  007|"},
        {Format(u"%ld %lu %d", std::numeric_limits<int32_t>::min(), 4294967295u,
                std::numeric_limits<int64_t>::min()),
         u"-2147483648 4294967295 -9223372036854775808"},
        {Format(u"%x %X %04x %#x %x", -1, 0xBEEFu, 10, 10, int64_t{-1}),
         u"ffffffff BEEF 000a 0xa ffffffffffffffff"},
        {Format(u"%c%c", 65, 0x416), u"A\u0416"},
        {Format(u"%f|%01.2f|%8.1f|%-8.1f|%08.1f", 1.5, -0.001, 2.25, 2.25, -2.25),
         u"1.500000|-0.00|     2.2|2.2     |-00002.2"},
        {Format(u"%e|%.0e|%G|%g|%g", 12345.678, 5.0, 1e10, 0.0001, 1e-5),
         u"1.234568e+04|5e+00|1E+10|0.0001|1e-05"},
        {Format(u"%.18g|%.18g|%g", 0.1, 1.5, 1e100), u"0.100000000000000006|1.5|1e+100"},
        {Format(u"%#.0f|%#g|%#.3g|%#.0e", 5.0, 1.0, 1234.0, 5.0), u"5.|1.00000|1.23e+03|5.e+00"},
        {Format(u"%5f|%05g|%G", kInfinity, -kInfinity, std::nan("")), u"  inf| -inf|NAN"},
    };
    for (const auto& [result, expected] : cases)
        EXPECT_EQ(result, expected) << text::ToUtf8(result);
}

TEST(Format, TakesEachArgumentByItsOwnType) {
    EXPECT_EQ(Format(u"%s %s %s %s", -5, 4294967295u, 1234567.5, 0.1), u"-5 4294967295 1234567.5 0.1");
    // The letter d does not cut 2.5 to 2, and u does not wrap -1 to a large number.
    EXPECT_EQ(Format(u"%d %u %x", 2.5, -1, 1e-7), u"2.5 -1 1e-07");
    EXPECT_EQ(Format(u"%.1f|%g", 5, 7u), u"5.0|7");
    // For text, a precision counts only with %s, so %.1f leaves it whole, but a width holds for
    // other letters too and pads with spaces.
    EXPECT_EQ(Format(u"%d|%.1f|%05x", u"text", u"text", u"text"), u"text|text| text");
    EXPECT_EQ(Format(u"%.2s|%5s|%-5s|%s", u"abc", u"ab", u"ab", std::u16string(u"\u20AC")),
              u"ab|   ab|ab   |\u20AC");
}

TEST(Format, LeavesWhatItCannotFill) {
    EXPECT_EQ(Format(u"100%% %d %5.2f %s", 1), u"100% 1 %5.2f %s");
    // None of these forms is supported, so they stay as written and consume no argument.
    EXPECT_EQ(Format(u"%n %*d %1$s %q %", 1, 2), u"%n %*d %1$s %q %");
    // "%5" is not complete when the next percent sign comes, so it stays, and "%d" starts anew and
    // takes the 3.
    EXPECT_EQ(Format(u"%5%d %.", 3), u"%53 %.");
    // Inserted text is not searched for placeholders again.
    EXPECT_EQ(Format(u"%s", u"%s %n"), u"%s %n");
    EXPECT_EQ(Format(u"", 1), u"");
}

TEST(Format, BoundsWhatATemplateCanAskFor) {
    const std::u16string_view hostile[] = {u"%99999999999999999999d", u"%.2000000000d", u"%.2000000000f",
                                           u"%#.2000000000g", u"%-2000000000.2000000000s"};
    for (const std::u16string_view format : hostile) {
        EXPECT_LT(Format(format, 1).size(), 10000u);
        EXPECT_LT(Format(format, 1.7e308).size(), 10000u);
        EXPECT_LT(Format(format, u"x").size(), 10000u);
    }
    // The bound concerns what the template asks for, not the length of an argument: long text is
    // inserted in full.
    const std::u16string longText(100000, u'x');
    EXPECT_EQ(Format(u"<%s>", longText), u"<" + longText + u">");
}

}  // namespace
