#include "ui/Engineer.h"

namespace {

TEST_F(Engineer, SeesTheActuatorsValuesAndChangesOne) {
    Open(kOnlineFunction);
    EXPECT_NE(FindText(u"Pravant HART"), HWND::None);
    ChoosePage(u"Operating data");
    EXPECT_EQ(Read(u"Total starts"), u"1289");

    ChoosePage(u"Torque");
    const HWND torque = FindValue(u"Closing torque");
    ASSERT_NE(torque, HWND::None) << DescribeWindows(site->GetControlWindow());
    user.Click(torque);
    user.Press('A', {.control = true});
    user.Type(u"65");
    Settle();
    EXPECT_EQ(Read(u"Closing torque"), u"65");
    EXPECT_NE(Find([](const window::Window& one) { return one.GetTip() == u"This value is modified!"; }),
              HWND::None);
}

}  // namespace
