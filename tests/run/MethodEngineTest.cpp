// Device methods whose bodies the tests write, on the real way to the simulated actuator.
#include "DeviceModel/BaseLibraryInterfaces.h"
#include "DeviceModel/hart/HARTCommunicationService.h"
#include "DeviceModel/methods/BuiltInPages.h"
#include "DeviceModel/methods/MethodBase.h"
#include "DeviceModel/methods/MethodExceptions.h"
#include "DeviceModel/methods/MethodVariables.h"
#include "DeviceModel/parameters/ParameterFactory.h"
#include "DtmSpecific/ParameterInitializer.h"
#include "foundation/Conversions.h"
#include "foundation/Guards.h"
#include "run/MethodSession.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

constexpr int32_t kTag = 2, kPosition = 21, kUnit = 25, kBreakoutTorque = 42;

// A method whose body is a function from the test. It makes members of its base classes public, so
// that the body can reach the library, the masks, the memories and the abort list through the
// reference it gets.
class ScriptedMethod final : public CHARTMethodBase {
  public:
    using Body = std::function<void(ScriptedMethod& method)>;

    ScriptedMethod(const CHARTMethodEnvironment& environment, int32_t id, Body body, Memory memory)
        : CHARTMethodBase(environment, id, u"scripted " + CConversions::to_string(id), memory),
          body_(std::move(body)) {
        // Otherwise each list of pages in the tests would begin with the start page. The one test
        // about that page switches it on again.
        SetShowStartScreen(false);
    }

    using CHARTMethodBase::GetLibrary;
    using CHARTMethodBase::GetMasks;
    using CMethodBase::GetLocalVariables;
    using CMethodBase::GetWorkingMemory;
    using CMethodBase::ProcessAbort;
    using CMethodBase::RemoveAbortMethod;

  private:
    std::u16string Run(std::u16string_view, IMethod*) override {
        body_(*this);
        return u"done";
    }

    const Body body_;
};

// Runs scripted methods with an environment and operations of its own, on top of the session's
// device model. The members depend on each other in the order of their declaration: the interfaces
// are filled from frame and session, the environment takes them, and the operations take the
// environment. Moving one up would have it use members that don't exist yet.
class MethodEngine : public MethodSession {
  protected:
    // The store owns the method, and the reference leads to it there. Ids count up from 1 and are
    // part of the name, such as "scripted 1", so Run can find the method by its name.
    ScriptedMethod& Add(ScriptedMethod::Body body,
                        CMethodBase::Memory memory = CMethodBase::Memory::Current) {
        auto method = std::make_unique<ScriptedMethod>(environment, ++lastId, std::move(body), memory);
        ScriptedMethod& added = *method;
        environment.GetMethodStore().AddMethod(lastId, std::move(method));
        return added;
    }

    // What its pages said. Each is answered with OK, or by the person.
    std::vector<std::string> Run(const ScriptedMethod& method, const MethodDialog::Person& person = {},
                                 std::u16string_view control = MethodDialog::Key) {
        std::vector<std::string> pages;
        const auto answer = [&](const MethodPage& page) {
            pages.push_back(text::ToUtf8(page.text));
            return person ? person(page) : page.Interpret(u"");
        };
        MethodSession::Run(operations, method.GetName(), answer, control);
        // Holds after every run, whether the body returned, gave up or threw: no abort method may
        // be left over for the next run of the same method.
        EXPECT_FALSE(method.HasAbortMethods());
        return pages;
    }

    CHartBaseLibraryInterfaces interfaces = [this] {
        CHartBaseLibraryInterfaces all;
        all.dtmBase = &frame;
        all.uiManager = &frame;
        all.hartAccess = &session->GetAccess();
        return all;
    }();
    IDeviceModel& model = session->GetModel();
    // The clock is the session's manual one, so a method's delays cost no time unless a test asks
    // for real waits. The cast throws if the model's communication service isn't the HART one.
    CHARTMethodEnvironment environment{
        {.interfaces = interfaces,
         .parameters = *model.GetParameters(),
         .communication = dynamic_cast<CHARTCommunicationService&>(*model.GetCommunicationService()),
         .commonServices = *model.GetCommonServices(),
         .identification = *model.GetIdentificationService(),
         .clock = pauses,
         .initializeParameters = [](IVirtualMemory& memory) {
             CHARTParameterInitializer(memory, nullptr, nullptr).Initialize();
         }}};
    COperations operations{environment};
    int32_t lastId = 0;
};

