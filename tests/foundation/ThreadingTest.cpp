#include "foundation/Threading.h"

#include "foundation/Exceptions.h"
#include "foundation/GIT.h"
#include "platform/com/Classes.h"
#include "support/ApartmentThread.h"
#include "support/ErrorOf.h"
#include "support/Runner.h"

namespace {

struct Unregistered : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{5B0A2F0E-1C4B-4B5B-9F0F-3D2E6C7A8B02}"_guid;
};
struct HomeBody final : ComObject<Unregistered> {};

// Lets a test see and shape what a waiting lock asks of the platform.
struct WatchedOs final : Threading::COsAbstraction {
    HRESULT GetCurrentLogicalThreadId(GUID* id) const override {
        return hasIds ? COsAbstraction::GetCurrentLogicalThreadId(id) : E_FAIL;
    }
    HRESULT WaitServingCalls(const HANDLE& wake) const override { return wait(wake); }

    bool hasIds = true;
    std::function<HRESULT(const HANDLE& wake)> wait;
};

HRESULT WaitForWake(const HANDLE& wake) {
    return Threading::COsAbstraction().WaitServingCalls(wake);
}

void WaitFor(const Threading::CEvent& event) {
    WaitForSingleObject(event.GetHandle(), INFINITE);
}

// The frame's thread owns an object; the DTM's worker holds the data-set lock while it calls it; the frame
// calls back into the worker's apartment and needs the same lock there.
TEST(LogicalThreadLockThreads, LetsInWhomTheHolderCalledAndNobodyElse) {
    Threading::CEvent otherWaits(true, false);
    WatchedOs os;
    os.wait = [&](const HANDLE& wake) {
        otherWaits.Set();
        return WaitForWake(wake);
    };
    Threading::CLogicalThreadLock lock(os);
    std::vector<std::string> order;  // written under the lock only
    ApartmentThread frame, worker;
    uint32_t frameObject = 0, workerObject = 0;
    frame.Do([&] { frameObject = GetGIT()->RegisterInterface(MakeObject<Runner>().Get(), IRunner::iid); });
    worker.Do([&] { workerObject = GetGIT()->RegisterInterface(MakeObject<Runner>().Get(), IRunner::iid); });

    HANDLE other;
    worker.Do([&] {
        const Threading::CScopedLock held(&lock);
        other = CreateThread([&lock, &order] {
            const Threading::CScopedLock waited(&lock);
            order.push_back("other");
            return 0u;
        });
        WaitFor(otherWaits);
        EXPECT_EQ(GetGIT()->GetInterface<IRunner>(frameObject)->Run([&] {
            const Threading::CScopedLock onTheFramesThread(&lock);
            order.push_back("called");
            EXPECT_EQ(GetGIT()->GetInterface<IRunner>(workerObject)->Run([&] {
                const Threading::CScopedLock again(&lock);
                order.push_back("called back");
            }),
                      S_OK);
        }),
                  S_OK);
        order.push_back("holder");
    });
    WaitForSingleObject(other, INFINITE);
    EXPECT_THAT(order, testing::ElementsAre("called", "called back", "holder", "other"));
    worker.Do([&] { GetGIT()->RevokeInterface(workerObject); });
    frame.Do([&] { GetGIT()->RevokeInterface(frameObject); });
}

TEST(LogicalThreadLockThreads, IsHandedToOneWaiterAfterTheOther) {
    Threading::CLogicalThreadLock lock;
    int inside = 0, turns = 0;
    std::vector<HANDLE> threads;
    for (int i = 0; i < 6; ++i)
        threads.push_back(CreateThread([&] {
            for (int turn = 0; turn < 200; ++turn) {
                const Threading::CScopedLock held(&lock);
                const Threading::CScopedLock again(&lock);
                EXPECT_EQ(++inside, 1);
                --inside;
                ++turns;
            }
            return 0u;
        }));
    EXPECT_EQ(WaitForMultipleObjects(6, threads.data(), true, INFINITE), WAIT_OBJECT_0);
    EXPECT_EQ(turns, 1200);
}

