/*
 * Uploads and downloads are run against a simulated actuator, and the tests check what the frame
 * and the open user interfaces hear of them and what becomes of the data set and of edits that
 * aren't applied. A test usually makes the actuator delay or spoil one command, requests a
 * transfer, waits until that command has arrived, and then cancels, edits or requests something
 * else at exactly that point. The site's events and the actuator's commands are records that are
 * emptied when they are taken. They therefore have to be cleared before a request, or what is left
 * of an earlier one is mistaken for the new one's.
 */
#include "core/Dtm.h"
#include "core/WorkingDtm.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

class TransferThreads : public WorkingDtm {
  protected:
    // Tells only whether the transfer was accepted; it runs on after the return. The answer starts
    // as false, so a call that fails without setting it counts as a refusal.
    bool Request(HRESULT (IDtmOnlineParameter::*request)(BSTR, BSTR, VARIANT_BOOL*), std::u16string_view id) {
        VARIANT_BOOL accepted = VARIANT_FALSE;
        ((*site->GetDtm().As<IDtmOnlineParameter>()).*request)(_bstr_t(id).GetBSTR(), _bstr_t().GetBSTR(),
                                                               &accepted);
        return accepted == VARIANT_TRUE;
    }
    // The DTM answers that it is done even if no transfer has this id, so the answer doesn't tell
    // whether anything was cancelled.
    void Cancel(std::u16string_view id) {
        VARIANT_BOOL done = VARIANT_FALSE;
        site->GetDtm().As<IDtmOnlineParameter>()->CancelAction(_bstr_t(id).GetBSTR(), &done);
        EXPECT_EQ(done, VARIANT_TRUE);
    }
    // "u1+" for an upload that has succeeded, oldest first.
    std::vector<std::string> TakeEnds() {
        std::vector<std::string> ends;
        for (const DtmEvent& event : site->events)
            if (event.name == "OnUploadFinished" || event.name == "OnDownloadFinished")
                ends.push_back(text::ToUtf8(event.text) + (event.value == VARIANT_TRUE ? "+" : "-"));
        // All events are thrown away here, not only the ends. Messages and progress have to be
        // looked at before this is called.
        site->events.clear();
        return ends;
    }
    // Each look empties the actuator's record, so the commands are gathered in a list of its own
    // until the wanted one is among them. Afterwards the record holds only what came later. A
    // command left over from before the request would end the wait at once.
    void WaitForCommand(uint8_t command) {
        std::vector<uint8_t> commands;
        ASSERT_TRUE(DtmSite::WaitUntil([&] {
            SystemClock().Sleep(1);
            for (const uint8_t each : bench.actuator->TakeCommands())
                commands.push_back(each);
            return std::ranges::count(commands, command) > 0;
        }));
    }
};

constexpr auto Upload = &IDtmOnlineParameter::UploadRequest;
constexpr auto Download = &IDtmOnlineParameter::DownloadRequest;

TEST_F(TransferThreads, EachEndsForTheFrameAndForTheUserInterfaces) {
    ScriptedControl& offline = Open(kOfflineFunction);
    // The first one is under way when the others are asked for.
    bench.actuator->Misbehave({.command = 13, .times = 1, .delay = 200});
    ASSERT_TRUE(Request(Upload, u"u1"));
    WaitForCommand(13);
    EXPECT_TRUE(Request(Upload, u"u2"));
    EXPECT_TRUE(Request(Upload, u"u3"));
    EXPECT_TRUE(Request(Download, u"d4"));
    // This one is still waiting behind the first. The user interfaces hear of its cancel before
    // the first upload has succeeded, hence the order below, while the frame, which cancelled it
    // itself, gets no event for it.
    Cancel(u"u2");
    Cancel(u"nobody's");
    const auto ends = [&](ControlNotification kind) {
        std::vector<std::string> results;
        for (const auto& [each, result] : offline.notifications)
            if (each == kind) results.push_back(text::ToUtf8(result));
        return results;
    };
    ASSERT_TRUE(DtmSite::WaitUntil([&] { return !ends(ControlNotification::DownloadEnded).empty(); }));
    EXPECT_THAT(ends(ControlNotification::UploadEnded), ElementsAre("Canceled", "Success", "Success"));
    EXPECT_THAT(ends(ControlNotification::DownloadEnded), ElementsAre("Success"));
    EXPECT_THAT(TakeEnds(), ElementsAre("u1+", "u3+", "d4+"));
}