TEST_F(MethodEngine, MasksDecideWhichStatusEndsAMethodOrRepeatsTheCommand) {
    // Can't be a status byte, so it remains only if Send didn't return and the assignment after it
    // was skipped.
    constexpr int kAborted = -1;
    using Masks = CHARTBuiltInMasks;
    // In each case the method sends command 13 once, with the default masks unless "set" changes
    // them. Refusals and malfunctions end it by default; ignoring the response codes lets a
    // refusal through as 64 but doesn't help against a garbled request. With the retry mask there
    // are up to three repetitions: two refusals give 13, 13, 13 and success, a lasting one gives
    // four commands and the end. If the device has more status to tell, command 48 follows, and a
    // malfunction reported there counts as well.
    const struct {
        const char* what;
        std::vector<Misbehaviour> wrong;
        std::function<void(Masks& masks)> set;
        std::vector<uint8_t> commands;
        int result;
        std::string told;
    } cases[] = {
        {"nothing is wrong", {}, {}, {13}, 0, ""},
        {"a refusal",
         {{.responseCode = ResponseCode::NotImplemented}},
         {},
         {13},
         kAborted,
         Say(u"Command_not_implemented")},
        {"a refusal that the method judges",
         {{.responseCode = ResponseCode::NotImplemented}},
         &Masks::IgnoreAllResponseCodes,
         {13},
         64,
         ""},
        {"a malfunction",
         {{.deviceStatus = DeviceStatus::Malfunction}},
         {},
         {13},
         kAborted,
         Say(u"device_malfunction") + "\". That ended the procedure"},
        {"a malfunction that the method ignores",
         {{.deviceStatus = DeviceStatus::Malfunction}},
         &Masks::IgnoreAllDeviceStatus,
         {13},
         0,
         ""},
        {"a garbled request",
         {{.communicationStatus = 0x88}},
         &Masks::IgnoreAllResponseCodes,
         {13},
         kAborted,
         Say(u"HART_REQUEST_GARBLED")},
        {"a refusal that passes",
         {{.times = 2, .responseCode = ResponseCode::WriteProtected}},
         [](Masks& masks) { masks.responseCodeRetry = 4; },
         {13, 13, 13},
         0,
         ""},
        {"a refusal that doesn't",
         {{.responseCode = ResponseCode::WriteProtected}},
         [](Masks& masks) { masks.responseCodeRetry = 4; },
         {13, 13, 13, 13},
         kAborted,
         "retries is 3"},
        {"more to know",
         {{.command = 13, .deviceStatus = DeviceStatus::MoreStatusAvailable}},
         {},
         {13, 48, 48},
         0,
         ""},
        {"a malfunction in there",
         {{.command = 13, .deviceStatus = DeviceStatus::MoreStatusAvailable},
          {.command = 48, .deviceStatus = DeviceStatus::Malfunction}},
         {},
         {13, 48, 48},
         kAborted,
         Say(u"device_malfunction")},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.what);
        // They add up: in the last case commands 13 and 48 each get their own. Behave at the end
        // of the loop takes them back for the next case.
        for (const Misbehaviour& wrong : test.wrong)
            actuator->Misbehave(wrong);
        int result = kAborted;
        const auto pages = Run(Add([&](ScriptedMethod& method) {
            if (test.set) test.set(method.GetMasks());
            StatusBytes status{};
            method.GetLibrary().Send({13, 0}, status);
            result = status[0];
        }));
        EXPECT_EQ(result, test.result);
        EXPECT_EQ(actuator->TakeCommands(), test.commands);
        const std::string told = TakeOutput();
        EXPECT_THAT(told, HasSubstr(test.told));
        // Needed beside the check above, as every text contains the empty one: where nothing is
        // expected, nothing may have been printed.
        EXPECT_EQ(told.empty(), test.told.empty()) << told;
        actuator->Behave();
    }
}

