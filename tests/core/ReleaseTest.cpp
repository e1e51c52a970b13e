// The frame lets go of the communication and of the DTM whenever it likes. Each ends, or is refused, within a
// bounded time, and nothing is left of it.
#include <filesystem>
#include <optional>
#include <random>
#include <set>
#include <thread>

#include "core/Bench.h"
#include "core/DTMCore.h"
#include "frame/ManualClock.h"
#include "platform/files/Libraries.h"
#include "platform/text/Format.h"
#include "platform/text/Text.h"

namespace {

// The count is the number of entries under /proc/self/task, one for each live thread of the
// process. It is a snapshot, and a thread that is just ending may still be in it, so a comparison
// with it has to be polled.
size_t CountThreads() {
    std::thread([] {}).join();  // with the first one the thread sanitizer starts its own
    const std::filesystem::directory_iterator threads("/proc/self/task");
    return static_cast<size_t>(std::distance(begin(threads), end(threads)));
}

// Counts the live objects in one number for the whole process: the constructor adds one, the
// destructor takes it away. It is atomic so that a test can poll it whichever thread lets go of
// the last reference.
struct CountedDtm final : CDTMCore {
    explicit CountedDtm(const Clock& clock) : CDTMCore(clock) { ++count; }
    ~CountedDtm() override { --count; }
    static inline std::atomic<int32_t> count = 0;
};

// The DTM's 30 s take a third of one here.
class DtmReleaseThreads : public testing::Test {
  protected:
    DtmReleaseThreads() {
        clock_.SetRealWait(1);
        // The local reference ends with the lambda, so the DTM lives on only through the one that
        // QueryInterface hands to the caller. If Initialize fails, the object is gone at once and
        // the count is back where it was.
        RegisterClass(CLSID_DTMCore, [this](const GUID& iid, void** object) {
            const auto dtm = MakeObject<CountedDtm>(clock_);
            return dtm->Initialize() ? dtm->QueryInterface(iid, object) : E_FAIL;
        });
    }
    // The registered lambda holds this fixture's address and its clock, so it has to be taken back
    // before they go.
    ~DtmReleaseThreads() override { RegisterClass(CLSID_DTMCore, nullptr); }

    // Each call makes a new bench, so reactions set on the channel in one round of a loop don't
    // reach the next. A failing ASSERT leaves only this method, and the test that called it goes
    // on.
    void Start() {
        bench.emplace();
        site = bench->MakeSite();
        ASSERT_TRUE(site->StartNew());
        ASSERT_TRUE(site->SetCommunication(bench->channel.Get()));
    }

    // No object, no lock, no reference to the frame and no thread is left.
    void ExpectNoTrace() {
        EXPECT_EQ(site->locks, 0);
        EXPECT_TRUE(DtmSite::WaitUntil([] { return CountedDtm::count == 0; }, kPatience));
        // Release returns the count that remains. After one AddRef and one Release it is 1 only if
        // the fixture's own pointer is the last, so a DTM or control that kept the frame shows up
        // here.
        site->AddRef();
        EXPECT_EQ(site->Release(), 1u);
        // The site goes first and the bench after it, both before the threads are counted, or a
        // thread that belongs to them would be taken for one left behind.
        site = nullptr;
        bench.reset();
        // Fewer threads than before are fine, since one that was counted at the start may have
        // ended meanwhile. Only a surplus is a trace.
        const auto threadsHaveEnded = [this] { return CountThreads() <= threadsBefore_; };
        EXPECT_TRUE(DtmSite::WaitUntil(threadsHaveEnded, kPatience));
    }

    bool RequestUpload() { return site->Request(&IDtmOnlineParameter::UploadRequest, u"upload"); }

