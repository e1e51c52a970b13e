/*
 * Checks that a call on an object reaches the thread that owns it, whichever thread makes the
 * call. IRunner carries a function across, so a test can see from inside the call where it runs
 * and in what order. Objects change threads through the global interface table: the owner
 * registers one under a cookie, another thread fetches it by that cookie and gets a proxy, and the
 * cookie is revoked in the end. A thread serves incoming calls while it waits for a call of its
 * own, waits with CoWaitForMultipleHandles or dispatches its queue, but not during a plain wait.
 * The tests therefore fix the order of events between threads with handles, and choose the kind of
 * wait by whether somebody still needs the waiting thread.
 */
#include "platform/com/Apartment.h"

#include <atomic>
#include <new>
#include <stdexcept>
#include <vector>

#include "platform/com/CallGate.h"
#include "platform/com/Classes.h"
#include "support/ApartmentThread.h"

namespace {

using testing::ElementsAre;
using Work = std::function<HRESULT()>;

// Runs what it is given, on whatever thread the call arrives at.
struct IRunner : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{3A0C8E57-6E7B-4F42-8E0E-0C8C2D0E6A01}"_guid;
    // The work is passed by reference and mostly captures locals of the caller, which works
    // because the caller stays in Run until the answer is there.
    virtual HRESULT Run(const Work& work) = 0;
    virtual HRESULT GetFriend(IRunner** other) = 0;
};

// Call hands the lambda the real object on the owner's thread and brings its HRESULT back to the
// caller.
struct RunnerProxy final : com::Proxy<IRunner> {
    using Proxy::Proxy;
    HRESULT Run(const Work& work) override {
        return Call([&](IRunner& target) { return target.Run(work); });
    }
    HRESULT GetFriend(IRunner** other) override {
        // A bare pointer from the owner's thread would be of no use to the caller. Put therefore
        // packs the interface on the owner's side and Get unpacks it on the caller's, where it
        // becomes whatever that thread may use. A null friend passes through as null with S_OK.
        com::PassedInterface passed;
        const HRESULT hr = Call([&](IRunner& target) {
            com_ptr<IRunner> found;
            const HRESULT called = target.GetFriend(found.Receive());
            return FAILED(called) ? called : passed.Put(found.Get(), IRunner::iid);
        });
        return FAILED(hr) ? hr : passed.Get(IRunner::iid, reinterpret_cast<void**>(other));
    }
};
// Registers the proxy class during static initialisation, before a test can let an IRunner cross.
const com::ProxyRegistration<RunnerProxy> registration;

// Has no proxy registration on purpose: Runner implements it, yet it can't be reached from another
// thread.
struct IUnproxied : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{3A0C8E57-6E7B-4F42-8E0E-0C8C2D0E6A02}"_guid;
};

struct Runner : ComObject<IRunner, IUnproxied> {
    ~Runner() override {
        // Notes the thread that destroys the object, so that tests can tell whether the owner did
        // it.
        if (destroyedOn) *destroyedOn = GetCurrentThreadId();
    }
    HRESULT Run(const Work& work) override { return work(); }
    // The temporary com_ptr adds a reference and Detach leaves it to the caller, while companion
    // keeps its own. Without a companion the result is null and still S_OK.
    HRESULT GetFriend(IRunner** other) override {
        *other = com_ptr(companion).Detach();
        return S_OK;
    }
    std::atomic<uint32_t>* destroyedOn = nullptr;
    com_ptr<IRunner> companion;
};

// IFreeThreaded lets the table hand this object itself to other threads, without a proxy.
struct FreeRunner final : ComObject<IRunner, IFreeThreaded> {
    HRESULT Run(const Work& work) override { return work(); }
    HRESULT GetFriend(IRunner**) override { return E_NOTIMPL; }
};

// The table is asked for anew each time, on whatever thread needs it, and cookies from one call
// are valid in the next.
com_ptr<IGlobalInterfaceTable> Table() {
    return CreateInstance<IGlobalInterfaceTable>(CLSID_StdGlobalInterfaceTable);
}

