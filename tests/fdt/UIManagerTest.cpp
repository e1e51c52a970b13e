/*
 * Tests the registry of a DTM's open controls: who hears a notification, how controls unregister,
 * and how the frame is asked to close them. The tests open controls through FrameSide and notify
 * from their own thread, while registering, unregistering and shutting down mostly run on the
 * frame thread. What the controls heard and what the frame was asked are recorded and compared
 * afterwards. Events hold a thread back where a test depends on the order.
 */
#include "fdt/dtm/UIManager.h"

#include "fdt/FrameSide.h"
#include "platform/threads/Clock.h"
#include "support/GlobalLog.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

constexpr auto kKind = ControlNotification::UploadEnded;  // 503

TEST(ControlsThreads, HearEverythingInOrderUntilTheShutdownClosesThem) {
    FrameSide side;
    const auto online = side.Open(u"Online", u"a"), offline = side.Open(u"Offline", u"b"),
               ofFunction = side.Open(u"Online.7=FunctionId", u"c"), deaf = side.Open(u"Deaf", u"d", false);
    online->result = E_FAIL;  // nobody minds
    const HANDLE allIsSaid = CreateEvent(true, false);
    // Keeps this control inside its first notification until all four are sent. If a notify call
    // waited for its control, SetEvent would never be reached and the test would hang. The event
    // is reset by hand, so later notifications pass straight through.
    online->onUpdate = [&](const TestControl&) { WaitForSingleObject(allIsSaid, INFINITE); };
    EXPECT_TRUE(side.controls.IsControlRegistered(u"Online", 7));
    EXPECT_TRUE(side.controls.IsControlRegistered(u"Offline", 8));
    EXPECT_FALSE(side.controls.IsControlRegistered(u"Other", 7));
    // Drops what opening the controls has recorded, so that the check at the end sees the close
    // requests alone.
    side.frame->calls.Take();

    const std::string log = LoggedBy([&] {
        side.controls.NotifyAllControls(kKind, u"1");
        // Goes by the exact name: the control opened as "Online.7=FunctionId" doesn't hear 2,
        // though it hears 1 and 4, which go to all.
        side.controls.NotifyControl(u"Online", kKind, u"2");
        side.controls.NotifyControl(u"Nobody", kKind, u"3");
        side.controls.NotifyAllControls(kKind, u"4");
        SetEvent(allIsSaid);  // who says it waits for no control
        side.frameThread.Do([&] { side.controls.Shutdown(); });
        // Comes after the shutdown, so nobody hears 5. What was sent before it, such as 2 and 4 to
        // the blocked control, is still delivered.
        side.controls.NotifyAllControls(kKind, u"5");
    });
    EXPECT_THAT(log, IsEmpty());
    EXPECT_THAT(online->heard.Take(), ElementsAre("503 1", "503 2", "503 4"));
    EXPECT_THAT(offline->heard.Take(), ElementsAre("503 1", "503 4"));
    EXPECT_THAT(ofFunction->heard.Take(), ElementsAre("503 1", "503 4"));
    // The control opened as deaf is asked to close as well, and the requests follow the order of
    // opening.
    EXPECT_THAT(side.frame->calls.Take(),
                ElementsAre("CloseActiveXControlRequest a", "CloseActiveXControlRequest b",
                            "CloseActiveXControlRequest c", "CloseActiveXControlRequest d"));
}

TEST(ControlsThreads, MayGoFromInsideANotificationWithoutWaitingForItsEnd) {
    FrameSide side;
    const auto leaving = side.Open(u"UI", u"0"), staying = side.Open(u"UI", u"staying");
    // Nine registrations on top of the one made by Open give ten, which the ten calls in onUpdate
    // take off again.
    side.frameThread.Do([&] {
        for (int32_t i = 0; i < 9; ++i)
            side.controls.RegisterControl(u"UI", u"0", leaving.Get());
    });
    // Runs inside the control's own notification. An unregister that waited for that notification
    // to end would wait for itself; all ten together must take less than a second.
    leaving->onUpdate = [&](const TestControl&) {
        const uint32_t start = SystemClock().GetTickCount();
        for (int32_t i = 0; i < 10; ++i)
            side.controls.UnregisterControl(u"0");
        EXPECT_LT(SystemClock().GetTickCount() - start, 1000u);
    };
    for (const char16_t* text : {u"1", u"2", u"3"})
        side.controls.NotifyAllControls(kKind, text);
    side.frameThread.Do([&] { side.controls.Shutdown(); });
    // 2 and 3 may be sent before the control has unregistered, yet it must not hear them once it
    // has.
    EXPECT_THAT(leaving->heard.Take(), ElementsAre("503 1"));
    EXPECT_THAT(staying->heard.Take(), ElementsAre("503 1", "503 2", "503 3"));
}

