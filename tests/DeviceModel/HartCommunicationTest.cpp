// Parameters go up and down, and a device that misbehaves never passes for one that obeyed.
#include "DeviceModel/HartDevice.h"
#include "DeviceModel/hart/AutoHARTAccessRelease.h"
#include "foundation/Guards.h"
#include "foundation/LanguageSupport.h"
#include "support/GlobalLog.h"

namespace {

using HartCommunication = HartDevice;
using HartCommunicationThreads = HartDevice;
using testing::AllOf;
using testing::Each;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

// Gives the count together with the text looked for, so that a failed comparison explains itself.
std::string Count(const std::string& text, std::string_view part) {
    int count = 0;
    for (size_t at = text.find(part); at != text.npos; at = text.find(part, at + 1))
        ++count;
    return std::to_string(count) + " x " + std::string(part);
}

// Follows one read from end to end: the method before it, the exchange for the unit, the exchange
// for the value, the method after it. The journal holds all of this in one order, which the list
// below compares.
TEST_F(HartCommunication, AReadBringsUnitAndValueBetweenItsMethods) {
    CPrimitiveParameter& pressure = Create(10, DataType::UInt16);
    pressure.SetUnitParameter(&Create(11));
    pressure.SetPreReadAction(1);
    pressure.SetPostReadAction(2);
    AddCommand(1, {}, {10});
    AddCommand(2, {}, {11});
    // An answer is made of data, response code and device status. The status 0x40 ends up in
    // parameter 0, which is why each reply also raises an event for 0.
    answer = [](int command, auto&) { return Answer{command == 1 ? u"1234" : u"07", 0, 0x40}; };

    service.ReadParameter(10);
    EXPECT_EQ(Value(10), 0x1234u);
    EXPECT_EQ(Value(11), 7u);
    EXPECT_EQ(Value(0), 0x40u);
    const std::string info = "' commandTransaction='0' responseCode='0' responseCodeType='0' ";
    // Single quotes let the expected texts below do without escapes.
    Entries entries = journal.Take();
    for (std::string& entry : entries)
        std::ranges::replace(entry, '"', '\'');
    // The controls are told that communication is over before the response code is passed on, and
    // the unit's exchange is closed before that of the value begins.
    EXPECT_THAT(entries, ElementsAre("method 1",                                //
                                     "note 1 <DTMInfo isCommunicating='1' />",  //
                                     "command 2 ",                              //
                                     "event 100 0", "event 100 11",             //
                                     "note 1 <DTMInfo isCommunicating='0' />",  //
                                     HasSubstr("<ResponseCodeInfo commandNumber='2" + info),
                                     "note 1 <DTMInfo isCommunicating='1' />",  //
                                     "command 1 ",                              //
                                     "event 100 0", "event 100 10",             //
                                     "note 1 <DTMInfo isCommunicating='0' />",  //
                                     HasSubstr("<ResponseCodeInfo commandNumber='1" + info), "method 2"));
}

TEST_F(HartCommunication, AWriteReadsBackWhatDependsOnItWithEachCommandOnce) {
    CPrimitiveParameter& range = Create(10, DataType::UInt16);
    // The dependents are added with 22 first. Were they read back in that order, command 4 would
    // come before command 3.
    for (const int32_t id : {22, 21, 20})
        range.AddDependentParameter(&Create(id));
    memory.GetPrimitiveParameter(20)->SetUnitParameter(&Create(30));  // units aren't read back
    range.SetPreWriteAction(1);
    range.SetPostWriteAction(2);
    range.GetValueWrapper()->SetUInt(500);
    AddCommand(35, {10}, {10});
    AddCommand(3, {}, {20, 21});
    AddCommand(4, {}, {22});
    AddCommand(5, {}, {30});
    // The write is answered with its own data, which has the length that command 35 expects.
    answer = [](int command, auto& data) {
        return Answer{command == 3 ? u"0102" : command == 4 ? u"03" : data, 0, 0};
    };
    journal.Take();

    // 500 is 0x01F4. Method 2 runs before anything is read back, and command 3 is sent once
    // although it brings two dependents.
    EXPECT_TRUE(service.WriteParameter(10, true));
    EXPECT_THAT(TakeWithout({"note", "event"}),
                ElementsAre("method 1", "command 35 01F4", "modified in device", "method 2", "command 3 ",
                            "command 4 "));

    // A write that arrives as a request includes the read-back, like a direct call with true.
    EXPECT_TRUE(service.HandleCommunicationRequest({CCommunicationRequest::Kind::Write, 10}));
    EXPECT_THAT(Take("command"), ElementsAre("command 35 01F4", "command 3 ", "command 4 "));
    service.WriteParameter(10, false);
    EXPECT_THAT(Take("command"), ElementsAre("command 35 01F4"));
}

TEST_F(HartCommunication, AReadBackLeavesWhatTheUserEntered) {
    CEnumParameter& dependent = *factory.CreateEnumParameter(11, u"dependent", DataType::Enum8);
    // Only 7 is an entry, yet the 5 from the device is stored: the entries bind the user and not
    // the device.
    dependent.AddEnumValue(7, u"", u"");
    Create(10).AddDependentParameter(&dependent);
    AddCommand(6, {10}, {10});
    AddCommand(1, {}, {11});
    answer = [](int command, auto& data) { return Answer{command == 1 ? u"05" : data, 0, 0}; };
    service.WriteParameter(10, true);
    EXPECT_EQ(Value(11), 5u);

    std::u16string error;
    // Now the value is the user's. The read-back brings 05 again and must not overwrite the 7.
    EXPECT_TRUE(dependent.SetFromEngineeringValue(u"7", error));
    service.WriteParameter(10, true);
    EXPECT_EQ(Value(11), 7u);
}

TEST_F(HartCommunication, OnlyParametersThatMayTravelDo) {
    struct Case {
        Handling handling;
        bool visible, openBreakout;
        Entries transfers;
    };
    const std::string read = "command 1 ";
    const std::string write = "command 6 00";
    // An invisible parameter doesn't travel at all, whatever else is set. The open breakout
    // setting allows a write in spite of Handling::None, but no read.
    const Case cases[] = {
        {Handling::ReadWrite, true, false, {read, write}},
        {Handling::Read, true, false, {read}},
        {Handling::Write, true, false, {write}},
        {Handling::None, true, false, {}},
        {Handling::None, true, true, {write}},
        {Handling::ReadWrite, false, true, {}},
    };
    CPrimitiveParameter& parameter = Create(10);
    AddCommand(6, {10}, {10});
    AddCommand(1, {}, {10});
    answer = [](int, auto&) { return Answer{u"00", 0, 0}; };
    for (const Case& test : cases) {
        parameter.SetHandling(test.handling);
        parameter.SetVisible(test.visible);
        parameter.SetOpenBreakoutSetting(test.openBreakout);
        // Marked as read beforehand, so that the check below shows whether the mark was taken
        // back.
        service.GetObserver()->MarkParameterRead(10);
        service.ReadParameter(10);
        // The mark goes even if the read was skipped; otherwise it would hold back later reads.
        EXPECT_TRUE(service.GetObserver()->IsReadNeeded(10));
        // A write that is skipped counts as done and doesn't report a failure.
        EXPECT_TRUE(service.WriteParameter(10, false));
        EXPECT_EQ(Take("command"), test.transfers)
            << static_cast<int32_t>(test.handling) << test.visible << test.openBreakout;
    }
}

// Sorts the replies to a write into accepted, refused and failed, and lists what each sets off.
// "modified in device" has to appear wherever the device may have changed, not just where the
// write succeeded.
TEST_F(HartCommunication, OnlyAnAcceptedWriteCountsAsOne) {
    struct Case {
        const char* what;
        Answer reply;
        std::string result;
        Entries consequences;  // beside exchanges and notes
    };
    const std::string failed = "error ##ERROR_WRITING_PARAM";
    // Method 2 runs after a clean success only, not after a warning. A refusal is returned as
    // false with a stop box, whereas a lost, short or permanently busy exchange throws. The short
    // reply still counts as a modification: the device did answer, so it may have carried out the
    // write.
    const Case cases[] = {
        {"done", {u"0005", 0, 0}, "accepted", {"modified in device", "method 2"}},
        {"done with a warning", {u"0005", 8, 0}, "accepted", {"information box", "modified in device"}},
        {"done with a data warning", {u"0005", 4, 0}, "accepted", {"modified in device"}},
        {"write protected", {u"", 7, 0}, "refused", {"stop box"}},
        {"a code that the command doesn't have", {u"", 99, 0}, "refused", {"stop box"}},
        {"lost on the bus",
         {u"", 130, 0, true},
         "563 Communication status 130",
         {"error ##HART_REQUEST_GARBLED", failed}},
        {"a short reply",
         {u"05", 0, 0},
         "Length of data received from device does not match the expected data length",
         {"error ##COMMUNICATION_SERVICE_RESULT_UNKNOWN", "modified in device", failed}},
        {"always busy",
         {u"", 32, 0},
         "##COMMUNICATION_HART_RETRIES_EXCEEDED",
         {"error ##COMMUNICATION_HART_RETRIES_EXCEEDED", failed}},
    };
    Create(10, DataType::UInt16).SetPostWriteAction(2);
    AddCommand(6, {10}, {10});
    for (const Case& test : cases) {
        SCOPED_TRACE(test.what);
        answer = [&](int, auto&) { return test.reply; };
        std::string result;
        try {
            result = service.WriteParameter(10, false) ? "accepted" : "refused";
        } catch (const CBaseException& error) {
            // An error without a code of its own is compared by its message, the others by code
            // and detail.
            result = error.GetErrorCode() == ErrorCode::NotSpecified
                         ? text::ToUtf8(error.GetMessage())
                         : std::to_string(error.GetErrorCode()) + " " + text::ToUtf8(error.GetDetail());
        }
        EXPECT_EQ(result, test.result);
        EXPECT_EQ(TakeWithout({"command", "event", "wait", "note"}), test.consequences);
        if (test.result == "refused") {
            // The same refusal has to come through when the write arrives as a request.
            EXPECT_FALSE(service.HandleCommunicationRequest({CCommunicationRequest::Kind::Write, 10}));
        }
        journal.Take();
        // Whatever the outcome was, the device can be taken again afterwards, and it is given back
        // for the next case.
        EXPECT_TRUE(access.ObtainOwnership(0));
        access.ReleaseOwnership();
    }
}

// The first part recovers after three busy replies, the second never does. Both check that the
// waiting stays out of the user's sight until the attempts run out.
TEST_F(HartCommunication, ABusyDeviceIsAskedTwelveTimesAndReportedOnce) {
    Create(10);
    Create(20);
    AddCommand(1, {}, {10});
    AddCommand(48, {}, {20});
    int busy = 3;
    answer = [&](int command, auto&) {
        if (command == 48) return Answer{u"01", 0, 0x10};
        // Starting at 3, the counter gives three busy replies (2, 1, 0) and then the value.
        return --busy >= 0 ? Answer{u"", 32, 0x10} : Answer{u"2A", 0, 0};
    };
    const std::string log = LoggedBy([&] { EXPECT_TRUE(service.ExecuteCommand({1, 0}).Succeeded()); });
    EXPECT_EQ(Value(10), 42u);
    EXPECT_EQ(Count(log, "Transaction 0 failed because the device is busy"),
              "3 x Transaction 0 failed because the device is busy");
    EXPECT_EQ(Count(log, "Retry of communication successful"), "1 x Retry of communication successful");
    EXPECT_THAT(Take("wait"), ElementsAre("wait 200", "wait 200", "wait 200"));

    for (int round = 0; round < 2; ++round) {  // no count is left over
        // Far more than will be asked, so what is missing from 1000 afterwards is the number of
        // attempts.
        busy = 1000;
        EXPECT_EQ(service.ExecuteCommand({1, 0}).code, 32);
        EXPECT_EQ(busy, 1000 - 12);
        const Entries entries = journal.Take();
        // Twelve attempts have eleven pauses between them; there is none after the last.
        EXPECT_EQ(std::ranges::count(entries, "wait 200"), 11);
        // All twelve busy replies carry the status 0x10 that calls for command 48, but it is sent
        // once.
        EXPECT_EQ(std::ranges::count(entries, "command 48 "), 1);
        EXPECT_EQ(std::ranges::count(entries, "error ##COMMUNICATION_HART_RETRIES_EXCEEDED"), 1);
    }
    EXPECT_FALSE(IsValid(10));
    // ExecuteCommand returned the busy code above; ReadParameter turns the same outcome into an
    // exception.
    EXPECT_THROW(service.ReadParameter(10), CBaseException);
}

TEST_F(HartCommunication, TheStatusReachesControlsAndUser) {
    Create(10);
    Create(20);
    AddCommand(1, {}, {10});
    AddCommand(48, {}, {20});
    // The reply of command 48 has the status 0x10 as well. It must not set off another command 48,
    // or the exchange would never end.
    answer = [](int command, auto&) { return Answer{u"01", command == 48 ? 0 : 7, 0x10}; };
    const auto run = [this] {
        service.ExecuteCommand({1, 0});
        Entries entries = TakeWithout({"event", "note 1 "});
        // Cuts each note behind the command number, the part that matters here; entries without
        // that text stay whole.
        for (std::string& entry : entries)
            entry = entry.substr(0, entry.find(" commandTransaction"));
        return entries;
    };
    const std::string info = "note 551 <ResponseCodeInfo commandNumber=";
    // Command 48 is sent after command 1 but reported before it, as it is carried out within that
    // exchange.
    EXPECT_THAT(run(), ElementsAre("command 1 ", "command 48 ", info + "\"48\"", info + "\"1\"", "stop box"));
    service.SetCommand48Supported(false);
    EXPECT_THAT(run(), ElementsAre("command 1 ", info + "\"1\"", "stop box"));
    // Suppression takes away the notes about response codes, the box and the log of command 48,
    // but not the exchange itself.
    service.SetResponseCodeHandlingSuppressed(true);
    EXPECT_THAT(run(), ElementsAre("command 1 "));
    answer = [](int, auto&) { return Answer{u"", 130, 0, true}; };
    // Still suppressed: a communication error is passed on to the controls all the same, without
    // telling the user.
    EXPECT_THAT(run(), ElementsAre("command 1 ", "note 550 130"));
    EXPECT_FALSE(IsValid(10));
}

// An open page asks every two seconds.
TEST_F(HartCommunication, WhatNobodyAskedForIsToldOnceUntilItSucceeds) {
    GetLanguageSupport()->AddText(u"HART_COMMUNICATION_SERVICE_RESPONSE_CODE_MESSAGE", u"%s: %s");
    Create(10);
    Create(20);
    AddCommand(1, {}, {10});
    AddCommand(48, {}, {20});
    const Answer fine = {u"01", 0, 0};
    const std::string unread = "error ##COMMUNICATION_SERVICE_ERROR_READING_PARAM";
    const struct {
        const char* what;
        Answer reply, additionalStatus;
        Entries told;
    } cases[] = {
        {"refused", {u"", 7, 0}, fine, {"stop box"}},
        {"refused for another reason", {u"", 3, 0}, fine, {"stop box"}},
        {"no values", {u"", 0, 0}, fine, {"stop box"}},
        {"the additional status is refused", {u"01", 0, 0x10}, {u"", 7, 0}, {"stop box"}},
        {"garbled", {u"", 130, 0, true}, fine, {"error ##HART_REQUEST_GARBLED", unread}},
        {"busy", {u"", 32, 0}, fine, {"error ##COMMUNICATION_HART_RETRIES_EXCEEDED", unread}},
    };
    const auto read = [this] {
        // Some of these reads throw. The outcome is dropped here, because only what reached the
        // user is compared.
        static_cast<void>(HoldErrors(u"", [this] { service.ReadParameter(10); }));
        return TakeWithout({"command", "event", "wait", "note"});
    };
    for (const auto& test : cases) {
        // The second round shows that the success at the end of the first makes the same failure
        // news again.
        for (int round = 0; round < 2; ++round) {
            SCOPED_TRACE(test.what);
            answer = [&](int command, auto&) { return command == 48 ? test.additionalStatus : test.reply; };
            EXPECT_EQ(read(), test.told);
            // The repeated failure isn't shown any more, but it still leaves its trace in the log.
            EXPECT_NE(LoggedBy([&] { EXPECT_THAT(read(), IsEmpty()); }).find("Level: 1"), std::string::npos);
            // A success for both commands, even with the status 0x10 set, ends the silence.
            answer = [&](int, auto&) { return Answer{u"01", 0, 0x10}; };
            EXPECT_THAT(read(), IsEmpty());
        }
    }
    answer = [&](int command, auto&) { return Answer{u"01", command == 48 ? 8 : 0, 0x10}; };
    EXPECT_THAT(read(), IsEmpty()) << "a warning about a status that comes with the next reply again";
    // The texts outlive this test, so they are removed before others run.
    GetLanguageSupport()->Clear();
}

TEST_F(HartCommunication, AFailedExchangeEndsCleanly) {
    Create(10);
    AddCommand(1, {}, {10});
    // A failed read has to take this mark back, or the value wouldn't be asked for again.
    service.GetObserver()->MarkParameterRead(10);
    dtm.channel->React(ChannelCall::Transaction, Reaction::Abort);
    EXPECT_THROW(service.ReadParameter(10), CBaseException);
    // No command is listed, as the channel aborts before the device is asked. The closing note
    // still follows the opening one, and it comes before the errors.
    EXPECT_THAT(journal.Take(), ElementsAre("note 1 <DTMInfo isCommunicating='1' />",
                                            "note 1 <DTMInfo isCommunicating='0' />", "event 100 10",
                                            "event 100 0",  // the device's status isn't known, either
                                            "error ##COMMUNICATION_SERVICE_ERROR_COMM_SYNC",
                                            "error ##COMMUNICATION_SERVICE_ERROR_READING_PARAM"));
    EXPECT_FALSE(IsValid(10));
    EXPECT_TRUE(service.GetObserver()->IsReadNeeded(10));

    // What carries no values does something, and perhaps did.
    AddCommand(42, {}, {});
    // Without values to read, the failure isn't reported as a failed read but as an unknown
    // result.
    EXPECT_THROW(service.ExecuteCommand({42, 0}), CBaseException);
    EXPECT_THAT(Take("error"), ElementsAre("error ##COMMUNICATION_SERVICE_RESULT_UNKNOWN"));

    CDataExchangeStatus status;
    EXPECT_THROW(service.ExecuteCommandUnchecked({1, 0}, status), CBaseException);
    EXPECT_THAT(Take("error"), ElementsAre("error ##DEVICE_COMMUNICATION_ERROR"));

    // A request that can't be built: nothing is sent, and the controls don't show "communicating" for ever.
    AddCommand(9, {77}, {});
    EXPECT_ANY_THROW(service.ExecuteCommand({9, 0}));
    EXPECT_THAT(journal.Take(), ElementsAre("note 1 <DTMInfo isCommunicating='1' />",
                                            "note 1 <DTMInfo isCommunicating='0' />"));

    // The answer now arrives before the call that asks for it has returned. This also shows that
    // the failures above left nothing behind that blocks a new exchange.
    dtm.channel->React(Reaction::AnswerInsideCall);
    answer = [](int, auto&) { return Answer{u"2A", 0, 0}; };
    service.ReadParameter(10);
    EXPECT_EQ(Value(10), 42u);
}

// 1000 is 0x03E8, and these two bytes stand before the data in both directions.
TEST_F(HartCommunication, CommandsAbove255TravelInCommand31) {
    Create(10).GetValueWrapper()->SetUInt(5);
    AddCommand(1000, {10}, {10});
    // The number has to be taken off before the values are read; otherwise parameter 10 would
    // become 0x03 instead of 6.
    answer = [](int, auto&) { return Answer{u"03E806", 0, 0}; };
    EXPECT_TRUE(service.WriteParameter(10, false));
    EXPECT_EQ(Value(10), 6u);
    CDataExchangeStatus status;
    EXPECT_EQ(service.ExecuteCommandUnchecked({1000, 0}, status), u"06");
    // The second request carries 06, the value that the first reply left behind.
    EXPECT_THAT(Take("command"), ElementsAre("command 31 03E805", "command 31 03E806"));
}

TEST_F(HartCommunication, LongerRepliesAreStoredAndUncheckedOnesAreNotAnalysed) {
    Create(10);
    Create(11);
    AddCommand(48, {}, {10, 11});
    // Two bytes are expected and four arrive. The first two are stored, and the FFFF behind them
    // isn't an error.
    answer = [](int, auto&) { return Answer{u"0102FFFF", 0, 0}; };
    service.HandleCommunicationRequest({CCommunicationRequest::Kind::Command,
                                        u"<CommandIdentifier commandNumber='48' commandTransaction='0'/>"});
    EXPECT_EQ(Value(11), 2u);
    EXPECT_TRUE(IsValid(11));
    journal.Take();

    // One byte for two parameters would fail a checked exchange. Here it is stored as far as it
    // goes, and parameter 11 keeps its 2.
    answer = [](int, auto&) { return Answer{u"07", 0, 0x10}; };
    CDataExchangeStatus status;
    EXPECT_EQ(service.ExecuteCommandUnchecked({48, 0}, status), u"07");
    EXPECT_EQ(status.deviceStatus, 0x10);
    EXPECT_EQ(Value(10), 7u);
    EXPECT_EQ(Value(11), 2u);
    answer = [](int, auto&) { return Answer{u"", 32, 0}; };
    service.ExecuteCommandUnchecked({48, 0}, status);
    EXPECT_EQ(status.code, 32);
    // The busy reply is handed to the caller as it is: no note about the response code and no
    // second attempt.
    EXPECT_THAT(journal.Take(),
                AllOf(Not(testing::Contains(HasSubstr("551"))), Not(testing::Contains("wait 200"))));

    // A document with another root is ignored without an exception.
    service.HandleCommunicationRequest({CCommunicationRequest::Kind::Command, u"<Other/>"});
    EXPECT_THAT(journal.Take(), IsEmpty());
}

TEST_F(HartCommunication, FailingMethodsStopWhatFollowsThem) {
    CPrimitiveParameter& parameter = Create(10);
    parameter.SetPreReadAction(1);
    parameter.SetPostReadAction(2);
    parameter.SetPreWriteAction(3);
    parameter.SetPostWriteAction(4);
    parameter.AddDependentParameter(&Create(11));
    AddCommand(6, {10}, {10});
    AddCommand(1, {}, {10});
    AddCommand(2, {}, {11});
    answer = [](int, auto&) { return Answer{u"05", 0, 0}; };
    int32_t failing = 0;
    // Just the method whose number is set in "failing" throws, so each step below breaks the chain
    // at another place.
    runMethod = [&](int32_t method) -> bool {
        if (method == failing) throw TextException("The method failed");
        return true;
    };

    failing = 1;
    // The method before a read decides: if it fails, the caller gets an exception and nothing is
    // sent.
    EXPECT_THROW(service.ReadParameter(10), CBaseException);
    EXPECT_THAT(Take("command"), IsEmpty());
    failing = 2;
    // The method after a read comes too late to undo it, so the value stays and no error is shown.
    service.ReadParameter(10);
    EXPECT_EQ(Value(10), 5u);
    EXPECT_THAT(Take("error"), IsEmpty());
    failing = 3;
    EXPECT_FALSE(service.WriteParameter(10, true));  // the device never heard of it
    EXPECT_THAT(Take("command"), IsEmpty());
    failing = 4;
    // The write itself stands. What is given up is the read-back: command 2 for the dependent
    // parameter isn't sent.
    EXPECT_TRUE(service.WriteParameter(10, true));
    EXPECT_THAT(Take("command"), ElementsAre("command 6 05"));
}

TEST_F(HartCommunication, WhatHasNoCommandOrIsUnknownIsReported) {
    Create(10);
    // The text has more placeholders than there are arguments. The first is filled with the name,
    // and the rest must come out as plain text.
    GetLanguageSupport()->AddText(u"ERROR_WRITING_PARAM", u"%s isn't written %s %n");
    GetLanguageSupport()->AddText(u"COMMUNICATION_SERVICE_PARAM_NOT_EXIST", u"no %u");
    GetLanguageSupport()->AddText(u"p10", u"Pressure");
    // A parameter that no command reads is passed over silently, while writing it without a
    // command is an error.
    service.ReadParameter(10);
    EXPECT_THROW(service.WriteParameter(10, false), CBaseException);
    EXPECT_THROW(service.ReadParameter(99), CBaseException);
    EXPECT_THAT(journal.Take(), ElementsAre("error Pressure isn't written %s %n", "error no 99"));
    GetLanguageSupport()->Clear();
}

TEST_F(HartCommunication, ConfidentialValuesStayOutOfTheLog) {
    Create(10, DataType::UInt16).SetConfidential(true);
    memory.GetPrimitiveParameter(10)->GetValueWrapper()->SetUInt(0xBEEF);
    AddCommand(152, {10}, {10});
    // The additional byte takes the reply through the handling of overlong data, which must not
    // log the value either.
    answer = [](int, auto& data) { return Answer{data + u"00", 0, 0}; };
    const std::string log = LoggedBy([&] { EXPECT_TRUE(service.WriteParameter(10, false)); });
    // The log may give the length but not the content, be it in hex or as the decimal 48879.
    EXPECT_THAT(log, AllOf(HasSubstr("2 bytes"), Not(HasSubstr("BEEF")), Not(HasSubstr("48879"))));
}

// The frame's thread queues reads and notes them while the worker carries them out. A note made after its
// read was over would keep the value from ever being read again.
TEST_F(HartCommunicationThreads, NoReadIsNotedAfterItIsOver) {
    constexpr int kReads = 50;
    Create(10);
    AddCommand(1, {}, {10});
    answer = [](int, auto&) { return Answer{u"05", 0, 0}; };
    dtm.channel->React(Reaction::Answer);
    std::atomic<int> queued = 0;
    const HANDLE frameThread = CreateThread([&] {
        const uint32_t start = SystemClock().GetTickCount();
        // The time limit keeps the test from hanging if a note stays behind and no read is needed
        // any more.
        while (queued < kReads && SystemClock().GetTickCount() - start < 10000) {
            // Held from the question to the note. If the worker could finish its read in between,
            // the note would be made too late and nothing would remove it.
            const Threading::CScopedLock lock(&service);
            if (!service.GetObserver()->IsReadNeeded(10)) continue;
            // Counted before the note is made, so that the worker already tries to read while this
            // thread sleeps with the lock held.
            ++queued;
            SystemClock().Sleep(1);  // time enough for a read that nothing holds back
            service.GetObserver()->MarkParameterRead(10);
        }
        return 0u;
    });
    // Goes on until the other thread has ended and each queued read has been carried out. A note
    // left behind would show as a count below kReads.
    for (int done = 0; done < queued || WaitForSingleObject(frameThread, 0) != WAIT_OBJECT_0;)
        if (done < queued) service.ReadParameter(10), ++done;
    EXPECT_EQ(queued, kReads);
}

// A reply without values runs all updaters, and they write into what the user is editing. Edits in turn
// decide what may be read.
TEST_F(HartCommunicationThreads, EditsGoOnWhileTheDeviceRefuses) {
    // Makes parameter 11 follow 10 and hides it for odd values, so each edit changes both a value
    // and whether that value may be read.
    struct Follower : CUpdaterBase {
        using CUpdaterBase::CUpdaterBase;
        CValueWrapper& At(int32_t id) const {
            return *GetMemory().GetPrimitiveParameter(id)->GetValueWrapper();
        }
        void OnValueChanged() override {
            At(11).SetUInt(At(10).GetUInt());
            GetMemory().GetPrimitiveParameter(11)->SetVisible(At(10).GetUInt() % 2 == 0);
        }
        void OnRawValueSet() override {}
    };
    Create(10).AddAction(std::make_unique<Follower>(memory, nullptr, nullptr));
    Create(11);
    AddCommand(1, {}, {10, 11});
    memory.SetNotificationSink(nullptr);
    memory.CreateWorkingCopy();
    answer = [](int, auto&) { return Answer{u"", 7, 0}; };
    std::atomic<bool> isDone = false;
    const HANDLE frameThread = CreateThread([&] {
        for (uint32_t i = 0; !isDone; ++i) {
            // Covers the edit, the check and the discarding. Without it, the updaters that the
            // worker sets off could run between them and the check could meet another value.
            const ValueScope scope(parameters);
            // The remainder keeps the value within one byte, so that it compares equal to i % 256.
            memory.GetPrimitiveParameter(10)->GetValueWrapper()->SetUInt(i % 256);
            EXPECT_EQ(Value(11), i % 256);
            memory.DiscardWorkingCopy();
        }
        return 0u;
    });
    for (int i = 0; i < 200; ++i)
        service.ReadParameter(11);
    isDone = true;
    // The thread uses locals of this test by reference, so it has to end before they go.
    WaitForSingleObject(frameThread, INFINITE);
}

TEST_F(HartCommunicationThreads, OneExchangeAtATimeHoldsTheDevice) {
    CAutoHARTAccessRelease held(access, 0);
    const HANDLE other = CreateThread([&] {
        EXPECT_THROW(CAutoHARTAccessRelease(access, 1), CBaseException);
        return 0u;
    });
    // Waiting here makes sure that the other thread's attempt meets a device that is still held.
    WaitForSingleObject(other, INFINITE);
    held.Release();
    // Releasing twice is allowed; the second call has nothing left to give back.
    held.Release();
    const HANDLE next = CreateThread([&] {
        // Another thread can take the device now, although the object that held it still exists.
        EXPECT_NO_THROW(CAutoHARTAccessRelease(access, 0));
        return 0u;
    });
    WaitForSingleObject(next, INFINITE);
}

}  // namespace
