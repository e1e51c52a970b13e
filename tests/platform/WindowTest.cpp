/*
 * Plays a user against the window layer and checks which messages arrive, in what order, and where
 * the focus ends. User queues clicks and keys, and Run lets the windows handle them; Then sets up
 * what happens while a question is open. Noting windows write to one shared list, so an expected
 * list shows the order across windows. Through on, a test can destroy windows, move the focus or
 * ask questions in the middle of a message.
 */
#include <string>
#include <vector>

#include "frame/ManualClock.h"
#include "platform/window/Desktop.h"
#include "platform/window/Edit.h"
#include "platform/window/Panes.h"
#include "platform/window/PlainScreen.h"
#include "platform/window/WindowImpl.h"
#include "support/ApartmentThread.h"
#include "support/TemporaryFolder.h"
#include "support/User.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using window::Edit;

constexpr uint32_t kChild = WS_CHILD | WS_VISIBLE | WS_TABSTOP;

// Notes by name what some windows get, and lets a test do something about it.
class Noting : public CWindowImpl {
  public:
    // The list is kept by reference and has to outlive the window, which still notes its own end.
    explicit Noting(std::vector<std::string>& seen, std::string name = {})
        : seen_(seen), name_(std::move(name)) {}

    std::function<bool(uint32_t message, WPARAM wParam)> on;  // true: swallows it

  protected:
    // Notes come before on is asked, so a swallowed message still appears in the list.
    bool ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override {
        const auto note = [&](std::string_view what) { seen_.push_back(name_ + std::string(what)); };
        if (message == WM_SETFOCUS) note("+focus");
        if (message == WM_KILLFOCUS) note("-focus");
        if (message == WM_DESTROY) note(" ends");
        if (message == WM_NCDESTROY) note(" gone");
        if (message == WM_KEYUP) note(" key up");
        if (message == WM_CHAR) note(" char " + std::to_string(wParam));
        if (message == WM_TIMER) note(" timer " + std::to_string(wParam));
        // The low word is the control's id and the high word its notice: "top1 tells 768" means
        // that control 1 told top of a change (EN_CHANGE).
        if (message == WM_COMMAND)
            note(std::to_string(LOWORD(wParam)) + " tells " + std::to_string(HIWORD(wParam)));
        if (on && on(message, wParam)) return true;
        return ReflectNotifications(message, wParam, lParam, result);
    }

  private:
    std::vector<std::string>& seen_;
    const std::string name_;
};

class Window : public testing::Test {
  protected:
    Window() { top.Create({u"", HWND::None, {0, 0, 400, 300}, WS_VISIBLE}); }

    HWND Add(std::u16string_view name, uint32_t id = 0) {
        return CreateWindow({name, top, {0, int32_t(id) * 30, 100, 24}, kChild, 0, id});
    }
    std::vector<std::string> TakeSeen() { return std::exchange(seen, {}); }

    // Stands before the windows, so it is destroyed after them.
    std::vector<std::string> seen;
    Noting top{seen, "top"};
    Noting a{seen, "a"};
    Noting b{seen, "b"};
    User user;
};

TEST_F(Window, TakesWhatTheUserTypesWhereTheFocusIs) {
    const HWND first = Add(u"EDIT", 1);
    const HWND second = Add(u"EDIT", 2);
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
    // Focus gained is 256, a change 768, focus lost 512. The four changes of control 1 are a, b,
    // the Backspace and c.
    EXPECT_THAT(seen, ElementsAre("top1 tells 256", "top1 tells 768", "top1 tells 768", "top1 tells 768",
                                  "top1 tells 768", "top1 tells 512", "top2 tells 256", "top2 tells 768"));
}

