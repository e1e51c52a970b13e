#include "DeviceModel/parameters/ParameterNames.h"

#include <algorithm>

#include "DeviceModel/parameters/IVirtualMemory.h"
#include "DeviceModel/parameters/ParameterBase.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "foundation/LanguageSupport.h"
#include "platform/text/Format.h"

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
