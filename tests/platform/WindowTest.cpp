#include <string>
#include <vector>

#include "platform/window/Edit.h"
#include "platform/window/Lists.h"
#include "platform/window/User.h"
#include "platform/window/WindowImpl.h"

namespace {

using testing::ElementsAre;
using window::ComboBox;
using window::Edit;

// A window whose map notes what it gets, by name.
class Noting : public CWindowImpl {
  public:
    std::vector<std::string> seen;
    std::function<void(uint32_t message, WPARAM wParam, LPARAM lParam)> on;

  protected:
    bool ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override {
        if (message == WM_COMMAND)
            seen.push_back("command " + std::to_string(LOWORD(wParam)) + " " +
                           std::to_string(HIWORD(wParam)));
        if (on) on(message, wParam, lParam);
        return ReflectNotifications(message, wParam, lParam, result);
    }
};

constexpr uint32_t kChild = WS_CHILD | WS_VISIBLE | WS_TABSTOP;

TEST(Window, TakesWhatTheUserTypesWhereTheFocusIs) {
    Noting top;
    top.Create({u"", HWND::None, {0, 0, 400, 300}, WS_VISIBLE});
    const HWND first = CreateWindow({u"EDIT", top, {0, 0, 100, 24}, kChild, 0, 1});
    const HWND second = CreateWindow({u"EDIT", top, {0, 30, 100, 24}, kChild, 0, 2});
    User user;
    user.Click(first);
    user.Type(u"ab");
    user.Press(VK_BACK);
    user.Press('C');
    user.Click(second);
    user.Type(u"x");
    user.Run();
    EXPECT_EQ(GetWindowText(first), u"ac");
    EXPECT_EQ(GetWindowText(second), u"x");
    EXPECT_EQ(GetFocus(), second);
    EXPECT_TRUE(As<Edit>(first)->IsModified());
    EXPECT_THAT(top.seen, ElementsAre("command 1 256", "command 1 768", "command 1 768", "command 1 768",
                                      "command 1 768", "command 1 512", "command 2 256", "command 2 768"));
    top.Destroy();
    EXPECT_FALSE(IsWindow(first));
}

TEST(Window, AsksTheUserAndGoesOnWithTheAnswer) {
    Noting top;
    top.Create({u"", HWND::None, {0, 0, 400, 300}, WS_VISIBLE});
    const HWND button = CreateWindow({u"BUTTON", top, {0, 0, 100, 24}, kChild, 0, 7, u"Ask"});
    int32_t answer = -1;
    top.on = [&](uint32_t message, WPARAM, LPARAM) {
        if (message == WM_COMMAND) answer = AskUser(top, {2, u"Title", u"Sure?", 4, 6});
    };
    User user;
    user.Then([&] {
        EXPECT_EQ(user.GetQuestion()->text, u"Sure?");
        user.Press(VK_SPACE);  // goes nowhere meanwhile
        user.Answer(6);
    });
    user.Click(button);
    user.Run();
    EXPECT_EQ(answer, 6);
    EXPECT_EQ(GetFocus(), button);
    EXPECT_THAT(top.seen, ElementsAre("command 7 0"));
}

}  // namespace
