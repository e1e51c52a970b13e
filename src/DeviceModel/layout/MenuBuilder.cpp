// <UILayoutDescription progId="...">
//     <NavigationArea hide="0">                         empty when one view is asked for
//         <Entry label="Status" assignedApplicationViewId="1005004" dataStatus="0" semanticError=""/>
//     </NavigationArea>
//     <ApplicationArea enableIconTooltip="1">
//         <GenericView viewId="0" .../>                 shown first
//         <GenericView viewId="1005004" label="Status" layoutManager="SingleColumnLayout">
//             <FdtCaptionControl label="Status"/>
//             <FdtNumericControl tag="23" enabled="0" showInstanceDatasetIcon="0"/>
//         </GenericView>
//     </ApplicationArea>
// </UILayoutDescription>
//
// Texts are written as keys in braces and translated at the end. "viewID" of navigation updates has its
// spelling from the controls that read it.
#include "DeviceModel/layout/MenuBuilder.h"

#include <algorithm>

#include "DeviceModel/layout/MenuView.h"
#include "DeviceModel/layout/UILayoutDescription.h"
#include "DeviceModel/parameters/IParameters.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "fdt/documents/UserInfo.h"
#include "foundation/Guards.h"
#include "foundation/Translator.h"

namespace {

constexpr std::u16string_view kLayout =
    u"<UILayoutDescription><NavigationArea/><ApplicationArea enableIconTooltip='1'><GenericView viewId='0' "
    u"layoutManager='SingleColumnLayout'/></ApplicationArea></UILayoutDescription>";
constexpr std::u16string_view kNavigationUpdate =
    u"<UILayoutDescription><NavigationArea/></UILayoutDescription>";

// The bits of the roles that a user has.
int32_t GetAccessMask(const CUserInfo& user) {
    constexpr int32_t kLevels[] = {1, 2, 4, 8};  // observer, operator, maintenance, planning engineer
    constexpr int32_t kOemService = 16;
    constexpr int32_t kAdministrator = 32;
    int32_t mask = 0;
    try {
        const auto level = static_cast<int32_t>(user.GetUserLevel());
        if (level >= 0 && level < std::ssize(kLevels)) mask |= kLevels[level];
        if (user.IsOEMService()) mask |= kOemService;
        if (user.IsAdministrator()) mask |= kAdministrator;
    } catch (const CBaseException&) {
        // The frame hasn't told who the user is.
    }
    return mask;
}

// A document of one request, and the menus that its user may see.
class Layout {
  public:
    Layout(std::u16string_view xml, int32_t accessMask) : root_(xml), accessMask_(accessMask) {}

    CXmlBuilder At(std::u16string_view name) const {
        return CXmlBuilder(root_.GetElement()->selectSingleNode(name));
    }
    void Describe(const CMenus::UIControlEntry& control) const {
        root_.SetAttribute(u"progId", control.progId);
        At(u"NavigationArea").SetAttribute(u"hide", control.hideNavigation);
    }

    template <class Visit>
    void ForEachMenuIn(const IMenuItem& item, Visit&& visit) const {
        for (int32_t index = 0; index < item.GetChildCount(); ++index) {
            const IMenuItem& menu = *item.GetChild(index);
            if (menu.IsVisible() && (menu.GetAccessBits() & accessMask_)) visit(menu);
        }
    }

    std::u16string Deliver() const {
        CTranslator::TranslateAttributeValues(root_.GetElement());
        return root_.GetXML();
    }