// A frame may use an id again as soon as it hears of the end.
TEST_F(TransferThreads, AreEachOneOfTheirOwnWhateverTheirIds) {
    const Dtm dtm(site->GetDtm());
    const std::u16string parameters = text::FromUtf8(dtm.Parameters());
    site->onEvent = [&](const DtmEvent& event) {
        if (event.name != "OnUploadFinished") return;
        site->onEvent = nullptr;
        bench.actuator->Misbehave({.command = 13, .times = 1, .delay = 200});
        bench.actuator->TakeCommands();
        // Requested from inside the event that reports the end of the first one, under the same
        // id.
        EXPECT_TRUE(Request(Upload, u"u"));
    };
    ASSERT_TRUE(Request(Upload, u"u"));
    ASSERT_TRUE(DtmSite::WaitUntil([&] { return site->HasEvent("OnUploadFinished"); }));
    WaitForCommand(13);
    // The second transfer is at command 13 and holds the data set. If the end of the first were
    // matched by id, the data set would wrongly be free by now.
    EXPECT_FALSE(dtm.SetParameters(parameters));

    // A cancel means all that have it, and no other one.
    EXPECT_TRUE(Request(Download, u"u"));
    EXPECT_TRUE(Request(Upload, u"v"));
    // Now an upload u is under way, with a download u and an upload v behind it. The cancel
    // removes both of the former, so the only ends are that of the very first u and that of v.
    Cancel(u"u");
    ASSERT_TRUE(DtmSite::WaitUntil([&] { return site->HasEvent("OnUploadFinished", u"v"); }));
    EXPECT_THAT(TakeEnds(), ElementsAre("u+", "v+"));
}

// Nobody is told that it has failed: only its progress isn't shown any more.
TEST_F(TransferThreads, LeaveTheDataSetToTheFrameThatHasCancelledThem) {
    ScriptedControl& offline = Open(kOfflineFunction);
    const Dtm dtm(site->GetDtm());
    const std::u16string parameters = text::FromUtf8(dtm.Parameters());
    // The order matters, because each case leaves its connection to the next. The second finds the
    // one that the first has left standing, and loses it, so that the third has to look for the
    // actuator anew with the same command 0.
    const struct {
        const char* what;
        uint8_t command;
        bool losesConnection;
    } cases[] = {{"between two settings", 13, false},
                 {"while the connected actuator is checked", 0, true},
                 {"while it is looked for", 0, true},
                 {"while the line fails", 13, true}};
    for (const auto& [what, command, losesConnection] : cases) {
        SCOPED_TRACE(what);
        std::vector<bool> answers;
        site->onEvent = [&](const DtmEvent& event) {
            // A progress of -1 takes the display away. From then on the data set belongs to the
            // frame again, so its parameters must be accepted inside this very event.
            if (event.name == "OnProgress" && event.value == -1)
                answers.push_back(dtm.SetParameters(parameters));
        };
        bench.actuator->Misbehave(
            {.command = command, .times = 1, .delay = 200, .losesConnection = losesConnection});
        bench.actuator->TakeCommands();
        ASSERT_TRUE(Request(Upload, u"u"));
        WaitForCommand(command);
        Cancel(u"u");
        EXPECT_TRUE(WaitFor(offline, ControlNotification::UploadEnded, u"Canceled"));
        ASSERT_FALSE(answers.empty());
        // There may be more than one such event, and the last answer is the one that counts.
        EXPECT_TRUE(answers.back());
        // A transfer that fails says "Nothing was transferred." One that the frame has cancelled
        // must not say so, even when the line was lost under it.
        for (const DtmEvent& event : site->events)
            EXPECT_THAT(text::ToUtf8(event.text), Not(HasSubstr("transferred")));
        EXPECT_THAT(TakeEnds(), ElementsAre());
        offline.notifications.clear();
        site->onEvent = nullptr;
    }
}

// The settings are written, and only what the actuator alone knows is still being read.
TEST_F(TransferThreads, SucceedWhenTheyAreCancelledTooLate) {
    const ScriptedControl& offline = Open(kOfflineFunction);
    bench.actuator->Misbehave({.command = 161, .times = 1, .delay = 200});
    ASSERT_TRUE(Request(Download, u"d"));
    WaitForCommand(161);
    // The cancel comes too late to undo anything, so both the frame and the user interface are
    // told of a success, just as without it.
    Cancel(u"d");
    EXPECT_TRUE(WaitFor(offline, ControlNotification::DownloadEnded, u"Success"));
    EXPECT_THAT(TakeEnds(), ElementsAre("d+"));
}

