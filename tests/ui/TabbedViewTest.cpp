/*
 * Drives a tabbed view with two pages through keyboard and mouse. Values go in as ControlData, and
 * what the user types comes out again through TakeEntered. The control list, built afresh at each
 * look, shows which page is in front, while the state is asked of the view as a whole.
 */
#include "platform/com/Apartment.h"
#include "platform/window/Bars.h"
#include "platform/window/Panes.h"
#include "support/User.h"
#include "ui/ControlPage.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

TEST(TabbedView, ShowsAPageAtATimeAndAnswersForAll) {
    // The inner block destroys the page and the user before CoUninitialize ends COM on this
    // thread.
    CoInitialize();
    {
        ControlPage page(R"(
            <TabbedContainer viewId='1'>
                <GenericView viewId='11' label='First' layoutManager='SingleColumnLayout'>
                    <FdtTextControl tag='a' label='A'/><FdtTextControl tag='b' label='B'/>
                </GenericView>
                <GenericView viewId='12' label='Second' layoutManager='SingleColumnLayout'>
                    <FdtTextControl tag='c' label='C'/>
                </GenericView>
            </TabbedContainer>)");
        User user;
        const auto list = [&] { return text::ToUtf8(page.GetView().BuildControlList()); };
        EXPECT_THAT(list(), HasSubstr("tag=\"a\""));
        EXPECT_THAT(list(), Not(HasSubstr("tag=\"c\"")));
        page.Tell("<ControlData tag='a' value='1' modified='1'/><ControlData tag='b' value='2'/>");

        SetFocus(page.GetView().GetWindow());
        user.Press(VK_TAB);
        user.Run();
        EXPECT_EQ(GetWindowText(GetFocus()), u"2");
        user.Press(VK_TAB);  // the tabs come round again
        user.Press(VK_RIGHT);
        user.Run();
        EXPECT_THAT(list(), HasSubstr("tag=\"c\""));
        // The modified control is on the first page, which is now hidden, and nothing has been
        // told to the second. So the answer must cover both.
        EXPECT_TRUE(page.GetView().HasModifiedValidControls());
        EXPECT_EQ(page.GetView().GetState(), ControlState::Modified);
        page.Tell("<ControlData tag='c' value='3'/>");
        user.Press(VK_TAB);
        user.Type(u"4");
        user.Run();
        // The typed 4 replaces the 3 instead of joining it, and the values told to the controls
        // don't count as entered.
        EXPECT_THAT(page.TakeEntered(), ElementsAre("c=4"));

        const HWND tabs = GetChildren(page.GetView().GetWindow()).front();
        user.Click(tabs);
        user.Pick(tabs, 0);
        user.Run();
        // The 1 is the value of the first field on the page just picked.
        EXPECT_EQ(GetWindowText(GetFocus()), u"1") << "the focus goes from page to page";
    }
    CoUninitialize();
}

}  // namespace
