/*
 * Runs uploads, downloads, single online reads and writes and the storing of data sets against a
 * simulated actuator. A test may set up faulty answers with Misbehave or change the device with
 * Execute; it lets the session work and compares the commands that arrived, what the console
 * showed or the values in memory. TakeCommands and TakeOutput hand over what has gathered since
 * their last call, so a call whose result is dropped clears the ground for the next check. Session
 * and actuator keep their state between the cases of a table.
 */
#include "DeviceModel/hart/Communication.h"
#include "DeviceModel/hart/CommunicationOptimizer.h"
#include "DeviceModel/parameters/StandardHartParameters.h"
#include "fdt/dtm/UserDialog.h"
#include "foundation/StringUtilities.h"
#include "platform/text/Format.h"
#include "run/ActuatorSession.h"
#include "support/GlobalLog.h"
#include "support/Storage.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::MatchesRegex;

constexpr int32_t kValveTag = 41;
constexpr int32_t kBreakoutTorque = 42;
constexpr int32_t kPartialStroke = 44;
constexpr int32_t kActuatorNumber = 126;
constexpr int32_t kLongTag = 195;
constexpr int32_t kLoopCurrent = 215;

TEST_F(ActuatorSession, AnUploadSendsOnlyTheCommandsItNeeds) {
    const std::string log = LoggedBy([this] { EXPECT_TRUE(session->Upload()) << output.str(); });
    EXPECT_EQ(log.find("Level: 1"), log.npos);  // no error
    // ElementsAre compares the order, too, so a command that is repeated, added or moved fails the
    // test.
    EXPECT_THAT(actuator->TakeCommands(), ElementsAre(0, 160, 1, 3, 159, 161, 0, 7, 13, 20, 12, 16, 48, 2));
    EXPECT_EQ(Value(kValveTag), u"MOV-101");
    EXPECT_EQ(frame.GetDataSetState(), DataSetState::AllDataLoaded);
}

TEST_F(ActuatorSession, ABusyActuatorIsAskedAgainWhoItIs) {
    // The refusals end after eleven, so the twelfth request for the identity is the first that
    // gets a proper answer.
    actuator->Misbehave({.command = 0, .times = 11, .responseCode = ResponseCode::Busy});
    EXPECT_TRUE(session->Upload()) << output.str();
}

TEST_F(ActuatorSession, ADownloadWritesEachSettingOnce) {
    ASSERT_TRUE(session->Upload());
    actuator->TakeCommands();
    Enter(kPartialStroke, u"20");
    Apply();
    EXPECT_TRUE(session->Download()) << output.str();
    // After command 0 each of the 23 write commands goes out once: 134 to 158 without 141 and 142,
    // which a download leaves alone.
    EXPECT_THAT(actuator->TakeCommands(),
                ElementsAre(0, 134, 135, 136, 138, 139, 140, 155, 144, 157, 158, 156, 154, 153, 152, 145, 143,
                            137, 150, 148, 149, 151, 146, 147));

    // The actuator still holds the 20 that was just downloaded. The upload puts it over the
    // applied 30, which shows both that the write arrived and that an applied value gives way to
    // the device.
    Enter(kPartialStroke, u"30");
    Apply();
    EXPECT_TRUE(session->Upload());
    EXPECT_EQ(Value(kPartialStroke), u"20");
}

TEST_F(ActuatorSession, ARefusedSettingFailsTheDownloadAndTheUserHearsWhy) {
    constexpr size_t kAll = 24;
    // Write protection or an unknown command doesn't stop the download: the other commands still
    // go out, 24 in all. A garbled request ends it at once, and 155 is the 8th command. A busy
    // actuator is asked 12 times before the download gives up: 7 commands before it and 12
    // attempts make 19.
    const struct {
        Misbehaviour misbehaviour;
        size_t exchanges;
        const char* told;
    } cases[] = {
        {{.responseCode = ResponseCode::WriteProtected}, kAll, "The actuator is write-protected"},
        {{.responseCode = ResponseCode::NotImplemented}, kAll, "The actuator answers with a code"},
        {{.responseCode = ResponseCode::Busy}, 19, "The actuator is still busy"},
        {{.communicationStatus = 0x88}, 8, "A request reached the actuator garbled"},
    };
    for (const auto& [misbehaviour, exchanges, told] : cases) {
        SCOPED_TRACE(told);
        Misbehaviour refusal = misbehaviour;
        refusal.command = 155;
        // Ends the former case's misbehaviour, which has no limit of times and would otherwise
        // last.
        actuator->Behave();
        actuator->Misbehave(refusal);
        actuator->TakeCommands();
        EXPECT_FALSE(session->Download());
        EXPECT_EQ(actuator->TakeCommands().size(), exchanges);
        EXPECT_THAT(TakeOutput(),
                    MatchesRegex(".*" + std::string(told) + ".+ concerns \"Partial stroke travel\"\\..*"));
        EXPECT_NE(frame.GetDataSetState(), DataSetState::AllDataLoaded);
    }
}

