#include "DeviceModel/layout/MenuItem.h"

#include <algorithm>

namespace {

template <class Item>
Item* At(const std::vector<std::unique_ptr<Item>>& items, int32_t index) {
    return index >= 0 && static_cast<size_t>(index) < items.size() ? items[index].get() : nullptr;
}

}  // namespace

int32_t CMenuItemBase::AddAccessBits(int32_t bits) {
    accessBits_ |= bits;
    return bits;
}

IMenuItem* CMenuItemBase::GetChild(int32_t index) const {
    return At(children_, index);
}

MenuElement* CMenuItemBase::AddElement(MenuElement element) {
    return elements_.emplace_back(std::make_unique<MenuElement>(std::move(element))).get();
}

MenuElement* CMenuItemBase::GetElement(int32_t index) const {
    return At(elements_, index);
}

MenuElement* CMenuItemBase::FindElement(int32_t id) const {
    const auto found = std::ranges::find(elements_, id, &MenuElement::id);
    return found == elements_.end() ? nullptr : found->get();
}
