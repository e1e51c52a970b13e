/*
 * Follows a path of indexes from a starting parameter through nested index arrays and collections.
 * Each step first turns its entry into a number, literal or read from another parameter, then asks
 * the current container for that element.
 */
#include "DeviceModel/parameters/IndexPath.h"

#include "DeviceModel/parameters/Collection.h"
#include "DeviceModel/parameters/IVirtualMemory.h"
#include "foundation/Exceptions.h"
#include "foundation/LanguageSupport.h"
#include "platform/text/Numbers.h"

int32_t ResolveIndexEntry(const IVirtualMemory& memory, const IndexEntry& entry) {
    // -1 is returned before the lookup for both kinds, so "nothing selected" is never taken for a
    // parameter id.
    if (entry.kind == IndexEntry::Kind::Literal || entry.value == -1) return entry.value;
    const CParameterBase* holder = memory.GetParameter(entry.value);
    if (holder && holder->GetKind() == ParameterKind::Primitive) {
        // The device may have sent anything, NaN included.
        const double index = holder->GetValueWrapper()->GetDouble();
        // NaN fails both comparisons and ends in the exception below.
        if (index >= -0x1p63 && index < 0x1p63) return text::TruncateToInt32(index);
    }
    throw TextException(GetLanguageText(u"COLLECTION_PARAMETER_NOT_FOUND"));
}

CParameterBase* ResolveIndexedParameter(const IVirtualMemory& memory, int32_t parameterId,
                                        const std::vector<IndexEntry>& path) {
    CParameterBase* parameter = memory.GetParameter(parameterId);
    for (const IndexEntry& entry : path) {
        if (const auto* array = dynamic_cast<CHARTIndexArray*>(parameter))
            parameter = array->GetParameterAtIndex(ResolveIndexEntry(memory, entry));
        else if (const auto* collection = dynamic_cast<CStandardCollectionParameter*>(parameter))
            parameter = collection->GetMember(ResolveIndexEntry(memory, entry));
        else
            break;
    }
    // Null fails both casts and so stays null; a parameter that is no container is returned as it
    // is, with the rest of the path unused.
    return parameter;
}