// Must run on the thread that is to own the object, since calls will be served there. The table
// keeps the object alive, so callers may drop their own reference at once.
uint32_t Register(IRunner* object) {
    uint32_t cookie = 0;
    EXPECT_EQ(Table()->RegisterInterfaceInGlobal(object, IRunner::iid, &cookie), S_OK);
    EXPECT_NE(cookie, 0u);
    return cookie;
}

// A failure isn't reported but shows as a null pointer, which several tests check for.
com_ptr<IRunner> Fetch(uint32_t cookie) {
    com_ptr<IRunner> object;
    Table()->GetInterfaceFromGlobal(cookie, IRunner::iid, object.Receive());
    return object;
}

void Revoke(uint32_t cookie) {
    EXPECT_EQ(Table()->RevokeInterfaceFromGlobal(cookie), S_OK);
}

// An object that another thread made, as the calling thread sees it.
com_ptr<IRunner> RunnerOf(ApartmentThread& owner, std::atomic<uint32_t>* destroyedOn = nullptr) {
    uint32_t cookie = 0;
    owner.Do([&] {
        const auto runner = MakeObject<Runner>();
        runner->destroyedOn = destroyedOn;
        cookie = Register(runner.Get());
    });
    // Fetched before the cookie is revoked, since the table holds the object until then.
    // Afterwards the proxy alone keeps it alive, and dropping the proxy ends the object.
    const com_ptr<IRunner> proxy = Fetch(cookie);
    Revoke(cookie);
    return proxy;
}

// The id is written on the runner's thread and read here only after Run has returned, so it needs
// no lock.
uint32_t ThreadOf(IRunner& runner) {
    uint32_t id = 0;
    EXPECT_EQ(runner.Run([&] {
        id = GetCurrentThreadId();
        return S_OK;
    }),
              S_OK);
    return id;
}

// The test's own thread is an apartment, as the frame's is.
class ApartmentThreads : public testing::Test {
  protected:
    ApartmentThreads() { CoInitialize(); }
    ~ApartmentThreads() override { CoUninitialize(); }

    const uint32_t here = GetCurrentThreadId();
};

TEST_F(ApartmentThreads, ACallTravelsToTheOwnerAndBackIntoTheWaitingCaller) {
    ApartmentThread owner;
    const com_ptr<IRunner> remote = RunnerOf(owner);
    const auto local = MakeObject<Runner>();
    const uint32_t cookie = Register(local.Get());
    std::vector<uint32_t> threads;

    // The owner calls back into this thread, which is still waiting in the outer Run and has to
    // serve the inner call meanwhile. S_FALSE from the innermost function must come back unchanged
    // through both calls.
    const HRESULT hr = remote->Run([&] {
        threads.push_back(GetCurrentThreadId());
        return Fetch(cookie)->Run([&] {
            threads.push_back(GetCurrentThreadId());
            return S_FALSE;
        });
    });
    EXPECT_EQ(hr, S_FALSE);
    EXPECT_THAT(threads, ElementsAre(ThreadOf(*remote), here));
    Revoke(cookie);
}