// Nothing but its progress comes before that.
auto IsToldOnce(const std::string& message) {
    // MatchesRegex wants the whole output to fit, so any other text before or after the expected
    // parts fails the test. Progress such as "Reading the actuator's settings: 40 % " may come any
    // number of times. The message is itself a regular expression, so its dots and brackets act as
    // such.
    return MatchesRegex("([A-Z][a-z]+ the actuator's settings: [0-9]+ % )*" + message + " ");
}

TEST_F(ActuatorSession, ADownloadTellsAtItsEndWhatTheActuatorLacks) {
    const std::string failed = "Not all settings could be written to the actuator. ";
    // The range has 24 commands, but a download sends neither 141 nor 142. That leaves 22
    // refusals, which fit the names below: the first, twenty in the brackets and the last. They
    // share one reason, told once for the whole list.
    for (uint8_t command = 135; command <= 158; ++command)
        actuator->Misbehave({.command = command, .responseCode = ResponseCode::WriteProtected});
    EXPECT_FALSE(session->Download());
    EXPECT_THAT(
        TakeOutput(),
        IsToldOnce("Writing the actuator's settings: " + failed +
                   "The actuator is write-protected and accepts no changes. This concerns \"Function of "
                   "auxiliary 2\", (\"[^\"]+\", ){20}\"Slow closing to\"."));

    actuator->Behave();
    // 137 is the 18th of the 24 commands. The 17 before it are through and aren't named; the
    // travel timer gets the failure as its reason, and the settings behind it are told that the
    // transfer ended too early.
    actuator->Misbehave({.command = 137, .losesConnection = true});
    EXPECT_FALSE(session->Download());
    EXPECT_THAT(
        TakeOutput(),
        IsToldOnce(failed + "The exchange with the actuator failed: .+ concerns \"Travel timer\". The "
                            "transfer ended too early. This concerns \"Opening time, timer on\", .+"));

    // Its reply has settings, too, but the actuator has them.
    actuator->Behave();
    actuator->Misbehave({.command = 160, .responseCode = 16});
    session->Download();
    EXPECT_THAT(TakeOutput(), MatchesRegex(".+ This concerns (\"[a-zA-Z ]+ in an emergency\", ){2}"
                                           "\"Opening time, timer off\"\\. "));
}

// The rest of the settings is worth having.
TEST_F(ActuatorSession, AnUploadGoesOnWithoutWhatOnlyInforms) {
    constexpr int32_t kMessage = 205;
    const std::pair<Misbehaviour, std::string> answers[] = {
        {{.responseCode = ResponseCode::Busy}, "The actuator is still busy"},
        {{.responseCode = 16}, "The actuator does not allow"},
        {{.communicationStatus = 0x88}, "A request reached the actuator garbled"},
        {{.answersAs = 17}, "The exchange with the actuator failed"},
        {{.extraBytes = -1}, "The exchange with the actuator failed"},
        {{.losesHalfByte = true}, "The exchange with the actuator failed"},
    };
    for (auto [answer, reason] : answers) {
        answer.command = 12;
        actuator->Misbehave(answer);
        EXPECT_TRUE(session->Upload());
        // From the second answer on the message was valid before the upload. It has to be dropped
        // then: an old text must not look like one that the actuator has just sent.
        EXPECT_FALSE(DataSet().GetPrimitiveParameter(kMessage)->IsValid());
        EXPECT_THAT(TakeOutput(),
                    IsToldOnce("(Reading the actuator's settings: )?The actuator's settings were read. .+ " +
                               reason + "[^\"]+ concerns \"Message\"."));
        actuator->Behave();
        EXPECT_TRUE(session->Upload());
        EXPECT_TRUE(DataSet().GetPrimitiveParameter(kMessage)->IsValid());
        EXPECT_THAT(TakeOutput(), IsToldOnce("Reading .+ %"));
    }
    // Its reply begins with a spare bit.
    actuator->Misbehave({.command = 161, .responseCode = 16});
    EXPECT_TRUE(session->Upload());
    EXPECT_THAT(TakeOutput(), HasSubstr("concerns \"Unit of the stroke\", "));
}

// What the last one leaves out, the next download would write from this program's own values.
TEST_F(ActuatorSession, AnUploadCountsOnlyWithEverySettingThatADownloadWrites) {
    constexpr int32_t kTotalStarts = 102;
    // Command 160 brings settings that a download writes, so the upload fails without them.
    // Without the reply to 159 it still succeeds and only tells what is lacking.
    const struct {
        Misbehaviour misbehaviour;
        bool succeeds;
        const char* told;
    } cases[] = {
        {{.command = 160, .data = wire::Bytes()}, false, "The actuator sent no values"},
        {{.command = 160, .responseCode = 33}, false, "The actuator answers with a code"},
        {{.command = 160, .responseCode = 16}, false, "The actuator does not allow"},
        {{.command = 159, .data = wire::Bytes()}, true, "The actuator sent no values"},
        {{.command = 159, .responseCode = ResponseCode::NotImplemented},
         true,
         "The actuator answers with a code"},
        {{.command = 159, .responseCode = 16}, true, "The actuator does not allow"},
    };
    Enter(kBreakoutTorque, u"55");
    Apply();
    for (const auto& [misbehaviour, succeeds, told] : cases) {
        SCOPED_TRACE(testing::Message() << int{*misbehaviour.command} << told);
        const std::u16string before = Bytes(false);
        actuator->Behave();
        actuator->Misbehave(misbehaviour);
        EXPECT_EQ(session->Upload(), succeeds);
        EXPECT_THAT(TakeOutput(), HasSubstr(told));
        EXPECT_EQ(Bytes(false) != before, succeeds);
        EXPECT_TRUE(DataSet().GetPrimitiveParameter(kBreakoutTorque)->IsValid());
        // The starts come with 159. A failed upload leaves them valid as they were; one that
        // succeeds without that reply makes them invalid instead of keeping an old count.
        EXPECT_EQ(DataSet().GetPrimitiveParameter(kTotalStarts)->IsValid(), !succeeds);
        // A successful upload has replaced the 55 by the actuator's value. The next case needs the
        // difference again, or the bytes could not tell success from failure.
        Enter(kBreakoutTorque, u"55");
        Apply();
    }
}