TEST_F(MethodEngine, MoreStatusComesFromTheExpectedDeviceAndFitsTheBuffer) {
    // The expected bytes are the three of the status, the three that were asked for and one behind
    // them, which must keep its 0xAA. Of 30 sevens three are taken; a single seven is followed by
    // zeros and not by what was in the buffer before. A warning or a garbled request is left to
    // the method, in the status. An empty list means that the method was ended: by an answer
    // without data, by half a byte missing, even along with a warning, or by another device's
    // identification.
    const struct {
        const char* what;
        std::vector<Misbehaviour> wrong;
        std::vector<int> bytes;  // of the status, and of what was there
        std::string told;
    } cases[] = {
        {"more data than wanted",
         {{.command = 48, .data = wire::Bytes(30, 7)}},
         {0, 0, 0, 7, 7, 7, 0xAA},
         ""},
        {"less", {{.command = 48, .data = wire::Bytes(1, 7)}}, {0, 0, 0, 7, 0, 0, 0xAA}, ""},
        {"a warning",
         {{.command = 48, .responseCode = ResponseCode::UpdateInProgress}},
         {8, 0, 0, 0, 0, 0, 0xAA},
         ""},
        {"a garbled request",
         {{.command = 48, .communicationStatus = 0x88}},
         {0, 0x88, 0, 0, 0, 0, 0xAA},
         ""},
        {"nothing", {{.command = 48, .data = wire::Bytes()}}, {}, Say(u"RESPONSE_WITHOUT_VALUES")},
        {"half a byte too little",
         {{.command = 48, .losesHalfByte = true}},
         {},
         Say(u"DEVICE_COMMUNICATION_ERROR")},
        {"a warning with half a byte too little",
         {{.command = 48, .responseCode = ResponseCode::UpdateInProgress, .losesHalfByte = true}},
         {},
         Say(u"DEVICE_COMMUNICATION_ERROR")},
        {"another type of device", {{.command = 0, .data = wire::Bytes(22, 1)}}, {}, "250/1"},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.what);
        for (const Misbehaviour& wrong : test.wrong)
            actuator->Misbehave(wrong);
        // Stays empty if GetMoreStatus throws, as the body then doesn't get to fill it.
        std::vector<int> bytes;
        Run(Add([&](ScriptedMethod& method) {
            StatusBytes status{};
            std::array<uint8_t, 4> data{0xAA, 0xAA, 0xAA, 0xAA};
            // The library is given only three of the four bytes; the fourth shows whether it
            // writes past the end.
            method.GetLibrary().GetMoreStatus(status, std::span(data).first(3));
            bytes.assign(status.begin(), status.end());
            bytes.insert(bytes.end(), data.begin(), data.end());
        }));
        EXPECT_EQ(bytes, test.bytes);
        EXPECT_THAT(TakeOutput(), HasSubstr(test.told));
        actuator->Behave();
    }
}

