/*
 * Tests the helpers that move work out of the current call: a window that delivers posted
 * messages, a thread that runs a function object, and a ticker that reports progress. The message
 * tests pump on their own thread, so they decide when delivery happens; the others wait on events
 * or poll a state. Recurring themes are who keeps an object alive until its work is over, and what
 * happens when no thread can be started or the process is ending.
 */
#include <atomic>
#include <cstdlib>
#include <stdexcept>

#include "foundation/Exceptions.h"
#include "foundation/InvokeDecoupler.h"
#include "foundation/LanguageSupport.h"
#include "foundation/Logger.h"
#include "foundation/MessageDecoupler.h"
#include "foundation/ProgressTicker.h"
#include "foundation/Threading.h"
#include "support/ApartmentThread.h"
#include "support/EndlessMessages.h"
#include "support/ErrorOf.h"
#include "support/GlobalLog.h"
#include "support/NoMoreThreads.h"
#include "support/SilentDTMNotification.h"

namespace {

using testing::ElementsAre;

struct Target : IDecoupledMessages {
    void OnMessage(uint32_t message, WPARAM wParam, LPARAM) override {
        EXPECT_EQ(message, CMessageDecoupler::DecoupledMessage);
        calls.push_back("message " + std::to_string(wParam));
        // Pumping inside the handler lets a release request that is already queued arrive while
        // this message is still being handled.
        if (isPumping) PumpMessages();
        calls.push_back("done");
    }
    void AsynchronousReleaseDTM() override { calls.push_back("release"); }
    bool isPumping = false;
    std::vector<std::string> calls;
};

TEST(MessageDecoupler, DeliversWhatWasPostedAndThenReleases) {
    Target target;
    const std::shared_ptr<CMessageDecoupler> decoupler = CMessageDecoupler::Create(&target);
    const HWND window = decoupler->GetWindow();
    PostMessage(window, CMessageDecoupler::DecoupledMessage, 1, 0);
    PostMessage(window, CMessageDecoupler::DecoupledMessage, 2, 0);
    EXPECT_TRUE(decoupler->PostReleaseRequest());
    EXPECT_TRUE(target.calls.empty());  // nothing runs inside the call that asked
    PumpMessages();
    EXPECT_THAT(target.calls, ElementsAre("message 1", "done", "message 2", "done", "release"));
    // After the release the window takes no more messages and no second request is accepted.
    EXPECT_FALSE(PostMessage(decoupler->GetWindow(), CMessageDecoupler::DecoupledMessage, 3, 0));
    EXPECT_FALSE(decoupler->PostReleaseRequest());
    // The test's own reference is the last one, so the decoupler has let go of itself.
    EXPECT_EQ(decoupler.use_count(), 1);
}

TEST(MessageDecoupler, ReleasesOnlyWhenNothingOfItRunsAnyMore) {
    Target target;
    target.isPumping = true;
    // Just a weak pointer is kept: the decoupler must hold itself alive until its release.
    const std::weak_ptr<CMessageDecoupler> decoupler = CMessageDecoupler::Create(&target);
    PostMessage(decoupler.lock()->GetWindow(), CMessageDecoupler::DecoupledMessage, 1, 0);
    decoupler.lock()->PostReleaseRequest();
    PumpMessages();
    // The nested pump meets the release request between "message 1" and "done", yet the release
    // has to wait until the handler has returned. Otherwise the target could go while its own code
    // is still on the stack.
    EXPECT_THAT(target.calls, ElementsAre("message 1", "done", "release"));
    EXPECT_TRUE(decoupler.expired());
}

TEST(MessageDecoupler, WorksWithoutATarget) {
    const std::weak_ptr<CMessageDecoupler> decoupler = CMessageDecoupler::Create(nullptr);
    const HWND window = decoupler.lock()->GetWindow();
    // Without a target the message still counts as handled and is answered with 1.
    EXPECT_EQ(SendMessage(window, CMessageDecoupler::DecoupledMessage, 1, 0), 1);
    decoupler.lock()->PostReleaseRequest();
    PumpMessages();
    EXPECT_TRUE(decoupler.expired());
}

struct Failing : IDecoupledFunctionObject {
    explicit Failing(HANDLE gone) : destroyed(std::move(gone)) {}
    ~Failing() override {
        // CoInitialize gives S_OK just on a thread that has no apartment yet and S_FALSE on one
        // that has. So this tells whether the work is destroyed after its thread has closed the
        // apartment.
        EXPECT_EQ(CoInitialize(), S_OK) << "the thread's own apartment has ended";
        CoUninitialize();
        SetEvent(destroyed);
    }
    void Invoke() override { throw std::runtime_error("no such control"); }
    HANDLE destroyed;
};

TEST(InvokeDecouplerThreads, LogsWhatTheWorkThrowsAndLetsGoOfIt) {
    EXPECT_FALSE(CInvokeDecoupler().Invoke(nullptr));
    const HANDLE destroyed = CreateEvent(true, false);
    const std::string log = LoggedBy([&] {
        EXPECT_TRUE(CInvokeDecoupler().Invoke(std::make_unique<Failing>(destroyed)));
        // The log is read once the work has been destroyed, by which time the entry for its
        // exception has to be written.
        WaitForSingleObject(destroyed, INFINITE);
    });
    EXPECT_THAT(log, testing::HasSubstr("C++ Exception\nno such control\n"));
    const NoMoreThreads limit;
    std::unique_ptr<IDecoupledFunctionObject> work = std::make_unique<Failing>(destroyed);
    // std::move is just a cast. Invoke must leave the pointer alone when it can't start a thread,
    // so that the caller still owns the work and can do something else with it.
    EXPECT_FALSE(CInvokeDecoupler().Invoke(std::move(work)));
    EXPECT_TRUE(work) << "still the caller's";
}

// Set first and so destroyed last, when no other static object of the program is left.
struct LastOfAll {
    ~LastOfAll() {
        if (action) action();
    }
    std::function<void()> action;
};
// Lower numbers are constructed earlier, and 101 is the lowest that isn't reserved for the
// implementation. Static objects are destroyed in reverse order, which puts this one at the end.
[[gnu::init_priority(101)]] LastOfAll lastOfAll;

struct Late : IDecoupledFunctionObject {
    Late(HANDLE begin, HANDLE end) : mayBegin(std::move(begin)), done(std::move(end)) {}
    void Invoke() override {
        // Holds the work back until the process is ending, so that the logger and the texts are
        // first used here when other static objects are gone.
        WaitForSingleObject(mayBegin, INFINITE);
        GetLogger()->WriteLine(GetLanguageText(u"STOP"));
        SetEvent(done);
    }
    const HANDLE mayBegin, done;
};

TEST(InvokeDecoupler, ItsWorkStillHasTextsAndLogWhenTheProcessEnds) {
    const auto endWhileItRuns = [] {
        GetLogger()->Configure(u"<Configuration/>");  // to the standard error output
        GetLanguageSupport()->AddText(u"STOP", u"The valve has stopped");
        const HANDLE ending = CreateEvent(true, false), done = CreateEvent(true, false);
        CInvokeDecoupler().Invoke(std::make_unique<Late>(ending, done));
        // Called by the destructor of lastOfAll during std::exit. It lets the work begin and keeps
        // the process from ending until the line is written.
        lastOfAll.action = [=] {
            SetEvent(ending);
            WaitForSingleObject(done, INFINITE);
        };
        std::exit(0);
    };
    // The code runs in a child process, so its exit and its logger configuration don't affect the
    // other tests. The text is looked for in the child's standard error output.
    EXPECT_EXIT(endWhileItRuns(), testing::ExitedWithCode(0), "The valve has stopped");
}

class RecordedProgress : public CSilentDTMNotification {
  public:
    void SignalProgress(std::u16string_view, uint16_t percent, bool show) override {
        const CAutoLock lock(lock_.GetCriticalSection());
        // A report that hides the progress is stored as a negative number, so hiding at 100
        // percent becomes -100.
        reports_.push_back(show ? percent : -percent);
        // One more than the six reports that the stepping test compares, so these are all in
        // before it stops the run.
        if (reports_.size() >= 7) enough.Set();
    }
    std::vector<int> Take() {
        const CAutoLock lock(lock_.GetCriticalSection());
        return std::exchange(reports_, {});
    }
    Threading::CEvent enough{true, false};

