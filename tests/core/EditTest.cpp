/*
 * Checks how values that a user enters become settings in the data set or in the actuator. A test
 * opens a scripted control for the offline or online function, enters values, sends an edit code
 * such as Apply, and then looks at the stored data set, at the commands that reached the actuator
 * or at what the frame was told. In between, the simulated actuator and channel are made to delay,
 * lose or garble answers. Notifications and events pile up until they are cleared and TakeCommands
 * empties its list, so the tests do both before a step that they judge.
 */
#include "core/Dtm.h"
#include "core/WorkingDtm.h"

namespace {

using testing::AllOf;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

class EditThreads : public WorkingDtm {
  protected:
    // What a later session finds in the stored data set.
    std::string StoredValue(int32_t parameterId) {
        // A second site loads the bytes that the first one has saved, so a value that is only in
        // the first DTM's memory doesn't count. "not loaded" equals no value that a test expects,
        // which makes a failed load visible in the comparison.
        const auto later = bench.MakeSite(u"FV-102");
        if (!later->StartStored(site->GetDataSet())) return "not loaded";
        const std::string value =
            Value(*ScriptedControl::From(later->OpenControl(kOfflineFunction)), parameterId);
        EXPECT_TRUE(later->ReleaseDtm());
        return value;
    }
};

TEST_F(EditThreads, OfflineEditsAreStoredOnceTheyAreApplied) {
    ScriptedControl& offline = Open(kOfflineFunction);
    ASSERT_TRUE(offline.MayEdit());
    const std::string before = Value(offline, Setting::PartialStroke);
    // Enter gives back the reason for a refusal; an empty text means that the value was taken.
    EXPECT_EQ(offline.Enter(Setting::PartialStroke, u"20"), u"");
    EXPECT_EQ(Value(offline, Setting::PartialStroke), "20");
    // Drops the edit, and the value from before shows again.
    offline.Manage(EditCode::Discard);
    EXPECT_EQ(Value(offline, Setting::PartialStroke), before);

    EXPECT_NE(offline.Enter(Setting::PartialStroke, u"twenty"), u"");
    offline.Enter(Setting::PartialStroke, u"20");
    offline.Manage(EditCode::Apply);
    EXPECT_EQ(StoredValue(Setting::PartialStroke), "20");
    // ApplyValue takes one value with its id and stores it at once, without an Enter before. The
    // id 44 is that of the partial stroke, as the next line shows.
    offline.Manage(EditCode::ApplyValue, u"<ApplyData parameterId='44' newValue='21'/>");
    EXPECT_EQ(StoredValue(Setting::PartialStroke), "21");
    // A value that isn't a number, no value at all, and a text that isn't XML. None may disturb
    // the 21 that is stored.
    for (const char16_t* const refused :
         {u"<ApplyData parameterId='44' newValue='twenty'/>", u"<ApplyData parameterId='44'/>", u"<Apply"})
        EXPECT_FALSE(offline.Manage(EditCode::ApplyValue, refused));
    EXPECT_EQ(StoredValue(Setting::PartialStroke), "21");
}

TEST_F(EditThreads, ARefusedEntryChangesNothing) {
    // Each refused value breaks a different rule. There is no month 13, 256 doesn't fit into a
    // byte, and a HART tag has 8 characters while "FV-7 BYPASS" has 11.
    const struct {
        int32_t id;
        const char16_t* taken;
        const char16_t* refused;
    } cases[] = {
        {Setting::BreakoutTorque, u"66", u"200"}, {Setting::BreakoutTorque, u"66", u"sixty"},
        {Setting::StrokeUnit, u"1", u"99"},       {Setting::Date, u"2024-05-06", u"2024-13-06"},
        {Setting::Tag, u"FV-7", u"FV-7 BYPASS"},  {Setting::Relays, u"1", u"256"},
    };
    for (const int32_t function : {kOfflineFunction, kOnlineFunction}) {
        ScriptedControl& control = Open(function);
        for (const auto& [id, taken, refused] : cases) {
            SCOPED_TRACE(testing::Message() << id << " " << text::ToUtf8(refused));
            EXPECT_EQ(control.Enter(id, taken), u"");
            // The whole description is compared and not just the value, so the marks for edited
            // and available have to survive a refusal too. The accepted value comes first, so that
            // there is an edit which could get lost.
            const std::u16string shown = control.Describe(id);
            EXPECT_NE(control.Enter(id, refused), u"");
            EXPECT_EQ(control.Describe(id), shown);
        }
    }
}

TEST_F(EditThreads, OfflineEditsWaitUntilTheDataSetIsFree) {
    // The frame refuses to lock the data set for the DTM.
    site->grantsDataSet = false;
    ScriptedControl& offline = Open(kOfflineFunction);
    EXPECT_FALSE(offline.MayEdit());
    // The entry is kept although it can't be applied yet. That's why the second Apply, once the
    // data set is free, needs no new entry.
    offline.Enter(Setting::PartialStroke, u"20");
    offline.Manage(EditCode::Apply);
    EXPECT_TRUE(site->HasEvent("OnErrorMessage"));
    EXPECT_EQ(site->GetDataSet(), "");
    site->grantsDataSet = true;
    offline.Manage(EditCode::Apply);
    EXPECT_EQ(StoredValue(Setting::PartialStroke), "20");
}

TEST_F(EditThreads, WhoeverClosesWithEditsIsAskedWhatBecomesOfThem) {
    // Each question takes one answer from the front, so the number left tells how often the user
    // was asked.
    std::vector<std::u16string> answers = {u"buttonNo", u"buttonYes"};
    site->onUserDialog = [&](std::u16string_view) {
        const std::u16string answer = answers.front();
        answers.erase(answers.begin());
        return answer;
    };
    Open(kOfflineFunction);
    EXPECT_TRUE(site->CloseControls());
    EXPECT_EQ(answers.size(), 2u);  // there was nothing to ask

    // The answer is No: the control closes, and on the next opening the 20 is gone.
    Open(kOfflineFunction).Enter(Setting::PartialStroke, u"20");
    EXPECT_TRUE(site->CloseControls());
    EXPECT_NE(Value(Open(kOfflineFunction), Setting::PartialStroke), "20");
    EXPECT_TRUE(site->CloseControls());

    // The answer is Yes, which stores the value as Apply would.
    Open(kOfflineFunction).Enter(Setting::PartialStroke, u"20");
    EXPECT_TRUE(site->CloseControls());
    EXPECT_THAT(answers, IsEmpty());
    EXPECT_EQ(StoredValue(Setting::PartialStroke), "20");
}

TEST_F(EditThreads, OnlineEditsGoToTheActuatorWhenTheyAreApplied) {
    ScriptedControl& online = Open(kOnlineFunction);
    // Identifies the actuator beforehand. The Apply further down then sends its two writes without
    // a command 0 in front.
    online.Manage(EditCode::UploadConsistently);
    ASSERT_TRUE(WaitFor(online, ControlNotification::ConsistencyEnded, u"success"));
    EXPECT_TRUE(online.Has(ControlNotification::IdentityCheckEnded, u"1"));
    EXPECT_EQ(online.Enter(Setting::PartialStroke, u"20"), u"");
    online.Enter(Setting::BreakoutTorque, u"55");
    VARIANT_BOOL done = VARIANT_FALSE;
    // A kind of edit session that the DTM doesn't have. The call fails, and the Discard that it
    // carries mustn't touch the online edits, which are written afterwards.
    constexpr int32_t kUnknownKind = 5;
    EXPECT_EQ(site->GetDtm().As<IParameterAccess>()->ManageEditSession(
                  kUnknownKind, static_cast<int32_t>(EditCode::Discard), _bstr_t().GetBSTR(), &done),
              E_FAIL)
        << "they aren't its own";
    bench.actuator->TakeCommands();
    online.Manage(EditCode::Apply);
    ASSERT_TRUE(WaitFor(online, ControlNotification::WritingEnded));
    // Both notifications carry the number of values, here two.
    EXPECT_TRUE(online.Has(ControlNotification::WritingStarted, u"2"));
    EXPECT_TRUE(online.Has(ControlNotification::ParameterWritten, u"2"));
    // Command 154 writes the breakout torque and 155 the partial stroke. The torque was entered
    // second and yet goes first, so the order isn't that of the entries.
    EXPECT_THAT(bench.actuator->TakeCommands(), ElementsAre(154, 155));

    // What the DTM then asks by itself isn't about the change.
    bench.actuator->Misbehave(
        {.command = 154, .times = 1, .deviceStatus = DeviceStatus::MoreStatusAvailable});
    // The status in the answer to 154 makes the DTM ask for more with command 48, and that answer
    // arrives damaged. The write counts as done all the same, and the user isn't bothered.
    bench.actuator->Misbehave({.command = 48, .times = 1, .losesHalfByte = true});
    online.notifications.clear();
    site->events.clear();
    online.Enter(Setting::BreakoutTorque, u"56");
    online.Manage(EditCode::Apply);
    ASSERT_TRUE(WaitFor(online, ControlNotification::WritingEnded));
    EXPECT_TRUE(online.Has(ControlNotification::ParameterWritten, u"1"));
    EXPECT_THAT(bench.actuator->TakeCommands(), ElementsAre(154, 48));
    EXPECT_FALSE(site->HasEvent("UserDialog") || site->HasEvent("OnErrorMessage"));
}

// Whoever applies and closes at once has been told nothing else.
TEST_F(EditThreads, WhatWasAppliedIsWrittenBeforeTheCommunicationIsReleased) {
    ScriptedControl& online = Open(kOnlineFunction);
    // The late answer to command 0 keeps the DTM busy, so that applying, closing and releasing all
    // happen before anything is written.
    bench.actuator->Misbehave({.command = 0, .times = 1, .delay = 200});
    EXPECT_TRUE(online.Manage(EditCode::UploadConsistently));
    ASSERT_TRUE(WaitFor(online, ControlNotification::IdentityCheckStarted));
    online.Enter(Setting::PartialStroke, u"20");
    online.Enter(Setting::BreakoutTorque, u"55");
    online.Manage(EditCode::Apply);
    EXPECT_TRUE(site->CloseControls());
    EXPECT_TRUE(site->ReleaseCommunication());
    // Only asks that both writes are among the commands, since those of the upload are in the list
    // as well.
    EXPECT_THAT(bench.actuator->TakeCommands(), AllOf(Contains(154), Contains(155)));
    EXPECT_TRUE(site->SetCommunication(bench.channel.Get()));
}

TEST_F(EditThreads, NothingOvertakesWhatWasApplied) {
    constexpr uint8_t kReadSettings = 160;
    ScriptedControl& online = Open(kOnlineFunction);
    // Applies a value while an older read is still under way. The actuator holds its answer back
    // for 200, and the lambda goes on only when the read has arrived there. The answer then
    // carries the old value, which mustn't replace the applied one. What before does gets into the
    // queue between the read and the change.
    const auto applyWhileReading = [&](std::u16string_view value, void (*before)(DtmSite&) = nullptr) {
        online.notifications.clear();
        bench.actuator->TakeCommands();
        bench.actuator->Misbehave({.command = kReadSettings, .times = 1, .delay = 200});
        EXPECT_TRUE(online.Manage(EditCode::Read, u"44"));
        // TakeCommands empties the list, so each look sees only what has come since the last one.
        // One look with the command in it is enough.
        EXPECT_TRUE(DtmSite::WaitUntil(
            [&] { return std::ranges::count(bench.actuator->TakeCommands(), kReadSettings) > 0; }));
        if (before) before(*site);
        online.Enter(Setting::PartialStroke, value);
        online.Manage(EditCode::Apply);
    };
    applyWhileReading(u"33");
    // The printout is asked for right after Apply and has to wait for the write, or it would show
    // the value from before.
    EXPECT_THAT(text::ToUtf8(site->Print(kOnlineFunction)), HasSubstr("\"33\""));
    applyWhileReading(u"34");
    // The same with an upload: it has to fetch the 34 and not bring the former value into the data
    // set.
    EXPECT_TRUE(site->Upload());
    EXPECT_EQ(StoredValue(Setting::PartialStroke), "34");

    // Here a download is queued ahead of the change. It writes the data set, which still has 34,
    // and the applied 35 has to win as the later one.
    applyWhileReading(u"35", [](DtmSite& frame) {
        EXPECT_TRUE(frame.Request(&IDtmOnlineParameter::DownloadRequest, u"d"));
    });
    EXPECT_TRUE(DtmSite::WaitUntil([&] { return site->HasEvent("OnDownloadFinished", u"d"); }));
    EXPECT_TRUE(WaitFor(online, ControlNotification::WritingEnded));
    EXPECT_THAT(text::ToUtf8(site->Print(kOnlineFunction)), HasSubstr("\"35\""));
}

TEST_F(EditThreads, WhoeverAppliesAndLeavesIsToldWhatWasntWritten) {
    const struct {
        const char* what;
        // Without a number the misbehaviour is for any command, so nobody answers at all.
        std::optional<uint8_t> lostCommand;
        bool releasesAtOnce;
    } cases[] = {{"the answer is lost", 154, true},
                 {"nobody answers any more", std::nullopt, true},
                 {"the answer is lost while the frame asks something", 154, false},
                 {"nobody answers while the frame asks something", std::nullopt, false}};
    for (const auto& [what, lostCommand, releasesAtOnce] : cases) {
        SCOPED_TRACE(what);
        ScriptedControl& online = Open(kOnlineFunction);
        // Holds up the identity check, so that the write is still waiting when the control closes.
        bench.actuator->Misbehave({.command = 0, .times = 1, .delay = 200});
        EXPECT_TRUE(online.Manage(EditCode::UploadConsistently));
        ASSERT_TRUE(WaitFor(online, ControlNotification::IdentityCheckStarted));
        bench.actuator->Misbehave({.command = lostCommand, .losesConnection = true});
        online.Enter(Setting::BreakoutTorque, u"55");
        online.Manage(EditCode::Apply);
        EXPECT_TRUE(site->CloseControls());
        // In two cases the frame releases the communication without waiting. In the others it goes
        // on serving the DTM until the message has come, and releases only then.
        EXPECT_TRUE(releasesAtOnce || DtmSite::WaitUntil([&] { return site->HasEvent("UserDialog"); }));
        EXPECT_TRUE(site->ReleaseCommunication());
        // By the time the communication is released, the user must have been told in any case; the
        // control that could show the edit is already closed.
        const auto told = std::ranges::find(site->events, "UserDialog", &DtmEvent::name);
        ASSERT_NE(told, site->events.end());
        EXPECT_THAT(text::ToUtf8(told->text),
                    AllOf(HasSubstr("Breakout torque"), HasSubstr("former settings")));
        site->events.clear();
        bench.actuator->Behave();
        EXPECT_TRUE(site->SetCommunication(bench.channel.Get()));
    }
}

// Whoever answers in its place gets none of them. One of another type isn't taken for one.
TEST_F(EditThreads, OnlineEditsAreForOneActuatorOnly) {
    const Misbehaviour anotherType{.command = 0, .data = wire::Bytes(22, 1)};
    // Takes the real answer to command 0 and changes byte 11 only: the same type of device, but
    // another one. The 22 equal bytes above stand for a device of a different type.
    Misbehaviour anotherOne{.command = 0, .data = bench.actuator->Execute(0).data};
    ++anotherOne.data->at(11);
    ScriptedControl& online = Open(kOnlineFunction);
    // Applies, waits for the end and gives back just the commands that this has caused.
    const auto apply = [&] {
        online.notifications.clear();
        bench.actuator->TakeCommands();
        online.Manage(EditCode::Apply);
        EXPECT_TRUE(WaitFor(online, ControlNotification::WritingEnded));
        return bench.actuator->TakeCommands();
    };
    const auto takeWhatIsTold = [&] {
        std::string texts;
        // Exchanging the list for an empty one means that the next call gives only newer texts.
        for (const DtmEvent& event : std::exchange(site->events, {}))
            if (event.name == "UserDialog" || event.name == "OnErrorMessage")
                texts += text::ToUtf8(event.text);
        return texts;
    };
    online.Enter(Setting::BreakoutTorque, u"55");
    online.Enter(Setting::PartialStroke, u"20");
    bench.actuator->Misbehave(anotherType);
    // The identity check ends it: command 0 goes out and no write follows.
    EXPECT_THAT(apply(), ElementsAre(0));
    EXPECT_TRUE(online.Has(ControlNotification::IdentityCheckEnded, u"2"));
    EXPECT_NE(takeWhatIsTold(), "");

    bench.actuator->Behave();
    bench.actuator->Misbehave({.command = 154, .times = 1, .losesConnection = true});
    // A misbehaviour without a fault is a normal answer. It uses up the first command 0, so the
    // wrong device appears only at the second one, after the connection was lost during 154. Hence
    // 0, 154, 0.
    bench.actuator->Misbehave({.command = 0, .times = 1});
    bench.actuator->Misbehave(anotherType);
    EXPECT_THAT(apply(), ElementsAre(0, 154, 0));
    // A device of a different type doesn't count as a successor, so the edits wait for the right
    // one to return.
    EXPECT_EQ(Value(online, Setting::BreakoutTorque), "55");
    EXPECT_EQ(Value(online, Setting::PartialStroke), "20");
    takeWhatIsTold();

    // While they are being written.
    bench.actuator->Behave();
    bench.actuator->Misbehave({.command = 154, .times = 1, .losesConnection = true});
    bench.actuator->Misbehave({.command = 0, .times = 1});
    bench.actuator->Misbehave(anotherOne);
    EXPECT_THAT(apply(), ElementsAre(0, 154, 0));
    // With another actuator of the same type the edits are dropped, and the text lists them with
    // their values so that the user can enter them again. The next Apply has nothing left to send.
    EXPECT_THAT(takeWhatIsTold(),
                AllOf(HasSubstr("another actuator"), HasSubstr("Breakout torque&quot;: 55 %"),
                      HasSubstr("stroke travel&quot;: 20 %"), Not(HasSubstr("still marked"))));
    EXPECT_THAT(apply(), IsEmpty());

    // The tag names the DTM no longer, also when nobody knows whether the former one has taken it.
    for (const bool isSent : {false, true}) {
        SCOPED_TRACE(isSent);
        bench.actuator->Behave();
        online.Enter(Setting::Tag, u"FV-7");
        // An entered tag names the DTM at once, before it is applied.
        EXPECT_THAT(Dtm(site->GetDtm()).Info(), HasSubstr("tag=\"FV-7\""));
        if (isSent) {
            bench.actuator->Misbehave({.command = 18, .times = 1, .losesConnection = true});
            apply();
        }
        bench.channel->EndConnections();
        // Raised once more, so that the number is again one that the DTM hasn't met.
        ++anotherOne.data->at(11);
        bench.actuator->Misbehave(anotherOne);
        takeWhatIsTold();
        site->onUserDialog = [](std::u16string_view) { return u"none"; };  // the frame has no dialogs
        apply();
        // When the frame answers that it can't show a dialog, the same news has to come as an
        // error message.
        EXPECT_TRUE(site->HasEvent("OnErrorMessage"));
        EXPECT_THAT(Dtm(site->GetDtm()).Info(), Not(HasSubstr("FV-7")));
    }

    // While they wait, also when this one has the value already.
    online.Enter(Setting::BreakoutTorque, u"60");
    online.Enter(Setting::Password, u"abc");
    online.Enter(Setting::Tag, u"FV-7");
    // Sets the torque in the actuator itself, behind the DTM's back. The edit of 60 has to be
    // reported although it would change nothing.
    bench.actuator->Execute(154, {60});
    bench.actuator->Behave();
    bench.channel->EndConnections();
    // Ends the connection while the message is open. The upload that has caused it must still
    // succeed afterwards.
    site->onUserDialog = [&](std::u16string_view) {
        bench.channel->EndConnections();  // the user takes his time
        return u"";
    };
    ASSERT_TRUE(site->Upload());
    // The password is named as one of the lost values, but its text mustn't appear in a message.
    EXPECT_THAT(takeWhatIsTold(), AllOf(HasSubstr("Breakout torque&quot;: 60 %"), HasSubstr("assword"),
                                        Not(HasSubstr("abc")), HasSubstr("FV-7")));
    EXPECT_THAT(Dtm(site->GetDtm()).Info(), HasSubstr("tag=\"FV-101\""));
    EXPECT_THAT(apply(), IsEmpty());
}

TEST_F(EditThreads, WhatDoesNotReachTheActuatorStaysAnEdit) {
    ScriptedControl& online = Open(kOnlineFunction);
    const auto apply = [&] {
        online.notifications.clear();
        online.Manage(EditCode::Apply);
        EXPECT_TRUE(WaitFor(online, ControlNotification::WritingEnded));
    };
    bench.channel->GiveUpAfter(50);
    const struct {
        const char* what;
        Misbehaviour misbehaviour;
        // After a lost or garbled exchange nobody knows which value the actuator has, so the
        // printout says Unknown. After a refusal it surely kept its 90.
        const char* printed;  // as long as it can't be read
    } cases[] = {
        {"no answer", {.isSilent = true}, "Unknown"},
        {"the connection ends", {.losesConnection = true}, "Unknown"},
        {"the request arrives garbled", {.communicationStatus = 0x88}, "Unknown"},
        {"it refuses", {.responseCode = ResponseCode::WriteProtected}, "90"},
    };
    for (const auto& [what, misbehaviour, printed] : cases) {
        SCOPED_TRACE(what);
        Misbehaviour failure = misbehaviour;
        // The cases leave the command open; here it becomes 154, which carries the breakout
        // torque.
        failure.command = 154;
        bench.actuator->Misbehave(failure);
        online.Enter(Setting::BreakoutTorque, u"78");
        apply();
        EXPECT_FALSE(online.Has(ControlNotification::ParameterWritten));
        // Leaves the two kinds of notification that make a control fetch a value again. The last
        // of them has to be for 42, the breakout torque.
        std::erase_if(online.notifications, [](const auto& told) {
            return told.first != ControlNotification::AttributeChanged &&
                   told.first != ControlNotification::ReceivedFromDevice;
        });
        EXPECT_EQ(online.notifications.back().second, u"42")
            << "else a box may hide that it is an edit again";
        EXPECT_EQ(Value(online, Setting::BreakoutTorque), "78");
        EXPECT_THAT(text::ToUtf8(online.Describe(Setting::BreakoutTorque)), HasSubstr("modified=\"1\""));
        online.Manage(EditCode::Discard);
        EXPECT_NE(Value(online, Setting::BreakoutTorque), "78");
        // Printing would read the settings with command 160 and so find out the value. Silence
        // keeps it from that.
        bench.actuator->Misbehave({.command = 160, .isSilent = true});
        EXPECT_THAT(text::ToUtf8(site->Print(kOnlineFunction)),
                    HasSubstr(std::string("\"Breakout torque\" fdt:display=\"") + printed));
        bench.actuator->Behave();
        // Now the value is known again, which the next case needs at its start.
        site->Print(kOnlineFunction);  // reads it again
    }

    // The user reads a reason once, with all values that it is about.
    online.Enter(Setting::BreakoutTorque, u"78");
    online.Enter(Setting::PartialStroke, u"12");
    // Names no command, so both writes are refused for the same reason. The user must get one
    // dialog with both values, and no error message besides.
    bench.actuator->Misbehave({.responseCode = ResponseCode::WriteProtected});
    site->events.clear();
    apply();
    const auto told = std::ranges::find(site->events, "UserDialog", &DtmEvent::name);
    ASSERT_NE(told, site->events.end());
    EXPECT_EQ(std::ranges::count(site->events, "UserDialog", &DtmEvent::name), 1);
    EXPECT_FALSE(site->HasEvent("OnErrorMessage"));
    EXPECT_THAT(text::ToUtf8(told->text),
                AllOf(HasSubstr("Breakout torque"), HasSubstr("stroke"), HasSubstr("still marked")));
    bench.actuator->Behave();

    // It may have done what it answers with a code that nobody knows here.
    bench.actuator->Misbehave({.command = 154, .times = 1, .responseCode = ResponseCode::UpdateFailure});
    site->events.clear();
    apply();
    const auto answer = std::ranges::find(site->events, "UserDialog", &DtmEvent::name);
    ASSERT_NE(answer, site->events.end());
    EXPECT_THAT(text::ToUtf8(answer->text), AllOf(HasSubstr("code 8"), Not(HasSubstr("refuse"))));

    // Whoever takes it back then means it, whatever the actuator has.
    const auto isEdit = [&] {
        return text::ToUtf8(online.Describe(Setting::BreakoutTorque)).find("modified=\"1\"") !=
               std::string::npos;
    };
    // The write of 78 gets lost, so the actuator may have 78 or still 90. Entering 90 therefore
    // counts as an edit, although 90 was the value last known. Once it has been read and applied,
    // entering 90 again changes nothing and is no edit.
    bench.actuator->Misbehave({.command = 154, .times = 1, .losesConnection = true});
    apply();
    online.Enter(Setting::BreakoutTorque, u"90");
    EXPECT_TRUE(isEdit());
    site->Print(kOnlineFunction);  // reads it again
    apply();
    online.Enter(Setting::BreakoutTorque, u"90");
    EXPECT_FALSE(isEdit());

    // Others that the same command carries have arrived, or nobody has touched them.
    online.Enter(Setting::Tag, u"XV-33");
    // Command 18 carries the tag, the descriptor and the date together. When it is refused, the
    // date that nobody has edited stays known.
    bench.actuator->Misbehave({.command = 18, .times = 1, .responseCode = ResponseCode::WriteProtected});
    apply();
    EXPECT_THAT(text::ToUtf8(online.Describe(Setting::Date)), HasSubstr("available=\"1\""));
    online.Enter(Setting::Descriptor, u"BYPASS");
    bench.actuator->Misbehave({.command = 18, .times = 1, .losesConnection = true});
    site->events.clear();
    apply();
    const auto lost = std::ranges::find(site->events, "OnErrorMessage", &DtmEvent::name);
    ASSERT_NE(lost, site->events.end());
    EXPECT_THAT(text::ToUtf8(lost->text), HasSubstr("This concerns \"HART tag\"."));
}

// The user applies, and has closed the window when the first one is on its way.
TEST_F(EditThreads, WhatWasAppliedIsWrittenAsItIs) {
    const Dtm dtm(site->GetDtm());
    ScriptedControl& online = Open(kOnlineFunction);
    online.Manage(EditCode::UploadConsistently);
    ASSERT_TRUE(WaitFor(online, ControlNotification::ConsistencyEnded, u"success"));
    online.Enter(Setting::BreakoutTorque, u"55");
    online.Enter(Setting::PartialStroke, u"20");
    online.Enter(Setting::Tag, u"FV-7");
    EXPECT_EQ(dtm.Item(u"AreChangesBeingWritten"), u"0");
    // Both writes are held up, so that the calls below meet the DTM in the middle of its work.
    bench.actuator->Misbehave({.command = 154, .times = 1, .delay = 200});
    bench.actuator->Misbehave({.command = 18, .times = 1, .delay = 200});
    online.Manage(EditCode::Apply);
    EXPECT_EQ(dtm.Item(u"AreChangesBeingWritten"), u"1");
    // No entry is taken as long as changes are being written; the control gets the reason as text.
    EXPECT_THAT(text::ToUtf8(online.Enter(Setting::PartialStroke, u"30")), HasSubstr("being written"));
    // None of these three may alter what is on its way. The actuator still ends up with 55 and 20.
    online.Manage(EditCode::Apply);
    online.Manage(EditCode::Discard);
    online.Manage(EditCode::Cancel, u"CancelConsistencyUpload");
    EXPECT_FALSE(online.Manage(EditCode::Close)) << "there is nothing to ask";
    EXPECT_TRUE(site->CloseControls());
    // A control that is opened meanwhile sees the value being written, and is told the end as
    // well.
    ScriptedControl& later = Open(kOnlineFunction);
    EXPECT_EQ(Value(later, Setting::PartialStroke), "20");
    ASSERT_TRUE(WaitFor(later, ControlNotification::WritingEnded));
    // Asks the simulated actuator directly: byte 26 holds the torque and byte 27 the stroke.
    const wire::Bytes settings = bench.actuator->Execute(160).data;
    EXPECT_EQ(settings.at(27), 20);
    EXPECT_EQ(settings.at(26), 55);
    EXPECT_THAT(text::ToUtf8(later.Describe(Setting::PartialStroke)), HasSubstr("modified=\"0\""));
    EXPECT_TRUE(site->HasEvent("OnParameterChanged"));
    EXPECT_EQ(later.Enter(Setting::PartialStroke, u"30"), u"");

    // From here on Apply is refused. The refusal mustn't leave the DTM in the state of writing, or
    // the next entry would be turned down.
    EXPECT_TRUE(site->Ask(&IDtm::PrepareToReleaseCommunication));
    EXPECT_FALSE(later.Manage(EditCode::Apply));
    EXPECT_EQ(later.Enter(Setting::PartialStroke, u"40"), u"") << "what is refused has ended";
}

// All three share a command.
TEST_F(EditThreads, ValuesThatGoTogetherKeepWhatWasEntered) {
    ScriptedControl& online = Open(kOnlineFunction);
    online.Enter(Setting::Tag, u"FV-7");
    online.Enter(Setting::Date, u"2024-05-06");
    // Kept as the control shows it, since that may be written differently from what was entered.
    const std::string date = Value(online, Setting::Date);
    online.Manage(EditCode::Apply);
    ASSERT_TRUE(WaitFor(online, ControlNotification::WritingEnded));
    EXPECT_TRUE(site->HasEvent("OnParameterChanged"));  // the DTM is called as its device is
    // Brings the actuator's values into the data set, where the offline control can see them. The
    // descriptor wasn't edited, yet it went out with the command and has to have its former text.
    ASSERT_TRUE(site->Upload());
    ScriptedControl& offline = Open(kOfflineFunction);
    EXPECT_EQ(Value(offline, Setting::Tag), "FV-7");
    EXPECT_EQ(Value(offline, Setting::Date), date);
    EXPECT_EQ(Value(offline, Setting::Descriptor), "ISOLATING VALVE");
}

TEST_F(EditThreads, ReadingAllOnlineValuesCanBeCancelled) {
    ScriptedControl& online = Open(kOnlineFunction);
    // Runs one upload to the end that is named. For anything but success it cancels, and only
    // after the start was told, so that the cancellation meets an upload that runs.
    const auto upload = [&](std::u16string_view end) {
        online.notifications.clear();
        EXPECT_TRUE(online.Manage(EditCode::UploadConsistently));
        return WaitFor(online, ControlNotification::ConsistencyStarted) &&
               (end == u"success" || !online.Manage(EditCode::Cancel, u"CancelConsistencyUpload")) &&
               WaitFor(online, ControlNotification::ConsistencyEnded, end);
    };
    // The delay gives the cancellation time to arrive before the upload is through.
    bench.actuator->Misbehave({.command = 160, .times = 1, .delay = 200});
    EXPECT_TRUE(upload(u"canceled"));
    // If this were remembered, it would end the next upload, which has to succeed.
    online.Manage(EditCode::Cancel, u"CancelConsistencyUpload");  // nothing runs
    EXPECT_TRUE(upload(u"success"));
}

TEST_F(EditThreads, AFullQueueTakesNoMoreButWhatTheUserAppliesStillIs) {
    ScriptedControl& online = Open(kOnlineFunction);
    VARIANT_BOOL done;
    // Allows one waiting item in the queue. The upload is already being worked on, held up by the
    // slow identity check, so the read of 44 takes the only place and the read of 2 is turned
    // away.
    Dtm(site->GetDtm()).Services()->SetItem(_bstr_t(u"MaxNumberOfWorkerQueueItems").GetBSTR(), u"1", &done);
    bench.actuator->Misbehave({.command = 0, .times = 1, .delay = 200});
    online.Enter(Setting::PartialStroke, u"20");
    EXPECT_TRUE(online.Manage(EditCode::UploadConsistently));
    ASSERT_TRUE(WaitFor(online, ControlNotification::IdentityCheckStarted));
    EXPECT_TRUE(online.Manage(EditCode::Read, u"44"));
    EXPECT_FALSE(online.Manage(EditCode::Read, u"2"));
    bench.actuator->Misbehave({.command = 155, .responseCode = ResponseCode::WriteProtected});
    // A change that the user applies gets in although the queue is full. That the refusal of
    // command 155 is reported proves that the write really went out.
    online.Manage(EditCode::Apply);
    ASSERT_TRUE(WaitFor(online, ControlNotification::WritingEnded));
    EXPECT_TRUE(site->HasEvent("UserDialog"));  // says that it is write-protected
}

TEST_F(EditThreads, SingleValuesAreReadAndWrittenWhenAsked) {
    ScriptedControl& online = Open(kOnlineFunction);
    online.Manage(EditCode::UploadConsistently);
    ASSERT_TRUE(WaitFor(online, ControlNotification::ConsistencyEnded, u"success"));
    // Changes the actuator without the DTM's knowledge, so that 33 can only come from the read
    // below.
    bench.actuator->Execute(155, {33});
    online.notifications.clear();
    EXPECT_TRUE(online.Manage(EditCode::Read, u"44"));
    ASSERT_TRUE(WaitFor(online, ControlNotification::ReceivedFromDevice, u"44"));
    EXPECT_EQ(Value(online, Setting::PartialStroke), "33");

    // What is entered isn't applied yet: the value goes back as it was read.
    online.Enter(Setting::PartialStroke, u"20");
    bench.actuator->Execute(155, {34});
    bench.actuator->TakeCommands();
    online.notifications.clear();
    // Write sends the value that was last read. The entry is 20 and the actuator has 34 by now,
    // but 33 goes out.
    EXPECT_TRUE(online.Manage(EditCode::Write, u"44"));
    // Command 13 is queued behind the write. When its reply is reported as 207, the write is over
    // too.
    EXPECT_TRUE(online.Manage(EditCode::ExecuteCommand,
                              u"<CommandIdentifier commandNumber='13' commandTransaction='0'/>"));
    ASSERT_TRUE(WaitFor(online, ControlNotification::ReceivedFromDevice, u"207"));
    EXPECT_THAT(bench.actuator->TakeCommands(), ElementsAre(155, 13));
    EXPECT_EQ(bench.actuator->Execute(160).data.at(27), 33);

    // Nobody connects for a value that is only shown.
    bench.channel->EndConnections();
    online.notifications.clear();
    // Gives false and lets no connection be made. The control is still notified about 44 and then
    // finds the value marked as unavailable.
    EXPECT_FALSE(online.ReadFromDevice(Setting::PartialStroke));
    ASSERT_TRUE(WaitFor(online, ControlNotification::ReceivedFromDevice, u"44"));
    EXPECT_THAT(text::ToUtf8(online.Describe(Setting::PartialStroke)), HasSubstr("available=\"0\""));
}

// As an open page does.
TEST_F(EditThreads, WhatIsReadAgainAndAgainFailsWithoutSayingSoEachTime) {
    ScriptedControl& online = Open(kOnlineFunction);
    online.Manage(EditCode::UploadConsistently);
    ASSERT_TRUE(WaitFor(online, ControlNotification::ConsistencyEnded, u"success"));
    const auto read = [&] {
        online.notifications.clear();
        online.Manage(EditCode::CancelReads);  // all may be read anew
        // A value that changes with the movement of the valve, and that command 159 reads.
        EXPECT_TRUE(online.Manage(EditCode::Read, text::Format(u"%d", Setting::Opening)));
        online.Manage(EditCode::ExecuteCommand,  // comes after it
                      u"<CommandIdentifier commandNumber='13' commandTransaction='0'/>");
        EXPECT_TRUE(WaitFor(online, ControlNotification::ReceivedFromDevice, u"207"));
    };
    // The actuator answers with an error code in the first case and reports a garbled request in
    // the second. Either is told at the first read and kept quiet at the two that follow.
    for (Misbehaviour answer :
         {Misbehaviour{.responseCode = 16}, Misbehaviour{.communicationStatus = 0x88}}) {
        answer.command = 159;
        bench.actuator->Misbehave(answer);
        read();
        EXPECT_TRUE(site->HasEvent("UserDialog") || site->HasEvent("OnErrorMessage"));
        // What the first read has told is removed, so the check after the other two sees only
        // news.
        site->events.clear();
        read();
        read();
        EXPECT_FALSE(site->HasEvent("UserDialog") || site->HasEvent("OnErrorMessage"));
        bench.actuator->Behave();
    }
}

TEST_F(EditThreads, ReadsAreTakenBackByWhoeverAskedForThem) {
    const Dtm dtm(site->GetDtm());
    ScriptedControl& online = Open(kOnlineFunction);
    online.Manage(EditCode::UploadConsistently);
    ASSERT_TRUE(WaitFor(online, ControlNotification::ConsistencyEnded, u"success"));
    online.Manage(EditCode::CancelReads);  // all may be read anew
    online.notifications.clear();
    bench.actuator->TakeCommands();
    // The slow answer to 161 keeps the first read busy, so the requests after it stay in the queue
    // and can be taken back.
    bench.actuator->Misbehave({.command = 161, .times = 1, .delay = 200});
    // The 2 selects the online values. The view names whoever asks, and CancelReadRequests uses it
    // to find that one's reads.
    const auto ask = [&](auto request, std::u16string_view view, int32_t id) {
        return dtm.Agrees(request, 2, _bstr_t(view).GetBSTR(), id, VARIANT_FALSE);
    };
    constexpr auto read = &IParameterAccess::ReadParameterRequest;
    EXPECT_TRUE(ask(read, u"first view", Setting::StrokeUnit));  // the others wait for it
    EXPECT_TRUE(ask(read, u"second view", Setting::PartialStroke));
    // The torque comes with the same command 160 as the partial stroke, which is already waiting,
    // so no second request is made and the answer is no.
    EXPECT_FALSE(ask(read, u"second view", Setting::BreakoutTorque));  // comes along
    EXPECT_TRUE(ask(&IParameterAccess::WriteParameterRequest, u"second view", Setting::PartialStroke));
    EXPECT_TRUE(ask(read, u"third view", Setting::Date));
    // Takes back the reads of the second view only. Its 160 disappears, while its write with 155
    // and the third view's read with 13 remain.
    dtm.Agrees(&IParameterAccess::CancelReadRequests, _bstr_t(u"second view").GetBSTR(), VARIANT_FALSE);
    ASSERT_TRUE(WaitFor(online, ControlNotification::ReceivedFromDevice, u"207"));
    EXPECT_THAT(bench.actuator->TakeCommands(), ElementsAre(161, 155, 13));
}

// The valve moves and somebody changes settings at the actuator, while the user types.
TEST_F(EditThreads, OnlyWhatTheUserHasEnteredIsAnEdit) {
    ScriptedControl& online = Open(kOnlineFunction);
    // Asks for one value and waits until that very id is reported as received.
    const auto read = [&](int32_t id) {
        online.notifications.clear();
        const std::u16string payload = text::Format(u"%d", id);
        return online.Manage(EditCode::Read, payload) &&
               WaitFor(online, ControlNotification::ReceivedFromDevice, payload);
    };
    const auto describe = [&](int32_t id) { return text::ToUtf8(online.Describe(id)); };
    EXPECT_THAT(describe(Setting::Tag), HasSubstr("available=\"0\""));  // it never came

    online.Enter(Setting::PartialStroke, u"20");
    bench.actuator->Open();
    // The actuator gets 33 while the user has entered 20. Reading mustn't overwrite the entry, but
    // it is remembered: after Discard, 33 appears and not the value from before.
    bench.actuator->Execute(155, {33});
    EXPECT_TRUE(read(Setting::PartialStroke) && read(Setting::Opening));
    EXPECT_EQ(Value(online, Setting::PartialStroke), "20");
    // Both marks are set: the value is an edit, and the actuator's own value is known besides.
    EXPECT_THAT(describe(Setting::PartialStroke),
                AllOf(HasSubstr("modified=\"1\""), HasSubstr("available=\"1\"")));
    EXPECT_EQ(Value(online, Setting::Stopped), "0");
    online.Manage(EditCode::Discard);
    EXPECT_EQ(Value(online, Setting::PartialStroke), "33");

    bench.actuator->Stop();
    // The first one may still be the read from before.
    EXPECT_TRUE(
        DtmSite::WaitUntil([&] { return read(Setting::Opening) && Value(online, Setting::Stopped) == "1"; }));
    online.Manage(EditCode::Apply);
    ASSERT_TRUE(WaitFor(online, ControlNotification::WritingEnded));
    // The values that have changed through reading aren't edits, so Apply starts with a count of
    // 0.
    EXPECT_TRUE(online.Has(ControlNotification::WritingStarted, u"0"));
}

TEST_F(EditThreads, AfterATransferTheOnlineValuesAreKnown) {
    ScriptedControl& online = Open(kOnlineFunction);
    constexpr int32_t kMessage = 205;  // the reply to command 12
    ASSERT_TRUE(site->Upload());
    EXPECT_THAT(text::ToUtf8(online.Describe(Setting::Tag)), HasSubstr("available=\"1\""));
    EXPECT_THAT(text::ToUtf8(online.Describe(kMessage)), HasSubstr("available=\"1\""));
    // Two of the upload's reads fail. The upload still succeeds, and the values that came with
    // other commands stay known.
    for (const uint8_t command : {7, 12})  // the one reads the polling address
        bench.actuator->Misbehave({.command = command, .responseCode = 16});
    ASSERT_TRUE(site->Upload());
    EXPECT_THAT(text::ToUtf8(online.Describe(Setting::Tag)), HasSubstr("available=\"1\""));
    bench.actuator->Behave();
    // Just these two are unknown afterwards, until they are read anew.
    for (const int32_t lost : {Setting::PollingAddress, kMessage}) {
        const auto isKnown = [&] {
            return text::ToUtf8(online.Describe(lost)).find("available=\"1\"") != std::string::npos;
        };
        EXPECT_FALSE(isKnown());
        online.ReadFromDevice(lost);  // as an open page does
        // The read is answered later on another path than the call, so the test waits for its
        // effect.
        EXPECT_TRUE(DtmSite::WaitUntil(isKnown, 10'000));
    }
}

// A page may ask before it has heard that the connection has ended.
TEST_F(EditThreads, WithoutAConnectionOnlyWhatWouldComeAgainGetsUnknown) {
    ScriptedControl& online = Open(kOnlineFunction);
    const Dtm dtm(site->GetDtm());
    const auto isKnown = [&](int32_t id) {
        return online.Describe(id).find(u"available=\"1\"") != std::u16string::npos;
    };
    ASSERT_TRUE(site->Upload());
    EXPECT_TRUE(isKnown(Setting::Opening) && isKnown(Setting::Stopped) && isKnown(Setting::HartControlMode));
    bench.channel->EndConnections();
    // Without a connection each of the three requests is refused. The opening and the standstill,
    // which change with the valve, turn unknown by it; the control mode keeps its value.
    for (const int32_t id : {Setting::Stopped, Setting::HartControlMode, Setting::Opening})
        EXPECT_FALSE(
            dtm.Agrees(&IParameterAccess::ReadParameterRequest, 2, _bstr_t().GetBSTR(), id, VARIANT_FALSE));
    EXPECT_FALSE(isKnown(Setting::Opening) || isKnown(Setting::Stopped));
    EXPECT_TRUE(isKnown(Setting::HartControlMode));  // else it would be unknown for ever
}

TEST_F(EditThreads, PrintingAsksOnlyTheActuatorItself) {
    const auto print = [this](int32_t functionId) { return text::ToUtf8(site->Print(functionId)); };
    EXPECT_THAT(print(kOfflineFunction), HasSubstr("Partial stroke travel"));
    // The offline printout comes from the data set and needs no line.
    EXPECT_THAT(bench.actuator->TakeCommands(), IsEmpty());
    EXPECT_THAT(print(kOnlineFunction), HasSubstr("MOV-101"));
    // A function that doesn't exist gives an empty document.
    EXPECT_EQ(print(99), "");

    bench.channel->EndConnections();
    bench.actuator->Misbehave({.command = 0, .data = wire::Bytes(22, 1)});  // somebody else's device
    bench.actuator->TakeCommands();
    EXPECT_THAT(print(kOnlineFunction), HasSubstr("Partial stroke travel"));
    // The identity check has found a foreign device, so no reads follow command 0. There is still
    // a printout, from what the DTM has.
    EXPECT_THAT(bench.actuator->TakeCommands(), ElementsAre(0));

    // The user interface has it printed: the frame fetches the document inside the call.
    std::string printed;
    site->onEvent = [&](const DtmEvent& event) {
        // Prints from within the frame's handling of OnPrint, while the DTM's call to the frame
        // hasn't returned yet. It mustn't block there.
        if (event.name == "OnPrint") printed = print(kOfflineFunction);
    };
    Open(kOfflineFunction).Manage(EditCode::Print, u"2");
    EXPECT_THAT(printed, HasSubstr("Partial stroke travel"));
    // The worker can't print while it waits for this very call.
    std::vector<std::string> refused;
    site->onEvent = [&](const DtmEvent& event) {
        // Tries it at the first progress event only. The printout is refused with an empty text,
        // for waiting here would never end.
        if (event.name == "OnProgress" && refused.empty()) refused.push_back(print(kOfflineFunction));
    };
    site->Upload();
    EXPECT_THAT(refused, ElementsAre(""));
    site->onEvent = nullptr;
    EXPECT_TRUE(site->CloseControls());

    ASSERT_TRUE(site->ReleaseCommunication());
    EXPECT_THAT(print(kOfflineFunction), HasSubstr("Partial stroke travel"));
    // Also the online function can still be printed once the communication is gone.
    EXPECT_THAT(print(kOnlineFunction), HasSubstr("Partial stroke travel"));
    ASSERT_TRUE(site->SetCommunication(bench.channel.Get()));
}

TEST_F(EditThreads, PrintingTakesNoDefaultForWhatTheActuatorHas) {
    // Looks for the label and the value in quotes with no slash between them, so that both are in
    // the same element. The label is part of a regular expression, which is why dots stand in for
    // the parentheses around "3 characters".
    const auto valueIs = [](std::string_view label, std::string_view value) {
        return testing::ContainsRegex("\"" + std::string(label) + "\"[^/]*\"" + std::string(value) + "\"");
    };
    bench.actuator->Misbehave({.isSilent = true});
    bench.channel->GiveUpAfter(1);
    // In the first round the channel connects but the actuator is silent; in the second the
    // channel itself refuses. Both have to print Unknown and not the default of the data set.
    for (const Reaction reaction : {Reaction::Answer, Reaction::Refuse}) {
        bench.channel->React(reaction);
        EXPECT_THAT(text::ToUtf8(site->Print(kOnlineFunction)),
                    AllOf(valueIs("HART tag", "Unknown"), valueIs("Full breakout torque", "Unknown"),
                          valueIs("Local password .3 characters.", "Unknown"),
                          valueIs("Actuator at rest", "Unknown")));
        // The last event has to be the message that explains the printout.
        EXPECT_THAT(text::ToUtf8(site->events.back().text), HasSubstr("known before"));
        site->events.clear();
    }
    bench.channel->React(Reaction::Answer);
    bench.actuator->Behave();
    EXPECT_THAT(text::ToUtf8(site->Print(kOnlineFunction)),
                AllOf(valueIs("HART tag", "FV-101"), valueIs("Full breakout torque", "No"),
                      valueIs("Local password .3 characters.", "[*]{3}")));
    EXPECT_FALSE(site->HasEvent("OnErrorMessage"));

    bench.actuator->Misbehave({.command = 161, .responseCode = 16});
    // Unlike reads that an open page repeats, each printout is asked for by the user, so each has
    // to tell what it couldn't read.
    for (int printout = 1; printout <= 2; ++printout) {
        site->events.clear();
        site->Print(kOnlineFunction);
        EXPECT_TRUE(site->HasEvent("OnErrorMessage")) << printout;
    }

    Misbehaviour anotherActuator{.command = 0, .data = bench.actuator->Execute(0).data};
    ++anotherActuator.data->at(11);
    bench.actuator->Misbehave(anotherActuator);
    // Now another actuator answers, and its tag can't be read. The tag of the former one mustn't
    // be printed in its place.
    bench.actuator->Misbehave({.command = 13, .responseCode = 16});
    bench.channel->EndConnections();
    EXPECT_THAT(text::ToUtf8(site->Print(kOnlineFunction)), valueIs("HART tag", "Unknown"));
    bench.actuator->Behave();
    bench.actuator->Misbehave(anotherActuator);
    site->events.clear();
    site->Print(kOnlineFunction);
    EXPECT_FALSE(site->HasEvent("OnErrorMessage")) << "it has told everything";
}

TEST_F(EditThreads, TheDtmIsCalledAsItsActuatorIs) {
    const Dtm dtm(site->GetDtm());
    ScriptedControl& online = Open(kOnlineFunction);
    online.Manage(EditCode::Read, u"2");
    ASSERT_TRUE(DtmSite::WaitUntil([&] { return site->HasEvent("OnParameterChanged"); }));
    EXPECT_THAT(dtm.Info(), HasSubstr("tag=\"FV-101\""));
    online.Enter(Setting::Tag, u"FV-7");
    // An entered tag counts as the name while it is still an edit.
    EXPECT_THAT(dtm.Info(), HasSubstr("tag=\"FV-7\""));
    bench.channel->EndConnections();
    // After the connection has ended, the tag can't be read a second time. The DTM has to remember
    // the one from before for the Discard below.
    bench.actuator->Misbehave({.command = 13, .responseCode = ResponseCode::NotImplemented});
    // Serves as a mark: once 33 shows, the DTM has connected again and finished its reads for
    // that.
    bench.actuator->Execute(155, {33});
    online.Manage(EditCode::Read, u"44");
    ASSERT_TRUE(DtmSite::WaitUntil([&] { return Value(online, Setting::PartialStroke) == "33"; }));
    online.Manage(EditCode::Discard);
    EXPECT_THAT(dtm.Info(), HasSubstr("tag=\"FV-101\""));
}

// The next upload would take it for the one that the actuator has.
TEST_F(EditThreads, TheDtmIsNotSavedUnderANameThatNobodyHasApplied) {
    // In the first pass the tag is entered and not applied; in the second it is applied and the
    // actuator refuses it. Neither may get into the data set.
    for (const bool isRefused : {false, true}) {
        SCOPED_TRACE(isRefused);
        ScriptedControl& online = Open(kOnlineFunction);
        ASSERT_TRUE(site->Upload());
        online.Enter(Setting::Tag, u"FV-7");
        if (isRefused) {
            bench.actuator->Misbehave({.command = 18, .responseCode = ResponseCode::WriteProtected});
            online.Manage(EditCode::Apply);
            ASSERT_TRUE(WaitFor(online, ControlNotification::WritingEnded));
            bench.actuator->Behave();
        }
        EXPECT_TRUE(site->CloseControls());
        EXPECT_TRUE(site->ReleaseCommunication());
        EXPECT_TRUE(site->ReleaseDtm());
        // Starts again from the stored bytes, so the name can only come from what was saved.
        ASSERT_TRUE(site->StartStored(site->GetDataSet()));
        EXPECT_THAT(Dtm(site->GetDtm()).Parameters(), HasSubstr("fdt:tag=\"FV-101\""));
        ASSERT_TRUE(site->SetCommunication(bench.channel.Get()));
    }
}

// It moves with the write, and the next connection has to find it.
TEST_F(EditThreads, TheDtmFollowsItsActuatorToAnotherAddress) {
    const std::string moved = "slaveAddress=\"5\"";
    ScriptedControl& online = Open(kOnlineFunction);
    online.Enter(Setting::PollingAddress, u"5");
    site->events.clear();
    online.Manage(EditCode::Apply);
    ASSERT_TRUE(WaitFor(online, ControlNotification::WritingEnded));
    EXPECT_EQ(bench.actuator->GetPollingAddress(), 5);
    // The next upload has to connect anew, which works only if the DTM looks for the actuator at
    // address 5.
    bench.channel->EndConnections();
    EXPECT_TRUE(site->Upload());
    EXPECT_TRUE(site->HasEvent("OnParameterChanged"));
    EXPECT_THAT(Dtm(site->GetDtm()).Parameters(), HasSubstr(moved));

    // The new address must also be in the data set, or a later session would look at the old one.
    const auto later = bench.MakeSite(u"FV-102");
    ASSERT_TRUE(later->StartStored(site->GetDataSet()));
    EXPECT_THAT(Dtm(later->GetDtm()).Parameters(), HasSubstr(moved));
    EXPECT_TRUE(later->ReleaseDtm());
}

// The frame may go away without releasing the DTM, too.
TEST_F(EditThreads, TheFrameSavesANewAddressAlsoWhenTheCommunicationIsReleasedAtOnce) {
    ScriptedControl& online = Open(kOnlineFunction);
    online.Manage(EditCode::UploadConsistently);
    ASSERT_TRUE(WaitFor(online, ControlNotification::ConsistencyEnded, u"success"));
    online.Enter(Setting::PollingAddress, u"5");
    // Command 6 sets the address. Its late answer makes the release arrive while the change is
    // still under way.
    bench.actuator->Misbehave({.command = 6, .times = 1, .delay = 200});
    online.Manage(EditCode::Apply);
    EXPECT_TRUE(site->CloseControls());
    EXPECT_TRUE(site->ReleaseCommunication());
    EXPECT_EQ(bench.actuator->GetPollingAddress(), 5);
    const auto later = bench.MakeSite(u"FV-102");
    // Loads the data set before the first DTM is released, so the address must have been saved
    // together with the release of the communication.
    ASSERT_TRUE(later->StartStored(site->GetDataSet()));
    EXPECT_THAT(Dtm(later->GetDtm()).Parameters(), HasSubstr("slaveAddress=\"5\""));
    EXPECT_TRUE(later->ReleaseDtm());
    EXPECT_TRUE(site->SetCommunication(bench.channel.Get()));
}

TEST_F(EditThreads, AnActuatorThatHasMovedWithoutAnAnswerIsFoundAndNobodyElseInItsPlace) {
    // Sits at address 6 on the same line and would answer to anyone who looks there.
    const auto neighbour = std::make_shared<SimulatedActuator>(uint8_t{6});
    const auto channel = MakeObject<SimulatedChannel>(SimulatedLine{bench.actuator, neighbour});
    ASSERT_TRUE(site->ReleaseCommunication());
    ASSERT_TRUE(site->SetCommunication(channel.Get()));
    ScriptedControl& online = Open(kOnlineFunction);
    // Changes the address under the given misbehaviour and then ends the connection, so that the
    // next upload has to find the actuator again.
    const auto move = [&](const char16_t* address, const Misbehaviour& misbehaviour) {
        bench.actuator->Misbehave(misbehaviour);
        online.notifications.clear();  // the end of the former change isn't that of this one
        online.Enter(Setting::PollingAddress, address);
        online.Manage(EditCode::Apply);
        EXPECT_TRUE(WaitFor(online, ControlNotification::WritingEnded));
        bench.actuator->Behave();
        channel->EndConnections();
    };
    // The actuator moves to 5, but its answer belongs to a different command and confirms nothing.
    // The upload has to find it at the new address all the same.
    move(u"5", {.command = 6, .answersAs = 2});
    ASSERT_EQ(bench.actuator->GetPollingAddress(), 5);
    EXPECT_TRUE(site->Upload());
    EXPECT_THAT(Dtm(site->GetDtm()).Parameters(), HasSubstr("slaveAddress=\"5\""));

    // The answer is lost, and then the actuator is moved on to 7. The DTM knows of 5 and 6, and at
    // 6 is the neighbour. The upload has to fail then, and the stored address stays 5.
    move(u"6", {.command = 6, .losesConnection = true});
    bench.actuator->Execute(6, {7, 1});  // somebody takes it away
    EXPECT_FALSE(site->Upload());
    EXPECT_THAT(Dtm(site->GetDtm()).Parameters(), HasSubstr("slaveAddress=\"5\""));
}

TEST_F(EditThreads, AnActuatorThatSomebodyElseHasMovedTellsItsAddressAndIsFoundThere) {
    ScriptedControl& online = Open(kOnlineFunction);
    EXPECT_THAT(text::ToUtf8(online.Describe(Setting::PollingAddress)), HasSubstr("available=\"0\""))
        << "so far it's only looked for there";
    ASSERT_TRUE(site->Upload());
    bench.actuator->SetPollingAddress(7);
    // The connection is still up, so the actuator can be asked for its address although it has
    // moved.
    online.ReadFromDevice(Setting::PollingAddress);
    EXPECT_TRUE(DtmSite::WaitUntil([&] { return Value(online, Setting::PollingAddress) == "7"; }, 10'000));
    // From here the DTM has only the address that it has just read to find the actuator with.
    bench.channel->EndConnections();
    EXPECT_TRUE(site->Upload());
    EXPECT_THAT(Dtm(site->GetDtm()).Parameters(), HasSubstr("slaveAddress=\"7\""));
}

// A user interface may be early.
TEST(DtmBeforeItsSetUp, HasNothingToShowAndNothingToDo) {
    // Registers the libraries, which Create needs. The DTM then gets no environment until the end
    // of the test.
    const Bench bench;
    const auto site = bench.MakeSite();
    const Dtm dtm = Create();
    const _bstr_t none, function(text::Format(kCall, kOnlineFunction)), other(text::Format(kCall, 7));
    EXPECT_EQ(dtm.Text(&IParameterAccess::GetLayoutDescription, none.GetBSTR(), 2), "");
    EXPECT_EQ(dtm.Text(&IParameterAccess::GetViewData, none.GetBSTR(), 2, 1), "");
    EXPECT_EQ(dtm.Text(&IObserveUIAccess::GetObserveUIParams), "");
    // Goes through the codes 0 to 19; without a set-up none of them has a session to act on.
    for (int32_t code = 0; code < 20; ++code)
        EXPECT_FALSE(dtm.Agrees(&IParameterAccess::ManageEditSession, 2, code, none.GetBSTR()));
    for (const auto request :
         {&IParameterAccess::ReadParameterRequest, &IParameterAccess::WriteParameterRequest})
        EXPECT_FALSE(dtm.Agrees(request, 2, none.GetBSTR(), 44, VARIANT_TRUE));
    EXPECT_FALSE(dtm.Agrees(&IMethodInteraction::ExecuteMethod, none.GetBSTR(), none.GetBSTR()));
    EXPECT_FALSE(dtm.Agrees(&IDtmOnlineParameter::UploadRequest, none.GetBSTR(), none.GetBSTR()));
    // Taking back something that was never started counts as done, so these four calls agree.
    EXPECT_TRUE(dtm.Agrees(&IParameterAccess::CancelReadRequests, none.GetBSTR(), VARIANT_TRUE));
    EXPECT_TRUE(dtm.Agrees(&IMethodInteraction::CancelMethod, none.GetBSTR()));
    EXPECT_TRUE(dtm.Agrees(&IMethodInteraction::SetMethodResponse, none.GetBSTR()));
    EXPECT_TRUE(dtm.Agrees(&IDtmOnlineParameter::CancelAction, none.GetBSTR()));

    const auto access = dtm.Stored().As<IParameterAccess>();
    _bstr_t error;  // none would mean that the value was taken
    EXPECT_EQ(access->SetEngineeringValue(1, 44, none.GetBSTR(), error.GetAddress()), E_FAIL);
    // A value that marks an untouched result: for the function 7 the call succeeds and leaves the
    // 9, for the online function it writes 2.
    int32_t uiKind = 9;
    EXPECT_EQ(access->GetUIKind(other.GetBSTR(), &uiKind), S_OK);
    EXPECT_EQ(uiKind, 9);
    EXPECT_EQ(access->GetUIKind(function.GetBSTR(), &uiKind), S_OK);
    EXPECT_EQ(uiKind, 2);

    // After all these early calls the usual set-up still has to work, up to the release.
    dtm.Stored()->InitNew();
    EXPECT_TRUE(dtm.Environment(site) && dtm.InitNew(u"Pravant HART") && dtm.Config());
    EXPECT_TRUE(dtm.Agrees(&IDtm::PrepareToRelease));
    EXPECT_TRUE(site->WaitUntil([&] { return site->HasEvent("OnPreparedToRelease"); }));
}

}  // namespace
