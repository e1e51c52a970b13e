#include "core/Dtm.h"
#include "core/WorkingDtm.h"

namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::Not;

class TransferThreads : public WorkingDtm {
  protected:
    bool Request(HRESULT (IDtmOnlineParameter::*request)(BSTR, BSTR, VARIANT_BOOL*), std::u16string_view id) {
        VARIANT_BOOL accepted = VARIANT_FALSE;
        ((*site->GetDtm().As<IDtmOnlineParameter>()).*request)(_bstr_t(id).GetBSTR(), _bstr_t().GetBSTR(),
                                                               &accepted);
        return accepted == VARIANT_TRUE;
    }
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
        site->events.clear();
        return ends;
    }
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
    // The first one is under way when the others are asked for: the last one overtakes.
    bench.actuator->Misbehave({.command = 13, .times = 1, .delay = 200});
    ASSERT_TRUE(Request(Upload, u"u1"));
    WaitForCommand(13);
    EXPECT_TRUE(Request(Upload, u"u2"));
    EXPECT_TRUE(Request(Upload, u"u3"));
    EXPECT_TRUE(Request(Download, u"d4"));
    Cancel(u"u2");
    Cancel(u"nobody's");
    const auto ends = [&](ControlNotification kind) {
        std::vector<std::string> results;
        for (const auto& [each, result] : offline.notifications)
            if (each == kind) results.push_back(text::ToUtf8(result));
        return results;
    };
    ASSERT_TRUE(DtmSite::WaitUntil([&] { return ends(ControlNotification::UploadEnded).size() == 3; }));
    EXPECT_THAT(ends(ControlNotification::UploadEnded), ElementsAre("Canceled", "Success", "Success"));
    EXPECT_THAT(ends(ControlNotification::DownloadEnded), ElementsAre("Success"));
    EXPECT_THAT(TakeEnds(), ElementsAre("u1+", "d4+", "u3+"));

    // The one that runs can be cancelled, too, when another one was asked for since.
    bench.actuator->Misbehave({.command = 13, .times = 1, .delay = 200});
    bench.actuator->TakeCommands();
    ASSERT_TRUE(Request(Upload, u"u5"));
    WaitForCommand(13);
    EXPECT_TRUE(Request(Upload, u"u6"));
    Cancel(u"u5");
    ASSERT_TRUE(DtmSite::WaitUntil([&] { return site->HasEvent("OnUploadFinished"); }));
    EXPECT_THAT(TakeEnds(), ElementsAre("u6+"));
}

TEST_F(TransferThreads, FailWithAReason) {
    site->grantsDataSet = false;
    EXPECT_FALSE(site->Upload());
    EXPECT_FALSE(site->Download());
    EXPECT_THAT(bench.actuator->TakeCommands(), testing::IsEmpty());
    site->grantsDataSet = true;
    bench.actuator->Misbehave({.command = 0, .data = wire::Bytes(22, 1)});  // somebody else's device
    EXPECT_FALSE(site->Upload());
    EXPECT_FALSE(site->Download());
    EXPECT_THAT(bench.actuator->TakeCommands(), Not(Contains(Not(0))));
    EXPECT_THAT(TakeEnds(), ElementsAre("transfer 1-", "transfer 2-", "transfer 3-", "transfer 4-"));
    bench.actuator->Behave();
}

TEST_F(TransferThreads, AskBeforeTheyReplaceWhatIsNotApplied) {
    ScriptedControl& offline = Open(kOfflineFunction);
    ASSERT_TRUE(site->Upload());
    const std::string before = Value(offline, Setting::PartialStroke);
    const auto apply = [&] {  // at the end of the transfer
        offline.Manage(EditCode::Apply);
        EXPECT_TRUE(DtmSite::WaitUntil([&] {
            return text::ToUtf8(offline.Describe(Setting::PartialStroke)).find("modified=\"0\"") !=
                   std::string::npos;
        }));
    };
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
        EXPECT_EQ(bench.actuator->TakeCommands().empty(), answer.empty());
        EXPECT_EQ(Value(offline, Setting::PartialStroke), succeeds ? before : "20");

        // The user may have been asked earlier whether it is to be applied.
        site->events.clear();
        apply();
        EXPECT_EQ(site->HasEvent("OnErrorMessage"), succeeds);
        EXPECT_EQ(Value(offline, Setting::PartialStroke), succeeds ? before : "20");
        bench.actuator->Behave();
        offline.Enter(Setting::PartialStroke, text::FromUtf8(before));
        apply();
    }
}