TEST_F(TransferThreads, FailWithAReason) {
    // Without the data set a transfer fails before the actuator is asked anything, but the frame
    // still gets an end for each.
    site->grantsDataSet = false;
    EXPECT_FALSE(site->Upload());
    EXPECT_FALSE(site->Download());
    EXPECT_THAT(bench.actuator->TakeCommands(), testing::IsEmpty());
    site->grantsDataSet = true;
    EXPECT_THAT(TakeEnds(), ElementsAre("transfer 1-", "transfer 2-"));

    const Misbehaviour anotherType{.command = 0, .data = wire::Bytes(22, 1)};
    // Exactly one command 0 may be sent: the transfer stops at the identity and doesn't repeat the
    // question. The events are emptied at the end, so each call finds its own message and not that
    // of the one before.
    const auto fails = [&](auto transfer, std::string_view reason) {
        bench.actuator->TakeCommands();
        EXPECT_FALSE(((*site).*transfer)(DtmSite::kPatience));
        EXPECT_THAT(bench.actuator->TakeCommands(), ElementsAre(0))
            << "asked twice, a dead line takes twice as long";
        const auto told = std::ranges::find(site->events, "OnErrorMessage", &DtmEvent::name);
        ASSERT_NE(told, site->events.end());
        EXPECT_THAT(text::ToUtf8(told->text),
                    testing::AllOf(HasSubstr("Nothing was transferred."), HasSubstr(std::string(reason))));
        EXPECT_THAT(TakeEnds(), ElementsAre(testing::EndsWith("-")));
    };
    bench.actuator->Misbehave(anotherType);
    fails(&DtmSite::Upload, "another type");
    fails(&DtmSite::Download, "another type");
    bench.actuator->Behave();
    bench.actuator->Misbehave({.losesConnection = true});
    fails(&DtmSite::Upload, "gives no answer");
    bench.actuator->Behave();
    EXPECT_TRUE(site->Upload());
    TakeEnds();
    // The upload above has left a connection. A download must check the identity on it again
    // before it writes anything.
    bench.actuator->Misbehave(anotherType);  // on a connection that stands
    fails(&DtmSite::Download, "another type");
    bench.actuator->Behave();
}

// An online page that is open must not show the former one's settings as those of the connected one.
TEST_F(TransferThreads, TellFirstWhichActuatorIsThere) {
    ScriptedControl& online = Open(kOnlineFunction);
    ASSERT_TRUE(site->Upload());
    const auto isKnown = [&] {
        return online.Describe(Setting::PartialStroke).find(u"available=\"1\"") != std::u16string::npos;
    };
    EXPECT_TRUE(isKnown());
    bench.channel->EndConnections();
    // The actuator's real answer with one byte raised by one, which makes it another actuator of
    // the same type. Since the connection has just been ended, the upload has to identify it anew.
    Misbehaviour sameType{.command = 0, .data = bench.actuator->Execute(0).data};
    ++sameType.data->at(11);
    bench.actuator->Misbehave(sameType);
    // The delay opens a gap in which the identity is already known but the values aren't read yet.
    // In this gap the page must show nothing as available.
    bench.actuator->Misbehave({.command = 160, .times = 1, .delay = 200});
    bench.actuator->TakeCommands();
    online.notifications.clear();
    ASSERT_TRUE(Request(Upload, u"u"));
    WaitForCommand(160);
    EXPECT_FALSE(isKnown());
    EXPECT_TRUE(WaitFor(online, ControlNotification::IdentityCheckEnded, u"1"));
    EXPECT_TRUE(DtmSite::WaitUntil([&] { return site->HasEvent("OnUploadFinished", u"u"); }));
    EXPECT_TRUE(isKnown());
}

TEST_F(TransferThreads, AskBeforeTheyReplaceWhatIsNotApplied) {
    ScriptedControl& offline = Open(kOfflineFunction);
    ASSERT_TRUE(site->Upload());
    const std::string before = Value(offline, Setting::PartialStroke);
    // Each failure loses the line at a command that belongs to its own direction, 155 in the
    // download and 20 in the upload.
    const Misbehaviour none, failure{.command = 155, .losesConnection = true},
        uploadFailure{.command = 20, .losesConnection = true};
    const struct {
        const char* what;
        bool (DtmSite::*transfer)(uint32_t patience);
        std::u16string answer;  // the question proposes to cancel
        Misbehaviour misbehaviour;
        bool succeeds;
    } cases[] = {
        {"an upload isn't wanted", &DtmSite::Upload, u"", none, false},
        {"an upload fails", &DtmSite::Upload, u"buttonOk", uploadFailure, false},
        {"an upload succeeds", &DtmSite::Upload, u"buttonOk", none, true},
        {"a download isn't wanted", &DtmSite::Download, u"", none, false},
        {"a download fails", &DtmSite::Download, u"buttonOk", failure, false},
        {"a download succeeds", &DtmSite::Download, u"buttonOk", none, true},
    };
    for (const auto& [what, transfer, answer, misbehaviour, succeeds] : cases) {
        SCOPED_TRACE(what);
        site->onUserDialog = [&](std::u16string_view) { return answer; };
        bench.actuator->Misbehave(misbehaviour);
        bench.actuator->TakeCommands();
        offline.Enter(Setting::PartialStroke, u"20");
        EXPECT_EQ(((*site).*transfer)(DtmSite::kPatience), succeeds);
        // A transfer that isn't wanted sends no command at all, so the question comes before the
        // line is touched.
        EXPECT_EQ(bench.actuator->TakeCommands().empty(), answer.empty());
        // The edit is given up only for a transfer that succeeds. After a refusal or a failure it
        // is back, with 20 still to be applied.
        EXPECT_EQ(Value(offline, Setting::PartialStroke), succeeds ? before : "20");

        // The user may have been asked earlier whether it is to be applied.
        site->events.clear();
        offline.Manage(EditCode::Apply);
        // After a success there is nothing left to apply, and the user has to be told so. In the
        // other cases the edit goes through and stays.
        EXPECT_EQ(site->HasEvent("OnErrorMessage"), succeeds);
        EXPECT_EQ(Value(offline, Setting::PartialStroke), succeeds ? before : "20");
        bench.actuator->Behave();
        // Puts the original value back as an applied one, so that each case starts from the same
        // data set.
        offline.Enter(Setting::PartialStroke, text::FromUtf8(before));
        offline.Manage(EditCode::Apply);
    }
}

