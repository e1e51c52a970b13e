/*
 * Builds the two menu trees of the actuator with CMenuInitializer and holds them against the
 * expected nesting and against the parameters that an ActuatorMemory has. Outline turns a tree
 * into a short string, so that order and nesting are compared at once. The walk over the menus
 * then gathers the parameters they show, and the catalogue's later parameters are finally looked
 * up among these.
 */
#include <gtest/gtest.h>

#include <set>

#include "DeviceModel/layout/Menus.h"
#include "DeviceModel/parameters/Parameters.h"
#include "DtmSpecific/ActuatorMemory.h"
#include "DtmSpecific/MenuInitializer.h"
#include "DtmSpecific/ParameterCatalogue.h"
#include "platform/text/Text.h"

namespace {

// "1 (2) 3": menu 2 lies in menu 1, and 3 follows 1. Thousands are left out.
std::string Outline(const IMenuItem& parent) {
    std::string outline;
    for (int32_t index = 0; index < parent.GetChildCount(); ++index) {
        const IMenuItem& menu = *parent.GetChild(index);
        if (index > 0) outline += ' ';
        outline += std::to_string(menu.GetId() % 1000);
        if (menu.GetChildCount() > 0) outline += " (" + Outline(menu) + ")";
    }
    return outline;
}

TEST(ActuatorMenus, OfferEveryParameterOnceAMenuInTheOrderOfTheManual) {
    ActuatorMemory actuator;
    CParameters parameters;
    CMenus menus(parameters, actuator.services);
    CMenuInitializer(menus).Initialize();

    EXPECT_EQ(Outline(*menus.GetMenuItem(1005000)), "1 (2) 3 4 5 12 6 8 9 10 11 13");
    EXPECT_EQ(Outline(*menus.GetMenuItem(1010000)), "6 8 9 10 11");

    std::set<int32_t> shown;
    std::vector<std::pair<int32_t, int32_t>> readOnly;  // menu and parameter
    for (const int32_t tree : {1005000, 1010000}) {
        // A tree is searched from its root up to root + 13, and numbers for which there is no menu
        // are skipped.
        for (int32_t id = tree; id <= tree + 13; ++id) {
            const IMenuItem* menu = menus.GetMenuItem(id);
            if (!menu) continue;
            EXPECT_EQ(menu->GetAccessBits(), CMenus::AllRoles) << id;
            EXPECT_EQ(menu->GetElement(0)->text, menu->GetLabel()) << id;
            // Starts anew for each menu, so a parameter may stand in several menus but not twice
            // in one. The set of shown parameters goes on over both trees.
            std::set<int32_t> seen;
            for (int32_t index = 0; index < menu->GetElementCount(); ++index) {
                const MenuElement& element = *menu->GetElement(index);
                if (element.id == 0) continue;
                EXPECT_TRUE(seen.insert(element.id).second) << id << " has twice " << element.id;
                EXPECT_NE(actuator.memory.LookupParameter(element.id), nullptr) << element.id;
                shown.insert(element.id);
                if (element.readOnly) readOnly.emplace_back(id, element.id);
            }
        }
    }
    // The pairs come in the order of the walk, by menu and then by place within it, so moving a
    // read-only element changes this list too.
    EXPECT_EQ(
        readOnly,
        (std::vector<std::pair<int32_t, int32_t>>{
            {1005001, 24}, {1005001, 21}, {1005001, 22}, {1005001, 23}, {1005004, 1100}, {1010011, 114}}));

    shown.insert(Catalogue::ParameterId(u"dummy"));  // stands for spare bytes
    for (const Catalogue::ParameterRow& row : Catalogue::LaterParameters)
        EXPECT_TRUE(shown.contains(row.id)) << "no menu shows " << text::ToUtf8(row.name);
}

}  // namespace