TEST_F(TransferThreads, BringNothingBackThatTheUserHasHeardIsGivenUp) {
    ScriptedControl& offline = Open(kOfflineFunction);
    ASSERT_TRUE(site->Upload());
    const std::string before = Value(offline, Setting::PartialStroke);
    offline.Enter(Setting::PartialStroke, u"20");
    site->onUserDialog = [](std::u16string_view) { return u"buttonOk"; };
    bench.actuator->Misbehave({.command = 13, .times = 1, .delay = 200});
    bench.actuator->Misbehave({.command = 20, .losesConnection = true});
    bench.actuator->TakeCommands();
    site->events.clear();
    ASSERT_TRUE(Request(Upload, u"u"));
    WaitForCommand(13);
    offline.Manage(EditCode::Apply);
    EXPECT_TRUE(site->HasEvent("OnErrorMessage"));
    ASSERT_TRUE(DtmSite::WaitUntil([&] { return site->HasEvent("OnUploadFinished"); }));
    EXPECT_THAT(TakeEnds(), ElementsAre("u-"));
    EXPECT_EQ(Value(offline, Setting::PartialStroke), before);
}

// The user interfaces hear of the end when the data set is as it was, and not before.
TEST_F(TransferThreads, GiveEditsBackWhenTheyAreCancelledUnlessTheNextOneReplacesThem) {
    ScriptedControl& offline = Open(kOfflineFunction);
    ASSERT_TRUE(site->Upload());
    const std::string before = Value(offline, Setting::PartialStroke);
    site->onUserDialog = [](std::u16string_view) { return u"buttonOk"; };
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
            ASSERT_TRUE(Request(Upload, u"u2"));
        }
        EXPECT_TRUE(
            WaitFor(offline, ControlNotification::UploadEnded, isRequestedAgain ? u"Success" : u"Canceled"));
        EXPECT_EQ(Value(offline, Setting::PartialStroke), isRequestedAgain ? before : "20");
        offline.notifications.clear();
    }
}