TEST_F(ApartmentThreads, WaitingForACallServesCallsOfOthersAndLeavesMessages) {
    ApartmentThread busy;
    ApartmentThread stranger;
    const com_ptr<IRunner> remote = RunnerOf(busy);
    const auto local = MakeObject<Runner>();
    const uint32_t cookie = Register(local.Get());
    std::vector<int> order;
    // The window notes when ordinary messages are delivered, in the same list as the calls, so
    // that their order can be compared.
    const HWND window = CreateMessageWindow([&](HWND, uint32_t, WPARAM number, LPARAM) -> LRESULT {
        order.push_back(static_cast<int>(number));
        return 0;
    });

    // A manual-reset event stays set until ResetEvent, so it makes no difference whether the call
    // or the wait for it comes first.
    const HANDLE served = CreateEvent(true, false);
    const auto callFromStranger = [&](int number) {
        stranger.Post([&, number] {
            Fetch(cookie)->Run([&] {
                order.push_back(number);
                return SetEvent(served) ? S_OK : E_FAIL;
            });
        });
    };

    // Posted before the wait begins, yet it must still lie in the queue when the wait is over.
    PostMessage(window, WM_APP, 10, 0);
    remote->Run([&] {  // returns only when the stranger's call got through
        callFromStranger(1);
        WaitForSingleObject(served, INFINITE);
        return S_OK;
    });
    PostMessage(window, WM_APP, 11, 0);
    ResetEvent(served);
    callFromStranger(2);
    // The first handle is never set, so the wait can only end through the second, at index 1.
    // Index starts at 9 to show that it is written.
    const HANDLE handles[] = {CreateEvent(true, false), served};
    uint32_t index = 9;
    EXPECT_EQ(CoWaitForMultipleHandles(INFINITE, handles, 2, &index), S_OK);
    EXPECT_EQ(index, 1u);
    // Now only the handle that is never set is waited for, so the 20 milliseconds run out.
    EXPECT_EQ(CoWaitForMultipleHandles(20, handles, 1, &index), RPC_S_CALLPENDING);
    EXPECT_THAT(order, ElementsAre(1, 2));
    // Only now are the window's messages delivered, in the order in which they were posted.
    DispatchQueue();
    EXPECT_THAT(order, ElementsAre(1, 2, 10, 11));

    // The stranger's work refers to variables of this test, and it may still be on its way back
    // from the last call, so its thread ends first.
    stranger.Stop();
    DestroyWindow(window);
    Revoke(cookie);
}

TEST_F(ApartmentThreads, WaitingEndsOnTimeThoughTheCallsNeverCease) {
    const uint32_t cookie = Register(MakeObject<Runner>().Get());
    bool enough = false;  // of this thread
    // Each call stays here until something new is in the queue. With two callers the next call is
    // thus there before the present one ends, and a wait that served calls until none was left
    // would never return.
    const auto untilTheNextCallIsThere = [&] {
        if (!enough) MsgWaitForMultipleObjects(0, nullptr, false, INFINITE);
        return enough ? S_FALSE : S_OK;
    };
    const auto callOnAndOn = [&] {
        while (Fetch(cookie)->Run(untilTheNextCallIsThere) == S_OK)
            continue;
        return 0u;
    };
    const HANDLE callers[] = {CreateThread(callOnAndOn), CreateThread(callOnAndOn)};
    uint32_t index;
    // Both callers are still busy, so only the time can end this wait.
    EXPECT_EQ(CoWaitForMultipleHandles(20, callers, 2, &index), RPC_S_CALLPENDING);
    DispatchQueue();  // so does this
    enough = true;
    // The callers need one more answer, S_FALSE, to leave their loops. This wait serves their
    // calls, whereas a plain one would hang.
    for (const HANDLE& caller : callers)
        EXPECT_EQ(CoWaitForMultipleHandles(INFINITE, &caller, 1, &index), S_OK);
    Revoke(cookie);
}

TEST_F(ApartmentThreads, APlainWaitServesNothingAndPumpingServesInOrder) {
    ApartmentThread caller;
    const uint32_t cookie = Register(MakeObject<Runner>().Get());
    std::vector<int> order;
    const HWND window = CreateMessageWindow([&](HWND, uint32_t, WPARAM number, LPARAM) -> LRESULT {
        order.push_back(static_cast<int>(number));
        return 0;
    });

    const HANDLE answered = CreateEvent(true, false);
    caller.Post([&] {
        Fetch(cookie)->Run([&] {
            order.push_back(1);
            return S_OK;
        });
        SetEvent(answered);
    });
    // With one handle, 0 would mean that the handle is set, and 1 means that there is something in
    // the queue. The call is noticed here but not served.
    EXPECT_EQ(MsgWaitForMultipleObjects(1, &answered, false, INFINITE), 1u);  // the call has arrived
    // Posted after the call has arrived, so that dispatching must deliver 1 before 2.
    PostMessage(window, WM_APP, 2, 0);
    // The caller sets the event only after its call has been answered, which this thread doesn't
    // do while it waits plainly.
    EXPECT_EQ(WaitForSingleObject(answered, 20), WAIT_TIMEOUT);
    EXPECT_THAT(order, ElementsAre());
    DispatchQueue();
    EXPECT_THAT(order, ElementsAre(1, 2));
    // The call has been served by now and nothing more is needed from this thread, so a plain wait
    // is enough.
    EXPECT_EQ(WaitForSingleObject(answered, INFINITE), WAIT_OBJECT_0);
    DestroyWindow(window);
    Revoke(cookie);
}

