// u32   number of items
//       each item, by name: text, stored value (StreamWrapper.cpp)
#include "fdt/dtm/Repository.h"

#include <stdexcept>

#include "fdt/dtm/StreamWrapper.h"

void CRepository::SetItem(std::u16string_view name, const _variant_t& value) {
    // The trial goes into a stream of its own before the lock is taken, so a refused value leaves
    // items_ and modified_ untouched.
    CStreamWrapper(CreateMemoryStream()).WriteVariant(value);  // later it would keep the whole data set back
    const CAutoLock hold(lock_.GetCriticalSection());
    items_.insert_or_assign(std::u16string(name), value);
    modified_ = true;
}

_variant_t CRepository::GetItem(std::u16string_view name) const {
    const CAutoLock hold(lock_.GetCriticalSection());
    const auto found = items_.find(name);
    if (found == items_.end()) throw std::runtime_error("CRepository: Item not found");
    return found->second;
}

void CRepository::Save(CStreamWrapper& stream) const {
    const CAutoLock hold(lock_.GetCriticalSection());
    // ReadItems has nothing but this count to tell it where the items end.
    stream.WriteDWORD(static_cast<uint32_t>(items_.size()));
    for (const auto& [name, value] : items_) {
        stream.WriteString(name);
        stream.WriteVariant(value);
    }
}

CRepository::Items CRepository::ReadItems(CStreamWrapper& stream) {
    Items items;
    for (uint32_t left = stream.ReadDWORD(); left > 0; --left) {
        // The name needs its own statement: as two arguments of one call, name and value could be
        // read in either order.
        std::u16string name = stream.ReadString();
        items.insert_or_assign(std::move(name), stream.ReadVariant());
    }
    return items;
}

void CRepository::Load(Items items) {
    const CAutoLock hold(lock_.GetCriticalSection());
    // merge moves over only names that the new items lack, so a stored value wins: {a=1} loaded
    // over {a=2, b=3} gives {a=1, b=3}.
    items.merge(items_);
    items_ = std::move(items);
    modified_ = false;
}

bool CRepository::IsModified() const {
    const CAutoLock hold(lock_.GetCriticalSection());
    return modified_;
}

void CRepository::ResetModified() {
    const CAutoLock hold(lock_.GetCriticalSection());
    modified_ = false;
}
