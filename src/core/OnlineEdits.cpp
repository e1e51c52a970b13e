#include "core/OnlineEdits.h"

#include <utility>

#include "DeviceModel/DeviceModel.h"
#include "DeviceModel/parameters/BinaryBuffer.h"
#include "DeviceModel/parameters/ParameterBase.h"
#include "DeviceModel/parameters/ParameterNames.h"
#include "DeviceModel/parameters/Parameters.h"
#include "DeviceModel/parameters/StandardHartParameters.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "DeviceModel/parameters/ValueWrapper.h"
#include "DeviceModel/services/IUIService.h"
#include "foundation/LanguageSupport.h"
#include "foundation/Persistence.h"

IVirtualMemory& COnlineEdits::Memory() const {
    return *model_.GetParameters()->GetMemory(MemoryKind::Online);
}

const CPrimitiveParameter& COnlineEdits::Tag() const {
    return *Memory().GetPrimitiveParameter(StandardHartParameter::Tag);
}

std::u16string COnlineEdits::Enter(int32_t parameterId, std::u16string_view value) {
    const ValueScope scope(*model_.GetParameters());
    if (areBeingWritten_) return GetLanguageText(u"ENTRY_DURING_WRITING");
    if (Tag().GetValueWrapper()->EqualsWorkingCopy()) formerName_ = dtmName_.GetValue();
    const CBinaryBuffer before = *Memory().GetBuffer(true);
    const std::u16string error =
        model_.GetUIService()->SetEngineeringValue(MemoryKind::Online, parameterId, value);
    if (error.empty()) KeepOverUnknownValue(*Memory().GetPrimitiveParameter(parameterId), before);
    return error;
}

// The answer to a change got lost, and the user types what the actuator had before. It may have the change by
// now, so that one takes the place of the value, and the entry still differs from it.
void COnlineEdits::KeepOverUnknownValue(const CPrimitiveParameter& parameter, const CBinaryBuffer& before) {
    CValueWrapper& value = *parameter.GetValueWrapper();
    if (!parameter.IsValid() && value.EqualsWorkingCopy()) value.CopyToMain(before);
}

void COnlineEdits::Discard() {
    const ValueScope scope(*model_.GetParameters());
    if (!areBeingWritten_) Drop();
}

std::u16string COnlineEdits::GiveUp() {
    const ValueScope scope(*model_.GetParameters());
    const std::u16string edits = ListValues(Get());
    Drop();
    return edits;
}

// The device may have told another name since the tag was entered.
void COnlineEdits::Drop() {
    const ValueScope scope(*model_.GetParameters());
    const bool isNamedByEdit = !Tag().GetValueWrapper()->EqualsWorkingCopy();
    Memory().GetBufferAdministration()->DiscardWorkingCopy();
    if (!isNamedByEdit) return;
    dtmName_.SetValue(Tag().GetTimeStamp() != 0 ? Tag().GetDisplayValue() : formerName_);
    scope.Afterwards(onNameRestored_);
}

// Those that the user doesn't see follow from others. They aren't written.
bool COnlineEdits::BeginWriting() {
    const ValueScope scope(*model_.GetParameters());
    if (std::exchange(areBeingWritten_, true)) return false;
    for (const int32_t id : Memory().GetModifiedParameterIds()) {
        const CPrimitiveParameter* const value = Memory().GetPrimitiveParameter(id);
        if (!value->IsVisible()) value->GetValueWrapper()->CopyWorkingToMain();
    }
    return true;
}

void COnlineEdits::EndWriting() {
    const ValueScope scope(*model_.GetParameters());
    areBeingWritten_ = false;
}

bool COnlineEdits::AreBeingWritten() const {
    const ValueScope scope(*model_.GetParameters());
    return areBeingWritten_;
}

std::vector<CPrimitiveParameter*> COnlineEdits::Get() const {
    const ValueScope scope(*model_.GetParameters());
    std::vector<CPrimitiveParameter*> edits;
    for (const int32_t id : Memory().GetModifiedParameterIds())
        if (CPrimitiveParameter* const value = Memory().GetPrimitiveParameter(id); value->IsVisible())
            edits.push_back(value);
    return edits;
}
