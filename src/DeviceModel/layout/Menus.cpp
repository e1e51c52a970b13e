#include "DeviceModel/layout/Menus.h"

#include <algorithm>
#include <utility>

#include "DeviceModel/parameters/CommonServices.h"
#include "DeviceModel/parameters/IParameters.h"
#include "DeviceModel/parameters/ParameterBase.h"
#include "platform/text/Format.h"

namespace {

constexpr int32_t kNoHelp = -1;

// Menus that were given no roles of their own are for those of the whole tree.
void InheritAccess(IMenuItem& item, int32_t roles) {
    if (item.GetAccessBits() == 0) item.AddAccessBits(roles);
    for (int32_t index = 0; index < item.GetChildCount(); ++index)
        InheritAccess(*item.GetChild(index), roles);
}

}  // namespace

void CMenus::AddUIControl(std::u16string_view progId, bool hideNavigation) {
    auto root = std::make_unique<CMenuItemBase>(RootId, nullptr, u"", true);
    root->AddAccessBits(AllRoles);
    current_ = root.get();
    controls_.push_back({std::u16string(progId), hideNavigation, std::move(root)});
}

// Menus

void CMenus::Begin(Type type, std::optional<int32_t> id, std::u16string_view name, std::u16string_view label,
                   bool visible, int32_t helpContextId) {
    auto* const container = dynamic_cast<CTabContainerMenuItem*>(current_);
    if (!current_ || (type == Type::Tab && !container)) return;
    const int32_t usedId = id ? *id : ++lastId_;
    std::unique_ptr<CMenuItemBase> item =
        type == Type::TabContainer ? std::make_unique<CTabContainerMenuItem>(usedId, current_, label, visible)
                                   : std::make_unique<CMenuItemBase>(usedId, current_, label, visible);
    item->SetHelpContextId(helpContextId);
    if (id) items_[usedId] = item.get();
    IMenuItem* const parent = std::exchange(current_, item.get());
    if (type == Type::Tab)
        container->AddTab(std::move(item));
    else
        parent->AddChild(std::move(item));

    INameLookup& lookup = *services_.GetLookup();
    if (lookup.HasId(usedId)) return;
    lookup.AddName(usedId, id || !name.empty() ? std::u16string(name) : text::Format(u"MenuItem%d", usedId));
}

void CMenus::BeginMenu(int32_t id, std::u16string_view name, std::u16string_view label, bool visible,
                       int32_t helpContextId) {
    Begin(Type::Menu, id, name, label, visible, helpContextId);
}
void CMenus::BeginMenu(std::u16string_view label, std::u16string_view name, bool visible) {
    Begin(Type::Menu, std::nullopt, name, label, visible, kNoHelp);
}
void CMenus::BeginTabContainer(int32_t id, std::u16string_view name, std::u16string_view label, bool visible,
                               int32_t helpContextId) {
    Begin(Type::TabContainer, id, name, label, visible, helpContextId);
}
void CMenus::BeginTabContainer(std::u16string_view label, std::u16string_view name, bool visible) {
    Begin(Type::TabContainer, std::nullopt, name, label, visible, kNoHelp);
}
void CMenus::BeginTab(int32_t id, std::u16string_view name, std::u16string_view label, bool visible,
                      int32_t helpContextId) {
    Begin(Type::Tab, id, name, label, visible, helpContextId);
}
void CMenus::BeginTab(std::u16string_view label, std::u16string_view name, bool visible) {
    Begin(Type::Tab, std::nullopt, name, label, visible, kNoHelp);
}

void CMenus::EndMenu() {
    IMenuItem* const parent = current_ ? current_->GetParent() : nullptr;
    if (!parent) return;
    if (!parent->GetParent()) InheritAccess(*current_, parent->GetAccessBits());
    current_ = parent;
}

// Elements

void CMenus::Add(MenuElement element) {
    MenuElement* const added = current_ ? current_->AddElement(std::move(element)) : nullptr;
    if (added && added->id != 0) elements_[added->id] = added;
}

