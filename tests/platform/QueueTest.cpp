/*
 * Drives the message queue from real threads and checks what arrives. Threads post, and the thread
 * that made the window takes the messages out with DispatchQueue, where the window's handler runs.
 * MsgWaitForMultipleObjects joins the two: it returns a handle's index when a handle is ready, and
 * the number of handles when messages are waiting.
 */
#include "platform/threads/Queue.h"

#include <map>
#include <vector>

#include "support/ApartmentThread.h"

namespace {

using testing::ElementsAre;

// A window that notes what it gets.
struct NotingWindow {
    std::vector<uint32_t> seen;
    HWND window = CreateMessageWindow([this](HWND self, uint32_t message, WPARAM wParam, LPARAM lParam) {
        seen.push_back(message);
        return DefWindowProc(self, message, wParam, lParam);
    });
};

TEST(QueueThreads, ManyPostersLoseNothingAndKeepTheirOrder) {
    constexpr uint32_t kPosters = 4;
    constexpr LPARAM kEach = 500;
    std::map<WPARAM, LPARAM> next;
    const HWND window =
        CreateMessageWindow([&](HWND, uint32_t message, WPARAM poster, LPARAM number) -> LRESULT {
            if (message == WM_APP) {
                // A poster's count starts at 0 with its first message, so a lost, doubled or
                // overtaken message shows here. The order between different posters is left open.
                EXPECT_EQ(next[poster]++, number);
            }
            return 0;
        });
    std::vector<HANDLE> posters;
    for (WPARAM poster = 0; poster < kPosters; ++poster)
        posters.push_back(CreateThread([=] {
            for (LPARAM number = 0; number < kEach; ++number)
                PostMessage(window, WM_APP, poster, number);
            return 0u;
        }));
    while (MsgWaitForMultipleObjects(kPosters, posters.data(), true, INFINITE) == kPosters)
        DispatchQueue();
    // The threads may end with messages still queued: the wait then reports the handles, the loop
    // stops, and this call takes the rest.
    DispatchQueue();
    EXPECT_THAT(next, ElementsAre(std::pair(0, kEach), std::pair(1, kEach), std::pair(2, kEach),
                                  std::pair(3, kEach)));
    DestroyWindow(window);
}

TEST(QueueThreads, TheMessageWaitReportsWhatTheQueueHolds) {
    NotingWindow noting;
    const HANDLE event = CreateEvent(false, false);
    EXPECT_EQ(MsgWaitForMultipleObjects(1, &event, false, 0), WAIT_TIMEOUT);
    PostMessage(noting.window, WM_APP, 0, 0);
    EXPECT_EQ(MsgWaitForMultipleObjects(1, &event, false, INFINITE), 1u);
    // Waiting for all handles still ends on a message. One handle gives 1; with none, the count is
    // 0.
    EXPECT_EQ(MsgWaitForMultipleObjects(1, &event, true, INFINITE), 1u) << "also when it was there before";
    EXPECT_EQ(MsgWaitForMultipleObjects(0, nullptr, true, INFINITE), 0u);
    SetEvent(event);
    EXPECT_EQ(MsgWaitForMultipleObjects(1, &event, false, INFINITE), WAIT_OBJECT_0) << "handles come first";

    // The event resets itself, so the wait above used up its signal.
    EXPECT_EQ(WaitForSingleObject(event, 0), WAIT_TIMEOUT);
    EXPECT_THAT(noting.seen, ElementsAre());
    DispatchQueue();
    EXPECT_THAT(noting.seen, ElementsAre(WM_APP));
    DestroyWindow(noting.window);
}

TEST(QueueThreads, AClosedWindowGetsItsLastMessageAndNoMore) {
    NotingWindow noting;
    NotingWindow other;
    PostMessage(noting.window, WM_APP, 0, 0);
    PostMessage(noting.window, WM_CLOSE, 0, 0);
    PostMessage(noting.window, WM_APP + 1, 0, 0);
    PostMessage(other.window, WM_APP + 2, 0, 0);
    DispatchQueue();
    // DefWindowProc destroys the window on WM_CLOSE, which drops WM_APP + 1 behind it but not the
    // other window's message.
    EXPECT_THAT(noting.seen, ElementsAre(WM_APP, WM_CLOSE, WM_NCDESTROY));
    EXPECT_THAT(other.seen, ElementsAre(WM_APP + 2));
    EXPECT_FALSE(PostMessage(noting.window, WM_APP, 0, 0));
    EXPECT_FALSE(DestroyWindow(noting.window));
    DestroyWindow(other.window);
}

TEST(QueueThreads, WindowsGoWithTheirThread) {
    HWND window{};
    const auto held = std::make_shared<int>();
    const HANDLE thread = CreateThread([&window, &held] {
        window = CreateMessageWindow([kept = held](HWND, uint32_t, WPARAM, LPARAM) -> LRESULT { return 0; });
        PostMessage(window, WM_APP, 0, 0);
        return 0u;
    });
    WaitForSingleObject(thread, INFINITE);
    EXPECT_FALSE(PostMessage(window, WM_APP, 0, 0));
    // The window's handler held a second reference; a count of 1 shows that it went with the
    // thread.
    EXPECT_EQ(held.use_count(), 1);
}

}  // namespace