TEST_F(ActuatorSession, ARequestedCommandSucceedsOnlyWhenItWasCarriedOut) {
    const struct {
        const char16_t* command;
        const char16_t* transaction;
        Misbehaviour misbehaviour;
        std::string result;
        const char* told;
    } cases[] = {
        {u"155", u"0", Misbehaviour(), "done", ""},
        {u"155", u"0", {.responseCode = ResponseCode::WriteProtected}, "not done", "write-protected"},
        {u"155", u"0", {.responseCode = ResponseCode::Busy}, "not done", "still busy"},
        {u"155", u"0", {.responseCode = ResponseCode::NotImplemented}, "not done", "The actuator answers"},
        {u"155", u"0", {.communicationStatus = 0x88}, "not done", "garbled"},
        {u"155", u"7", Misbehaviour(), "551", ""},
        {u"200", u"0", Misbehaviour(), "551", ""},
    };
    for (const auto& test : cases) {
        actuator->Behave();
        actuator->Misbehave(test.misbehaviour);
        actuator->TakeCommands();
        std::string result;
        session->Do([&] {
            // What the worker raises is only logged, so the error code has to be caught inside the
            // work. Do waits for its end, so the locals taken by reference are still there.
            try {
                const bool isDone = session->GetModel().GetCommunicationService()->HandleCommunicationRequest(
                    {CCommunicationRequest::Kind::Command,
                     text::Format(u"<CommandIdentifier commandNumber='%s' commandTransaction='%s'/>",
                                  test.command, test.transaction)});
                result = isDone ? "done" : "not done";
            } catch (const CBaseException& error) {
                result = std::to_string(error.GetErrorCode());
            }
        });
        EXPECT_EQ(result, test.result) << test.told;
        EXPECT_THAT(TakeOutput(), HasSubstr(test.told));
        // Command 200 and transaction 7 are turned away before anything is sent. The other cases
        // must have reached the actuator, also those that end as not done.
        EXPECT_EQ(actuator->TakeCommands().empty(), result == "551");
    }
}

TEST_F(ActuatorSession, ADownloadAsksBeforeItDropsWhatTheUserHasNotApplied) {
    Enter(kPartialStroke, u"20");
    EXPECT_FALSE(session->Download());  // the question proposes to cancel
    EXPECT_EQ(meter.GetExchangeCount(), 0u);
    EXPECT_EQ(Value(kPartialStroke), u"20");
    frame.SetAnswer(DefaultButton::Ok);
    EXPECT_TRUE(session->Download());
    // The edit was dropped and not written along.
    EXPECT_NE(Value(kPartialStroke), u"20");
}