TEST_F(ApartmentThreads, WhatLeavesACallIsTheCallersFailure) {
    ApartmentThread owner;
    const com_ptr<IRunner> remote = RunnerOf(owner);
    const ErrorInfo info{IRunner::iid, u"Pravant", u"The valve is stuck"};
    // Each case leaves the function in another way: by a returned failure, by a _com_error with
    // its information, or by some other exception. Only std::bad_alloc has a code of its own here,
    // the others become E_UNEXPECTED.
    const struct {
        Work work;
        HRESULT hr;
        std::u16string description;
    } cases[] = {
        {[&] { return SetErrorInfo(info), E_INVALIDARG; }, E_INVALIDARG, info.description},
        {[&]() -> HRESULT { throw _com_error(E_NOTIMPL, info); }, E_NOTIMPL, info.description},
        {[]() -> HRESULT { throw std::bad_alloc(); }, E_OUTOFMEMORY, u""},
        {[]() -> HRESULT { throw std::runtime_error("unexpected"); }, E_UNEXPECTED, u""},
        {[]() -> HRESULT { throw 1; }, E_UNEXPECTED, u""},
    };
    for (const auto& [work, hr, description] : cases) {
        EXPECT_EQ(remote->Run(work), hr);
        // Reading the information also takes it from the thread, so nothing is left over for the
        // next case.
        EXPECT_EQ(GetErrorInfo().value_or(ErrorInfo{}).description, description);
    }
    // The information has moved to the caller and must not stay behind on the thread where it was
    // set.
    owner.Do([&] { EXPECT_FALSE(GetErrorInfo()); });
}

TEST_F(ApartmentThreads, CallsIntoAnEndedApartmentAreDisconnected) {
    ApartmentThread owner;
    std::atomic<uint32_t> destroyedOn = 0;
    com_ptr<IRunner> remote = RunnerOf(owner, &destroyedOn);
    const uint32_t passedOn = Register(remote.Get());
    // Asked for now, as the object can't be called once its apartment has ended.
    const uint32_t ownerId = ThreadOf(*remote);

    // The caller waits already when the apartment ends.
    ApartmentThread caller;
    HRESULT hr = S_OK;
    const HANDLE answered = CreateEvent(true, false);
    const HANDLE blocked = CreateEvent(true, false);
    // The owner notices the call but doesn't serve it, then ends its apartment. The call is thus
    // pending at that moment and must be answered with a failure, or the caller would wait for
    // ever.
    owner.Post([&] {
        SetEvent(blocked);
        MsgWaitForMultipleObjects(0, nullptr, false, INFINITE);  // until the call has arrived
        CoUninitialize();
    });
    WaitForSingleObject(blocked, INFINITE);
    caller.Post([&] {
        hr = Fetch(passedOn)->Run([] { return S_OK; });
        SetEvent(answered);
    });
    // A plain wait will do, because the fetched proxy leads straight to the owner and not through
    // this thread. The limit turns a call that is never answered into a failed test.
    EXPECT_EQ(WaitForSingleObject(answered, 10000), WAIT_OBJECT_0);
    EXPECT_EQ(hr, RPC_E_DISCONNECTED);
    owner.Stop();
    EXPECT_EQ(destroyedOn, ownerId) << "the apartment releases its objects when it ends";

    // The proxy outlives the apartment: calls report the disconnection, and neither a query nor
    // the table yields the object any more. The cookie remains valid for revoking.
    EXPECT_EQ(remote->Run([] { return S_OK; }), RPC_E_DISCONNECTED);
    EXPECT_FALSE(remote.As<IRunner>());
    EXPECT_FALSE(Fetch(passedOn));
    Revoke(passedOn);
    // Letting go of a proxy must also work when there is no owner left to tell.
    remote = nullptr;
}

