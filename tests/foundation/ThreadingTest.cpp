/*
 * Runs real threads and apartments against the locks, the interface table and the waiting
 * functions. The fixture gives each of four apartments a runner registered in the global interface
 * table, so that any thread can have work done in any apartment by a call it waits for. The lock
 * cases build chains of such calls and record in a shared list who got in when. The remaining
 * cases check cookies of the table, waits that dispatch messages, and sections and mutexes left in
 * unusual ways.
 */
#include "foundation/Threading.h"

#include <random>

#include "foundation/Exceptions.h"
#include "foundation/GIT.h"
#include "platform/com/Classes.h"
#include "platform/threads/Clock.h"
#include "support/ApartmentThread.h"
#include "support/ErrorOf.h"
#include "support/Runner.h"
#include "support/User.h"

namespace {

using testing::ElementsAre;
using Threading::CScopedLock;

// Stands for an interface that can't be passed between apartments: the table has to refuse it
// although the object itself is fine.
struct Unregistered : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{5B0A2F0E-1C4B-4B5B-9F0F-3D2E6C7A8B02}"_guid;
};
struct HomeBody final : ComObject<Unregistered> {};

// Blocks without dispatching messages, so the waiting thread serves no calls meanwhile.
void WaitFor(const Threading::CEvent& event) {
    WaitForSingleObject(event.GetHandle(), INFINITE);
}

// Apartments that call one another while they need the same lock.
class LogicalThreadLockThreads : public testing::Test {
  protected:
    enum Place : size_t { Worker, Frame, Stranger, Other, kPlaces };

    // Each runner is made and registered on its apartment's own thread, since that is where its
    // calls are to run. The work refers to i and so has to be finished before the loop goes on.
    LogicalThreadLockThreads() {
        for (size_t i = 0; i < kPlaces; ++i)
            apartments_[i].Do(
                [&] { runners_[i] = GetGIT()->RegisterInterface(MakeObject<Runner>().Get(), IRunner::iid); });
    }
    // The members go after this body, so the apartments are still there when the table lets go of
    // their runners.
    ~LogicalThreadLockThreads() override {
        for (const uint32_t runner : runners_)
            GetGIT()->RevokeInterface(runner);
    }

    void Start(size_t place, std::function<void()> work) { apartments_[place].Post(std::move(work)); }
    void Do(size_t place, const std::function<void()>& work) { apartments_[place].Do(work); }
    // As a call of the calling thread, which waits for it.
    void Call(size_t place, const std::function<void()>& work) {
        EXPECT_EQ(GetGIT()->GetInterface<IRunner>(runners_[place])->Run(work), S_OK);
    }
    // The empty call comes back once the place has served it. A thread in the middle of its work
    // does that while it waits for the lock, so after the return it is known to be waiting.
    void UntilItWaits(size_t place) {  // only then it serves calls
        Call(place, [] {});
    }

    Threading::CLogicalThreadLock lock;
    std::vector<std::string> order;  // written under the lock only

  private:
    ApartmentThread apartments_[kPlaces];
    uint32_t runners_[kPlaces]{};
};

TEST_F(LogicalThreadLockThreads, LetsInWhomTheHolderCalledAndNobodyElse) {
    Do(Worker, [&] {
        const CScopedLock held(&lock);
        Start(Other, [&] {
            const CScopedLock waited(&lock);
            order.push_back("other");
        });
        // Without this, Other might not have reached the lock yet, and its last place in the order
        // would prove nothing.
        UntilItWaits(Other);
        Call(Frame, [&] {
            // A different thread than the holder's, but it works for the holder, who waits for
            // this call. Waiting here would block both for ever.
            const CScopedLock onTheFramesThread(&lock);
            order.push_back("called");
            Call(Worker, [&] {
                const CScopedLock again(&lock);
                order.push_back("called back");
            });
        });
        order.push_back("holder");
    });
    // The empty job comes after the one that was posted, so Other is done with the list when it is
    // read.
    Do(Other, [] {});
    EXPECT_THAT(order, ElementsAre("called", "called back", "holder", "other"));
}

