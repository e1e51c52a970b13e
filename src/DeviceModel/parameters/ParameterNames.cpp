#include "DeviceModel/parameters/ParameterNames.h"

#include <algorithm>

#include "DeviceModel/parameters/IVirtualMemory.h"
#include "DeviceModel/parameters/ParameterBase.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "foundation/LanguageSupport.h"
#include "platform/text/Format.h"

namespace {

constexpr size_t kNamed = 3;

std::vector<std::u16string> GetLabels(const IVirtualMemory& memory, const std::vector<int32_t>& ids) {
    const ValueScope scope(memory);  // updaters change them
    std::vector<std::u16string> keys;
    for (const int32_t id : ids) {
        if (std::ranges::count(ids, id) > 1) continue;
        const CParameterBase* parameter = memory.LookupParameter(id);
        if (parameter && !parameter->GetLabel().empty()) keys.push_back(parameter->GetLabel());
    }
    return keys;
}

}  // namespace

std::u16string NameParameters(const IVirtualMemory& memory, const std::vector<int32_t>& ids) {
    const std::vector<std::u16string> labels = GetLabels(memory, ids);
    const size_t named = std::min(labels.size(), kNamed);
    std::u16string names;
    for (size_t i = 0; i < named; ++i)
        names += (i == 0 ? u"\"" : u", \"") + GetLanguageText(labels[i]) + u"\"";
    if (named == labels.size()) return names;
    return text::Format(GetLanguageText(u"NAMES_AND_MORE"), names,
                        static_cast<uint32_t>(labels.size() - named));
}