TEST_F(ApartmentThreads, AThreadThatEndsWithoutCeremonyAnswersItsCallersToo) {
    uint32_t cookie = 0;
    // Made here but registered by the other thread, which thereby becomes its owner. The test
    // holds a reference because the ended thread never releases the registered one, and the
    // Release at the end makes up for that.
    const auto runner = MakeObject<Runner>();
    const HANDLE registered = CreateEvent(true, false);
    const HANDLE thread = CreateThread([&] {
        CoInitialize();
        cookie = Register(runner.Get());
        SetEvent(registered);
        MsgWaitForMultipleObjects(0, nullptr, false, INFINITE);
        return 0u;
    });
    WaitForSingleObject(registered, INFINITE);
    // The arriving call is what wakes the thread, which then returns without CoUninitialize, so
    // the answer has to come from the thread's end itself.
    EXPECT_EQ(Fetch(cookie)->Run([] { return S_OK; }), RPC_E_DISCONNECTED);
    WaitForSingleObject(thread, INFINITE);
    Revoke(cookie);
    runner->Release();  // what the ended thread gave up
}

TEST_F(ApartmentThreads, TheLastReleaseIsDoneByTheOwnerWithoutWaiting) {
    std::atomic<uint32_t> destroyedOn = 0;
    ApartmentThread owner;
    com_ptr<IRunner> remote = RunnerOf(owner, &destroyedOn);
    const uint32_t ownerId = ThreadOf(*remote);
    const HANDLE released = CreateEvent(true, false);
    // The owner is kept in a plain wait while the last references go, and sees that the object
    // still exists.
    owner.Post([&] {
        WaitForSingleObject(released, INFINITE);
        EXPECT_EQ(destroyedOn, 0u);
    });
    com_ptr<IUnknown> other = remote.As<IUnknown>();
    remote = nullptr;
    // This is the last reference. If the release waited for the owner, the test would hang here,
    // since the owner waits for an event that is set only afterwards.
    other = nullptr;
    SetEvent(released);
    // Returns once the owner has got through its earlier work, the release included.
    owner.Do([] {});
    EXPECT_EQ(destroyedOn, ownerId);
}

TEST_F(ApartmentThreads, AProxyStandsForItsObjectWhereverItGoes) {
    ApartmentThread owner;
    ApartmentThread third;
    const com_ptr<IRunner> remote = RunnerOf(owner);
    const uint32_t ownerId = ThreadOf(*remote);
    EXPECT_EQ(ThreadOf(*remote.As<IRunner>()), ownerId);
    // Identity in COM is the IUnknown pointer, so it has to be the same whichever interface of the
    // proxy is asked.
    EXPECT_EQ(remote.As<IRunner>().As<IUnknown>(), remote.As<IUnknown>());
    EXPECT_FALSE(remote.As<IUnproxied>());
    EXPECT_FALSE(remote.As<IFreeThreaded>());

    // What is registered here is a proxy, yet the third thread's calls must go to the owner and
    // not through this thread.
    const uint32_t cookie = Register(remote.Get());
    third.Do([&] { EXPECT_EQ(ThreadOf(*Fetch(cookie)), ownerId); });
    owner.Do([&] {
        const com_ptr<IRunner> itself = Fetch(cookie);
        // Back on its own thread the object appears as itself, which the cast to Runner proves,
        // since a proxy is no Runner.
        EXPECT_NE(dynamic_cast<Runner*>(itself.Get()), nullptr);
        const uint32_t again = Register(itself.Get());
        // Registered by the owner this time, the object still gets the same proxy identity that
        // the test already holds.
        third.Do([&] { EXPECT_EQ(Fetch(again).As<IUnknown>(), remote.As<IUnknown>()); });
        Revoke(again);
    });
    Revoke(cookie);
}