TEST_F(MethodEngine, AbortMethodsRunInOrderWhenTheBodyEndsEarly) {
    const auto say = [](const char16_t* text) {
        return [=](ScriptedMethod& method) { method.GetLibrary().Acknowledge(text); };
    };
    ScriptedMethod& first = Add(say(u"first"));
    ScriptedMethod& second = Add(say(u"second"));
    // This exception ends the whole list and not just this abort method, so whatever was added
    // after it doesn't run.
    ScriptedMethod& last = Add([](ScriptedMethod& method) {
        method.GetLibrary().Acknowledge(u"last");
        throw CBuiltInAbortException{CBuiltInAbortException::Code::EndAbortList, u""};
    });
    const auto add = [&](ScriptedMethod& method, std::initializer_list<ScriptedMethod*> abortMethods) {
        for (ScriptedMethod* const abortMethod : abortMethods)
            EXPECT_EQ(method.AddAbortMethod(abortMethod), 0);
    };
    // The pages show which abort methods ran, and in which order. They run when the body gives up,
    // throws anything or can't register one of them, but not when it returns.
    const struct {
        const char* what;
        ScriptedMethod::Body body;
        std::vector<std::string> pages;
    } cases[] = {
        {"it returns", [&](ScriptedMethod& method) { add(method, {&first}); }, {}},
        {"it gives up",
         [&](ScriptedMethod& method) {
             add(method, {&first, &second, &first});
             // Takes out only the earliest of the two entries: first, second, first becomes
             // second, first.
             method.RemoveAbortMethod(first.GetId());
             method.ProcessAbort();
         },
         {"second", "first"}},
        {"it fails",
         [&](ScriptedMethod& method) {
             add(method, {&first});
             // Not an exception type that the engine could know; the abort methods have to run all
             // the same.
             throw 1;
         },
         {"first"}},
        {"an abort method ends the list",
         [&](ScriptedMethod& method) {
             add(method, {&first, &last, &second});
             method.ProcessAbort();
         },
         {"first", "last"}},
        {"an abort method is missing",
         [&](ScriptedMethod& method) {
             add(method, {&first});
             // Adding ends the method by itself, as no method has the id 999. So the page "begins"
             // doesn't appear, and "first" shows that the abort methods added before it still run.
             method.AddAbortMethod(environment.GetMethodStore().GetMethod(999));
             method.GetLibrary().Acknowledge(u"begins");
         },
         {"first"}},
        {"there are too many",
         [&](ScriptedMethod& method) {
             // The list takes 20 entries, and the same method counts each time. The next one is
             // refused with 3 instead of 0, which doesn't end the body: it returns, and so no page
             // appears.
             for (int i = 0; i < 20; ++i)
                 add(method, {&first});
             EXPECT_EQ(method.AddAbortMethod(&second), 3);
         },
         {}},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.what);
        EXPECT_EQ(Run(Add(test.body)), test.pages);
    }
}

// An action of a value, for one: no control has asked for it.
TEST_F(MethodEngine, WithoutAControlPagesGoToAllAndNothingIsAnnounced) {
    ScriptedMethod& action = Add([](ScriptedMethod& method) { method.GetLibrary().PutMessage(u"works"); });
    // Switched on for both runs, so that only the missing control can be the reason why the first
    // has no start page.
    action.SetShowStartScreen(true);
    // Without a key the page still arrives, because the dialog takes what goes to all controls
    // without comparing keys.
    EXPECT_THAT(Run(action, {}, u""), ElementsAre("works"));
    EXPECT_THAT(Run(action), ElementsAre(HasSubstr(Say(u"METHOD_START_NO_HELP_AVAILABLE")), "works"));
}

TEST_F(MethodEngine, CountdownsTellTheTimeThatIsLeft) {
    const auto wait = [](int32_t seconds) {
        return [=](ScriptedMethod& method) { method.GetLibrary().Delay(seconds, u"x"); };
    };
    // Gives no answer, so the countdown runs to its end.
    const auto look = [](const MethodPage&) { return std::nullopt; };
    // A new page for each second that is left, without one for 0: three seconds make three pages.
    // A delay of 0 still shows its page once.
    EXPECT_THAT(Run(Add(wait(3)), look),
                ElementsAre("x\nDelay for 3 s", "x\nDelay for 2 s", "x\nDelay for 1 s"));
    EXPECT_THAT(Run(Add(wait(0)), look), ElementsAre("x\nDelay for 0 s"));
    // A delay of -1 ends only with an answer, which comes from the dialog's thread. Real pauses
    // give it the time; without them pages would pile up meanwhile. How many there are depends on
    // the threads, so they aren't compared.
    pauses.SetRealWait(5);
    Run(Add(wait(-1)), [](const MethodPage& page) { return page.Interpret(u"cancel"); });
}

