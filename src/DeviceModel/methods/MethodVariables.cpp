/*
 * Adds access by name to a memory that finds its parameters by id. FindId first turns the name
 * into an id, logging a miss, and the id then goes to the lookup of the base class.
 */
#include "DeviceModel/methods/MethodVariables.h"

#include "platform/text/Format.h"

void CMethodVariableVM::AddParameter(std::unique_ptr<CParameterBase> parameter, int32_t id) {
    // The name is entered before the parameter is moved away. With x added under id 5 and again
    // under id 8, x keeps 5 and the second parameter is destroyed.
    if (!parameter || !ids_.emplace(parameter->GetName(), id).second) return;
    CVirtualMemory::AddParameter(std::move(parameter), id);
}

std::optional<int32_t> CMethodVariableVM::FindId(std::u16string_view name) const {
    const auto found = ids_.find(name);
    if (found != ids_.end()) return found->second;
    services_.GetLogger()->Log(Severity::Error, u"Access violation!",
                               text::Format(u"Local variable %s does not exist", name));
    return std::nullopt;
}

CParameterBase* CMethodVariableVM::GetParameter(std::u16string_view name) const {
    const std::optional<int32_t> id = FindId(name);
    return id ? GetParameter(*id) : nullptr;
}

CPrimitiveParameter* CMethodVariableVM::GetPrimitiveParameter(std::u16string_view name) const {
    const std::optional<int32_t> id = FindId(name);
    return id ? GetPrimitiveParameter(*id) : nullptr;
}

CPrimitiveParameter* CMethodVariableVM::GetNumericParameter(std::u16string_view name) const {
    const std::optional<int32_t> id = FindId(name);
    return id ? GetNumericParameter(*id) : nullptr;
}