TEST_F(TransferThreads, SayWhyNothingIsReplacedThatNobodyCanBeAskedAbout) {
    ScriptedControl& offline = Open(kOfflineFunction);
    offline.Enter(Setting::PartialStroke, u"20");
    // The answer names no button, as from a frame that can't ask. The request itself is then
    // refused, and the message tells the user what to do first.
    site->onUserDialog = [](std::u16string_view) { return u"none"; };
    EXPECT_FALSE(Request(Upload, u"u"));
    ASSERT_TRUE(site->HasEvent("OnErrorMessage"));
    EXPECT_THAT(text::ToUtf8(site->events.back().text), HasSubstr("Apply or discard them first."));
}

// The frame hears of a new name before it hears of the end.
TEST_F(TransferThreads, LeaveItKnownThatTheDataSetHasChangedSince) {
    ScriptedControl& offline = Open(kOfflineFunction);
    site->onEvent = [&](const DtmEvent& event) {
        // Enter returns the reason for a refusal, or nothing when it accepts. Entries are refused
        // while the upload holds the data set, so this tries again at each change until one is
        // taken.
        if (event.name != "OnParameterChanged" || !offline.Enter(Setting::PartialStroke, u"20").empty())
            return;
        site->onEvent = nullptr;
        offline.Manage(EditCode::Apply);
    };
    ASSERT_TRUE(site->Upload());
    EXPECT_EQ(Value(offline, Setting::PartialStroke), "20");
    // The edit was applied after the values had been taken over but before the end was reported.
    // The end must not mark the data set as equal to the actuator's.
    EXPECT_THAT(Dtm(site->GetDtm()).Parameters(), HasSubstr("dataSetState=\"validModified\""));
}

// The user reads a remark on the upload, and takes his time.
TEST_F(TransferThreads, SayNothingOfAnActuatorThatHasGoneSince) {
    const Dtm dtm(site->GetDtm());
    // The response code makes the upload end with a remark for the user. The connection is lost
    // while that dialog is open.
    bench.actuator->Misbehave({.command = 12, .responseCode = 16});
    site->onUserDialog = [&](std::u16string_view) {
        bench.channel->EndConnections();
        return u"";
    };
    ASSERT_TRUE(site->Upload());
    // The upload counts as a success, but the DTM must ask for the values again, since it can't
    // tell which actuator it will find next.
    EXPECT_EQ(dtm.Item(u"IsConsistencyUploadNeeded"), u"1");
}

TEST_F(TransferThreads, BringNothingBackThatTheUserHasHeardIsGivenUp) {
    ScriptedControl& offline = Open(kOfflineFunction);
    ASSERT_TRUE(site->Upload());
    const std::string before = Value(offline, Setting::PartialStroke);
    offline.Enter(Setting::PartialStroke, u"20");
    site->onUserDialog = [](std::u16string_view) { return u"buttonOk"; };
    bench.actuator->Misbehave({.command = 13, .times = 1, .delay = 200});
    // Command 13 gives the time to press apply, and the lost line at command 20 then makes the
    // upload fail.
    bench.actuator->Misbehave({.command = 20, .losesConnection = true});
    bench.actuator->TakeCommands();
    site->events.clear();
    ASSERT_TRUE(Request(Upload, u"u"));
    WaitForCommand(13);
    offline.Manage(EditCode::Apply);
    // The edit was given up for the upload, so applying it fails and the user is told.
    EXPECT_TRUE(site->HasEvent("OnErrorMessage"));
    ASSERT_TRUE(DtmSite::WaitUntil([&] { return site->HasEvent("OnUploadFinished"); }));
    EXPECT_THAT(TakeEnds(), ElementsAre("u-"));
    // A failed upload otherwise gives the edits back. Here the user has already heard that they
    // are lost, so the value stays the one from before.
    EXPECT_EQ(Value(offline, Setting::PartialStroke), before);
}

