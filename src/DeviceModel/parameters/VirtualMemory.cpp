#include "DeviceModel/parameters/VirtualMemory.h"

#include <algorithm>
#include <utility>

#include "DeviceModel/parameters/IParameters.h"
#include "foundation/Conversions.h"
#include "foundation/Exceptions.h"
#include "foundation/LanguageSupport.h"
#include "platform/text/Format.h"

CVirtualMemory::CVirtualMemory(CBinaryBuffer* buffer, ICommonServices& services, std::u16string_view name,
                               bool online)
    : ownBuffer_(buffer ? nullptr : std::make_unique<CBinaryBuffer>()),
      main_(buffer ? buffer : ownBuffer_.get()),
      services_(services),
      name_(name),
      online_(online) {}

CVirtualMemory::~CVirtualMemory() = default;

// Parameters

void CVirtualMemory::LogAccess(Severity severity, std::u16string_view message, std::u16string_view key,
                               int32_t id) const {
    services_.GetLogger()->Log(severity, message, text::Format(GetLanguageText(key), id));
}

void CVirtualMemory::AddParameter(std::unique_ptr<CParameterBase> parameter, int32_t id) {
    Entry& entry = parameters_[id];
    if (entry.parameter) {
        if (id == -1)
            LogAccess(Severity::Warning,
                      u"Parameter with unknwon address used. Is this is a local varisble in a method?",
                      u"PARAMETER_ID_DUPLICATE", id);
        else
            LogAccess(Severity::Error, u"Access violation!", u"PARAMETER_ID_DUPLICATE", id);
        replaced_.push_back(std::move(entry.parameter));
    }
    entry.primitive = parameter->GetKind() == ParameterKind::Primitive
                          ? dynamic_cast<CPrimitiveParameter*>(parameter.get())
                          : nullptr;
    entry.parameter = std::move(parameter);
    byId_[id] = &entry;
    ids_.push_back(id);
}

const CVirtualMemory::Entry* CVirtualMemory::Find(int32_t id) const {
    const auto found = byId_.find(id);
    return found == byId_.end() ? nullptr : found->second;
}

const CVirtualMemory::Entry* CVirtualMemory::FindOrLog(int32_t id) const {
    const Entry* entry = Find(id);
    if (!entry) LogAccess(Severity::Error, u"Access violation!", u"PARAMETER_ID_NOT_FOUND", id);
    return entry;
}

CParameterBase* CVirtualMemory::LookupParameter(int32_t id) const {
    const Entry* entry = Find(id);
    return entry ? entry->parameter.get() : nullptr;
}

CParameterBase* CVirtualMemory::GetParameter(int32_t id) const {
    const Entry* entry = FindOrLog(id);
    return entry ? entry->parameter.get() : nullptr;
}

CPrimitiveParameter* CVirtualMemory::GetPrimitiveParameter(int32_t id) const {
    const Entry* entry = FindOrLog(id);
    if (entry && entry->parameter->GetKind() != ParameterKind::Primitive) {
        LogAccess(Severity::Error, u"Type violation!", u"PARAMETER_ID_NOT_FOUND", id);
        throw TextException("Parameter is not of type primitive");
    }
    if (!entry || !entry->primitive) throw TextException("Parameter is unknown");
    return entry->primitive;
}

CPrimitiveParameter* CVirtualMemory::GetNumericParameter(int32_t id) const {
    const Entry* entry = Find(id);
    if (!entry || !entry->primitive || !entry->primitive->GetValueWrapper()->IsNumeric())
        throw std::exception();
    return entry->primitive;
}

template <class Wanted>
std::vector<int32_t> CVirtualMemory::SelectPrimitives(Wanted&& wanted) const {
    std::vector<int32_t> ids;
    for (const auto& [id, entry] : parameters_)
        if (entry.primitive && wanted(*entry.primitive)) ids.push_back(id);
    return ids;
}

std::vector<int32_t> CVirtualMemory::GetParametersDifferentFrom(const IVirtualMemory& other) const {
    return SelectPrimitives([&](const CPrimitiveParameter& parameter) {
        const CPrimitiveParameter* counterpart = other.GetPrimitiveParameter(parameter.GetId());
        return !parameter.GetValueWrapper()->IsEqual(*counterpart->GetValueWrapper());
    });
}

std::vector<int32_t> CVirtualMemory::GetModifiedParameterIds() const {
    if (!working_) return {};
    return SelectPrimitives([](const CPrimitiveParameter& parameter) {
        return !parameter.GetValueWrapper()->EqualsWorkingCopy();
    });
}

std::vector<int32_t> CVirtualMemory::GetReadableParameterIds() const {
    return SelectPrimitives([](const CPrimitiveParameter& parameter) {
        return parameter.GetHandling() == Handling::Read || parameter.GetHandling() == Handling::ReadWrite;
    });
}

std::vector<int32_t> CVirtualMemory::GetParameterIdsWithUpdaters() const {
    std::vector<int32_t> ids = SelectPrimitives(
        [](const CPrimitiveParameter& parameter) { return !parameter.GetUpdaters().empty(); });
    const auto order = [this](int32_t id) {
        return static_cast<uint32_t>(Find(id)->primitive->GetUpdaterOrder());
    };
    std::ranges::stable_sort(ids, std::greater<>(), order);
    return ids;
}

// Updaters

