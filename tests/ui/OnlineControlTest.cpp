/*
 * Tests the control opened with kOnlineFunction, which shows the actuator's own values and writes
 * entries to it when they are applied. The simulated actuator and its channel are made to delay,
 * refuse or lose replies with Misbehave and React, and Execute reads or changes the actuator
 * without the control's knowledge. Questions are answered by site->onUserDialog, which has to be
 * set before the step that asks. Tests that depend on time put a ManualClock under the timers and
 * give the system's clock back before their own goes out of scope.
 */
#include "contracts/ControlNotification.h"
#include "frame/ManualClock.h"
#include "ui/Engineer.h"

namespace {

class OnlineControl : public Engineer {
  protected:
    void SetUp() override {
        Engineer::SetUp();
        Open(kOnlineFunction);
    }
    // To the control opened last, as the DTM does.
    void Notify(ControlNotification kind, std::u16string_view text) const {
        // Needs an open control, since back() of an empty list is undefined. The call goes
        // straight to the control, so whatever the control does within it happens before Notify
        // returns.
        site->GetControls().back().control.As<IUpdateUI>()->UpdateUI(static_cast<int32_t>(kind),
                                                                     _variant_t(text));
    }
};

TEST_F(OnlineControl, ShowsTheActuatorsValuesAndWritesWhatIsApplied) {
    EXPECT_NE(FindText(u"Pravant HART"), HWND::None);
    ChoosePage(u"Operating data");
    EXPECT_EQ(Read(u"Total starts"), u"1289");

    ChoosePage(u"Torque");
    EXPECT_FALSE(IsWindowEnabled(FindText(u"Apply")));
    // 055 and 55 are the same number: entries are compared with the actuator by value and not by
    // their text, so there is nothing to apply.
    Enter(u"Closing torque", u"055");
    EXPECT_NE(ReadMark(u"Closing torque"), u"Entered, but not applied yet") << "it is the same";
    EXPECT_FALSE(IsWindowEnabled(FindText(u"Apply")));
    Enter(u"Closing torque", u"65");
    EXPECT_EQ(ReadMark(u"Closing torque"), u"Entered, but not applied yet");
    EXPECT_TRUE(IsWindowEnabled(FindText(u"Apply")));
    EXPECT_EQ(ReadClosingTorque(), 55);
    const std::u16string_view differs = u"The data set may differ from the actuator";
    EXPECT_FALSE(IsStatusShown(differs));
    user.Click(FindText(u"Apply"));
    Settle();
    EXPECT_EQ(ReadClosingTorque(), 65);
    // The entry went to the actuator, which now has 65, while the data set hasn't followed; hence
    // the status that wasn't there before Apply.
    EXPECT_TRUE(IsStatusShown(differs));
    EXPECT_NE(ReadMark(u"Closing torque"), u"Entered, but not applied yet");
    EXPECT_FALSE(IsWindowEnabled(FindText(u"Apply")));

    Enter(u"Closing torque", u"66");
    user.Click(FindText(u"OK"));
    Settle();
    EXPECT_EQ(site->GetControlWindow(), HWND::None);
    EXPECT_EQ(ReadClosingTorque(), 66);
}

TEST_F(OnlineControl, SaysThatTheDataSetDiffersWhoeverHasChangedTheActuator) {
    const auto differs = [&] { return IsStatusShown(u"The data set may differ from the actuator"); };
    EXPECT_TRUE(site->Upload());
    // Command 158 sets the closing torque behind the control's back. The test counts on Print to
    // make the DTM meet the new value.
    bench.actuator->Execute(158, {51});  // no setting is on the screen
    site->Print(kOnlineFunction);
    EXPECT_TRUE(WaitUntil(differs));

    EXPECT_TRUE(site->Upload());
    ChoosePage(u"Torque");
    EXPECT_FALSE(differs());
    // The upload has taken 51 into the data set, so 50 differs again. This time the open Torque
    // page finds it by reading its values, without Print.
    bench.actuator->Execute(158, {50});
    EXPECT_TRUE(WaitUntil(differs));

    EXPECT_TRUE(site->Upload());
    EXPECT_TRUE(WaitUntil([&] { return !differs(); }));
    wire::Bytes dataSheet = bench.actuator->Execute(161).data;
    // The exclusive or flips one bit, so the first byte differs from the data set whichever state
    // that bit had.
    dataSheet.at(0) ^= 0x08;  // closes on its position, which no download changes
    // The altered reply stays in force during the download. The status has to go nevertheless,
    // since a difference that no download can remove mustn't keep it up.
    bench.actuator->Misbehave({.command = 161, .data = dataSheet});
    ChoosePage(u"Data sheet");
    EXPECT_TRUE(WaitUntil(differs));
    EXPECT_TRUE(site->Download());
    EXPECT_TRUE(WaitUntil([&] { return !differs(); }));
    // Looks a second time after things have settled, in case a later read of the altered data
    // sheet brought the status back.
    Settle();
    EXPECT_FALSE(differs());
}

TEST_F(OnlineControl, TakesNoLimitInPlaceOfNonsense) {
    ChoosePage(u"Torque");
    Enter(u"Breakout torque", u"abc");
    // Ticking the box takes the place of the text in the field, so the abc that was never valid
    // neither stays nor stops Apply.
    user.Click(FindValue(u"Full breakout torque"));
    Settle();
    EXPECT_EQ(Read(u"Breakout torque"), u"No limit");
    user.Click(FindText(u"Apply"));
    Settle();
    // No limit arrives at the actuator as 101 in byte 26 of its settings.
    EXPECT_EQ(bench.actuator->Execute(160).data.at(26), 101);
}

TEST_F(OnlineControl, KeepsARefusedEntryWithTheReasonWhileValuesGoOnComing) {
    ChoosePage(u"Torque");
    Enter(u"Closing torque", u"650");
    user.Click(FindValue(u"Opening torque"));
    Settle();
    // Settling twice gives further values time to arrive; none of them may overwrite the 650 or
    // its reason.
    Settle();
    EXPECT_EQ(Read(u"Closing torque"), u"650");
    EXPECT_EQ(ReadMark(u"Closing torque"), u"Enter a number from 40 to 100.");
    EXPECT_FALSE(IsWindowEnabled(FindText(u"Apply")));
}

TEST_F(OnlineControl, AppliesNothingOfAnEntryThatIsntValid) {
    ChoosePage(u"Torque");
    Enter(u"Opening torque", u"71");
    Enter(u"Closing torque", u"650");  // 65 was valid
    bench.channel->EndConnections();
    Settle();
    EXPECT_FALSE(IsWindowEnabled(FindText(u"Apply"))) << "though nobody may edit";
    // The control is closed without an answer to its question, which leaves the valid entry
    // waiting for the next time it is opened.
    AnswerNothing();
    EXPECT_TRUE(site->CloseControls());
    EXPECT_TRUE(site->Upload());
    Open(kOnlineFunction);
    ChoosePage(u"Torque");
    // The entry of 650 is gone, and so is the 65 that was valid while it was being typed. The 71
    // for the opening torque has waited and can be applied by itself.
    EXPECT_EQ(Read(u"Closing torque"), u"55");
    user.Click(FindText(u"Apply"));
    Settle();
    EXPECT_EQ(ReadClosingTorque(), 55);
    EXPECT_EQ(Read(u"Opening torque"), u"71");
}

TEST_F(OnlineControl, HoldsNobodyUpForAValueOfTheActuatorsOwn) {
    wire::Bytes settings = bench.actuator->Execute(160).data;
    // Byte 32 of the reply to command 160 is what the page shows as closing torque. 20 lies below
    // the 40 from which entries are taken.
    settings.at(32) = 20;  // less than anybody may enter
    bench.actuator->Misbehave({.command = 160, .data = settings});
    ChoosePage(u"Torque");
    EXPECT_TRUE(WaitUntil([&] { return Read(u"Closing torque") == u"20"; }));
    EXPECT_EQ(ReadMark(u"Closing torque"), u"Enter a number from 40 to 100.");
    // The field is marked with its range, but the status speaks of entries, and nobody has entered
    // this value. So the page can be left without a question.
    EXPECT_FALSE(IsStatusShown(u"An entry is not valid"));
    ChoosePage(u"Alarms");
    EXPECT_FALSE(site->HasEvent("UserDialog"));
    ChoosePage(u"Torque");
    Enter(u"Closing torque", u"30");
    EXPECT_TRUE(IsStatusShown(u"An entry is not valid"));
    // 20 is out of range as an entry but equals what the actuator reports. It therefore counts as
    // unchanged, unlike the 30 before it, and doesn't hold up the opening torque.
    Enter(u"Closing torque", u"20");
    Enter(u"Opening torque", u"71");
    EXPECT_TRUE(IsWindowEnabled(FindText(u"Apply")));
    // The made-up settings end before Apply, so that byte 30 is read from the actuator itself
    // afterwards.
    bench.actuator->Behave();
    user.Click(FindText(u"Apply"));
    Settle();
    EXPECT_EQ(bench.actuator->Execute(160).data.at(30), 71);
}

TEST_F(OnlineControl, JudgesEachEntryAlthoughAnotherValueIsMissing) {
    // Closed first, so that the control opens while command 161 is already refused and its values
    // are missing from the start.
    EXPECT_TRUE(site->CloseControls());
    bench.actuator->Misbehave({.command = 161, .responseCode = ResponseCode::NotImplemented});
    Open(kOnlineFunction);
    ChoosePage(u"Torque");
    Enter(u"Closing torque", u"65");
    EXPECT_TRUE(IsWindowEnabled(FindText(u"Apply")));
    // Shows that missing values haven't switched the checks off: 65 was accepted a moment ago, but
    // 1 is refused.
    Enter(u"Opening torque", u"1");
    EXPECT_FALSE(IsWindowEnabled(FindText(u"Apply")));
}

TEST_F(OnlineControl, SaysWhatIsMissingWhenChangesAreAppliedWithoutAConnection) {
    ChoosePage(u"Torque");
    Enter(u"Closing torque", u"65");
    EXPECT_TRUE(site->ReleaseCommunication());
    Settle();
    // Releasing the communication may have told something of its own; the message looked for below
    // has to come from Apply.
    site->events.clear();
    user.Click(FindText(u"Apply"));
    Settle();
    const auto told = std::ranges::find(site->events, "UserDialog", &DtmEvent::name);
    ASSERT_NE(told, site->events.end());
    EXPECT_THAT(text::ToUtf8(told->text), testing::HasSubstr("The actuator isn't connected."));
    EXPECT_EQ(ReadMark(u"Closing torque"), u"Entered, but not applied yet");
    EXPECT_TRUE(site->SetCommunication(bench.channel.Get()));
}

TEST_F(OnlineControl, AppliesNothingForAnObserver) {
    // Yes would have the change written if anybody were asked, so the 55 read below shows that an
    // observer's entry doesn't go out that way either.
    site->onUserDialog = [](std::u16string_view) { return u"buttonYes"; };
    ChoosePage(u"Torque");
    Enter(u"Closing torque", u"65");
    // The entry was made while the user was still allowed to; the change of user level then has to
    // disable Apply without dropping it.
    Notify(ControlNotification::DTMInfo, u"<DTMInfo userLevel='observer'/>");
    EXPECT_FALSE(IsWindowEnabled(FindText(u"Apply")));
    ChoosePage(u"Alarms");
    EXPECT_EQ(ReadClosingTorque(), 55);
    EXPECT_EQ(Read(u"Closing torque"), u"65") << "nor is it lost";
}

TEST_F(OnlineControl, ClosesOnceItsBoxHasBeenRead) {
    int32_t boxes = 0;
    site->onUserDialog = [&](std::u16string_view) {
        ++boxes;
        // Tries to close the control from within its own message box. That has to be refused,
        // since the control is still waiting for the box to return; it closes by itself
        // afterwards.
        EXPECT_FALSE(site->CloseControls());
        return u"buttonOk";
    };
    // The notification arrives inside a call from the DTM. The box may open once that call has
    // returned, so it is counted as 0 right after Notify and as 1 after Settle.
    Notify(ControlNotification::ConsistencyEnded, u"error");
    EXPECT_EQ(boxes, 0) << "the DTM waits for the call";
    Settle();
    EXPECT_EQ(boxes, 1);
    EXPECT_EQ(site->GetControlWindow(), HWND::None);
}

TEST_F(OnlineControl, OpensWithTheEditsThatWait) {
    ChoosePage(u"Torque");
    Enter(u"Closing torque", u"65");
    // Closing without an answer leaves the entry waiting, in contrast to No, which would drop it.
    AnswerNothing();
    EXPECT_TRUE(site->CloseControls());
    // With command 160 refused the page can't get its settings from the actuator, so the 65 and
    // its marks have to come from the entry that was kept.
    bench.actuator->Misbehave({.command = 160, .responseCode = ResponseCode::NotImplemented});  // missing
    Open(kOnlineFunction);
    WaitForCheck();
    EXPECT_EQ(Read(u"Closing torque"), u"65");
    EXPECT_EQ(ReadMark(u"Closing torque"), u"Entered, but not applied yet");
    EXPECT_TRUE(IsPageMarked(u"Torque"));
    EXPECT_FALSE(IsPageMarked(u"Alarms"));
    EXPECT_TRUE(IsStatusShown(u"Some entries are not applied yet"));
    bench.actuator->Behave();
    user.Click(FindText(u"Apply"));
    Settle();
    EXPECT_EQ(ReadClosingTorque(), 65);
    EXPECT_FALSE(IsPageMarked(u"Torque"));
    EXPECT_FALSE(IsStatusShown(u"Some entries are not applied yet"));
}

TEST_F(OnlineControl, StaysOpenWithWhatOkCouldntWrite) {
    ChoosePage(u"Torque");
    Enter(u"Closing torque", u"65");
    // No command is named, so whichever comes next loses the connection, and what OK sends can't
    // arrive.
    bench.actuator->Misbehave({.losesConnection = true});
    user.Click(FindText(u"OK"));
    Settle();
    ASSERT_NE(site->GetControlWindow(), HWND::None);
    EXPECT_EQ(Read(u"Closing torque"), u"65");
    EXPECT_TRUE(IsPageMarked(u"Torque"));
    bench.actuator->Behave();
    // The upload connects again. The entry outlives it, as the second OK still has 65 to write.
    EXPECT_TRUE(site->Upload());
    Settle();
    user.Click(FindText(u"OK"));
    Settle();
    EXPECT_EQ(site->GetControlWindow(), HWND::None);
    EXPECT_EQ(ReadClosingTorque(), 65);
}

TEST_F(OnlineControl, WritesWhatWasAppliedThoughItIsCancelled) {
    ChoosePage(u"Torque");
    Enter(u"Opening torque", u"71");
    Enter(u"Closing torque", u"65");
    // The delay keeps the writing under way when Cancel is clicked, which is why nothing settles
    // between the two clicks.
    bench.actuator->Misbehave({.delay = 100});
    user.Click(FindText(u"Apply"));
    user.Click(FindText(u"Cancel"));
    user.Run();
    EXPECT_TRUE(WaitUntil([&] { return site->GetControlWindow() == HWND::None; }));
    // Looks at the new control before things have settled: while the earlier one's changes are
    // still being written, its tree can't be used yet.
    ASSERT_TRUE(site->OpenControl(kOnlineFunction));
    user.Run();
    EXPECT_FALSE(As<window::TreeView>(FindTree())->IsUsable()) << "nobody can enter anything yet";
    bench.actuator->Behave();
    Settle();
    // Cancel came after Apply, so it closes the control but takes neither entry back.
    EXPECT_EQ(ReadClosingTorque(), 65);
    EXPECT_EQ(bench.actuator->Execute(160).data.at(30), 71);
    // The control can be used as usual once the writing is over, and a new entry is compared with
    // the 65 that has been written.
    ChoosePage(u"Torque");
    Enter(u"Closing torque", u"66");
    EXPECT_EQ(ReadMark(u"Closing torque"), u"Entered, but not applied yet");
}

TEST_F(OnlineControl, ShowsNoLiveValueOfAnEarlierVisit) {
    const ManualClock clock;  // nothing is read again by itself
    SetTimerClock(clock);
    ChoosePage(u"Status");
    EXPECT_EQ(Read(u"Valve fully closed"), u"Yes");
    ChoosePage(u"Torque");
    // Moves the valve off its closed position while the Status page is hidden, so the Yes of the
    // first visit is out of date.
    bench.actuator->TurnTo(35);
    bench.actuator->Misbehave({.delay = 500});
    // The replies take a while now, so the page is seen before its first one. It has to show the
    // value as unknown in the meantime and not the old Yes.
    PickPage(FindPage(u"Status"));
    user.Run();
    EXPECT_EQ(ReadMark(u"Valve fully closed"), u"No present value from the actuator");
    EXPECT_TRUE(WaitUntil([&] { return Read(u"Valve fully closed") == u"No"; }));
    EXPECT_TRUE(WaitUntil([&] { return !IsStatusShown(u"Some values are not available"); }))
        << "all of them have come";
    // In contrast to live values, settings read earlier are shown at once and can be edited
    // although the replies are still slow.
    PickPage(FindPage(u"Torque"));
    user.Run();
    EXPECT_NE(ReadMark(u"Closing torque"), u"No present value from the actuator");
    EXPECT_FALSE(As<window::Edit>(FindValue(u"Closing torque"))->IsReadOnly()) << "settings wait for nothing";
    bench.actuator->Behave();
    Settle();
    // The manual clock is a local of this test, so the timers have to be off it before it is
    // destroyed.
    SetTimerClock(SystemClock());
}

TEST_F(OnlineControl, ShowsWhatOthersHaveChangedInTheActuatorWhenAPageIsOpened) {
    ChoosePage(u"Identification");
    ChoosePage(u"Torque");
    // Command 18 writes the tag together with the description and the date. The whole reply to
    // command 13 is therefore taken over, and the tag alone is replaced, padded with blanks to its
    // eight characters. The page shows it without the blanks.
    wire::Bytes tag = bench.actuator->Execute(13).data;
    wire::PutPackedText(tag, 0, "V-202   ");
    bench.actuator->Execute(18, tag);
    ChoosePage(u"Identification");
    EXPECT_EQ(Read(u"HART tag"), u"V-202");
}

TEST_F(OnlineControl, MarksNoEntryThatTheActuatorHasGotMeanwhile) {
    const ManualClock clock;
    SetTimerClock(clock);
    ChoosePage(u"Torque");
    Enter(u"Closing torque", u"65");
    EXPECT_TRUE(IsPageMarked(u"Torque"));
    // Gives the actuator the same 65 that waits in the field. Once it has been read there is no
    // difference left, so the entry stops being an edit and its marks go.
    bench.actuator->Execute(158, {65});
    clock.Sleep(2000);  // until values are read again
    Settle();
    EXPECT_EQ(ReadMark(u"Closing torque"), u"Read from the actuator again and again");
    EXPECT_FALSE(IsPageMarked(u"Torque"));
    EXPECT_FALSE(IsStatusShown(u"Some entries are not applied yet"));
    SetTimerClock(SystemClock());
}

TEST_F(OnlineControl, AsksBeforeAPageWithChangesIsLeft) {
    std::vector<std::u16string> answers;
    // Takes the answers from the end, so a list names them in reverse order. There has to be one
    // for each question, as back() needs an element.
    site->onUserDialog = [&](std::u16string_view) {
        const std::u16string answer = answers.back();
        answers.pop_back();
        return answer;
    };
    ChoosePage(u"Torque");
    Enter(u"Closing torque", u"65");
    answers = {u"buttonCancel"};
    ChoosePage(u"Alarms");
    EXPECT_EQ(Read(u"Closing torque"), u"65") << "still there";
    EXPECT_TRUE(IsPageMarked(u"Torque"));
    // No gives the entry up: the page changes, the marks go, and 55 is back on the next visit.
    answers = {u"buttonNo"};
    ChoosePage(u"Alarms");
    EXPECT_NE(FindText(u"Motor overheated"), HWND::None);
    EXPECT_FALSE(IsPageMarked(u"Torque"));
    EXPECT_FALSE(IsStatusShown(u"Some entries are not applied yet"));
    ChoosePage(u"Torque");
    EXPECT_EQ(Read(u"Closing torque"), u"55");
    Enter(u"Closing torque", u"66");
    // Yes writes the 66 on the way to the next page, without a click on Apply.
    answers = {u"buttonYes"};
    ChoosePage(u"Alarms");
    EXPECT_EQ(ReadClosingTorque(), 66);
    ChoosePage(u"Torque");
    Enter(u"Closing torque", u"650");
    answers = {u"buttonCancel"};
    ChoosePage(u"Alarms");
    EXPECT_EQ(Read(u"Closing torque"), u"650");
    // An invalid entry can't be written, so OK drops it; the field goes back to 66, which was
    // applied before, and not to 55.
    answers = {u"buttonOk"};
    ChoosePage(u"Alarms");
    ChoosePage(u"Torque");
    EXPECT_EQ(Read(u"Closing torque"), u"66");

    // What is refused then can be applied again from the next page.
    Enter(u"Closing torque", u"67");
    bench.actuator->Misbehave({.command = 158, .times = 1, .responseCode = ResponseCode::WriteProtected});
    // Read from the end: Yes to the question whether to apply, then OK to the message about the
    // refusal. The check for an empty list at the end shows that both were used.
    answers = {u"buttonOk", u"buttonYes"};
    ChoosePage(u"Alarms");
    EXPECT_EQ(ReadClosingTorque(), 66);
    // The refusal was for one time, so the same entry goes through now, although its own page
    // isn't open any more.
    user.Click(FindText(u"Apply"));
    Settle();
    EXPECT_EQ(ReadClosingTorque(), 67);
    EXPECT_TRUE(answers.empty());
}

TEST_F(OnlineControl, AsksWhatBecomesOfChangesWhenItIsClosed) {
    std::u16string answer;
    std::string told;
    site->onUserDialog = [&](std::u16string_view message) {
        told = text::ToUtf8(message);
        return answer;
    };
    // Clears told first, so that the text found afterwards belongs to this attempt, and returns
    // whether the control has closed.
    const auto isClosedBy = [&](std::u16string_view button) {
        answer = button;
        told.clear();
        return site->CloseControls();
    };
    ChoosePage(u"Torque");
    Enter(u"Closing torque", u"83");
    EXPECT_FALSE(isClosedBy(u"buttonCancel"));
    // Cancel is the default, so pressing Enter too quickly loses no entry.
    EXPECT_THAT(told, testing::AllOf(testing::HasSubstr("have not been applied"),
                                     testing::ContainsRegex("messageDefault=.buttonCancel")));
    EXPECT_EQ(ReadMark(u"Closing torque"), u"Entered, but not applied yet");
    EXPECT_TRUE(site->ReleaseCommunication());
    // Yes can't be carried out without a connection. The control then stays open with the 83
    // instead of closing and losing it.
    EXPECT_FALSE(isClosedBy(u"buttonYes"));
    EXPECT_THAT(told, testing::HasSubstr("isn't connected"));
    EXPECT_EQ(Read(u"Closing torque"), u"83");
    EXPECT_TRUE(site->SetCommunication(bench.channel.Get()));
    WaitForCheck();
    // The check of the actuator has been awaited, so this is the ordinary question again, and No
    // drops the entry: 55 is read on reopening.
    EXPECT_TRUE(isClosedBy(u"buttonNo"));

    Open(kOnlineFunction);
    ChoosePage(u"Torque");
    EXPECT_EQ(Read(u"Closing torque"), u"55");
    Enter(u"Closing torque", u"650");
    EXPECT_FALSE(isClosedBy(u"buttonCancel"));
    EXPECT_THAT(told, testing::HasSubstr("not valid"));
    Enter(u"Closing torque", u"83");
    EXPECT_TRUE(isClosedBy(u"buttonYes"));
    // Closing doesn't wait for the writing to end, so the actuator is asked until it has the 83.
    EXPECT_TRUE(WaitUntil([&] { return ReadClosingTorque() == 83; }));

    // What the actuator has refused waits on another page.
    Open(kOnlineFunction);
    ChoosePage(u"Torque");
    Enter(u"Closing torque", u"84");
    bench.actuator->Misbehave({.command = 158, .responseCode = ResponseCode::WriteProtected, .delay = 300});
    // The answer is still Yes from the last closing, so leaving the page sends the 84. The refusal
    // comes after the delay, when Alarms is already shown, and has to enable Apply there.
    ChoosePage(u"Alarms");
    EXPECT_TRUE(WaitUntil([&] { return IsWindowEnabled(FindText(u"Apply")); }));
    EXPECT_FALSE(isClosedBy(u"buttonCancel"));
    EXPECT_THAT(told, testing::HasSubstr("have not been applied"));
    EXPECT_TRUE(isClosedBy(u"buttonYes"));
    // The second attempt is refused after the control has closed. The callback fills told whenever
    // that message arrives, hence the wait.
    EXPECT_TRUE(WaitUntil([&] { return told.find("may still have its former settings") != told.npos; }));
    EXPECT_THAT(told, testing::HasSubstr("Closing torque"));
}

TEST_F(OnlineControl, StaysOpenWithChangesThatCantBeWrittenAnyMore) {
    ChoosePage(u"Torque");
    Enter(u"Closing torque", u"83");
    std::string told;
    site->onUserDialog = [&](std::u16string_view message) {
        told = text::ToUtf8(message);
        return u"buttonYes";
    };
    // The slow replies stretch the time between the request to prepare the release and its end,
    // and the control is asked to close in between.
    bench.actuator->Misbehave({.delay = 500});
    ASSERT_TRUE(site->Ask(&IDtm::PrepareToReleaseCommunication));
    // The answer is Yes, but no more writing is possible once the release is being prepared, so
    // the control has to refuse to close, and the 83 is still there after the release.
    EXPECT_FALSE(site->CloseControls());
    EXPECT_THAT(told, testing::HasSubstr("isn't connected"));
    EXPECT_TRUE(DtmSite::WaitUntil([&] { return site->HasEvent("OnPreparedToReleaseCommunication"); }));
    EXPECT_TRUE(site->Ask(&IDtm::ReleaseCommunication));
    EXPECT_EQ(Read(u"Closing torque"), u"83");
    EXPECT_TRUE(site->SetCommunication(bench.channel.Get()));
    bench.actuator->Behave();
}

TEST_F(OnlineControl, AsksNobodyWhoseAnswerCouldntBeFollowed) {
    // Fails the test on any question. Cancel would also keep the control open, so the checks of
    // CloseControls would fail as well.
    site->onUserDialog = [](std::u16string_view message) {
        ADD_FAILURE() << text::ToUtf8(message);
        return u"buttonCancel";
    };
    ChoosePage(u"Torque");
    Enter(u"Closing torque", u"65");
    bench.actuator->Misbehave({.delay = 100});
    user.Click(FindText(u"Apply"));
    user.Run();
    EXPECT_TRUE(site->CloseControls()) << "while it is being written";
    EXPECT_TRUE(WaitUntil([&] { return ReadClosingTorque() == 65; }));
    bench.actuator->Behave();

    Open(kOnlineFunction);
    ChoosePage(u"Torque");
    Enter(u"Closing torque", u"67");
    // Ten slow replies keep the upload ahead, so the applied 67 is still waiting its turn when the
    // control is closed and opened again.
    bench.actuator->Misbehave({.times = 10, .delay = 200});
    ASSERT_TRUE(site->Request(&IDtmOnlineParameter::UploadRequest, u"goes first"));
    user.Click(FindText(u"Apply"));
    user.Run();
    EXPECT_TRUE(site->CloseControls());
    ASSERT_TRUE(site->OpenControl(kOnlineFunction));
    EXPECT_TRUE(site->CloseControls()) << "opened again while it waits to be written";
    bench.actuator->Behave();
    EXPECT_TRUE(WaitUntil([&] { return ReadClosingTorque() == 67; }));

    Open(kOnlineFunction);
    ChoosePage(u"Torque");
    Enter(u"Closing torque", u"66");
    // An observer can't have the 66 written, so asking about it would offer a choice that can't be
    // carried out.
    Notify(ControlNotification::DTMInfo, u"<DTMInfo userLevel='observer'/>");
    EXPECT_TRUE(site->CloseControls());

    Open(kOnlineFunction);
    EXPECT_TRUE(site->ReleaseCommunication());
    // With no entry to ask about, preparing the release closes the control at once, before
    // OnPreparedToRelease arrives.
    EXPECT_TRUE(site->Ask(&IDtm::PrepareToRelease));
    EXPECT_EQ(site->GetControlWindow(), HWND::None);
    EXPECT_TRUE(DtmSite::WaitUntil([&] { return site->HasEvent("OnPreparedToRelease"); }));
    site->DropDtm();
    Engineer::SetUp();
}

TEST_F(OnlineControl, IsUsedWithTheKeyboardAlone) {
    WaitForCheck();
    const HWND tree = FindTree();
    EXPECT_EQ(GetFocus(), tree);
    // Seven steps down in the tree lead to the Torque page. The focus has to stay in the tree
    // while the pages change, or the later keys would go elsewhere.
    for (int i = 0; i < 7; ++i)
        user.Press(VK_DOWN);
    Settle();
    EXPECT_EQ(GetFocus(), tree);
    user.Press(VK_TAB);
    user.Press(VK_TAB);
    // Nothing is deleted first, so the result 65 shows that reaching the field with Tab selects
    // what it holds.
    user.Type(u"65");
    Settle();
    EXPECT_EQ(Read(u"Closing torque"), u"65") << DescribeWindows(site->GetControlWindow());
    // Thirty steps at most, so that a button which can't be reached with Tab fails the test
    // instead of keeping it in this loop.
    for (int i = 0; GetFocus() != FindText(u"Apply") && i < 30; ++i) {
        user.Press(VK_TAB);
        user.Run();
    }
    user.Press(VK_RETURN);
    Settle();
    EXPECT_EQ(ReadClosingTorque(), 65);
    // Two more steps lead round to the tree again, and one step back from there reaches Cancel:
    // the order of the fields is closed in both directions.
    user.Press(VK_TAB);
    user.Press(VK_TAB);
    user.Run();
    EXPECT_EQ(GetFocus(), tree);
    user.Press(VK_TAB, {.shift = true});
    user.Run();
    EXPECT_EQ(GetFocus(), FindText(u"Cancel"));
    user.Press(VK_RETURN);
    Settle();
    EXPECT_EQ(site->GetControlWindow(), HWND::None);
}

TEST_F(OnlineControl, TellsThatTheConnectionHasGoneAndComesBack) {
    ChoosePage(u"Torque");
    bench.channel->EndConnections();
    Settle();
    EXPECT_TRUE(IsStatusShown(u"Interrupted"));
    EXPECT_TRUE(As<window::Edit>(FindValue(u"Closing torque"))->IsReadOnly());
    // The value itself stays readable; what goes is the mark that says it is being read again and
    // again.
    EXPECT_EQ(ReadMark(u"Closing torque"), u"") << "nobody reads it any more";
    // The upload makes the connection that the control couldn't keep, and the control has to
    // follow without being reopened.
    EXPECT_TRUE(site->Upload());
    Settle();
    EXPECT_TRUE(IsStatusShown(u"Connected")) << DescribeWindows(site->GetControlWindow());
    EXPECT_FALSE(As<window::Edit>(FindValue(u"Closing torque"))->IsReadOnly());
    EXPECT_EQ(ReadMark(u"Closing torque"), u"Read from the actuator again and again");

    Enter(u"Opening torque", u"66");
    // Refusing comes before the connection ends, so that it can't be made again at once and the
    // values stay without their live mark.
    bench.channel->React(Reaction::Refuse);
    bench.channel->EndConnections();
    site->Print(kOnlineFunction);  // values change while the entry is left out
    Settle();
    EXPECT_EQ(ReadMark(u"Breakout torque"), u"");
    bench.channel->React(Reaction::Answer);
}

// The reply has come, and the connection ends before the page hears of it.
TEST_F(OnlineControl, ShowsNoAlarmsWithoutAConnection) {
    ChoosePage(u"Alarms");
    EXPECT_EQ(Read(u"Battery low"), u"No");
    bench.actuator->SetAlarm(Alarm::ValveJammed, true);
    // Refuses further connections before the one in use is lost, so that no later read can bring
    // fresh values before the marks are checked.
    bench.channel->React(ChannelCall::Connect, Reaction::Refuse);  // to a read that still waits
    bench.actuator->Misbehave({.command = 48, .times = 1, .losesConnection = true});
    EXPECT_TRUE(WaitUntil([&] { return !IsStatusShown(u"Connected"); }));
    Settle();
    // Battery low was known as No and Valve jammed has just been set, yet both count as unknown:
    // neither the old state nor that of the last reply may pass for the present one.
    for (const std::u16string_view alarm : {u"Battery low", u"Valve jammed", u"Actuator fault"})
        EXPECT_EQ(ReadMark(alarm), u"No present value from the actuator") << text::ToUtf8(alarm);
}

TEST_F(OnlineControl, LeavesNothingBehindHoweverOftenItIsOpened) {
    for (int i = 0; i < 30; ++i) {
        EXPECT_TRUE(site->CloseControls());
        EXPECT_EQ(site->GetControlWindow(), HWND::None);
        // Alternates between the two functions, starting with the offline one. One control in
        // three gets time to settle, such as those at i = 0 and i = 3; the others are closed while
        // they may still be loading.
        ASSERT_TRUE(site->OpenControl(i % 2 == 0 ? kOfflineFunction : kOnlineFunction));
        if (i % 3 == 0) Settle();
    }
}

TEST_F(OnlineControl, AsksAnewForAnActuatorThatWasRefused) {
    EXPECT_TRUE(site->CloseControls());
    bench.channel->EndConnections();
    // Twenty-two bytes of 1 stand in for the identity, which the DTM doesn't accept. The
    // connection was ended before, so that command 0 is sent anew.
    bench.actuator->Misbehave({.command = 0, .data = wire::Bytes(22, 1)});
    for (int i = 0; i < 2; ++i) {
        Open(kOnlineFunction);
        EXPECT_TRUE(site->HasEvent("UserDialog"));
        EXPECT_TRUE(IsStatusShown(u"The connected actuator could not be checked"));
        EXPECT_TRUE(site->CloseControls());
        // Empties the events, so the second round's message has to be a new one: the refusal isn't
        // remembered in place of asking the actuator again.
        site->events.clear();
    }
    bench.actuator->Behave();
    Open(kOnlineFunction);
    EXPECT_TRUE(IsStatusShown(u"Connected")) << DescribeWindows(site->GetControlWindow());
    ChoosePage(u"Torque");
    EXPECT_FALSE(As<window::Edit>(FindValue(u"Closing torque"))->IsReadOnly());
}

TEST_F(OnlineControl, TellsOnceThatValuesAreMissing) {
    EXPECT_TRUE(site->CloseControls());
    bench.channel->EndConnections();
    // Replies to command 160 arrive damaged, so the settings are missing on whichever page is
    // opened, but one message has to do for all three.
    bench.actuator->Misbehave({.command = 160, .losesHalfByte = true});
    Open(kOnlineFunction);
    for (const std::u16string_view page : {u"Alarms", u"Identification", u"Torque"})
        ChoosePage(page);
    EXPECT_EQ(ReadMark(u"Closing torque"), u"No present value from the actuator");
    EXPECT_EQ(std::ranges::count(site->events, "UserDialog", &DtmEvent::name), 1);
}

TEST_F(OnlineControl, AsksAgainForWhatWasLostOnTheLine) {
    EXPECT_TRUE(site->CloseControls());
    // Two replies in a row are damaged, so the tag appears only if it is asked for a third time.
    bench.actuator->Misbehave({.command = 13, .times = 2, .losesHalfByte = true});
    Open(kOnlineFunction);
    ChoosePage(u"Identification");
    const auto isRead = [&] { return Read(u"HART tag") == u"FV-101"; };
    EXPECT_TRUE(WaitUntil(isRead));
    EXPECT_TRUE(site->ReleaseCommunication());
    bench.actuator->Misbehave({.command = 13, .times = 1, .losesHalfByte = true});
    // Empties the list of commands, so that the count below starts with those sent after the
    // connection is back.
    bench.actuator->TakeCommands();
    EXPECT_TRUE(site->SetCommunication(bench.channel.Get()));
    ptrdiff_t requests = 0;
    EXPECT_TRUE(WaitUntil([&] {
        // TakeCommands hands over what has come since the last call, so the counts are added up.
        // More than one command 13 means that the damaged reply was followed by another request.
        requests += std::ranges::count(bench.actuator->TakeCommands(), 13);
        return requests > 1;
    }));
    Settle();
    EXPECT_TRUE(isRead());
}

TEST_F(OnlineControl, ShowsNothingOldBehindAQuestion) {
    const ManualClock clock;
    SetTimerClock(clock);
    const auto isLive = [&] {
        return ReadMark(u"Highest closing torque") == u"Read from the actuator again and again";
    };
    const auto isUnknown = [&] {
        return ReadMark(u"Highest closing torque") == u"No present value from the actuator";
    };
    ChoosePage(u"Torque");
    EXPECT_TRUE(isLive());
    Enter(u"Closing torque", u"65");

    site->onUserDialog = [&](std::u16string_view) {
        EXPECT_TRUE(isLive());
        // Time passes while the question is open. The value on the page behind it is then too old
        // to count as present, and has to be shown as unknown without waiting for the answer.
        clock.Sleep(10'000);
        EXPECT_TRUE(WaitUntil(isUnknown));
        return u"buttonCancel";
    };
    PickPage(FindPage(u"Alarms"));
    Settle();
    // Once the question is answered the values are read again, so the same field turns live again.
    clock.Sleep(2000);
    EXPECT_TRUE(WaitUntil(isLive));

    site->onUserDialog = [&](std::u16string_view) {
        // The second question sees the connection end instead of time passing. The page behind it
        // has to follow that as well, and Cancel still keeps the 65.
        bench.channel->EndConnections();
        EXPECT_TRUE(WaitUntil([&] { return IsStatusShown(u"Interrupted") && isUnknown(); }));
        return u"buttonCancel";
    };
    PickPage(FindPage(u"Alarms"));
    Settle();
    EXPECT_EQ(Read(u"Closing torque"), u"65");
    SetTimerClock(SystemClock());
}

TEST_F(OnlineControl, LosesNoKeyWhileTheValveMoves) {
    int32_t questions = 0;
    site->onUserDialog = [&](std::u16string_view) {
        ++questions;
        return u"buttonCancel";
    };
    const ManualClock clock;
    SetTimerClock(clock);
    const auto letTimePass = [&] {
        clock.Sleep(2000);  // until values are read again
        Settle();
    };
    ChoosePage(u"Command settings");
    // The moving valve changes live values by itself. These changes mustn't enable Apply, nor lead
    // to a question when the page is left.
    bench.actuator->Open();
    letTimePass();
    EXPECT_FALSE(IsWindowEnabled(FindText(u"Apply"))) << "the user has changed nothing";
    ChoosePage(u"Torque");
    EXPECT_EQ(questions, 0);

    user.Click(FindValue(u"Breakout torque"));
    user.Press('A', {.control = true});
    // The first digit replaces the selected text, then values are read before the second one
    // follows. If that read wrote to the field or moved its cursor, the result wouldn't be 85.
    user.Type(u"8");
    bench.actuator->Stop();
    letTimePass();
    user.Type(u"5");
    Settle();
    EXPECT_EQ(Read(u"Breakout torque"), u"85");
    EXPECT_EQ(ReadMark(u"Breakout torque"), u"Entered, but not applied yet");
    EXPECT_EQ(GetFocus(), FindValue(u"Breakout torque"));
    user.Click(FindText(u"Cancel"));
    Settle();
    SetTimerClock(SystemClock());
}

TEST_F(OnlineControl, AsksAgainAfterATransferForWhatTheActuatorHasntTold) {
    // The tag is missing for two reasons in turn: the connection is lost at whichever command
    // comes first, or command 13 alone is refused while the rest works.
    for (const Misbehaviour& misbehaviour :
         {Misbehaviour{.losesConnection = true},
          Misbehaviour{.command = 13, .responseCode = ResponseCode::NotImplemented}}) {
        EXPECT_TRUE(site->CloseControls());
        bench.channel->EndConnections();
        bench.actuator->Misbehave(misbehaviour);
        Open(kOnlineFunction);
        ChoosePage(u"Identification");
        bench.actuator->Behave();
        // The Identification page stays open, so the download itself has to lead to a new request
        // for the tag; no page is chosen again.
        EXPECT_TRUE(site->Download());
        Settle();
        EXPECT_EQ(Read(u"HART tag"), u"FV-101");
        EXPECT_FALSE(As<window::Edit>(FindValue(u"HART tag"))->IsReadOnly());
    }
}

TEST_F(OnlineControl, KnowsWhetherATorqueIsLimitedAsFarAsItKnowsTheTorque) {
    constexpr std::u16string_view kUnknown = u"No present value from the actuator";
    const std::u16string_view torque = u"Breakout torque", tickBox = u"Full breakout torque";
    const ManualClock clock;
    SetTimerClock(clock);
    const auto bothAre = [&](bool isKnown) {
        return WaitUntil([&] {
            // The clock moves 100 ms with each look, so that reads fall due although no real timer
            // runs. Both fields must agree in the same look.
            clock.Sleep(100);
            return (ReadMark(torque) != kUnknown) == isKnown && (ReadMark(tickBox) != kUnknown) == isKnown;
        });
    };
    EXPECT_TRUE(site->CloseControls());
    bench.actuator->Misbehave({.command = 160, .responseCode = ResponseCode::NotImplemented});
    Open(kOnlineFunction);
    ChoosePage(u"Torque");
    EXPECT_TRUE(bothAre(false));
    // Without the settings it is unknown whether the torque is limited, so the tick box is hidden
    // instead of showing one of its two states.
    EXPECT_FALSE(IsWindowVisible(FindValue(tickBox)));
    bench.actuator->Behave();
    EXPECT_TRUE(bothAre(true));
    // The connection remains, but its transactions fail. That has to make both fields unknown,
    // just as the refused command did.
    bench.channel->React(ChannelCall::Transaction, Reaction::Fail);
    EXPECT_TRUE(bothAre(false));
    bench.channel->React(Reaction::Answer);
    EXPECT_TRUE(bothAre(true));

    // Like all settings it stays to be read when the connection ends.
    user.Click(FindValue(tickBox));
    Settle();
    user.Click(FindText(u"Apply"));
    Settle();
    EXPECT_EQ(Read(torque), u"No limit");
    // The failed transactions above made the fields unknown, but after the end of the connection
    // the applied No limit and the 55 are still shown.
    bench.channel->EndConnections();
    Settle();
    EXPECT_EQ(Read(torque), u"No limit");
    EXPECT_EQ(Read(u"Closing torque"), u"55");
    SetTimerClock(SystemClock());
}

TEST_F(OnlineControl, KnowsWhatTheActuatorHasHoweverOftenItRefusesAChange) {
    ChoosePage(u"Identification");
    Enter(u"Description", u"BYPASS");
    bench.actuator->Misbehave({.command = 18, .responseCode = ResponseCode::WriteProtected});
    // The second round refuses the same change again, so what the first refusal has left behind
    // mustn't be taken for the actuator's tag.
    for (int i = 0; i < 2; ++i) {
        user.Click(FindText(u"Apply"));
        Settle();
        EXPECT_EQ(Read(u"HART tag"), u"FV-101") << "it goes along with the description";
        EXPECT_EQ(ReadMark(u"Description"), u"Entered, but not applied yet");
    }

    // Nor does a refused address hide the one that it has.
    bench.actuator->Misbehave({.command = 6, .responseCode = ResponseCode::InvalidSelection});
    // Command 6 sets the polling address and is refused, so 5 remains an entry.
    user.Pick(FindValue(u"Polling address"), 5);
    Settle();
    user.Click(FindText(u"Apply"));
    Settle();
    EXPECT_EQ(ReadMark(u"Polling address"), u"Entered, but not applied yet");
    // 0 is the address that the actuator still has. Picking it leaves no difference, and so the
    // mark goes, which shows that the refused 5 wasn't taken for the present address.
    user.Pick(FindValue(u"Polling address"), 0);
    Settle();
    EXPECT_EQ(ReadMark(u"Polling address"), u"");
}

TEST_F(OnlineControl, TakesTheSameChoiceAgainForAnotherActuator) {
    constexpr int32_t kClose = 2;
    // The choice sits in the lowest three bits of byte 2; the mask leaves out the other bits of
    // that byte.
    const auto readChoice = [&] { return bench.actuator->Execute(160).data.at(2) & 7; };
    const auto choose = [&] {
        user.Pick(FindValue(u"On loss of communication"), kClose);
        Settle();
    };
    ChoosePage(u"Positioner");
    choose();
    bench.channel->EndConnections();
    wire::Bytes identity = bench.actuator->Execute(0).data;
    // Another serial number makes this another actuator for the DTM. The connection was ended
    // before, so the identity is asked for again and the change is noticed.
    ++identity.at(11);  // of the serial number
    bench.actuator->Misbehave({.command = 0, .data = identity});
    ASSERT_TRUE(site->Upload());
    Settle();
    user.Click(FindText(u"Apply"));
    Settle();
    // The choice was made for the former actuator, so applying after the exchange mustn't write it
    // to this one.
    EXPECT_NE(readChoice(), kClose);
    // Picks the very same item as before. It has to count as a new change, although for the former
    // actuator it had already been chosen.
    choose();
    user.Click(FindText(u"Apply"));
    Settle();
    EXPECT_EQ(readChoice(), kClose);
}

TEST_F(OnlineControl, TakesNoAnswerToAProcedureForAChange) {
    ChoosePage(u"Procedures");
    const auto press = [&](std::u16string_view button) {
        user.Click(FindText(button));
        Settle();
    };
    press(u"Find actuator");
    press(u"OK");
    press(u"OK");  // to choose how often
    // The field already holds a number, so it is selected first and the 7 replaces it.
    user.Press('A', {.control = true});
    user.Type(u"7");
    press(u"OK");
    EXPECT_NE(FindText(u"The actuator can show which one it is. Choose Start to make it show itself."),
              HWND::None);
    // The 7 was typed on a page like any setting, but it answers the procedure and mustn't turn
    // into something to be applied.
    EXPECT_FALSE(IsStatusShown(u"Some entries are not applied yet"));
    press(u"Cancel");
}

TEST_F(OnlineControl, AnswersAProcedureWithEnter) {
    ChoosePage(u"Procedures");
    user.Click(FindText(u"Find actuator"));
    Settle();
    const auto pressEnter = [&] {
        user.Press(VK_RETURN);
        Settle();
    };
    // Takes two presses: the first accepts the input and moves the focus to OK, the second presses
    // OK.
    const auto enter = [&] {  // what is typed or chosen
        EXPECT_NE(GetFocus(), FindText(u"OK"));
        pressEnter();
        EXPECT_EQ(GetFocus(), FindText(u"OK"));
        pressEnter();
    };
    pressEnter();
    enter();  // to choose how often
    EXPECT_EQ(GetWindowText(GetFocus()), u"5");
    // The 5 offered is replaced without being deleted. Since 3x is no number, Enter leaves the
    // focus in the field, and Backspace turns the text into a valid 3.
    user.Type(u"3x");
    pressEnter();
    EXPECT_EQ(GetWindowText(GetFocus()), u"3x") << "which is no number";
    user.Press(VK_BACK);
    enter();
    // Chooses how often once more, so the field comes back, now with the 3 that was taken.
    enter();
    EXPECT_EQ(GetWindowText(GetFocus()), u"3");
    user.Click(FindText(u"Cancel"));
    Settle();
}

TEST_F(OnlineControl, GoesOnWithAProcedureThatWaitsWhenEnterIsPressedOnceTooOften) {
    const auto read = [this](std::u16string_view start) {
        // Texts are found by their beginning, since the rest may change while the page is shown;
        // the checks below take an empty result for no such text.
        return GetWindowText(
            Find([=](const window::Window& one) { return one.GetText().starts_with(start); }));
    };
    const auto pressEnter = [&] {
        user.Press(VK_RETURN);
        Settle();
    };
    bench.actuator->TurnTo(0);
    ChoosePage(u"Procedures");
    user.Click(FindText(u"Zero trim"));
    Settle();
    for (int pages = 0; pages < 4; ++pages)
        pressEnter();
    ASSERT_NE(read(u"The position settles"), u"");
    // One press more than the page asks for, while the procedure is waiting for the position to
    // settle. It mustn't end the procedure, which goes on to set the zero.
    pressEnter();
    constexpr char16_t kIsSet[] = u"The actuator has taken this position as its zero.";
    EXPECT_TRUE(WaitUntil([&] { return !read(kIsSet).empty(); }));

    user.Press(VK_TAB);  // to end it, though the page changes every second
    user.Run();
    const std::u16string before = read(kIsSet);
    // Waits until the text has changed once with the focus on Cancel, so the check that follows
    // shows that renewing the page doesn't move the focus.
    EXPECT_TRUE(WaitUntil([&] { return read(kIsSet) != before; }));
    EXPECT_EQ(GetFocus(), FindText(u"Cancel"));
    // Ends the procedure with Cancel; its last page then has an OK of its own, which the next
    // press confirms.
    pressEnter();
    EXPECT_NE(FindText(u"OK"), HWND::None);
    pressEnter();
    EXPECT_FALSE(IsProcedureShown());
}

TEST_F(OnlineControl, SaysThatAProcedureWaitsForATransfer) {
    ChoosePage(u"Procedures");
    // Twenty slow replies keep the upload busy long enough for the procedure to be started behind
    // it and for the status to be seen.
    bench.actuator->Misbehave({.times = 20, .delay = 50});
    EXPECT_TRUE(site->Request(&IDtmOnlineParameter::UploadRequest, u"upload"));
    user.Click(FindText(u"Find actuator"));
    user.Run();
    EXPECT_TRUE(IsStatusShown(u"Waiting until the actuator is free"));
    EXPECT_TRUE(WaitUntil([&] { return FindText(u"OK") != HWND::None; }));
    EXPECT_FALSE(IsStatusShown(u"Waiting until the actuator is free"));
    user.Click(FindText(u"Cancel"));
    Settle();
}

TEST_F(OnlineControl, TellsOnEveryPageHowTheActuatorIs) {
    const ManualClock clock;
    SetTimerClock(clock);
    const auto bar = As<window::StatusBar>(FindClass(u"msctls_statusbar32"));
    constexpr size_t kHealth = 6;
    const auto getHealth = [&] {  // a colon follows, and what it means
        const std::u16string tip = bar->GetPane(kHealth).tip;
        // Keeps what stands before the colon, so a tip such as "Failure: ..." gives "Failure".
        // Without a colon find returns npos and substr keeps the whole tip, so an empty tip stays
        // empty.
        return tip.substr(0, tip.find(u':'));
    };
    // Moves the clock on by 2 seconds after a look that doesn't match, so reads go on falling due
    // until the tip is right or WaitUntil gives up.
    const auto turns = [&](std::u16string_view tip) {
        return WaitUntil([&] {
            Settle();
            if (getHealth() == tip) return true;
            clock.Sleep(2000);  // until values are read again
            return false;
        });
    };
    // The most serious bit decides. 0xFF has 0x80 for a malfunction; 0x7F lacks it but has 0x08, a
    // fixed loop current; 0x77 lacks that too but has 0x04, 0x02 and 0x01 for values out of their
    // limits. 0x70 leaves 0x10, more status available, as the reason for maintenance. 0x60, a
    // changed configuration and a cold start, still counts as OK.
    const struct {
        uint8_t deviceStatus;
        std::u16string_view shown;
    } cases[] = {{0xFF, u"Failure"},           {0x7F, u"Functional check"},
                 {0x77, u"Off specification"}, {0x60, u"OK"},
                 {0x72, u"Off specification"}, {0x70, u"Maintenance required"},
                 {0x71, u"Off specification"}, {0x60, u"OK"}};
    ChoosePage(u"Status");
    for (const auto& c : cases) {
        bench.actuator->Misbehave({.deviceStatus = c.deviceStatus});
        EXPECT_TRUE(turns(c.shown)) << int{c.deviceStatus};
        bench.actuator->Behave();
    }

    for (const std::u16string_view page :
         {u"Actuator information", u"Torque", u"Alarms", u"Actuator", u"Data sheet", u"Procedures"}) {
        ChoosePage(page);
        // The alarm is set and cleared while the page is open, so each of these pages has to
        // notice both changes, whatever values it reads for itself.
        bench.actuator->SetAlarm(Alarm::ValveJammed, true);
        EXPECT_TRUE(turns(u"Maintenance required")) << text::ToUtf8(page);
        bench.actuator->SetAlarm(Alarm::ValveJammed, false);
        EXPECT_TRUE(turns(u"OK")) << text::ToUtf8(page);
    }
    ChoosePage(u"Torque");
    bench.actuator->SetAlarm(Alarm::ValveJammed, true);
    std::u16string_view entry = u"61";
    EXPECT_TRUE(WaitUntil([&] {  // also while somebody enters one value after the other
        // std::exchange returns the present text and stores the other one, so 61 and 62 alternate
        // and there is a new entry every 500 ms of the clock, more often than the 2 seconds
        // between reads.
        Enter(u"Closing torque", std::exchange(entry, entry == u"61" ? u"62" : u"61"));
        clock.Sleep(500);
        return getHealth() == u"Maintenance required";
    }));
    // 55 is what the actuator has, so no edit is left and the page can be changed without a
    // question.
    Enter(u"Closing torque", u"55");
    bench.actuator->SetAlarm(Alarm::ValveJammed, false);
    ChoosePage(u"Procedures");
    EXPECT_TRUE(turns(u"OK"));
    // Nobody on a page without live values wants to hear that the actuator refuses them.
    bench.actuator->Misbehave({.command = 159,
                               .responseCode = ResponseCode::NotImplemented,
                               .deviceStatus = DeviceStatus::Malfunction});
    site->events.clear();
    // The device status comes with a reply even if its response code refuses the command, so
    // Failure is shown although command 159 gives no values.
    EXPECT_TRUE(turns(u"Failure"));
    EXPECT_EQ(std::ranges::count(site->events, "UserDialog", &DtmEvent::name), 0);
    bench.actuator->Behave();
    EXPECT_TRUE(turns(u"OK"));

    // A transfer tells it without any other read.
    const auto isShown = [&](std::u16string_view tip) {
        return WaitUntil([&] { return getHealth() == tip; });
    };
    bench.actuator->Misbehave({.deviceStatus = DeviceStatus::Malfunction});
    EXPECT_TRUE(site->Download());
    EXPECT_TRUE(isShown(u"Failure"));
    bench.actuator->Behave();
    EXPECT_TRUE(site->Download());
    EXPECT_TRUE(isShown(u"OK"));
    bench.actuator->SetAlarm(Alarm::ValveJammed, true);
    EXPECT_TRUE(turns(u"Maintenance required"));
    bench.actuator->SetAlarm(Alarm::ValveJammed, false);
    EXPECT_TRUE(site->Download());
    EXPECT_TRUE(isShown(u"OK"));
    // Both spoil the reply to command 155: one loses half a byte, the other reports a
    // communication error, which the high bit of 0x88 marks. Neither tells the device status, so
    // the download fails and the tip has to become empty instead of keeping the last one.
    for (const Misbehaviour& last : {Misbehaviour{.command = 155, .losesHalfByte = true},
                                     Misbehaviour{.command = 155, .communicationStatus = 0x88}}) {
        bench.actuator->Misbehave(last);
        EXPECT_FALSE(site->Download());
        EXPECT_TRUE(isShown(u""));
        bench.actuator->Behave();
        EXPECT_TRUE(turns(u"OK"));
    }

    // Nobody asks the actuator while a procedure waits for the user.
    user.Click(FindText(u"Find actuator"));
    user.Run();
    EXPECT_TRUE(WaitUntil([&] { return FindText(u"OK") != HWND::None; }));
    // The clock moves on here, but no reads take place while the procedure waits, so the earlier
    // OK is too old to be shown.
    EXPECT_TRUE(turns(u""));
    user.Click(FindText(u"Cancel"));
    EXPECT_TRUE(turns(u"OK"));
    ChoosePage(u"Torque");
    // A click on the pane leads from Torque to where the alarms are listed.
    user.Click(bar->GetHandle(), bar->GetPaneRect(kHealth).TopLeft());
    EXPECT_TRUE(WaitUntil([&] { return FindText(u"Valve jammed") != HWND::None; }));

    // Without answers nobody knows, nor what follows from other values.
    ChoosePage(u"Status");
    EXPECT_TRUE(WaitUntil([&] { return Read(u"Actuator at rest") == u"Yes"; }));
    // The connection stays up and only the transactions fail. The tip and Actuator at rest both
    // have to become unknown, and both come back with the answers.
    bench.channel->React(ChannelCall::Transaction, Reaction::Fail);
    EXPECT_TRUE(turns(u""));
    EXPECT_TRUE(
        WaitUntil([&] { return ReadMark(u"Actuator at rest") == u"No present value from the actuator"; }));
    bench.channel->React(Reaction::Answer);
    EXPECT_TRUE(turns(u"OK"));
    EXPECT_TRUE(WaitUntil([&] { return Read(u"Actuator at rest") == u"Yes"; }));
    bench.channel->EndConnections();
    EXPECT_TRUE(turns(u""));
    SetTimerClock(SystemClock());
}

TEST_F(OnlineControl, TakesNoEntryBeforeItKnowsWhichActuatorIsThere) {
    ChoosePage(u"Torque");
    const auto isReadOnly = [&] { return As<window::Edit>(FindValue(u"Closing torque"))->IsReadOnly(); };
    EXPECT_FALSE(isReadOnly());
    EXPECT_TRUE(site->ReleaseCommunication());
    EXPECT_TRUE(WaitUntil([&] { return !IsStatusShown(u"Connected"); }));
    // The slow reply to command 0 opens a gap in which the connection stands but the actuator
    // isn't identified yet. The field has to stay locked during it, so that nothing is entered for
    // the wrong actuator.
    bench.actuator->Misbehave({.command = 0, .times = 1, .delay = 300});
    EXPECT_TRUE(site->SetCommunication(bench.channel.Get()));
    EXPECT_TRUE(WaitUntil([&] { return IsStatusShown(u"Connected"); }));
    EXPECT_TRUE(IsStatusShown(u"Checking the connected actuator"));
    EXPECT_TRUE(isReadOnly());
    EXPECT_EQ(ReadMark(u"Closing torque"), u"");
    EXPECT_TRUE(WaitUntil([&] { return !isReadOnly(); }));
}

TEST_F(OnlineControl, ShowsWhatIsKnownUntilThereIsAConnection) {
    EXPECT_TRUE(site->CloseControls());
    EXPECT_TRUE(site->ReleaseCommunication());
    Open(kOnlineFunction);
    EXPECT_TRUE(IsStatusShown(u"Disconnected"));
    // No reading can take place without a connection, so the control mustn't claim to be waiting
    // for one.
    EXPECT_FALSE(IsStatusShown(u"Reading the values of the actuator"));
    ChoosePage(u"Torque");
    // The 55 is known from before and may be read, but it can't be changed until the actuator is
    // there.
    EXPECT_EQ(Read(u"Closing torque"), u"55");
    EXPECT_TRUE(As<window::Edit>(FindValue(u"Closing torque"))->IsReadOnly());
    EXPECT_TRUE(site->SetCommunication(bench.channel.Get()));
    EXPECT_TRUE(WaitUntil([&] {
        return IsStatusShown(u"Connected") && !As<window::Edit>(FindValue(u"Closing torque"))->IsReadOnly();
    }));
}

TEST_F(OnlineControl, AwaitsNoActuatorOnceItsLineIsGivenUp) {
    ChoosePage(u"Torque");
    bench.channel->GiveUpAfter(1000);
    bench.actuator->Misbehave({.isSilent = true});
    // Empties the list, so that a command found below was sent for the page picked next and is now
    // waiting for the silent actuator.
    bench.actuator->TakeCommands();
    PickPage(FindPage(u"Identification"));
    EXPECT_TRUE(WaitUntil([&] { return !bench.actuator->TakeCommands().empty(); }));
    EXPECT_TRUE(site->CloseControls());
    // Opened while that request is still unanswered, the control has to wait behind it, and says
    // that it is reading.
    ASSERT_TRUE(site->OpenControl(kOnlineFunction));
    EXPECT_TRUE(IsStatusShown(u"Reading the values of the actuator"));
    // Releasing the communication gives up the line, and with it the wait: the status has to go,
    // and the check has to count as done although no reply came.
    EXPECT_TRUE(site->ReleaseCommunication());
    Settle();
    EXPECT_FALSE(IsStatusShown(u"Reading the values of the actuator"));
    EXPECT_TRUE(IsChecked());
    bench.actuator->Behave();
    EXPECT_TRUE(site->SetCommunication(bench.channel.Get()));
    // Shows that giving up has left nothing stuck: with the channel back and the actuator
    // answering, the check runs to its end again.
    WaitForCheck();
}

}  // namespace
