// Handlers do their worst inside whatever a window is told while the user goes on, and other threads post and
// call.
#pragma once

#include <atomic>
#include <chrono>
#include <random>

#include "platform/com/Classes.h"
#include "platform/window/Bars.h"
#include "platform/window/Desktop.h"
#include "platform/window/Edit.h"
#include "platform/window/Lists.h"
#include "platform/window/Panes.h"
#include "platform/window/WindowImpl.h"
#include "support/Runner.h"
#include "support/User.h"

// Puts windows under random stress for two seconds at a time. Worst holds the dice and the
// mischief; Nasty is a window handler that rolls them on its messages and so may strike in the
// middle of any of them. Fill builds a top window's children, Act does one random thing as the
// user, and LetHandlersDoTheirWorst loops over both while a second thread posts messages and calls
// in through COM. In the end the counts of posts and calls must agree with what that thread says
// it sent.
class Worst {
  public:
    explicit Worst(uint32_t seed) : random_(seed) {}

    // From 0 to sides - 1, so sides must be at least 1.
    int32_t Roll(int32_t sides) { return std::uniform_int_distribution(0, sides - 1)(random_); }

    // The top one or any below it.
    HWND PickWindow() {
        HWND picked = top;
        // Goes one level down with a chance of 3 in 4, and stops early at a window without
        // children.
        while (Roll(4) != 0) {
            const std::vector<HWND> children = GetChildren(picked);
            if (children.empty()) break;
            picked = children[static_cast<size_t>(Roll(static_cast<int32_t>(children.size())))];
        }
        return picked;
    }

    void Strike() {
        // A strike can send messages to a Nasty, which may strike again from inside; without this
        // limit the recursion could exhaust the stack.
        if (depth_ == 8) return;
        ++depth_;
        const HWND victim = PickWindow();
        switch (Roll(9)) {
            case 0:
                // The top window takes the others with it, so it is spared 19 times out of 20 to
                // leave something for later rounds.
                if (victim != top || Roll(20) == 0) DestroyWindow(victim);
                break;
            case 1:
                SetFocus(victim);
                break;
            case 2:
                AskUser(victim, {});
                break;
            case 3:
                TrackPopupMenu(victim, {{1, u"Item"}}, {});
                break;
            case 4:
                EnableWindow(victim, Roll(3) != 0);
                break;
            case 5:
                ShowWindow(victim, Roll(3) != 0);
                break;
            case 6:
                SetWindowText(victim, u"7");
                break;
            case 7:
                MoveWindow(victim, {Roll(50), 0, 40 + Roll(300), Roll(90)});
                break;
            default:
                // Input is taken off the queue but not dispatched, so it is lost, while other
                // messages go through in the midst of the strike.
                for (MSG message; PeekMessage(message, GetQueueEnd());)  // as a wait that drops input
                    if (!message.input) DispatchMessage(message);
                break;
        }
        --depth_;
    }

    HWND top = HWND::None;

  private:
    std::mt19937 random_;
    int32_t depth_ = 0;
};

class Nasty : public CWindowImpl {
  public:
    explicit Nasty(Worst& worst) : worst_(worst) {}

  protected:
    bool ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override {
        Worst& worst = worst_;
        if (worst.Roll(4) == 0) worst.Strike();
        if (worst.Roll(20) == 0) {
            // Claims the message with a result of 1, so whoever sent it sees an answer that the
            // control never gave.
            result = 1;  // refuses
            return true;
        }
        return ReflectNotifications(message, wParam, lParam, result);
    }

  private:
    Worst& worst_;
};

inline void Fill(Worst& worst, std::vector<std::unique_ptr<Nasty>>& maps) {
    const auto add = [&](std::u16string_view name, HWND parent) {
        // The vector owns the handler from before its window exists until after the top window is
        // destroyed, so messages find it alive even during creation.
        maps.push_back(std::make_unique<Nasty>(worst));
        return maps.back()->Create(
            {name, parent, {0, 0, 200, 60}, WS_CHILD | WS_VISIBLE | WS_TABSTOP, WS_EX_CONTROLPARENT});
    };
    for (const std::u16string_view name :
         {u"", u"STATIC", u"EDIT", u"BUTTON", u"COMBOBOX", u"SysTreeView32", u"SysDateTimePick32",
          u"SysIPAddress32", u"SysTabControl32", u"ToolbarWindow32", u"msctls_statusbar32", u"Splitter",
          u"ScrollView"}) {
        const HWND made = add(name, worst.top);
        for (const char16_t* item : {u"one", u"two"}) {
            // The calls are made whatever the control's kind, and a strike may have destroyed it
            // by now; this relies on As giving something that can be called even then.
            As<window::ComboBox>(made)->Add(item);
            As<window::TabControl>(made)->Add(item);
            const auto tree = As<window::TreeView>(made);
            // The first item finds no roots and becomes one; the second goes below it.
            tree->InsertItem(item, tree->GetRoots().empty() ? window::HTREEITEM::None : tree->GetRoots()[0]);
        }
        As<window::Toolbar>(made)->Add({.id = 1, .isCheck = true});
        As<window::StatusBar>(made)->SetPanes({50, 0});
        As<window::ScrollView>(made)->SetContentSize({500, 500});
        for (const size_t pane : {0, 1})
            if (name == u"Splitter") As<window::Splitter>(made)->SetPane(pane, add(u"EDIT", made));
        if (name == u"ScrollView") add(u"BUTTON", made);
    }
    // Keeps messages coming even when the user's action causes none.
    SetTimer(worst.top, 1, 1);
}