void CVirtualMemory::SetMenuBuilderOnUpdaters(IMenuBuilder* menuBuilder) {
    const ValueScope scope(*this);
    for (const auto& [id, entry] : parameters_) {
        if (!entry.primitive) continue;
        for (const auto& updater : entry.primitive->GetUpdaters()) {
            updater->SetMenuBuilder(menuBuilder);
            updater->OnValueChanged();
        }
    }
}

void CVirtualMemory::RunUpdaters(bool valueChanged) {
    const ValueScope scope(*this);
    for (const auto& [id, entry] : parameters_)
        if (entry.primitive) entry.primitive->RunUpdaters(valueChanged);
}

// Values and their events

ValueLock& CVirtualMemory::GetLock() const {
    return owner_ ? owner_->GetLock() : ownLock_;
}

void CVirtualMemory::SetValueBytes(int32_t id, std::span<const uint8_t> bytes) {
    CPrimitiveParameter& parameter = *GetPrimitiveParameter(id);
    const int64_t now = CParameterBase::CurrentTimeStamp();
    const ValueScope scope(*this);
    const bool changes = !parameter.GetValueWrapper()->HasRawData(bytes);
    parameter.SetRawValue(bytes);
    parameter.SetTimeStamp(now);
    Notify(ControlNotification::ReceivedFromDevice, id);
    if (!changes) return;
    for (const CParameterBase* dependent : parameter.GetDependentParameters())
        Notify(ControlNotification::ReceivedFromDevice, dependent->GetId());
}

void CVirtualMemory::NotifyValueChanged(int32_t id) {
    const Entry* entry = FindOrLog(id);
    if (entry && entry->primitive && entry->primitive->OnValueChanged())
        Notify(ControlNotification::ValueChanged, id);
}

void CVirtualMemory::Notify(ControlNotification event, int32_t id) {
    if (!sink_) return;
    const std::u16string payload = CConversions::to_string(static_cast<uint32_t>(id));
    for (const std::u16string& target : targets_)
        if (!filter_ || filter_(id, target)) sink_->NotifyControl(target, event, payload);
}

void CVirtualMemory::NotifyByText(ControlNotification event, std::u16string_view id) {
    try {
        Notify(event, static_cast<int32_t>(CConversions::to_uint(id, 10)));
    } catch (...) {
        // Not a number: the controls know what the text means.
        if (!sink_) return;
        for (const std::u16string& target : targets_)
            sink_->NotifyControl(target, event, id);
    }
}

// The buffers

CBinaryBuffer* CVirtualMemory::GetBuffer(bool working) const {
    return working && working_ ? working_.get() : main_;
}

void CVirtualMemory::CreateWorkingCopy() {
    const ValueScope scope(*this);
    working_.reset();
    isCopiedIn_ = false;
    if (main_) working_ = std::make_unique<CBinaryBuffer>(*main_);
}

bool CVirtualMemory::DiscardWorkingCopy() {
    const ValueScope scope(*this);
    if (!working_) return false;
    CreateWorkingCopy();
    for (const auto& [id, entry] : parameters_)
        if (entry.primitive) entry.primitive->OnEditDiscarded();
    RunUpdaters(true);
    Commit(ValueOrigin::Unknown);
    return true;
}

bool CVirtualMemory::CommitWorkingCopy() {
    const ValueScope scope(*this);
    return Commit(std::exchange(isCopiedIn_, false) ? ValueOrigin::Unknown : ValueOrigin::User);
}

bool CVirtualMemory::Commit(ValueOrigin origin) {
    if (!working_ || !main_) return false;
    const bool changed = CompareWorkingCopy();
    if (changed) modified_ = true;
    for (const int32_t id : GetModifiedParameterIds())
        Find(id)->primitive->SetValueOrigin(origin);
    main_->Assign(*working_);
    return changed;
}

void CVirtualMemory::ChangeBeneathEdits(const std::function<void()>& change) {
    const ValueScope scope(*this);
    const CBinaryBuffer edited = *GetBuffer(true);
    const std::vector<int32_t> edits = GetModifiedParameterIds();
    if (!edits.empty()) CreateWorkingCopy();
    change();
    Commit(ValueOrigin::Unknown);
    RestoreEdits(edits, edited);
}

void CVirtualMemory::RestoreEdits(const std::vector<int32_t>& ids, const CBinaryBuffer& edited) {
    const ValueScope scope(*this);
    for (const int32_t id : ids)
        Find(id)->primitive->GetValueWrapper()->CopyToWorking(edited);
    for (const int32_t id : ids)
        Find(id)->primitive->RunUpdaters(true);  // what they make of an edit belongs to it
}

void CVirtualMemory::UpdateBeneathEdits(bool valueChanged) {
    ChangeBeneathEdits([&] { RunUpdaters(valueChanged); });
}

bool CVirtualMemory::CompareWorkingCopy() const {
    return working_ && main_ && !working_->IsEqual(*main_);
}

CBinaryBuffer& CVirtualMemory::CopyOut(CBinaryBuffer& destination) const {
    destination.Assign(*GetBuffer(true));
    return destination;
}

CBinaryBuffer& CVirtualMemory::CopyIn(const CBinaryBuffer& source) {
    const ValueScope scope(*this);
    CBinaryBuffer& target = *GetBuffer(true);
    target.Assign(source);
    isCopiedIn_ = true;
    return target;
}
