/*
 * Checks which texts an input field takes for a value type and an edit format. Each row of a table
 * sets up a fresh CInputFormat and lists texts it must accept and others it must refuse.
 */
#include "ui/controls/InputFormat.h"

#include "platform/text/Text.h"

namespace {

TEST(InputFormat, AcceptsOnlyWholeNumbersOfItsKind) {
    // With %5.2f, 12345.67 passes, but 123456 has too many digits before the point and 1.234 too
    // many behind it. %s and %.2d leave EUInt8 its three digits.
    const struct {
        std::u16string_view type, format;
        std::vector<std::u16string_view> numbers, others;
    } cases[] = {
        {u"EUInt8", u"", {u"123"}, {u"", u"1000", u"-55", u"12.5", u"1,5", u"12a"}},
        {u"EInt16", u"", {u"-550", u"7"}, {u"-", u"5-5", u"5.0"}},
        {u"EFloat",
         u"",
         {u"-1.5e-3", u"2E+10", u".5", u"7."},
         {u"", u"-", u".", u"1,5", u"1.5x", u"1e", u"1.2.3"}},
        {u"EFloat", u"%5.2f", {u"12345.67", u"1e-12"}, {u"123456", u"1.234", u"e5"}},
        {u"EUInt16", u"%2d", {u"12"}, {u"123", u"1.2"}},
        {u"EUInt16", u"%4X", {u"1aF0"}, {u"", u"1aF07", u"g1", u"-1"}},
        {u"EUInt8", u"%s", {u"123"}, {u"1234"}},
        {u"EUInt8", u"%.2d", {u"123"}, {u"1234"}},
        {u"EAscii", u"", {u"anything"}, {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(text::ToUtf8(c.type) + " " + text::ToUtf8(c.format));
        CInputFormat format;
        format.SetEditFormat(c.format);
        format.SetValueType(c.type);
        for (const std::u16string_view text : c.numbers)
            EXPECT_TRUE(format.Accepts(text)) << text::ToUtf8(text);
        for (const std::u16string_view text : c.others)
            EXPECT_FALSE(format.Accepts(text)) << text::ToUtf8(text);
    }
}

}  // namespace
