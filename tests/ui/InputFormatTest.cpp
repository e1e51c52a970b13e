#include "ui/controls/InputFormat.h"

#include "platform/text/Text.h"

namespace {

TEST(InputFormat, TakesOnlyCharactersThatSuitTheNumber) {
    const struct {
        std::u16string_view type, format, typed, taken;
    } cases[] = {
        {u"EUInt8", u"", u"-12a34", u"123"},
        {u"EInt16", u"", u"--5-5.0", u"-550"},
        {u"EFloat", u"", u"x-1.5e-3", u"-1.5e-3"},
        {u"EFloat", u"%5.2f", u"1234567.891", u"12345.89"},
        {u"EFloat", u"%5.2f", u"1e-123", u"1e-12"},
        {u"EFloat", u"%f", u"-.5", u"-.5"},
        {u"EUInt16", u"%2d", u"123", u"12"},
        {u"EUInt16", u"%4X", u"g1aF07", u"1aF0"},
        {u"EUInt8", u"%s", u"1234", u"123"},
        {u"EUInt8", u"%.2d", u"1234", u"123"},
        {u"EAscii", u"", u"1", u""},
    };
    for (const auto& c : cases) {
        CInputFormat format;
        format.SetEditFormat(c.format);
        format.SetValueType(c.type);
        std::u16string text;
        for (const char16_t character : c.typed)
            if (format.AcceptsTyping(text, text.size(), character)) text += character;
        EXPECT_EQ(text, c.taken) << text::ToUtf8(c.type) << " " << text::ToUtf8(c.format);
    }
}

}  // namespace
