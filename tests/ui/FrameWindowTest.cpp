#include "frame/window/FrameWindow.h"

#include "support/TemporaryFolder.h"
#include "ui/Engineer.h"

namespace {

constexpr int32_t kCancel = 5, kYes = 6, kNo = 7;

// In front of the whole frame application.
class FrameUser : public Engineer {
  protected:
    void SetUp() override { OpenFrame(); }
    void TearDown() override {
        if (HWND(*frame) != HWND::None) CloseFrame(kNo);
        EXPECT_EQ(HWND(*frame), HWND::None);
    }
    HWND GetWindow() const override { return *frame; }
    void Settle() override {
        WaitUntil([] { return false; }, 300);
    }
    bool WaitUntil(const std::function<bool()>& isTrue, uint32_t patience = 10'000) {
        return DtmSite::WaitUntil([&] { return !frame->Work() || isTrue(); }, patience);
    }

    void OpenFrame() {
        frame = std::make_unique<FrameWindow>(Project(folder.Path(), u"FV-101"),
                                              GetLibraryFolder() + u"\\schemas\\1.2.1", bench.actuator,
                                              bench.channel);
        Settle();
    }
    void CloseFrame(int32_t answer) {
        user.Close(*frame);
        user.Then([=, this] { user.Answer(answer); });
        Settle();
    }
    void Press(std::u16string_view button) {
        user.Click(FindText(button));
        Settle();
    }
    void Choose(std::u16string_view menu, std::u16string_view item) {
        user.Click(FindText(menu));
        user.Then([=, this] {
            const std::vector<MenuItem> items = user.GetMenu();
            const auto found =
                std::ranges::find_if(items, [&](const MenuItem& one) { return one.text.starts_with(item); });
            ASSERT_NE(found, items.end());
            EXPECT_TRUE(found->isEnabled);
            user.Choose(found->id);
        });
        Settle();
    }
    // The latest one.
    std::string ReadReport() {
        std::string reports;
        for (const HWND child : GetChildren(*frame)) {
            const auto list = As<window::TreeView>(child);
            if (!list->GetRoots().empty())
                reports = text::ToUtf8(list->GetItem(list->GetRoots().front())->text);
        }
        return reports;
    }

    const TemporaryFolder folder;
    std::unique_ptr<FrameWindow> frame;
};

TEST_F(FrameUser, ChangesATorqueInTheActuatorAndSeesItsAlarms) {
    ChoosePage(u"Torque");
    Enter(u"Closing torque", u"65");
    Press(u"Apply");
    EXPECT_TRUE(WaitUntil([&] { return ReadClosingTorque() == 65; }));

    Press(u"Valve jammed");
    ChoosePage(u"Alarms");
    EXPECT_TRUE(WaitUntil([&] { return Read(u"Valve jammed") == u"Yes"; }));
    EXPECT_EQ(Read(u"Actuator fault"), u"Yes");
    EXPECT_EQ(Read(u"Motor overheated"), u"No");
}

TEST_F(FrameUser, CancelsAnUploadAndStaysAtWorkUntilTheDataSetIsSaved) {
    Press(u"At real speed");
    Choose(u"Data set ▾", u"Upload");
    user.Click(GetDlgItem(*frame, 7));
    EXPECT_TRUE(WaitUntil([&] { return ReadReport().ends_with("Upload cancelled"); }));
    Press(u"Quick");
    Choose(u"Data set ▾", u"Upload");
    EXPECT_TRUE(WaitUntil([&] { return ReadReport().ends_with("Upload finished"); })) << ReadReport();

    Choose(u"Actuator ▾", u"Offline");
    ChoosePage(u"Torque");
    Enter(u"Closing torque", u"60");
    Press(u"Apply");
    CloseFrame(kCancel);
    ASSERT_NE(HWND(*frame), HWND::None);
    CloseFrame(kYes);
    ASSERT_EQ(HWND(*frame), HWND::None);

    OpenFrame();
    Choose(u"Actuator ▾", u"Offline");
    ChoosePage(u"Torque");
    EXPECT_EQ(Read(u"Closing torque"), u"60");
    CloseFrame(kNo);
}

}  // namespace
