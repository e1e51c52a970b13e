#include "core/OfflineEdits.h"

#include <utility>

#include "DeviceModel/DeviceModel.h"
#include "DeviceModel/parameters/Parameters.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "DeviceModel/services/IUIService.h"
#include "foundation/LanguageSupport.h"

IVirtualMemory& COfflineEdits::DataSet() const {
    return *model_.GetParameters()->GetMemory(MemoryKind::Offline);
}

std::u16string COfflineEdits::Enter(int32_t parameterId, std::u16string_view value) {
    const ValueScope scope(*model_.GetParameters());
    if (transfers_ > 0) return GetLanguageText(u"ENTRY_DURING_TRANSFER");
    return model_.GetUIService()->SetEngineeringValue(MemoryKind::Offline, parameterId, value);
}

void COfflineEdits::Discard() {
    const ValueScope scope(*model_.GetParameters());
    DataSet().GetBufferAdministration()->DiscardWorkingCopy();
    givenUp_.clear();
    isReplacementUntold_ = false;
}

bool COfflineEdits::AreWaiting() const {
    const ValueScope scope(*model_.GetParameters());
    return DataSet().GetBufferAdministration()->CompareWorkingCopy();
}

std::vector<int32_t> COfflineEdits::Apply() {
    const ValueScope scope(*model_.GetParameters());
    if (transfers_ > 0) return {};
    std::vector<int32_t> edits = DataSet().GetModifiedParameterIds();
    DataSet().GetBufferAdministration()->CommitWorkingCopy();
    if (!edits.empty()) isReplacementUntold_ = false;
    return edits;
}

bool COfflineEdits::DropGivenUp() {
    const ValueScope scope(*model_.GetParameters());
    givenUp_.clear();
    return std::exchange(isReplacementUntold_, false);
}

void COfflineEdits::BeginTransfer() {
    const ValueScope scope(*model_.GetParameters());
    if (transfers_++ > 0 || !AreWaiting()) return;
    givenUp_ = DataSet().GetModifiedParameterIds();
    givenUpValues_ = *DataSet().GetBuffer(true);
    DataSet().GetBufferAdministration()->DiscardWorkingCopy();
    isReplacementUntold_ = true;
}

void COfflineEdits::EndTransfer(bool hasSucceeded) {
    const ValueScope scope(*model_.GetParameters());
    if (hasSucceeded) givenUp_.clear();
    if (--transfers_ > 0 || givenUp_.empty()) return;
    DataSet().GetBufferAdministration()->RestoreEdits(std::exchange(givenUp_, {}), givenUpValues_);
    isReplacementUntold_ = false;
}