// The user interfaces hear of the end when the data set is as it was, and not before.
TEST_F(TransferThreads, GiveEditsBackWhenTheyAreCancelledUnlessTheNextOneReplacesThem) {
    ScriptedControl& offline = Open(kOfflineFunction);
    ASSERT_TRUE(site->Upload());
    const std::string before = Value(offline, Setting::PartialStroke);
    site->onUserDialog = [](std::u16string_view) { return u"buttonOk"; };
    // In the second round the same id is requested again before the cancelled upload has ended.
    // The edits then aren't given back in between, and the success of the new upload replaces
    // them: the value is the former one instead of 20.
    for (const bool isRequestedAgain : {false, true}) {
        SCOPED_TRACE(isRequestedAgain);
        offline.Enter(Setting::PartialStroke, u"20");
        bench.actuator->Misbehave({.command = 13, .times = 1, .delay = 200});
        bench.actuator->TakeCommands();
        TakeEnds();
        ASSERT_TRUE(Request(Upload, u"u1"));
        WaitForCommand(13);
        Cancel(u"u1");
        if (isRequestedAgain) {
            ASSERT_TRUE(Request(Upload, u"u1"));
        }
        EXPECT_TRUE(
            WaitFor(offline, ControlNotification::UploadEnded, isRequestedAgain ? u"Success" : u"Canceled"));
        // Read directly after the notification, so the data set must already be in its final state
        // when the user interface hears of the end.
        EXPECT_EQ(Value(offline, Setting::PartialStroke), isRequestedAgain ? before : "20");
        // The next round must not find this round's end.
        offline.notifications.clear();
    }
}

// A download knows nothing of the actuator but what it writes.
TEST_F(TransferThreads, LetTheUserSeeTheActuatorAgain) {
    ScriptedControl& online = Open(kOnlineFunction);
    // With this short limit the silent actuator is given up soon, which leaves the online page
    // without any values at the start of each case.
    bench.channel->GiveUpAfter(50);
    const struct {
        bool (DtmSite::*transfer)(uint32_t patience);
        // Whether the page has the actuator's values directly after the transfer. A successful
        // download leaves them unknown, an upload brings them, and the third case is a download
        // that is turned down as write protected.
        bool isKnown;
        Misbehaviour misbehaviour = {};
    } cases[] = {
        {&DtmSite::Download, false},
        {&DtmSite::Upload, true},
        {&DtmSite::Download, true, {.command = 155, .responseCode = ResponseCode::WriteProtected}},
    };
    for (const auto& [transfer, isKnown, misbehaviour] : cases) {
        bench.actuator->Misbehave({.isSilent = true});
        site->events.clear();
        online.notifications.clear();
        EXPECT_TRUE(online.Manage(EditCode::UploadConsistently));
        ASSERT_TRUE(DtmSite::WaitUntil([&] { return site->HasEvent("UserDialog"); }));
        EXPECT_TRUE(WaitFor(online, ControlNotification::IdentityCheckEnded));
        bench.actuator->Behave();
        bench.actuator->Misbehave(misbehaviour);
        // Only the case with a response code is expected to fail.
        ASSERT_EQ(((*site).*transfer)(DtmSite::kPatience), !misbehaviour.responseCode);
        bench.actuator->Behave();
        EXPECT_THAT(text::ToUtf8(online.Describe(Setting::Descriptor)),
                    HasSubstr(isKnown ? "available=\"1\"" : "available=\"0\""));
        // Whatever the transfer has left behind, the page must be able to read from the actuator
        // again, and a later download must leave what it wrote visible there.
        EXPECT_TRUE(online.Manage(EditCode::Read, u"67"));
        ASSERT_TRUE(WaitFor(online, ControlNotification::ReceivedFromDevice, u"67"));
        EXPECT_TRUE(online.Manage(EditCode::Read, u"206"));
        ASSERT_TRUE(WaitFor(online, ControlNotification::ReceivedFromDevice, u"206"));
        ASSERT_TRUE(site->Download());
        EXPECT_EQ(Value(online, Setting::Descriptor), "ISOLATING VALVE");
        EXPECT_EQ(Value(online, Setting::PartialStroke), "10");
        bench.channel->EndConnections();
    }
}

// A user interface that opens during an upload asks for all values, and then they are there already.
TEST_F(TransferThreads, LeaveNobodyWaitingForValuesThatTheyHaveBrought) {
    ScriptedControl& online = Open(kOnlineFunction);
    // The first attempt fails on one damaged answer, so the page still lacks its values when the
    // upload begins.
    bench.actuator->Misbehave({.command = 160, .times = 1, .losesHalfByte = true});
    EXPECT_TRUE(online.Manage(EditCode::UploadConsistently));
    ASSERT_TRUE(WaitFor(online, ControlNotification::ConsistencyEnded, u"error"));
    bench.actuator->Misbehave({.command = 13, .times = 1, .delay = 200});
    bench.actuator->TakeCommands();
    ASSERT_TRUE(Request(Upload, u"u"));
    WaitForCommand(13);
    // Asked for in the middle of the upload, which brings the same values. The page must hear of a
    // success and not wait for a reading of its own.
    EXPECT_TRUE(online.Manage(EditCode::UploadConsistently));
    EXPECT_TRUE(WaitFor(online, ControlNotification::ConsistencyEnded, u"success"));
}

