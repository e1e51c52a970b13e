// Handlers do their worst inside every notification while the user goes on, and other threads post and call.
#pragma once

#include <atomic>
#include <chrono>
#include <random>

#include "platform/window/Bars.h"
#include "platform/window/Desktop.h"
#include "platform/window/Edit.h"
#include "platform/window/Lists.h"
#include "platform/window/Panes.h"
#include "platform/window/User.h"
#include "platform/window/WindowImpl.h"
#include "support/Runner.h"

class Worst {
  public:
    explicit Worst(uint32_t seed) : random_(seed) {}

    int32_t Roll(int32_t sides) { return std::uniform_int_distribution(0, sides - 1)(random_); }

    // One of the windows below, at any depth.
    HWND PickWindow(HWND top) {
        HWND picked = top;
        while (Roll(4) != 0) {
            const std::vector<HWND> children = GetChildren(picked);
            if (children.empty()) break;
            picked = children[static_cast<size_t>(Roll(static_cast<int32_t>(children.size())))];
        }
        return picked;
    }

  private:
    std::mt19937 random_;
};

class Nasty : public CWindowImpl {
  public:
    explicit Nasty(Worst& worst) : worst_(worst) {}

    void Fill() {
        for (const std::u16string_view name :
             {u"EDIT", u"BUTTON", u"COMBOBOX", u"SysTreeView32", u"SysDateTimePick32", u"SysIPAddress32",
              u"SysTabControl32", u"ToolbarWindow32", u"msctls_statusbar32", u"Splitter", u"ScrollView"}) {
            const HWND made = CreateWindow(
                {name, *this, {0, 0, 200, 60}, WS_CHILD | WS_VISIBLE | WS_TABSTOP, WS_EX_CONTROLPARENT});
            for (const char16_t* item : {u"one", u"two"}) {
                As<window::ComboBox>(made)->Add(item);
                As<window::TabControl>(made)->Add(item);
                const auto tree = As<window::TreeView>(made);
                tree->InsertItem(item,
                                 tree->GetRoots().empty() ? window::HTREEITEM::None : tree->GetRoots()[0]);
            }
            As<window::Toolbar>(made)->Add({.id = 1, .isCheck = true});
            As<window::StatusBar>(made)->SetPanes({50, 0});
            if (name == u"ScrollView") {
                As<window::ScrollView>(made)->SetContentSize({500, 500});
                CreateWindow({u"EDIT", made, {0, 0, 50, 20}, WS_CHILD | WS_VISIBLE | WS_TABSTOP});
            }
        }
    }

  protected:
    bool ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override {
        const bool tells = message == WM_COMMAND || message == WM_NOTIFY || message == WM_SETFOCUS;
        if (tells && ++depth_ < 8) {
            const HWND victim = worst_.PickWindow(*this);
            switch (worst_.Roll(12)) {
                case 0:
                    if (victim != HWND(*this)) DestroyWindow(victim);
                    break;
                case 1:
                    SetFocus(victim);
                    break;
                case 2:
                    AskUser(*this, {});
                    break;
                case 3:
                    EnableWindow(victim, worst_.Roll(2) == 0);
                    break;
                case 4:
                    ShowWindow(victim, worst_.Roll(3) != 0);
                    break;
                case 5:
                    SetWindowText(victim, u"7");
                    break;
                case 6:
                    result = 1;  // refuses
                    --depth_;
                    return true;
                case 7:
                    MoveWindow(victim, {worst_.Roll(50), 0, 40 + worst_.Roll(300), worst_.Roll(90)});
                    break;
                default:
                    break;
            }
        }
        depth_ = std::max(depth_ - (tells ? 1 : 0), 0);
        return ReflectNotifications(message, wParam, lParam, result);
    }

  private:
    Worst& worst_;
    int32_t depth_ = 0;
};

inline void LetHandlersDoTheirWorst(User& user) {
    using namespace std::chrono_literals;
    const uint32_t seed = std::random_device()();
    SCOPED_TRACE(seed);
    Worst worst(seed);
    window::Desktop::OfThread().SetUser([&] {  // answers whatever is asked, and else goes on below
        if (!user.GetQuestion()) return false;
        user.Answer(4);
        return true;
    });
    Nasty top(worst);
    std::atomic<bool> isOver = false;
    HWND target = HWND::None;
    int32_t posted = 0;
    const HWND counter = CreateMessageWindow([&](HWND, uint32_t message, WPARAM, LPARAM) -> LRESULT {
        if (message == WM_APP) ++posted;
        return 0;
    });
    const HANDLE poster = CreateThread([&] {
        uint32_t count = 0;
        for (; !isOver; ++count) {
            PostMessage(counter, WM_APP, 0, 0);
            SystemClock().Sleep(1);
        }
        return count;
    });

    const auto act = [&] {
        target = worst.PickWindow(top);
        switch (worst.Roll(9)) {
            case 0:
                return user.Click(target);
            case 1:
                return user.Type(u"1.x");
            case 2:
                return user.Press(worst.Roll(2) == 0 ? VK_DOWN : VK_SPACE);
            case 3:
                return user.Pick(target, worst.Roll(3));
            case 4:
                return user.Pick(target, window::HTREEITEM{static_cast<uint64_t>(worst.Roll(4))});
            case 5:
                return user.PressTool(target, 1);
            case 6:
                return user.TurnWheel(target, worst.Roll(5) - 2);
            case 7:
                return user.PickDate(target, {2024, 3, 4});
            default:
                return user.Press(VK_BACK);
        }
    };
    const auto end = std::chrono::steady_clock::now() + 2s;
    while (std::chrono::steady_clock::now() < end) {
        top.Create({u"", HWND::None, {0, 0, 600, 400}, WS_VISIBLE, WS_EX_CONTROLPARENT});
        top.Fill();
        SetTimer(top, 1, 1);
        for (int32_t round = 0; round < 100; ++round) {
            act();
            user.Run();
        }
        EXPECT_EQ(user.GetQuestion(), std::nullopt);
        top.Destroy();
        EXPECT_EQ(GetFocus(), HWND::None);
    }
    isOver = true;
    WaitForSingleObject(poster, INFINITE);
    user.Run();
    EXPECT_EQ(posted, static_cast<int32_t>(*GetExitCode(poster)));
    DestroyWindow(counter);
}
