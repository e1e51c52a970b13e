/*
 * Tests the control opened with kOfflineFunction, whose entries go to the data set and reach the
 * actuator with a download. A test starts on the Torque page with a freshly uploaded data set,
 * types and clicks as a user would, and lets things settle before it looks at the screen, the
 * site's events or the actuator itself. Where a question is expected, site->onUserDialog has to be
 * set first; what it returns is the button that counts as pressed.
 */
#include "ui/Engineer.h"

namespace {

class OfflineControl : public Engineer {
  protected:
    void SetUp() override {
        Engineer::SetUp();
        ASSERT_TRUE(site->Upload());
        // The upload leaves events of its own. Without this, a later HasEvent could find one that
        // the test didn't cause.
        site->events.clear();
        Open(kOfflineFunction);
        ChoosePage(u"Torque");
    }
};

TEST_F(OfflineControl, ChangesTheDataSetAndSavesItWithOk) {
    Enter(u"Closing torque", u"65");
    EXPECT_EQ(ReadMark(u"Closing torque"), u"Entered, but not applied yet");
    user.Click(FindText(u"Apply"));
    Settle();
    EXPECT_TRUE(site->HasEvent("SaveRequest"));
    EXPECT_NE(ReadMark(u"Closing torque"), u"Entered, but not applied yet");
    Enter(u"Closing torque", u"66");
    user.Click(FindText(u"OK"));
    Settle();
    EXPECT_EQ(site->GetControlWindow(), HWND::None);
    // Apply and OK have changed the data set twice by now, to 65 and to 66, while the actuator
    // keeps the 55 it was set up with.
    EXPECT_EQ(ReadClosingTorque(), 55) << "that takes a download";
    EXPECT_TRUE(site->Download());
    EXPECT_EQ(ReadClosingTorque(), 66);
}

TEST_F(OfflineControl, AsksWhetherChangesAreKeptWhenItIsClosed) {
    std::u16string answer, asked;
    // Both strings are captured by reference: a test sets answer before the step that asks, and
    // finds the message in asked afterwards.
    site->onUserDialog = [&](std::u16string_view message) {
        asked = message;
        return answer;
    };
    const std::u16string before = Read(u"Opening torque");
    Enter(u"Closing torque", u"65");
    Enter(u"Opening torque", u"650");  // nobody could apply that
    answer = u"buttonCancel";
    EXPECT_FALSE(site->CloseControls());
    EXPECT_THAT(text::ToUtf8(asked), testing::HasSubstr("not valid"));
    EXPECT_EQ(Read(u"Closing torque"), u"65");
    EXPECT_EQ(Read(u"Opening torque"), u"650");
    // OK to the message about an invalid entry closes the control and gives up both entries, the
    // valid 65 too, which is why 55 is read below.
    answer = u"buttonOk";
    EXPECT_TRUE(site->CloseControls());

    // The order matters: that the second round still finds 55 shows that No has dropped the first
    // round's 65. Yes then keeps it for the check after the loop.
    for (const bool isKept : {false, true}) {
        Open(kOfflineFunction);
        ChoosePage(u"Torque");
        EXPECT_EQ(Read(u"Closing torque"), u"55");
        // Typing 650 passes through 65, and that intermediate value mustn't have stayed in the
        // data set.
        EXPECT_EQ(Read(u"Opening torque"), before) << "not what was valid on the way to 650";
        Enter(u"Closing torque", u"65");
        answer = isKept ? u"buttonYes" : u"buttonNo";
        EXPECT_TRUE(site->CloseControls());
    }
    Open(kOfflineFunction);
    ChoosePage(u"Torque");
    EXPECT_EQ(Read(u"Closing torque"), u"65");
}

TEST_F(OfflineControl, MarksOnlyWhatIsStillAnEdit) {
    std::u16string answer;
    int32_t questions = 0;
    site->onUserDialog = [&](std::u16string_view) {
        ++questions;
        return answer;
    };
    for (const std::u16string_view entry : {u"65", u"650"}) {
        // The valid 65 leads to the question whether to keep it, the invalid 650 to a message that
        // is confirmed with OK. Both answers give the entry up, so neither a page mark nor a
        // status may remain.
        answer = entry == u"65" ? u"buttonNo" : u"buttonOk";
        ChoosePage(u"Torque");
        Enter(u"Closing torque", entry);
        EXPECT_TRUE(IsPageMarked(u"Torque"));
        ChoosePage(u"Command settings");
        EXPECT_FALSE(IsPageMarked(u"Torque"));
        EXPECT_FALSE(IsStatusShown(u"Some entries are not applied yet"));
        EXPECT_FALSE(IsStatusShown(u"An entry is not valid"));
    }
    // Leaving the page has asked before; from here on a question would mean that a dropped entry
    // still counts as an edit.
    questions = 0;
    EXPECT_TRUE(site->CloseControls());
    EXPECT_EQ(questions, 0);
}

TEST_F(OfflineControl, KeepsItsChangesWhenAnotherOneLeavesThePageOrIsClosed) {
    Enter(u"Closing torque", u"65");
    // A second control opens beside the one that holds 65. It is closed by the site in the first
    // round and with its own Cancel button in the second, and one control has to be left after
    // both.
    for (const bool isCancelled : {false, true}) {
        Open(kOfflineFunction);
        ChoosePage(u"Torque");
        ChoosePage(u"Command settings");
        if (isCancelled)
            user.Click(FindText(u"Cancel"));
        else
            EXPECT_TRUE(site->CloseControl(std::u16string(site->GetControls().back().invokeId)));
        Settle();
        ASSERT_EQ(site->GetControls().size(), 1u);
    }
    EXPECT_FALSE(site->HasEvent("UserDialog"));
    user.Click(FindText(u"OK"));
    Settle();
    EXPECT_TRUE(site->Download());
    EXPECT_EQ(ReadClosingTorque(), 65);
}

TEST_F(OfflineControl, ClosesWhenItsDtmHasGone) {
    // Cancel would keep the control open, so that it closes after DropDtm shows that this answer
    // no longer holds it.
    site->onUserDialog = [](std::u16string_view) { return u"buttonCancel"; };
    Enter(u"Closing torque", u"65");
    EXPECT_TRUE(site->ReleaseCommunication());
    EXPECT_TRUE(site->Ask(&IDtm::PrepareToRelease));
    EXPECT_TRUE(DtmSite::WaitUntil([&] { return site->HasEvent("OnPreparedToRelease"); }));
    EXPECT_NE(site->GetControlWindow(), HWND::None);
    site->DropDtm();
    EXPECT_TRUE(site->CloseControls());
    // The DTM was dropped above, so the base set-up runs again before the fixture ends.
    Engineer::SetUp();
}

TEST_F(OfflineControl, ShowsWhatAnUploadHasBroughtAlsoWhereSomebodyHasTyped) {
    site->onUserDialog = [](std::u16string_view) { return u"buttonOk"; };
    Enter(u"Closing torque", u"65");
    EXPECT_TRUE(site->Upload());
    Settle();
    EXPECT_EQ(Read(u"Closing torque"), u"55");
    EXPECT_EQ(ReadMark(u"Closing torque"), u"");
}

TEST_F(OfflineControl, LetsNobodyEditDuringAnUploadNorAsksAboutWhatWasGivenUpForIt) {
    int questions = 0;
    site->onUserDialog = [&](std::u16string_view) {
        ++questions;
        return u"buttonOk";
    };
    Enter(u"Closing torque", u"66");
    // The delay in the upload's first reply to command 160 leaves time to see the field locked and
    // to change the page meanwhile.
    bench.actuator->Misbehave({.command = 160, .times = 1, .delay = 600});
    VARIANT_BOOL started = VARIANT_FALSE;
    site->GetDtm().As<IDtmOnlineParameter>()->UploadRequest(_bstr_t(u"u").GetBSTR(), _bstr_t().GetBSTR(),
                                                            &started);
    EXPECT_TRUE(WaitUntil([&] { return As<window::Edit>(FindValue(u"Closing torque"))->IsReadOnly(); }));
    EXPECT_FALSE(IsWindowEnabled(FindText(u"Cancel")));
    ChoosePage(u"Positioner");
    // The one question came before the upload, about the 66. Leaving the page during the upload
    // adds none.
    EXPECT_EQ(questions, 1);
    EXPECT_TRUE(DtmSite::WaitUntil([&] { return site->HasEvent("OnUploadFinished", u"u"); }));
    Settle();
    ChoosePage(u"Torque");
    EXPECT_EQ(Read(u"Closing torque"), u"55");
    EXPECT_FALSE(As<window::Edit>(FindValue(u"Closing torque"))->IsReadOnly());
}

TEST_F(OfflineControl, BringsBackWhatWasGivenUpForAnUploadThatFails) {
    site->onUserDialog = [](std::u16string_view) { return u"buttonOk"; };
    Enter(u"Closing torque", u"66");
    // Two faults work together: the slow reply to command 160 leaves time to look at the locked
    // field, and the connection lost at command 20 then makes the upload fail.
    bench.actuator->Misbehave({.command = 160, .times = 1, .delay = 300});
    bench.actuator->Misbehave({.command = 20, .losesConnection = true});
    EXPECT_TRUE(site->Request(&IDtmOnlineParameter::UploadRequest, u"u"));
    EXPECT_TRUE(WaitUntil([&] { return As<window::Edit>(FindValue(u"Closing torque"))->IsReadOnly(); }));
    ChoosePage(u"Positioner");
    EXPECT_TRUE(DtmSite::WaitUntil([&] { return site->HasEvent("OnUploadFinished", u"u"); }));
    Settle();
    // The page was left during the upload, yet the entry that was given up comes back as an edit
    // with its mark, and OK can still save it.
    EXPECT_TRUE(IsPageMarked(u"Torque"));
    ChoosePage(u"Torque");
    EXPECT_EQ(Read(u"Closing torque"), u"66");
    EXPECT_EQ(ReadMark(u"Closing torque"), u"Entered, but not applied yet");
    user.Click(FindText(u"OK"));
    Settle();
    EXPECT_TRUE(site->HasEvent("SaveRequest"));
}

}  // namespace
