/*
 * Drives a queue whose single worker hands items to a handler one at a time. Item number 0 holds
 * the worker up until an event is set, so a case can arrange the waiting items undisturbed, then
 * let the worker go and stop the queue. Stopping waits for the worker, and only after that is the
 * list of handled numbers read.
 */
#include "foundation/WorkerQueue.h"

#include "platform/threads/Queue.h"
#include "support/EndlessMessages.h"
#include "support/NoMoreThreads.h"

namespace {

using testing::ElementsAre;
using Threading::CEvent;

struct Item {
    explicit Item(int itemNumber) : number(itemNumber) {}
    ~Item() {
        // Lets a case run code at the moment an item dies, on whichever thread destroys it.
        if (whenDestroyed) whenDestroyed();
    }
    int number;
    std::function<void()> whenDestroyed;
};

// Handles items on the worker; number 0 keeps it busy until `goOn` is set.
struct Handler {
    void Handle(Item* item) {
        if (item->number == 0) {
            busy.Set();
            WaitForSingleObject(goOn.GetHandle(), INFINITE);
        }
        handled.push_back(item->number);
    }
    CEvent busy{true, false};
    CEvent goOn{true, false};
    std::vector<int> handled;  // read after Stop
};

struct Odd : Threading::CPredicateBase<Item> {
    bool operator()(Item* item) override { return item->number % 2 == 1; }
};

struct WorkerQueueThreads : testing::Test {
    // Returns when the worker has taken item 0 out and is stuck in it. Whatever is pushed from
    // then on stays in the queue until goOn is set.
    void StartBusy() {
        queue.Start(&handler, &Handler::Handle);
        EXPECT_TRUE(queue.PushBack(std::make_unique<Item>(0)));
        WaitForSingleObject(handler.busy.GetHandle(), INFINITE);
    }
    void Push(std::initializer_list<int> numbers) {
        for (const int number : numbers)
            EXPECT_TRUE(queue.PushBack(std::make_unique<Item>(number)));
    }

    Handler handler;
    // Declared after the handler and so destroyed before it, which matters because the worker
    // calls the handler.
    Threading::CWorkerQueue<Handler, Item> queue{Threading::ComMode::Apartment};
};

TEST_F(WorkerQueueThreads, HandlesTheFrontFirstDropsWhatIsVoidAndFinishesBeforeItStops) {
    StartBusy();
    Push({1, 2, 3, 4, 5, 6});
    EXPECT_TRUE(queue.PushFront(std::make_unique<Item>(8)));
    Odd odd;
    // Takes out 1, 3 and 5. Left are 8, 2, 4 and 6; item 0 isn't counted, as the worker already
    // has it.
    EXPECT_EQ(queue.RemoveIf(odd), 3u);
    EXPECT_EQ(queue.GetSize(), 4u);
    handler.goOn.Set();
    queue.Stop(true);
    EXPECT_THAT(handler.handled, ElementsAre(0, 8, 2, 4, 6));
}

TEST_F(WorkerQueueThreads, WhatIsTakenOutMayUseTheQueueWhenItGoes) {
    StartBusy();
    auto item = std::make_unique<Item>(1);
    item->whenDestroyed = [&] {
        // Asks from another thread, because a lock held during the destruction might let its own
        // thread in again. If one were held, the wait would run into its limit.
        const HANDLE other = CreateThread([&] { return queue.GetSize(); });
        EXPECT_EQ(WaitForSingleObject(other, 10000), WAIT_OBJECT_0);
        Push({2});
    };
    queue.PushBack(item);
    Odd odd;
    EXPECT_EQ(queue.RemoveIf(odd), 1u);
    handler.goOn.Set();
    queue.Stop(false);
    EXPECT_THAT(handler.handled, ElementsAre(0, 2));
}

TEST_F(WorkerQueueThreads, TakesItemsOnlyWhileItRunsAndCanStartAgain) {
    auto item = std::make_unique<Item>(1);
    // Ownership passes only on success, so a refused item can be offered again.
    EXPECT_FALSE(queue.PushBack(item));
    ASSERT_TRUE(item);  // still ours
    for (int run = 0; run < 2; ++run) {
        queue.Start(&handler, &Handler::Handle);
        queue.Start(&handler, &Handler::Handle);  // no second worker
        EXPECT_TRUE(queue.IsStarted());
        Push({run + 1});
        queue.Stop(false);
        EXPECT_FALSE(queue.IsStarted());
    }
    EXPECT_FALSE(queue.PushFront(item));
    EXPECT_THAT(handler.handled, ElementsAre(1, 2));
}

TEST_F(WorkerQueueThreads, KeepsTheStoppersMessagesFlowingAndTakesNothingMeanwhile) {
    StartBusy();
    Push({1});
    const HWND window = CreateMessageWindow([&](HWND, uint32_t, WPARAM, LPARAM) -> LRESULT {
        EXPECT_FALSE(queue.PushBack(std::make_unique<Item>(2)));
        // Only this sets goOn. If Stop didn't dispatch messages, the worker would never get past
        // item 0 and Stop would not return.
        handler.goOn.Set();
        return 0;
    });
    PostMessage(window, WM_APP, 0, 0);
    queue.Stop(true);
    DestroyWindow(window);
    EXPECT_THAT(handler.handled, ElementsAre(0, 1));
}

TEST_F(WorkerQueueThreads, SaysWhenItCantStart) {
    {
        // The limit has to end with this block.
        const NoMoreThreads limit;
        try {
            queue.Start(&handler, &Handler::Handle);
            ADD_FAILURE() << "started";
        } catch (const std::exception& error) {
            EXPECT_STREQ(error.what(), "CWorkerQueue: Thread creation failed!");
        }
    }
    EXPECT_FALSE(queue.IsStarted());
    EXPECT_FALSE(queue.PushBack(std::make_unique<Item>(1)));
}

TEST_F(WorkerQueueThreads, RestsBetweenItemsWhilePaused) {
    const EndlessMessages endless;
    StartBusy();
    Push({1});
    queue.Pause(true);  // the worker is busy: it gives up waiting
    // The request outlasts the wait that was given up. Otherwise the worker could take item 1
    // before the next call, and the size below would be 0.
    handler.goOn.Set();
    queue.Pause(true);  // now it rests
    EXPECT_EQ(queue.GetSize(), 1u);
    queue.Resume();
    queue.Stop(false);
    EXPECT_THAT(handler.handled, ElementsAre(0, 1));

    queue.Pause(true);  // nobody is there who could rest, now or after the next start
    // Both events are still set from the first run, so item 0 passes through without holding the
    // worker up.
    StartBusy();
    queue.Stop(false);
    EXPECT_THAT(handler.handled, ElementsAre(0, 1, 0));
}

}  // namespace
