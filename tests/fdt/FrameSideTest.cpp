/*
 * Checks how a DTM's side towards the frame behaves when the test calls it from one thread and the
 * frame answers on another. Most tests build a FrameSide, give it a frame with chosen answers or
 * missing interfaces through Meet, call the DTM, and compare the frame's recorded calls, the log
 * or the raised error with what they expect. Tables of rows run the same checks over many calls or
 * over a chain of states. Tests that look at what a user interface heard shut the controls down
 * before they read its list. The rest covers releasing other DTMs, calls put off until later, and
 * the schemas that DTMs share.
 */
#include "fdt/FrameSide.h"

#include <algorithm>
#include <thread>

#include "contracts/DtmParameter.h"
#include "fdt/documents/AuditTrailEvent.h"
#include "fdt/dtm/DTMBase.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "platform/com/Classes.h"
#include "support/ErrorOf.h"
#include "support/FrameSchemas.h"
#include "support/GlobalLog.h"

namespace {

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

using Event = std::function<void(CDTMBaseImpl& dtm)>;

// The call is the exact text that the frame records. Its first word is also the name that the log
// gives when the frame fails.
struct EventRow {
    const char* call;
    Event signal;
};
// Where a signal has a flag, both values occur in the table, so "-1" and "0" are each seen to
// arrive. The first text ends in a space because the parameter it names is empty.
const EventRow kEvents[] = {
    {"OnParameterChanged FV-101 ", [](auto& dtm) { dtm.SignalParameterChanged(); }},
    {"OnFunctionChanged FV-101", [](auto& dtm) { dtm.SignalFunctionChanged(); }},
    {"OnInvokedFunctionFinished 7 0", [](auto& dtm) { dtm.SignalFunctionFinished(u"7", false); }},
    {"OnApplicationClosed 7", [](auto& dtm) { dtm.SingalApplicationClosed(u"7"); }},
    {"OnPreparedToRelease FV-101", [](auto& dtm) { dtm.SignalPreparedToRelease(); }},
    {"OnErrorMessage FV-101 Oh", [](auto& dtm) { dtm.SignalError(u"Oh"); }},
    {"OnOnlineStateChanged FV-101 -1", [](auto& dtm) { dtm.SignalOnlineStateChanged(true); }},
    {"OnPreparedToReleaseCommunication FV-101",
     [](auto& dtm) { dtm.SignalPreparedToReleaseCommunication(); }},
    {"OnProgress FV-101 Upload 40 -1", [](auto& dtm) { dtm.SignalProgress(u"Upload", 40, true); }},
    {"OnUploadFinished 7 0", [](auto& dtm) { dtm.SignalUploadFinished(u"7", false); }},
    {"OnDownloadFinished 7 0", [](auto& dtm) { dtm.SignalDownloadFinished(u"7", false); }},
};

TEST(FrameEventsThreads, ReachTheFrameFromAnyThreadAndNeverFailTheCaller) {
    FrameSide side;
    for (const EventRow& event : kEvents) {
        // The list is read right after the signal with no wait between, so the signal may return
        // only when the frame has heard it.
        event.signal(side.dtm);
        EXPECT_THAT(side.frame->calls.Take(), ElementsAre(event.call));
    }

    // A frame that fails costs the caller nothing but a log entry. E_FAIL is 0x80004005, which as
    // a signed number is the -2147467259 in the log.
    side.Meet({.hr = E_FAIL});
    for (const EventRow& event : kEvents) {
        // Cuts the method's name out of the expected call: "OnUploadFinished 7 0" gives
        // "OnUploadFinished".
        const std::string name(event.call, std::string_view(event.call).find(' '));
        EXPECT_THAT(LoggedBy([&] { event.signal(side.dtm); }),
                    AllOf(HasSubstr("Level: 1"), HasSubstr("\n" + name + " failed!\n-2147467259\n")));
    }

    // A frame without the events interface is no error, so here the log must stay empty, unlike
    // after a failed call.
    side.Meet({.lacks = {IDtmEvents::iid}});
    for (const EventRow& event : kEvents)
        EXPECT_THAT(LoggedBy([&] { event.signal(side.dtm); }), IsEmpty()) << event.call;
    EXPECT_TRUE(side.dtm.SignalSaveRequest());  // goes to the container itself
}

// What the frame is asked for, and what the log has when it isn't granted.
TEST(FrameServicesThreads, TakeOnlyAYesForAYes) {
    // The refusal is what the log must contain when the frame answers no. An empty one matches any
    // log, so for OpenActiveXRequest just the result counts. A trailing "\n0" is the hr: the call
    // itself went well and the answer was no.
    struct Row {
        const char* refusal;
        bool (*ask)(CDTMBaseImpl& dtm);
    };
    constexpr Row rows[] = {
        {"SaveRequest was not accepted!", [](CDTMBaseImpl& dtm) { return dtm.SignalSaveRequest(); }},
        {"Cannot lock DTM dataset", [](CDTMBaseImpl& dtm) { return dtm.LockDataSet(); }},
        {"UnlockDataSet failed!", [](CDTMBaseImpl& dtm) { return dtm.UnlockDataSet(); }},
        {"", [](CDTMBaseImpl& dtm) { return dtm.OpenActiveXRequest(u"<FDT/>"); }},
        {"IFdtActiveX::CloseActiveXControlRequest failed!\n0",
         [](CDTMBaseImpl& dtm) { return dtm.CloseActiveXRequest(u"7", false); }},
        {"ReleaseDTMForSystemTag failed!",
         [](CDTMBaseImpl& dtm) { return dtm.ReleaseDTMForSystemTag(u"2"); }},
        {"OnStartTransaction failed!\n0",
         [](CDTMBaseImpl& dtm) { return dtm.SignalAuditTrailTransaction(true); }},
        {"OnEndTransaction failed!\n0",
         [](CDTMBaseImpl& dtm) { return dtm.SignalAuditTrailTransaction(false); }},
    };
    FrameSide side;
    for (const Row& row : rows)
        EXPECT_TRUE(row.ask(side.dtm)) << row.refusal;
    // VARIANT_BOOL{1} is true to a C++ condition but isn't VARIANT_TRUE, which is -1. The DTM has
    // to treat it as a no.
    for (const VARIANT_BOOL answer : {VARIANT_FALSE, VARIANT_BOOL{1}}) {
        side.Meet({.agrees = answer});
        for (const Row& row : rows)
            EXPECT_THAT(LoggedBy([&] { EXPECT_FALSE(row.ask(side.dtm)) << row.refusal; }),
                        HasSubstr(row.refusal));
    }
    // The flag says yes but the call failed, so the hr must win.
    side.Meet({.hr = E_FAIL, .agrees = VARIANT_TRUE});
    for (const Row& row : rows)
        EXPECT_FALSE(row.ask(side.dtm)) << row.refusal;
    // With no container there is nobody to ask, and each request has to come back as refused
    // rather than fail in another way.
    side.frameThread.Do([&] { side.dtm.SetContainer(nullptr); });
    for (const Row& row : rows)
        EXPECT_FALSE(row.ask(side.dtm)) << row.refusal;
}

TEST(FrameServicesThreads, AskTheUserOnlyWhereTheFrameCan) {
    FrameSide side;
    side.Meet({.text = u"<yes/>"});
    EXPECT_EQ(side.dtm.UserDialog(u"<ask/>"), u"<yes/>");
    EXPECT_THAT(side.frame->calls.Take(), ElementsAre("UserDialog FV-101 <ask/>"));
    // In both cases the frame has the text "<yes/>" ready. It mustn't come through when the call
    // fails or when the dialog interface is missing: the caller gets an empty text and the log
    // tells why.
    for (const FrameAnswer& answer : {FrameAnswer{.hr = E_FAIL, .text = u"<yes/>"},
                                      FrameAnswer{.text = u"<yes/>", .lacks = {IFdtDialog::iid}}}) {
        side.Meet(answer);
        EXPECT_THAT(LoggedBy([&] { EXPECT_EQ(side.dtm.UserDialog(u"<ask/>"), u""); }),
                    HasSubstr("UserDialog failed!"));
    }
}

// Each frame gets the end of a scan in a document that it can read.
TEST(FrameEventsThreads, AScanResponseGoesWhereItIsUnderstood) {
    constexpr std::u16string_view old = u"<TopologyScan xmlns='x-schema:DTMTopologyScanSchema.xml'/>";
    // Signals the response, demands that nothing is logged, and returns what the frame heard.
    const auto answer = [](FrameSide& side, std::u16string_view response) {
        EXPECT_THAT(LoggedBy([&] { side.dtm.SignalScanResponse(u"7", response); }), IsEmpty());
        return side.frame->calls.Take();
    };
    FrameSide side;
    // A frame with IDtmScanEvents gets every response as it is, even one that isn't XML.
    EXPECT_THAT(answer(side, old), ElementsAre("OnScanResponse 7 " + text::ToUtf8(old)));
    EXPECT_THAT(answer(side, u"<New/>"), ElementsAre("OnScanResponse 7 <New/>"));
    EXPECT_THAT(answer(side, u"no XML"), ElementsAre("OnScanResponse 7 no XML"));
    // Without that interface the frame still hears of the scan's end, but an unknown document is
    // replaced by a TopologyScan document with nothing of the original in it.
    side.Meet({.lacks = {IDtmScanEvents::iid}});
    EXPECT_THAT(answer(side, u"<New/>"),
                ElementsAre(AllOf(HasSubstr("<TopologyScan"), Not(HasSubstr("New")))));
    // With FDT 1.2.1 such a frame isn't told of a response it can't read, and the log doesn't
    // mention it. A TopologyScan document still arrives unchanged.
    side.dtm.SetFdtVersion(FdtVersion::Fdt_1_2_1);
    EXPECT_THAT(answer(side, u"<New/>"), IsEmpty());
    EXPECT_THAT(answer(side, old), ElementsAre("OnScanResponse 7 " + text::ToUtf8(old)));
}

TEST(FrameEventsThreads, ReachTheFramesExplorerAndItsView) {
    FrameSide side;
    const auto view = side.Open(ProgIds::ExplorerUI, u"7");
    // Drops whatever opening the view may have made the frame hear, so that the next Take holds
    // the explorer calls alone.
    side.frame->calls.Take();
    side.dtm.SignalExplorerMethod1(u"a", u"1");
    side.dtm.SignalExplorerMethod3(u"b", u"2");
    side.dtm.SignalExplorerMethod4(u"c", u"3");
    EXPECT_THAT(side.frame->calls.Take(), ElementsAre("Method1 a 1", "Method3 b 2", "Method4 c 3"));
    // The view shares in what the frame's explorer is told: each of the three calls reached it as
    // kind 3 with the second argument. The call with "4" finds a frame without the service, and
    // the view must not hear of it either.
    side.Meet({.lacks = {IExplorerViewServices::iid}});
    side.dtm.SignalExplorerMethod1(u"a", u"4");
    side.controls.Shutdown();
    EXPECT_THAT(view->heard.Take(), ElementsAre("3 1", "3 2", "3 3"));
}

// ---- other DTMs

class Channel final : public ComObject<IFdtChannel> {
    // The path, not the name "out" under which the channel is added, is what the frame gets to see
    // in topology calls.
    HRESULT GetChannelPath(BSTR* result) override {
        *result = _bstr_t(u"FV-101/out").Detach();
        return S_OK;
    }
    HRESULT GetChannelParameters(BSTR, BSTR, BSTR*) override { return E_NOTIMPL; }
    HRESULT SetChannelParameters(BSTR, BSTR, BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
};

TEST(FrameServicesThreads, ReachTheDTMsBelowAChannel) {
    FrameSide side;
    side.dtm.AddChannel(u"out", MakeObject<Channel>());
    // One text answers all calls here. As a list it yields the tags 3 and 4, and for CreateChild
    // it is enough that it isn't empty.
    side.Meet({.text = u"<T><DtmSystemTag systemTag='3'/><DtmSystemTag systemTag='4'/></T>"});
    // GetChildren takes a channel's name and sends the DTM's own tag with the channel's path.
    // GetLinkedDTMs takes another DTM's tag and a finished path and sends both as they are.
    EXPECT_THAT(side.dtm.GetChildren(u"out"), ElementsAre(u"3", u"4"));
    EXPECT_THAT(side.dtm.GetLinkedDTMs(u"2", u"2/in"), ElementsAre(u"3", u"4"));
    side.dtm.DeleteChild(u"out", u"3");
    side.dtm.CreateChild(u"out", u"<new/>");
    EXPECT_THAT(side.frame->calls.Take(),
                ElementsAre("GetChildNodes FV-101 FV-101/out", "GetChildNodes 2 2/in",
                            "DeleteChild 3 FV-101/out", "CreateChild <new/> FV-101/out"));
    // No channel was added as "in", so this fails before the frame is asked. Raised gives the
    // error's number, a space and its text, which is empty here.
    EXPECT_EQ(Raised([&] { side.dtm.GetChildren(u"in"); }), "582 ");

    // The calls succeed, hence hr=0, but the answers are a no for DeleteChild and an empty text
    // for CreateChild. Both count as failures.
    side.Meet({.agrees = VARIANT_FALSE});
    EXPECT_EQ(Raised([&] { side.dtm.CreateChild(u"out", u""); }), "583 IFdtTopology::CreateChild hr=0");
    EXPECT_EQ(Raised([&] { side.dtm.DeleteChild(u"out", u"3"); }), "583 IFdtTopology::DeleteChild hr=0");
    // The frame hands out an object although it fails. The DTM must go by the hr and return
    // nothing.
    side.Meet({.hr = E_FAIL, .dtm = com_ptr<IFdtChannel>(MakeObject<Channel>())});
    EXPECT_EQ(Raised([&] { side.dtm.GetChildren(u"out"); }), "583 IFdtTopology::GetChildren hr=-2147467259");
    EXPECT_THAT(LoggedBy([&] { EXPECT_FALSE(side.dtm.GetDTMForSystemTag(u"3")); }),
                HasSubstr("SystemTag not found!"));
    // Where the frame has no topology, GetChildren raises an error, while GetLinkedDTMs logs it
    // and returns an empty list.
    side.Meet({.lacks = {IFdtTopology::iid}});
    EXPECT_EQ(Raised([&] { side.dtm.GetChildren(u"out"); }), "540 IFdtTopology");
    EXPECT_THAT(LoggedBy([&] { EXPECT_THAT(side.dtm.GetLinkedDTMs(u"2", u"2/in"), IsEmpty()); }),
                HasSubstr("Container application does not suppoert IFdtTopology"));
}

class ChildDtm final : public ComObject<IDtmParameter> {
    // Tells one bus category, HART, which is what IsProtocolRequired is compared with.
    HRESULT GetParameters(BSTR, BSTR* result) override {
        *result = _bstr_t(
                      u"<FDT xmlns='x-schema:DTMParameterSchema.xml'"
                      u" xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><DtmDevice><fdt:DtmDeviceType>"
                      u"<fdt:VersionInformation name='Valve'/><fdt:BusCategories>"
                      u"<fdt:BusCategory busCategory='HART'/></fdt:BusCategories></fdt:DtmDeviceType>"
                      u"</DtmDevice></FDT>")
                      .Detach();
        return S_OK;
    }
    HRESULT SetParameters(BSTR, BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
};

TEST(FrameServicesThreads, GiveBackEveryDTMThatTheyGot) {
    FrameSide side;
    // The child has to be made on the frame's thread, so this doesn't use Meet, whose argument
    // would be made on the test's thread. The questions are also put from inside that thread.
    side.frameThread.Do([&] {
        side.frame =
            MakeObject<TestFrame>(FrameAnswer{.dtm = com_ptr<IDtmParameter>(MakeObject<ChildDtm>())});
        side.dtm.SetContainer(side.frame.Get());
        // The child's document says "HART" and the question "hart", so case doesn't matter. "pa"
        // isn't among its categories.
        EXPECT_TRUE(side.dtm.IsProtocolRequired(u"3", u"hart"));
        EXPECT_FALSE(side.dtm.IsProtocolRequired(u"3", u"pa"));
    });
    // A channel doesn't offer IDtmParameter, so the answer is no. Even then the object must go
    // back to the frame, as the pair of calls shows.
    side.Meet({.dtm = com_ptr<IFdtChannel>(MakeObject<Channel>())});  // one that tells no protocols
    EXPECT_FALSE(side.dtm.IsProtocolRequired(u"3", u"HART"));
    EXPECT_THAT(side.frame->calls.Take(), ElementsAre("GetDTMForSystemTag 3", "ReleaseDTMForSystemTag 3"));
    // Gets a DTM and never gives it back. The requests above were balanced, so this one is what
    // Terminate has to report.
    EXPECT_TRUE(side.dtm.GetDTMForSystemTag(u"3"));
    EXPECT_THAT(LoggedBy([&] { side.dtm.Terminate(); }),
                HasSubstr("Imbalance between GetDTMForSystemTag and ReleaseDTMForSystemTag detected!"));
}

TEST(FrameServicesThreads, LaterFramesAreCalledOnlyInStatesThatAllowIt) {
    FrameSide side;
    // CreateChild needs an answer that isn't empty, otherwise it would fail for that reason and
    // not for the state.
    side.Meet({.text = u"3"});
    side.dtm.AddChannel(u"out", MakeObject<Channel>());
    side.dtm.SetState(DTMState::Running, true, u"");
    const auto createChild = [&] { return Raised([&] { side.dtm.CreateChild(u"out", u""); }); };
    EXPECT_EQ(createChild(), "");
    // The state stays Running, where the same call has just gone through. The later version alone
    // makes it forbidden, and the error names interface and state.
    side.dtm.SetFdtVersion(FdtVersion::Fdt_1_2_1);
    EXPECT_EQ(createChild(), "525 IFdtTopology [State:Running]");
    // The limits differ from one interface to another: the container may be called in Running
    // though the topology may not.
    EXPECT_TRUE(side.dtm.LockDataSet());
    side.dtm.SetState(DTMState::Configured, true, u"");
    EXPECT_EQ(createChild(), "");
    // Now the container is out of bounds as well. LockDataSet raises nothing; it returns false and
    // logs both the state and the refusal.
    side.dtm.SetState(DTMState::Zombie, true, u"");
    EXPECT_THAT(
        LoggedBy([&] { EXPECT_FALSE(side.dtm.LockDataSet()); }),
        AllOf(HasSubstr("IFdtContainer::LockDataSet [State:Zombie]"), HasSubstr("Cannot lock DTM dataset")));
}

// ---- states

TEST(OnlineStateThreads, FramesAndUserInterfacesHearOfTheConnectionInTheirOwnWay) {
    using enum DTMState;
    constexpr std::u16string_view error =
        u"<CommunicationError xmlns='x-schema:FDTDataTypesSchema.xml' communicationError='abort' tag='V-1'/>";
    // An empty event or transition means that the frame must hear nothing. The note is the state
    // that user interfaces are told.
    struct Row {
        DTMState state;
        std::u16string_view reason;
        const char* event;       // of FDT 1.2
        const char* transition;  // of FDT 1.2.1
        const char* note;
    };
    // The rows are one chain, each starting from the state of the row before. Going back to
    // CommunicationSet sends "0" under FDT 1.2 only if the DTM had been online, so a failed
    // GoingOnline sends nothing. With a reason, user interfaces hear "Aborted" instead of the
    // state, even if the reason isn't XML.
    const Row rows[] = {
        {Configured, u"", "", "", "Configured"},
        {CommunicationSet, u"", "", "", "CommunicationSet"},
        {GoingOnline, u"", "", "communicationSet>goingOnline", "GoingOnline"},
        {Online, u"", "-1", "goingOnline>online", "Online"},
        {GoingOffline, u"", "", "online>goingOffline", "GoingOffline"},
        {CommunicationSet, u"", "0", "goingOffline>communicationSet", "CommunicationSet"},
        {GoingOnline, u"", "", "communicationSet>goingOnline", "GoingOnline"},
        {CommunicationSet, u"no XML", "", "goingOnline>communicationSet", "Aborted"},
        {GoingOnline, u"", "", "communicationSet>goingOnline", "GoingOnline"},
        {Online, u"", "-1", "goingOnline>online", "Online"},
        {CommunicationSet, error, "0", "online>communicationSet", "Aborted"},
        {Configured, u"", "", "", "Configured"},
    };
    for (const FdtVersion version : {FdtVersion::Fdt_1_2, FdtVersion::Fdt_1_2_1}) {
        FrameSide side;
        side.dtm.SetFdtVersion(version);
        const auto control = side.Open(u"UI", u"7");
        side.frame->calls.Take();
        std::vector<std::string> notes;
        for (const Row& row : rows) {
            side.dtm.SetState(row.state, true, row.reason);
            // Whatever the version, user interfaces hear of every row, even those that the frame
            // isn't told about.
            notes.push_back(std::string("1 <DTMInfo state='") + row.note + "' />");
            const std::vector<std::string> told = side.frame->calls.Take();
            if (version == FdtVersion::Fdt_1_2) {
                const std::string event = std::string("OnOnlineStateChanged FV-101 ") + row.event;
                EXPECT_EQ(told, *row.event ? std::vector{event} : std::vector<std::string>());
            } else if (!*row.transition) {
                EXPECT_THAT(told, IsEmpty());
            } else {
                // An ASSERT, since the lines below read told[0] and must not run on an empty list.
                ASSERT_THAT(told, ElementsAre(HasSubstr("OnStateTransition FV-101 <")));
                const IXMLDOMDocument2Ptr document =
                    LoadXml(text::FromUtf8(std::string_view(told[0]).substr(told[0].find('<'))));
                const auto read = [&](const char16_t* xpath) {
                    return text::ToUtf8(CXMLUtilities::GetNodeValue(document, xpath, false));
                };
                // Both states together must read like the row, as in "goingOnline>online".
                EXPECT_EQ(read(u"//PreviousState/@fdt:dtmStateMachine") + ">" +
                              read(u"//CurrentState/@fdt:dtmStateMachine"),
                          row.transition);
                // A reason that is a CommunicationError document goes along in the transition. The
                // text "no XML" can't, so the attribute then reads as empty.
                EXPECT_EQ(read(u"/FDT/DtmStateTransition/fdt:CommunicationError/@communicationError"),
                          row.reason == error ? "abort" : "");
            }
        }
        side.controls.Shutdown();
        EXPECT_EQ(control->heard.Take(), notes);
    }
}

TEST(OnlineStateThreads, TheLastStateIsToldLastThoughTheFrameEndsTheConnectionOnTheSpot) {
    FrameSide side;
    const auto control = side.Open(u"UI", u"7");
    // Leads up to the call below, and is done before the hook is set so that it can't set off the
    // hook.
    side.dtm.SetState(DTMState::GoingOnline, true, u"");
    side.frameThread.Do([&] {
        side.frame->onCall = [&](std::string_view) {
            side.frame->onCall = nullptr;
            side.dtm.SetState(DTMState::CommunicationSet, true, u"");
        };
    });
    // The frame hears of Online and, inside that call, sets CommunicationSet from its own thread
    // while this thread waits for the answer. SetState may therefore hold no lock during the call
    // that the inner one needs, and the control must not hear "Online" after "CommunicationSet".
    side.dtm.SetState(DTMState::Online, true, u"");
    side.controls.Shutdown();
    EXPECT_EQ(control->heard.Take().back(), "1 <DTMInfo state='CommunicationSet' />");
}

TEST(OnlineStateThreads, TheLogTellsThatAFrameCannotHearOfTheConnection) {
    FrameSide side;
    // Each version tells of the connection through a different interface, so both are missing
    // here.
    side.Meet({.lacks = {IDtmEvents::iid, IDtmEvents2::iid}});
    const auto logOf = [&](DTMState state) { return LoggedBy([&] { side.dtm.SetState(state, true, u""); }); };
    const auto hasFailed = HasSubstr("\nFailed!\n-2147467259\n");
    // FDT 1.2 has no event for GoingOnline, so there is nothing that could fail. Online would need
    // one, and its failure is logged.
    EXPECT_THAT(logOf(DTMState::GoingOnline), IsEmpty());
    EXPECT_THAT(logOf(DTMState::Online), hasFailed);
    // From here on each step would be a transition, so GoingOffline, of which FDT 1.2 tells
    // nothing, fails too.
    side.dtm.SetFdtVersion(FdtVersion::Fdt_1_2_1);
    EXPECT_THAT(logOf(DTMState::GoingOffline), hasFailed);
}

// The worker and the user may change it at the same moment.
TEST(FrameSideThreads, UserInterfacesHearLastWhatHolds) {
    FrameSide side;
    const auto control = side.Open(u"UI", u"7");
    // Starts with true and ends with false, and changes the value at each step. With two threads
    // at it, many calls find the value already set.
    const auto change = [&] {
        for (int32_t i = 0; i < 2000; ++i)
            side.dtm.SetIsModifiedInDevice(i % 2 == 0);
    };
    std::thread worker(change);
    change();
    worker.join();
    side.controls.Shutdown();
    const std::vector<std::string> heard = control->heard.Take();  // yes, no, yes, no
    // Two equal neighbours would mean an update without a change, or updates that overtook each
    // other.
    EXPECT_EQ(std::ranges::adjacent_find(heard), heard.end());
    // The list starts with a yes and alternates, so an odd length means that a yes came last:
    // after yes, no, yes the flag must be set. What was heard last then agrees with what the DTM
    // holds.
    EXPECT_EQ(heard.size() % 2 == 1, side.dtm.IsModifiedInDevice());
}

// ---- the frame's own thread

class BareDtm final : public CDTMBase {
  public:
    using CDTMBase::Frame;
};

TEST(FrameSideThreads, WhatIsDecoupledComesAfterTheCallThatAskedForIt) {
    // Lets the dictionary be created by its class id while this test runs, and the last line takes
    // that back. QueryInterface gives the caller a reference of its own, so the object outlives
    // the temporary pointer.
    RegisterClass(CLSID_ChannelDictionary, [](const GUID& iid, void** object) {
        return MakeObject<CChannelDictionary>()->QueryInterface(iid, object);
    });
    ApartmentThread frameThread;
    com_ptr<TestFrame> frame;
    com_ptr<BareDtm> dtm;  // knows no frame that would have it released, so somebody has to keep it
    // All of this is one piece of work on the frame's thread. Nothing posted to that thread can
    // run before it ends, which is what makes the check for an empty list below reliable.
    frameThread.Do([&] {
        frame = MakeObject<TestFrame>();
        dtm = MakeObject<BareDtm>();
        EXPECT_TRUE(dtm->Initialize());
        dtm->Frame().SetContainer(frame.Get());
        // The second argument asks for the call to be put off. The result is true although the
        // frame hasn't heard anything yet.
        EXPECT_TRUE(dtm->Frame().CloseActiveXRequest(u"7", true));
        dtm->Frame().PostReleaseRequest();
        EXPECT_THAT(frame->calls.Take(), IsEmpty());
    });
    // Calls that were put off still go out before Stop returns, in the order in which they were
    // asked for. The DTM has no tag here, hence the space at the end of "OnPreparedToRelease ".
    frameThread.Stop();
    EXPECT_THAT(frame->calls.Take(), ElementsAre("CloseActiveXControlRequest 7", "OnPreparedToRelease "));
    RegisterClass(CLSID_ChannelDictionary, nullptr);
}

// ---- documents

TEST(FrameEventsThreads, DocumentsSuitTheSchemasOfEveryFrame) {
    for (const char* const version : {"1.2", "1.2.1"}) {
        FrameSide side;
        // Holds what the DTM sends against the schemas of one FDT version. The same documents have
        // to pass for both.
        const FrameSchemas schemas(version);
        CAuditTrailEvent event;
        event.InitFunctionEvent(u"Upload");
        side.dtm.SignalPrint(2, true);
        side.dtm.SignalAuditTrailEvent(event.GetXML());
        EXPECT_TRUE(side.controls.OpenActiveXRequest(CFunctionActiveX(7, u"UI", &side.controls)));
        const std::vector<std::string> calls = side.frame->calls.Take();
        EXPECT_THAT(calls, ElementsAre(AllOf(HasSubstr("OnPrint FV-101 "), HasSubstr("functionId=\"2\"")),
                                       HasSubstr("OnAuditTrailEvent FV-101 "),
                                       AllOf(HasSubstr("OpenActiveXControlRequest FV-101 "),
                                             HasSubstr("functionId=\"7\""))));
        // The document starts at the first "<" of the recorded call, after the method's name and
        // the tag. Refuse gives an empty text for a document that fits.
        for (const std::string& call : calls)
            EXPECT_EQ(schemas.Refuse(text::FromUtf8(call.substr(call.find('<')))), "") << version;

        // The namespace is right but the element Oh isn't part of the schema. Such a document is
        // logged and kept from the frame.
        const auto signalInvalid = [&] {
            side.dtm.SignalAuditTrailEvent(u"<FDT xmlns='x-schema:DTMAuditTrailSchema.xml'><Oh/></FDT>");
        };
        EXPECT_THAT(LoggedBy(signalInvalid), HasSubstr("Level: 1"));
        EXPECT_THAT(side.frame->calls.Take(), IsEmpty());
    }
}

// All DTMs of a process share the schemas.
TEST(FrameSideThreads, TheLastDTMReleasesTheSchemas) {
    FrameSide first;
    const FrameSchemas schemas("1.2");
    { FrameSide second; }
    // The second DTM has come and gone, but the first still needs the cache, so it has to be
    // there. Once the first terminates as well, it must be gone.
    EXPECT_TRUE(GetXMLLoader()->GetSchemaCache());
    first.frameThread.Do([&] { first.dtm.Terminate(); });
    EXPECT_FALSE(GetXMLLoader()->GetSchemaCache());
}

}  // namespace