// A download knows nothing of the actuator but what it writes.
TEST_F(TransferThreads, LetTheUserSeeTheActuatorAgain) {
    ScriptedControl& online = Open(kOnlineFunction);
    bench.channel->GiveUpAfter(50);
    const struct {
        bool (DtmSite::*transfer)(uint32_t patience);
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
        ASSERT_EQ(((*site).*transfer)(DtmSite::kPatience), !misbehaviour.responseCode);
        bench.actuator->Behave();
        EXPECT_THAT(text::ToUtf8(online.Describe(Setting::Descriptor)),
                    testing::HasSubstr(isKnown ? "available=\"1\"" : "available=\"0\""));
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

// Its printout would name the former one.
TEST_F(TransferThreads, TellTheDataSetToWhichActuatorItHasGone) {
    constexpr int32_t kActuatorNumber = 126;
    ScriptedControl& offline = Open(kOfflineFunction);
    ASSERT_TRUE(site->Upload());
    const std::string former = Value(offline, kActuatorNumber);
    Misbehaviour sameType{.command = 0, .data = bench.actuator->Execute(0).data};
    ++sameType.data->at(11);
    Misbehaviour ownNumber{.command = 161, .data = bench.actuator->Execute(161).data};
    ownNumber.data->at(26) = 'X';
    bench.channel->EndConnections();
    bench.actuator->Misbehave({.command = 161, .times = 1, .losesConnection = true});
    bench.actuator->Misbehave(sameType);
    bench.actuator->Misbehave(ownNumber);

    site->events.clear();
    EXPECT_TRUE(site->Download());
    EXPECT_TRUE(site->HasEvent("OnErrorMessage"));
    EXPECT_TRUE(site->Download());
    EXPECT_EQ(Value(offline, kActuatorNumber), "X" + former.substr(1));
    bench.actuator->TakeCommands();
    EXPECT_TRUE(site->Download());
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
    EXPECT_EQ(bench.actuator->Execute(160).data.at(27), 20);
    const auto isAvailable = [&](int32_t id) {
        return text::ToUtf8(online.Describe(id)).find("available=\"1\"") != std::string::npos;
    };
    EXPECT_FALSE(isAvailable(Setting::PartialStroke));
    EXPECT_TRUE(isAvailable(Setting::Descriptor));
}

TEST_F(TransferThreads, LeaveWhatTheUserEntersMeanwhile) {
    ScriptedControl& offline = Open(kOfflineFunction);
    ASSERT_TRUE(site->Upload());
    const struct {
        const char* what;
        bool succeeds, applies;
        uint8_t slowCommand;  // the settings come before the one, and after the other
    } cases[] = {
        {"entered early", true, false, 0}, {"entered late", true, false, 13},
        {"applied early", true, true, 0},  {"applied late", true, true, 13},
        {"fails", false, false, 13},       {"fails, applied", false, true, 13},
    };
    for (const auto& [what, succeeds, applies, slowCommand] : cases) {
        SCOPED_TRACE(what);
        bench.actuator->Behave();
        bench.actuator->Misbehave({.command = slowCommand, .times = 1, .delay = 200});
        if (!succeeds) bench.actuator->Misbehave({.command = 20, .losesConnection = true});
        bench.actuator->TakeCommands();
        site->events.clear();
        ASSERT_TRUE(Request(Upload, u"u"));
        WaitForCommand(slowCommand);
        offline.Enter(Setting::PartialStroke, u"20");
        if (applies) {
            offline.Manage(EditCode::Apply);
            offline.Manage(EditCode::Discard);  // as a user interface that closes
        }
        // What is applied goes into the data set after the transfer.
        ASSERT_TRUE(DtmSite::WaitUntil([&] {
            const auto end = std::ranges::find(site->events, "OnUploadFinished", &DtmEvent::name);
            return end != site->events.end() &&
                   (!applies || std::ranges::count(end, site->events.end(), "SaveRequest", &DtmEvent::name));
        }));
        EXPECT_THAT(TakeEnds(), ElementsAre(succeeds ? "u+" : "u-"));
        EXPECT_EQ(Value(offline, Setting::PartialStroke), "20");
        EXPECT_EQ(Value(offline, Setting::ValveTag), "MOV-101");

        offline.Manage(EditCode::Discard);
        EXPECT_EQ(Value(offline, Setting::PartialStroke) == "20", applies);
        offline.Enter(Setting::PartialStroke, u"10");
        offline.Manage(EditCode::Apply);
    }
}

// Nobody edits what the transfer is about to replace, also while it waits behind something else.
TEST_F(TransferThreads, AreKnownToAUserInterfaceThatOpensMeanwhile) {
    ScriptedControl& online = Open(kOnlineFunction);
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
    EXPECT_FALSE(dtm.SetParameters(parameters));
    WaitForCommand(13);
    EXPECT_FALSE(dtm.SetParameters(parameters));
    EXPECT_TRUE(site->HasEvent("OnErrorMessage", u"DTM is busy"));
    ASSERT_TRUE(DtmSite::WaitUntil([&] { return site->HasEvent("OnUploadFinished"); }));
    EXPECT_THAT(answers, ElementsAre(true));
    site->onEvent = nullptr;
}

TEST_F(TransferThreads, NameTheDtmOnlyWhenTheySucceed) {
    const Dtm dtm(site->GetDtm());
    const auto isCalled = [&](std::string_view tag) {
        return dtm.Parameters().find("fdt:tag=\"" + std::string(tag) + '"') != std::string::npos;
    };
    bench.actuator->Misbehave({.command = 20, .times = 1, .losesConnection = true});
    EXPECT_FALSE(site->Upload());
    EXPECT_TRUE(isCalled("Pravant"));

    bench.actuator->Misbehave({.command = 20, .times = 1, .delay = 200});
    ASSERT_TRUE(Request(Upload, u"u"));
    WaitForCommand(20);
    EXPECT_TRUE(isCalled("Pravant"));
    Cancel(u"u");
    site->events.clear();
    ASSERT_TRUE(site->Upload());
    EXPECT_TRUE(isCalled("V-101"));
    const auto later = bench.MakeSite(u"FV-102");
    ASSERT_TRUE(later->StartStored(site->GetDataSet()));
    EXPECT_THAT(Dtm(later->GetDtm()).Parameters(), testing::HasSubstr("fdt:tag=\"V-101\""));
    EXPECT_TRUE(later->ReleaseDtm());
}

// The frame may ask as soon as it hears of the upload's end, when the worker isn't through with it.
TEST_F(TransferThreads, SendWhatWasAppliedBeforeTheLastOneWasOver) {
    ScriptedControl& offline = Open(kOfflineFunction);
    bench.actuator->Misbehave({.command = 13, .times = 1, .delay = 200});
    ASSERT_TRUE(Request(Upload, u"u"));
    WaitForCommand(13);
    offline.Enter(Setting::PartialStroke, u"20");
    offline.Manage(EditCode::Apply);
    EXPECT_TRUE(Request(Download, u"d"));
    EXPECT_TRUE(DtmSite::WaitUntil([&] { return site->HasEvent("OnDownloadFinished"); }));
    EXPECT_THAT(TakeEnds(), ElementsAre("u+", "d+"));
    EXPECT_TRUE(site->Upload());
    EXPECT_EQ(Value(offline, Setting::PartialStroke), "20");
}

}  // namespace
