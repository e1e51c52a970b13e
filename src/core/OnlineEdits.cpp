#include "core/OnlineEdits.h"

#include <algorithm>

#include "DeviceModel/DeviceModel.h"
#include "DeviceModel/parameters/ParameterBase.h"
#include "DeviceModel/parameters/Parameters.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "DeviceModel/parameters/ValueWrapper.h"
#include "DeviceModel/services/IUIService.h"

IVirtualMemory& COnlineEdits::Memory() const {
    return *model_.GetParameters()->GetMemory(MemoryKind::Online);
}

std::u16string COnlineEdits::Enter(int32_t parameterId, std::u16string_view value) {
    const ValueScope scope(*model_.GetParameters());
    std::erase_if(entered_, [this](const auto& entry) {
        return Memory().GetPrimitiveParameter(entry.first)->GetValueWrapper()->EqualsWorkingCopy();
    });
    const CBinaryBuffer before = *Memory().GetBuffer(true);
    const std::u16string error =
        model_.GetUIService()->SetEngineeringValue(MemoryKind::Online, parameterId, value);
    if (!error.empty()) return error;
    KeepOverUnknownValue(*Memory().GetPrimitiveParameter(parameterId), before);
    entered_[parameterId] = actuator_;
    for (const int32_t id : Memory().GetModifiedParameterIds())
        entered_.try_emplace(id, actuator_);  // what updaters have made of the entry
    return {};
}

// The answer to a change got lost, and the user types what the actuator had before. It may have the change by
// now, so that one takes the place of the value, and the entry still differs from it.
void COnlineEdits::KeepOverUnknownValue(const CPrimitiveParameter& parameter, const CBinaryBuffer& before) {
    CValueWrapper& value = *parameter.GetValueWrapper();
    if (parameter.IsValid() || !value.EqualsWorkingCopy()) return;
    const CBinaryBuffer entered = *Memory().GetBuffer(true);
    value.CopyToWorking(before);
    value.CopyWorkingToMain();
    value.CopyToWorking(entered);
}

void COnlineEdits::Discard() {
    const ValueScope scope(*model_.GetParameters());
    Memory().GetBufferAdministration()->DiscardWorkingCopy();
    std::vector<int32_t> applied;
    for (const auto& [id, actuator] : applied_)
        applied.push_back(id);
    Memory().GetBufferAdministration()->RestoreEdits(applied, appliedValues_);
}

// Those that the user doesn't see follow from others. They aren't written.
void COnlineEdits::Apply() {
    const ValueScope scope(*model_.GetParameters());
    ++applies_;
    appliedValues_ = *Memory().GetBuffer(true);
    for (const int32_t id : Memory().GetModifiedParameterIds()) {
        const CPrimitiveParameter* const value = Memory().GetPrimitiveParameter(id);
        if (value->IsVisible())
            applied_.insert_or_assign(id, entered_.contains(id) ? entered_.at(id) : actuator_);
        else
            value->GetValueWrapper()->CopyWorkingToMain();
    }
}

void COnlineEdits::EndApply() {
    const ValueScope scope(*model_.GetParameters());
    if (--applies_ == 0) applied_.clear();
}

bool COnlineEdits::AreAllApplied() const {
    const ValueScope scope(*model_.GetParameters());
    const std::vector<int32_t> edits = Memory().GetModifiedParameterIds();
    return !edits.empty() && std::ranges::all_of(edits, [this](int32_t id) { return applied_.contains(id); });
}

bool COnlineEdits::SetActuator(uint32_t serialNumber) {
    const ValueScope scope(*model_.GetParameters());
    const bool isAnotherOne = actuator_ && actuator_ != serialNumber;
    actuator_ = serialNumber;
    for (auto* const edits : {&entered_, &applied_})
        for (auto& [id, actuator] : *edits)
            if (!actuator) actuator = serialNumber;
    return isAnotherOne;
}

std::vector<CPrimitiveParameter*> COnlineEdits::GetApplied() const {
    const ValueScope scope(*model_.GetParameters());
    std::vector<CPrimitiveParameter*> edits;
    for (const auto& [id, actuator] : applied_)
        edits.push_back(Memory().GetPrimitiveParameter(id));
    return edits;
}

bool COnlineEdits::IsForAnotherActuator(const CPrimitiveParameter& edit) const {
    const ValueScope scope(*model_.GetParameters());
    const auto entry = applied_.find(edit.GetId());
    return entry != applied_.end() && entry->second && entry->second != actuator_;
}

COnlineEdits::Former COnlineEdits::MakeValue(CPrimitiveParameter& edit) {
    const ValueScope scope(*model_.GetParameters());
    CValueWrapper& value = *edit.GetValueWrapper();
    const Former former{{value.GetRawData().begin(), value.GetRawData().end()}, edit.GetValueOrigin()};
    const CBinaryBuffer entered = *Memory().GetBuffer(true);
    value.CopyToWorking(appliedValues_);
    value.CopyWorkingToMain();
    value.CopyToWorking(entered);
    applied_.erase(edit.GetId());
    return former;
}

void COnlineEdits::TakeBack(CPrimitiveParameter& edit, const Former& former) {
    const ValueScope scope(*model_.GetParameters());
    CValueWrapper& value = *edit.GetValueWrapper();
    const CBinaryBuffer entered = *Memory().GetBuffer(true);
    value.SetRawData(former.value);
    value.CopyToWorking(entered);
    edit.SetValueOrigin(former.origin);
}