void CMenus::AddParameter(int32_t parameterId, bool visible, bool readOnly, bool autoSize,
                          int32_t helpContextId, int32_t controlWidth, bool showInstanceDatasetIcon) {
    AddParameter(parameterId, 0, visible, readOnly, autoSize, helpContextId, controlWidth,
                 showInstanceDatasetIcon);
}
void CMenus::AddParameter(int32_t parameterId, int32_t bitMask, bool visible, bool readOnly, bool autoSize,
                          int32_t helpContextId, int32_t controlWidth, bool showInstanceDatasetIcon) {
    Add({.kind = MenuElement::Kind::Parameter,
         .id = parameterId,
         .visible = visible,
         .readOnly = readOnly,
         .autoSize = autoSize,
         .controlWidth = controlWidth,
         .helpContextId = helpContextId,
         .showInstanceDatasetIcon = showInstanceDatasetIcon,
         .bitMask = bitMask});
}
void CMenus::AddHiddenParameter(int32_t parameterId, bool visible, bool readOnly, bool autoSize,
                                int32_t helpContextId, int32_t controlWidth, bool showInstanceDatasetIcon) {
    Add({.kind = MenuElement::Kind::HiddenParameter,
         .id = parameterId,
         .visible = visible,
         .readOnly = readOnly,
         .autoSize = autoSize,
         .controlWidth = controlWidth,
         .helpContextId = helpContextId,
         .showInstanceDatasetIcon = showInstanceDatasetIcon});
}
void CMenus::AddIndexedParameter(int32_t startId, const std::vector<IndexEntry>& path, bool visible,
                                 bool readOnly, bool showInstanceDatasetIcon) {
    Add({.kind = MenuElement::Kind::IndexedParameter,
         .id = startId,
         .visible = visible,
         .readOnly = readOnly,
         .indexPath = path,
         .showInstanceDatasetIcon = showInstanceDatasetIcon});
}
void CMenus::AddFloatBar(int32_t parameterId, bool horizontal, bool visible, bool showInstanceDatasetIcon) {
    Add({.kind = MenuElement::Kind::FloatBar,
         .id = parameterId,
         .visible = visible,
         .horizontal = horizontal,
         .showInstanceDatasetIcon = showInstanceDatasetIcon});
}
void CMenus::AddMethodButton(std::u16string_view methodName, bool visible) {
    Add({.kind = MenuElement::Kind::MethodButton, .text = std::u16string(methodName), .visible = visible});
}
void CMenus::AddCaption(std::u16string_view text, bool visible) {
    AddCaption(0, text, visible);
}
void CMenus::AddCaption(int32_t id, std::u16string_view text, bool visible) {
    Add({.kind = MenuElement::Kind::Caption, .id = id, .text = std::u16string(text), .visible = visible});
}
void CMenus::AddStaticText(std::u16string_view text, bool visible) {
    Add({.kind = MenuElement::Kind::StaticText, .text = std::u16string(text), .visible = visible});
}
void CMenus::AddImage(std::u16string_view path) {
    Add({.kind = MenuElement::Kind::Image, .text = std::u16string(path)});
}
void CMenus::AddCustomDialog(int32_t id) {
    Add({.kind = MenuElement::Kind::CustomDialog, .id = id});
}
void CMenus::AddColumnBreak() {
    Add({.kind = MenuElement::Kind::ColumnBreak});
    if (current_) current_->SetTwoColumns(true);
}
void CMenus::AddRowBreak() {
    Add({.kind = MenuElement::Kind::RowBreak});
    if (current_) current_->SetTwoColumns(true);
}
void CMenus::SetVerticalDivider(bool on) {
    if (!current_) return;
    current_->SetVerticalDivider(on);
    current_->SetTwoColumns(true);
}
void CMenus::AddAccessBits(int32_t bits) {
    if (current_) current_->AddAccessBits(bits);
}

// Look-ups

IMenuItem* CMenus::GetMenuItem(int32_t id) const {
    const auto found = items_.find(id);
    return found == items_.end() ? nullptr : found->second;
}

MenuElement* CMenus::GetElement(int32_t id) const {
    const auto found = elements_.find(id);
    return found == elements_.end() ? nullptr : found->second;
}

const CMenus::UIControlEntry* CMenus::FindUIControl(std::u16string_view progId) const {
    const auto found = std::ranges::find(controls_, progId, &UIControlEntry::progId);
    return found == controls_.end() ? nullptr : &*found;
}

IMenuItem* CMenus::FindMenu(IMenuItem& item, int32_t accessMask, int32_t id) {
    if (item.GetId() == id && (item.GetAccessBits() & accessMask)) return &item;
    for (int32_t index = 0; index < item.GetChildCount(); ++index)
        if (IMenuItem* const found = FindMenu(*item.GetChild(index), accessMask, id)) return found;
    return nullptr;
}

IMenuItem* CMenus::FindMenuItem(int32_t accessMask, std::u16string_view progId,
                                std::u16string_view name) const {
    const UIControlEntry* const control = FindUIControl(progId);
    const INameLookup& lookup = *services_.GetLookup();
    return control && lookup.HasName(name) ? FindMenu(*control->root, accessMask, lookup.GetIDForName(name))
                                           : nullptr;
}

CPrimitiveParameter* CMenus::GetPrimitiveParameter(MemoryKind memoryKind, int32_t parameterId) const {
    return dynamic_cast<CPrimitiveParameter*>(parameters_.GetMemory(memoryKind)->GetParameter(parameterId));
}