TEST_F(ActuatorSession, AnUploadThatDoesNotSucceedLeavesTheDataSetAsItWas) {
    // The 55 goes into the applied values and "NOT YET" only into the working copy. Both are
    // watched, as a failed upload may change neither.
    Enter(kBreakoutTorque, u"55");
    Apply();
    Enter(kValveTag, u"NOT YET");
    const std::u16string values = Bytes(false), edited = Bytes(true);
    ASSERT_NE(values, edited);

    // The faults strike at different places: at the identity before any value is read, at 160 as
    // the second command, and at 13 after eight others. Whatever has arrived by then must not show
    // in the data set.
    const std::pair<const char*, Misbehaviour> failures[] = {
        {"the line breaks", {.command = 13, .losesConnection = true}},
        {"a reply is cut off", {.command = 160, .extraBytes = -1}},
        {"a reply lost half a byte", {.command = 160, .losesHalfByte = true}},
        {"the device stays busy", {.command = 160, .responseCode = ResponseCode::Busy}},
        {"the request arrives garbled", {.command = 160, .communicationStatus = 0x88}},
        {"another command is answered", {.command = 160, .answersAs = 17}},
        {"it is another device", {.command = 0, .data = wire::Bytes(22, 1)}},
    };
    for (const auto& [failure, misbehaviour] : failures) {
        SCOPED_TRACE(failure);
        actuator->Misbehave(misbehaviour);
        EXPECT_FALSE(session->Upload());
        EXPECT_TRUE(Bytes(false) == values && Bytes(true) == edited);
        actuator->Behave();
    }

    // The user stops it while a reply is on its way.
    actuator->Misbehave({.command = 13, .delay = 300});
    IUploadService& upload = *session->GetModel().GetUploadService();
    actuator->TakeCommands();
    bool succeeded = true;
    std::stop_source stop;
    const HANDLE done = session->Start([&] { succeeded = upload.PerformUploadFromDevice(stop.get_token()); });
    // Waits until 13 has reached the actuator. Each call takes the commands away, so only the
    // newest lot is looked at; 13 stays its last one while the reply is delayed.
    for (std::vector<uint8_t> commands; commands.empty() || commands.back() != 13;
         commands = actuator->TakeCommands())
        SystemClock().Sleep(1);
    stop.request_stop();
    // Messages are dispatched during the wait, because this thread made the session and serves the
    // user. The worker writes succeeded, so it may be read only after the handle is set.
    ASSERT_TRUE(WaitForSingleObjectPumpingMessages(done, 10000));
    EXPECT_FALSE(succeeded);
    EXPECT_TRUE(Bytes(false) == values && Bytes(true) == edited);
    // It would have been read last, and the screen shows it.
    EXPECT_TRUE(session->GetModel().GetCommunicationService()->GetObserver()->IsReadNeeded(kLoopCurrent));

    actuator->Behave();
    EXPECT_TRUE(session->Upload());
    // The upload fills the values under the working copy, so the unapplied tag still covers the
    // new one. Discarding the copy uncovers what the actuator has sent.
    EXPECT_EQ(Value(kValveTag), u"NOT YET");
    DataSet().GetBufferAdministration()->DiscardWorkingCopy();
    EXPECT_EQ(Value(kValveTag), u"MOV-101");
}

TEST_F(ActuatorSession, ADownloadToAnotherActuatorLeavesNothingOfTheFormerOne) {
    constexpr int32_t kOpeningTime = 114;
    const auto isKnown = [this](int32_t id) { return DataSet().GetPrimitiveParameter(id)->IsValid(); };
    ASSERT_TRUE(session->Upload());
    const std::u16string former = Value(kActuatorNumber);
    Misbehaviour sameType{.command = 0, .data = actuator->Execute(0).data};
    // One changed byte of the identity makes it another actuator of the same type: the data set
    // may be written to it, but what was read from the former one no longer holds.
    ++sameType.data->at(11);
    Misbehaviour ownNumber{.command = 161, .data = actuator->Execute(161).data};
    ownNumber.data->at(26) = 'X';
    actuator->Misbehave(sameType);
    actuator->Misbehave(ownNumber);
    // The first reply to 160 is a byte short and can't be used; later ones are whole. So the
    // opening time, which comes with 160, is unknown after one download and known after the next.
    actuator->Misbehave({.command = 160, .times = 1, .extraBytes = -1});

    session->Disconnect();
    EXPECT_TRUE(session->Download());
    EXPECT_EQ(Value(kActuatorNumber), u"X" + former.substr(1));
    EXPECT_FALSE(isKnown(kOpeningTime));
    EXPECT_TRUE(isKnown(kBreakoutTorque));  // it came back with the same reply, but was written
    EXPECT_TRUE(session->Download());
    EXPECT_TRUE(isKnown(kOpeningTime));

    // What stays as the actuator has it is told, too.
    actuator->Behave();
    // 142 sets the motor protection, which a download doesn't write, so actuator and data set now
    // differ in it. The short reply hides that from the first download; the second reads and tells
    // it, and the third finds nothing that differs.
    actuator->Execute(142, {1});
    actuator->Misbehave({.command = 160, .times = 1, .extraBytes = -1});
    EXPECT_TRUE(session->Download());
    TakeOutput();
    EXPECT_TRUE(session->Download());
    EXPECT_THAT(
        TakeOutput(),
        HasSubstr("a download does not write it. This concerns \"Motor protection in an emergency\". "));
    EXPECT_TRUE(session->Download());
    EXPECT_THAT(TakeOutput(), testing::Not(HasSubstr("does not write")));
}

// One with SIL functions has no travel timer, so a download of its data set leaves that of another one alone.
TEST_F(ActuatorSession, ADownloadNamesASettingThatTheFormerActuatorLacked) {
    // Bit 0x20 in byte 28 of the reply to 159 stands for the SIL functions here, so the uploaded
    // data set has no travel timer.
    Misbehaviour withSil{.command = 159, .data = actuator->Execute(159).data};
    withSil.data->at(28) |= 0x20;
    actuator->Misbehave(withSil);
    ASSERT_TRUE(session->Upload());
    actuator->Behave();
    Misbehaviour another{.command = 0, .data = actuator->Execute(0).data};
    ++another.data->at(11);
    actuator->Misbehave(another);
    const auto isNamed = [this] {
        session->Disconnect();
        TakeOutput();
        EXPECT_TRUE(session->Download());
        return TakeOutput().find("This concerns \"Travel timer\".") != std::string::npos;
    };
    // Bit 1 of the first byte is the timer. The shift binds tighter than the &, so 0x02 gives 1
    // and 0x01 gives 0. Writing 1 minus that turns it round, so the actuator no longer has the
    // value it began with.
    const uint8_t timer = actuator->Execute(160).data.at(0) >> 1 & 1;
    actuator->Execute(137, {static_cast<uint8_t>(1 - timer)});
    EXPECT_TRUE(isNamed());
    EXPECT_FALSE(isNamed()) << "the data set has it now";
}