// Nobody answers any more once the control has gone.
TEST_F(MethodEngine, AfterACancelFromOutsideAbortMethodsWorkAlone) {
    int32_t secondsLeft = 3;
    ScriptedMethod& undo = Add([&](ScriptedMethod& method) {
        // Counts down only after a delay has come back. That it reaches 0 shows that the cancel
        // doesn't cut short the countdowns of an abort method.
        for (; secondsLeft > 0; --secondsLeft)
            method.GetLibrary().Delay(1, u"undoes it");
        // This page would wait for an answer that can't come any more. Its text goes to the
        // frame's output instead, and the call doesn't return, so the failure below isn't reached.
        method.GetLibrary().DisplayResponseStatus(40, ResponseCode::WriteProtected);
        ADD_FAILURE() << "It waits for an answer";
    });
    // Without an end of its own: if the engine let it wait for the user here, the run would not
    // come back.
    ScriptedMethod& endless = Add([](ScriptedMethod& method) { method.GetLibrary().Delay(-1, u"endless"); });
    Run(Add([&](ScriptedMethod& method) {
            method.AddAbortMethod(&undo);
            method.AddAbortMethod(&endless);
            method.GetLibrary().Acknowledge(u"begins");
        }),
        [&](const MethodPage& page) {
            // Called on the dialog's thread while the body waits for the answer to this page; the
            // person then gives none.
            if (page.text == u"begins") operations.CancelMethod();
            return std::nullopt;
        });
    EXPECT_EQ(secondsLeft, 0);
    EXPECT_THAT(TakeOutput(), HasSubstr(Say(u"in_write_protect_mode")));
}

TEST_F(MethodEngine, AnAnswerCountsOnlyForThePageThatItBelongsTo) {
    const CBuiltInEmbedVarBase noValues(environment, nullptr, {});
    // Both pages have the same empty texts, so an answer to the former can be told from one to the
    // page only by what identifies the page itself.
    const CBuiltInPutMessage former(u"", u"", noValues);
    CBuiltInPutMessage page(u"", u"", noValues);
    for (const std::u16string& answer :
         {former.GetXml(), std::u16string(u"<FDT clicked='ok'/>"), std::u16string(u"<MethodPage/>")}) {
        // Whether a wrong answer raises an error or is passed over doesn't matter here; either way
        // the page must count as unanswered.
        static_cast<void>(HoldErrors(u"", [&] { page.SetResponse(answer); }));
        EXPECT_EQ(page.GetAnswer(), CBuiltInUIBase::Answer::None) << text::ToUtf8(answer);
    }
    // The page's own document, sent back as it is, counts as OK.
    page.SetResponse(page.GetXml());
    EXPECT_EQ(page.GetAnswer(), CBuiltInUIBase::Answer::Ok);
}