TEST_F(Window, TypesNothingWithKeysThatSomebodyTook) {
    a.SubclassWindow(Add(u"EDIT"));
    SetFocus(a);
    TakeSeen();
    std::unique_ptr<MessageHook> later;
    const MessageHook hook([&](MSG& message) {
        // Hooks may go while hooks are being called; the one removed here must not get this
        // message any more.
        later.reset();
        if (message.message == WM_KEYDOWN && message.wParam == 'X') message.message = 0;
    });
    later = std::make_unique<MessageHook>([](MSG&) { ADD_FAILURE() << "It is gone."; });
    user.Press('X');
    user.Press('Y');
    user.Press('V', {.control = true});
    user.Press(VK_DELETE);
    user.Type(u"\U0001F600");
    user.Run();
    // X leaves neither a character nor a key up. Ctrl+V and Delete leave only their key up, as
    // nothing changes. The emoji comes as its two UTF-16 halves, 55357 and 56832, but changes the
    // text once.
    EXPECT_THAT(TakeSeen(), ElementsAre("a char 121", "top0 tells 768", "a key up", "a key up", "a key up",
                                        "a char 55357", "a char 56832", "top0 tells 768"));
    EXPECT_EQ(GetWindowText(a), u"y\U0001F600");

    // Half a character is none.
    a.on = [](uint32_t message, WPARAM wParam) { return message == WM_CHAR && wParam == 55357; };
    user.Type(u"\U0001F600!");
    user.Run();
    // The handler took the first half, and the second alone is dropped, so only the exclamation
    // mark is added.
    EXPECT_EQ(GetWindowText(a), u"y\U0001F600!");
}

TEST_F(Window, FollowsAHandlerThatMovesTheFocusOn) {
    a.SubclassWindow(Add(u"EDIT"));
    b.SubclassWindow(Add(u"EDIT"));
    const HWND third = Add(u"BUTTON");
    SetFocus(a);
    a.on = [&](uint32_t message, WPARAM) {
        if (message != WM_KILLFOCUS) return false;
        // The focus has already moved when the old window hears of its loss.
        EXPECT_EQ(GetFocus(), HWND(b));
        SetFocus(third);
        return true;
    };
    TakeSeen();
    SetFocus(b);
    EXPECT_EQ(GetFocus(), third);
    // b never hears of a focus that was passed on before its turn.
    EXPECT_THAT(TakeSeen(), ElementsAre("a-focus"));

    // Back to itself.
    SetFocus(a);
    a.on = [&](uint32_t message, WPARAM) {
        if (message == WM_KILLFOCUS) SetFocus(a);
        return true;
    };
    TakeSeen();
    SetFocus(b);
    EXPECT_EQ(GetFocus(), HWND(a));
    EXPECT_THAT(seen, ElementsAre("a-focus", "a+focus"));
    a.on = nullptr;
}

TEST_F(Window, KeepsTheFocusAsLongAsItCan) {
    a.SubclassWindow(Add(u"EDIT"));
    SetFocus(a);
    TakeSeen();
    // Hidden and shown again before the queue runs, a keeps the focus without a message.
    ShowWindow(a, false);
    ShowWindow(a, true);
    user.Run();
    EXPECT_THAT(seen, IsEmpty());
    EnableWindow(a, false);
    user.Run();
    // A disabled window cannot keep it, so its parent has it once the queue has run.
    EXPECT_EQ(GetFocus(), HWND(top));
    EnableWindow(a, true);
    SetFocus(a);

    // Another program is active for a while. Waits that drop what the user does still notice it.
    const auto pump = [] {
        for (MSG message; PeekMessage(message);)
            if (!message.input) DispatchMessage(message);
    };
    window::Desktop::OfThread().Activate(HWND::None);
    pump();
    EXPECT_EQ(GetFocus(), HWND::None);
    user.Then([&] {  // a question brings the user back
        window::Desktop::OfThread().Activate(top);
        user.Answer(MessageResult::Ok);
    });
    AskUser(top, {});
    pump();
    // The focus returns to the window that had it before the switch, not to top, which was
    // activated.
    EXPECT_EQ(GetFocus(), HWND(a));
}

