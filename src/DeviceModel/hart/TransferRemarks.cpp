#include "DeviceModel/hart/TransferRemarks.h"

#include <algorithm>

#include "DeviceModel/parameters/ParameterBase.h"
#include "DeviceModel/parameters/ParameterNames.h"
#include "foundation/LanguageSupport.h"
#include "platform/text/Format.h"

void CTransferRemarks::Add(Origin origin, std::u16string_view reason,
                           const std::vector<CPrimitiveParameter*>& values) {
    hasAnswer_ |= origin == Origin::Device;
    auto remark = std::ranges::find(remarks_, reason, &Remark::reason);
    if (remark == remarks_.end()) remark = remarks_.insert(remark, {std::u16string(reason), {}});
    std::vector<CPrimitiveParameter*>& known = remark->values;
    for (CPrimitiveParameter* const value : values)
        if (std::ranges::count(values, value) == 1 && !std::ranges::count(known, value))
            known.push_back(value);
}

void CTransferRemarks::Add(const CTransferRemarks& other,
                           const std::function<bool(int32_t parameterId)>& isMeant) {
    for (const Remark& remark : other.remarks_) {
        std::vector<CPrimitiveParameter*> values = remark.values;
        std::erase_if(values, [&](const CPrimitiveParameter* value) { return !isMeant(value->GetId()); });
        Add(other.hasAnswer_ ? Origin::Device : Origin::Line, remark.reason, values);
    }
}

bool CTransferRemarks::Remark::IsAbout(const std::function<bool(int32_t parameterId)>& isMeant) const {
    return std::ranges::any_of(values, isMeant, &CPrimitiveParameter::GetId);
}

bool CTransferRemarks::IsAbout(const std::function<bool(int32_t parameterId)>& isMeant) const {
    return std::ranges::any_of(remarks_, [&](const Remark& remark) { return remark.IsAbout(isMeant); });
}

void CTransferRemarks::KeepAbout(const std::function<bool(int32_t parameterId)>& isMeant) {
    std::erase_if(remarks_, [&](const Remark& remark) { return !remark.IsAbout(isMeant); });
}

std::u16string CTransferRemarks::GetText(uint32_t namedValues) const {
    std::u16string text;
    for (const Remark& remark : remarks_) {
        const std::u16string names = NameParameters(remark.values, namedValues);
        text += text.empty() ? u"" : u"\n";
        text += names.empty() ? remark.reason
                              : text::Format(GetLanguageText(u"TRANSFER_REMARK"), remark.reason, names);
    }
    return text;
}