// Something happens while the DTM waits for a busy actuator.
struct EventfulClock : ManualClock {
    void Sleep(uint32_t milliseconds) const override {
        ManualClock::Sleep(milliseconds);
        // A pause of exactly 200 is the one taken for a busy actuator; other sleeps pass without
        // the event. If that pause changed, happen would not run any more. It runs on the thread
        // that sleeps, in the middle of its work.
        if (happen && milliseconds == 200) happen();
    }
    std::function<void()> happen;
};

// The connection ends, and another actuator has the address from then on.
class ReplacedActuator : public ActuatorSession {
  protected:
    // Swaps the polling addresses: 1 minus the address makes 0 into 1 and 1 into 0, so each must
    // be one of these. A second call swaps them back. What the other actuator got until then is
    // dropped, so whatever it holds later came after the swap.
    void Replace() {
        access.Abort();
        for (SimulatedActuator* const each : {actuator.get(), other.get()})
            each->Execute(6, {static_cast<uint8_t>(1 - each->GetPollingAddress()), 1});
        other->TakeCommands();
    }

    // The order of these members matters: the session goes on using the frame and the clock, so it
    // is made after them and ends before them.
    const std::shared_ptr<SimulatedActuator> other = std::make_shared<SimulatedActuator>(uint8_t{1});
    CConsoleFrame plant{console, MakeObject<SimulatedChannel>(SimulatedLine{actuator, other})};
    EventfulClock clock;
    Session plantSession{plant, 0, clock};
    CHartAccessSynchron& access = plantSession.GetAccess();
};

// It happens while the actuator is busy, with a command or with the status that is read after one. Somebody
// else may have connected to the other one before the transfer goes on.
TEST_F(ReplacedActuator, GetsNothingOfATransferAndAddsNothingToIt) {
    const auto connectElsewhere = [&] {
        std::thread([&] {
            if (!access.ObtainOwnership(0)) return;  // the actuator is still being identified
            access.Connect();
            access.ReleaseOwnership();
        }).join();
    };
    const auto readOnlineValues = [this] {
        bool isConsistent = false;
        plantSession.Do([&] {
            isConsistent =
                plantSession.GetModel().GetOnlineConsistencyService()->CreateConsistentOnlineDataSet();
        });
        return isConsistent;
    };
    const std::function<bool()> transfers[] = {[this] { return plantSession.Upload(); },
                                               [this] { return plantSession.Download(); }, readOnlineValues};

    int happened = 0;
    for (const std::function<bool()>& transfer : transfers) {
        // A first run without faults shows which commands this transfer sends; each of them is
        // then struck in four ways.
        actuator->TakeCommands();
        ASSERT_TRUE(transfer()) << output.str();
        for (const uint8_t command : actuator->TakeCommands()) {
            for (const bool isWithStatus : {false, true}) {
                for (const bool isTaken : {false, true}) {
                    SCOPED_TRACE(testing::Message()
                                 << "command " << int{command} << ", " << isWithStatus << isTaken);
                    // With the status flag in its reply the command itself gets through, and the
                    // DTM reads 48 after it; that one is then busy.
                    const uint8_t busy = isWithStatus ? 48 : command;
                    actuator->Misbehave({.command = busy, .times = 1, .responseCode = ResponseCode::Busy});
                    actuator->Misbehave(
                        {.command = command,
                         .deviceStatus = isWithStatus ? DeviceStatus::MoreStatusAvailable : uint8_t{0}});
                    bool hasHappened = false;
                    clock.happen = [&] {
                        // The transfer may pause several times. Only the first pause may swap the
                        // actuators, as a second swap would undo the first.
                        if (std::exchange(hasHappened, true)) return;
                        Replace();
                        if (isTaken) connectElsewhere();
                    };
                    const bool succeeded = transfer();
                    EXPECT_NE(succeeded, hasHappened);
                    EXPECT_THAT(other->TakeCommands(), testing::IsEmpty());
                    actuator->Behave();
                    if (!hasHappened) continue;
                    // Gives the actuator its address back for the next round.
                    Replace();
                    ++happened;
                }
            }
        }
    }
    // Rounds without an event pass as well, so the count proves that it took place often enough.
    // An upload of 14 commands, as in the first test, makes 14 times 4, that is 56 rounds.
    EXPECT_GT(happened, 100);
}

