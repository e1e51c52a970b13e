/*
 * Plays working sessions in the frame application against a simulated actuator: settings changed
 * online and offline, transfers, procedures, lost connections, printing and reopening with the
 * same project folder. Nearly all tests start from FrameUser with the frame open and the actuator
 * checked, act through its windows, and compare what these show with what the actuator or the
 * folder holds. Answers are queued along with the step that raises the question, and asked keeps
 * the last question for the checks. The final test swaps the script for random clicks, with a
 * Settle that skips no time.
 */
#include "ui/FrameUser.h"

#include <chrono>
#include <random>

#include "platform/window/Desktop.h"
#include "platform/window/Panes.h"
#include "platform/window/PlainScreen.h"

namespace {

using testing::HasSubstr;

TEST(ProjectFolder, KeepsWhatIsPrintedWithinOneSecond) {
    const TemporaryFolder folder;
    const Project project(folder.Path(), u"FV-101");
    // Both are saved before either is read: under a shared name, the first would come back as
    // "offline".
    const std::u16string first = project.SavePage("online"), second = project.SavePage("offline");
    EXPECT_EQ(files::ReadFile(first).bytes, "online");
    EXPECT_EQ(files::ReadFile(second).bytes, "offline");
}

TEST_F(FrameUser, ChangesATorqueInTheActuatorAndSeesItsAlarms) {
    ChoosePage(u"Torque");
    Enter(u"Closing torque", u"65");
    Press(u"Apply");
    // Read straight from the actuator, past the DTM, so it shows that the write has arrived.
    EXPECT_TRUE(WaitUntil([&] { return ReadClosingTorque() == 65; }));

    Press(u"Valve jammed");
    ChoosePage(u"Alarms");
    EXPECT_TRUE(WaitUntil([&] { return Read(u"Valve jammed") == u"Yes"; }));
    EXPECT_EQ(Read(u"Actuator fault"), u"Yes");
    EXPECT_EQ(Read(u"Motor overheated"), u"No");
}

TEST_F(FrameUser, ReplacesTheActuatorsSettingsOnlyOnPurposeAndNotByHalves) {
    Choose(u"Data set ▾", u"Download", MessageResult::Cancel);
    EXPECT_THAT(
        text::ToUtf8(asked.text),
        testing::AllOf(HasSubstr("settings in the actuator will be replaced"), HasSubstr("defaults")));
    EXPECT_EQ(asked.defaultButton, DefaultButton::Cancel);
    // The actuator starts with 55 and the data set with 40, so 55 shows that nothing was
    // downloaded.
    EXPECT_EQ(ReadClosingTorque(), 55);

    // With a channel this patient, the silent actuator keeps the download under way while closing
    // and disconnecting are tried.
    bench.channel->GiveUpAfter(DtmSite::kPatience);
    Press(u"Silent");
    Choose(u"Data set ▾", u"Download", MessageResult::Ok);
    CloseFrame(MessageResult::Ok);
    EXPECT_THAT(text::ToUtf8(asked.text), HasSubstr("still running"));
    ASSERT_NE(HWND(*frame), HWND::None);
    // Otherwise the text of the first question would satisfy the check of the second.
    asked = {};
    Choose(u"Actuator ▾", u"Disconnect", MessageResult::Ok);
    EXPECT_THAT(text::ToUtf8(asked.text), HasSubstr("still running"));
    CancelTransfer();
    EXPECT_TRUE(IsReported(u"may have part of the new settings"));
    Press(u"Broken");
}

// Once: the DTM has a box of its own for what the actuator says.
TEST_F(FrameUser, ReadsInABoxWhyATransferHasFailed) {
    // Both cases spoil command 158, with which the download writes: the actuator refuses it, or
    // the connection drops during it.
    const std::pair<Misbehaviour, const char*> cases[] = {
        {{.command = 158, .responseCode = ResponseCode::WriteProtected}, "protected"},
        {{.command = 158, .losesConnection = true}, "Closing torque"}};
    for (const auto& [misbehaviour, reason] : cases) {
        // The open procedure holds the download back, which leaves time to set the misbehaviour
        // before anything is written.
        ChoosePage(u"Procedures");
        Press(u"Find actuator");
        Choose(u"Data set ▾", u"Download", MessageResult::Ok);
        EXPECT_TRUE(IsReported(u"when the procedure has ended that is open in the online settings."));
        bench.actuator->Misbehave(misbehaviour);
        // Only clicked, not pressed: Press would settle before ReadBoxes has queued its looks.
        user.Click(FindText(u"Cancel"));
        EXPECT_THAT(ReadBoxes(), testing::ElementsAre(HasSubstr(reason)));
        EXPECT_TRUE(IsReported(u"Download failed"));
        bench.actuator->Behave();
    }
}

TEST_F(FrameUser, KeepsOfflineEntriesWhenAProcedureKeepsTheWindowOpen) {
    ChoosePage(u"Procedures");
    Press(u"Find actuator");
    ReadClosingTorqueOfDataSet();
    Enter(u"Closing torque", u"60");
    // Not CloseFrame, because ReadBoxes gives the answer here and keeps the text.
    user.Close(*frame);
    EXPECT_THAT(ReadBoxes(), testing::ElementsAre(HasSubstr("procedure")));
    ASSERT_NE(HWND(*frame), HWND::None);
    Press(u"Cancel");
    EXPECT_TRUE(WaitUntil([&] { return !IsProcedureShown(); }));
    Choose(u"Actuator ▾", u"Offline");
    // The 60 was entered but not applied, so it lives only in the window that the procedure kept
    // open.
    EXPECT_EQ(Read(u"Closing torque"), u"60");
}

TEST_F(FrameUser, ReadsTheHelpWhereverTheFocusIs) {
    // A reference, so it also shows the links that are opened further down.
    const auto& links = dynamic_cast<window::PlainScreen&>(window::Desktop::OfThread().GetScreen()).links;
    user.Press(VK_F1);
    Settle();
    // Moves the focus elsewhere, so that the second F1 comes from another place than the first.
    user.Press(VK_F6);
    user.Press(VK_F1);
    Settle();
    Choose(u"Actuator ▾", u"Help");
    EXPECT_THAT(links, testing::AllOf(testing::SizeIs(3), testing::Each(testing::EndsWith("/en.html#0"))));
}

TEST_F(FrameUser, LooksAroundAndLeavesWithoutAQuestion) {
    std::vector<MenuItem> offered;
    // Queued ahead of Press, whose Settle runs it while the menu is open. It leaves with 0 instead
    // of the id of an item.
    user.Then([&] {
        offered = user.GetMenu();
        user.Choose(0);
    });
    Press(u"Actuator ▾");
    EXPECT_THAT(offered, testing::Contains(testing::Field(&MenuItem::text, u"Online settings")));
    EXPECT_THAT(offered, testing::Not(testing::Contains(testing::Field(&MenuItem::text, u"About this DTM"))))
        << "has no control";
    EXPECT_EQ(ReadClosingTorqueOfDataSet(), u"40");
    // Cancel would keep the window open if there were a question, so the closed window proves that
    // none came.
    CloseFrame(MessageResult::Cancel);
    EXPECT_EQ(HWND(*frame), HWND::None);
}

TEST_F(FrameUser, LosesNoChangeByClosingTheWindow) {
    ChoosePage(u"Torque");
    Enter(u"Closing torque", u"83");
    CloseFrame(MessageResult::Cancel);
    EXPECT_EQ(asked.defaultButton, DefaultButton::Cancel);
    ASSERT_NE(HWND(*frame), HWND::None);
    EXPECT_EQ(ReadMark(u"Closing torque"), u"Entered, but not applied yet");
    // The write is slow now, and closing has to wait for it: 83 is read right after the window has
    // gone, without another wait.
    bench.actuator->Misbehave({.command = 158, .delay = 300});
    CloseFrame(MessageResult::Yes);
    ASSERT_EQ(HWND(*frame), HWND::None);
    EXPECT_EQ(ReadClosingTorque(), 83);
}

TEST_F(FrameUser, FindsAnActuatorAgainWhoseAddressWasChanged) {
    ChoosePage(u"Identification");
    user.Pick(FindValue(u"Polling address"), 5);
    Settle();
    Press(u"Apply");
    CloseFrame(MessageResult::Yes);
    // The new address belongs to the project as well, so closing asks whether to save it.
    ASSERT_THAT(text::ToUtf8(asked.text), HasSubstr("save"));
    ASSERT_EQ(bench.actuator->GetPollingAddress(), 5);
    bench.actuator->SetPollingAddress(0);  // the next program has a new one
    OpenFrame();
    WaitForCheck();
    // Nothing here has set the 5 again: opening the frame brought it back from the project.
    EXPECT_EQ(bench.actuator->GetPollingAddress(), 5);

    bench.actuator->SetPollingAddress(9);  // a spare, say
    user.Click(FindText(u"Actuator ▾"));
    // One menu opens the next, so both picks are queued before Settle runs them in turn.
    PickItem(u"Polling address");
    PickItem(u"9");
    Settle();
    EXPECT_TRUE(WaitUntil([&] { return IsStatusShown(u"Connected"); }));
}

TEST_F(FrameUser, FindsAnActuatorAgainWhoseAddressWasStillBeingChangedAtTheEnd) {
    ChoosePage(u"Identification");
    user.Pick(FindValue(u"Polling address"), 5);
    Settle();
    // Command 6 carries the new address. Its single delay lets the window be closed while the
    // change is still under way, unlike in the test before.
    bench.actuator->Misbehave({.command = 6, .times = 1, .delay = 500});
    Press(u"Apply");
    CloseFrame(MessageResult::Yes);
    ASSERT_EQ(bench.actuator->GetPollingAddress(), 5);
    bench.actuator->SetPollingAddress(0);  // the next program has a new one
    OpenFrame();
    WaitForCheck();
    EXPECT_EQ(bench.actuator->GetPollingAddress(), 5);
}

TEST_F(FrameUser, SeesTheNextDayThatTheActuatorWasChangedSinceTheDataSetWasSaved) {
    const auto isMarked = [&] { return IsStatusShown(u"The data set may differ from the actuator"); };
    Choose(u"Data set ▾", u"Upload");
    EXPECT_TRUE(WaitUntil([&] { return IsReported(u"Upload finished"); }));
    user.Press('S', {.control = true});
    ChoosePage(u"Torque");
    // Upload has made both sides equal, and saving doesn't change that.
    EXPECT_FALSE(isMarked());
    Enter(u"Closing torque", u"65");
    Press(u"Apply");
    EXPECT_TRUE(WaitUntil(isMarked));
    // Cancel again stands for no question: the 65 went to the actuator alone, and the data set is
    // saved as it is.
    CloseFrame(MessageResult::Cancel);
    ASSERT_EQ(HWND(*frame), HWND::None);
    OpenFrame();
    EXPECT_TRUE(WaitUntil(isMarked));

    // Nor does the actuator forget what was downloaded and not saved.
    Choose(u"Data set ▾", u"Upload");
    EXPECT_TRUE(WaitUntil([&] { return IsReported(u"Upload finished"); }));
    user.Press('S', {.control = true});
    ReadClosingTorqueOfDataSet();
    Enter(u"Closing torque", u"75");
    Press(u"Apply");
    Choose(u"Data set ▾", u"Download", MessageResult::Ok);
    EXPECT_TRUE(WaitUntil([&] { return IsReported(u"Download finished"); }));
    EXPECT_FALSE(isMarked());
    // No drops the 75 from the data set, which falls back to the saved 65, while the actuator
    // keeps the downloaded 75. Hence the mark after reopening.
    CloseFrame(MessageResult::No);
    OpenFrame();
    EXPECT_TRUE(WaitUntil(isMarked));
    EXPECT_EQ(ReadClosingTorqueOfDataSet(), u"65");
}

TEST_F(FrameUser, ShowsWhatAMeterInTheLoopReads) {
    bench.actuator->TurnTo(50);
    // Position 50 is nominally 12 mA in a loop of 4 to 20 mA. The text has the meter's own
    // reading, which is slightly off.
    EXPECT_TRUE(WaitUntil([&] { return FindText(u"Meter in the loop: 11.98 mA") != HWND::None; }));
}

TEST_F(FrameUser, TestsTheLoopAndSeesTheCurrentFollowTheValveAgain) {
    bench.actuator->TurnTo(50);
    ChoosePage(u"Procedures");
    // Each procedure has to explain itself in a tip before it is started.
    for (const std::u16string_view procedure :
         {u"Self test", u"Loop test", u"Release loop current", u"Loop current trim", u"Zero trim",
          u"Set range by position", u"Find actuator", u"Restart actuator"})
        EXPECT_NE(As<window::Window>(FindText(procedure))->GetTip(), u"") << text::ToUtf8(procedure);

    const auto isTold = [&](std::u16string_view text) {
        return WaitUntil([&] { return FindText(text) != HWND::None; });
    };
    Press(u"Loop test");
    EXPECT_FALSE(As<window::ScrollView>(FindClass(u"ScrollView"))->HasBar(false));
    Press(u"OK");
    EXPECT_TRUE(isTold(u"Set the control loop to manual, then press OK."));
    Press(u"OK");
    EXPECT_TRUE(isTold(u"Which loop current do you want to test?"));
    user.Press(VK_DOWN);  // to 20 mA
    Press(u"OK");
    EXPECT_TRUE(
        isTold(u"The actuator holds the loop current at 20.000 mA. Compare the meter or the control system, "
               u"then press OK."));
    // A tolerance, since the meter doesn't read exactly what the actuator sets.
    EXPECT_NEAR(bench.actuator->ReadMeter(), 20, 0.5);
    // The connection ends in the middle of the procedure, which must survive this and go on with
    // its question below.
    bench.channel->EndConnections();
    Settle();
    Choose(u"Actuator ▾", u"Connect");  // the procedure needs the line that the DTM has
    EXPECT_TRUE(IsReported(u"doesn't let go of the line to the actuator now"));
    EXPECT_FALSE(IsReported(u"doesn't take the line to the actuator now"));
    Press(u"OK");
    EXPECT_TRUE(isTold(u"Which loop current do you want to test?"));
    // The last entry of the list ends the test instead of setting another current.
    user.Press(VK_END);
    Press(u"OK");
    EXPECT_TRUE(isTold(u"You can set the control loop back to automatic now."));
    // The valve is still at 50, so the reading from before the test shows that the current is no
    // longer held.
    EXPECT_TRUE(isTold(u"Meter in the loop: 11.98 mA"));
    Press(u"OK");
    EXPECT_TRUE(WaitUntil([&] { return !IsProcedureShown(); }));
    // The focus returns to the button that started the procedure, so the keyboard user goes on
    // from there.
    EXPECT_EQ(GetFocus(), FindText(u"Loop test"));

    Press(u"Broken");
    // Without a connection no procedure can be started.
    EXPECT_TRUE(WaitUntil([&] { return !IsWindowEnabled(FindText(u"Loop test")); }));
}

TEST_F(FrameUser, ReadsWhatATransferWaitsFor) {
    ChoosePage(u"Procedures");
    Press(u"Find actuator");
    Choose(u"Data set ▾", u"Download", MessageResult::Ok);
    EXPECT_TRUE(IsReported(u"when the procedure has ended that is open in the online settings."));
    // The download is still waiting for the procedure, so it ends as plainly cancelled, without
    // the warning about a part of the new settings.
    CancelTransfer();
    EXPECT_TRUE(IsReported(u"Download cancelled")) << "the actuator has got nothing";
    Press(u"Cancel");
    EXPECT_TRUE(WaitUntil([&] { return !IsProcedureShown(); }));
}

TEST_F(FrameUser, SeesNothingOfAFormerActuatorsHealth) {
    const auto isTold = [&](std::u16string_view text) {
        return WaitUntil([&] { return FindText(text) != HWND::None; });
    };
    ChoosePage(u"Procedures");
    Press(u"Loop test");
    Press(u"OK");
    EXPECT_TRUE(isTold(u"Set the control loop to manual, then press OK."));
    Press(u"OK");
    EXPECT_TRUE(isTold(u"Which loop current do you want to test?"));
    // Takes the current that is preselected. Holding it is what makes the actuator report a
    // functional check.
    Press(u"OK");
    EXPECT_TRUE(WaitUntil([&] { return IsStatusShown(u"Functional check"); }));

    bench.channel->EndConnections();
    EXPECT_TRUE(WaitUntil([&] { return IsStatusShown(u"Interrupted"); }));
    // The actuator's own reply to command 0, with one byte raised by one: after the interruption,
    // another actuator seems to be on the line.
    Misbehaviour another{.command = 0, .data = bench.actuator->Execute(0).data};
    ++another.data->at(11);
    bench.actuator->Misbehave(another);
    Press(u"OK");
    EXPECT_TRUE(isTold(u"Which loop current do you want to test?"));
    user.Press(VK_END);
    Press(u"OK");
    EXPECT_TRUE(WaitUntil([&] { return IsStatusShown(u"Connected"); }));
    // The functional check was the first actuator's state and mustn't be shown for the second.
    EXPECT_FALSE(IsStatusShown(u"Functional check"));
    EXPECT_TRUE(WaitUntil([&] {  // it can't be released there: OK tries again
        return FindText(u"OK") != HWND::None && FindClass(u"COMBOBOX") == HWND::None;
    }));
    // The first actuator is back, so the current it still holds can be released.
    bench.actuator->Behave();
    Press(u"OK");
    EXPECT_TRUE(isTold(u"You can set the control loop back to automatic now."));
    Press(u"OK");
    EXPECT_TRUE(WaitUntil([&] { return IsStatusShown(u"OK"); })) << "though a procedure has connected";
}

TEST_F(FrameUser, CancelsAnUploadAndFindsWhatWasSavedAgain) {
    // Slow enough for the upload to be cancelled before it has finished.
    Press(u"At real speed");
    Choose(u"Data set ▾", u"Upload");
    CancelTransfer();
    EXPECT_TRUE(WaitUntil([&] { return IsReported(u"Upload cancelled"); }));
    Press(u"Quick");

    EXPECT_EQ(ReadClosingTorqueOfDataSet(), u"40");
    Enter(u"Closing torque", u"60");
    // Ok accepts that the actuator's settings are replaced; Cancel then keeps the 60 that isn't
    // applied yet, so nothing is sent.
    Choose(u"Data set ▾", u"Download", MessageResult::Ok,
           MessageResult::Cancel);  // the changes would be lost
    EXPECT_TRUE(IsReported(u"Download didn't begin"));
    Press(u"Apply");
    user.Press('S', {.control = true});
    user.Press('P', {.control = true});
    Settle();
    EXPECT_THAT(ReadPrintout(), HasSubstr("Closing torque<td>60 %"));
    Choose(u"Data set ▾", u"Upload");
    EXPECT_TRUE(WaitUntil([&] { return IsReported(u"Upload finished"); }));
    // The download never began, so the actuator still has its 55, which now takes the place of the
    // saved 60 in the data set.
    EXPECT_TRUE(WaitUntil([&] { return Read(u"Closing torque") == u"55"; }));
    asked = {};
    Choose(u"Data set ▾", u"Upload", MessageResult::Cancel);  // maybe from another actuator
    EXPECT_THAT(text::ToUtf8(asked.text), HasSubstr("isn't saved as it is now"));

    CloseFrame(MessageResult::Cancel);
    ASSERT_NE(HWND(*frame), HWND::None);
    // No gives up the uploaded 55, and the file brings back the 60.
    Choose(u"Data set ▾", u"Open", MessageResult::No);
    EXPECT_EQ(ReadClosingTorqueOfDataSet(), u"60");
    Enter(u"Closing torque", u"62");
    Press(u"Apply");
    Choose(u"Data set ▾", u"Upload", MessageResult::Cancel);
    EXPECT_THAT(text::ToUtf8(asked.text), HasSubstr("isn't saved as it is now"));
    CloseFrame(MessageResult::Yes);
    ASSERT_EQ(HWND(*frame), HWND::None);
    OpenFrame();
    // Yes at closing saved the 62, though it had only been applied until then.
    EXPECT_EQ(ReadClosingTorqueOfDataSet(), u"62");
}

TEST_F(FrameUser, ConnectsAgainAndGoesRoundWithTheKeyboardAlone) {
    Press(u"Broken");
    EXPECT_TRUE(WaitUntil([&] { return IsStatusShown(u"Interrupted"); }));
    Press(u"Quick");
    // Opens the Actuator menu from the keyboard.
    user.Press('A', {.alt = true});
    PickItem(u"Connect");
    EXPECT_TRUE(WaitUntil([&] { return IsStatusShown(u"Connected"); }));

    user.Press(VK_F6);
    user.Press('A', {.alt = true});
    PickItem(u"Offline");
    Settle();
    ASSERT_TRUE(IsStatusShown(u"Data set"));
    // Goes from the offline tab to the online one, as the status shows.
    user.Press(VK_TAB, {.control = true});
    Settle();
    EXPECT_TRUE(IsStatusShown(u"Actuator"));
    const HWND tree = GetFocus();
    EXPECT_TRUE(As<window::Window>(tree)->IsVisible());
    user.Press(VK_F6);
    user.Press(VK_TAB);
    user.Run();
    EXPECT_EQ(GetWindowText(GetFocus()), u"Data set ▾");
    // Two more steps lead round to the tree again, which has to get the focus back itself, not
    // just its part of the window.
    user.Press(VK_F6);
    user.Press(VK_F6);
    user.Run();
    EXPECT_EQ(GetFocus(), tree);
}

TEST_F(FrameUser, ReadsHowToGetALostConnectionBack) {
    const std::u16string_view lost =
        u"The connection was lost. If it doesn't come back, choose Actuator > Connect.";
    Choose(u"Actuator ▾", u"Disconnect");
    EXPECT_TRUE(IsReported(u"Disconnected"));
    // A connection that was ended on purpose isn't reported as lost; the broken one below is.
    EXPECT_FALSE(IsReported(lost));
    Choose(u"Actuator ▾", u"Connect");
    WaitForCheck();
    Press(u"Broken");
    EXPECT_TRUE(WaitUntil([&] { return IsReported(lost); }));
}

TEST_F(FrameUser, FindsEveryTabAgainWhenTheWindowStaysOpen) {
    // Tab 0 is offline and tab 1 online, and the status has to agree with the tab in front.
    const auto expectTabs = [&](std::initializer_list<std::u16string> labels, int32_t inFront) {
        const auto tabs = As<window::TabControl>(FindClass(u"SysTabControl32"));
        EXPECT_EQ(tabs->GetLabels(), std::vector(labels));
        EXPECT_EQ(tabs->GetCurSel(), inFront);
        EXPECT_TRUE(IsStatusShown(inFront == 0 ? u"Data set" : u"Actuator"));
    };
    const std::u16string offline = u"FV-101  Offline settings", online = u"FV-101  Online settings";
    Press(u"Cancel");
    ReadClosingTorqueOfDataSet();
    Choose(u"Actuator ▾", u"Online");
    expectTabs({offline, online}, 1);
    EXPECT_EQ(ReadClosingTorqueOfDataSet(), u"40");
    Enter(u"Closing torque", u"60");
    CloseFrame(MessageResult::Cancel);  // the changes would be lost
    // The question was about the offline entry, so its tab comes to the front, with the focus in
    // the field concerned.
    expectTabs({offline, online}, 0);
    EXPECT_EQ(Read(u"Closing torque"), u"60");
    EXPECT_EQ(GetFocus(), FindValue(u"Closing torque"));

    Press(u"Apply");
    Choose(u"Actuator ▾", u"Online");
    Choose(u"Actuator ▾", u"Disconnect");
    CloseFrame(MessageResult::Cancel);
    EXPECT_THAT(text::ToUtf8(asked.text), HasSubstr("save"));
    // This time the data set is applied and only unsaved, so the online tab stays in front.
    expectTabs({offline, online}, 1);
}

// Does anything at any moment, and answers whatever is asked.
class FrameUserThreads : public FrameUser {
  protected:
    // From 0 to sides - 1. With 0 sides the subtraction would wrap round, so there has to be at
    // least one.
    size_t Roll(size_t sides) { return std::uniform_int_distribution<size_t>(0, sides - 1)(random); }
    void Pass(uint32_t milliseconds) {
        // Calls the wait of DtmSite directly, past the overrides, so no time is skipped. It ends
        // early when the frame has closed.
        DtmSite::WaitUntil([&] { return !frame->Work(); }, milliseconds);
    }
    void Settle() override { Pass(300); }  // this user never rests
    void Reply() {
        const std::vector<MenuItem> menu = user.GetMenu();
        // A question goes before a menu. If neither is open, this look does nothing.
        if (user.GetQuestion())
            user.Answer(static_cast<MessageResult>(4 + Roll(4)));
        else if (!menu.empty())
            user.Choose(menu[Roll(menu.size())].id);
        // Queues itself again as long as there is a window. After that the chain has ended, and
        // whoever opens a new frame has to start another.
        if (HWND(*frame) != HWND::None) user.Then([this] { Reply(); });
    }
    void ClickSomething() {
        std::vector<HWND> windows;
        // The predicate is always false, so Find visits every window and serves as a loop that
        // collects those a click can focus.
        Find([&](const window::Window& one) {
            if (one.IsUsable() && one.TakesFocusByClick()) windows.push_back(one.GetHandle());
            return false;
        });
        const HWND clicked = windows[Roll(windows.size())];
        user.Click(clicked);
        // A tree also gets a pick, of an item from 1 to 12, and an edit field a digit, so that
        // pages change and entries arise.
        if (As<window::Window>(clicked)->GetClass() == u"SysTreeView32")
            user.Pick(clicked, window::HTREEITEM{1 + Roll(12)});
        if (As<window::Window>(clicked)->GetClass() == u"EDIT") user.Type(u"5");
    }

    // Seeded anew for each test, so every run takes another path.
    std::mt19937 random{std::random_device()()};
};

TEST_F(FrameUserThreads, MayClickAnythingAtAnyMoment) {
    // Real time, since the clock of the fixture can skip.
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(4);
    user.Then([this] { Reply(); });
    while (std::chrono::steady_clock::now() < end) {
        ClickSomething();
        if (Roll(50) == 0) user.Close(*frame);
        Pass(static_cast<uint32_t>(Roll(30)));
        if (HWND(*frame) != HWND::None) continue;
        OpenFrame();
        // The former chain of replies ended with its window.
        user.Then([this] { Reply(); });
    }
    // Closing may be refused by an answer or an open procedure, so it is tried until the window
    // has gone, with the procedure ended in between.
    while (HWND(*frame) != HWND::None) {
        user.Close(*frame);
        Pass(100);
        // The window is checked first: without one there is no Apply either, which would pass for
        // a procedure.
        if (HWND(*frame) == HWND::None || !IsProcedureShown()) continue;
        const HWND cancel = FindText(u"Cancel");  // a page without one only waits to be read
        user.Click(cancel == HWND::None ? FindText(u"OK") : cancel);
        Pass(100);
    }
}

}  // namespace
