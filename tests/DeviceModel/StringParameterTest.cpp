/*
 * Checks how string parameters turn text into the bytes of a fixed field and back. A user's entry
 * goes through SetFromEngineeringValue, which validates it and reports an error text; a program's
 * text goes through the value wrapper and is cut to fit; the device's bytes are taken as they
 * come. The fields lie in one buffer in the order of their creation, so the tests can compare it
 * as a whole.
 */
#include "DeviceModel/parameters/StringParameter.h"

#include "DeviceModel/TestMemory.h"
#include "platform/text/Format.h"

namespace {

using StringParameterTest = MemoryTest;

TEST_F(StringParameterTest, EntriesAreStoredAsTheDeviceWantsThem) {
    struct Case {
        DataType dataType;
        // Counted in characters, bits or octets, depending on the type: 8 packed characters take 6
        // bytes, 16 bits take 2.
        uint32_t length;
        std::u16string entry;
        std::u16string shown;
        ByteList bytes;
    };
    // Packed ASCII keeps the low 6 bits of each character and fills up with spaces: A, B, C and a
    // space become 000001 000010 000011 100000, which is 04 20 E0. Small letters are turned into
    // capitals first, and the trailing spaces aren't shown.
    const Case cases[] = {
        {DataType::PackedAscii, 8, u"abc", u"ABC", {0x04, 0x20, 0xE0, 0x82, 0x08, 0x20}},
        {DataType::PackedAscii, 8, u"@_ ?ABCD", u"@_ ?ABCD", {0x01, 0xF8, 0x3F, 0x04, 0x20, 0xC4}},
        {DataType::Ascii, 5, u"aB\u00E9", u"aB\u00E9", {0x61, 0x42, 0xE9, 0, 0}},
        {DataType::BitString, 16, u"0101000100000001", u"0101000100000001", {0x51, 0x01}},
        {DataType::OctetString, 2, u"0a1B", u"0A1B", {0x0A, 0x1B}},
    };
    int32_t id = 0;
    ByteList all;
    for (const Case& entered : cases) {
        CStringParameter* parameter =
            factory.CreateStringParameter(++id, u"", entered.dataType, entered.length);
        std::u16string error;
        EXPECT_TRUE(parameter->SetFromEngineeringValue(entered.entry, error)) << text::ToUtf8(error);
        EXPECT_EQ(parameter->GetDisplayValue(), entered.shown);
        all.insert(all.end(), entered.bytes.begin(), entered.bytes.end());
        EXPECT_EQ(Bytes(), all);
    }
}

TEST_F(StringParameterTest, RefusedEntriesSayWhyAndChangeNothing) {
    const auto tooLong = [](int32_t length) {
        return text::Format(GetLanguageText(u"EDMERROR_ENGINEERING_VALUE_STRING_LENGTH_EXCEEDED"), length);
    };
    const std::u16string packed = GetLanguageText(u"EDMERROR_INVALID_PACKED_ASCII_STRING");
    struct Case {
        DataType dataType;
        std::u16string entry;
        std::u16string error;
    };
    // The first entry is both too long and has a bad character, and the length is what gets
    // reported. Bit and octet strings need their exact length, so too few digits give the same
    // error as too many characters.
    const Case cases[] = {
        {DataType::PackedAscii, u"ABCDEFGH{", tooLong(8)},
        {DataType::PackedAscii, u"A{", packed},
        {DataType::PackedAscii, u"A\n", packed},
        {DataType::PackedAscii, u"\u0131", packed},  // its capital is an I
        {DataType::Ascii, u"123456789", tooLong(8)},
        {DataType::Ascii, u"\u20AC", GetLanguageText(u"EDMERROR_INVALID_ASCII_STRING")},
        {DataType::Ascii, u"\u00FF", GetLanguageText(u"EDMERROR_INVALID_ASCII_STRING")},
        {DataType::BitString, u"0101010", tooLong(8)},
        {DataType::BitString, u"01010102", GetLanguageText(u"EDMERROR_INVALID_BIT_STRING_FORMAT")},
        {DataType::OctetString, u"0011", tooLong(8)},
        {DataType::OctetString, u"001122334455667G", GetLanguageText(u"FF_OCTET_PARAMETER_INVALID_FORMAT")},
    };
    const auto idOf = [](DataType type) { return static_cast<int32_t>(type); };
    for (const DataType type :
         {DataType::PackedAscii, DataType::Ascii, DataType::BitString, DataType::OctetString})
        factory.CreateStringParameter(idOf(type), u"", type, 8);
    const ByteList before = Bytes();
    for (const Case& refused : cases) {
        std::u16string error;
        EXPECT_FALSE(
            memory.GetParameter(idOf(refused.dataType))->SetFromEngineeringValue(refused.entry, error));
        EXPECT_EQ(error, refused.error) << text::ToUtf8(refused.entry);
    }
    EXPECT_EQ(Bytes(), before);
    // Six characters make 36 bits, which don't fill whole bytes; 4 and 8 characters do.
    EXPECT_THROW(factory.CreateStringParameter(1, u"", DataType::PackedAscii, 6), std::range_error);
}

TEST_F(StringParameterTest, ReadsWhateverTheDeviceSends) {
    factory.CreateStringParameter(1, u"", DataType::PackedAscii, 8);
    factory.CreateStringParameter(2, u"", DataType::Ascii, 6);
    EXPECT_EQ(memory.GetParameter(1)->GetDisplayValue(), u"????????");
    // The first three bytes split into 100000 000000 100000 000000, a space and an @ twice. The
    // last three are four spaces, which are dropped, while the leading space stays.
    memory.SetValueBytes(1, ByteList{0x80, 0x08, 0x00, 0x82, 0x08, 0x20});
    EXPECT_EQ(memory.GetParameter(1)->GetDisplayValue(), u" @ @");
    // 0xFF is passed over and the first zero ends the text, so the C isn't shown.
    memory.SetValueBytes(2, ByteList{'A', 0xFF, 'B', 0, 'C', 0});
    EXPECT_EQ(memory.GetParameter(2)->GetDisplayValue(), u"AB");
}

TEST_F(StringParameterTest, OnlyChangesAreTold) {
    factory.CreateStringParameter(1, u"", DataType::PackedAscii, 4);
    factory.CreateStringParameter(2, u"", DataType::Ascii, 4);
    React(1);
    React(2);
    std::u16string error;
    for (int i = 0; i < 2; ++i)
        for (const int32_t id : {1, 2})
            memory.GetParameter(id)->SetFromEngineeringValue(u"ABCD", error);
    EXPECT_EQ(TakeEvents(), Texts{u"130 1"});  // plain ASCII texts never tell

    for (const int32_t id : {1, 2})
        Value(id).SetString(u"EFGHIJKL");  // a program's text is cut to the field
    EXPECT_EQ(memory.GetParameter(1)->GetDisplayValue(), u"EFGH");
    EXPECT_EQ(memory.GetParameter(2)->GetDisplayValue(), u"EFGH");
    EXPECT_EQ(Bytes().size(), 7u);
}

TEST_F(StringParameterTest, DefaultsAreCheckedWhenSetAndWrittenWhenApplied) {
    CStringParameter* parameter = factory.CreateStringParameter(1, u"", DataType::PackedAscii, 4);
    // Unlike a user's entry, a default isn't turned into capitals, so small letters are refused.
    EXPECT_EQ(RaisedText([&] { parameter->SetDefaultValue(u"abc"); }), "Not a valid packed ascii string");
    parameter->SetDefaultValue(u"ABC");
    EXPECT_EQ(parameter->GetDisplayValue(), u"????");
    parameter->ApplyDefaultValue();
    EXPECT_EQ(parameter->GetDisplayValue(), u"ABC");
}

}  // namespace
