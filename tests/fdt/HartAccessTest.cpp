/*
 * Drives a HART connection through connect, exchange and disconnect against simulated parent
 * channels that answer, refuse, fail, abort, stay silent or call back from other threads, and
 * checks the raised error text and the state left behind. A HartRoad supplies the DTM, the
 * provider and the blocking access on top of it. React picks how the channel behaves, while
 * UseScript hands out a channel whose handler, response texts and request list the test controls.
 * After a failure, tests check that the road is idle and then that a full cycle succeeds on it.
 * Helper threads are joined before the locals they refer to are destroyed.
 */
#include <list>
#include <random>

#include "fdt/HART/ConnectionScope.h"
#include "fdt/OnlineDtm.h"
#include "foundation/Guards.h"
#include "platform/com/Classes.h"
#include "support/ApartmentThread.h"
#include "support/ErrorOf.h"
#include "support/GlobalLog.h"

namespace {

using Request = ScriptedChannel::Request;

// A connect answered with this reference is expected to fail with 578, so a reference can be
// present in the answer and still not count as a connection.
constexpr std::u16string_view kZeroReference = u"00000000-0000-0000-0000-000000000000";
// For the tests that call the provider directly and so bring their own request document.
constexpr std::u16string_view kRequest = u"<FDT><DataExchangeRequest commandNumber=\"0\"/></FDT>";

// Runs on a thread of its own until it is joined.
class Background {
  public:
    explicit Background(std::function<void()> work)
        : thread_(CreateThread([work = std::move(work)] {
              work();
              return 0u;
          })) {}
    // Locals die in reverse order, so a Background declared after the variables its work refers to
    // is joined while they still exist. Waiting a second time after an explicit Join returns at
    // once, because an ended thread stays signaled.
    ~Background() { Join(); }
    void Join() const { WaitForSingleObject(thread_, INFINITE); }

  private:
    HANDLE thread_;
};

// Follows every change of the DTM's state, as the frame's events do.
class Follower : public IStateObserver {
  public:
    // One observer is registered for all four states, so a full connect and disconnect calls it
    // four times. The tracker is given this object itself, which therefore has to outlive further
    // state changes unless RemoveAllTriggers is called first.
    Follower(OnlineDtm& dtm, std::function<void(DTMState)> follow) : follow_(std::move(follow)) {
        for (const DTMState state :
             {DTMState::GoingOnline, DTMState::Online, DTMState::GoingOffline, DTMState::CommunicationSet})
            dtm.GetStateTracker().AddStateTrigger(state, this);
    }
    void OnStateChanged(DTMState, DTMState newState, std::u16string_view reason) override {
        // Copied, since the view need not outlast the call, and stored before follow_ runs so that
        // the callback can already read it.
        lastReason = reason;
        follow_(newState);
    }
    std::u16string lastReason;

