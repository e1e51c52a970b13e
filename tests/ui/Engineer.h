// An engineer in front of a user interface, over the real DTM and a simulated actuator. A test reads like the
// steps.
#pragma once

#include "core/Bench.h"
#include "platform/text/Text.h"
#include "platform/window/Bars.h"
#include "support/Quiet.h"
#include "support/SkippingClock.h"
#include "ui/Person.h"

class Engineer : public Person {
  protected:
    using Person::Person;
    void SetUp() override {
        ASSERT_TRUE(site->StartNew());
        ASSERT_TRUE(site->SetCommunication(bench.channel.Get()));
    }
    void TearDown() override {
        DiscardWhenAsked();
        EXPECT_TRUE(site->ReleaseCommunication());
        EXPECT_TRUE(site->ReleaseDtm());
    }

    void DiscardWhenAsked() {
        site->onUserDialog = [](std::u16string_view message) {
            return std::u16string(message.find(u"OkCancel") == message.npos ? u"buttonNo" : u"buttonOk");
        };
    }
    void AnswerNothing() {  // as a frame without dialogs
        site->onUserDialog = [](std::u16string_view) { return u"none"; };
    }
    void Open(int32_t function) {
        ASSERT_TRUE(site->OpenControl(function));
        Settle();
    }
    HWND GetWindow() const override { return site->GetControlWindow(); }
    // What only a timer brings about comes at once. Who merely pauses goes on by himself: no clock may run
    // ahead of him.
    virtual bool WaitUntil(const std::function<bool()>& isTrue) {
        const uint32_t start = timers.GetTickCount();
        bool isOver = false;
        const bool hasEnded = DtmSite::WaitUntil([&] {
            if (isTrue()) return true;
            if (!Quiet::IsCertain()) return false;
            if (isTrue()) return true;  // since the first look
            timers.Skip();
            isOver = timers.GetTickCount() - start >= DtmSite::kPatience;
            return isOver;
        });
        return hasEnded && !isOver;
    }
    // Until the DTM has nothing more to tell.
    void Settle() override {
        Quiet quiet;
        WaitUntil([&] { return quiet.Lasts(); });
        user.Run();
    }
    HWND FindClass(std::u16string_view name) const {
        return Find([&](const window::Window& one) { return one.GetClass() == name; });
    }
    HWND FindTree() const { return FindClass(u"SysTreeView32"); }
    void PickPage(uint64_t item) { user.Pick(FindTree(), window::HTREEITEM{item}); }
    // Until the actuator has been checked there is no toolbar, and then nobody can choose a page for a while.
    bool IsChecked() const {
        return FindClass(u"ToolbarWindow32") != HWND::None && As<window::TreeView>(FindTree())->IsUsable();
    }
    void WaitForCheck() {
        ASSERT_TRUE(WaitUntil([&] { return IsStatusShown(u"Connected") && IsChecked(); }));
        Settle();
    }
    uint64_t FindPage(std::u16string_view label) const {  // 0: there is none
        const auto tree = As<window::TreeView>(FindTree());
        for (uint64_t item = 1; const window::TreeItem* found = tree->GetItem(window::HTREEITEM{item});
             ++item)
            if (found->text == label) return item;
        return 0;
    }
    void ChoosePage(std::u16string_view label) {
        ASSERT_TRUE(WaitUntil([&] { return IsChecked() && FindPage(label) != 0; })) << text::ToUtf8(label);
        PickPage(FindPage(label));
        Settle();
    }
    bool IsPageMarked(std::u16string_view label) const {
        return As<window::TreeView>(FindTree())->GetItem(window::HTREEITEM{FindPage(label)})->image > 0;
    }
    bool IsStatusShown(std::u16string_view text) {
        const auto panes = As<window::StatusBar>(FindClass(u"msctls_statusbar32"))->GetPanes();
        return std::ranges::any_of(panes, [&](const window::StatusPane& pane) {
            return pane.text == text || pane.tip.starts_with(text);
        });
    }
    // A procedure has the window; its page has buttons of its own.
    bool IsProcedureShown() const { return FindText(u"Apply") == HWND::None; }
    int32_t ReadClosingTorque() const { return bench.actuator->Execute(160).data.at(32); }

    const SkippingClock timers;
    Bench bench{Bench::Controls::Real};
    com_ptr<DtmSite> site = bench.MakeSite();
};
