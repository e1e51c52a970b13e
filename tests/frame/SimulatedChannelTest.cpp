/*
 * Drives a simulated communication channel the way a DTM does, over its COM interfaces and with
 * XML documents. Master writes the requests and tells how each call ended; the channel passes them
 * to a simulated actuator and reports to Sink, either from inside the call or later, and the tests
 * take these events one by one with Next. Requests need the reference that the connect response
 * brought, so a test connects before it exchanges. Many tests watch for what must not happen: an
 * answer after an abort, a channel that keeps its sink, or a callback that can't release the
 * channel.
 */
#include "frame/SimulatedChannel.h"

#include <condition_variable>
#include <deque>
#include <random>

#include "frame/ManualClock.h"
#include "frame/SimulatedActuator.h"
#include "platform/com/Classes.h"
#include "platform/files/Files.h"
#include "platform/text/Format.h"
#include "platform/text/Text.h"
#include "platform/threads/Handles.h"
#include "platform/xml/Dom.h"

namespace {

constexpr const char16_t* kHart = u"036d1498-387b-11d4-86e1-00e0987270b9";

// Every document that passes the channel is checked against the schemas that frames install.
IXMLDOMDocument2Ptr Check(std::u16string_view xml) {
    // Loaded at the first call and shared by all later ones. The language makes sure that this
    // happens once, even with several threads.
    static const IXMLDOMSchemaCollectionPtr schemas = [] {
        const auto cache = CreateInstance<IXMLDOMSchemaCollection>(CLSID_XMLSchemaCache30);
        for (const char16_t* name : {u"FDTDataTypesSchema.xml", u"FDTHARTCommunicationSchema.xml"})
            cache->add(u"x-schema:" + std::u16string(name),
                       files::FromNative(PROJECT_DATA "/schemas/1.2.1/" + text::ToUtf8(name)));
        return cache;
    }();
    const auto document = CreateInstance<IXMLDOMDocument2>(CLSID_DOMDocument30);
    document->putSchemas(schemas);
    EXPECT_TRUE(document->loadXML(xml)) << text::ToUtf8(document->parseError().reason) << text::ToUtf8(xml);
    return document;
}

// Gives "-" if nothing matches, which keeps a missing node apart from an empty one. The document
// is checked against the schemas on the way, so each query is a check of its form as well.
std::string Get(std::u16string_view xml, std::u16string_view query) {
    const IXMLDOMNodePtr node = Check(xml)->selectSingleNode(query);
    return node ? text::ToUtf8(node->text()) : "-";
}

// The DTM's side: keeps what the channel answers until somebody asks for it.
class Sink final : public ComObject<IFdtCommunicationEvents, IFdtCommunicationEvents2, IFreeThreaded> {
  public:
    // An abort has no id, and its document is the bare reference of the connection instead of XML.
    struct Event {
        std::string kind;
        std::u16string id, document;
    };

    // If false, the sink denies the newer interface, and the channel has to answer a connect
    // through OnConnectResponse.
    bool knowsVersions = true;
    std::function<void(std::string_view kind)> onEvent = [](std::string_view) {};  // set before the connect

    // Takes the oldest event, also one that came before the call. After 20 seconds it returns the
    // kind "none", so a missing answer fails a test instead of hanging it.
    Event Next() {
        std::unique_lock lock(lock_);
        if (!arrived_.wait_for(lock, std::chrono::seconds(20), [&] { return !events_.empty(); }))
            return {"none", u"", u""};
        Event event = std::move(events_.front());
        events_.pop_front();
        return event;
    }
    // Counts the events that nobody has taken yet.
    size_t Count() const {
        const std::lock_guard lock(lock_);
        return events_.size();
    }

    HRESULT QueryInterface(const GUID& id, void** object) override {
        return id == IFdtCommunicationEvents2::iid && !knowsVersions ? E_NOINTERFACE
                                                                     : ComObject::QueryInterface(id, object);
    }
    HRESULT OnAbort(BSTR reference) override { return Add("abort", nullptr, reference); }
    HRESULT OnConnectResponse(BSTR id, BSTR response) override { return Add("connect", id, response); }
    HRESULT OnConnectResponse2(BSTR id, BSTR version, BSTR response) override {
        EXPECT_EQ(Get(TextOf(version), u"//dtmInfo:FDTVersion/@minor"), "2");
        return Add("connect2", id, response);
    }
    HRESULT OnDisconnectResponse(BSTR id, BSTR response) override { return Add("disconnect", id, response); }
    HRESULT OnTransactionResponse(BSTR id, BSTR response) override { return Add("exchange", id, response); }

