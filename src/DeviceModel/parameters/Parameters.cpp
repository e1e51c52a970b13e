#include "DeviceModel/parameters/Parameters.h"

#include "DeviceModel/parameters/ParameterBase.h"
#include "foundation/Exceptions.h"
#include "foundation/LanguageSupport.h"
#include "foundation/Threading.h"

namespace {

[[noreturn]] void ThrowUnknownMemory() {
    throw TextException(GetLanguageText(u"UNKNOWN_VIRTUAL_MEMORY"));
}

}  // namespace

bool CParameters::AddMemory(IVirtualMemory* memory, int32_t kind) {
    if (!memories_.emplace(kind, memory).second) return false;
    memory->SetOwner(this);
    memory->SetKind(kind);
    return true;
}

IVirtualMemory* CParameters::GetMemory(int32_t kind) const {
    const auto found = memories_.find(kind);
    if (found == memories_.end()) ThrowUnknownMemory();
    return found->second;
}

int32_t CParameters::KindLike(const IVirtualMemory& memory) const {
    for (const auto& [kind, registered] : memories_)
        if (registered->GetName() == memory.GetName()) return kind;
    ThrowUnknownMemory();
}

void CParameters::SelectMemoryLike(const IVirtualMemory& memory) {
    SelectMemory(KindLike(memory));
}

int32_t CParameters::GetCurrentKind() const {
    return KindLike(Current());
}

bool CParameters::IsModified(int32_t kind) const {
    CAutoLock lock(&lock_);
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
bool CParameters::Exists(int32_t id) const {
    return Current().Exists(id);
}
CParameterBase* CParameters::GetParameter(int32_t id) const {
    return Current().GetParameter(id);
}
CParameterBase* CParameters::LookupParameter(int32_t id) const {
    return Current().LookupParameter(id);
}
int32_t CParameters::GetParameterCount() const {
    return Current().GetParameterCount();
}
CPrimitiveParameter* CParameters::GetPrimitiveParameter(int32_t id) const {
    return Current().GetPrimitiveParameter(id);
}
CPrimitiveParameter* CParameters::GetNumericParameter(int32_t id) const {
    return Current().GetNumericParameter(id);
}
void CParameters::SetValueBuffer(CBinaryBuffer* buffer) {
    Current().SetValueBuffer(buffer);
}
CBinaryBuffer* CParameters::GetBuffer(bool working) const {
    return Current().GetBuffer(working);
}
void CParameters::NotifyValueChanged(int32_t id) {
    Current().NotifyValueChanged(id);
}
void CParameters::SetValueBytes(int32_t id, std::span<const uint8_t> bytes) {
    Current().SetValueBytes(id, bytes);
}
void CParameters::SetNotificationSink(IControlNotifications* sink) {
    Current().SetNotificationSink(sink);
}
IControlNotifications* CParameters::GetNotificationSink() const {
    return Current().GetNotificationSink();
}
const std::u16string& CParameters::GetName() const {
    return Current().GetName();
}
IParameterBufferAdministration* CParameters::GetBufferAdministration() {
    return Current().GetBufferAdministration();
}
bool CParameters::IsOnline() const {
    return Current().IsOnline();
}
std::vector<int32_t> CParameters::GetParametersDifferentFrom(const IVirtualMemory& other) const {
    return Current().GetParametersDifferentFrom(other);
}
std::vector<int32_t> CParameters::GetModifiedParameterIds() const {
    return Current().GetModifiedParameterIds();
}
std::vector<int32_t> CParameters::GetParameterIds() const {
    return Current().GetParameterIds();
}
void CParameters::SetMenuBuilderOnUpdaters(IMenuBuilder* menuBuilder) {
    Current().SetMenuBuilderOnUpdaters(menuBuilder);
}
void CParameters::RunUpdaters(bool valueChanged) {
    Current().RunUpdaters(valueChanged);
}
std::vector<int32_t> CParameters::GetParameterIdsWithUpdaters() const {
    return Current().GetParameterIdsWithUpdaters();
}
std::vector<int32_t> CParameters::GetReadableParameterIds() const {
    return Current().GetReadableParameterIds();
}
void CParameters::Notify(int32_t event, int32_t id) {
    Current().Notify(event, id);
}
void CParameters::NotifyByText(int32_t event, std::u16string_view id) {
    Current().NotifyByText(event, id);
}
void CParameters::SetKind(int32_t kind) {
    Current().SetKind(kind);
}
int32_t CParameters::GetKind() const {
    return Current().GetKind();
}
void CParameters::AddNotificationTarget(std::u16string_view key) {
    Current().AddNotificationTarget(key);
}
const std::vector<std::u16string>& CParameters::GetNotificationTargets() const {
    return Current().GetNotificationTargets();
}
void CParameters::SetNotificationFilter(NotificationFilter filter) {
    Current().SetNotificationFilter(std::move(filter));
}
