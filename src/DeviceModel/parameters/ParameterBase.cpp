#include "DeviceModel/parameters/ParameterBase.h"

#include <ctime>
#include <utility>

#include "DeviceModel/methods/Operations.h"
#include "DeviceModel/parameters/BinaryBuffer.h"
#include "DeviceModel/parameters/EnumParameter.h"
#include "DeviceModel/parameters/IVirtualMemory.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "foundation/Guards.h"
#include "foundation/LanguageSupport.h"

CParameterBase::CParameterBase(ParameterKind kind, IVirtualMemory& memory, int32_t id,
                               std::u16string_view name)
    : name_(name), kind_(kind), memory_(memory), id_(id) {}

std::u16string CParameterBase::GetAdditionalDescription() const {
    return u"<AdditionalDescription/>";
}

void CParameterBase::SetLabel(std::u16string_view key) {
    labelKey_ = key;
    NotifyAttributeChanged();
}

void CParameterBase::SetHelp(std::u16string_view key) {
    helpKey_ = key;
    NotifyAttributeChanged();
}

// Only ages are made of it. So it runs on whatever becomes of the clock, and while the machine sleeps.
int64_t CParameterBase::CurrentTimeStamp() {
    constexpr int64_t kStart = 1'000'000;  // what never came is old, also on a machine that has just started
    timespec now = {};
    clock_gettime(CLOCK_BOOTTIME, &now);
    return kStart + now.tv_sec;
}

void CParameterBase::NotifyAttributeChanged() const {
    if (notifiesChanges_) memory_.Notify(ControlNotification::AttributeChanged, id_);
}

CPrimitiveParameter::CPrimitiveParameter(IVirtualMemory& memory, int32_t id, std::u16string_view name,
                                         DataType dataType)
    : CParameterBase(ParameterKind::Primitive, memory, id, name), dataType_(dataType) {}

void CPrimitiveParameter::AddAction(std::unique_ptr<CUpdaterBase> updater) {
    updaters_.push_back(std::move(updater));
}

void CPrimitiveParameter::SetValidator(std::unique_ptr<IValidator> validator) {
    validator_ = std::move(validator);
}

void CPrimitiveParameter::RunUpdaters(bool valueChanged) const {
    for (const auto& updater : updaters_) {
        try {
            valueChanged ? updater->OnValueChanged() : updater->OnRawValueSet();
        } catch (const MissingValue&) {
            // It needs a value that an older data set lacks. The value that was set counts all the same.
        }
    }
}

bool CPrimitiveParameter::OnValueChanged() {
    bool reacted = !updaters_.empty();
    RunUpdaters(true);

    for (CParameterBase* dependent : dependents_) {
        if (!dependent->IsCommunicated()) continue;
        if (auto* primitive = dynamic_cast<CPrimitiveParameter*>(dependent)) primitive->SetValid(false);
        reacted = true;
    }

    std::u16string unused;
    Validate(unused);
    TellObservers(&IParameterObserver::OnValueChanged);
    return reacted;
}

bool CPrimitiveParameter::OnRawValueSet() {
    RunUpdaters(false);
    std::u16string unused;
    Validate(unused);
    TellObservers(&IParameterObserver::OnRawValueSet);
    return !updaters_.empty();
}

void CPrimitiveParameter::TellObservers(void (IParameterObserver::*change)(int32_t, MemoryKind)) const {
    const ValueScope scope(GetMemory());
    for (IParameterObserver* const observer : observers_)
        scope.Afterwards([=, id = GetId(), kind = GetMemory().GetKind()] { (observer->*change)(id, kind); });
}

// A validator reports, it never refuses.
bool CPrimitiveParameter::Validate(std::u16string& error) const {
    if (validator_) validator_->Check(*this, error);
    return true;
}

bool CPrimitiveParameter::ApplyEngineeringValue(std::u16string_view text, std::u16string& error) {
    const ValueScope scope(GetMemory());
    if (!SetFromEngineeringValue(text, error)) return false;
    GetValueWrapper()->CopyWorkingToMain();
    return true;
}

uint32_t CPrimitiveParameter::GetSize() const {
    return GetValueWrapper()->GetSize();
}