TEST_F(LogicalThreadLockThreads, ACallInTheMiddleOfTheHoldersWorkWaitsForWhoCameInSince) {
    Threading::CEvent arrived(true, false);
    Do(Worker, [&] {
        const CScopedLock held(&lock);
        // While Worker waits for this call it serves others, which is how the stranger's call gets
        // onto its thread.
        Call(Frame, [&] {
            const CScopedLock again(&lock);
            Start(Stranger, [&] {
                Call(Worker, [&] {
                    arrived.Set();
                    const CScopedLock waited(&lock);
                    order.push_back("guest");
                });
            });
            // The event alone is not enough, because it is set before the guest asks for the lock.
            // The call to Worker that follows is served only when the guest waits there.
            WaitFor(arrived);
            UntilItWaits(Worker);
            order.push_back("called");
        });
        order.push_back("holder");  // who can't go on before the guest has left
    });
    EXPECT_THAT(order, ElementsAre("called", "guest", "holder"));
}

TEST_F(LogicalThreadLockThreads, AGuestMayBeCalledBackThroughAnyApartment) {
    Threading::CEvent left(true, false);
    Do(Worker, [&] {
        const CScopedLock held(&lock);
        Call(Frame, [&] {
            // Frame doesn't take the lock here, so nobody has come in since the holder and the
            // guest needn't wait.
            Start(Stranger, [&] {
                Call(Worker, [&] {
                    const CScopedLock guest(&lock);
                    Call(Other, [&] {
                        // Other is a third thread, let in because the guest who called it is
                        // inside at the moment.
                        const CScopedLock calledByTheGuest(&lock);
                        order.push_back("called by the guest");
                    });
                    order.push_back("guest");
                });
                left.Set();
            });
            // Keeps the holder's call open until the guest has left, so everything the guest does
            // falls into the middle of the holder's work.
            WaitFor(left);
        });
        order.push_back("holder");
    });
    EXPECT_THAT(order, ElementsAre("called by the guest", "guest", "holder"));
}

// Everybody locks and calls everybody at random, so that calls arrive in the middle of whatever goes on.
TEST_F(LogicalThreadLockThreads, OneWorksInsideAndNobodyWaitsForEver) {
    int inside = 0;  // the thread sanitizer sees it, too, when two use it at once
    // Sleep(0) offers the processor to other threads while the count is raised, which makes a
    // second one inside more likely to be seen.
    const auto work = [&] {
        EXPECT_EQ(++inside, 1);
        SystemClock().Sleep(0);
        --inside;
    };
    const std::function<void(std::minstd_rand&, int)> act = [&](std::minstd_rand& random, int depth) {
        const bool locks = random() % 4 != 0;
        // Without a lock to take, about one time in four, this holds nothing. Such steps still
        // make calls, so chains with gaps in them occur as well.
        const CScopedLock held(locks ? &lock : nullptr);
        // Work is done before, between and after the calls: two calls give work, call, work, call,
        // work. At depth 0 no call is made, which ends the recursion.
        for (int calls = depth == 0 ? 0 : random() % 3; calls >= 0; --calls) {
            if (locks) work();
            if (calls > 0) Call(random() % kPlaces, [&] { act(random, depth - 1); });
        }
    };

    HANDLE finished[kPlaces];
    for (size_t place = 0; place < kPlaces; ++place) {
        finished[place] = CreateEvent(true, false);
        Start(place, [&, place] {
            // Fixed seeds give each place the same sequence in every run. They start at 1 because
            // this generator treats 0 like 1.
            std::minstd_rand random(static_cast<uint32_t>(place + 1));
            for (int round = 0; round < 200; ++round)
                act(random, 8);
            SetEvent(finished[place]);
        });
    }
    // The limit turns a deadlock into a failed expectation instead of an endless wait.
    EXPECT_EQ(WaitForMultipleObjects(kPlaces, finished, true, 50000), WAIT_OBJECT_0);
}

TEST(InterfaceTable, IsMadeWhenItIsFirstNeeded) {
    // Fetched before the class is taken away, so that the same table can be put back further down.
    const auto table = CreateInstance<IGlobalInterfaceTable>(CLSID_StdGlobalInterfaceTable);
    RegisterClass(CLSID_StdGlobalInterfaceTable, nullptr);
    CGIT early;
    // Cookie 0 stands for no interface and is answered without a table; cookie 1 needs one and
    // throws.
    EXPECT_FALSE(early.GetInterface<IRunner>(0));
    EXPECT_THROW(early.GetInterface<IRunner>(1), _com_error);
    early.RevokeInterface(1);
    RegisterClass(CLSID_StdGlobalInterfaceTable,
                  [table](const GUID& iid, void** object) { return table->QueryInterface(iid, object); });
    // The failure before is not remembered: the same object now gets its table, which merely
    // doesn't know the cookie.
    EXPECT_FALSE(early.GetInterface<IRunner>(1));
}

