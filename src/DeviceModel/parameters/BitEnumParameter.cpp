/*
 * Keeps the masks of a bit enumeration as values in the inherited entry list, where they are found
 * again by position.
 */
#include "DeviceModel/parameters/BitEnumParameter.h"

void CBitEnumParameter::AddBitEnumValue(uint32_t mask, std::u16string descriptionKey, std::u16string helpKey,
                                        int32_t statusClass) {
    AddEntry({mask, std::move(descriptionKey), std::move(helpKey), statusClass});
}

uint32_t CBitEnumParameter::GetMaskAt(uint32_t index) const {
    if (index >= GetBitCount()) throw std::runtime_error("Invalid index");
    return GetEntries()[index].value;
}
