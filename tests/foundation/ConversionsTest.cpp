/*
 * Tests the conversions between text and numbers, booleans and bytes, and the buffer that is
 * filled from hexadecimal text. Parse turns either the value or the refusal into a string, so one
 * table can hold both for several parsers. The rows sit mostly at the edges: blanks, signs,
 * prefixes, and the first number that no longer fits a width.
 */
#include "foundation/Conversions.h"

#include "foundation/BinaryData.h"
#include "platform/text/Text.h"

namespace {

constexpr char kEmpty[] = "Input is empty";
constexpr char kFormat[] = "Input format is not valid";
constexpr char kRange[] = "Value is out of range";

// The number as text, or why it was refused.
template <class Parser, class... Radix>
std::string Parse(const Parser& parser, std::u16string_view text, Radix... radix) {
    try {
        // The pack is empty for parsers that take text alone, so those with and without a radix
        // share this helper.
        return std::to_string(parser(text, radix...));
    } catch (const std::exception& error) {
        return error.what();
    }
}

TEST(Conversions, ParseIntegersInFixedWidths) {
    const struct {
        std::u16string_view text;
        int radix;
        // The widths are fixed at 32, 32, 16 and 8 bits whatever the platform's long is:
        // 2147483648 is one too many for to_long but fits to_ulong, 65536 is one too many for
        // to_ushort, and 256 for to_byte. Leading blanks are skipped but trailing ones refused. A
        // minus sign is a matter of format, not range, for the unsigned parsers. Radix 0 goes by
        // the prefix, so "0x10" is 16 there and malformed with radix 10.
        std::string asLong, asULong, asUShort, asByte;
    } cases[] = {
        {u"255", 10, "255", "255", "255", "255"},
        {u" 12", 10, "12", "12", "12", "12"},
        {u"12 ", 10, kFormat, kFormat, kFormat, kFormat},
        {u"", 10, kEmpty, kEmpty, kEmpty, kEmpty},
        {u"-1", 10, "-1", kFormat, kFormat, kFormat},
        {u" -1", 10, "-1", kFormat, kFormat, kFormat},
        {u"256", 10, "256", "256", "256", kRange},
        {u"65536", 10, "65536", "65536", kRange, kRange},
        {u"2147483648", 10, kRange, "2147483648", kRange, kRange},
        {u"4294967296", 10, kRange, kRange, kRange, kRange},
        {u"FF", 16, "255", "255", "255", "255"},
        {u"0x10", 0, "16", "16", "16", "16"},
        {u"0x10", 10, kFormat, kFormat, kFormat, kFormat},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(text::ToUtf8(c.text));
        EXPECT_EQ(Parse(CConversions::to_long, c.text, c.radix), c.asLong);
        EXPECT_EQ(Parse(CConversions::to_ulong, c.text, c.radix), c.asULong);
        EXPECT_EQ(Parse(CConversions::to_ushort, c.text, c.radix), c.asUShort);
        EXPECT_EQ(Parse(CConversions::to_byte, c.text, c.radix), c.asByte);
    }
}

TEST(Conversions, ParseWholeNumbersOf64Bits) {
    const struct {
        std::u16string_view text;
        // These parsers differ from the narrower ones: blanks are allowed at both ends, blanks
        // alone count as empty, and a number that doesn't fit is reported as bad format, not as
        // out of range. 9223372036854775808 is 2 to the power of 63, one above the signed maximum,
        // so just the unsigned parser takes it. A lone "-" gives 0 when signed.
        std::string asInt64, asUInt64;
    } cases[] = {
        {u" 42\t", "42", "42"},
        {u"+7", "7", "7"},
        {u"-1", "-1", kFormat},
        {u" -1", "-1", kFormat},
        {u"-", "0", kFormat},
        {u"4 2", kFormat, kFormat},
        {u"0x10", kFormat, kFormat},
        {u" ", kEmpty, kEmpty},
        {u"-9223372036854775808", "-9223372036854775808", kFormat},
        {u"9223372036854775808", kFormat, "9223372036854775808"},
        {u"18446744073709551615", kFormat, "18446744073709551615"},
        {u"18446744073709551616", kFormat, kFormat},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(text::ToUtf8(c.text));
        EXPECT_EQ(Parse(CConversions::to_int64, c.text), c.asInt64);
        EXPECT_EQ(Parse(CConversions::to_uint64, c.text), c.asUInt64);
    }
}

TEST(Conversions, ParseDoublesAndBooleans) {
    EXPECT_EQ(CConversions::to_double(u" -1.5e3"), -1500.0);
    // The decimal sign is the point, and "nan" is refused although it names a floating-point
    // value. Too large an exponent is out of range, not infinity.
    EXPECT_EQ(Parse(CConversions::to_double, u"1,5"), kFormat);
    EXPECT_EQ(Parse(CConversions::to_double, u"nan"), kFormat);
    EXPECT_EQ(Parse(CConversions::to_double, u"1e999"), kRange);
    EXPECT_EQ(Parse(CConversions::to_double, u""), kEmpty);

    for (const char16_t* yes : {u"1", u"true"})
        EXPECT_TRUE(CConversions::to_bool(yes));
    // Empty text means false here, while the number parsers refuse it.
    for (const char16_t* no : {u"0", u"false", u""})
        EXPECT_FALSE(CConversions::to_bool(no));
    EXPECT_EQ(Parse(CConversions::to_bool, u"TRUE"), kFormat);
}

TEST(Conversions, PrintValuesByTheirOwnType) {
    EXPECT_EQ(CConversions::to_string(true), u"1");
    EXPECT_EQ(CConversions::to_string(VARIANT_TRUE), u"VARIANT_TRUE");
    // VARIANT_TRUE is -1, so a VARIANT_BOOL of 1 doesn't equal it and is printed as false. Plain
    // bool has its own form, "1".
    EXPECT_EQ(CConversions::to_string(VARIANT_BOOL{1}), u"VARIANT_FALSE");
    // An error code is printed as a signed 32-bit number: 0x8007000E gives -2147024882.
    EXPECT_EQ(CConversions::to_string(E_OUTOFMEMORY), u"-2147024882");
    EXPECT_EQ(CConversions::to_string(4294967295u), u"4294967295");
    EXPECT_EQ(CConversions::to_string(std::numeric_limits<int64_t>::min()), u"-9223372036854775808");
    EXPECT_EQ(CConversions::to_string(std::numeric_limits<uint64_t>::max()), u"18446744073709551615");
    // A char is printed as its signed value and not as a character, while uint8_t keeps 255.
    EXPECT_EQ(CConversions::to_string('\xFF'), u"-1");
    EXPECT_EQ(CConversions::to_string(uint8_t{255}), u"255");
    // Doubles get 18 significant digits without trailing zeros: 0.1 shows its binary rounding, 1.5
    // stays short, and 1e300 switches to an exponent.
    EXPECT_EQ(CConversions::to_string(0.1), u"0.100000000000000006");
    EXPECT_EQ(CConversions::to_string(1.5), u"1.5");
    EXPECT_EQ(CConversions::to_string(1e300), u"1.00000000000000005e+300");
}

TEST(Conversions, BytesAreHexadecimalText) {
    const uint8_t bytes[] = {0x0A, 0xFF};
    EXPECT_EQ(CConversions::to_hex_string(bytes, 2), u"0AFF");
    // No pointer with no size is empty text. A size without a pointer, or a pointer with size 0,
    // is refused.
    EXPECT_EQ(CConversions::to_hex_string(nullptr, 0), u"");
    EXPECT_THROW(CConversions::to_hex_string(nullptr, 3), std::invalid_argument);
    EXPECT_THROW(CConversions::to_hex_string(bytes, 0), std::invalid_argument);

    // With the flag set, blanks between the bytes are skipped; small letters are read like
    // capitals.
    EXPECT_THAT(CConversions::to_byte_array(u"0a FF", true), testing::ElementsAre(0x0A, 0xFF));
    EXPECT_THROW(CConversions::to_byte_array(u"0A FF", false), std::invalid_argument);
    // Each is two characters long, so the length is right and the digits themselves must be
    // checked. Signs, a leading blank and a bare prefix, which number parsers of the C library
    // tolerate, have to be refused too. The exception type differs from that for the blank above.
    for (const char16_t* malformed : {u"0G", u"-1", u" A", u"+1", u"0x"})
        EXPECT_THROW(CConversions::to_byte_array(malformed, false), std::runtime_error);
}

TEST(BinaryData, IsFilledFromTextAndReadWithinItsBounds) {
    CBinaryData data;
    data.SetFromHexString(u"01 02 03", true);
    ASSERT_EQ(data.GetSize(), 3u);
    EXPECT_EQ(*data[2], 3);
    // The source lies inside the buffer that is being replaced, so the bytes must be copied before
    // the old ones go. 01 02 03 becomes 02 03; index 1 is then 3 and index 2 is out of bounds.
    data.Set(data[1], 2);  // from its own bytes
    EXPECT_EQ(*data[1], 3);
    EXPECT_THROW(data[2], std::invalid_argument);
    // Without a pointer the size is ignored and the data becomes empty.
    data.Set(nullptr, 5);
    EXPECT_EQ(data.GetSize(), 0u);
}

}  // namespace