TEST_F(MethodEngine, LivePagesFollowTheDeviceUntilTheUserAnswers) {
    // The device needs real time to be asked repeatedly while the dialog's thread looks at the
    // pages.
    pauses.SetRealWait(5);
    actuator->Open();
    const std::vector<std::string> shown = Run(
        Add([](ScriptedMethod& method) { method.GetLibrary().DisplayDynamics(u"\n%{0}", {{kPosition}}); }),
        [this](const MethodPage& page) {
            // Fits no page, as it has no ControlData, and must not end the display. The same goes
            // for the button "yes" below: the display goes on until the position begins with 1,
            // and only then comes an "ok".
            operations.OnResponse(u"<MethodPage><Response clicked='yes'/></MethodPage>");
            return MethodAnswer{page.text.starts_with(u"1") ? u"ok" : u"yes"};
        });
    EXPECT_EQ(shown.front(), "0.0");
    EXPECT_THAT(shown.back(), testing::StartsWith("1"));

    // The user's choice stays while the text changes.
    std::u16string refreshed;
    const HANDLE isRefreshed = CreateEvent(true, false);
    // Keeps the first refreshed page only and lets the person go on, who waits for it before
    // choosing.
    onRefresh = [&](std::u16string_view page) {
        if (refreshed.empty()) refreshed = page;
        SetEvent(isRefreshed);
    };
    int32_t choice = -1;
    Run(Add([&](ScriptedMethod& method) {
            choice = method.GetLibrary().SelectFromListAndDisplayDynamics(u"%{0}", {{kPosition}}, u"a;;b");
        }),
        [&](const MethodPage& page) {
            WaitForSingleObject(isRefreshed, INFINITE);
            return page.Interpret(u"2");
        });
    // The typed 2 counts from 1, the method's result from 0.
    EXPECT_EQ(choice, 1);
    // The refreshed control has a new label but no value. A value in it would overwrite what the
    // user has chosen meanwhile.
    EXPECT_THAT(text::ToUtf8(refreshed),
                testing::ContainsRegex("<ControlData tag=.user_selection. label=.[0-9.]+./>"));

    // Nothing is shown over an answer that comes while the values are read.
    const auto look = [](const MethodPage&) { return std::nullopt; };
    const auto show = [](ScriptedMethod& method) {
        method.GetLibrary().DisplayDynamics(u"%{0}", {{kPosition}});
    };
    // The answer now arrives during the reading itself, after the first page and before the next
    // could be shown. Hence there is one page and no second.
    channel->React([&](ChannelCall) {
        operations.OnResponse(u"<MethodPage><ControlData/><Response clicked='ok'/></MethodPage>");
        return Reaction::Answer;
    });
    EXPECT_THAT(Run(Add(show), look), testing::SizeIs(1));
    // Back to plain answers, or the next run would be ended by this answer and not by the lost
    // connection.
    channel->React(Reaction::Answer);

    actuator->Misbehave({.command = 1, .losesConnection = true});
    EXPECT_THAT(Run(Add(show), look), testing::SizeIs(1));
    EXPECT_THAT(TakeOutput(), HasSubstr(Say(u"COMMUNICATION_SERVICE_ERROR_COMM_SYNC")));
}