TEST_F(Window, LosesTheFocusFirstWhenItEndsAndNeverGetsItBack) {
    Noting parent(seen, "parent");
    parent.Create({u"", top, {0, 0, 100, 100}, kChild});
    a.Create({u"EDIT", parent, {0, 0, 100, 24}, kChild});
    b.Create({u"EDIT", parent, {0, 30, 100, 24}, kChild});
    SetFocus(a);
    a.on = [&](uint32_t message, WPARAM) {
        // b is about to end as well, as a child of the same parent, so it must not end up with the
        // focus.
        if (message == WM_KILLFOCUS) SetFocus(b);
        return message == WM_KILLFOCUS;
    };
    parent.on = [&](uint32_t message, WPARAM) {
        if (message == WM_DESTROY) {
            // Children still exist while the parent hears WM_DESTROY; they end before its
            // WM_NCDESTROY.
            EXPECT_TRUE(IsWindow(a) && IsWindow(b));
        }
        return false;
    };
    TakeSeen();
    DestroyWindow(parent);
    EXPECT_EQ(GetFocus(), HWND(top));
    EXPECT_THAT(seen, ElementsAre("a-focus", "top+focus", "parent ends", "a ends", "a gone", "b ends",
                                  "b gone", "parent gone"));
}

TEST_F(Window, ADoubleClickLeavesTheBarOfASplitterWhereItIs) {
    const HWND splitter = CreateWindow({u"Splitter", top, {0, 0, 400, 100}, kChild});
    As<window::Splitter>(splitter)->SetPosition(100);
    // lParam holds x in its low word, so this click is at 101, one past the position of 100.
    SendMessage(splitter, WM_LBUTTONDBLCLK, 0, 101);
    EXPECT_EQ(As<window::Splitter>(splitter)->GetPosition(), 100);
}

// Whatever a handler destroys, the one who notified it notices.
TEST_F(Window, EndsInsideItsOwnNotifications) {
    for (const std::u16string_view name : {u"BUTTON", u"EDIT", u"COMBOBOX", u"SysTreeView32",
                                           u"SysDateTimePick32", u"SysIPAddress32", u"SysTabControl32"})
        for (const bool endsParent : {true, false})
            for (int32_t nth = 1; nth < 8; ++nth) {
                Noting parent(seen);
                parent.Create({u"", top, {0, 0, 100, 100}, kChild, WS_EX_CONTROLPARENT});
                const HWND control = CreateWindow({name, parent, {0, 0, 100, 24}, kChild});
                As<window::ComboBox>(control)->Add(u"one");
                As<window::TabControl>(control)->Add(u"one");
                As<window::TabControl>(control)->Add(u"two");
                const auto item = As<window::TreeView>(control)->InsertItem(u"one", window::HTREEITEM::None);
                int32_t told = 0;
                parent.on = [&](uint32_t message, WPARAM) {
                    // Destroys on the nth notice. The loop tries 1 to 7, so each of the first
                    // seven notices gets its turn to be the last.
                    if ((message == WM_COMMAND || message == WM_NOTIFY) && ++told == nth)
                        DestroyWindow(endsParent ? HWND(parent) : control);
                    return false;
                };
                // Where a control consists of fields, the click has to go to the first of them.
                const std::vector<HWND> fields = GetChildren(control);
                user.Click(fields.empty() ? control : fields[0]);
                user.Type(u"123");
                user.Pick(control, 0);
                user.Pick(control, 1);
                user.Pick(control, item);
                user.PickDate(control, {2024, 3, 4});
                user.Press(VK_SPACE);
                user.Run();
                SetFocus(top);
                // This holds for both ways of ending, as the control goes with its parent. With
                // nth at 3 and two notices the window is still there; a third would have ended it.
                EXPECT_EQ(IsWindow(control), told < nth);
            }
}

TEST_F(Window, AsksTheUserAndGoesOnWithTheAnswer) {
    const HWND button = Add(u"BUTTON", 7);
    MessageResult answer = MessageResult::NoButton;
    // AskUser returns to this handler only with the answer, so WM_COMMAND stays unfinished while
    // the question is open.
    top.on = [&](uint32_t message, WPARAM) {
        if (message == WM_COMMAND)
            answer = AskUser(top, {.title = u"Title", .text = u"Sure?", .buttons = MessageButtons::YesNo});
        return false;
    };
    user.Then([&] {
        EXPECT_EQ(user.GetQuestion()->text, u"Sure?");
        user.Press(VK_SPACE);  // goes nowhere meanwhile
        user.Answer(MessageResult::Yes);
    });
    user.Click(button);
    user.Run();
    EXPECT_EQ(answer, MessageResult::Yes);
    EXPECT_EQ(GetFocus(), button);
    // The key that answered is let go only now.
    window::Desktop::OfThread().Append(window::KeyPress{VK_SPACE, u" ", false});
    user.Run();
    // One click, one notice: neither the space during the question nor the late release of the key
    // pressed the button again.
    EXPECT_THAT(seen, ElementsAre("top7 tells 0"));
}