  private:
    CXmlBuilder root_;
    int32_t accessMask_;
};

void AddEntry(const Layout& layout, const CXmlBuilder& parent, const IMenuItem& menu,
              const CParameterDescriptionBuilder& values) {
    const MenuState state = GetMenuState(menu, values);
    const CXmlBuilder entry = parent.AddElement(
        u"Entry", {{u"label", menu.GetLabel()}, {u"assignedApplicationViewId", menu.GetId()}});
    if (menu.GetParent()->GetId() == CMenus::RootId) entry.SetAttribute(u"tag", u"RootItem");
    entry.SetAttribute(u"dataStatus", static_cast<uint32_t>(state.status));
    entry.SetAttribute(u"semanticError", state.errorText);
    layout.ForEachMenuIn(menu, [&](const IMenuItem& child) { AddEntry(layout, entry, child, values); });
}

// An edit isn't hidden by a value that is missing, or wrong, on another page.
uint32_t Rank(DataStatus status) {
    constexpr auto kAboveAllButModified = static_cast<uint32_t>(DataStatus::NotAvailable) + 1;
    return status == DataStatus::Modified ? kAboveAllButModified : static_cast<uint32_t>(status);
}

// Menus come behind those that they hold, with the worst state of all of them.
DataStatus AddState(const Layout& layout, const CXmlBuilder& area, const IMenuItem& menu,
                    const CParameterDescriptionBuilder& values) {
    const MenuState state = GetMenuState(menu, values);
    DataStatus worst = state.status;
    layout.ForEachMenuIn(menu, [&](const IMenuItem& child) {
        worst = std::ranges::max(worst, AddState(layout, area, child, values), {}, Rank);
    });
    area.AddElement(u"ApplicationView", {{u"viewID", menu.GetId()},
                                         {u"state", static_cast<uint32_t>(worst)},
                                         {u"semanticError", state.errorText}});
    return worst;
}

}  // namespace

std::u16string CMenuBuilder::GetLayoutDescription(const CUserInfo& user, std::u16string_view uiProgId,
                                                  MemoryKind memoryKind) {
    const ValueScope scope(GetParameters());
    accessMask_ = GetAccessMask(user);
    const Layout layout(kLayout, accessMask_);
    if (const UIControlEntry* control = FindUIControl(uiProgId)) {
        LogErrors(u"", u"CMenuBuilder::GetLayoutDescription", [&] {
            layout.Describe(*control);
            const CParameterDescriptionBuilder values(GetParameters().GetMemory(memoryKind),
                                                      GetMaxValueAge());
            layout.ForEachMenuIn(*control->root, [&](const IMenuItem& menu) {
                AddEntry(layout, layout.At(u"NavigationArea"), menu, values);
            });
        });
    }
    return layout.Deliver();
}

std::u16string CMenuBuilder::GetLayoutDescriptionForView(const CUserInfo& user, std::u16string_view uiProgId,
                                                         MemoryKind memoryKind, uint32_t viewId) {
    const ValueScope scope(GetParameters());
    accessMask_ = GetAccessMask(user);
    const UIControlEntry* const control = FindUIControl(uiProgId);
    const IMenuItem* const menu =
        control ? FindMenu(*control->root, accessMask_, static_cast<int32_t>(viewId)) : nullptr;
    std::u16string result;
    if (menu)
        LogErrors(u"", u"CMenuBuilder::GetLayoutDescriptionForView", [&] {
            const Layout layout(kLayout, accessMask_);
            layout.Describe(*control);
            const CMenuView view(*GetParameters().GetMemory(memoryKind), GetOperations(), GetPictures());
            view.AddTo(layout.At(u"ApplicationArea"), *menu);
            result = layout.Deliver();
        });
    return result.empty() ? Layout(kLayout, accessMask_).Deliver() : result;
}

std::u16string CMenuBuilder::GetNavigationDescription(MemoryKind memoryKind, std::u16string_view uiProgId) {
    const ValueScope scope(GetParameters());
    const Layout layout(kNavigationUpdate, accessMask_);
    if (const UIControlEntry* control = FindUIControl(uiProgId)) {
        LogErrors(u"", u"CMenuBuilder::GetNavigationDescription", [&] {
            const CParameterDescriptionBuilder values(GetParameters().GetMemory(memoryKind),
                                                      GetMaxValueAge());
            layout.ForEachMenuIn(*control->root, [&](const IMenuItem& menu) {
                AddState(layout, layout.At(u"NavigationArea"), menu, values);
            });
        });
    }
    return layout.Deliver();
}