TEST_F(ApartmentThreads, InterfacesTravelAsResults) {
    ApartmentThread owner;
    uint32_t cookie = 0;
    owner.Do([&] {
        const auto runner = MakeObject<Runner>();
        runner->companion = MakeObject<Runner>();
        cookie = Register(runner.Get());
    });
    const com_ptr<IRunner> remote = Fetch(cookie);
    com_ptr<IRunner> companion;
    ASSERT_EQ(remote->GetFriend(companion.Receive()), S_OK);
    EXPECT_EQ(ThreadOf(*companion), ThreadOf(*remote));
    com_ptr<IRunner> none;
    // The companion has no companion of its own, so null travels as a successful result.
    EXPECT_EQ(companion->GetFriend(none.Receive()), S_OK);
    EXPECT_FALSE(none);
    Revoke(cookie);
}

TEST_F(ApartmentThreads, TheTableTakesWhatCanCross) {
    const com_ptr<IRunner> runner = MakeObject<Runner>();
    const com_ptr<IRunner> free = MakeObject<FreeRunner>();
    // Starts at 7 to show that a failed registration sets the cookie to 0.
    uint32_t cookie = 7;
    EXPECT_EQ(Table()->RegisterInterfaceInGlobal(runner.Get(), IUnproxied::iid, &cookie), E_NOINTERFACE);
    EXPECT_EQ(cookie, 0u);
    // This fails for another reason than the line before: FreeRunner doesn't implement IUnproxied
    // at all.
    EXPECT_EQ(Table()->RegisterInterfaceInGlobal(free.Get(), IUnproxied::iid, &cookie), E_NOINTERFACE);
    EXPECT_EQ(Table()->RegisterInterfaceInGlobal(nullptr, IRunner::iid, &cookie), E_INVALIDARG);

    cookie = Register(free.Get());
    ApartmentThread other;
    other.Do([&] { EXPECT_EQ(Fetch(cookie), free) << "handed out as it is"; });
    Revoke(cookie);
    EXPECT_FALSE(Fetch(cookie));
    EXPECT_EQ(Table()->RevokeInterfaceFromGlobal(cookie), E_INVALIDARG);

    // Without an apartment a thread can call, but nobody could call what it made.
    cookie = Register(runner.Get());
    // This thread never calls CoInitialize. It can't register an object, as nobody could serve
    // calls to it, but it can fetch one and call it.
    const HANDLE thread = CreateThread([&] {
        uint32_t own = 0;
        const com_ptr<IRunner> made = MakeObject<Runner>();
        EXPECT_EQ(Table()->RegisterInterfaceInGlobal(made.Get(), IRunner::iid, &own), CO_E_NOTINITIALIZED);
        EXPECT_EQ(ThreadOf(*Fetch(cookie)), here);
        return 0u;
    });
    uint32_t index;
    // This thread has to serve the call from ThreadOf, so the wait must be one that lets calls in.
    EXPECT_EQ(CoWaitForMultipleHandles(INFINITE, &thread, 1, &index), S_OK);
    Revoke(cookie);
}

TEST_F(ApartmentThreads, AnApartmentLastsUntilItsLastUninitialise) {
    const HANDLE thread = CreateThread([] {
        EXPECT_EQ(CoInitialize(), S_OK);
        EXPECT_EQ(CoInitialize(), S_FALSE);
        // A refused request doesn't count, so two calls of CoUninitialize match the two
        // initialisations that succeeded.
        EXPECT_EQ(CoInitializeEx(COINIT_MULTITHREADED), RPC_E_CHANGED_MODE);
        CoUninitialize();
        const uint32_t cookie = Register(MakeObject<Runner>().Get());
        EXPECT_TRUE(Fetch(cookie));
        CoUninitialize();
        EXPECT_FALSE(Fetch(cookie));
        EXPECT_EQ(CoInitialize(), S_OK);
        EXPECT_FALSE(Fetch(cookie)) << "a new apartment has none of the old one's objects";
        CoUninitialize();
        // The cookie outlasts the object it stood for and still has to be revoked.
        Revoke(cookie);
        return 0u;
    });
    WaitForSingleObject(thread, INFINITE);
}