TEST(InterfaceTable, RefusesWhatCantCrossAndForgetsWhatIsRevoked) {
    CoInitialize();
    const auto object = MakeObject<HomeBody>();
    EXPECT_EQ(ErrorOf([&] { GetGIT()->RegisterInterface(object.Get(), Unregistered::iid); }),
              ErrorCode::GitRegistrationFailed);
    // The runner has no other owner, so the registration alone keeps it alive.
    const uint32_t cookie = GetGIT()->RegisterInterface(MakeObject<Runner>().Get(), IRunner::iid);
    EXPECT_TRUE(GetGIT()->GetInterface<IRunner>(cookie));
    GetGIT()->RevokeInterface(cookie);
    EXPECT_FALSE(GetGIT()->GetInterface<IRunner>(cookie));
    EXPECT_FALSE(GetGIT()->GetInterface<IRunner>(0));
    GetGIT()->RevokeInterface(0);
    CoUninitialize();
}

TEST(PumpingWait, DispatchesMessagesButNoInputAndKeepsItsTime) {
    std::vector<uint32_t> seen;
    const HWND window = CreateMessageWindow([&](HWND, uint32_t message, WPARAM, LPARAM) -> LRESULT {
        seen.push_back(message);
        return 0;
    });
    const HWND box = CreateWindow({u"EDIT", HWND::None, {0, 0, 100, 24}, WS_VISIBLE});
    SetFocus(box);
    User user;
    user.Type(u"lost");
    user.Click(box);
    PostMessage(window, WM_APP + 1, 0, 0);
    PumpMessages();
    EXPECT_THAT(seen, ElementsAre(WM_APP + 1));
    // The typed text must not turn up in the box later either.
    user.Run();
    EXPECT_EQ(GetWindowText(box), u"");
    DestroyWindow(box);

    const Threading::CEvent never(true, false);
    PostMessage(window, WM_APP, 0, 0);
    // The wait lasts its 20 milliseconds, yet the message posted before it has been delivered.
    EXPECT_EQ(WaitForMultipleObjectsPumpingMessages(1, &never.GetHandle(), false, 20), WAIT_TIMEOUT);
    EXPECT_EQ(seen.back(), WM_APP);
    const Threading::CEvent set(true, true);
    EXPECT_TRUE(WaitForObjectPumpingMessages(set.GetHandle(), INFINITE));
    EXPECT_FALSE(WaitForObjectPumpingMessages(nullptr, 0));
    DestroyWindow(window);
}

TEST(PumpingWait, EndsThoughTheMessagesNeverDo) {
    Threading::CEvent set(true, false);
    int seen = 0;
    const HWND window = CreateMessageWindow([&](HWND self, uint32_t, WPARAM, LPARAM) -> LRESULT {
        // Set at exactly the tenth message, so the event stays unset after the Reset below
        // although messages keep coming.
        if (++seen == 10) set.Set();
        // Each message posts the next, so the queue is never empty and a wait that first empties
        // it would not end.
        return PostMessage(self, WM_APP, 0, 0);
    });
    PostMessage(window, WM_APP, 0, 0);
    EXPECT_TRUE(WaitForSingleObjectPumpingMessages(set.GetHandle(), INFINITE));
    set.Reset();
    EXPECT_FALSE(WaitForSingleObjectPumpingMessages(set.GetHandle(), 20));
    DestroyWindow(window);
}

TEST(AutoLockThreads, LeavesOnce) {
    const Threading::CCriticalSection section;
    const CAutoLock outer(section.GetCriticalSection());
    {
        CAutoLock inner(section.GetCriticalSection());
        // The destructor of inner follows. If it left the section a second time, it would give up
        // what outer still holds.
        inner.Unlock();
    }
    // Has to be another thread, since the owner could enter its own section again.
    WaitForSingleObject(CreateThread([&] {
                            EXPECT_FALSE(section.GetCriticalSection()->try_lock());
                            return 0u;
                        }),
                        INFINITE);
}

TEST(MutexThreads, AMutexWhoseOwnerDiedIsOurs) {
    Threading::CMutex mutex(false);
    // The thread ends without releasing the mutex. The next wait then reports an abandoned mutex,
    // which has to count as acquired.
    WaitForSingleObject(CreateThread([&] { return mutex.Wait(INFINITE) ? 0u : 1u; }), INFINITE);
    EXPECT_TRUE(mutex.Wait(0));
    mutex.Release();
}

}  // namespace
