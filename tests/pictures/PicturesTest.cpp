// Whole runs on the screen that people see. They leave pictures of every page in build/<preset>/pictures.
#include <QtWidgets>
#include <filesystem>

#include "screen/QtUser.h"
#include "ui/ControlPage.h"
#include "ui/FrameUser.h"

namespace {

// The parameter picks the dark or the light look, and both the screen and the folder follow it, so
// neither run overwrites the pictures of the other. It brings no testing::Test of its own, because
// a class built on it gets that from its other base.
class WithScreen : public testing::WithParamInterface<bool> {
  protected:
    static void Draw(HWND window, const std::string& name) {
        const std::string folder =
            files::ToNative(GetLibraryFolder()) + "/../pictures/" + (GetParam() ? "dark" : "light");
        std::filesystem::create_directories(folder);
        EXPECT_TRUE(SavePicture(window, files::FromNative(folder + "/" + name + ".png")));
    }

    const screen::QtScreen screen{{.isDark = GetParam()}};
};

// The order of the bases matters: screen lives in WithScreen and has to exist before Somebody's
// constructor is given a user that works on it.
template <class Somebody>
class OnScreen : public WithScreen, public Somebody {
  protected:
    OnScreen() : Somebody(std::make_unique<QtUser>(screen)) {}

    void DrawPages(const std::string& name) {
        // Item handles are taken to be consecutive numbers from 1, and the first one that the tree
        // doesn't know ends the loop. DrawPages("online") thus leaves online1.png, online2.png and
        // so on.
        for (uint64_t item = 1;; ++item) {
            const auto tree = As<window::TreeView>(this->FindTree());
            if (!tree->GetItem(window::HTREEITEM{item})) return;
            this->PickPage(item);
            this->Settle();
            EXPECT_EQ(tree->GetSelection(), window::HTREEITEM{item});
            Draw(this->GetWindow(), name + std::to_string(item));
        }
    }
};

using FrameOnScreen = OnScreen<FrameUser>;
class ControlsOnScreen : public WithScreen, public testing::Test {};

TEST_P(FrameOnScreen, AppliesASettingInTheActuator) {
    bench.actuator->TurnTo(35);
    Press(u"Motor overheated");
    DrawPages("online");
    // The delay must be set before the page is picked, so that the picture catches the page while
    // answers are still due.
    bench.actuator->Misbehave({.delay = 500});
    PickPage(FindPage(u"Status"));
    user.Run();
    Draw(*frame, "awaited");
    bench.actuator->Behave();
    ChoosePage(u"Torque");
    Enter(u"Closing torque", u"65");
    Draw(*frame, "modified");
    Press(u"Apply");
    // The value arrives in the actuator some time after the press, so it is polled for.
    EXPECT_TRUE(WaitUntil([&] { return ReadClosingTorque() == 65; }));

    Press(u"At real speed");
    Choose(u"Data set ▾", u"Upload");
    Draw(*frame, "upload");
    Press(u"Quick");
    EXPECT_TRUE(WaitUntil([&] { return IsReported(u"Upload finished"); }));
}

TEST_P(FrameOnScreen, ShowsWholePartsInWindowsOfAnySize) {
    ChoosePage(u"Torque");
    QWidget& window = *screen.FindWidget(*frame);
    const auto& reports = dynamic_cast<QTreeWidget&>(*screen.FindWidget(FindReports(u"Connected")));
    for (const QSize size : {QSize(640, 480), QSize(1000, 700), QSize(1600, 1000)}) {
        window.resize(size);
        Settle();
        Draw(*frame, "width" + std::to_string(size.width()));
        for (const std::u16string_view part : {u"Close", u"Broken", u"Apply"}) {
            const QWidget& shown = *screen.FindWidget(FindText(part));
            // Mapped into the window's coordinates, the whole rectangle must lie inside: in a
            // window 640 wide, pixel column 639 is the last one allowed.
            const QRect place(shown.mapTo(&window, QPoint()), shown.size());
            EXPECT_TRUE(window.rect().contains(place)) << text::ToUtf8(part);
        }
        const int row = reports.visualItemRect(reports.topLevelItem(0)).height();
        // With rows of 20 pixels, a viewport of 101 leaves 1 and passes, while 110 leaves 10, half
        // a line.
        EXPECT_LE(reports.viewport()->height() % row, 2) << "pixels of a line that is cut";
    }
}

TEST_P(FrameOnScreen, AsksBeforeAPageOfTheDataSetIsLeft) {
    user.Click(FindText(u"Actuator ▾"));
    user.Then([&] { Draw(*frame, "menu"); });
    PickItem(u"Offline");
    Settle();
    DrawPages("offline");
    ChoosePage(u"Torque");
    Enter(u"Closing torque", u"65");
    // Queued beforehand, because the question comes up while ChoosePage is still running.
    user.Then([&] {
        Draw(*frame, "question");
        user.Answer(MessageResult::Yes);
    });
    ChoosePage(u"Positioner");
    ChoosePage(u"Torque");
    EXPECT_EQ(Read(u"Closing torque"), u"65");
    EXPECT_FALSE(IsWindowEnabled(FindText(u"Apply")));
}

TEST_P(FrameOnScreen, GoesThroughAProcedure) {
    ChoosePage(u"Procedures");
    Press(u"Loop test");
    int page = 0;
    for (; IsProcedureShown(); ++page) {
        // Ends the test if the procedure never finishes.
        ASSERT_LT(page, 10);
        Draw(*frame, "method" + std::to_string(page));
        user.Press(VK_END);  // in the list of what to do next
        Press(u"OK");
    }
    EXPECT_GT(page, 2);
    EXPECT_NE(FindText(u"Loop test"), HWND::None);
}

TEST_P(ControlsOnScreen, AreDrawn) {
    ControlPage page;
    page.Tell(ControlPage::kValues);
    Draw(page, "controls");
}

constexpr auto kNameOf = [](const auto& test) { return test.param ? "Dark" : "Light"; };
INSTANTIATE_TEST_SUITE_P(, FrameOnScreen, testing::Bool(), kNameOf);
INSTANTIATE_TEST_SUITE_P(, ControlsOnScreen, testing::Bool(), kNameOf);

}  // namespace