// The date shares its command with the tag.
TEST_F(ReplacedActuator, GetsNoValueThatAnotherOneHasSent) {
    constexpr int32_t kTag = 2, kDescriptor = 206, kDate = 207;
    struct Observer : IParameterObserver {
        void OnValueChanged(int32_t, MemoryKind) override {}
        void OnRawValueSet(int32_t, MemoryKind) override {
            // The function is taken out before it runs, so it runs once, even if the swap itself
            // sets the status again. An empty replace shows afterwards that the swap took place.
            if (replace) std::exchange(replace, nullptr)();
        }
        std::function<void()> replace;
    } observer;
    IVirtualMemory& online = plantSession.GetMemory(MemoryKind::Online);
    // The status comes with each reply, so the swap falls into the handling of the reply that the
    // first actuator has sent.
    online.GetPrimitiveParameter(StandardHartParameter::DeviceStatus)->AddObserver(&observer);
    observer.replace = [this] { Replace(), access.Connect(); };
    actuator->Execute(155, {20});  // changes the status that comes with the next reply
    other->Execute(18, wire::Bytes(21));
    plantSession.Do([&] { plantSession.GetModel().GetCommunicationService()->ReadParameter(kDate); });
    EXPECT_FALSE(observer.replace);

    std::u16string error;
    online.GetPrimitiveParameter(kTag)->SetFromEngineeringValue(u"V-102", error);
    online.GetBufferAdministration()->CommitWorkingCopy();
    plantSession.Do(
        [&] { EXPECT_TRUE(plantSession.GetModel().GetCommunicationService()->WriteParameter(kTag, false)); });
    // 18 writes tag, descriptor and date together, so 13 first fetches the two that weren't
    // entered. They have to come from the actuator that is now on the line, not from the earlier
    // reply.
    EXPECT_THAT(other->TakeCommands(), ElementsAre(13, 18));
    EXPECT_NE(online.GetPrimitiveParameter(kDescriptor)->GetDisplayValue(), u"ISOLATING VALVE");
}

// "Apply" sends what is an edit, and nothing else.
TEST_F(ActuatorSession, OnlineEditsStayEditsOverWhatTheDeviceSends) {
    IDeviceModel& model = session->GetModel();
    const std::pair<const char*, std::function<void()>> reads[] = {
        {"a value", [&] { model.GetCommunicationService()->ReadParameter(kValveTag); }},
        {"all that others depend on",
         [&] { model.GetOnlineConsistencyService()->CreateConsistentOnlineDataSet(); }},
        {"a value that the device refuses",
         [&] {
             actuator->Misbehave({.responseCode = ResponseCode::UpdateFailure});
             model.GetCommunicationService()->ReadParameter(kValveTag);
         }},
    };
    IVirtualMemory& online = session->GetMemory(MemoryKind::Online);
    const auto value = [&](int32_t id) { return online.GetPrimitiveParameter(id)->GetDisplayValue(); };
    std::u16string error;
    ASSERT_TRUE(online.GetPrimitiveParameter(kBreakoutTorque)->SetFromEngineeringValue(u"55", error));
    ASSERT_TRUE(online.GetPrimitiveParameter(kLongTag)->SetFromEngineeringValue(u"Bypass", error));
    for (const auto& [what, read] : reads) {
        SCOPED_TRACE(what);
        session->Do(read);
        EXPECT_EQ(value(kBreakoutTorque), u"55");
        EXPECT_EQ(value(kLongTag), u"Bypass");
        EXPECT_THAT(online.GetModifiedParameterIds(), ElementsAre(kBreakoutTorque, kLongTag));
    }
    online.GetBufferAdministration()->DiscardWorkingCopy();
    // 90 is what the reads have brought under the edit; the initial value would be 40.
    EXPECT_EQ(value(kBreakoutTorque), u"90");
}