  private:
    HRESULT Add(const char* kind, BSTR id, BSTR document) {
        {
            const std::lock_guard lock(lock_);
            // Copies the strings, because they belong to the caller and need not outlive the call.
            events_.push_back({kind, std::u16string(TextOf(id)), std::u16string(TextOf(document))});
        }
        arrived_.notify_one();
        // Called after the lock is released, on the thread that brought the event. The function
        // may take its time, call the channel or release it, and meanwhile others can still use
        // Next and Count.
        onEvent(kind);
        return S_OK;
    }

    mutable std::mutex lock_;
    std::condition_variable arrived_;
    std::deque<Event> events_;
};

// Sends requests as a DTM writes them. Tells "taken", "refused" or "failed".
class Master {
  public:
    // The actuator has the address 3, which is also the default of Connect; any other address
    // finds nobody.
    explicit Master(const Clock& clock = SystemClock())
        : actuator(std::make_shared<SimulatedActuator>(3, clock)),
          channel(MakeObject<SimulatedChannel>(SimulatedLine{actuator}, clock)) {}

    std::string Connect(int32_t address = 3) {
        const _bstr_t request =
            Request(text::Format(u"<ConnectRequest fdt:tag='V &amp; 1' fdt:systemTag='s'><ShortAddress "
                                 u"shortAddress='%d'/></ConnectRequest>",
                                 address));
        // Neither VARIANT_TRUE (-1) nor VARIANT_FALSE (0). If the channel leaves it untouched,
        // Result says "?".
        VARIANT_BOOL taken = 7;
        return Result(channel->ConnectRequest(sink.Get(), _bstr_t(u"c").GetBSTR(), _bstr_t(kHart).GetBSTR(),
                                              request.GetBSTR(), &taken),
                      taken);
    }
    std::string Disconnect() {
        VARIANT_BOOL taken = 7;
        const _bstr_t request =
            Request(text::Format(u"<DisconnectRequest communicationReference='%s'/>", reference));
        return Result(channel->DisconnectRequest(_bstr_t(u"d").GetBSTR(), request.GetBSTR(), &taken), taken);
    }
    // The data are hexadecimal digits, two for a byte. Without data the element is left out
    // altogether.
    std::string Exchange(int32_t command, std::u16string_view data = u"", const char16_t* id = u"x") {
        const std::u16string bytes =
            data.empty() ? u"" : text::Format(u"<fdt:CommunicationData byteArray='%s'/>", data);
        VARIANT_BOOL taken = 7;
        const _bstr_t request = Request(text::Format(
            u"<DataExchangeRequest commandNumber='%d' communicationReference='%s'>%s</DataExchangeRequest>",
            command, reference, bytes));
        return Result(channel->TransactionRequest(_bstr_t(id).GetBSTR(), request.GetBSTR(), &taken), taken);
    }
    void Abort() {
        const _bstr_t request = Request(text::Format(u"<Abort communicationReference='%s'/>", reference));
        EXPECT_EQ(channel->Abort(request.GetBSTR()), S_OK);
    }
    // The checks end only this method, not the test that calls it. The reference is kept for all
    // later requests; 36 is the length of a GUID without braces.
    void GoOnline() {
        ASSERT_EQ(Connect(), "taken");
        reference = text::FromUtf8(Get(sink->Next().document, u"//ConnectResponse/@communicationReference"));
        ASSERT_EQ(reference.size(), 36u);
    }

    // Must stand before the channel, whose line is built from it.
    const std::shared_ptr<SimulatedActuator> actuator;
    // Not const, because tests release the channel by setting it to null.
    com_ptr<SimulatedChannel> channel;
    const com_ptr<Sink> sink = MakeObject<Sink>();
    std::u16string reference;

