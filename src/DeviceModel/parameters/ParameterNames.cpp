#include "DeviceModel/parameters/ParameterNames.h"

#include <algorithm>

#include "DeviceModel/parameters/BitEnumParameter.h"
#include "DeviceModel/parameters/IVirtualMemory.h"
#include "DeviceModel/parameters/NumericParameter.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "foundation/LanguageSupport.h"
#include "platform/text/Format.h"

namespace {

bool HasNoLimit(const CPrimitiveParameter& parameter) {
    const auto* const torque = dynamic_cast<const CUInt8Parameter*>(&parameter);
    return torque && torque->HasNoLimit();
}

}  // namespace

std::u16string NameParameters(const std::vector<CPrimitiveParameter*>& parameters, uint32_t named) {
    std::u16string names;
    uint32_t count = 0;
    for (const CPrimitiveParameter* const parameter : parameters) {
        const ValueScope scope(parameter->GetMemory());
        const std::u16string label = parameter->GetLabel();
        if (label.empty() || parameter->IsSpare() || std::ranges::count(parameters, parameter) > 1) continue;
        if (++count <= named) names += (count == 1 ? u"\"" : u", \"") + GetLanguageText(label) + u"\"";
    }
    return count <= named ? names : text::Format(GetLanguageText(u"NAMES_AND_MORE"), names, count - named);
}

std::u16string GetReadableValue(const CPrimitiveParameter& parameter) {
    if (HasNoLimit(parameter)) return GetLanguageText(u"No_Limit_Checkbox_1_BitEnumDescr");
    if (const auto* choice = dynamic_cast<const CEnumParameter*>(&parameter))
        return GetLanguageText(choice->GetSelectedDescription());
    const auto* const bits = dynamic_cast<const CBitEnumParameter*>(&parameter);
    if (!bits) return parameter.GetDisplayValue();
    const uint32_t value = bits->GetValueWrapper()->GetUInt();
    if (value == 0) return GetLanguageText(u"PRINTED_NOT_TICKED");
    std::u16string text;
    for (const CPossibleEnumValue& bit : bits->GetEntries()) {
        if ((bit.value & value) == 0) continue;
        if (!text.empty()) text += u" | ";
        text += GetLanguageText(bit.descriptionKey);
    }
    return text;
}

std::u16string GetReadableUnit(const CPrimitiveParameter& parameter) {
    return HasNoLimit(parameter) ? u"" : parameter.GetUnit();
}

std::u16string ListValues(const std::vector<CPrimitiveParameter*>& parameters) {
    std::u16string list;
    for (CPrimitiveParameter* const parameter : parameters) {
        const ValueScope scope(parameter->GetMemory());
        const std::u16string name = NameParameters({parameter}), unit = GetReadableUnit(*parameter);
        if (name.empty()) continue;
        if (!list.empty()) list += u"\n";
        list += name;
        if (parameter->IsConfidential()) continue;
        list += u": " + GetReadableValue(*parameter);
        if (!unit.empty()) list += u" " + unit;
    }
    return list;
}
