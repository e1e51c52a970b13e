#include "DeviceModel/parameters/Parameters.h"

#include "DeviceModel/parameters/ParameterBase.h"
#include "foundation/Exceptions.h"
#include "foundation/LanguageSupport.h"

namespace {

[[noreturn]] void ThrowUnknownMemory() {
    throw TextException(GetLanguageText(u"UNKNOWN_VIRTUAL_MEMORY"));
}

}  // namespace

bool CParameters::AddMemory(IVirtualMemory* memory, MemoryKind kind) {
    if (!memories_.emplace(kind, memory).second) return false;
    memory->SetOwner(this);
    memory->SetKind(kind);
    return true;
}

IVirtualMemory* CParameters::GetMemory(MemoryKind kind) const {
    const auto found = memories_.find(kind);
    if (found == memories_.end()) ThrowUnknownMemory();
    return found->second;
}

MemoryKind CParameters::KindLike(const IVirtualMemory& memory) const {
    for (const auto& [kind, registered] : memories_)
        if (registered->GetName() == memory.GetName()) return kind;
    ThrowUnknownMemory();
}

void CParameters::SelectMemoryLike(const IVirtualMemory& memory) {
    SelectMemory(KindLike(memory));
}

MemoryKind CParameters::GetCurrentKind() const {
    return KindLike(Current());
}

bool CParameters::IsModified(MemoryKind kind) const {
    const ValueScope scope(*this);
    const IParameterBufferAdministration* buffers = GetMemory(kind)->GetBufferAdministration();
    return buffers && buffers->IsModified();
}

IVirtualMemory& CParameters::Current() const {
    if (!current_) ThrowUnknownMemory();
    return *current_;
}

void CParameters::AddParameter(std::unique_ptr<CParameterBase> parameter, int32_t id) {
    Current().AddParameter(std::move(parameter), id);
}