TEST_F(MethodEngine, MessagesEmbedValuesAsPeopleReadThem) {
    // Opening for 15 seconds of the manual clock brings the valve to 50.0, and stopping keeps it
    // there while the messages are checked.
    actuator->Open();
    pauses.Sleep(15'000);
    actuator->Stop();
    // A percent sign is plain text unless a brace or a format in brackets follows. An unclosed
    // brace stays as it is, but an index past the two values, a blank within the braces or a blank
    // between percent sign and brace is an error. Names are told apart by case: count is 3, Count
    // is 4.
    const std::pair<const char16_t*, std::string> cases[] = {
        {u"100 %", "100 %"},
        {u"%{0", "%{0"},
        {u"at %{0} %[x]{1}.", "at 50.0 %."},
        {u"%%{0}", "%50.0"},
        {u"%{count} of %{Count}", "3 of 4"},
        {u"%{2}", "invalid"},
        {u"%{0 }", "invalid"},
        {u"50 % {x}", "invalid"},
    };
    Run(Add([&](ScriptedMethod& method) {
        CParameterFactory variables(method.GetLocalVariables(), nullptr);
        variables.CreateNumericParameter(0, u"count", DataType::Int16)->GetValueWrapper()->SetShort(3);
        variables.CreateNumericParameter(1, u"Count", DataType::Int16)->GetValueWrapper()->SetShort(4);
        variables.CreateNumericParameter(2, u"count", DataType::Int16);  // the first of a name stays
        // Brings the position and its unit from the device into memory; expanding a message only
        // looks them up there.
        method.GetLibrary().SendCommand({1, 0});
        const CBuiltInEmbedVarBase values(environment, &method.GetLocalVariables(), {{kPosition, kUnit}});
        for (const auto& [prompt, expected] : cases) {
            // Remains if the expansion throws, so the table can name failures like any other
            // result.
            std::string text = "invalid";
            try {
                text = text::ToUtf8(values.ExpandMessage(prompt));
            } catch (const invalid_message_exception&) {
            }
            EXPECT_EQ(text, expected) << text::ToUtf8(prompt);
        }
    }));
}

TEST_F(MethodEngine, EntriesReachTheDeviceButAreNoEditsAndMistakesChangeNothing) {
    IVirtualMemory& online = session->GetMemory(MemoryKind::Online);
    auto& torque = dynamic_cast<CNumericParameter&>(*online.GetPrimitiveParameter(kBreakoutTorque));
    std::deque<std::u16string> typed = {u"much", u"39", u"55"};
    std::vector<std::u16string> values;
    // The parameter must be valid each time, so a refused entry may not leave a trace in it
    // either.
    const auto keep = [&] {
        std::u16string error;
        EXPECT_TRUE(torque.ValidateNumeric(error)) << text::ToUtf8(error);
        values.push_back(torque.GetDisplayValue());
    };
    Run(Add([&](ScriptedMethod& method) {
            CHARTBuiltInLibrary& library = method.GetLibrary();
            keep();
            // The number is taken before the first page, because the person removes lines on the
            // other thread while this loop runs.
            for (size_t left = typed.size(); left > 0; --left) {
                library.GetDevVarValue(u"Torque", {}, kBreakoutTorque);
                keep();
            }
            // The torque has one byte: 316.9 loses its fraction and becomes 316, of which the low
            // byte is 60.
            EXPECT_TRUE(library.AssignValue(kBreakoutTorque, 256 + 60.9F));
            keep();
            // The unit can't be assigned by a method; that is told by the result and doesn't end
            // the body.
            EXPECT_FALSE(library.AssignValue(kUnit, 1));
        }),
        [&](const MethodPage& page) {
            const std::u16string line = typed.front();
            typed.pop_front();
            return page.Interpret(line);
        });
    // The value at the start, then after "much", 39 and 55, and after the assignment: the first
    // two entries leave the 40 alone.
    EXPECT_THAT(values, ElementsAre(u"40", u"40", u"40", u"55", u"60"));
    EXPECT_THAT(online.GetModifiedParameterIds(), IsEmpty());
}

TEST_F(MethodEngine, AWorkingCopyHasAllValuesAndKeepsItsOwn) {
    const IVirtualMemory& online = session->GetMemory(MemoryKind::Online);
    Run(Add(
        [&](ScriptedMethod& method) {
            // Taken before the assignment, to compare both memories with it: the copy starts out
            // with the same bytes, and the online memory still has them after the copy has got its
            // 60.
            const std::u16string before = online.GetBuffer(true)->ToHexString();
            EXPECT_EQ(method.GetWorkingMemory().GetBuffer(true)->ToHexString(), before);
            EXPECT_TRUE(method.GetLibrary().AssignValue(kBreakoutTorque, 60));
            EXPECT_EQ(method.GetWorkingMemory().GetPrimitiveParameter(kBreakoutTorque)->GetDisplayValue(),
                      u"60");
            EXPECT_EQ(online.GetBuffer(true)->ToHexString(), before);
        },
        CMethodBase::Memory::WorkingCopy));
}

TEST_F(MethodEngine, OneRunsAtATimeAndJudgesTheResponseCodesAlone) {
    const auto read = [&] {
        environment.communication.ReadParameter(kTag);
        return TakeOutput();
    };
    ScriptedMethod& other = Add([](ScriptedMethod&) { ADD_FAILURE() << "It was refused"; });
    // Names no command and no number of times, so it is still in force for the read after the
    // method.
    actuator->Misbehave({.responseCode = ResponseCode::WriteProtected});
    // There is nothing to cancel yet, and the result says so.
    EXPECT_FALSE(operations.CancelMethod());
    Run(Add([&](ScriptedMethod& method) {
            method.GetLibrary().PutMessage(u"");
            // While a method runs, a refused read prints nothing, as judging the response code is
            // left to the method.
            EXPECT_EQ(read(), "");
            // Leaves the body by an exception, to show that the usual judging comes back after
            // that as well: the same read prints its error below.
            throw 1;
        }),
        [&](const MethodPage& page) {
            // True although another method is running, so the result doesn't tell that the method
            // was refused; that its body isn't entered does. It makes no difference whether a
            // control asks.
            EXPECT_TRUE(operations.ExecuteMethod(other.GetId(), MethodDialog::Key));
            EXPECT_TRUE(operations.ExecuteMethod(other.GetId(), u""));
            return page.Interpret(u"");
        });
    session->Do([&] { EXPECT_NE(read(), ""); });
}

}  // namespace