TEST_F(Window, PressesAButtonWithSpaceOrEnterAndTicksABoxWithSpaceOnly) {
    const HWND button = Add(u"BUTTON", 7);
    const HWND box = CreateWindow({u"BUTTON", top, {}, kChild | BS_AUTOCHECKBOX, 0, 8});
    for (const HWND window : {button, box})
        for (const uint32_t key : {VK_SPACE, VK_RETURN}) {
            SetFocus(window);
            user.Press(key);
            user.Run();
        }
    EXPECT_THAT(seen, ElementsAre("top7 tells 0", "top7 tells 0", "top8 tells 0"));
}

// Leaving the field already raises a question, which stands above the one that made the user leave it.
TEST_F(Window, PutsTheFocusBackAfterQuestionsInsideQuestions) {
    a.Create({u"EDIT", top, {0, 0, 100, 24}, kChild});
    SetFocus(a);
    const auto ask = [&] {
        user.Then([this] { user.Answer(MessageResult::Ok); });
        AskUser(top, {});
    };
    a.on = [&](uint32_t message, WPARAM) {
        if (message == WM_KILLFOCUS) ask();
        return false;
    };
    // Opening the question takes the focus from a, whose handler opens a second one inside the
    // first. Once both are answered, the focus must be back at a.
    ask();
    a.on = nullptr;
    EXPECT_EQ(GetFocus(), HWND(a));

    user.Then([&] {
        // The window to return to is gone by the time of the answer, so its parent gets the focus.
        a.Destroy();
        user.Answer(MessageResult::Ok);
    });
    AskUser(top, {});
    EXPECT_EQ(GetFocus(), HWND(top));
}

TEST_F(Window, KeepsWhatTheUserDoesForLaterWhileItWaitsForOthers) {
    const HWND edit = Add(u"EDIT");
    SetFocus(edit);
    user.Type(u"1");
    const HANDLE never = CreateEvent(true, false);
    // Both kinds of wait run out without handling the queued 1, which appears only after Run.
    EXPECT_EQ(WaitForSingleObject(never, 1), WAIT_TIMEOUT);
    EXPECT_EQ(SystemClock().Wait({&never, 1}, 1), WAIT_TIMEOUT);
    EXPECT_EQ(GetWindowText(edit), u"");
    user.Run();
    EXPECT_EQ(GetWindowText(edit), u"1");
}

TEST_F(Window, MovesInATreeFromWhatCanBeSeen) {
    const HWND handle = Add(u"SysTreeView32");
    const auto tree = As<window::TreeView>(handle);
    const auto first = tree->InsertItem(u"first", window::HTREEITEM::None);
    const auto inside = tree->InsertItem(u"inside", first);
    const auto second = tree->InsertItem(u"second", window::HTREEITEM::None);
    tree->Select(inside);
    // Closing first hides the selected item, so Down has to start from a visible line and reaches
    // second.
    tree->Expand(first, false);
    SetFocus(handle);
    user.Press(VK_DOWN);
    user.Press(VK_RIGHT);  // there is nothing to open
    user.Run();
    EXPECT_EQ(tree->GetSelection(), second);
}

TEST_F(Window, ScrollsByTheSmallestTurnsOfTheWheel) {
    const HWND view = Add(u"ScrollView");
    As<window::ScrollView>(view)->SetContentSize({50, 500});
    // Sixty turns of -2 make -120, one notch of an ordinary wheel, and move the view by 48. Each
    // turn alone is worth 0.8, so the fractions have to add up; cut off each time, they would give
    // 0.
    for (int32_t i = 0; i < 60; ++i)
        window::Desktop::OfThread().Append(window::MouseEvent{view, WM_MOUSEWHEEL, {}, -2});
    user.Run();
    EXPECT_EQ(As<window::ScrollView>(view)->GetOffset(), (Point{0, 48}));
}

