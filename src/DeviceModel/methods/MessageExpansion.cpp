#include "DeviceModel/methods/MessageExpansion.h"

#include <optional>

#include "DeviceModel/hart/HARTCommunicationService.h"
#include "DeviceModel/methods/MethodEnvironment.h"
#include "DeviceModel/methods/MethodExceptions.h"
#include "DeviceModel/parameters/EnumParameter.h"
#include "DeviceModel/parameters/IParameters.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "foundation/Conversions.h"
#include "foundation/LanguageSupport.h"

namespace {

std::optional<uint32_t> ParseIndex(std::u16string_view key) {
    try {
        return CConversions::to_ulong(key, 10);
    } catch (const std::exception&) {
        return std::nullopt;
    }
}

}  // namespace

std::u16string CBuiltInEmbedVarBase::ExpandMessage(std::u16string_view prompt, bool readsFromDevice) const {
    std::u16string text;
    for (;;) {
        const size_t start = prompt.find(u'%');
        const size_t open = start == prompt.npos ? start : prompt.find(u'{', start);
        const size_t close = open == prompt.npos ? open : prompt.find(u'}', open);
        if (close == prompt.npos) return text.append(prompt);

        const std::u16string_view format = prompt.substr(start + 1, open - start - 1);
        if (format.find(u'%') != format.npos) {  // "%%{0}" is a percent sign with a value behind it
            text.append(prompt.substr(0, start + 1));
            prompt.remove_prefix(start + 1);
            continue;
        }
        text.append(prompt.substr(0, start));
        text.append(GetText(prompt.substr(open + 1, close - open - 1), readsFromDevice));
        prompt.remove_prefix(close + 1);
    }
}

std::u16string CBuiltInEmbedVarBase::GetText(std::u16string_view key, bool readsFromDevice) const {
    if (const std::optional<uint32_t> index = ParseIndex(key))
        return GetParameterText(*index, readsFromDevice);
    const CParameterBase* const variable = localVariables_ ? localVariables_->GetParameter(key) : nullptr;
    if (!variable) throw invalid_message_exception();
    return variable->GetDisplayValue();
}

std::u16string CBuiltInEmbedVarBase::GetParameterText(size_t index, bool readsFromDevice) const {
    if (index >= variables_.size()) throw invalid_message_exception();
    const int32_t id = variables_[index];
    try {
        if (readsFromDevice) environment_.communication.ReadParameter(id);
        const ValueScope scope(environment_.parameters);
        const CPrimitiveParameter& parameter =
            *environment_.parameters.GetMemory(MemoryKind::Online)->GetPrimitiveParameter(id);
        const auto* const choice = dynamic_cast<const CEnumParameter*>(&parameter);
        return choice ? GetLanguageText(choice->GetSelectedDescription()) : parameter.GetDisplayValue();
    } catch (...) {
        throw invalid_message_exception();
    }
}
