/*
 * Checks events, mutexes and threads behind shared handles that follow the Win32 rules for
 * waiting. The tests signal objects, wait for one or several of them and look at the result code
 * and at what the wait changed. Where threads take part, events fix the order of their steps, and
 * a final wait on the thread keeps captured local variables alive until it has ended.
 */
#include "platform/threads/Handles.h"

#include <vector>

namespace {

// Used where a wait is expected to time out; waits that must succeed mostly have no limit.
constexpr uint32_t kShort = 20;

// Asking has an effect: a successful wait resets an auto-reset event and acquires a mutex, which
// the caller then has to release.
bool IsSet(const HANDLE& handle) {
    return WaitForSingleObject(handle, 0) == WAIT_OBJECT_0;
}

TEST(HandlesThreads, WaitForAnyTakesTheLowestSignalledOneOnly) {
    // The arguments are manual reset and initial state. The first event is unset, the next two
    // reset themselves when a wait takes them, and the last stays set. The waits therefore give 1,
    // 2, 3 and 3 again.
    const HANDLE handles[] = {CreateEvent(false, false), CreateEvent(false, true), CreateEvent(false, true),
                              CreateEvent(true, true)};
    EXPECT_EQ(WaitForMultipleObjects(4, handles, false, INFINITE), 1u);
    EXPECT_EQ(WaitForMultipleObjects(4, handles, false, INFINITE), 2u);
    EXPECT_EQ(WaitForMultipleObjects(4, handles, false, INFINITE), 3u);
    EXPECT_EQ(WaitForMultipleObjects(4, handles, false, INFINITE), 3u) << "reset by hand only";
    ResetEvent(handles[3]);
    EXPECT_EQ(WaitForMultipleObjects(4, handles, false, kShort), WAIT_TIMEOUT);
}

TEST(HandlesThreads, WaitForAllTakesAllAtOnceOrNone) {
    const HANDLE handles[] = {CreateEvent(false, true), CreateMutex(false), CreateEvent(false, false)};
    // The third event is missing, so the wait must take nothing: the mutex is not owned and the
    // first event is still set.
    EXPECT_EQ(WaitForMultipleObjects(3, handles, true, kShort), WAIT_TIMEOUT);
    EXPECT_FALSE(ReleaseMutex(handles[1]));
    // This check itself resets the first event, which is why the next wait lacks it.
    EXPECT_TRUE(IsSet(handles[0]));
    EXPECT_EQ(WaitForMultipleObjects(2, handles, true, kShort), WAIT_TIMEOUT) << "the first one is missing";
    EXPECT_FALSE(ReleaseMutex(handles[1]));

    SetEvent(handles[0]);
    // The wait below may already be running when the last event is set, so it has to notice the
    // change and then take all three together.
    const HANDLE thread = CreateThread([&] { return SetEvent(handles[2]) ? 0u : 1u; });
    EXPECT_EQ(WaitForMultipleObjects(3, handles, true, INFINITE), WAIT_OBJECT_0);
    EXPECT_FALSE(IsSet(handles[0]));
    EXPECT_TRUE(ReleaseMutex(handles[1]));
    WaitForSingleObject(thread, INFINITE);
}

TEST(HandlesThreads, EveryHandOverArrives) {
    constexpr int kRounds = 2000;
    const HANDLE ping = CreateEvent(false, false);
    const HANDLE pong = CreateEvent(false, false);
    int ball = 0;  // unguarded: the events order it
    const HANDLE thread = CreateThread([&] {
        for (int i = 0; i < kRounds; ++i) {
            WaitForSingleObject(ping, INFINITE);
            ++ball;
            SetEvent(pong);
        }
        return 0u;
    });
    for (int i = 0; i < kRounds; ++i) {
        ++ball;
        SetEvent(ping);
        // The limit turns a lost signal into a failed test instead of an endless wait.
        ASSERT_EQ(WaitForSingleObject(pong, 10000), WAIT_OBJECT_0);
    }
    EXPECT_EQ(ball, 2 * kRounds);
    WaitForSingleObject(thread, INFINITE);
}

TEST(HandlesThreads, AMutexBelongsToAThreadUntilItsLastReleaseOrItsEnd) {
    const HANDLE mutex = CreateMutex(true);
    // The mutex is owned since its creation, so this is a second acquisition by the same thread.
    // One release leaves it owned, and the other thread's attempts must fail.
    EXPECT_TRUE(IsSet(mutex)) << "re-entrant";
    EXPECT_TRUE(ReleaseMutex(mutex));

    const HANDLE ending = CreateEvent(true, false);
    const HANDLE owned = CreateEvent(true, false);
    const HANDLE thread = CreateThread([&] {
        EXPECT_FALSE(ReleaseMutex(mutex));
        EXPECT_EQ(WaitForSingleObject(mutex, kShort), WAIT_TIMEOUT);
        SetEvent(owned);
        WaitForSingleObject(mutex, INFINITE);
        SetEvent(owned);
        WaitForSingleObject(ending, INFINITE);
        return 0u;
    });
    WaitForSingleObject(owned, INFINITE);
    // The reset must come before the release. Once the mutex is free, the thread may take it and
    // set the event at once; a later reset would erase that signal and the wait below would never
    // end.
    ResetEvent(owned);
    EXPECT_TRUE(ReleaseMutex(mutex));
    WaitForSingleObject(owned, INFINITE);
    EXPECT_FALSE(IsSet(mutex));

    SetEvent(ending);
    const HANDLE handles[] = {CreateEvent(true, false), mutex};
    // The thread ended while it owned the mutex. The wait still acquires it, and the code tells
    // both that it was abandoned and that it is at index 1.
    EXPECT_EQ(WaitForMultipleObjects(2, handles, false, INFINITE), WAIT_ABANDONED_0 + 1);
    EXPECT_TRUE(ReleaseMutex(mutex));
    EXPECT_FALSE(ReleaseMutex(mutex));
    EXPECT_TRUE(IsSet(mutex)) << "abandoned once only";
    ReleaseMutex(mutex);
    WaitForSingleObject(thread, INFINITE);
}

TEST(HandlesThreads, AThreadIsSignalledWhenItHasEnded) {
    const HANDLE go = CreateEvent(true, false);
    uint32_t id = 0;
    uint32_t seen = 0;
    const HANDLE thread = CreateThread(
        [&] {
            // The thread is held here so that the checks before SetEvent(go) see it running,
            // without an exit code.
            WaitForSingleObject(go, INFINITE);
            seen = GetCurrentThreadId();
            return 7u;
        },
        &id);
    EXPECT_EQ(WaitForSingleObject(thread, kShort), WAIT_TIMEOUT);
    EXPECT_FALSE(SetEvent(thread));
    EXPECT_EQ(GetExitCode(thread), std::nullopt);
    SetEvent(go);
    EXPECT_EQ(WaitForSingleObject(thread, INFINITE), WAIT_OBJECT_0);
    // A thread that has ended stays signalled; a wait does not use this up.
    EXPECT_EQ(WaitForSingleObject(thread, INFINITE), WAIT_OBJECT_0);
    EXPECT_EQ(GetExitCode(thread), 7u);
    EXPECT_EQ(seen, id);
    EXPECT_NE(seen, GetCurrentThreadId());
}

TEST(HandlesThreads, NamesAreSharedWhileAHandleIsOpen) {
    HANDLE event = CreateEvent(true, true, u"shared");
    // An existing name gives the same object, and the arguments of the second call are ignored.
    EXPECT_EQ(CreateEvent(true, false, u"shared"), event);
    // A name belongs to one kind of object at a time, so a mutex cannot take that of an event.
    EXPECT_EQ(CreateMutex(false, u"shared"), nullptr);
    // With the last handle the name is free again. The next call creates a new event, which is
    // unset, while the old one was set.
    event = nullptr;
    EXPECT_FALSE(IsSet(CreateEvent(true, false, u"shared")));
    EXPECT_NE(CreateEvent(true, false), CreateEvent(true, false));
}

TEST(HandlesThreads, AWaitOnNothingFails) {
    // The first event is set, yet the null beside it makes the whole wait fail.
    const HANDLE handles[] = {CreateEvent(true, true), nullptr};
    EXPECT_EQ(WaitForMultipleObjects(2, handles, false, INFINITE), WAIT_FAILED);
    EXPECT_EQ(WaitForMultipleObjects(0, handles, false, INFINITE), WAIT_FAILED);
    EXPECT_EQ(WaitForSingleObject(nullptr, INFINITE), WAIT_FAILED);
    // Win32 allows at most 64 objects in one wait, so 65 is the first count to be refused.
    const std::vector<HANDLE> tooMany(65, handles[0]);
    EXPECT_EQ(WaitForMultipleObjects(65, tooMany.data(), false, INFINITE), WAIT_FAILED);
    EXPECT_FALSE(SetEvent(nullptr));
}

}  // namespace
