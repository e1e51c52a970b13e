/*
 * Builds validators from small XML elements and checks which entries they accept and what error
 * text they leave behind. The first two tests write the XML by hand, one for verdicts and
 * messages, the other for rules that must yield no validator. The last reads the XML from a live
 * DTM on a test bench and feeds each parameter's own limits back in. All of them share one
 * stateless text resource.
 */
#include "ui/Validators.h"

#include "core/Bench.h"
#include "foundation/XMLLoader.h"
#include "platform/text/Text.h"
#include "ui/XmlHelpers.h"

namespace {

class Texts : public ITextResource {
  public:
    // Every id yields the same text, so the entry "No limit" can match whatever id a validator
    // looks up.
    std::u16string GetText(std::u16string_view) const override { return u"No limit"; }
    std::u16string GetUiText(const UiText& text) const override { return std::u16string(text.english); }
};

const Texts kTexts;

constexpr char kNoWholeNumber[] = "Input is not a valid whole number";
constexpr char kNoFloatingNumber[] = "Input is not a valid floating number";

std::unique_ptr<IValidator> Make(const std::string& element) {
    return CreateValidator(LoadXml(text::FromUtf8(element))->documentElement(), kTexts);
}

// The step counts from zero, not from the minimum: with min -5 and step 2, -4 passes and -5 fails.
// Float limits have a small tolerance, so 1.000009 passes a maximum of 1 but 1.00002 does not.
// Limits may be hex or octal: 017 is 15, which binary entry 1111 just reaches and 10000 (16)
// exceeds.
TEST(Validators, TellWhatIsWrongWithAnEntry) {
    const struct {
        std::string attributes, rule;
        std::vector<std::pair<std::u16string, std::string>> entries;  // and the message; empty: valid
    } cases[] = {
        {"valueType='EInt16'",
         "type='numericRange' min='-5' max='5' step='2'",
         {{u"-4", ""},
          {u" 4 ", ""},
          {u"-5", "Input value must be divisible by 2"},
          {u"6", "Numeric value must be within -5 and 5"},
          {u"1.5", kNoWholeNumber},
          {u"", kNoWholeNumber},
          {u"No limit", ""}}},
        {"valueType='EUInt32'",
         "type='numericRange' min='' max=''",
         {{u"18446744073709551615", ""}, {u"-1", kNoWholeNumber}}},
        {"valueType='EFloat'",
         "type='numericRange_double' min='0' max='1'",
         {{u"1.000009", ""},
          {u"1.00002", "Numeric value must be within 0 and 1"},
          {u"-1e-3", "Numeric value must be within 0 and 1"},
          {u"nan", kNoFloatingNumber},
          {u"No limit", kNoFloatingNumber}}},
        {"valueType='EFloat'", "type='numericRange_double'", {{u"-1e300", ""}, {u"inf", kNoFloatingNumber}}},
        {"valueType='EUInt8' editFormat='%b'",
         "type='numericRange' min='0x1' max='017'",
         {{u"1111", ""}, {u"10000", "Numeric value must be within 1 and 15"}, {u"2", kNoWholeNumber}}},
        {"",
         "type='numericRange_hex' max='255'",
         {{u"fF", ""}, {u"100", "Numeric value must be within 0 and 255"}}},
    };
    // One validator takes all entries of a case in order, so a valid entry after a failed one also
    // proves that the old message is cleared.
    for (const auto& c : cases) {
        const auto validator =
            Make("<ControlData " + c.attributes + "><Validator " + c.rule + "/></ControlData>");
        ASSERT_TRUE(validator) << c.rule;
        for (const auto& [entry, message] : c.entries) {
            EXPECT_EQ(validator->Validate(entry), message.empty()) << text::ToUtf8(entry);
            EXPECT_EQ(text::ToUtf8(validator->GetErrorText()), message) << text::ToUtf8(entry);
        }
    }
}

TEST(Validators, AreLeftOutWhenTheirLimitsCantBeRead) {
    EXPECT_FALSE(Make("<ControlData/>"));
    // The type is matched by case; only the capital N differs from the name used above.
    EXPECT_FALSE(Make("<ControlData><Validator type='NumericRange'/></ControlData>"));
    EXPECT_FALSE(Make("<ControlData><Validator type='numericRange' min='low'/></ControlData>"));
}

TEST(Validators, TakeTheLimitsOfEachNumberThatTheActuatorHas) {
    const Bench bench;
    const auto site = bench.MakeSite();
    ASSERT_TRUE(site->StartNew());
    const auto access = site->GetDtm().As<IParameterAccess>();
    int32_t count = 0;
    for (int32_t id = 1; id < 500; ++id) {
        int32_t kind = 0;
        _bstr_t text;
        ASSERT_EQ(access->GetParameterDescription(1, id, &kind, text.GetAddress()), S_OK);
        const IXMLDOMNodePtr data = LoadXmlDocument(text.view())->documentElement();
        if (!data->selectSingleNode(u"./Validator")) continue;
        const auto validator = CreateValidator(data, kTexts);
        ASSERT_TRUE(validator) << id;
        // Both limits are inclusive, so each must pass as an entry.
        EXPECT_TRUE(validator->Validate(SelectNodeValue(data, u"./@min"))) << id;
        EXPECT_TRUE(validator->Validate(SelectNodeValue(data, u"./@max"))) << id;
        ++count;
    }
    // Without this, the test would pass even if no parameter had a Validator node.
    EXPECT_GT(count, 50);
}

}  // namespace
