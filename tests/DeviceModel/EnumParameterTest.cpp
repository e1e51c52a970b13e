/*
 * Checks how enum and bit enum parameters take typed text, apply defaults and describe what they
 * hold. The tests create parameters in the fixture's memory and feed them through a helper that
 * folds both outcomes into one string, so a single comparison tells acceptance from refusal. A
 * plain enum refuses typed numbers outside its entries, while a bit enum takes whatever fits its
 * width.
 */
#include "DeviceModel/parameters/EnumParameter.h"

#include "DeviceModel/parameters/BitEnumParameter.h"
#include "support/ParameterMemory.h"

namespace {

struct EnumParameter : testing::Test, ParameterMemory {
    // The error, or the value that is held then.
    static std::u16string Enter(CPrimitiveParameter& parameter, std::u16string_view text) {
        std::u16string error;
        return parameter.SetFromEngineeringValue(text, error) ? parameter.GetDisplayValue() : error;
    }
};

TEST_F(EnumParameter, AcceptsItsEntriesOnly) {
    auto& narrow = Add<CEnum8Parameter>(1);
    auto& wide = Add<CEnum24Parameter>(2);
    for (CEnumParameter* parameter :
         {static_cast<CEnumParameter*>(&narrow), static_cast<CEnumParameter*>(&wide)}) {
        parameter->ApplyDefaultValue();
        EXPECT_EQ(parameter->GetDisplayValue(), u"0");
        parameter->AddEnumValue(5, u"Five", u"FiveHelp");
        parameter->AddEnumValue(9, u"Nine", u"");
        // The second 9 is kept as an entry of its own, at index 2, but lookups by value still find
        // the first, "Nine".
        parameter->AddEnumValue(9, u"Neuf", u"");
        parameter->ApplyDefaultValue();
        // No default was set, so the first entry serves as one: 5, with its help.
        EXPECT_EQ(parameter->GetSelectedHelp(), u"FiveHelp");

        EXPECT_EQ(Enter(*parameter, u"9"), u"9");
        EXPECT_EQ(Enter(*parameter, u""), u"##ENUMPARAMETER_EMPTY_STRING");
        EXPECT_EQ(Enter(*parameter, u"7"), u"##ENUMPARAMETER_VALUE_NOT_DEFINED");
        for (const char16_t* text : {u"abc", u"-1", u"9 ", u"4294967296"})
            EXPECT_EQ(Enter(*parameter, text), u"##ENUMPARAMETER_INVALID_VALUE");
        EXPECT_EQ(parameter->GetSelectedDescription(), u"Nine");
        EXPECT_EQ(parameter->GetSelectedIndex(), 1u);

        parameter->SetDefaultValue(7);  // devices and defaults may hold what a user can't enter
        parameter->ApplyDefaultValue();
        EXPECT_EQ(parameter->GetSelectedDescription(), u"UNKNOWN_VALUE");
        // Index 0 also belongs to the entry 5, so the index alone can't tell an unknown value from
        // the first entry.
        EXPECT_EQ(parameter->GetSelectedIndex(), 0u);
        EXPECT_EQ(parameter->GetValueAt(2), 9u);
        EXPECT_EQ(parameter->GetValueAt(3), std::nullopt);
    }
    // 256 doesn't fit 8 bits and is invalid there; in 24 bits it fits and merely has no entry.
    EXPECT_EQ(Enter(narrow, u"256"), u"##ENUMPARAMETER_INVALID_VALUE");
    EXPECT_EQ(Enter(wide, u"256"), u"##ENUMPARAMETER_VALUE_NOT_DEFINED");
    EXPECT_EQ(narrow.GetValueOrigin(), ValueOrigin::User);
    EXPECT_EQ(wide.GetValueOrigin(), ValueOrigin::Unknown);
}

TEST_F(EnumParameter, BitsDescribeTheValueAndRestrictNothing) {
    auto& bits = Add<CBitEnum8Parameter>(1);
    bits.AddBitEnumValue(1, u"One", u"OneHelp");
    bits.AddBitEnumValue(2, u"Two", u"", 2);
    EXPECT_EQ(Enter(bits, u"255"), u"255");
    EXPECT_EQ(Enter(bits, u"256"), u"##ENUMPARAMETER_INVALID_VALUE");
    EXPECT_EQ(Enter(bits, u""), u"##ENUMPARAMETER_EMPTY_STRING");
    EXPECT_EQ(bits.GetDisplayValue(), u"255");
    EXPECT_EQ(bits.GetHelpForMask(1), u"OneHelp");
    // Masks are looked up whole: 3 isn't split into the known bits 1 and 2.
    EXPECT_EQ(bits.GetDescriptionForMask(3), u"UNKNOWN_VALUE");
    EXPECT_EQ(bits.GetMaskAt(1), 2u);
    EXPECT_THROW(bits.GetMaskAt(2), std::runtime_error);
    bits.ApplyDefaultValue();
    EXPECT_EQ(bits.GetDisplayValue(), u"0");

    auto& wide = Add<CBitEnum24Parameter>(2);
    EXPECT_EQ(Enter(wide, u"16777216"), u"##ENUMPARAMETER_INVALID_VALUE");
    // Only the low 24 bits are kept: 0x5000102 becomes 0x000102, which is 258.
    wide.SetDefaultValue(0x5000102);
    wide.ApplyDefaultValue();
    EXPECT_EQ(wide.GetDisplayValue(), u"258");
}

}  // namespace