TEST(ControlsThreads, ThatGoTellWhoseNotificationsTheyGot) {
    FrameSide side;
    const auto first = side.Open(u"UI", u"1"), second = side.Open(u"UI", u"2"), third = side.Open(u"UI", u"3");
    side.frameThread.Do([&] {
        // The name comes back just for the control that stands first under it. 2 goes while 1 is
        // ahead of it and gives nothing; 1 gives "UI"; then 3 has moved up and gives "UI" too. An
        // id that is already gone gives empty text.
        EXPECT_EQ(side.controls.UnregisterControl(u"2"), u"");
        EXPECT_EQ(side.controls.UnregisterControl(u"1"), u"UI");
        EXPECT_EQ(side.controls.UnregisterControl(u"3"), u"UI");
        EXPECT_EQ(side.controls.UnregisterControl(u"3"), u"");
    });
}

TEST(ControlsThreads, ThatRegisteredTwiceGoTwice) {
    FrameSide side;
    const auto control = side.Open(u"UI", u"Id");
    side.frameThread.Do([&] {
        side.controls.RegisterControl(u"UI", u"Id", control.Get());
        side.controls.UnregisterControl(u"Other");
        // Ids match without regard to case, so "id" and "ID" each take off one of the two
        // registrations of "Id". "Other" matches nothing and leaves no trace in the frame's calls.
        side.controls.UnregisterControl(u"id");
        EXPECT_TRUE(side.controls.HasRegisteredControls());
        side.controls.UnregisterControl(u"ID");
        EXPECT_FALSE(side.controls.HasRegisteredControls());
    });
    EXPECT_THAT(side.frame->calls.Take(), ElementsAre("OnFunctionChanged FV-101", "OnFunctionChanged FV-101",
                                                      "OnApplicationClosed Id", "OnFunctionChanged FV-101",
                                                      "OnApplicationClosed Id", "OnFunctionChanged FV-101"));
}

TEST(ControlsThreads, MayBeClosedALittleLaterThanTheFrameHasAgreedTo) {
    FrameSide side;
    side.Open(u"UI", u"7");
    side.frameThread.Do([&] {
        side.frame->onCall = [&](std::string_view name) {
            // Posted, not called, so the control is still registered when the frame's answer
            // returns. Shutdown occupies the very thread that has to run this, so it must let
            // posted work through before it finishes.
            if (name == "CloseActiveXControlRequest")
                side.frameThread.Post([&] { side.controls.UnregisterControl(u"7"); });
        };
        side.controls.Shutdown();
        EXPECT_FALSE(side.controls.HasRegisteredControls());
    });
}

// A control and its DTM hold each other. One that never unregisters mustn't keep both for ever.
TEST(ControlsThreads, AreLetGoWithTheDTM) {
    FrameSide side;
    std::atomic<int32_t> ended = 0;
    // The returned pointer is dropped at the end of the statement, so the test itself doesn't keep
    // the control alive.
    side.Open(u"UI", u"early")->onEnd = [&] { ++ended; };
    side.frameThread.Do([&] { side.dtm.Terminate(); });
    side.Open(u"UI", u"late")->onEnd = [&] { ++ended; };
    // An empty job, queued behind the work the frame thread already has, so that the end of the
    // late control is counted before the check.
    side.frameThread.Do([] {});
    EXPECT_EQ(ended, 2);
    EXPECT_FALSE(side.controls.HasRegisteredControls());
    EXPECT_FALSE(side.controls.CloseRequest(u"late"));
}

// The frame closes a control from outside the control's own call, which may be one that a notification made.
TEST(ControlsThreads, AskToBeClosedWithoutWaiting) {
    FrameSide side;
    const HANDLE closed = CreateEvent(true, false);
    const auto control = side.Open(u"UI", u"7");
    control->onUpdate = [&](const TestControl&) {
        // The request is accepted while the control is still registered: the frame closes it
        // later, on another thread, and not inside this call.
        EXPECT_TRUE(side.controls.CloseRequest(u"7"));
        EXPECT_TRUE(side.controls.HasRegisteredControls());
    };
    // The handler is set on the frame thread, where it will be called, and before the notification
    // that leads to the request.
    side.frameThread.Do([&] {
        side.frame->onCall = [&](std::string_view name) {
            // Other calls to the frame come through here too, and must not set the event.
            if (name != "CloseActiveXControlRequest") return;
            side.controls.UnregisterControl(u"7");
            SetEvent(closed);
        };
    });
    side.controls.NotifyControl(u"UI", kKind, u"");
    // Has a limit of ten seconds, so a close that doesn't come fails the test instead of hanging
    // it. The event is set after the unregistering, which makes the next check reliable.
    EXPECT_EQ(WaitForSingleObject(closed, 10'000), WAIT_OBJECT_0);
    EXPECT_FALSE(side.controls.HasRegisteredControls());
}

}  // namespace