// Commands 18 and 6 carry more than one value: tag, descriptor and date; polling address and loop-current
// mode.
TEST_F(ActuatorSession, AnOnlineWriteChangesOnlyWhatWasEntered) {
    constexpr int32_t kPollingAddress = 1, kTag = 2, kLoopCurrentMode = 168, kDescriptor = 206, kDate = 207;
    using Edits = std::vector<std::pair<int32_t, std::u16string>>;
    IVirtualMemory& online = session->GetMemory(MemoryKind::Online);
    IParameterBufferAdministration& buffers = *online.GetBufferAdministration();
    const auto disconnect = [this] { session->Disconnect(); };
    Edits expected = {{kTag, u"FV-101"},
                      {kDescriptor, u"ISOLATING VALVE"},
                      {kDate, u"2024-03-05"},
                      {kLoopCurrentMode, u"1"}};
    // The DTM first reads the old date; then the day changes behind its back. A write from memory
    // would put the old day back. The date starts at byte 18 because 6 bytes of tag and 12 of
    // descriptor come before it.
    const auto changeAtTheDevice = [&] {
        session->Do([&] { session->GetModel().GetCommunicationService()->ReadParameter(kDate); });
        wire::Bytes data = actuator->Execute(13).data;
        data.at(18) = 24;  // the day
        actuator->Execute(18, data);
        expected.at(2).second = u"2024-03-24";
    };
    // Afterwards the online memory holds OLD as a committed value that the actuator never sent. It
    // must not go out with the tag.
    const auto copyOldDataSet = [&] {
        Enter(kDescriptor, u"OLD");
        Apply();
        buffers.CopyIn(*DataSet().GetBuffer(false));
        buffers.CommitWorkingCopy();
    };
    // Each write reads first and fills up its command from that reply. With two edits the second
    // 13 already returns the V-105 of the first 18, so the second 18 doesn't undo it. The polling
    // address goes the same way with 7 and 6.
    const struct {
        const char* what;
        std::function<void()> before;
        Edits edits;
        std::vector<uint8_t> commands;
    } cases[] = {
        {"nothing is known", disconnect, {{kTag, u"V-102"}}, {13, 18}},
        {"somebody else has changed it since it was read", changeAtTheDevice, {{kTag, u"V-103"}}, {13, 18}},
        {"it may be another device", disconnect, {{kDescriptor, u"BYPASS"}}, {13, 18}},
        {"several at once", disconnect, {{kTag, u"V-105"}, {kDescriptor, u"DRAIN"}}, {13, 18, 13, 18}},
        {"the data set was copied over it", copyOldDataSet, {{kTag, u"V-106"}}, {13, 18}},
        {"another command", [] {}, {{kPollingAddress, u"0"}}, {7, 6}},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.what);
        test.before();
        actuator->TakeCommands();
        std::u16string error;
        for (const auto& [id, text] : test.edits) {
            ASSERT_TRUE(online.GetPrimitiveParameter(id)->SetFromEngineeringValue(text, error));
            for (auto& value : expected)
                if (value.first == id) value.second = text;
        }
        buffers.CommitWorkingCopy();
        for (const auto& edit : test.edits)
            session->Do([&, id = edit.first] {
                EXPECT_TRUE(session->GetModel().GetCommunicationService()->WriteParameter(id, false));
            });
        EXPECT_EQ(actuator->TakeCommands(), test.commands);
        // Fetches everything from the actuator, so the comparison sees what it really holds and
        // not what the online memory believes.
        ASSERT_TRUE(session->Upload());
        for (const auto& [id, text] : expected)
            EXPECT_EQ(Value(id), text) << id;
    }

    // What would go along can't be read: better no write than one that empties it.
    disconnect();
    actuator->TakeCommands();
    actuator->Misbehave({.command = 13, .responseCode = 16});
    session->Do([&] { session->GetModel().GetCommunicationService()->WriteParameter(kTag, false); });
    EXPECT_THAT(actuator->TakeCommands(), ElementsAre(13));
    EXPECT_THAT(TakeOutput(), HasSubstr("could not be written"));
}

// What the actuator didn't send may be from a former one, also years later.
TEST_F(ActuatorSession, AStoredDataSetComesBackUnchanged) {
    const auto isKnown = [this] { return DataSet().GetPrimitiveParameter(kActuatorNumber)->IsValid(); };
    ASSERT_TRUE(session->Upload());
    const std::u16string whole = Persistence().WriteToXML();
    actuator->Misbehave({.command = 161, .responseCode = 16});
    ASSERT_TRUE(session->Upload());
    Enter(kBreakoutTorque, u"55");
    Apply();
    const std::u16string saved = Persistence().WriteToXML();
    const std::u16string values = Bytes(false);
    session = std::make_unique<Session>(frame);
    // The fresh data set must differ, or the equality after loading would prove nothing.
    ASSERT_NE(Bytes(false), values);
    Persistence().ReadFromXML(saved);
    EXPECT_EQ(Bytes(false), values);
    EXPECT_EQ(Value(kBreakoutTorque), u"55");
    EXPECT_FALSE(isKnown());
    EXPECT_EQ(Persistence().WriteToXML(), saved);
    Persistence().ReadFromXML(whole);
    EXPECT_TRUE(isKnown());
}

std::string SaveAgain(CPersistenceManager& dataSet) {
    const auto storage = MakeObject<Storage>();
    dataSet.Save(storage, true);
    return storage->Bytes();
}