  private:
    static _bstr_t Request(std::u16string_view content) {
        const std::u16string request = text::Format(
            u"<?xml version='1.0'?><FDT xmlns='x-schema:FDTHARTCommunicationSchema.xml'"
            u" xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>%s</FDT>",
            content);
        // The request doesn't write this attribute; its value comes from the schema, which shows
        // that the schema is in use.
        EXPECT_EQ(Get(request, u"/FDT/@schemaVersion"), "1.21");
        return request;
    }
    // Takes the flag by reference for a reason: the call that sets it is an argument of the same
    // call, and arguments have no fixed order. A copy could be made before the flag is set.
    static std::string Result(HRESULT hr, const VARIANT_BOOL& taken) {
        return FAILED(hr)               ? "failed"
               : taken == VARIANT_TRUE  ? "taken"
               : taken == VARIANT_FALSE ? "refused"
                                        : "?";
    }
};

TEST(SimulatedChannelThreads, CarriesExchangesToTheActuatorAndBack) {
    for (const Reaction reaction : {Reaction::Answer, Reaction::AnswerInsideCall}) {
        Master master;
        master.channel->React(reaction);
        master.sink->knowsVersions = reaction == Reaction::Answer;
        ASSERT_EQ(master.Connect(), "taken");
        if (reaction == Reaction::AnswerInsideCall) {
            // The answer is there before the call has returned, so nothing needs to be waited for.
            EXPECT_EQ(master.sink->Count(), 1u);
        }
        const auto connected = master.sink->Next();
        EXPECT_EQ(connected.kind, master.sink->knowsVersions ? "connect2" : "connect");
        EXPECT_EQ(connected.id, u"c");
        master.reference =
            text::FromUtf8(Get(connected.document, u"//ConnectResponse/@communicationReference"));

        EXPECT_EQ(master.Exchange(152, u"4a4B4c"), "taken");
        const auto written = master.sink->Next();
        EXPECT_EQ(written.kind, "exchange");
        EXPECT_EQ(written.id, u"x");
        EXPECT_EQ(Get(written.document, u"//DataExchangeResponse/@commandNumber"), "152");
        // Small and capital digits are both accepted; the answer has capital ones.
        EXPECT_EQ(Get(written.document, u"//@byteArray"), "4A4B4C");
        // 64 is 0x40, the mark of a changed configuration, since 152 has just written something.
        EXPECT_EQ(Get(written.document, u"//Status/@deviceStatus"), "64");
        EXPECT_EQ(Get(written.document, u"//Status/CommandResponse/@value"), "0");

        EXPECT_EQ(master.Exchange(15), "taken");
        // An answer without data has no such attribute at all.
        EXPECT_EQ(Get(master.sink->Next().document, u"//@byteArray"), "-");

        EXPECT_EQ(master.Disconnect(), "taken");
        const auto disconnected = master.sink->Next();
        EXPECT_EQ(disconnected.kind + text::ToUtf8(disconnected.id), "disconnectd");
        EXPECT_NE(Get(disconnected.document, u"//DisconnectResponse"), "-");
        // The reference has ended with the connection.
        EXPECT_EQ(master.Exchange(15), "refused");
    }
}

TEST(SimulatedChannelThreads, ReactsAsTold) {
    Master master;
    master.channel->React(ChannelCall::Connect, Reaction::Refuse);
    EXPECT_EQ(master.Connect(), "refused");
    master.channel->React(ChannelCall::Connect, Reaction::Fail);
    EXPECT_EQ(master.Connect(), "failed");
    master.channel->React(ChannelCall::Connect, Reaction::Abort);
    EXPECT_EQ(master.Connect(), "taken");
    const auto aborted = master.sink->Next();
    // The connect was never answered, so the abort has no reference to name and its document is
    // empty.
    EXPECT_EQ(aborted.kind + text::ToUtf8(aborted.document), "abort");

    master.channel->React(ChannelCall::Connect, Reaction::Answer);
    // A wrong address doesn't make the call itself fail: it is taken, and the error comes with the
    // response.
    EXPECT_EQ(master.Connect(4), "taken");
    EXPECT_EQ(Get(master.sink->Next().document, u"//@communicationError"), "noConnection");

    master.GoOnline();
    master.channel->React(ChannelCall::Transaction, Reaction::KeepSilent);
    EXPECT_EQ(master.Exchange(1), "taken");
    master.channel->React(ChannelCall::Transaction, Reaction::Answer);
    // An odd number of digits, and below it something that isn't hexadecimal. Both are refused at
    // once and cause no event.
    EXPECT_EQ(master.Exchange(1, u"123"), "refused");
    EXPECT_EQ(master.Exchange(1, u"xy"), "refused");
    EXPECT_EQ(master.Exchange(2), "taken");
    // The next event belongs to command 2, so the unanswered command 1 doesn't hold up the line.
    EXPECT_EQ(Get(master.sink->Next().document, u"//@commandNumber"), "2");

    master.channel->React(ChannelCall::Disconnect, Reaction::Abort);
    EXPECT_EQ(master.Disconnect(), "taken");
    EXPECT_EQ(master.sink->Next().document, master.reference);
    EXPECT_EQ(master.Disconnect(), "refused");
}

TEST(SimulatedChannelThreads, PassesOnHowTheActuatorMisbehaves) {
    Master master;
    master.GoOnline();
    master.actuator->Misbehave({.times = 1, .communicationStatus = 0x88});
    master.actuator->Misbehave({.times = 1, .losesHalfByte = true});
    master.actuator->Misbehave({.times = 1, .isSilent = true});
    master.actuator->Misbehave({.times = 1, .answersAs = 9});
    master.actuator->Misbehave({.losesConnection = true});
    // One exchange for each of the five rules above, in their order.
    for (int i = 0; i < 5; ++i)
        EXPECT_EQ(master.Exchange(7), "taken");

    EXPECT_EQ(Get(master.sink->Next().document, u"//Status/CommunicationStatus/@value"), "136");
    // The address 3 and a 0 would be 0300; without the last half byte 030 is left.
    EXPECT_EQ(Get(master.sink->Next().document, u"//@byteArray"), "030");
    // The silent exchange between these two has left no event, so this is already the fourth.
    EXPECT_EQ(Get(master.sink->Next().document, u"//@commandNumber"), "9");
    const auto lost = master.sink->Next();
    EXPECT_EQ(lost.kind, "abort");
    EXPECT_EQ(lost.document, master.reference);
    EXPECT_EQ(master.Exchange(7), "refused");
    master.channel = nullptr;
    EXPECT_EQ(master.sink->Count(), 0u);
}

TEST(SimulatedChannelThreads, TellsOfASilentActuatorOnceItHasWaitedLongEnough) {
    const ManualClock clock;
    Master master(clock);
    master.GoOnline();
    master.channel->GiveUpAfter(1000);
    master.actuator->Misbehave({.isSilent = true});
    // Taken after the connect, so only the wait for the answer is measured. The test never moves
    // the clock itself: the 1000 ms are what the channel has waited.
    const uint32_t start = clock.GetTickCount();
    EXPECT_EQ(master.Exchange(7), "taken");
    EXPECT_EQ(Get(master.sink->Next().document, u"//@communicationError"), "timeout");
    EXPECT_EQ(clock.GetTickCount() - start, 1000u);
}

TEST(SimulatedChannelThreads, KeepsThePaceOfTheLine) {
    const ManualClock clock;
    Master master(clock);
    master.GoOnline();
    // Switched on after the connect, which therefore takes no time from the measurement.
    master.channel->KeepPace(true);
    const uint32_t start = clock.GetTickCount();
    // All three are sent before the first answer is taken; the answers have to keep that order.
    for (const char16_t* id : {u"1", u"2", u"3"})
        EXPECT_EQ(master.Exchange(159, u"", id), "taken");
    for (const char16_t* id : {u"1", u"2", u"3"})
        EXPECT_EQ(master.sink->Next().id, id);
    // 14 bytes there, 48 bytes back, 11 bits each
    EXPECT_NEAR(clock.GetTickCount() - start, 3 * (14 + 48) * 11 / 1.2, 10);
}

TEST(SimulatedChannelThreads, LeavesNothingBehindWhenItIsAbortedOrReleased) {
    for (const bool isAborted : {true, false}) {
        Master master;
        master.GoOnline();
        // A real minute here, as this channel runs on the system clock. The test ends soon only if
        // the channel gives up the wait.
        master.actuator->Misbehave({.delay = 60'000});
        // The first is held up by the delay, the second has to wait behind it. Neither may be
        // answered later.
        EXPECT_EQ(master.Exchange(1), "taken");
        EXPECT_EQ(master.Exchange(2), "taken");
        if (isAborted) {
            master.Abort();
            EXPECT_EQ(master.Exchange(3), "refused");
            master.actuator->Behave();
            master.GoOnline();  // the line is free again
        }
        master.channel = nullptr;
        EXPECT_EQ(master.sink->Count(), 0u);
        // AddRef returns the new count: one for the master and one for this call. A higher number
        // would mean that the channel still holds the sink. The Release below takes it back.
        EXPECT_EQ(master.sink->AddRef(), 2u);  // nobody else holds it any more
        master.sink->Release();
    }
}

TEST(SimulatedChannelThreads, EndsAConnectThatIsAbortedBeforeItsAnswer) {
    Master master;
    // At the pace of the line the answer takes a while, which leaves time for the abort.
    master.channel->KeepPace(true);
    EXPECT_EQ(master.Connect(), "taken");
    // No answer has come, so the reference in this request is still empty.
    master.Abort();
    master.channel->KeepPace(false);
    master.GoOnline();
    master.Abort();
    // Who aborts isn't told of it: neither of the two aborts leaves an event.
    EXPECT_EQ(master.sink->Count(), 0u);
}

// A DTM waits for the answer until it hears of the end, by the name that it knows.
TEST(SimulatedChannelThreads, EndsAConnectOrTheConnectionThatItWasToldOf) {
    Master master;
    for (int round = 0; round < 2000; ++round) {
        EXPECT_EQ(master.Connect(), "taken");
        // From 0 to 99 microseconds, so that the end comes before, during and after the answer.
        // The loop is busy because a sleep would be too coarse.
        const auto end = std::chrono::steady_clock::now() + std::chrono::microseconds(round % 100);
        while (std::chrono::steady_clock::now() < end) {
        }
        master.channel->EndConnections();
        const Sink::Event first = master.sink->Next();
        // An abort without a reference ends a connect that wasn't answered, and nothing follows
        // it. Otherwise there are two events, the response and an abort with the reference, in
        // either order.
        if (first.kind == "abort" && first.document.empty()) continue;
        ASSERT_EQ(master.sink->Next().kind, first.kind == "abort" ? "connect2" : "abort");
    }
}

TEST(SimulatedChannelThreads, CanBeAbortedAndReleasedByItsCallbacks) {
    for (const Reaction reaction : {Reaction::Answer, Reaction::AnswerInsideCall}) {
        Master master;
        // Set from the start if the answer comes inside the call: the callback then runs on this
        // thread, and waiting for the SetEvent further down would never end.
        const HANDLE sent = CreateEvent(true, reaction == Reaction::AnswerInsideCall);
        const HANDLE done = CreateEvent(true, false);
        master.sink->onEvent = [&](std::string_view kind) {
            // The response to the connect passes here too and must not end anything.
            if (kind != "exchange") return;
            WaitForSingleObject(sent, INFINITE);
            master.Abort();
            master.channel = nullptr;
            SetEvent(done);
        };
        master.channel->React(reaction);
        master.GoOnline();
        {
            // Keeps the channel alive until Exchange has returned, even if the callback inside it
            // lets go of the master's pointer. For a later answer the callback waits until this
            // one is gone, so that it releases the last pointer itself.
            const com_ptr<SimulatedChannel> held = master.channel;  // as every caller does
            EXPECT_EQ(master.Exchange(1), "taken");
        }
        SetEvent(sent);
        EXPECT_EQ(WaitForSingleObject(done, 20'000), WAIT_OBJECT_0);
    }
}

TEST(SimulatedChannelThreads, SurvivesAbortsAtAnyMoment) {
    // A fixed seed, so that each run has the same sequence of pauses.
    std::mt19937 random(7);
    for (int round = 0; round < 200; ++round) {
        std::atomic<bool> isAborted = false;
        std::atomic<int> late = 0;
        Master master;
        // Counts the events that come after Abort has returned; there may be none.
        master.sink->onEvent = [&](std::string_view) { late += isAborted; };
        master.GoOnline();
        if (round % 2) master.channel->React(Reaction::AnswerInsideCall);
        // Sends until the abort makes the channel refuse, which is what ends the thread.
        const HANDLE sender = CreateThread([&] {
            while (master.Exchange(1) == "taken") {
            }
            return 0u;
        });
        SystemClock().Sleep(random() % 3);
        master.Abort();
        isAborted = true;
        // The thread uses the master and must be done before the round destroys it.
        WaitForSingleObject(sender, INFINITE);
        EXPECT_EQ(late, 0);
    }
}

}  // namespace
