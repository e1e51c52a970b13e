// An engineer in front of a user interface, over the real DTM and a simulated actuator. A test reads like the
// steps.
#pragma once

#include "core/Bench.h"
#include "platform/text/Text.h"
#include "platform/window/Bars.h"
#include "ui/Person.h"

class Engineer : public Person {
  protected:
    void SetUp() override {
        ASSERT_TRUE(site->StartNew());
        ASSERT_TRUE(site->SetCommunication(bench.channel.Get()));
    }
    void TearDown() override {
        EXPECT_TRUE(site->ReleaseCommunication());
        EXPECT_TRUE(site->ReleaseDtm());
    }

    void Open(int32_t function) {
        ASSERT_TRUE(site->OpenControl(function));
        Settle();
    }
    HWND GetWindow() const override { return site->GetControlWindow(); }
    // Until the DTM has nothing more to tell.
    void Settle() override {
        DtmSite::WaitUntil([] { return false; }, 300);
        user.Run();
    }
    void PickPage(uint64_t item) {
        user.Pick(Find([](const window::Window& one) { return one.GetClass() == u"SysTreeView32"; }),
                  window::HTREEITEM{item});
    }
    // Once the tree may be used: not while the actuator is being checked.
    void ChoosePage(std::u16string_view label) {
        uint64_t item = 0;
        const auto isThere = [&] {
            const HWND tree =
                Find([](const window::Window& one) { return one.GetClass() == u"SysTreeView32"; });
            const auto view = As<window::TreeView>(tree);
            if (!view->IsUsable()) return false;
            for (item = 1; view->GetItem(window::HTREEITEM{item}); ++item)
                if (view->GetItem(window::HTREEITEM{item})->text == label) return true;
            return false;
        };
        ASSERT_TRUE(DtmSite::WaitUntil(isThere, 10'000)) << text::ToUtf8(label);
        PickPage(item);
        Settle();
    }
    bool IsStatusShown(std::u16string_view text) {
        const HWND bar =
            Find([](const window::Window& one) { return one.GetClass() == u"msctls_statusbar32"; });
        const auto panes = As<window::StatusBar>(bar)->GetPanes();
        return std::ranges::any_of(panes, [&](const window::StatusPane& pane) { return pane.text == text; });
    }
    int32_t ReadClosingTorque() const { return bench.actuator->Execute(160).data.at(32); }

    Bench bench{Bench::Controls::Real};
    com_ptr<DtmSite> site = bench.MakeSite();
};