  private:
    std::function<void(DTMState)> follow_;
};

// Answers come from other threads, as most channels give them.
void AnswerFromElsewhere(ScriptedChannel& channel) {
    // Copies of the handler share one list through the shared_ptr, so the threads are joined when
    // the last copy goes. A list keeps its elements in place; a growing vector would destroy old
    // elements and thereby join their threads in the middle of a request. The request is captured
    // by value because its thread may outlive this call.
    channel.onRequest = [&, answers = std::make_shared<std::list<Background>>()](const Request& request) {
        answers->emplace_back([&channel, request] { channel.Answer(request); });
    };
}

// On the thread that is to serve the channel's calls, as a frame does.
uint32_t Register(const com_ptr<IFdtCommunication>& channel) {
    // The cookie lets other threads fetch a pointer that is valid in their own apartment, while
    // the calls still run where the channel was registered. The tests that use it revoke it at
    // their end.
    return GetGIT()->RegisterInterface(channel.Get(), IFdtCommunication::iid);
}

// GetConnectionState is left out on purpose: an idle road reports NotConnected after a disconnect
// but Failed after a failed connect or an abort, so callers check it themselves where it matters.
void ExpectIdle(HartRoad& road) {
    EXPECT_EQ(road.dtm.GetState(), DTMState::CommunicationSet);
    EXPECT_FALSE(road.hart.IsConnected());
    EXPECT_EQ(road.provider.GetCommunicationReference(), u"");
}

// Puts the plain answering channel back as the parent, which replaces any scripted one. A test
// that wants to go on with a script has to call UseScript again afterwards. A connection that is
// already open is used as it is.
void ExpectThatItWorks(HartRoad& road) {
    road.dtm.channel->React(Reaction::Answer);
    road.dtm.parent = road.dtm.channel;
    if (!road.hart.IsConnected()) road.hart.Connect();
    CDataExchangeStatus status;
    EXPECT_EQ(road.hart.DataExchange(33, status, u"0102"), u"0102");
    road.hart.Disconnect();
    ExpectIdle(road);
}

TEST(HartAccessThreads, ConnectsExchangesAndDisconnects) {
    for (const Reaction reaction : {Reaction::Answer, Reaction::AnswerInsideCall}) {
        HartRoad road;
        int requests = 0;
        road.dtm.channel->React([&](ChannelCall) {
            ++requests;
            return reaction;
        });

        road.hart.Connect();
        EXPECT_TRUE(road.hart.IsConnected());
        EXPECT_EQ(road.provider.GetConnectionState(), ConnectionState::Connected);
        EXPECT_NE(road.provider.GetCommunicationReference(), u"");
        EXPECT_EQ(road.provider.GetParentFdtVersion().Compare({1, 2, 1, 0}), 0);

        CDataExchangeStatus status;
        EXPECT_EQ(road.hart.DataExchange(255, status, u"00FF"), u"00FF");
        EXPECT_EQ(status.deviceStatus, 64);
        EXPECT_TRUE(status.isCommandResponse);
        EXPECT_EQ(status.code, 8);
        EXPECT_EQ(road.hart.DataExchange(0, status, u""), u"");

        // A second connect is refused without harming the connection that is open.
        EXPECT_EQ(Raised([&] { road.hart.Connect(); }), "2402 ");
        EXPECT_TRUE(road.hart.IsConnected());
        road.hart.Disconnect();
        EXPECT_EQ(road.provider.GetConnectionState(), ConnectionState::NotConnected);
        ExpectIdle(road);
        EXPECT_EQ(Raised([&] { road.hart.DataExchange(0, status, u""); }), "546 ");
        // The four are the connect, the exchanges 255 and 0, and the disconnect. The second
        // connect (2402) and the exchange after the disconnect (546) are refused before anything
        // reaches the channel.
        EXPECT_EQ(requests, 4);

        road.dtm.UseScript()->version = u"";
        road.hart.Connect();
        EXPECT_EQ(road.provider.GetParentFdtVersion().Compare({}), 0);
    }
}

TEST(HartAccessThreads, AFailedConnectLeavesTheWayFree) {
    // Each failure must raise its own error, leave the state Failed but everything else idle, and
    // still allow a complete cycle afterwards.
    const auto expectFailure = [](HartRoad& road, const std::string& error) {
        EXPECT_EQ(Raised([&] { road.hart.Connect(); }), error);
        EXPECT_EQ(road.provider.GetConnectionState(), ConnectionState::Failed);
        ExpectIdle(road);
        ExpectThatItWorks(road);
    };
    HartRoad road;
    road.dtm.channel->React(Reaction::Refuse);
    expectFailure(road, "567 ");
    road.dtm.channel->React(Reaction::Fail);
    // The number after the code is the channel's HRESULT as a signed decimal: -2147467259 is
    // 0x80004005, E_FAIL.
    expectFailure(road, "549 -2147467259");

    for (const std::u16string_view reference : {kZeroReference, std::u16string_view()})
        for (const bool isFromElsewhere : {false, true}) {
            SCOPED_TRACE(text::ToUtf8(reference));
            // Fetched anew on each round, because expectFailure ends by putting the other channel
            // back as the parent.
            const auto channel = road.dtm.UseScript();
            if (isFromElsewhere) AnswerFromElsewhere(*channel);
            channel->reference = reference;
            expectFailure(road, "578 ");
        }
}

TEST(HartAccessThreads, AConnectionIsOneWhateverTheParentSaysOfItsVersion) {
    HartRoad road;
    const auto channel = road.dtm.UseScript();
    // A version without release and build is filled up with zeros, giving 1.2.0.0. One part that
    // is no number, or a document that cannot be parsed, discards the whole version, so major 1
    // and minor 2 do not survive in the second and third case. None of this may stop the connect.
    const struct {
        std::u16string_view document;
        SchemaVersion version;
    } cases[] = {{u"major='1' minor='2'", {1, 2, 0, 0}},
                 {u"major='1' minor='2' release='one' build='0'", {}},
                 {u"major='1", {}}};
    for (const auto& [document, version] : cases) {
        SCOPED_TRACE(text::ToUtf8(document));
        channel->version = document;
        road.hart.Connect();
        EXPECT_EQ(road.provider.GetParentFdtVersion().Compare(version), 0);
        road.hart.Disconnect();
    }
}

TEST(HartAccessThreads, AConnectionThatEndsBeforeItsAnswerComesIsNone) {
    HartRoad road;
    const auto channel = road.dtm.UseScript();
    std::vector<std::u16string> ended = {u"an earlier one", u"the connection", u"another"};
    AnswerFromElsewhere(*channel);
    // The old handler is copied into the new one before the assignment replaces it, so the answer
    // still comes from another thread, but only after the aborts have been reported.
    channel->onRequest = [&, answer = channel->onRequest](const Request& request) {
        // The exchange empties the list, so the aborts are reported during the first request only
        // and not again with later ones.
        for (const std::u16string& reference : std::exchange(ended, {}))
            channel->events->OnAbort(_bstr_t(reference).GetBSTR());
        answer(request);
    };
    EXPECT_EQ(Raised([&] { road.hart.Connect(); }), "578 ");
    EXPECT_EQ(road.provider.GetConnectionState(), ConnectionState::Failed);
    ExpectIdle(road);
    // This time only a foreign reference is aborted while the connect is pending, and that must
    // not disturb the new connection.
    ended = {u"an earlier one"};
    road.hart.Connect();
    road.hart.Disconnect();
    ExpectThatItWorks(road);
}

// The channel gives each connection the same reference.
TEST(HartAccessThreads, AScopeStaysWithTheConnectionOfItsFirstExchange) {
    HartRoad road, other;
    const auto channel = road.dtm.UseScript();
    CDataExchangeStatus status;
    const auto exchange = [&] { road.hart.DataExchange(0, status, u""); };
    {
        // A scope is not bound by being created or by a connect, only by the first exchange. That
        // is why the connection may end and be replaced here without outer counting as ended.
        const CConnectionScope outer(&road.hart);
        road.hart.Connect();
        channel->EndConnection();
        road.hart.Connect();  // nobody has been talked to yet
        {
            const CConnectionScope inner(&road.hart);
            // The exchange happens under inner but binds outer as well, which is why outer has
            // ended once the connection does.
            exchange();
            EXPECT_FALSE(inner.HasEnded());
        }
        channel->EndConnection();
        EXPECT_TRUE(outer.HasEnded());
        // The count shows that both refusals below are decided locally: neither the exchange nor
        // the connect gets as far as the channel.
        const size_t sent = channel->requests.size();
        EXPECT_EQ(Raised(exchange), "578 ");
        EXPECT_EQ(Raised([&] { road.hart.Connect(); }), "578 ");
        EXPECT_EQ(channel->requests.size(), sent);

        // Scopes belong to a thread, so this one may connect and exchange freely. The new
        // connection has the same reference as the ended one, yet outer must still count as ended;
        // comparing references would not tell the two apart.
        Background([&] {
            road.hart.Connect();
            exchange();
        }).Join();
        EXPECT_TRUE(outer.HasEnded());
        EXPECT_EQ(Raised(exchange), "578 ");
        // A nested scope takes over the ended connection of the one around it, even though a live
        // connection exists by now.
        const CConnectionScope inner(&road.hart);
        EXPECT_EQ(Raised(exchange), "578 ");
        // The block applies to one access object only; another road works on the same thread.
        ExpectThatItWorks(other);
        {
            // Anew detaches from the outer scope, so the exchange goes over the connection the
            // other thread opened. When that one ends, the new scope is bound to it and refuses
            // further exchanges in the same way.
            const CConnectionScope anew(&road.hart, CConnectionScope::Anew);
            exchange();
            channel->EndConnection();
            EXPECT_EQ(Raised(exchange), "578 ");
        }
        // With the detached scope gone, outer applies again and refuses even a connect.
        EXPECT_EQ(Raised([&] { road.hart.Connect(); }), "578 ");
    }
    road.hart.Connect();
    exchange();
}

TEST(HartAccessThreads, AFailedExchangeOrDisconnectLeavesTheWayFree) {
    HartRoad road;
    SimulatedChannel& channel = *road.dtm.channel;
    CDataExchangeStatus status;
    const auto exchange = [&] { road.hart.DataExchange(1, status, u""); };

    road.hart.Connect();
    channel.React(Reaction::Refuse);
    EXPECT_EQ(Raised(exchange), "567 ");
    // A refused disconnect does not end the connection: it still counts as connected, and the next
    // exchange is sent and fails with the channel's own error.
    EXPECT_EQ(Raised([&] { road.hart.Disconnect(); }), "567 ");
    EXPECT_TRUE(road.hart.IsConnected());
    channel.React(Reaction::Fail);
    EXPECT_EQ(Raised(exchange), "549 -2147467259");

    // Does nothing on a change; it is here to keep the reason, which for an abort is the
    // communication error document with the device tag.
    Follower follower(road.dtm, [](DTMState) {});
    channel.React(Reaction::Abort);
    EXPECT_EQ(Raised(exchange), "568 3");
    EXPECT_EQ(follower.lastReason,
              BuildCommunicationErrorXml(CommunicationError::Abort, u"V-101", u"", u"", u""));
    EXPECT_EQ(road.provider.GetConnectionState(), ConnectionState::Failed);
    ExpectIdle(road);
    ExpectThatItWorks(road);
    road.dtm.GetStateTracker().RemoveAllTriggers();
}

TEST(HartAccess, ADisconnectThatIsRefusedInTheAnswerIsReported) {
    HartRoad road;
    const auto channel = road.dtm.UseScript();
    road.hart.Connect();
    // The refusal is recognised in the generated form, without an XML header, and with a namespace
    // prefix and another element name. Each time the error carries the whole answer, and the
    // connection stays up, so the loop can try again and the last disconnect can succeed.
    for (const std::u16string& refusal :
         {BuildCommunicationErrorXml(CommunicationError::Busy, u"V-101", u"", u"", u""),
          std::u16string(u"<FDT><CommunicationError communicationError='busy'/></FDT>"),
          std::u16string(u"<x:FDT xmlns:x='x'><x:Error communicationError='busy'/></x:FDT>")}) {
        channel->disconnectResponse = refusal;
        EXPECT_EQ(Raised([&] { road.hart.Disconnect(); }), "563 " + text::ToUtf8(refusal));
        EXPECT_EQ(road.provider.GetConnectionState(), ConnectionState::Connected);
    }
    channel->disconnectResponse = u"<FDT/>";
    road.hart.Disconnect();
    ExpectIdle(road);
}

TEST(HartAccessThreads, ASilentChannelKeepsNobodyOnceSomebodyElseEndsIt) {
    const struct {
        const char* by;
        std::function<void(HartRoad&)> end;
    } ends[] = {
        {"an abort of the DTM", [](HartRoad& road) { road.hart.Abort(); }},
        {"an abort of the channel", [](HartRoad& road) { road.dtm.channel->EndConnections(); }},
        {"the end of the communication", [](HartRoad& road) { road.provider.Uninitialize(); }},
        {"another connect", [](HartRoad& road) { road.provider.FlushResponses(); }},
    };
    // Three silent calls times four ways to end them give twelve runs. Calls before the silent one
    // are answered at once, so the worker reliably gets as far as that call.
    for (const ChannelCall silent :
         {ChannelCall::Connect, ChannelCall::Transaction, ChannelCall::Disconnect}) {
        for (const auto& [by, end] : ends) {
            SCOPED_TRACE(testing::Message() << static_cast<int>(silent) << " ended by " << by);
            HartRoad road;
            const HANDLE sent = CreateEvent(true, false);
            road.dtm.channel->React([&](ChannelCall call) {
                if (call != silent) return Reaction::AnswerInsideCall;
                SetEvent(sent);
                return Reaction::KeepSilent;
            });
            std::string error;
            Background work([&] {
                error = Raised([&] {
                    road.hart.Connect();
                    CDataExchangeStatus status;
                    road.hart.DataExchange(0, status, u"");
                    road.hart.Disconnect();
                });
            });
            // The event is set inside the channel's call, so the end may strike before the worker
            // has begun to wait for its answer. It has to be released in that order too, or the
            // join below would hang.
            WaitForSingleObject(sent, INFINITE);
            end(road);
            work.Join();

            EXPECT_EQ(error.substr(0, 4), "568 ");
            // Flushing the responses releases the waiter without necessarily closing the
            // connection, so Online is allowed. What must not remain is one of the states in
            // between, GoingOnline or GoingOffline.
            EXPECT_TRUE(road.dtm.GetState() == DTMState::CommunicationSet ||
                        road.dtm.GetState() == DTMState::Online);
            // Clears away a connection that may still be open. The provider then has to be
            // initialized again before it can be used.
            road.provider.Uninitialize();
            ExpectIdle(road);
            road.provider.Initialize(&road.dtm, nullptr);
            ExpectThatItWorks(road);
        }
    }
}

TEST(HartAccessThreads, ADisconnectEndsWhatTheDeviceStillOwes) {
    HartRoad road;
    const HANDLE sent = CreateEvent(true, false);
    road.dtm.channel->React([&](ChannelCall call) {
        if (call != ChannelCall::Transaction) return Reaction::AnswerInsideCall;
        SetEvent(sent);
        return Reaction::KeepSilent;
    });
    road.hart.Connect();
    Background work([&] {
        CDataExchangeStatus status;
        EXPECT_EQ(Raised([&] { road.hart.DataExchange(0, status, u""); }), "568 3");
    });
    WaitForSingleObject(sent, INFINITE);
    // Disconnecting from this thread must release the worker's pending exchange with an error;
    // otherwise the join would wait forever for an answer the channel never gives.
    road.hart.Disconnect();
    work.Join();
    ExpectIdle(road);
}

// Whoever goes on without an answer asks first whether the device is still there.
TEST(HartAccessThreads, TheEndOfTheCommunicationIsKnownBeforeTheExchangesEnd) {
    HartRoad road;
    const auto channel = road.dtm.UseScript();
    const HANDLE sent = CreateEvent(true, false), sentAway = CreateEvent(true, false);
    channel->onRequest = [&](const Request& request) {
        if (request.call == u"Connect") return channel->Answer(request);
        if (request.call == u"Transaction") SetEvent(sent);
        if (request.call != u"Abort") return;
        // Holds the shutdown inside its Abort call until the worker has returned from its
        // exchange. If waiters were released only after that call, each side would wait for the
        // other; the limit of ten seconds turns that into a failed test.
        EXPECT_EQ(WaitForSingleObject(sentAway, 10'000), WAIT_OBJECT_0) << "the channel takes its time";
    };
    road.hart.Connect();
    const Background work([&] {
        // Created on the worker because scopes belong to a thread. By the time the exchange raises
        // its error, HasEnded must already be true, so the connection has to be marked as ended
        // before the waiters are released.
        const CConnectionScope connection(&road.hart);
        CDataExchangeStatus status;
        EXPECT_EQ(Raised([&] { road.hart.DataExchange(0, status, u""); }), "568 3");
        EXPECT_TRUE(connection.HasEnded());
        SetEvent(sentAway);
    });
    WaitForSingleObject(sent, INFINITE);
    road.provider.Uninitialize();
    ExpectIdle(road);
}

TEST(HartAccess, AnAnswerThatIsFlushedBeforeItsThreadWaitsIsNotWaitedFor) {
    HartRoad road;
    road.dtm.UseScript();
    road.hart.Connect();
    road.provider.TransactionRequest(u"id", kRequest, false, false);
    road.provider.FlushResponses();
    RequestItem answer;
    // The flush came before this wait. With INFINITE, a wait that missed it would hang instead of
    // returning Aborted.
    EXPECT_EQ(road.provider.Wait(u"id", answer, INFINITE), WaitResult::Aborted);
}

TEST(HartAccess, ATimeOutForgetsTheRequestUnlessItIsKept) {
    HartRoad road;
    const auto channel = road.dtm.UseScript();
    // Swaps the answering handler for one that ignores requests and keeps the old one, so that the
    // test can give the answers itself, at the moment it chooses.
    const auto answerNow = std::exchange(channel->onRequest, [](const Request&) {});
    RequestItem answer;
    road.provider.ConnectRequest(u"connect", HartProtocolId, u"<FDT/>");
    EXPECT_EQ(road.provider.Wait(u"connect", answer, 0), WaitResult::TimedOut);
    EXPECT_EQ(road.provider.GetConnectionState(), ConnectionState::NotConnected);
    // The connect was forgotten when it timed out, so its late answer must not bring up a
    // connection nobody is waiting for.
    channel->Answer(channel->requests.back());
    ExpectIdle(road);

    const auto keepSilent = std::exchange(channel->onRequest, answerNow);
    road.hart.Connect();
    channel->onRequest = keepSilent;
    road.provider.TransactionRequest(u"kept", kRequest, true, false);
    EXPECT_EQ(road.provider.Wait(u"kept", answer, 0), WaitResult::TimedOut);
    // The kept request survives both the timeout and a delivered answer: the same id is answered
    // twice, and each wait receives its own answer.
    for (int i = 0; i < 2; ++i) {
        channel->Answer(channel->requests.back());
        EXPECT_EQ(road.provider.Wait(u"kept", answer, INFINITE), WaitResult::Answered);
    }
}

TEST(HartAccess, AConnectThatTheDtmNoLongerWantsFailsAndBlocksNothing) {
    HartRoad road;
    road.dtm.channel->React([&](ChannelCall) {
        // Takes the DTM back to CommunicationSet before the channel's answer arrives, so an
        // accepting answer meets a DTM that is no longer going online.
        road.dtm.SetState(DTMState::CommunicationSet, true, u"");
        return Reaction::AnswerInsideCall;
    });
    EXPECT_EQ(Raised([&] { road.hart.Connect(); }), "568 3");
    ExpectIdle(road);
    ExpectThatItWorks(road);
}

TEST(HartAccess, WithoutAWayBackNothingIsSent) {
    // The class is without a factory only while the road is set up and is registered again right
    // after. The connect still fails, so the way back is obtained during setup and not looked for
    // later.
    RegisterClass(CLSID_CommunicationEventsProxy, nullptr);
    HartRoad road;
    const auto channel = road.dtm.UseScript();
    RegisterCommunicationEventsProxy();
    EXPECT_EQ(Raised([&] { road.hart.Connect(); }), "534 IFdtCommunicationEvents");
    EXPECT_TRUE(channel->requests.empty());
    ExpectIdle(road);

    CCommunicationProviderEx provider;
    EXPECT_EQ(Raised([&] { provider.Initialize(&road.dtm, nullptr, 1); }),
              "531 Not supported threading model!");
    EXPECT_EQ(Raised([&] { provider.Initialize(nullptr, &road.dtm); }), "551 poDTMStatus == NULL");
    // Both failed calls leave the provider uninitialized, hence 528. After a successful Initialize
    // the same call gives 546, since there is still no connection.
    EXPECT_EQ(Raised([&] { provider.SequenceBegin(u""); }), "528 ");
    provider.Initialize(&road.dtm, nullptr, 7);
    EXPECT_EQ(Raised([&] { provider.SequenceBegin(u""); }), "546 ");
    road.dtm.parent = nullptr;
    EXPECT_EQ(Raised([&] { provider.GetSupportedProtocols(); }), "542 ");
}

TEST(HartAccess, TheShutdownAbortsTheConnectionWhateverItsReferenceHolds) {
    HartRoad road;
    const auto channel = road.dtm.UseScript();
    // The reference arrives as XML text and is kept decoded, as a'b<&. When the Abort document is
    // written, < and & are escaped again, while the apostrophe may stay because the attribute is
    // in double quotes.
    channel->reference = u"a&apos;b&lt;&amp;";
    road.hart.Connect();
    EXPECT_EQ(road.provider.GetCommunicationReference(), u"a'b<&");
    road.provider.Uninitialize();
    EXPECT_EQ(channel->requests.back().document,
              u"<?xml version=\"1.0\"?>\n<FDT><Abort communicationReference=\"a'b&lt;&amp;\"/></FDT>");
    ExpectIdle(road);
    EXPECT_EQ(Raised([&] { road.hart.Connect(); }), "528 ");
}

TEST(HartAccess, TheShutdownEndsTheConnectionEvenWhenTheFrameHasGone) {
    // Stands for a frame that has gone: once parent is null, asking for the communication throws.
    // It is declared before road, so it outlives the provider that is pointed at it.
    struct : OnlineDtm {
        com_ptr<IFdtCommunication> GetCommunication() override {
            if (!parent) throw _com_error(RPC_E_DISCONNECTED);
            return parent;
        }
    } dtm;
    HartRoad road;
    road.provider.Initialize(&dtm, nullptr);
    road.hart.Connect();
    dtm.parent = nullptr;
    // No Abort can be sent now, but the DTM must still be taken back to CommunicationSet, and the
    // exception must not escape.
    road.provider.Uninitialize();
    EXPECT_EQ(dtm.GetState(), DTMState::CommunicationSet);
}

TEST(HartAccess, ALateCallbackFindsNobody) {
    OnlineDtm dtm;
    const auto channel = dtm.UseScript();
    {
        CCommunicationProviderEx provider;
        provider.Initialize(&dtm, nullptr);
        provider.ConnectRequest(u"id", HartProtocolId, u"<FDT/>");
    }
    // The channel still holds the callback object after the provider is destroyed. An abort and an
    // answer that come in now have to be accepted without reaching the provider.
    EXPECT_EQ(channel->events->OnAbort(_bstr_t(u"the connection").GetBSTR()), S_OK);
    channel->Answer(channel->requests.back());
}

TEST(HartAccessThreads, TheProviderGoesOnlyAfterTheCallbacksInProgress) {
    OnlineDtm dtm;
    const HANDLE inside = CreateEvent(true, false);
    std::atomic<bool> done = false;
    Follower follower(dtm, [&](DTMState state) {
        if (state != DTMState::Online) return;
        SetEvent(inside);
        // Nobody sets this new event, so the wait is a pause of 20 ms that keeps the callback in
        // progress while the provider's destructor starts.
        WaitForSingleObject(CreateEvent(true, false), 20);
        done = true;
    });
    dtm.channel->React(Reaction::Answer);
    {
        CCommunicationProviderEx provider;
        provider.Initialize(&dtm, nullptr);
        provider.ConnectRequest(u"id", HartProtocolId, CHartXMLBuilder().CreateConnectRequest(u"V", 0, u""));
        WaitForSingleObject(inside, INFINITE);
    }
    // Holds only if the destructor waited for the callback, which sets done as its last step.
    EXPECT_TRUE(done);
}

TEST(HartAccessThreads, WhoFollowsTheStateMayAskForItOnAnotherThread) {
    HartRoad road;
    int changes = 0;
    Follower follower(road.dtm, [&](DTMState) {
        // The thread is joined before the observer returns. If the provider held a lock while
        // telling the change, these four questions would block on it and neither side could go on.
        Background question([&] {
            road.provider.IsConnected();
            road.provider.GetConnectionState();
            road.provider.GetCommunicationReference();
            road.provider.GetParentFdtVersion();
        });
        ++changes;
    });
    ExpectThatItWorks(road);
    EXPECT_EQ(changes, 4);
}

// The frame's thread holds the parent channel and is told about every change of the state, whatever it is
// doing.
TEST(HartAccessThreads, AFrameThatHoldsTheChannelIsNeverLockedOut) {
    HartRoad road;
    const auto channel = MakeObject<ScriptedChannel>();
    AnswerFromElsewhere(*channel);
    ApartmentThread frame;
    frame.Do([&] { road.dtm.parentCookie = Register(channel); });
    // Calls a channel that lives on the frame's thread, so from any other thread this returns only
    // once the frame has served the call.
    const auto askFrame = [&] { road.dtm.GetCommunication()->GetSupportedProtocols(_bstr_t().GetAddress()); };

    // The frame itself makes the calls.
    Follower follower(road.dtm, [&](DTMState) { askFrame(); });
    // While the frame waits in Connect or Disconnect, a state change told on an answering thread
    // calls back into it. The wait therefore has to let incoming calls through, or both threads
    // would be stuck.
    frame.Do([&] {
        road.hart.Connect();
        road.hart.Disconnect();
        ExpectIdle(road);
    });
    road.dtm.GetStateTracker().RemoveAllTriggers();

    // The frame reports an abort just when the DTM, going offline, asks it something.
    Follower leaving(road.dtm, [&](DTMState state) {
        if (state != DTMState::GoingOffline) return;
        // Posted so that the abort and the question below compete for the frame's thread while the
        // state change is still being told.
        frame.Post([&] { channel->EndConnection(); });
        askFrame();
    });
    // The disconnect is never answered, so only the abort can release the caller, which then gets
    // 568.
    channel->onRequest = [answer = channel->onRequest](const Request& request) {
        if (request.call != u"Disconnect") answer(request);
    };
    Background([&] {
        CoInitialize();
        road.hart.Connect();
        EXPECT_EQ(Raised([&] { road.hart.Disconnect(); }).substr(0, 4), "568 ");
        CoUninitialize();
    }).Join();
    ExpectIdle(road);
    GetGIT()->RevokeInterface(road.dtm.parentCookie);
}

// The end comes while the others still hear of the beginning, on the thread that tells them.
TEST(HartAccessThreads, AConnectionMayEndWhileItsChangeOfStateIsTold) {
    const struct {
        DTMState state;
        std::string error;
    } cases[] = {
        {DTMState::GoingOnline, "578 "}, {DTMState::Online, "568 3"}, {DTMState::GoingOffline, "578 "}};
    for (const auto& c : cases) {
        SCOPED_TRACE(static_cast<int32_t>(c.state));
        HartRoad road;
        Follower follower(road.dtm, [&](DTMState state) {
            // Abort enters the provider again from inside its own notification, so no step may
            // rely on the connection still being there once the observers have been told.
            if (state == c.state) road.hart.Abort();
        });
        // Without an answer to the disconnect, an abort that got lost would leave the call waiting
        // instead of passing unnoticed.
        road.dtm.channel->React(ChannelCall::Disconnect, Reaction::KeepSilent);
        EXPECT_EQ(Raised([&] {
                      road.hart.Connect();
                      road.hart.Disconnect();
                  }),
                  c.error);
        EXPECT_NE(road.provider.GetConnectionState(), ConnectionState::Connected);
        ExpectIdle(road);
        // Otherwise the follower would abort the connection of the following check as well.
        road.dtm.GetStateTracker().RemoveAllTriggers();
        ExpectThatItWorks(road);
    }
}

// While the frame's thread tells another one that the DTM is online, a third one has the channel, which lives
// on the frame's thread, report an abort.
TEST(HartAccessThreads, AThreadThatTellsAChangeOfStateCanHearOfAnAbort) {
    HartRoad road;
    ApartmentThread frame, other;
    const auto channel = MakeObject<ScriptedChannel>(), listener = MakeObject<ScriptedChannel>();
    uint32_t listenerCookie = 0;
    frame.Do([&] { road.dtm.parentCookie = Register(channel); });
    other.Do([&] { listenerCookie = Register(listener); });
    // SequenceBegin serves merely as a call that has to be carried out on the object's own thread;
    // its result is not used.
    const auto ask = [](uint32_t cookie) {
        VARIANT_BOOL result;
        GetGIT()->GetInterface<IFdtCommunication>(cookie)->SequenceBegin(nullptr, &result);
    };
    channel->onRequest = [&, answer = channel->onRequest](const Request& request) {
        if (request.call == u"SequenceBegin")
            channel->EndConnection();
        else
            answer(request);
    };
    listener->onRequest = [&](const Request&) {
        // The third thread is joined before the listener returns, so the calls form a ring: the
        // frame waits for the listener, the listener for the third thread, and that one for the
        // channel on the frame's thread. It resolves because a thread waiting in an outgoing COM
        // call still serves incoming ones, so the abort arrives on the very thread that is telling
        // the change.
        Background third([&] {
            CoInitialize();
            ask(road.dtm.parentCookie);
            CoUninitialize();
        });
    };
    Follower follower(road.dtm, [&](DTMState state) {
        if (state == DTMState::Online) ask(listenerCookie);
    });
    frame.Do([&] {
        EXPECT_EQ(Raised([&] { road.hart.Connect(); }), "568 3");
        EXPECT_EQ(road.provider.GetConnectionState(), ConnectionState::Failed);
        ExpectIdle(road);
    });
    GetGIT()->RevokeInterface(listenerCookie);
    GetGIT()->RevokeInterface(road.dtm.parentCookie);
}

TEST(HartAccessThreads, OneThreadOwnsTheChannelAsOftenAsItLikes) {
    HartRoad road;
    const auto obtainElsewhere = [&] {
        bool obtained = false;
        Background([&] {
            obtained = road.hart.ObtainOwnership(0);
            if (obtained) road.hart.ReleaseOwnership();
        }).Join();
        return obtained;
    };
    // Ownership is counted per thread: after two obtains and one release it is still held, and
    // only the second release lets another thread in. A time limit of 0 makes each attempt answer
    // at once.
    EXPECT_TRUE(road.hart.ObtainOwnership(0));
    EXPECT_TRUE(road.hart.ObtainOwnership(0));
    road.hart.ReleaseOwnership();
    EXPECT_FALSE(obtainElsewhere());
    road.hart.ReleaseOwnership();
    EXPECT_TRUE(obtainElsewhere());
    Background([&] { road.hart.ObtainOwnership(0); }).Join();
    EXPECT_TRUE(road.hart.ObtainOwnership(0)) << "its last owner ended without releasing it";
}

TEST(HartAccess, ConfidentialDataStayOutOfTheLog) {
    HartRoad road;
    road.hart.Connect();
    CDataExchangeStatus status;
    const std::string open = LoggedBy([&] { road.hart.DataExchange(152, status, u"5EC12E70"); });
    EXPECT_THAT(open, testing::HasSubstr("5EC12E70"));
    const std::string hidden = LoggedBy([&] { road.hart.DataExchange(152, status, u"5EC12E70", true); });
    // Only the size is logged: eight hex digits are 4 bytes.
    EXPECT_THAT(hidden, testing::HasSubstr("byteArray=\"4 bytes\""));
    EXPECT_THAT(hidden, testing::Not(testing::HasSubstr("5EC12E70")));

    road.hart.Disconnect();
    // The element is never closed, so parsing the answer fails. The error normally describes the
    // place in the text, which could reveal the data; for a confidential exchange only the bare
    // code 526 is left.
    road.dtm.UseScript()->transactionResponse = u"<FDT byteArray='5EC12E70'>";
    road.hart.Connect();
    const auto exchange = [&](bool confidential) {
        return Raised([&] { road.hart.DataExchange(152, status, u"", confidential); });
    };
    EXPECT_THAT(exchange(false), testing::HasSubstr("LinePos"));
    EXPECT_EQ(exchange(true), "526 ");
}

TEST(HartAccess, AnAnswerArrivesEvenIfTheDeviceHasNoTagToLog) {
    class Untagged : public OnlineDtm {
        // The tag is wanted just for the log, so failing to get it must not cost the caller the
        // answer.
        std::u16string GetDeviceTag() const override { throw std::runtime_error("no tag"); }
    } dtm;
    HartRoad road;
    road.provider.Uninitialize();
    road.provider.Initialize(&dtm, nullptr);
    road.hart.Connect();
    CDataExchangeStatus status;
    EXPECT_EQ(road.hart.DataExchange(1, status, u"AA"), u"AA");
    road.provider.Uninitialize();
}

TEST(HartAccess, WithoutAProviderEverythingIsRefusedAndAnAbortIsQuiet) {
    CHartAccessSynchron hart;
    EXPECT_EQ(Raised([&] { hart.Connect(); }), "528 ");
    EXPECT_EQ(Raised([&] { hart.IsConnected(); }), "528 ");
    EXPECT_THAT(LoggedBy([&] { hart.Abort(); }), testing::HasSubstr("CHartAccessSynchron::Abort"));
}

// Two threads work in turn, a third one closes the connection whenever it likes, and the channel does
// anything.
TEST(HartAccessThreads, RandomMisbehaviourNeverEndsInAHang) {
    HartRoad road;
    // Resets itself, so each silence wakes the closing thread once.
    const HANDLE silence = CreateEvent(false, false);
    road.dtm.channel->React([&](ChannelCall call) {
        // Each thread has its own generator, so calls arriving on several threads share no state.
        static thread_local std::minstd_rand random(GetCurrentThreadId());
        const auto reaction = static_cast<Reaction>(random() % 6);
        if (reaction != Reaction::KeepSilent && reaction != Reaction::Abort) return reaction;
        // The closing thread is the one that frees the others from a silent channel. If its own
        // disconnect stayed unanswered, nobody would be left to free it.
        if (call == ChannelCall::Disconnect) return Reaction::Answer;  // it is the closing thread that waits
        SetEvent(silence);
        return reaction;
    });
    std::atomic<int> working = 2;
    std::atomic<int> exchanges = 0;
    const auto work = [&] {
        for (int i = 0; i < 400; ++i) {
            if (!road.hart.ObtainOwnership(INFINITE)) continue;
            // Errors are caught here so that ownership is released in every round; otherwise the
            // other worker would wait for it without end.
            const CBaseException error = HoldErrors(u"work", [&] {
                CDataExchangeStatus status;
                if (!road.hart.IsConnected()) road.hart.Connect();
                road.hart.DataExchange(1, status, u"AA");
                ++exchanges;
            });
            road.hart.ReleaseOwnership();
        }
        --working;
    };
    {
        // The closing thread is declared last and so joined first. It runs until both workers have
        // counted themselves out, which keeps it there for as long as one of them might need
        // freeing.
        const Background first(work), second(work);
        const Background closing([&] {
            while (working > 0) {
                // The limit of 5 ms sets the pace of the random disconnects and lets the loop
                // notice when the work is done, even if no silence is reported.
                const bool isSilent = WaitForSingleObject(silence, 5) == WAIT_OBJECT_0;
                const std::string error = Raised([&] {
                    if (road.hart.IsConnected()) road.hart.Disconnect();
                });
                // A disconnect may be refused or fail and leave the connection up, so after any
                // error, as after a silence, the abort makes sure that a waiting worker is
                // released.
                if (isSilent || !error.empty()) road.hart.Abort();
            }
        });
    }
    // Guards against a run in which every round failed and nothing was really tested.
    EXPECT_GT(exchanges, 0);
    road.hart.Abort();
    ExpectIdle(road);
    ExpectThatItWorks(road);
}

}  // namespace
