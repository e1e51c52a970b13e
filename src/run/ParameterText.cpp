#include "run/ParameterText.h"

#include <algorithm>

#include "DeviceModel/parameters/BitEnumParameter.h"
#include "DeviceModel/parameters/Collection.h"
#include "DeviceModel/parameters/EnumParameter.h"
#include "DeviceModel/parameters/IVirtualMemory.h"
#include "DeviceModel/parameters/IndexParameter.h"
#include "foundation/LanguageSupport.h"

namespace {

std::u16string Translate(const std::u16string& key) {
    return key.empty() ? key : GetLanguageText(key);
}

std::u16string DescribeBits(const CBitEnumParameter& parameter) {
    const uint32_t bits = parameter.GetValueWrapper()->GetUInt();
    const std::vector<CPossibleEnumValue>& entries = parameter.GetEntries();
    if (entries.size() == 1)  // a tick box
        return Translate(entries[0].descriptionKey) + (bits & entries[0].value ? u": on" : u": off");
    std::u16string text;
    for (const CPossibleEnumValue& entry : entries) {
        if ((bits & entry.value) != entry.value) continue;
        if (!text.empty()) text += u", ";
        text += Translate(entry.descriptionKey);
    }
    return text.empty() ? u"None" : text;
}

// The place in the index array that the value selects; empty when there is none.
std::u16string DescribeIndex(const CPrimitiveParameter& parameter, const IIndexParameter& index) {
    const auto* array =
        dynamic_cast<const CHARTIndexArray*>(parameter.GetMemory().LookupParameter(index.GetIndexArrayId()));
    if (!array) return {};
    const int32_t value = parameter.GetValueWrapper()->GetInt();
    const auto element = std::ranges::find(array->GetElements(), value, &ArrayElement::index);
    return element == array->GetElements().end() ? u"" : Translate(element->labelKey);
}

std::u16string DescribeValue(const CPrimitiveParameter& parameter) {
    if (parameter.IsConfidential()) return u"***";
    if (const auto* choice = dynamic_cast<const CEnumParameter*>(&parameter))
        return Translate(choice->GetSelectedDescription());
    if (const auto* bits = dynamic_cast<const CBitEnumParameter*>(&parameter)) return DescribeBits(*bits);
    if (const auto* index = dynamic_cast<const IIndexParameter*>(&parameter))
        if (const std::u16string selected = DescribeIndex(parameter, *index); !selected.empty())
            return selected;
    return parameter.GetDisplayValue();
}

}  // namespace

ParameterText::ParameterText(const CPrimitiveParameter& parameter)
    : label(Translate(parameter.GetLabel())), value(DescribeValue(parameter)), unit(parameter.GetUnit()) {}
