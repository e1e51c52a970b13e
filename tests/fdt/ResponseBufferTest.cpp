/*
 * Checks how answers wait in the buffer until the request with their invoke id takes them, first
 * on one thread, then with several threads and with a wait inside another. The wished-for item
 * goes into Wait and comes back filled with the answer.
 */
#include "fdt/HART/ResponseBuffer.h"

#include "fdt/HART/CommunicationProvider.h"
#include "support/ApartmentThread.h"

namespace {

std::unique_ptr<RequestItem> Answer(std::u16string_view id, std::u16string_view response = u"") {
    auto answer = std::make_unique<RequestItem>(RequestItem::Kind::Transaction, id, u"", false);
    answer->SetResponse(response);
    return answer;
}

RequestItem For(std::u16string_view id) {
    RequestItem wanted;
    wanted.SetInvokeId(id);
    return wanted;
}

TEST(ResponseBuffer, KeepsAnswersInOrderUntilTheyAreAskedFor) {
    CResponseBuffer buffer;
    EXPECT_FALSE(buffer.AddResponse(nullptr));
    for (const char16_t* response : {u"first", u"second", u"third"})
        EXPECT_TRUE(buffer.AddResponse(Answer(u"a", response)));
    // Drops the oldest answer of this id, so "second" is the next one out.
    buffer.DropResponse(u"a");
    RequestItem answer = For(u"a");
    EXPECT_EQ(buffer.Wait(answer, INFINITE), WaitResult::Answered);
    EXPECT_EQ(answer.GetResponse(), u"second");

    buffer.Enable(false);
    EXPECT_FALSE(buffer.AddResponse(Answer(u"a")));
    EXPECT_EQ(buffer.Wait(answer, INFINITE), WaitResult::Answered) << "what was there before stays";
    // The buffer is disabled and empty, so even an endless wait returns at once.
    EXPECT_EQ(buffer.Wait(answer, INFINITE), WaitResult::Aborted);
    buffer.Enable(true);
    EXPECT_EQ(buffer.Wait(answer, 0), WaitResult::TimedOut);
}

// The answer to one thread must neither wake the other nor cost it its place.
TEST(ResponseBufferThreads, ThreadsThatTakeTurnsAllGetTheirAnswers) {
    CResponseBuffer buffer;
    const auto take = [&](std::u16string_view id) {
        return CreateThread([&buffer, id] {
            for (int i = 0; i < 3000; ++i) {
                RequestItem answer = For(id);
                // Busy means that this wait could not be taken on, so it is tried again with a
                // fresh request until 3000 answers have arrived.
                while (buffer.Wait(answer, INFINITE) == WaitResult::Busy)
                    answer = For(id);
                EXPECT_EQ(answer.GetInvokeId(), id);
            }
            return 0u;
        });
    };
    const auto bring = [&](std::u16string_view id) {
        return CreateThread([&buffer, id] {
            for (int i = 0; i < 3000; ++i)
                buffer.AddResponse(Answer(id));
            return 0u;
        });
    };
    const HANDLE threads[] = {take(u"a"), take(u"b"), bring(u"a"), bring(u"b")};
    // Waits for all four threads; a lost answer would leave one of them hanging and show up as a
    // timeout after 30 seconds.
    EXPECT_EQ(WaitForMultipleObjects(4, threads, true, 30000), WAIT_OBJECT_0);
}

TEST(ResponseBufferThreads, AWaitMayServeTheMessagesOfItsThread) {
    CResponseBuffer buffer;
    buffer.SetDispatchMessageOnWait(true);
    ApartmentThread thread;
    thread.Do([&] {
        // Posted to the thread it runs on, so this is served only once the wait for "a" below
        // dispatches messages.
        thread.Post([&] {
            RequestItem second = For(u"b");
            // An endless wait in here would keep the outer one from ever returning, so it is
            // turned away as Busy. The answer added next ends the outer wait.
            EXPECT_EQ(buffer.Wait(second, INFINITE), WaitResult::Busy);
            buffer.AddResponse(Answer(u"a", u"for the first"));
        });
        RequestItem first = For(u"a");
        EXPECT_EQ(buffer.Wait(first, INFINITE), WaitResult::Answered);
        EXPECT_EQ(first.GetResponse(), u"for the first");
    });
}

}  // namespace