// Its printout would name the former one.
TEST_F(TransferThreads, TellTheDataSetToWhichActuatorItHasGone) {
    constexpr int32_t kActuatorNumber = 126;
    ScriptedControl& offline = Open(kOfflineFunction);
    ASSERT_TRUE(site->Upload());
    const std::string former = Value(offline, kActuatorNumber);
    // Two answers are forged from the real ones: an identity that differs in one byte, and a
    // number that begins with X. Together they stand for another actuator of the same type.
    Misbehaviour sameType{.command = 0, .data = bench.actuator->Execute(0).data};
    ++sameType.data->at(11);
    Misbehaviour ownNumber{.command = 161, .data = bench.actuator->Execute(161).data};
    ownNumber.data->at(26) = 'X';
    bench.channel->EndConnections();
    // This one comes before the forged answer to the same command and is used up once. The first
    // download therefore writes its settings but loses the line while it reads the number.
    bench.actuator->Misbehave({.command = 161, .times = 1, .losesConnection = true});
    bench.actuator->Misbehave(sameType);
    bench.actuator->Misbehave(ownNumber);

    site->events.clear();
    // The settings are written by then, so the download counts as a success, and the missing
    // number is only reported.
    EXPECT_TRUE(site->Download());
    EXPECT_TRUE(site->HasEvent("OnErrorMessage"));
    // The second download finds the number still missing and reads it, so the data set now names
    // the new actuator.
    EXPECT_TRUE(site->Download());
    EXPECT_EQ(Value(offline, kActuatorNumber), "X" + former.substr(1));
    bench.actuator->TakeCommands();
    EXPECT_TRUE(site->Download());
    // Once the number is known for this actuator it isn't read again.
    EXPECT_THAT(bench.actuator->TakeCommands(), Not(Contains(161)));
}

// The line is lost in the middle of a download.
TEST_F(TransferThreads, LeaveNoOldValueInPlaceOfOneThatWasSent) {
    ScriptedControl& online = Open(kOnlineFunction);
    ScriptedControl& offline = Open(kOfflineFunction);
    ASSERT_TRUE(site->Upload());
    offline.Enter(Setting::PartialStroke, u"20");
    offline.Manage(EditCode::Apply);
    bench.actuator->Misbehave({.command = 152, .losesConnection = true});
    EXPECT_FALSE(site->Download());
    bench.actuator->Behave();
    // The value was written before the line was lost at command 152, so the actuator already has
    // 20 although the download has failed.
    EXPECT_EQ(bench.actuator->Execute(160).data.at(27), 20);
    const auto isAvailable = [&](int32_t id) {
        return text::ToUtf8(online.Describe(id)).find("available=\"1\"") != std::string::npos;
    };
    // The page mustn't show what it read before the download as the actuator's value. The
    // descriptor is still available.
    EXPECT_FALSE(isAvailable(Setting::PartialStroke));
    EXPECT_TRUE(isAvailable(Setting::Descriptor));
}