std::span<const uint8_t> CPrimitiveParameter::GetRawData() const {
    return GetValueWrapper()->GetRawData();
}

std::span<const uint8_t> CPrimitiveParameter::GetBufferData() const {
    return GetRawData();
}

std::u16string CPrimitiveParameter::GetUnit() const {
    if (!unitKey_.empty()) return GetLanguageText(unitKey_);
    if (!unitParameter_) return {};
    if (const auto* units = dynamic_cast<const CEnumParameter*>(unitParameter_))
        return GetLanguageText(units->GetSelectedDescription());
    return unitParameter_->GetDisplayValue();
}

void CPrimitiveParameter::SetRawValue(std::span<const uint8_t> bytes) {
    const ValueScope scope(GetMemory());
    const bool changes = !GetValueWrapper()->HasRawData(bytes);
    if (changes) GetValueWrapper()->SetRawData(bytes);

    const bool wasValid = std::exchange(valid_, true);
    if (changes || !wasValid) {
        bool reacted = false;
        const auto react = [&] { reacted = OnRawValueSet(); };
        if (updaters_.empty())
            react();
        else
            GetMemory().GetBufferAdministration()->ChangeBeneathEdits(react);
        if (changes && reacted) GetMemory().Notify(ControlNotification::ValueChanged, GetId());
    }
    valueOrigin_ = ValueOrigin::Device;
}

void CPrimitiveParameter::SetHandling(Handling handling) {
    handling_ = handling;
    NotifyAttributeChanged();
}

void CPrimitiveParameter::SetVisible(bool visible) {
    visible_ = visible;
    NotifyAttributeChanged();
}

void CPrimitiveParameter::SetUnit(std::u16string_view key) {
    unitKey_ = key;
    NotifyAttributeChanged();
}

void CPrimitiveParameter::SetUnitParameter(CPrimitiveParameter* parameter) {
    unitParameter_ = parameter;
    NotifyAttributeChanged();
}

void CPrimitiveParameter::SetRefreshing(bool refreshing) {
    refreshing_ = refreshing;
    NotifyAttributeChanged();
}

void CPrimitiveParameter::SetPreEditAction(int32_t methodId, IOperations* executor) {
    preEditAction_ = methodId;
    actionExecutor_ = executor;
    NotifyAttributeChanged();
}

void CPrimitiveParameter::AddPostEditAction(int32_t methodId, IOperations* executor) {
    actionExecutor_ = executor;
    lastPostEditAction_ = methodId;
    postEditActions_.push_back({methodId, executor});
    NotifyAttributeChanged();
}

namespace {

// The method's dialogs go to the first control that gets the memory's events.
bool ExecuteAction(const Location& location, const IVirtualMemory& memory, int32_t methodId,
                   IOperations* executor) {
    if (!executor || methodId == 0) return true;
    bool succeeded = false;
    const CBaseException error = HoldErrors(location, [&] {
        const auto& targets = memory.GetNotificationTargets();
        succeeded = executor->ExecuteMethod(methodId, targets.empty() ? u"" : targets.front());
    });
    if (error.IsSet()) LogError(u"", error);
    return succeeded;
}

}  // namespace

bool CPrimitiveParameter::ExecutePreEditAction() const {
    return ExecuteAction(u"CPrimitiveParameter::ExecutePreEditAction", GetMemory(), preEditAction_,
                         actionExecutor_);
}

bool CPrimitiveParameter::ExecutePostEditAction(const CPrimitiveParameter& parameter) {
    bool succeeded = true;
    for (const PostEditAction& action : parameter.postEditActions_)
        succeeded &= ExecuteAction(u"CPrimitiveParameter::ExecutePostEditAction", parameter.GetMemory(),
                                   action.methodId, action.executor);
    return succeeded;
}

std::vector<CPrimitiveParameter*> GetValues(const IVirtualMemory& memory) {
    std::vector<CPrimitiveParameter*> values;
    for (const int32_t id : memory.GetParameterIds())
        if (auto* const value = dynamic_cast<CPrimitiveParameter*>(memory.LookupParameter(id)))
            values.push_back(value);
    return values;
}