inline void Act(User& user, Worst& worst) {
    // Picked without regard to its kind, so actions also hit windows they don't fit, such as a
    // wheel turned over a button.
    const HWND target = worst.PickWindow();
    switch (worst.Roll(11)) {
        case 0:
            return user.Click(target);
        case 1:
            // The last character lies outside the basic plane and takes two UTF-16 units, which an
            // edit must not tear apart.
            return user.Type(u"1.x\U0001F600");
        case 2:
            return user.Press(worst.Roll(2) == 0 ? VK_DOWN : VK_SPACE);
        case 3:
            return user.Pick(target, worst.Roll(3));
        case 4:
            // Items 0 to 3 are guesses and needn't exist in the tree.
            return user.Pick(target, window::HTREEITEM{static_cast<uint64_t>(worst.Roll(4))});
        case 5:
            return user.PressTool(target, 1);
        case 6:
            return user.TurnWheel(target, worst.Roll(5) - 2);
        case 7:
            return user.PickDate(target, {2024, 3, 4});
        case 8:
            return window::Desktop::OfThread().Activate(worst.Roll(2) == 0 ? worst.top : HWND::None);
        case 9:
            return user.Press('V', {.control = true});
        default:
            return user.Press(VK_BACK);
    }
}

inline void LetHandlersDoTheirWorst(User& user) {
    const uint32_t seed = std::random_device()();
    // Shown with a failure, to repeat the same dice; the other thread's timing isn't covered by
    // it.
    SCOPED_TRACE(seed);
    Worst worst(seed);
    // Takes the place of the function that User's constructor set, so steps given to Then don't
    // run from here on.
    window::Desktop::OfThread().SetUser([&] {  // answers whatever is asked, and else goes on below
        if (!user.GetQuestion() && user.GetMenu().empty()) return false;
        user.Answer(MessageResult::Ok);
        user.Choose(1);
        return true;
    });

    CoInitialize();
    uint32_t cookie = 0;
    const auto table = CreateInstance<IGlobalInterfaceTable>(CLSID_StdGlobalInterfaceTable);
    // The other thread must not use the pointer directly. Through the table it gets one fit for
    // its own thread, and the calls arrive on this one, which is why Worst and the two counters do
    // without locks.
    table->RegisterInterfaceInGlobal(MakeObject<Runner>().Get(), IRunner::iid, &cookie);
    std::atomic<bool> isOver = false;
    uint32_t posted = 0;
    uint32_t called = 0;
    const HWND counter = CreateMessageWindow([&](HWND, uint32_t message, WPARAM, LPARAM) -> LRESULT {
        if (message == WM_APP) ++posted;
        return 0;
    });
    const HANDLE other = CreateThread([&] {
        com_ptr<IRunner> runner;
        table->GetInterfaceFromGlobal(cookie, IRunner::iid, runner.Receive());
        uint32_t count = 0;
        // One post and one call per turn, so the count returned as the exit code is the number
        // expected of both.
        for (; !isOver; ++count) {
            PostMessage(counter, WM_APP, 0, 0);
            runner->Run([&] {
                ++called;
                worst.Strike();
            });
            SystemClock().Sleep(1);
        }
        return count;
    });

    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(2);
    while (std::chrono::steady_clock::now() < end) {
        std::vector<std::unique_ptr<Nasty>> maps;
        Nasty top(worst);
        worst.top = top.Create({u"", HWND::None, {0, 0, 600, 400}, WS_VISIBLE, WS_EX_CONTROLPARENT});
        Fill(worst, maps);
        for (int32_t round = 0; round < 100; ++round) {
            // An earlier strike may have disabled or hidden it, which would keep the user's
            // actions from having any effect.
            EnableWindow(top, true);
            ShowWindow(top, true);
            Act(user, worst);
            user.Run();
        }
        // Destroyed by hand while the handlers in maps still live; afterwards neither the focus
        // nor a question may be left behind.
        top.Destroy();
        EXPECT_EQ(GetFocus(), HWND::None);
        EXPECT_EQ(user.GetQuestion(), std::nullopt);
    }
    isOver = true;
    SystemClock().Wait({&other, 1}, INFINITE);
    // Deals with posts still in the queue after the thread has ended; compared earlier, posted
    // could fall short.
    user.Run();
    EXPECT_EQ(posted, *GetExitCode(other));
    EXPECT_EQ(called, posted);
    DestroyWindow(counter);
    table->RevokeInterfaceFromGlobal(cookie);
    CoUninitialize();
}