    // A device method that waits for its user; the page is the answer to itself.
    std::u16string StartMethod(ScriptedControl& control, std::u16string_view name) {
        // The number of earlier notifications is kept so that a page of a former method isn't
        // taken for the new one. The last notification must be a page, which means that the method
        // now stands and waits for an answer.
        const size_t before = control.notifications.size();
        EXPECT_TRUE(control.StartMethod(name));
        const auto isOpen = [&] {
            return control.notifications.size() > before &&
                   control.notifications.back().first == ControlNotification::MethodPage;
        };
        EXPECT_TRUE(DtmSite::WaitUntil(isOpen, kPatience));
        return control.notifications.back().second;
    }

    static constexpr uint32_t kPatience = 20'000;  // milliseconds, of the test

    // Members are initialized in the order of their declaration, so the threads are counted before
    // the clock, the bench and the DTM exist. For the same reason the site, declared last, is
    // destroyed before the bench.
    const size_t threadsBefore_ = CountThreads();
    ManualClock clock_;
    std::optional<Bench> bench;
    com_ptr<DtmSite> site;
};

// Each moment begins something and returns without tidying up. The release that follows is the
// same for all of them and has to succeed in both steps, first the communication and then the DTM.
TEST_F(DtmReleaseThreads, EverythingEndsWhateverIsUnderWay) {
    const struct {
        const char* name;
        std::function<void()> begin;
    } moments[] = {
        {"a transfer", [&] { EXPECT_TRUE(RequestUpload()); }},
        {"a transfer from a silent device",
         [&] {
             // Set before the request, so that the very first call of the transfer already meets
             // the silence.
             bench->channel->React(Reaction::KeepSilent);
             EXPECT_TRUE(RequestUpload());
         }},
        {"a channel that doesn't disconnect",
         [&] {
             // Only the disconnecting is silent. The upload itself succeeds, so there is a
             // connection to get rid of when the release begins.
             bench->channel->React(ChannelCall::Disconnect, Reaction::KeepSilent);
             EXPECT_TRUE(site->Upload(kPatience));
         }},
        {"a channel that refuses",
         [&] {
             // The upload comes first, as a channel that refuses couldn't carry it. The refusals
             // then meet the release alone.
             EXPECT_TRUE(site->Upload(kPatience));
             bench->channel->React(Reaction::Refuse);
         }},
        {"a method's page",
         [&] {
             // The page is left unanswered, so the method is still waiting for its user when the
             // communication is to be released.
             StartMethod(*ScriptedControl::From(site->OpenControl(kOnlineFunction)), u"device_self_test");
         }},
        {"a data set that isn't saved",
         [&] {
             site->savesDataSet = false;
             EXPECT_TRUE(site->Upload(kPatience));
         }},
    };
    for (const auto& [name, begin] : moments) {
        SCOPED_TRACE(name);
        Start();
        begin();
        EXPECT_TRUE(site->ReleaseCommunication(kPatience));
        EXPECT_TRUE(site->ReleaseDtm(kPatience));
        ExpectNoTrace();
    }
}

// Two DTMs share one channel. The first has finished its upload, and its release must not wait for
// the second, whose attempt to connect gets no answer.
TEST_F(DtmReleaseThreads, OthersOnTheChannelGoOnConnecting) {
    Start();
    const auto other = bench->MakeSite(u"FV-102");
    ASSERT_TRUE(other->StartNew() && other->SetCommunication(bench->channel.Get()));
    EXPECT_TRUE(site->Upload(kPatience));
    // The channel's reaction may run on another thread than the one that polls this, hence the
    // atomic.
    std::atomic<bool> isConnecting = false;
    bench->channel->React([&](ChannelCall call) {
        isConnecting = isConnecting || call == ChannelCall::Connect;
        return call == ChannelCall::Connect ? Reaction::KeepSilent : Reaction::Abort;
    });
    EXPECT_TRUE(other->Request(&IDtmOnlineParameter::UploadRequest, u"upload"));
    EXPECT_TRUE(DtmSite::WaitUntil([&] { return isConnecting.load(); }, kPatience));
    EXPECT_TRUE(site->ReleaseCommunication(kPatience));

    // This ends the attempt that hangs. The other's upload must then come to an end of its own,
    // and a good or a bad one will do, since only the event's name is looked for.
    bench->channel->EndConnections();
    EXPECT_TRUE(DtmSite::WaitUntil([&] { return other->HasEvent("OnUploadFinished"); }, kPatience));
    EXPECT_TRUE(other->ReleaseCommunication(kPatience) && other->ReleaseDtm(kPatience));
    EXPECT_TRUE(site->ReleaseDtm(kPatience));
    ExpectNoTrace();
}

// The worker waits for the device, and nobody waits for the worker for ever.
TEST_F(DtmReleaseThreads, PrintingEndsWhileTheLineIsSilent) {
    // The online function meets the silence in its own printing, on a line that connects but
    // carries no transaction. The offline one is printed while an upload hangs in connecting.
    for (const auto& [function, silent] : {std::pair(kOnlineFunction, ChannelCall::Transaction),
                                           std::pair(kOfflineFunction, ChannelCall::Connect)}) {
        SCOPED_TRACE(function);
        Start();
        bench->channel->React(silent, Reaction::KeepSilent);
        if (function == kOfflineFunction) {
            bool hasBegun = false;
            site->onEvent = [&](const DtmEvent&) { hasBegun = true; };  // its progress
            EXPECT_TRUE(RequestUpload());
            EXPECT_TRUE(DtmSite::WaitUntil([&] { return hasBegun; }));
            // The handler refers to a local of this block and must not outlive it.
            site->onEvent = nullptr;
        }
        // The printout is empty, and the reason reaches the user as a message. Print returns at
        // all only because the wait for the worker is bounded.
        EXPECT_EQ(site->Print(function), u"");
        const auto error = std::ranges::find(site->events, "OnErrorMessage", &DtmEvent::name);
        ASSERT_NE(error, site->events.end());
        EXPECT_THAT(text::ToUtf8(error->text), testing::HasSubstr("does not answer"));
        EXPECT_TRUE(site->ReleaseCommunication(kPatience));
        EXPECT_TRUE(site->ReleaseDtm(kPatience));
        ExpectNoTrace();
    }
}

// Each is refused or accepted there and then, and the release that follows goes as ever.
TEST_F(DtmReleaseThreads, TheFrameAsksFromInsideTheDtmsOwnCalls) {
    Start();
    std::vector<bool> answers;
    site->onEvent = [&](const DtmEvent& event) {
        // Only the first progress of 50 or more is used. The steps may raise events of their own
        // while the list is being filled, and a list that isn't empty keeps them and later
        // progress from starting it again.
        if (event.name != "OnProgress" || event.value < 50 || !answers.empty()) return;
        for (const auto step :
             {&IDtm::PrepareToRelease, &IDtm::ReleaseCommunication, &IDtm::PrepareToReleaseCommunication,
              &IDtm::PrepareToReleaseCommunication, &IDtm::ReleaseCommunication, &IDtm::PrepareToRelease})
            answers.push_back(site->Ask(step));
    };
    EXPECT_TRUE(RequestUpload());
    EXPECT_TRUE(
        DtmSite::WaitUntil([&] { return site->HasEvent("OnPreparedToReleaseCommunication"); }, kPatience));
    // In order: the DTM can't be released while it still has its communication, and the
    // communication can't be released unprepared. Preparing is accepted, also when asked twice.
    // The last two are refused because the DTM hasn't reported yet that it is prepared.
    EXPECT_THAT(answers, testing::ElementsAre(false, false, true, true, false, false));

    // The rest of its life in one event.
    answers.clear();
    site->onEvent = [&](const DtmEvent& event) {
        if (event.name != "OnPreparedToReleaseCommunication") return;
        // The elements of a braced list are evaluated from left to right, and the three questions
        // depend on that order. The second PrepareToRelease is refused because the first one has
        // already been accepted.
        answers = {site->Ask(&IDtm::ReleaseCommunication), site->Ask(&IDtm::PrepareToRelease),
                   site->Ask(&IDtm::PrepareToRelease)};
        // The frame drops its reference while the DTM is still inside the event that it raised, so
        // the DTM has to keep itself alive until that call is over and OnPreparedToRelease has
        // been sent.
        site->DropDtm();
    };
    EXPECT_TRUE(site->Ask(&IDtm::PrepareToReleaseCommunication));
    EXPECT_TRUE(DtmSite::WaitUntil([&] { return site->HasEvent("OnPreparedToRelease"); }, kPatience));
    EXPECT_THAT(answers, testing::ElementsAre(true, true, false));
    ExpectNoTrace();
}

TEST_F(DtmReleaseThreads, AMethodThatHasToTidyUpHoldsTheDtm) {
    Start();
    ScriptedControl& control = *ScriptedControl::From(site->OpenControl(kOnlineFunction));
    // From its third page on the loop isn't in automatic mode any more.
    int32_t pages = 0;
    bool isCancelled = false;
    control.onNotification = [&](ControlNotification kind, std::u16string_view page) {
        // Pages 1 and 2 are answered and the third is left open, which stops the count at 3. After
        // the cancel each further page is answered, so that the method can walk through its
        // tidying up.
        if (kind == ControlNotification::MethodPage && (++pages < 3 || isCancelled)) control.Answer(page);
    };
    EXPECT_TRUE(control.StartMethod(u"transmitter_loop_test"));
    EXPECT_TRUE(DtmSite::WaitUntil([&] { return pages == 3; }, kPatience));
    // While the third page is open the request is refused on the spot, and the user is told why.
    EXPECT_FALSE(site->Ask(&IDtm::PrepareToReleaseCommunication));
    EXPECT_TRUE(site->HasEvent("OnErrorMessage"));

    // Set before the cancel, since the pages of the tidying up may come from inside that call.
    isCancelled = true;
    control.CancelMethod();
    EXPECT_TRUE(DtmSite::WaitUntil([&] { return control.Has(ControlNotification::MethodEnded); }, kPatience));
    EXPECT_TRUE(site->ReleaseCommunication(kPatience));
    EXPECT_TRUE(site->ReleaseDtm(kPatience));
    ExpectNoTrace();
}

// Its page can't be answered, nor the method be cancelled, while the worker waits for the channel.
TEST_F(DtmReleaseThreads, AMethodLetsGoOfAChannelThatNeverAnswers) {
    Start();
    ScriptedControl& control = *ScriptedControl::From(site->OpenControl(kOnlineFunction));
    int32_t pages = 0;
    std::atomic<int32_t> requests = 0;
    control.onNotification = [&](ControlNotification kind, std::u16string_view page) {
        if (kind != ControlNotification::MethodPage) return;
        // The reaction is changed before the third page is answered, so the counting starts with
        // the calls which that answer causes. Calls 1 and 2 are answered and the third is kept
        // silent.
        if (++pages == 3) {  // it connects, identifies the actuator, and fixes the loop current
            bench->channel->React(
                [&](ChannelCall) { return ++requests < 3 ? Reaction::Answer : Reaction::KeepSilent; });
        }
        control.Answer(page);
    };
    EXPECT_TRUE(control.StartMethod(u"transmitter_loop_test"));
    EXPECT_TRUE(DtmSite::WaitUntil([&] { return requests == 3; }, kPatience));
    EXPECT_FALSE(site->Ask(&IDtm::PrepareToReleaseCommunication));
    // Each try lets another 30 s pass on the test's clock and asks again. The first refusal is
    // thus allowed, but it must not last.
    const auto letsGoLater = [&] {
        clock_.Sleep(30'000);
        return site->Ask(&IDtm::PrepareToReleaseCommunication);
    };
    EXPECT_TRUE(DtmSite::WaitUntil(letsGoLater, kPatience));
    EXPECT_TRUE(site->ReleaseCommunication(kPatience));
    // The method was cut off before it could put the loop back, so the user must at least hear of
    // it.
    EXPECT_TRUE(std::ranges::any_of(site->events, [](const DtmEvent& event) {
        return event.name == "OnErrorMessage" && event.text.find(u"still fixed") != std::u16string::npos;
    }));
    EXPECT_TRUE(site->ReleaseDtm(kPatience));
    ExpectNoTrace();
}

// A frame, a user, a channel and a device that do anything at any time.
TEST_F(DtmReleaseThreads, AnyOrderOfCallsEndsInARelease) {
    const char* const minutes = std::getenv("RELEASE_MINUTES");  // for a longer search
    const auto end = std::chrono::steady_clock::now() +
                     (minutes ? std::chrono::minutes(std::atoi(minutes)) : std::chrono::seconds(3));
    // The loop stops at the first failure, and the trace names the seed that led to it. The same
    // seed makes the same choices again, though the threads may interleave differently.
    for (uint32_t seed = 1; std::chrono::steady_clock::now() < end && !HasFailure(); ++seed) {
        SCOPED_TRACE(seed);
        std::mt19937 random(seed);
        // Gives 0 to count - 1. A count of 0 would divide by zero, which is why an empty list of
        // controls is turned away before it is used.
        const auto choose = [&](size_t count) { return random() % count; };
        Start();
        std::vector<com_ptr<IDtmActiveXControl>> controls;
        const auto forAnyControl = [&](const auto& act) {
            if (controls.empty()) return;
            ScriptedControl& control = *ScriptedControl::From(controls[choose(controls.size())]);
            // Controls that the frame has closed stay in the list, so each is asked whether it is
            // still open.
            if (control.IsOpen()) act(control);
        };
        // Takes one of the four steps without regard to which is due, and ignores the answer: a
        // refusal is as good as an acceptance here.
        const auto release = [&] {
            constexpr HRESULT (IDtm::*steps[])(VARIANT_BOOL*) = {
                &IDtm::PrepareToReleaseCommunication, &IDtm::ReleaseCommunication, &IDtm::PrepareToRelease,
                &IDtm::PrepareToDelete};
            site->Ask(steps[choose(std::size(steps))]);
        };
        const std::function<void()> acts[] = {
            release,
            [&] { RequestUpload(); },
            [&] { site->SetCommunication(bench->channel.Get()); },
            [&] {
                constexpr Reaction reactions[] = {Reaction::Answer,     Reaction::AnswerInsideCall,
                                                  Reaction::KeepSilent, Reaction::Refuse,
                                                  Reaction::Fail,       Reaction::Abort};
                bench->channel->React(reactions[choose(std::size(reactions))]);
            },
            [&] { bench->channel->EndConnections(); },
            [&] { site->savesDataSet = choose(2) == 0; },
            [&] {
                if (const auto control = site->OpenControl(choose(2) ? kOnlineFunction : kOfflineFunction))
                    controls.push_back(control);
            },
            [&] { forAnyControl([&](ScriptedControl& control) { control.mayClose = choose(2) == 0; }); },
            [&] {
                forAnyControl([&](ScriptedControl& control) { control.StartMethod(u"device_self_test"); });
            },
            [&] {
                forAnyControl(
                    [&](ScriptedControl& control) { control.Manage(EditCode::UploadConsistently); });
            },
            [&] { site->CloseControls(); },
        };
        // About one event in eight makes the frame ask for a release step from inside the DTM's
        // own call. Events raised by that step may do so again.
        site->onEvent = [&](const DtmEvent&) {
            if (choose(8) == 0) release();
        };
        // There are 0 to 11 acts, each followed by a pause of 0 to 9 ms. With none, the release
        // meets a DTM that has only just started.
        for (size_t count = choose(12); count > 0; --count) {
            acts[choose(std::size(acts))]();
            const uint32_t pause = static_cast<uint32_t>(choose(10));
            DtmSite::WaitUntil([] { return false; }, pause);
        }

        // Now the frame wants to be rid of it, but the channel stays as it is.
        for (const com_ptr<IDtmActiveXControl>& control : controls)
            ScriptedControl::From(control)->mayClose = true;
        // Which step is due depends on where the acts have left the DTM, so every poll asks for
        // all three and ignores the refusals, until the DTM reports that it is prepared.
        const auto isReleased = [&] {
            if (site->HasEvent("OnPreparedToRelease")) return true;
            for (const auto step :
                 {&IDtm::PrepareToReleaseCommunication, &IDtm::ReleaseCommunication, &IDtm::PrepareToRelease})
                site->Ask(step);
            return false;
        };
        EXPECT_TRUE(DtmSite::WaitUntil(isReleased, kPatience));
        site->CloseControls();
        // These references would keep the controls alive beyond their DTM and spoil the search for
        // traces.
        controls.clear();
        site->onEvent = nullptr;
        site->DropDtm();
        ExpectNoTrace();
    }
}

#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
constexpr int32_t kCrowd = 20;  // a sanitizer takes its time for each of their threads
#else
constexpr int32_t kCrowd = 100;
#endif

// Through the library, as in a plant.
TEST(DtmCrowdThreads, UploadsSideBySideAndLeavesNoTrace) {
    const Bench bench;
    std::vector<com_ptr<DtmSite>> plant;
    std::vector<std::shared_ptr<SimulatedActuator>> actuators;
    for (int32_t i = 0; i < kCrowd; ++i) {
        plant.push_back(bench.MakeSite(text::Format(u"FV-%d", i)));
        ASSERT_TRUE(plant.back()->StartNew());
        actuators.push_back(std::make_shared<SimulatedActuator>());
        wire::Bytes tag(21, 0x20);  // with descriptor and date
        // The first character differs for each actuator, so no two uploads can yield the same data
        // set.
        tag[0] = static_cast<uint8_t>(i);
        actuators.back()->Execute(18, tag);
        // Empties the record of the command just executed, so that it holds only what the DTM
        // sends.
        actuators.back()->TakeCommands();
        ASSERT_TRUE(plant.back()->SetCommunication(
            MakeObject<SimulatedChannel>(SimulatedLine{actuators.back()}).Get()));
    }
    // All are requested before the first is waited for, so that they run side by side.
    for (const com_ptr<DtmSite>& site : plant)
        EXPECT_TRUE(site->Request(&IDtmOnlineParameter::UploadRequest, u"all"));
    std::set<std::string> dataSets;
    std::set<std::vector<uint8_t>> conversations;
    for (size_t i = 0; i < plant.size(); ++i) {
        SCOPED_TRACE(i);
        DtmSite& site = *plant[i];
        const auto hasEnded = [&] { return site.HasEvent("OnUploadFinished"); };
        EXPECT_TRUE(DtmSite::WaitUntil(hasEnded));
        dataSets.insert(site.GetDataSet());
        conversations.insert(actuators[i]->TakeCommands());
    }
    // As many different data sets as DTMs means that none received another's values. A single
    // distinct conversation means that each actuator was asked the same commands in the same
    // order.
    EXPECT_EQ(dataSets.size(), plant.size());
    EXPECT_EQ(conversations.size(), 1u);
    for (const com_ptr<DtmSite>& site : plant)
        EXPECT_TRUE(site->Ask(&IDtm::PrepareToReleaseCommunication));
    for (const com_ptr<DtmSite>& site : plant)
        EXPECT_TRUE(site->ReleaseCommunication() && site->ReleaseDtm() && site->locks == 0);
    // The library answers S_OK when nothing in it is in use any more. It is polled because the
    // last objects and threads may need a moment to go.
    EXPECT_TRUE(DtmSite::WaitUntil([] {
        return files::FindFunction<HRESULT()>(GetLibraryFolder() + u"\\QX_Pravant_HART.so",
                                              "DllCanUnloadNow")() == S_OK;
    }));
}

}  // namespace