// Whether code that runs through a gate goes on beside who closes it, or waits for that one, is seen through
// all the calls that lie in between.
TEST_F(ApartmentThreads, AGateClosesWhenNothingGoesOnBehindIt) {
    ApartmentThread owner, stranger;
    const com_ptr<IRunner> remote = RunnerOf(owner);
    const uint32_t cookie = Register(MakeObject<Runner>().Get());
    const HANDLE reached = CreateEvent(true, false);
    std::vector<std::string> order;

    com::CallGate beside;
    // The owner is inside the gate while this thread, serving the stranger, closes it. Close has
    // to wait for the owner, and the owner needs this thread for one more call before it can
    // leave. Close must therefore serve calls while it waits, and "call ended" comes before
    // "closed".
    remote->Run([&] {
        beside.Pass([&] {
            stranger.Post([&] {
                Fetch(cookie)->Run([&] {
                    SetEvent(reached);
                    beside.Close();
                    order.push_back("closed");
                    return S_OK;
                });
            });
            WaitForSingleObject(reached, INFINITE);
            Fetch(cookie)->Run([] { return S_OK; });  // served while it waits for the gate
            order.push_back("call ended");
        });
        return S_OK;
    });
    stranger.Do([] {});
    EXPECT_THAT(order, ElementsAre("call ended", "closed"));

    com::CallGate beneath;
    const HANDLE closed = CreateEvent(true, false);
    // Here this thread is inside the gate itself, and Close is reached through calls that it is
    // serving: from the stranger to this thread and on to the owner. The code in the gate can't go
    // on until Close returns, so Close must not wait for it, even though it runs on another
    // thread.
    beneath.Pass([&] {
        stranger.Post([&] {
            Fetch(cookie)->Run([&] {
                return remote->Run([&] {
                    beneath.Close();
                    return SetEvent(closed) ? S_OK : E_FAIL;
                });
            });
        });
        uint32_t index;
        EXPECT_EQ(CoWaitForMultipleHandles(10000, &closed, 1, &index), S_OK);
    });
    Revoke(cookie);
}

// Everybody calls everybody, nested, while others come and go.
TEST_F(ApartmentThreads, CrossingCallsNeverBlockOneAnother) {
    constexpr int kRounds = 200;
    ApartmentThread apartments[3];
    uint32_t cookies[3];
    for (int i = 0; i < 3; ++i)
        apartments[i].Do([&] { cookies[i] = Register(MakeObject<Runner>().Get()); });

    // Atomic because all three apartments count in it.
    std::atomic<int> arrived = 0;
    const HANDLE finished[] = {CreateEvent(true, false), CreateEvent(true, false), CreateEvent(true, false)};
    for (int i = 0; i < 3; ++i) {
        // The index is copied, as the loop goes on while the posted work runs. Apartment 0 calls
        // 1, which calls 2, which calls back into 0, and the other two do the same from their own
        // places at the same time.
        apartments[i].Post([&, i] {
            for (int round = 0; round < kRounds; ++round)
                Fetch(cookies[(i + 1) % 3])->Run([&] {
                    return Fetch(cookies[(i + 2) % 3])->Run([&] {
                        return Fetch(cookies[i])->Run([&] { return ++arrived, S_OK; });
                    });
                });
            SetEvent(finished[i]);
        });
    }
    // No object belongs to this thread, so it may wait plainly. The limit catches a deadlock.
    EXPECT_EQ(WaitForMultipleObjects(3, finished, true, 50000), WAIT_OBJECT_0);
    EXPECT_EQ(arrived, 3 * kRounds);
    for (const uint32_t cookie : cookies)
        Revoke(cookie);
}

}  // namespace
