/*
 * Keeps groups as tables of references and turns a member id or an index into the parameter it
 * stands for. Adding records the parameter's id, not a pointer; the memory is asked for the
 * parameter on each lookup, in FindReferenced, which both group types share. A reference to a
 * collection can select one of that collection's members, so a lookup may pass through several
 * collections before it ends.
 */
#include "DeviceModel/parameters/Collection.h"

#include <algorithm>

#include "DeviceModel/parameters/IVirtualMemory.h"
#include "foundation/Exceptions.h"
#include "foundation/LanguageSupport.h"

namespace {

[[noreturn]] void ThrowDuplicate() {
    throw TextException(GetLanguageText(u"COLLECTION_DUPLICATE_PARAMETER"));
}

// Null when the memory lacks the parameter, or when a member is selected in something that has none.
CParameterBase* FindReferenced(const IVirtualMemory& memory, const Member& member) {
    CParameterBase* referenced = memory.GetParameter(member.referencedId);
    if (!referenced || member.kind == ParameterKind::Primitive) return referenced;
    const int32_t selected = ResolveIndexEntry(memory, member.selection);
    if (selected == -1) return referenced;
    // An index array fails this cast and yields null, which the callers turn into their own error.
    // GetMember doesn't return null for an unknown id but raises by itself.
    const auto* collection = dynamic_cast<CStandardCollectionParameter*>(referenced);
    return collection ? collection->GetMember(selected) : nullptr;
}

}  // namespace

void CStandardCollectionParameter::Add(int32_t memberId, Member member) {
    // try_emplace leaves the first member of a taken id in place, and the caller learns of it by
    // the error.
    if (!members_.try_emplace(memberId, std::move(member)).second) ThrowDuplicate();
}

void CStandardCollectionParameter::AddMember(int32_t memberId, int32_t parameterId,
                                             std::u16string_view labelKey, std::u16string_view helpKey) {
    Add(memberId,
        {parameterId, std::u16string(labelKey), std::u16string(helpKey), ParameterKind::Primitive, {}});
}

void CStandardCollectionParameter::AddCollectionMember(int32_t memberId, int32_t collectionId,
                                                       IndexEntry selection, std::u16string_view labelKey,
                                                       std::u16string_view helpKey) {
    Add(memberId, {collectionId, std::u16string(labelKey), std::u16string(helpKey), ParameterKind::Collection,
                   selection});
}

CParameterBase* CStandardCollectionParameter::GetMember(int32_t memberId) const {
    const auto found = members_.find(memberId);
    // An id without an entry and an entry whose parameter is not in the memory end in the same
    // error.
    CParameterBase* member = found == members_.end() ? nullptr : FindReferenced(GetMemory(), found->second);
    if (!member) throw TextException(GetLanguageText(u"COLLECTION_PARAMETER_NOT_FOUND"));
    return member;
}

std::span<const uint8_t> CStandardCollectionParameter::GetMemberRawData(int32_t memberId) const {
    const CParameterBase* member = GetMember(memberId);
    if (member->GetKind() != ParameterKind::Primitive)
        throw TextException(GetLanguageText(u"DATATYPE_NOT_SUPPORTED"));
    return member->GetBufferData();
}

// The pointer leads into the vector, so it holds only until the next element is added.
const ArrayElement* CHARTIndexArray::Find(int32_t index) const {
    const auto found = std::ranges::find(elements_, index, &ArrayElement::index);
    return found == elements_.end() ? nullptr : &*found;
}

void CHARTIndexArray::AddElement(int32_t index, int32_t collectionId, IndexEntry selection,
                                 std::u16string_view labelKey, std::u16string_view helpKey) {
    if (Find(index)) ThrowDuplicate();
    elements_.push_back({{collectionId, std::u16string(labelKey), std::u16string(helpKey),
                          ParameterKind::Collection, selection},
                         index});
    // The size comes from the first element whose collection is in the memory and has a size other
    // than zero, unless SetElementSize has set one before. Elements added after that don't change
    // it.
    if (elementSize_ != 0) return;
    if (const CParameterBase* referenced = GetMemory().GetParameter(collectionId))
        elementSize_ = referenced->GetSize();
}

CParameterBase* CHARTIndexArray::GetParameterAtIndex(int32_t index) const {
    const ArrayElement* element = Find(index);
    CParameterBase* parameter = element ? FindReferenced(GetMemory(), *element) : nullptr;
    if (!parameter)
        throw CBaseException(u"CHARTIndexArray::GetParameterAtIndex",
                             GetLanguageText(u"COLLECTION_PARAMETER_NOT_FOUND"), u"");
    return parameter;
}
