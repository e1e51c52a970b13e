// <ControlData valueType="EUInt8" editFormat="%d">
//     <Validator type="numericRange" min="0" max="100" step="5"/>
// </ControlData>
//
//   type                                     entries
//   numericRange                             whole numbers; "%b" as edit format: binary ones
//   numericRange_double                      decimal numbers
//   numericRange_hex or _Hexa, _bin          hexadecimal, binary numbers up to 32 bits
#include "ui/Validators.h"

#include <limits>
#include <stdexcept>

#include "foundation/Conversions.h"
#include "foundation/Guards.h"
#include "foundation/StringUtilities.h"
#include "platform/text/Format.h"
#include "ui/XmlHelpers.h"

namespace {

// What the controls show for a value without a limit.
constexpr std::u16string_view kNoLimitText = u"No_Limit_Checkbox_1_BitEnumDescr";

// Limits and entries go through separate functions of this type, since a rule may write its limits
// in another base than the user types in.
template <class Number>
using Parser = Number (*)(std::u16string_view text);

template <int radix>
uint32_t ParseULong(std::u16string_view text) {
    return CConversions::to_ulong(text, radix);
}

template <class Number>
class TValidatorNumericRange final : public IValidator {
  public:
    // A limit that can't be parsed throws out of here, so CreateValidator ends up with no
    // validator at all rather than one with half its limits.
    TValidatorNumericRange(const IXMLDOMNodePtr& rule, const ITextResource& texts, Parser<Number> parseLimit,
                           Parser<Number> parse)
        : texts_(texts), parse_(parse) {
        const auto read = [&](std::u16string_view attribute, Number& limit) {
            // A missing or empty attribute leaves the member at its initial value, which refuses
            // nothing.
            const std::u16string text = SelectNodeValue(rule, attribute);
            if (!text.empty()) limit = parseLimit(text);
        };
        read(u"./@min", minimum_);
        read(u"./@max", maximum_);
        if constexpr (kIsWhole && sizeof(Number) == 8) read(u"./@step", step_);  // decimal ones only
    }

    // Parses first, then checks the range, then the step. With min 0, max 100 and step 5, "103"
    // fails the range, "42" fails the step because 42 % 5 is 2, and "45" passes.
    bool Validate(std::u16string_view text) override {
        errorText_.clear();
        Number value;
        try {
            value = parse_(text);
        } catch (const std::exception&) {
            // The text for "no limit" is not a number, so it arrives here as a parse failure.
            // Whole-number fields accept it without a check of range or step; decimal ones refuse
            // it.
            if (kIsWhole && text == texts_.GetText(kNoLimitText)) return true;
            return Refuse(kIsWhole ? UiTexts::NoWholeNumber : UiTexts::NoFloatingNumber, {});
        }
        if (IsAbove(minimum_, value) || IsAbove(value, maximum_))
            return Refuse(UiTexts::NumberOutOfRange, {{u"{min}", minimum_}, {u"{max}", maximum_}});
        // The test for a positive step also keeps the modulo from dividing by zero when the rule
        // names none. Negative entries work as well: -10 passes a step of 5, -7 doesn't.
        if constexpr (kIsWhole)
            if (step_ > 0 && value % step_ != 0) return Refuse(UiTexts::NotDivisible, {{u"{step}", step_}});
        return true;
    }
    const std::u16string& GetErrorText() const override { return errorText_; }

  private:
    using Limits = std::numeric_limits<Number>;
    static constexpr bool kIsWhole = Limits::is_integer;

    // Serves both ends of the range by swapping the arguments. A decimal maximum of 0.33333 still
    // admits 0.333335, which is 0.000005 above it, but not 0.33335. Whole numbers are compared
    // directly, because an unsigned difference would wrap round.
    static bool IsAbove(Number a, Number b) {
        constexpr double kTolerance = 0.00001;  // the limits were rounded to be written
        if constexpr (kIsWhole)
            return a > b;
        else
            return a - b > kTolerance;
    }

    struct Filling {
        std::u16string_view place;
        Number number;
    };
    // Returns false in every case, so that Validate can set the text and give its verdict in one
    // statement.
    bool Refuse(const UiText& text, std::initializer_list<Filling> fillings) {
        errorText_ = texts_.GetUiText(text);
        for (const Filling& filling : fillings)
            errorText_ = CStringUtilities::ReplaceFirst(errorText_, filling.place,
                                                        text::Format(u"%g", filling.number));
        return false;
    }

    // Held by reference: the text resource has to outlive the validator.
    const ITextResource& texts_;
    const Parser<Number> parse_;
    Number minimum_ = kIsWhole ? Limits::lowest() : -Limits::infinity();
    Number maximum_ = kIsWhole ? Limits::max() : Limits::infinity();
    // With a minimum of 3 and a step of 5, 5 and 10 pass but 8 doesn't. 0 means that there is no
    // step.
    Number step_ = 0;  // counted from 0, not from the minimum
    std::u16string errorText_;
};

template <class Number>
std::unique_ptr<IValidator> Make(const IXMLDOMNodePtr& rule, const ITextResource& texts,
                                 Parser<Number> parseLimit, Parser<Number> parse) {
    return std::make_unique<TValidatorNumericRange<Number>>(rule, texts, parseLimit, parse);
}

// The order of the cases matters: an EUInt8 with the edit format "%b" has to be caught as binary
// before the test for unsigned types would make it decimal. The format and the value type stand on
// the parent of the rule. An unknown type gives null.
std::unique_ptr<IValidator> MakeFor(std::u16string_view type, const IXMLDOMNodePtr& rule,
                                    const ITextResource& texts) {
    const bool isPlain = type == u"numericRange";
    if (type == u"numericRange_double")
        return Make<double>(rule, texts, CConversions::to_double, CConversions::to_double);
    if (type == u"numericRange_hex" || type == u"numericRange_Hexa")
        return Make<uint32_t>(rule, texts, ParseULong<0>, ParseULong<16>);
    if (type == u"numericRange_bin" || (isPlain && SelectNodeValue(rule, u"../@editFormat") == u"%b"))
        return Make<uint32_t>(rule, texts, ParseULong<0>, ParseULong<2>);
    if (isPlain && SelectNodeValue(rule, u"../@valueType").starts_with(u"EUInt"))
        return Make<uint64_t>(rule, texts, CConversions::to_uint64, CConversions::to_uint64);
    // Signed is the fallback for whatever value type doesn't start with "EUInt", a missing one
    // included.
    if (isPlain) return Make<int64_t>(rule, texts, CConversions::to_int64, CConversions::to_int64);
    return nullptr;
}

}  // namespace

std::unique_ptr<IValidator> CreateValidator(const IXMLDOMNodePtr& element, const ITextResource& texts) {
    std::unique_ptr<IValidator> validator;
    // The result is assigned last, so it stays null when reading the rule throws.
    LogErrors(u"", u"CreateValidator", [&] {
        if (const IXMLDOMNodePtr rule = element->selectSingleNode(u"./Validator"))
            validator = MakeFor(SelectNodeValue(rule, u"./@type"), rule, texts);
    });
    return validator;
}
