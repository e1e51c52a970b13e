/*
 * Builds small menu trees through begin and end calls and checks what can be found in them
 * afterwards. Each end call closes the innermost open item, so what is added in between belongs to
 * that item. The tests cover access by role, tabs within containers and generated ids.
 */
#include "DeviceModel/layout/Menus.h"

#include <gtest/gtest.h>

#include "DeviceModel/parameters/CommonServices.h"
#include "DeviceModel/parameters/Parameters.h"

namespace {

constexpr int32_t kOperator = 2;
constexpr int32_t kAdministrator = 32;
constexpr std::u16string_view kControl = u"Test.Control";

struct MenuTrees {
    MenuTrees() { menus.AddUIControl(kControl, false); }

    CParameters parameters;
    CCommonServices services;
    // Declared last, since it is built from the two members above.
    CMenus menus{parameters, services};
};

TEST(Menus, AreFoundByNameForThoseWhoMaySeeThem) {
    MenuTrees trees;
    CMenus& menus = trees.menus;
    menus.BeginMenu(10, u"outer", u"", true, -1);
    menus.BeginMenu(11, u"for all", u"", true, -1);
    menus.EndMenu();
    menus.BeginMenu(12, u"for administrators", u"", true, -1);
    // Applies to menu 12, which is still open. The operator's 2 shares no bit with 32, so that
    // role doesn't find it.
    menus.AddAccessBits(kAdministrator);
    menus.EndMenu();
    menus.EndMenu();

    const auto find = [&](int32_t role, std::u16string_view name) {
        const IMenuItem* item = menus.FindMenuItem(role, kControl, name);
        // 0 stands for "not found", which works because no menu here has that id.
        return item ? item->GetId() : 0;
    };
    EXPECT_EQ(find(kOperator, u"for all"), 11);
    EXPECT_EQ(find(kOperator, u"for administrators"), 0);
    EXPECT_EQ(find(kAdministrator, u"for administrators"), 12);
    EXPECT_EQ(find(kAdministrator, u"unknown"), 0);
    EXPECT_EQ(menus.FindMenuItem(kOperator, u"Other.Control", u"for all"), nullptr);
}

TEST(Menus, TabsArePagesOfTheirContainerNotMenusOfTheirOwn) {
    MenuTrees trees;
    CMenus& menus = trees.menus;
    menus.BeginMenu(10, u"menu", u"", true, -1);
    // Needs no end call; the three below close the tab, the container and the menu.
    menus.BeginTab(u"", u"tab outside a container", true);  // isn't begun
    menus.AddCaption(7, u"of the menu", true);
    menus.BeginTabContainer(11, u"container", u"", true, -1);
    // The container is open but no tab is, so the caption is dropped and its id stays unknown.
    menus.AddCaption(8, u"has no place", true);
    menus.BeginTab(12, u"tab", u"", true, -1);
    menus.AddCaption(9, u"of the tab", true);
    menus.EndMenu();
    menus.EndMenu();
    menus.EndMenu();

    const auto& container = dynamic_cast<const CTabContainerMenuItem&>(*menus.GetMenuItem(11));
    EXPECT_EQ(menus.GetMenuItem(10)->GetElementCount(), 1);
    EXPECT_EQ(container.GetChildCount(), 0);
    EXPECT_EQ(container.GetElementCount(), 0);
    ASSERT_EQ(container.GetTabs().size(), 1u);
    EXPECT_EQ(container.GetTabs()[0]->FindElement(9), menus.GetElement(9));
    EXPECT_EQ(menus.GetElement(8), nullptr);
}

TEST(Menus, OnesWithoutAnIdGetIdAndName) {
    MenuTrees trees;
    trees.menus.BeginMenu(u"", u"", true);
    // The generated name is "MenuItem" followed by the generated id.
    EXPECT_EQ(trees.services.GetLookup()->GetIDForName(u"MenuItem1000001"), 1000001);
    EXPECT_EQ(trees.menus.GetMenuItem(1000001), nullptr);
}

}  // namespace
