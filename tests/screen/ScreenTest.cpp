/*
 * Checks that windows shown through Qt behave as the program's windows do by themselves.
 * UseEverything plays one long script on a Gallery and records every step as text; the main test
 * runs it without a screen and with one, and compares. The other tests build a few windows, let
 * BeforeSleep or the user's Run bring the Qt side up to date, and then look at the widgets that
 * FindWidget gives. Changes made between two such updates reach the screen together, and several
 * tests depend on just that.
 */
#include <QtTest>
#include <QtWidgets>

#include "platform/files/Files.h"
#include "platform/text/Text.h"
#include "platform/window/Edit.h"
#include "screen/Gallery.h"
#include "screen/QtUser.h"
#include "support/EndlessMessages.h"
#include "support/WorstHandlers.h"

namespace {

// Uses each control as a person would. Gives for each step what the gallery was told and what came of it.
std::vector<std::string> UseEverything(User& user) {
    Gallery gallery(files::FromNative(PROJECT_DATA));
    std::vector<std::string> steps;
    // Lets the program finish first, then takes the notes, which empties them. A step therefore
    // holds what was told since the one before, followed by the state of all windows.
    const auto note = [&](std::string_view step) {
        user.Run();
        std::string told = std::string(step) + "\n";
        for (const std::string& line : gallery.TakeNotes())
            told += line + "\n";
        steps.push_back(told + DescribeWindows(gallery));
    };
    using enum Gallery::Id;
    note("start");

    // The field starts with 120. End and Backspace leave 12, then 5 comes as from an input method
    // and 7 as a key, which makes 1257.
    user.Click(gallery.Get(kNumber));
    user.Press(VK_END);
    user.Press(VK_BACK);
    user.Type(u"5");
    user.Press('7');
    note("typed");
    // Copies the 1257 from the number field. In the next field, VALVE 7 loses its first letter,
    // "ab" is typed in capitals, and the copy goes in at the caret behind it: AB1257ALVE 7.
    user.Press('A', {.control = true});
    user.Press('C', {.control = true});
    user.Click(gallery.Get(kCapitals));
    user.Press(VK_HOME);
    user.Press(VK_DELETE);
    user.Type(u"ab");
    user.Press('V', {.control = true});
    note("pasted");
    // Neither typing nor cutting may change a read-only field, and a click on a disabled one must
    // not move the focus there.
    user.Click(gallery.Get(kReadOnly));
    user.Type(u"nothing");
    user.Press('X', {.control = true});
    user.Click(gallery.Get(kDisabledText));
    note("refused");

    user.Pick(gallery.Get(kList), 2);
    note("picked");
    // Takes the entry that is already chosen, so the choice stays the same. The first Up then
    // works on the closed list, the second on the one F4 has opened, and Escape closes that
    // without Return.
    user.Pick(gallery.Get(kList), 2);
    user.Press(VK_UP);
    user.Press(VK_F4);
    user.Press(VK_UP);
    user.Press(VK_ESCAPE);
    note("gave up");
    // The other way to open the list, this time ended with Return. The wheel then turns over the
    // closed box.
    user.Press(VK_DOWN, {.alt = true});
    user.Press(VK_UP);
    user.Press(VK_RETURN);
    user.TurnWheel(gallery.Get(kList), -1);
    note("entered");

    user.PickDate(gallery.Get(kDate), {.wYear = 2025, .wMonth = 5, .wDay = 17});
    note("dated");
    // The address consists of four fields that are windows of their own; this is the first.
    user.Click(GetChildren(gallery.Get(kAddress))[0]);
    user.Press('A', {.control = true});
    // There is no dot after 192, because a field with three digits is full and the next one takes
    // over. 300 is more than the 255 a field can hold.
    user.Type(u"192168.2.300");
    note("addressed");

    // The box starts checked, so the click clears it and Space checks it again.
    user.Click(gallery.Get(kCheck));
    user.Press(VK_SPACE);
    user.Click(gallery.Get(kDisabledCheck));
    // The radio button after this one is disabled, so Down has to find its way past it. Return is
    // then meant for the default button.
    user.Click(gallery.Get(kSecondRadio));
    user.Press(VK_DOWN);
    user.Press(VK_RETURN);
    note("ticked");
    // Tab 1 is reached with the mouse, and Right goes on to tab 2, the last one.
    user.Pick(gallery.Get(kTabs), 1);
    user.Press(VK_RIGHT);
    note("turned to");

    // Down goes from page 1 to page 2, the first Left to their parent, and the second Left closes
    // that. Page 3, the settings, then gets a click with the right button, followed by the menu
    // key.
    user.Pick(gallery.Get(kTree), gallery.GetPage(1));
    user.Press(VK_DOWN);
    user.Press(VK_LEFT);
    user.Press(VK_LEFT);
    user.ClickRight(gallery.Get(kTree), gallery.GetPage(3));
    user.Press(VK_APPS);
    note("went to");

    user.PressTool(gallery.Get(kToolbar), 1);
    user.PressTool(gallery.Get(kToolbar), 3);
    user.Click(gallery.Get(kLink));
    user.Click(gallery.Get(kStatusBar), Point{40, 10});
    note("clicked here and there");

    // Has to be arranged before the click, since the gallery waits inside its handler until the
    // question is answered.
    user.Then([&] {
        EXPECT_EQ(user.GetQuestion().value().title, u"Leave the page");
        user.Press('X');  // goes nowhere meanwhile
        user.Answer(MessageResult::No);
    });
    user.Click(gallery.Get(kAskButton));
    note("answered");
    // Again prepared in advance. Tab then leads from the button just used to the menu button
    // beside it, and Space presses that.
    user.Then([&] {
        const std::vector<MenuItem> items = user.GetMenu();
        EXPECT_EQ(items.at(1).text, u"Save & print");
        EXPECT_FALSE(items.at(1).isEnabled);
        user.Choose(902);
    });
    user.Press(VK_TAB);
    user.Press(VK_SPACE);
    note("chosen");
    user.Close(gallery);
    note("closed");
    return steps;
}

TEST(Screen, TellsTheSameWhereverWindowsAreShown) {
    std::vector<std::string> plain;
    {
        // Runs without any screen and gives the measure for the second run. The block ends this
        // user before the other one begins.
        User user;
        plain = UseEverything(user);
    }
    const screen::QtScreen screen;
    QtUser user(screen);
    const std::vector<std::string> shown = UseEverything(user);
    // Stops at the first step that differs, as the later ones would mostly differ just because of
    // it.
    for (size_t i = 0; i < plain.size(); ++i)
        ASSERT_EQ(shown.at(i), plain[i]);
}

// Whatever is disabled or hidden is left out together with all that it contains. A container that
// is no stop itself, such as the splitter, is still searched.
void CollectTabStops(HWND window, std::set<HWND>& stops) {
    for (const HWND child : GetChildren(window)) {
        const uint32_t style = GetStyle(child);
        if ((style & WS_DISABLED) || !(style & WS_VISIBLE)) continue;
        if (style & WS_TABSTOP) stops.insert(child);
        CollectTabStops(child, stops);
    }
}

TEST(Screen, IsUsedWithTheKeyboardAlone) {
    const screen::QtScreen screen;
    QtUser user(screen);
    Gallery gallery(files::FromNative(PROJECT_DATA));
    // Leaves the mouse in a corner, so that no control is drawn as touched by it and pictures
    // differ by the focus alone.
    user.MoveMouse(gallery, {1, 1});
    user.Run();
    std::set<HWND> wanted;
    CollectTabStops(gallery, wanted);
    wanted.erase(gallery.Get(Gallery::kAddress));  // its fields are
    std::set<HWND> reached;
    // Ends as soon as Tab leads to a window it has been to before. A focus that gets stuck ends
    // the loop as well, and the comparison below then shows which stops are missing.
    while (reached.insert(GetFocus()).second) {
        QWidget* const shown = screen.FindWidget(GetFocus());
        const QWidget* const focused = QApplication::focusWidget();
        // Some controls consist of several widgets, and the focus may then be on an inner one.
        EXPECT_TRUE(shown == focused || shown->isAncestorOf(focused)) << DescribeWindows(GetFocus());
        const HWND left = GetFocus();
        // Taken before and after Tab leaves the control. Equal pictures mean that the focus can't
        // be seen there.
        const QImage withFocus = shown->grab().toImage();
        user.Press(VK_TAB);
        user.Run();
        EXPECT_NE(shown->grab().toImage(), withFocus) << "Nobody sees the focus in " << DescribeWindows(left);
    }
    EXPECT_EQ(reached, wanted);
    user.Press(VK_TAB, {.shift = true});
    user.Run();
    EXPECT_TRUE(reached.contains(GetFocus()));

    const auto date = As<window::DatePicker>(gallery.Get(Gallery::kDate));
    date->SetDate({.wYear = 2025, .wMonth = 5, .wDay = 17});
    SetFocus(date->GetHandle());
    // Raises the day from 17 to 18. The note checked below carries 109, the id of the date
    // control.
    user.Press(VK_UP);
    user.Run();
    EXPECT_EQ(date->DescribeState(), "2025-05-18");
    EXPECT_THAT(gallery.TakeNotes(), testing::Contains("109 notifies -759"));
    // Opens the calendar, where Right goes on to the 19th and Return takes it. The Run in between
    // lets it open before the next key comes.
    user.Press(VK_F4);
    user.Run();
    user.Press(VK_RIGHT);
    user.Press(VK_RETURN);
    user.Run();
    EXPECT_EQ(date->DescribeState(), "2025-05-19");
}

TEST(Screen, StacksWindowsInTheirOrder) {
    const screen::QtScreen screen;
    CWindowImpl top;
    top.Create({u"", HWND::None, {0, 0, 200, 100}, WS_VISIBLE});
    // Both buttons cover the same place. This one comes to the screen only after the other is
    // already there, and must still end up below it.
    const HWND shownLater = CreateWindow({u"BUTTON", top, {0, 0, 100, 50}, WS_CHILD});
    const HWND upper = CreateWindow({u"BUTTON", top, {0, 0, 100, 50}, WS_CHILD | WS_VISIBLE});
    window::Desktop::OfThread().BeforeSleep();
    ShowWindow(shownLater, true);
    window::Desktop::OfThread().BeforeSleep();
    // childAt gives the topmost visible widget at a point that lies in both.
    EXPECT_EQ(screen.FindWidget(top)->childAt(5, 5), screen.FindWidget(upper));
}

// As behind another tab.
TEST(Screen, HidesWhatWasHiddenWhileNobodyCouldSeeIt) {
    const screen::QtScreen screen;
    CWindowImpl top;
    top.Create({u"", HWND::None, {0, 0, 200, 100}, WS_VISIBLE});
    const HWND page = CreateWindow({u"", top, {0, 0, 200, 100}, WS_CHILD | WS_VISIBLE});
    const HWND value = CreateWindow({u"STATIC", page, {0, 0, 100, 50}, WS_CHILD | WS_VISIBLE});
    window::Desktop::OfThread().BeforeSleep();
    // The page goes first, so its text is already out of sight when it is hidden itself. Qt calls
    // a widget invisible either way, so asking that alone wouldn't tell that something has
    // changed. Showing the page again would then bring the text back.
    ShowWindow(page, false);
    ShowWindow(value, false);
    window::Desktop::OfThread().BeforeSleep();
    ShowWindow(page, true);
    window::Desktop::OfThread().BeforeSleep();
    EXPECT_TRUE(screen.FindWidget(page)->isVisible());
    EXPECT_FALSE(screen.FindWidget(value)->isVisible());
}

// Keys typed ahead lead through several pages before the screen is brought up to date.
TEST(Screen, ShowsNoPageThatHasBeenLeftAgain) {
    const screen::QtScreen screen;
    CWindowImpl top;
    top.Create({u"", HWND::None, {0, 0, 200, 100}, WS_VISIBLE});
    window::Desktop::OfThread().BeforeSleep();
    // Created, written to and hidden without an update in between, so the screen first hears of
    // this page when it has already been left.
    const HWND page = CreateWindow({u"", top, {0, 0, 200, 100}, WS_CHILD | WS_VISIBLE});
    const HWND field = CreateWindow({u"EDIT", page, {0, 0, 100, 24}, WS_CHILD | WS_VISIBLE});
    SendMessage(field, WM_CHAR, 'a', 0);
    ShowWindow(page, false);
    window::Desktop::OfThread().BeforeSleep();
    EXPECT_FALSE(screen.FindWidget(page)->isVisible());
}

// What the mouse shows that rests there.
const QWidget* FindTip(QWidget& shown, QPoint at) {
    // Sends the event that Qt would send after the mouse has rested for a while, so the test
    // needn't wait. A tip is a top-level window of its own and is therefore looked for among
    // those; null means that none came up.
    QHelpEvent rests(QEvent::ToolTip, at, shown.mapToGlobal(at));
    QCoreApplication::sendEvent(&shown, &rests);
    for (const QWidget* const widget : QApplication::topLevelWidgets())
        if (widget->isVisible() && widget->windowType() == Qt::ToolTip) return widget;
    return nullptr;
}

TEST(Screen, ShowsATextThatIsCutAsAWhole) {
    const screen::QtScreen screen;
    CWindowImpl top;
    top.Create({u"", HWND::None, {0, 0, 200, 100}, WS_VISIBLE});
    const HWND list = CreateWindow({u"SysTreeView32", top, {0, 0, 200, 80}, WS_CHILD | WS_VISIBLE});
    const std::u16string text = u"What could not be written to the actuator stands at the end";
    As<window::TreeView>(list)->InsertItem(text, window::HTREEITEM::None);
    const HWND bar = CreateWindow({u"msctls_statusbar32", top, {0, 80, 200, 20}, WS_CHILD | WS_VISIBLE});
    // The second pane covers what the first 50 leave free, so the point at 100 further down lies
    // in it.
    As<window::StatusBar>(bar)->SetPanes({50, 0});
    As<window::StatusBar>(bar)->SetPane(0, u"Short", {}, u"");
    As<window::StatusBar>(bar)->SetPane(1, text, {}, u"");
    window::Desktop::OfThread().BeforeSleep();
    // In a tree the rows belong to the viewport, so that is where the mouse rests. The cast throws
    // if the list is shown as anything else.
    EXPECT_TRUE(FindTip(*dynamic_cast<QTreeWidget&>(*screen.FindWidget(list)).viewport(), {50, 10}));
    EXPECT_TRUE(QToolTip::text().contains(QString::fromStdU16String(text)));
    EXPECT_TRUE(FindTip(*screen.FindWidget(bar), {100, 10}));
    EXPECT_TRUE(QToolTip::text().contains(QString::fromStdU16String(text)));
}

TEST(Screen, ShowsAShortTipOnOneLine) {
    const screen::QtScreen screen;
    CWindowImpl top;
    top.Create({u"", HWND::None, {0, 0, 200, 100}, WS_VISIBLE});
    // Gives the height of the tip in pixels, or 0 if none appears.
    const auto getHeight = [&](std::u16string_view tip) {
        As<window::Window>(top)->SetTip(tip);
        window::Desktop::OfThread().BeforeSleep();
        const QWidget* const shown = FindTip(*screen.FindWidget(top), {10, 10});
        return shown ? shown->height() : 0;
    };
    const int line = getHeight(u"OK");
    // Makes sure that a tip was there at all; the comparisons below would mean nothing against 0.
    EXPECT_GT(line, 0);
    // Text with tags must not be broken into lines merely because it has tags.
    EXPECT_EQ(getHeight(u"The loop current is <b>outside</b> its limits"), line);
    EXPECT_GT(getHeight(u"The first line\nand the second"), line);
    const int several = getHeight(
        u"What takes more than half of a screen is read more easily when it stands on several "
        u"lines, one below the other");
    // The long text has to wrap, but must stay below the height of three single tips.
    EXPECT_GT(several, line);
    EXPECT_LT(several, 3 * line) << "it hides no more than it has to";
}

// As the OK of the next question.
TEST(Screen, TakesTheSecondHalfOfADoubleClickForNothingThatHasComeInBetween) {
    const screen::QtScreen screen;
    QtUser user(screen);
    // Notes which button was pressed, by the handle that comes with the command. After the first
    // press it hides that button, so the one beneath it appears under the mouse.
    struct Pages : CWindowImpl {
        std::vector<HWND> pressed;
        bool ProcessWindowMessage(uint32_t message, WPARAM, LPARAM button, LRESULT&) override {
            if (message != WM_COMMAND) return false;
            pressed.push_back(static_cast<HWND>(button));
            if (pressed.size() == 1) ShowWindow(pressed[0], false);
            return true;
        }
    } pages;
    pages.Create({u"", HWND::None, {0, 0, 200, 100}, WS_VISIBLE});
    const HWND next = CreateWindow({u"BUTTON", pages, {0, 0, 100, 50}, WS_CHILD | WS_VISIBLE});
    // Created last, so it lies on top of the other and gets the first click.
    const HWND first = CreateWindow({u"BUTTON", pages, {0, 0, 100, 50}, WS_CHILD | WS_VISIBLE});
    const auto clickAtOnce = [&](HWND button) {
        // QTest sets its clock forward after a click so that the next one counts as separate.
        // Taking that back makes the coming click the second half of a double click.
        QTest::lastMouseTimestamp -= QTest::mouseDoubleClickInterval;
        // The first click went to the middle, 50, 25, so this one is 4 away in both directions.
        user.Click(button, Point{54, 29});  // nobody's hand is that steady
        user.Run();
    };
    user.Click(first);
    user.Run();
    // The button wasn't there for the first half of the double click, so neither of these quick
    // clicks may press it.
    clickAtOnce(next);
    clickAtOnce(next);
    EXPECT_THAT(pages.pressed, testing::ElementsAre(first));
    user.Click(next);
    user.Run();
    // Here both halves hit the same button, so both count: two presses of it in all.
    clickAtOnce(next);
    EXPECT_THAT(pages.pressed, testing::ElementsAre(first, next, next));
}

TEST(Screen, TakesAHeldKeyForOneButtonOnly) {
    screen::QtScreen screen;
    QtUser user(screen);
    CWindowImpl top;
    top.Create({u"", HWND::None, {0, 0, 200, 100}, WS_VISIBLE});
    const HWND field = CreateWindow({u"EDIT", top, {0, 0, 100, 24}, WS_CHILD | WS_VISIBLE});
    SetFocus(field);
    user.Run();
    quint64 now = 0;
    const auto send = [&](QEvent::Type type, Qt::Key key, bool isRepeated) {
        QKeyEvent event(type, key, {}, key == Qt::Key_Space ? " " : "\r", isRepeated);
        // Time moves on by 1 in hold, just before each release. A release and the press right
        // after it thus share their time, which is a sign of repetition even where the flag is
        // missing.
        event.setTimestamp(now);
        // Keys go to the question on top if there is one, otherwise to the window.
        const QWidget* const box = QApplication::activeModalWidget();
        QCoreApplication::sendEvent((box ? box : screen.FindWidget(top))->windowHandle(), &event);
        user.Run();
    };
    // Some desktops repeat a key by releasing it, and don't always say so.
    const auto hold = [&](Qt::Key key) {
        send(QEvent::KeyPress, key, false);
        for (const bool isTold : {true, false, true, false}) {
            ++now;
            send(QEvent::KeyRelease, key, isTold);
            send(QEvent::KeyPress, key, isTold);
        }
        ++now;
        send(QEvent::KeyRelease, key, false);
        ++now;
    };
    hold(Qt::Key_Space);
    // One press and four repetitions make five spaces: a text field takes them all.
    EXPECT_EQ(GetWindowText(field), u"     ");

    int answers = 0;
    const std::function<void(MessageResult)> ask = [&](MessageResult) {
        // The first two answers open another question at once, while the key is still held; the
        // third opens none.
        if (++answers < 3) screen.OpenQuestion(top, {.title = u"", .text = u"And now?"}, ask);
    };
    screen.OpenQuestion(top, {.title = u"", .text = u"What now?"}, ask);
    hold(Qt::Key_Return);
    // Repeated Return must not answer the question that has just taken the place of the first.
    EXPECT_EQ(answers, 1);
    // Letting go and pressing again counts anew, so each hold answers one more question.
    for (const int expected : {2, 3}) {
        hold(Qt::Key_Space);
        EXPECT_EQ(answers, expected);
    }
}

// As an error that comes up meanwhile.
TEST(Screen, GivesTheKeysToTheQuestionOnTop) {
    screen::QtScreen screen;
    QtUser user(screen);
    CWindowImpl top;
    top.Create({u"", HWND::None, {0, 0, 200, 100}, WS_VISIBLE});
    user.Run();
    std::string answered;
    // The second question opens over the first while that is still unanswered. Its letter is
    // captured by value, because the loop variable is gone by the time of the answer.
    for (const char question : {'a', 'b'}) {
        screen.OpenQuestion(top, {.title = u"", .text = u"?"},
                            [&, question](MessageResult) { answered += question; });
        user.Run();
    }
    for (int i = 0; i < 2; ++i) {
        user.Press(VK_RETURN);
        user.Run();
    }
    // Return answers what lies on top, so b comes before a.
    EXPECT_EQ(answered, "ba");
}

TEST(Screen, SurvivesHandlersThatDoTheirWorst) {
    const screen::QtScreen screen;
    QtUser user(screen);
    LetHandlersDoTheirWorst(user);
}

TEST(Screen, IsKeptUpWhileTheProgramIsBusy) {
    const screen::QtScreen screen;
    QtUser user(screen);
    Gallery gallery(files::FromNative(PROJECT_DATA));
    user.MoveMouse(gallery, {1, 1});
    user.Run();
    bool isReached = false;
    // Fires as soon as Qt gets a turn. The messages that keep the program busy must not take all
    // the time for themselves.
    QTimer::singleShot(0, [&] { isReached = true; });
    const EndlessMessages busy;
    // If Qt gets no turn at all, the test fails after ten seconds instead of running on.
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(10);
    while (!isReached && std::chrono::steady_clock::now() < end) {
        // Waits for no handles, just for messages. One message is dispatched in each round, so the
        // loop comes back here between any two of them.
        MsgWaitForMultipleObjects(0, nullptr, false, INFINITE);
        if (MSG message; PeekMessage(message)) DispatchMessage(message);
    }
    EXPECT_TRUE(isReached);
}

}  // namespace