TEST(LogicalThreadLockThreads, StaysUsableWhenAWaitFails) {
    WatchedOs os;
    Threading::CLogicalThreadLock lock(os);
    std::string error;
    int entered = 0;
    Threading::CEvent failed(true, false);
    const auto enter = [&] {
        return CreateThread([&] {
            try {
                const Threading::CScopedLock held(&lock);
                ++entered;
            } catch (const std::exception& caught) {
                error = caught.what();
                failed.Set();
            }
            return 0u;
        });
    };

    // Two wait. The lock is handed on, and then the first one's wait fails: the second must still get it.
    std::atomic<int> waiting = 0;
    Threading::CEvent bothWait(true, false), released(true, false);
    os.wait = [&](const HANDLE& wake) -> HRESULT {
        const int number = ++waiting;
        if (number == 2) bothWait.Set();
        WaitFor(released);
        if (number == 1) return E_FAIL;
        WaitFor(failed);
        return WaitForWake(wake);
    };
    lock.Lock();
    const HANDLE two[] = {enter(), enter()};
    WaitFor(bothWait);
    lock.Unlock();
    released.Set();
    WaitForMultipleObjects(2, two, true, INFINITE);
    EXPECT_EQ(error, "::WaitForEvent failed!");
    EXPECT_EQ(entered, 1);

    // The only one who waits fails: what was meant for it must not let the next one in beside the holder.
    Threading::CEvent waits(false, false);
    released.Reset();
    os.wait = [&](const HANDLE&) -> HRESULT {
        waits.Set();
        WaitFor(released);
        return E_FAIL;
    };
    lock.Lock();
    const HANDLE failing = enter();
    WaitFor(waits);
    lock.Unlock();
    released.Set();
    WaitForSingleObject(failing, INFINITE);
    os.wait = [&](const HANDLE& wake) {
        EXPECT_EQ(WaitForSingleObject(wake, 0), WAIT_TIMEOUT);
        waits.Set();
        return WaitForWake(wake);
    };
    lock.Lock();
    const HANDLE next = enter();
    WaitFor(waits);
    lock.Unlock();
    WaitForSingleObject(next, INFINITE);
    EXPECT_EQ(entered, 2);

    os.hasIds = false;
    EXPECT_THROW(lock.Lock(), TextException);
    os.hasIds = true;
    lock.Lock();  // nothing has changed
    lock.Unlock();
}

TEST(InterfaceTable, IsMadeWhenItIsFirstNeeded) {
    const auto table = CreateInstance<IGlobalInterfaceTable>(CLSID_StdGlobalInterfaceTable);
    RegisterClass(CLSID_StdGlobalInterfaceTable, nullptr);
    CGIT early;
    EXPECT_FALSE(early.GetInterface<IRunner>(0));
    EXPECT_THROW(early.GetInterface<IRunner>(1), _com_error);
    early.RevokeInterface(1);
    RegisterClass(CLSID_StdGlobalInterfaceTable,
                  [table](const GUID& iid, void** object) { return table->QueryInterface(iid, object); });
    EXPECT_FALSE(early.GetInterface<IRunner>(1));
}

TEST(InterfaceTable, RefusesWhatCantCrossAndForgetsWhatIsRevoked) {
    CoInitialize();
    const auto object = MakeObject<HomeBody>();
    EXPECT_EQ(ErrorOf([&] { GetGIT()->RegisterInterface(object.Get(), Unregistered::iid); }),
              ErrorCode::GitRegistrationFailed);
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
    for (const uint32_t message : {WM_KEYFIRST, WM_APP + 1, WM_MOUSEFIRST + 1})
        PostMessage(window, message, 0, 0);
    PumpMessages();
    EXPECT_THAT(seen, testing::ElementsAre(WM_APP + 1));

    const Threading::CEvent never(true, false);
    PostMessage(window, WM_APP, 0, 0);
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
        if (++seen == 10) set.Set();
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
        inner.Unlock();
    }
    WaitForSingleObject(CreateThread([&] {
                            EXPECT_FALSE(section.GetCriticalSection()->try_lock());
                            return 0u;
                        }),
                        INFINITE);
}

TEST(MutexThreads, AMutexWhoseOwnerDiedIsOurs) {
    Threading::CMutex mutex(false);
    WaitForSingleObject(CreateThread([&] { return mutex.Wait(INFINITE) ? 0u : 1u; }), INFINITE);
    EXPECT_TRUE(mutex.Wait(0));
    mutex.Release();
}

}  // namespace