  private:
    Threading::CCriticalSection lock_;
    std::vector<int> reports_;
};

TEST(ProgressTickerThreads, StepsUntilItIsStopped) {
    using State = CProgressTicker::State;
    const EndlessMessages endless;
    RecordedProgress progress;
    const auto ticker = CProgressTicker::Create();
    EXPECT_EQ(ErrorOf([&] { ticker->RunProgress(1, 1, u""); }), ErrorCode::NotInitialized);
    EXPECT_EQ(ticker->StopProgress(true), State::Stopped);
    {
        // No thread can be started in this block: Start must say so and leave the ticker stopped,
        // ready for the later attempt.
        const NoMoreThreads limit;
        EXPECT_FALSE(ticker->Start(&progress, nullptr, true));
        EXPECT_EQ(ticker->GetState(), State::Stopped);
    }
    EXPECT_TRUE(ticker->Start(&progress, nullptr, true));
    // Starting a ticker that already runs succeeds as well.
    EXPECT_TRUE(ticker->Start(&progress, nullptr, true));
    EXPECT_EQ(ErrorOf([&] { ticker->RunProgress(1, 101, u""); }), ErrorCode::InvalidArgument);

    EXPECT_EQ(ticker->StopProgress(true), State::Idle);  // no run: the next one must not suffer from it
    // A second argument of type int is the step in percent. With 30 the reports are 0, 30, 60, 90,
    // then 100 as the cap, after which the run goes on from 30.
    EXPECT_TRUE(ticker->RunProgress(1, 30, u"Working"));
    // Refused because a run is already going on; the reports below show that the first one isn't
    // disturbed.
    EXPECT_FALSE(ticker->RunProgress(1, 1u, u"Something else"));
    WaitForSingleObject(progress.enough.GetHandle(), INFINITE);
    EXPECT_EQ(ticker->StopProgress(true), State::Idle);
    std::vector<int> reports = progress.Take();
    EXPECT_EQ(reports.back(), -100);
    // How many steps come before the stop depends on timing, so just the first six are compared,
    // and the closing -100 was checked beforehand.
    reports.resize(6);
    EXPECT_THAT(reports, ElementsAre(0, 30, 60, 90, 100, 30));
    ticker->Stop();
    EXPECT_EQ(ticker->GetState(), State::Stopped);
}

struct Finished : IProgressFinished {
    void OnProgressFinished() override { ++count; }
    std::atomic<int> count{0};
};

TEST(ProgressTickerThreads, ATimedRunEndsByItself) {
    RecordedProgress progress;
    Finished finished;
    const auto ticker = CProgressTicker::Create();
    ticker->Start(&progress, &finished, true);
    // The unsigned suffix matters: it selects the run that ends by itself, where a plain int would
    // be taken as a step.
    EXPECT_TRUE(ticker->RunProgress(5, 20u, u""));
    // Messages are pumped while waiting for the run to end, so that this thread's queue keeps
    // being served.
    while (ticker->GetState() != CProgressTicker::State::Idle)
        PumpMessages();
    const std::vector<int> reports = progress.Take();
    EXPECT_EQ(reports.front(), 0);
    EXPECT_EQ(reports.back(), -100);
    // Leaves out the last report: the closing -100 would break the ascending order.
    EXPECT_TRUE(std::is_sorted(reports.begin(), reports.end() - 1));
    EXPECT_EQ(finished.count, 1);
}

}  // namespace