TEST_F(Window, HasOneTimerForEachNumber) {
    const ManualClock clock;
    SetTimerClock(clock);
    SetTimer(top, 1, 100);
    SetTimer(top, 2, 150);
    // Sets timer 1 anew instead of adding one: it is due at 200, no longer at 100, and so comes
    // after timer 2 at 150.
    SetTimer(top, 1, 200);
    TakeSeen();
    for (int32_t time = 0; time < 200; time += 50) {
        clock.Sleep(50);
        user.Run();
    }
    EXPECT_THAT(TakeSeen(), ElementsAre("top timer 2", "top timer 1"));
    clock.Sleep(1000);  // only one of them waits, however long that takes
    // Timer 2 is overdue by now, but once killed it sends nothing more.
    KillTimer(top, 2);
    user.Run();
    EXPECT_THAT(seen, ElementsAre("top timer 1"));
    // The clock above is local and must not stay in use after the test.
    SetTimerClock(SystemClock());
}

TEST(Picture, IsNoneWhenItsFileIsDamaged) {
    // Two pixels wide, one high, 24 bits: red and blue.
    std::string good("BM\0\0\0\0\0\0\0\0\x36\0\0\0\x28\0\0\0\x02\0\0\0\x01\0\0\0\x01\0\x18\0", 30);
    // Fills the headers up to 54 bytes, 14 and 40, where the pixels begin (0x36).
    good.resize(54);
    // Pixels are stored blue first, so 00 00 FF is red; two zeros pad the row of 6 bytes to 8.
    good += std::string("\0\0\xFF\xFF\0\0\0\0", 8);
    const auto picture = Picture::Read(good);
    ASSERT_TRUE(picture);
    EXPECT_EQ(picture->GetSize(), (Size{2, 1}));
    EXPECT_EQ(picture->GetPixel({0, 0}), RGB(255, 0, 0));
    EXPECT_EQ(picture->GetPixel({1, 0}), RGB(0, 0, 255));
    EXPECT_EQ(picture->GetPixel({2, 0}), 0u);

    // A shorter file is refused, even one that lacks only the padding.
    for (size_t length = 0; length < good.size(); ++length)
        EXPECT_FALSE(Picture::Read(std::string_view(good).substr(0, length))) << length;
    for (size_t position = 0; position < 54; ++position)
        for (const char byte : {'\0', '\x01', '\x7F', '\x80', '\xFF'}) {
            std::string damaged = good;
            damaged[position] = byte;
            const auto read = Picture::Read(damaged);
            // A file with a changed header may still be read, but never as a picture wider than
            // the pixels it holds.
            EXPECT_LE(read ? read->GetSize().width : 0, 2) << position;
        }
}

TEST_F(Window, OpensOnlyLinksThatAreHarmless) {
    const TemporaryFolder folder;
    const std::u16string help = folder.Write(u"a b.htm", std::string_view("help"));
    for (const std::u16string& refused :
         {std::u16string(), std::u16string(u"ftp://x"), std::u16string(u"javascript:x"),
          std::u16string(u"--help"), folder.In(u"missing.htm"), folder.Path(), help + u"x"})
        EXPECT_FALSE(OpenLink(refused));
    EXPECT_TRUE(OpenLink(u"https://example.com/?a=b&c#d"));
    EXPECT_TRUE(OpenLink(help + u"#12"));
    // PlainScreen keeps opened links in a list. The refused ones must not be in it, the blank in
    // the file name becomes %20, and #12 survives as the place in the page.
    const auto& links = dynamic_cast<window::PlainScreen&>(window::Desktop::OfThread().GetScreen()).links;
    EXPECT_THAT(links, ElementsAre("https://example.com/?a=b&c#d",
                                   "file://" + files::ToNative(folder.Path()) + "/a%20b.htm#12"));
}

}  // namespace
