/*
 * Looks sections up by id and keeps ids unique; a found pointer holds until sections are next
 * added or removed.
 */
#include "DeviceModel/services/DocumentationSections.h"

#include <algorithm>

CDocumentSection* CDMDocumentation::FindSection(int32_t id) {
    const auto found = std::ranges::find(sections_, id, &CDocumentSection::id);
    return found == sections_.end() ? nullptr : &*found;
}

bool CDMDocumentation::AddSection(int32_t id, std::u16string_view name) {
    if (FindSection(id)) return false;
    sections_.push_back({id, std::u16string(name)});
    return true;
}