// Also while they wait. What was given up for them is back when none has succeeded.
TEST_F(TransferThreads, LetTheDataSetTakeNoEntries) {
    ScriptedControl& offline = Open(kOfflineFunction);
    ASSERT_TRUE(site->Upload());
    const std::string before = Value(offline, Setting::PartialStroke);
    const struct {
        bool firstSucceeds, secondSucceeds;
    } cases[] = {{true, false}, {false, true}, {false, false}};
    for (const auto& [firstSucceeds, secondSucceeds] : cases) {
        SCOPED_TRACE(testing::Message() << firstSucceeds << secondSucceeds);
        offline.Enter(Setting::PartialStroke, u"20");
        site->onUserDialog = [&](std::u16string_view) {
            // Typed while the question is open. It belongs to the edits that are given up, and has
            // to come back with them.
            offline.Enter(Setting::Descriptor, u"TYPED LATE");
            return u"buttonOk";
        };
        bench.actuator->Misbehave({.command = 13, .times = 1, .delay = 200});
        // Each upload uses up one of these two entries for command 20, the first one u1 and the
        // second u2. An entry that loses nothing only takes its turn, so that the other one hits
        // the right upload.
        bench.actuator->Misbehave({.command = 20, .times = 1, .losesConnection = !firstSucceeds});
        bench.actuator->Misbehave({.command = 20, .times = 1, .losesConnection = !secondSucceeds});
        bench.actuator->TakeCommands();
        TakeEnds();
        ASSERT_TRUE(Request(Upload, u"u1"));
        // Refused from the moment of the request, before the upload has reached the actuator.
        EXPECT_NE(offline.Enter(Setting::PartialStroke, u"65"), u"");
        WaitForCommand(13);
        ASSERT_TRUE(Request(Upload, u"u2"));
        EXPECT_NE(offline.Enter(Setting::PartialStroke, u"65"), u"");
        // While the uploads are pending the value shown is the one without the edits, neither 20
        // nor the refused 65.
        EXPECT_EQ(Value(offline, Setting::PartialStroke), before);
        ASSERT_TRUE(DtmSite::WaitUntil([&] { return site->HasEvent("OnUploadFinished", u"u2"); }));
        EXPECT_THAT(TakeEnds(), ElementsAre(firstSucceeds ? "u1+" : "u1-", secondSucceeds ? "u2+" : "u2-"));
        // One success is enough to replace the edits. For {false, true} the first upload has
        // failed, but its edits stay away while u2 waits, and then they are gone.
        const bool areBack = !firstSucceeds && !secondSucceeds;
        EXPECT_EQ(Value(offline, Setting::PartialStroke), areBack ? "20" : before);
        EXPECT_EQ(Value(offline, Setting::Descriptor), areBack ? "TYPED LATE" : "ISOLATING VALVE");
        // With the end of the last upload entries are accepted again.
        EXPECT_EQ(offline.Enter(Setting::PartialStroke, u"21"), u"");
        offline.Manage(EditCode::Discard);
    }
}

// The answer to a question, or the frame's lock, may take its time.
TEST_F(TransferThreads, ReplaceWhatIsAppliedWhenTheyHaveBegunAndTheUserHearsOfIt) {
    Open(kOfflineFunction);
    ASSERT_TRUE(site->Upload());
    const std::string before = Value(Open(kOfflineFunction), Setting::PartialStroke);
    // The upload begins at one of two points while the edits are being applied: inside the
    // question whether to apply them, or inside the locking of the data set.
    for (const bool beginsWithQuestion : {true, false}) {
        SCOPED_TRACE(beginsWithQuestion);
        EXPECT_TRUE(site->CloseControls());
        site->grantsDataSet = beginsWithQuestion;  // else it's asked for when they are applied
        ScriptedControl& offline = Open(kOfflineFunction);
        site->grantsDataSet = true;
        offline.Enter(Setting::PartialStroke, u"20");
        bench.actuator->Misbehave({.command = 20, .times = 1, .losesConnection = true});
        bench.actuator->Misbehave({.command = 13, .times = 1, .delay = 200});
        TakeEnds();
        int32_t questions = 0;
        const auto begin = [&] { EXPECT_TRUE(Request(Upload, u"u")); };
        site->onUserDialog = [&](std::u16string_view) {
            // The counter is raised before the upload is requested, because that request asks its
            // own question from inside the first. The inner call is then number 2 and gets its own
            // answer.
            if (++questions > 1) return u"buttonOk";  // it may replace them
            if (beginsWithQuestion) begin();
            return u"buttonYes";
        };
        site->onLock = [&] {
            site->onLock = nullptr;
            if (!beginsWithQuestion) begin();
        };
        EXPECT_TRUE(site->CloseControls());
        site->onLock = nullptr;
        EXPECT_EQ(questions, 2);
        const auto told = std::ranges::find(site->events, "OnErrorMessage", &DtmEvent::name);
        ASSERT_NE(told, site->events.end());
        // The user has just agreed to apply the edits, so he must hear that the upload has taken
        // their place.
        EXPECT_THAT(text::ToUtf8(told->text), HasSubstr("not applied"));
        ASSERT_TRUE(DtmSite::WaitUntil([&] { return site->HasEvent("OnUploadFinished"); }));
        EXPECT_THAT(TakeEnds(), ElementsAre("u-"));
        // The upload has failed at command 20, yet the edits don't come back, since the user was
        // told that they weren't applied.
        EXPECT_EQ(Value(Open(kOfflineFunction), Setting::PartialStroke), before);
    }
}

// Nobody edits what the transfer is about to replace, also while it waits behind something else.
TEST_F(TransferThreads, AreKnownToAUserInterfaceThatOpensMeanwhile) {
    ScriptedControl& online = Open(kOnlineFunction);
    // The delayed reading keeps the line busy, so the upload is accepted but has to wait behind
    // it.
    bench.actuator->Misbehave({.command = 159, .times = 1, .delay = 200});
    ASSERT_TRUE(online.Manage(EditCode::Read, u"67"));
    WaitForCommand(159);
    ASSERT_TRUE(Request(Upload, u"u"));
    const ScriptedControl& offline = Open(kOfflineFunction);
    EXPECT_TRUE(WaitFor(offline, ControlNotification::UploadStarted));
    EXPECT_TRUE(WaitFor(offline, ControlNotification::UploadEnded, u"Success"));
    EXPECT_TRUE(site->CloseControls());
    const ScriptedControl& later = Open(kOfflineFunction);
    ASSERT_TRUE(site->Download());
    EXPECT_TRUE(WaitFor(later, ControlNotification::DownloadEnded));
    // The upload is over when this one opens. It may hear of the download, but not of an upload
    // that no longer exists.
    EXPECT_FALSE(later.Has(ControlNotification::UploadStarted));
}

