#include "DtmSpecific/MenuInitializer.h"

#include "DeviceModel/layout/IMenuBuilder.h"
#include "DtmSpecific/GuardedInitialization.h"
#include "DtmSpecific/menus/ActuatorMenus.h"

using namespace Menus;

namespace {

constexpr int32_t kNoHelp = -1;
constexpr int32_t kUsualWidth = -1;

// Texts in braces are replaced when a document leaves the DTM.
std::u16string TextOfKey(std::u16string_view key) {
    return u"{" + std::u16string(key) + u"}";
}

void AddElement(IMenuBuilder& builder, const Element& element) {
    switch (element.kind) {
        case Element::Kind::Caption:
            return builder.AddCaption(TextOfKey(element.text), true);
        case Element::Kind::Procedure:
            return builder.AddMethodButton(element.text, true);
        case Element::Kind::FloatBar:
            return builder.AddFloatBar(element.parameterId, true, true, false);
        case Element::Kind::Parameter:
        case Element::Kind::ReadOnlyParameter:
            return builder.AddParameter(element.parameterId, true,
                                        element.kind == Element::Kind::ReadOnlyParameter, false, kNoHelp,
                                        kUsualWidth, false);
    }
}

void AddTree(IMenuBuilder& builder, const Tree& tree) {
    builder.AddUIControl(tree.progId, false);
    int32_t open = 0;
    const auto endMenusFrom = [&](int32_t depth) {
        for (; open > depth; --open)
            builder.EndMenu();
    };
    for (const Menu& menu : tree.menus) {
        endMenusFrom(menu.depth);
        const std::u16string label = TextOfKey(menu.labelKey);
        builder.BeginMenu(menu.id, std::u16string(tree.name) + std::u16string(menu.name), label, true,
                          kNoHelp);
        ++open;
        builder.AddCaption(label, true);
        for (const Element& element : menu.elements)
            AddElement(builder, element);
    }
    endMenusFrom(0);
}

}  // namespace

void CMenuInitializer::Initialize() {
    InitializeGuarded(u"CMenuInitializer::Initialize", [this] {
        for (const Tree& tree : Trees)
            AddTree(GetMenuBuilder(), tree);
    });
}
