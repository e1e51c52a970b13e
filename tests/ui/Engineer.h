// An engineer in front of a user interface, over the real DTM and a simulated actuator. A test reads like the
// steps.
#pragma once

#include "core/Bench.h"
#include "platform/text/Text.h"
#include "platform/window/Bars.h"
#include "platform/window/Edit.h"
#include "platform/window/Lists.h"
#include "platform/window/User.h"

class Engineer : public testing::Test {
  protected:
    void SetUp() override {
        ASSERT_TRUE(site->StartNew());
        ASSERT_TRUE(site->SetCommunication(bench.channel.Get()));
    }
    void TearDown() override {
        EXPECT_TRUE(site->ReleaseCommunication());
        EXPECT_TRUE(site->ReleaseDtm());
    }

    virtual HWND GetWindow() const { return site->GetControlWindow(); }

    void Open(int32_t function) {
        ASSERT_TRUE(site->OpenControl(function));
        Settle();
    }
    // Until the DTM has nothing more to tell.
    virtual void Settle() {
        DtmSite::WaitUntil([] { return false; }, 300);
        user.Run();
    }
    void PickPage(uint64_t item) {
        user.Pick(Find([](const window::Window& one) { return one.GetClass() == u"SysTreeView32"; }),
                  window::HTREEITEM{item});
    }
    void ChoosePage(std::u16string_view label) {
        const HWND tree = Find([](const window::Window& one) { return one.GetClass() == u"SysTreeView32"; });
        const auto view = As<window::TreeView>(tree);
        for (uint64_t item = 1; view->GetItem(window::HTREEITEM{item}); ++item)
            if (view->GetItem(window::HTREEITEM{item})->text == label)
                user.Pick(tree, window::HTREEITEM{item});
        Settle();
    }
    // The window of a value, by the label in front of it; what is hidden doesn't count.
    HWND FindValue(std::u16string_view label) { return FindBehind(label, 2); }
    // What the mark beside a value says.
    std::u16string ReadMark(std::u16string_view label) {
        return As<window::Window>(FindBehind(label, 1))->GetTip();
    }
    void Enter(std::u16string_view label, std::u16string_view text) {
        user.Click(FindValue(label));
        user.Press('A', {.control = true});
        user.Type(text);
        Settle();
    }
    bool IsStatusShown(std::u16string_view text) {
        const HWND bar =
            Find([](const window::Window& one) { return one.GetClass() == u"msctls_statusbar32"; });
        const auto panes = As<window::StatusBar>(bar)->GetPanes();
        return std::ranges::any_of(panes, [&](const window::StatusPane& pane) { return pane.text == text; });
    }
    int32_t ReadClosingTorque() const { return bench.actuator->Execute(160).data.at(32); }
    std::u16string Read(std::u16string_view label) { return GetWindowText(FindValue(label)); }
    HWND FindText(std::u16string_view text) {
        return Find([&](const window::Window& one) { return one.GetText() == text; });
    }
    HWND Find(const std::function<bool(const window::Window&)>& isIt) { return Find(GetWindow(), isIt); }
    static HWND Find(HWND window, const std::function<bool(const window::Window&)>& isIt) {
        for (const HWND child : GetChildren(window)) {
            if (!IsWindowVisible(child)) continue;
            if (isIt(*As<window::Window>(child))) return child;
            if (const HWND below = Find(child, isIt); below != HWND::None) return below;
        }
        return HWND::None;
    }

    HWND FindBehind(std::u16string_view label, ptrdiff_t distance) {
        const HWND found = FindText(label);
        const std::vector<HWND> siblings = GetChildren(GetParent(found));
        const auto place = std::ranges::find(siblings, found);
        return siblings.end() - place > distance ? place[distance] : HWND::None;
    }

    Bench bench{Bench::Controls::Real};
    com_ptr<DtmSite> site = bench.MakeSite();
    User user;
};