// What the frame sets meanwhile would be lost. It may do so again as soon as it is told of the end.
TEST_F(TransferThreads, LetNobodyElseSetParameters) {
    const Dtm dtm(site->GetDtm());
    const std::u16string parameters = text::FromUtf8(dtm.Parameters());
    std::vector<bool> answers;
    site->onEvent = [&](const DtmEvent& event) {
        if (event.name == "OnUploadFinished") answers.push_back(dtm.SetParameters(parameters));
    };
    bench.actuator->Misbehave({.command = 13, .times = 1, .delay = 200});
    ASSERT_TRUE(Request(Upload, u"u"));
    // Refused as soon as the upload is accepted, and again below when it is under way.
    EXPECT_FALSE(dtm.SetParameters(parameters));
    WaitForCommand(13);
    EXPECT_FALSE(dtm.SetParameters(parameters));
    EXPECT_TRUE(site->HasEvent("OnErrorMessage", u"DTM is busy"));
    ASSERT_TRUE(DtmSite::WaitUntil([&] { return site->HasEvent("OnUploadFinished"); }));
    // Exactly one end was reported, and inside that event the parameters were already accepted.
    EXPECT_THAT(answers, ElementsAre(true));
    // The handler refers to locals of this test, which go before the site does.
    site->onEvent = nullptr;
}

TEST_F(TransferThreads, NameTheDtmOnlyWhenTheySucceed) {
    const Dtm dtm(site->GetDtm());
    const auto isCalled = [&](std::string_view tag) {
        return dtm.Parameters().find("fdt:tag=\"" + std::string(tag) + '"') != std::string::npos;
    };
    // The upload breaks off at command 20, and the DTM keeps the name it had before.
    bench.actuator->Misbehave({.command = 20, .times = 1, .losesConnection = true});
    EXPECT_FALSE(site->Upload());
    EXPECT_TRUE(isCalled("Pravant"));

    bench.actuator->Misbehave({.command = 20, .times = 1, .delay = 200});
    ASSERT_TRUE(Request(Upload, u"u"));
    WaitForCommand(20);
    EXPECT_TRUE(isCalled("Pravant"));
    // A download that is requested and cancelled during the upload mustn't keep the upload from
    // giving the DTM its new name.
    ASSERT_TRUE(Request(Download, u"d"));
    Cancel(u"d");
    ASSERT_TRUE(DtmSite::WaitUntil([&] { return site->HasEvent("OnUploadFinished", u"u"); }));
    EXPECT_TRUE(isCalled("FV-101"));
    const auto later = bench.MakeSite(u"FV-102");
    ASSERT_TRUE(later->StartStored(site->GetDataSet()));
    // The name travels in the stored data set: the new DTM is called FV-101, although its site was
    // made for FV-102.
    EXPECT_THAT(Dtm(later->GetDtm()).Parameters(), HasSubstr("fdt:tag=\"FV-101\""));
    EXPECT_TRUE(later->ReleaseDtm());
}

TEST_F(TransferThreads, SendWhatWasAppliedBeforeTheNextOneReplacesIt) {
    ScriptedControl& offline = Open(kOfflineFunction);
    ASSERT_TRUE(site->Upload());
    offline.Enter(Setting::PartialStroke, u"20");
    offline.Manage(EditCode::Apply);
    // The delayed reading holds the line until both transfers are waiting.
    bench.actuator->Misbehave({.command = 159, .times = 1, .delay = 200});
    bench.actuator->TakeCommands();
    ASSERT_TRUE(Open(kOnlineFunction).Manage(EditCode::Read, u"67"));
    WaitForCommand(159);
    TakeEnds();
    EXPECT_TRUE(Request(Download, u"d"));
    EXPECT_TRUE(Request(Upload, u"u"));
    EXPECT_TRUE(DtmSite::WaitUntil([&] { return site->HasEvent("OnUploadFinished"); }));
    // They run in the order in which they were requested. The download writes the 20, and the
    // upload then reads it back. The other way round the upload would have replaced the 20 with
    // the actuator's old value before it was sent.
    EXPECT_THAT(TakeEnds(), ElementsAre("d+", "u+"));
    EXPECT_EQ(Value(offline, Setting::PartialStroke), "20");
}

}  // namespace