// The device model's text alone, as the program kept it before there were streams.
TEST_F(ActuatorSession, TheFirstStoredDataSetsLoadFromStreamsOfEveryVersion) {
    const std::u16string first = text::FromUtf8(
        files::ReadFile(text::FromUtf8(PROJECT_DATA "/../tests/run/DataSetOfTheFirstProgram.xml")).bytes);
    const std::string type = Text(
        u"<fdt:DtmDeviceType xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
        u"<fdt:VersionInformation name='Pravant HART'/></fdt:DtmDeviceType>");
    const std::string address = Text(
        u"<BusInformation xmlns='x-schema:DTMParameterSchema.xml'><SlaveAddress slaveAddress='7'/>"
        u"</BusInformation>");
    const std::string tagAndAddress = Text(u"V-7") + address;
    const std::string texts = tagAndAddress + Text(first);
    const std::string noState = U32(0), notModified = U32(0), noItems = U32(0);
    // The first stream has no header. Then each version puts one more number between the type and
    // the texts: none with 1, the state with 2, the mark of modification with 3, the count of
    // items with 4. A reader that took one too many or too few would look for the tag at the wrong
    // place.
    for (const std::string& stream : {
             type + texts,
             Header(1, 3) + type + texts,
             Header(2, 3) + type + noState + texts,
             Header(3, 3) + type + noState + notModified + texts,
             Header(4, 3) + type + noState + notModified + noItems + texts,
         }) {
        session = std::make_unique<Session>(frame, 0, meter, MakeObject<Storage>(stream));
        EXPECT_EQ(Value(kValveTag), u"MOV-101");
        EXPECT_EQ(Value(kPartialStroke), u"20");
        EXPECT_EQ(Value(kBreakoutTorque), u"90");
        EXPECT_EQ(Persistence().WriteToXML(), CStringUtilities::ReplaceFirst(first, u"\r", u""));
    }
    EXPECT_EQ(TakeOutput(), "");

    // A damaged one is told, and nothing of it is taken.
    const std::string last = SaveAgain(session->GetDataSet());
    // The tag V-8 is whole and stands before the text that is cut in half. If loading took over
    // part by part, it would show in the save below, which has to equal the one from before.
    const std::string damaged =
        Header(1, 3) + type + Text(u"V-8") + address + Text(first.substr(0, first.size() / 2));
    EXPECT_ANY_THROW(session->GetDataSet().Load(MakeObject<Storage>(damaged)));
    EXPECT_THAT(TakeOutput(), HasSubstr("damaged"));
    session->GetDataSet().Publish(false, false);
    EXPECT_TRUE(SaveAgain(session->GetDataSet()) == last);
}

TEST_F(ActuatorSession, ADataSetIsModifiedWhileItDiffersFromWhatWasStored) {
    ASSERT_TRUE(session->Upload());
    const auto publish = [this](bool force) {
        session->GetDataSet().Publish(false, force);
        return SaveAgain(session->GetDataSet());
    };
    const auto changeAtActuator = [this](uint8_t travel) { actuator->Execute(155, {travel}); };
    const auto edit = [this](const char16_t* travel) {
        Enter(kPartialStroke, travel);
        Apply();
    };
    // The cases build on each other, so their order counts. "The next one does" is a change only
    // because the upload before it went without the reply to 161. The travel is 20 after the first
    // upload and stays so when the failed one misses the 30; the edits then make it 40, 50 and
    // back to 40, then 60, then 70 and back to 60. In the last of these the stored text has the
    // 70, so going back to 60 is a change.
    const struct {
        const char* what;
        std::function<void()> happens;
        bool isModified;
    } cases[] = {
        {"nothing", [] {}, false},
        {"an upload brings a new value", [&] { changeAtActuator(20), session->Upload(); }, true},
        {"an upload brings the same values", [&] { session->Upload(); }, false},
        {"an upload doesn't bring all of them",
         [&] {
             actuator->Misbehave({.command = 161, .times = 1, .responseCode = 16});
             session->Upload();
         },
         true},
        {"the next one does", [&] { session->Upload(); }, true},
        {"an upload fails",
         [&] {
             changeAtActuator(30);
             actuator->Misbehave({.command = 13, .times = 1, .losesConnection = true});
             session->Upload();
         },
         false},
        {"the user looks at the actuator",
         [&] {
             session->Do(
                 [&] { session->GetModel().GetCommunicationService()->ReadParameter(kPartialStroke); });
         },
         false},
        {"an edit", [&] { edit(u"40"); }, true},
        {"an edit that is taken back", [&] { edit(u"50"), edit(u"40"); }, false},
        {"an edit while the text is being stored",
         [&] { Persistence().ResetModified(), edit(u"60"), Persistence().WriteToXML(); }, true},
        {"an edit that the stored text has is taken back",
         [&] { Persistence().ResetModified(), edit(u"70"), Persistence().WriteToXML(), edit(u"60"); }, true},
        {"the text is loaded again", [&] { Persistence().ReadFromXML(Persistence().WriteToXML()); }, false},
    };
    for (const auto& [what, happens, isModified] : cases) {
        const std::string before = publish(true);
        happens();
        // Either sign counts: the mark of the device model, or saved bytes that differ from those
        // before the event. The forced publish at the start of each round sets the state to
        // compare with.
        EXPECT_EQ(Persistence().IsModified() || publish(false) != before, isModified) << what;
    }
}

TEST_F(ActuatorSession, AnOlderDataSetGetsTheInitialValuesOfWhatItLacks) {
    const auto load = [&] {
        Persistence().ReadFromXML(
            u"<DeviceModel version='1'>"
            u"<OnlineData>00</OnlineData><OfflineData>00</OfflineData></DeviceModel>");
        // Shows before each way of changing a value that the torque is lacking. The first change,
        // be it an edit or bytes from the device, then fills in the initial 40.
        EXPECT_ANY_THROW(Value(kBreakoutTorque));
    };
    load();
    Enter(kPartialStroke, u"20");
    EXPECT_EQ(Value(kBreakoutTorque), u"40");
    load();
    const uint8_t travel = 20;  // from the device
    DataSet().SetValueBytes(kPartialStroke, {&travel, 1});
    EXPECT_EQ(Value(kBreakoutTorque), u"40");
}

}  // namespace
