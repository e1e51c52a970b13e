#include "run/ParameterText.h"

#include "DeviceModel/parameters/BitEnumParameter.h"
#include "DeviceModel/parameters/EnumParameter.h"
#include "foundation/LanguageSupport.h"

namespace {

std::u16string Translate(const std::u16string& key) {
    return key.empty() ? key : GetLanguageText(key);
}

std::u16string DescribeBits(const CBitEnumParameter& parameter) {
    const uint32_t bits = parameter.GetValueWrapper()->GetUInt();
    std::u16string text;
    for (const CPossibleEnumValue& entry : parameter.GetEntries()) {
        if ((bits & entry.value) != entry.value) continue;
        if (!text.empty()) text += u", ";
        text += Translate(entry.descriptionKey);
    }
    return text.empty() ? u"None" : text;
}

std::u16string DescribeValue(const CPrimitiveParameter& parameter) {
    if (parameter.IsConfidential()) return u"***";
    if (const auto* choice = dynamic_cast<const CEnumParameter*>(&parameter))
        return Translate(choice->GetSelectedDescription());
    if (const auto* bits = dynamic_cast<const CBitEnumParameter*>(&parameter)) return DescribeBits(*bits);
    return parameter.GetDisplayValue();
}

}  // namespace

ParameterText::ParameterText(const CPrimitiveParameter& parameter)
    : label(Translate(parameter.GetLabel())), value(DescribeValue(parameter)), unit(parameter.GetUnit()) {}
