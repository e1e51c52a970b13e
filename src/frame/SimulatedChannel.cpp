/*
 * Answers a HART DTM's requests from simulated devices. The channel's methods preset the result to
 * false and pass requests to a shared Bus, which parses them, finds the connection and asks the
 * reaction set for that kind of call what to do. An accepted request is answered on the Bus's one
 * worker thread or inside the call: the answer takes its time on the line, asks the device and
 * goes to the connection's event sink through a gate. A connection is listed from its connect
 * request until it is refused or ended, and requests reach it through that list.
 */
#include "frame/SimulatedChannel.h"

#include <algorithm>
#include <atomic>
#include <list>
#include <optional>

#include "frame/WorkThread.h"
#include "platform/com/CallGate.h"
#include "platform/com/Classes.h"
#include "platform/text/Format.h"
#include "platform/text/Numbers.h"
#include "platform/text/Text.h"
#include "platform/xml/Dom.h"

namespace {

constexpr std::u16string_view kHartProtocol = u"036D1498-387B-11D4-86E1-00E0987270B9";

// Names the same id as kHartProtocol, the one ConnectRequest accepts; the two have to change
// together.
constexpr std::u16string_view kProtocols =
    u"<?xml version='1.0'?><FDT xmlns='x-schema:DTMProtocolsSchema.xml'"
    u" xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><fdt:BusCategories>"
    u"<fdt:BusCategory busCategory='036D1498-387B-11D4-86E1-00E0987270B9'/></fdt:BusCategories></FDT>";

constexpr std::u16string_view kParentVersion =
    u"<?xml version='1.0'?><FDT xmlns='x-schema:FDTConnectResponseSchema.xml'"
    u" xmlns:dtmInfo='x-schema:DTMInformationSchema.xml'><ParentVersion>"
    u"<dtmInfo:FDTVersion major='1' minor='2' release='1' build='0'/></ParentVersion></FDT>";

// ---- requests

class RequestDocument {
  public:
    // A request that doesn't parse leaves document_ null, so each query finds nothing and the
    // request looks like one without its attributes. With validation off, well-formed XML is
    // enough.
    explicit RequestDocument(BSTR text) : document_(CreateInstance<IXMLDOMDocument2>(CLSID_DOMDocument30)) {
        document_->putValidateOnParse(false);
        if (!document_->loadXML(TextOf(text))) document_ = nullptr;
    }

    // Nothing when it isn't there, or when the request is no XML.
    std::optional<std::u16string> Get(std::u16string_view query) const {
        const IXMLDOMNodePtr node = document_ ? document_->selectSingleNode(query) : nullptr;
        return node ? std::optional(node->text()) : std::nullopt;
    }
    // Takes whole decimal numbers up to 255. The parsed length has to cover the text: "48" gives
    // 48, while "48x", "256" and an empty or missing attribute give nothing.
    std::optional<uint8_t> GetByte(std::u16string_view query) const {
        const std::u16string text = Get(query).value_or(u"");
        const auto number = text::ParseUInt32(text, 10);
        if (number.length == 0 || number.length != text.size() || number.value > 0xFF) return std::nullopt;
        return static_cast<uint8_t>(number.value);
    }

  private:
    IXMLDOMDocument2Ptr document_;
};

// ---- answers. What they are filled with are numbers and ids, so nothing needs escaping.

_bstr_t Answer(std::u16string_view content) {
    return text::Format(
        u"<?xml version='1.0'?><FDT xmlns='x-schema:FDTHARTCommunicationSchema.xml'"
        u" xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>%s</FDT>",
        content);
}

_bstr_t ConnectResponse(std::u16string_view reference) {
    return Answer(text::Format(u"<ConnectResponse communicationReference='%s'/>", reference));
}

// A reply cut short loses its last hex digit: bytes 01 2C become 012C, then 012. Without data the
// CommunicationData element is left out altogether.
_bstr_t DataExchangeResponse(const SimulatedDevice::Reply& reply) {
    std::u16string digits = wire::ToHex(reply.data);
    if (reply.arrival == SimulatedDevice::Reply::Arrival::WithoutLastHalfByte && !digits.empty())
        digits.pop_back();
    const std::u16string data =
        digits.empty() ? digits : text::Format(u"<fdt:CommunicationData byteArray='%s'/>", digits);
    return Answer(
        text::Format(u"<DataExchangeResponse commandNumber='%u'>%s<Status deviceStatus='%u'>"
                     u"<%s value='%u'/></Status></DataExchangeResponse>",
                     reply.command, data, reply.deviceStatus,
                     reply.isCommunicationStatus ? u"CommunicationStatus" : u"CommandResponse", reply.code));
}

// Unique in the process, and never all zeros.
std::u16string NewReference() {
    static constinit std::atomic<uint32_t> last = 0;
    // The counter fills the GUID's first field and substr drops the braces: the first reference is
    // 00000001-0000-4000-8000-000000000000. The constant fields keep it from being all zeros even
    // when the counter wraps.
    return StringFromGUID({++last, 0, 0x4000, {0x80}}).substr(1, 36);
}

// A frame carries 5 preambles, delimiter, long address (5), command, byte count and checksum around its data;
// each byte takes 11 bits.
uint32_t FrameTime(size_t dataBytes) {
    // In milliseconds at 1200 bit/s, rounded down: no data makes 14 bytes, 154 bits and 128 ms; 24
    // data bytes make 38 bytes, 418 bits and 348 ms.
    return static_cast<uint32_t>((5 + 1 + 5 + 1 + 1 + dataBytes + 1) * 11 * 1000 / 1200);
}
constexpr size_t kStatusBytes = 2;

using Decision = std::function<Reaction(ChannelCall)>;

}  // namespace

// Work posted to thread_ holds a shared_ptr to the Bus, so the Bus lives on while a callback
// releases the channel. Queued work and Bus thereby own each other until the work has run or Close
// drops it. No method here takes lock_ while it holds line_, and lock_ is free during callbacks.
class SimulatedChannel::Bus : public std::enable_shared_from_this<Bus> {
  public:
    // The clock is kept by reference and has to outlive the Bus.
    Bus(SimulatedLine devices, const Clock& clock) : devices_(std::move(devices)), clock_(clock) {}

    // Each call gets its own copy of the decision, and Serve copies it again before asking. A
    // decision that counts calls must therefore keep its counter outside itself, say behind a
    // captured reference.
    void React(std::initializer_list<ChannelCall> calls, const Decision& decide) {
        const std::lock_guard lock(lock_);
        for (const ChannelCall call : calls)
            reactions_[static_cast<size_t>(call)] = decide;
    }
    void KeepPace(bool on) { keepsPace_ = on; }
    void GiveUpAfter(uint32_t milliseconds) { patience_ = milliseconds; }

    HRESULT Connect(IFdtCommunicationEvents* events, BSTR invokeId, BSTR request, VARIANT_BOOL* result);
    HRESULT Disconnect(BSTR invokeId, BSTR request, VARIANT_BOOL* result);
    HRESULT Exchange(BSTR invokeId, BSTR request, VARIANT_BOOL* result);
    void Abort(std::u16string_view reference);
    void EndConnections();
    void Close();

  private:
    struct Connection {
        explicit Connection(IFdtCommunicationEvents* sink) : events(sink) {}

        const com_ptr<IFdtCommunicationEvents> events;
        bool isConnecting = true;  // until the DTM has the answer
        // Empty until AnswerConnect sets it together with device, under lock_; so a connection
        // that Find returns has a device.
        std::u16string reference;
        std::shared_ptr<SimulatedDevice> device;
        // Callbacks to events go through this gate: Pass for those the connection outlives,
        // PassLast for the one that ends it. Pause watches it to notice the end.
        com::CallGate callbacks;
    };
    using ConnectionPtr = std::shared_ptr<Connection>;

    // Does with an accepted request what the present reaction to such calls is.
    HRESULT Serve(ChannelCall call, const ConnectionPtr& connection, std::function<void()> answer,
                  VARIANT_BOOL* result);
    void AnswerConnect(Connection& connection, uint8_t address, const _bstr_t& invokeId);
    static void Tell(const Connection& connection, const _bstr_t& invokeId, const _bstr_t& response);
    void AnswerExchange(Connection& connection, uint8_t command, const wire::Bytes& data,
                        const _bstr_t& invokeId);
    void EndConnection(Connection& connection);

    ConnectionPtr Find(std::u16string_view reference) const;
    std::list<ConnectionPtr> TakeConnections();
    void Forget(const Connection& connection);
    bool Pause(const Connection& connection, uint32_t milliseconds) const;
    uint32_t Pace(size_t dataBytes) const { return keepsPace_ ? FrameTime(dataBytes) : 0; }

    const SimulatedLine devices_;
    const Clock& clock_;
    std::atomic<bool> keepsPace_ = false;
    std::atomic<uint32_t> patience_ = 0;

    std::mutex line_;  // held during an exchange; nobody is called meanwhile

    mutable std::mutex lock_;  // over reactions and connections
    // Indexed by ChannelCall, so its size has to match the number of enumerators.
    Decision reactions_[3];
    // Connections that are connecting or open. Whoever ends one takes it out before closing its
    // gate or sending the last callback.
    std::list<ConnectionPtr> connections_;
    WorkThread thread_;
};

// ---- requests, on the caller's thread

HRESULT SimulatedChannel::Bus::Serve(ChannelCall call, const ConnectionPtr& connection,
                                     std::function<void()> answer, VARIANT_BOOL* result) {
    // The decision is copied under lock_ and called without it, since it may call the channel
    // itself, and React, for one, takes lock_.
    const Decision decide = [&] {
        const std::lock_guard lock(lock_);
        return reactions_[static_cast<size_t>(call)];
    }();
    const Reaction reaction = decide(call);
    // The result is still false from the channel's method, which is how a refusal shows.
    // KeepSilent passes all the tests below: the result becomes true and nothing follows.
    if (reaction == Reaction::Refuse) return S_OK;
    if (reaction == Reaction::Fail) return E_FAIL;

    *result = VARIANT_TRUE;
    if (reaction == Reaction::Answer) thread_.Post(std::move(answer));
    if (reaction == Reaction::AnswerInsideCall) answer();
    if (reaction == Reaction::Abort)
        thread_.Post([self = shared_from_this(), connection] { self->EndConnection(*connection); });
    return S_OK;
}

HRESULT SimulatedChannel::Bus::Connect(IFdtCommunicationEvents* events, BSTR invokeId, BSTR request,
                                       VARIANT_BOOL* result) {
    const auto address = RequestDocument(request).GetByte(u"//ConnectRequest/ShortAddress/@shortAddress");
    if (!address) return S_OK;
    const auto connection = std::make_shared<Connection>(events);
    {
        const std::lock_guard lock(lock_);
        // Listed before the reaction is asked, because AnswerConnect may run inside Serve and
        // gives a reference only to a listed connection.
        connections_.push_back(connection);
    }
    // The answer may run after the request has returned, so it takes a copy of the invoke id and
    // shares ownership of the connection and the Bus.
    const HRESULT hr = Serve(
        ChannelCall::Connect, connection,
        [=, this, self = shared_from_this(), id = _bstr_t(TextOf(invokeId))] {
            AnswerConnect(*connection, *address, id);
        },
        result);
    // Refused or failed, so there is nothing to keep. After KeepSilent the connection stays listed
    // as connecting until an abort or EndConnections.
    if (*result != VARIANT_TRUE) Forget(*connection);
    return hr;
}

HRESULT SimulatedChannel::Bus::Disconnect(BSTR invokeId, BSTR request, VARIANT_BOOL* result) {
    const auto reference = RequestDocument(request).Get(u"//DisconnectRequest/@communicationReference");
    // A missing reference becomes an empty one, which Find matches with nothing.
    const ConnectionPtr connection = Find(reference.value_or(u""));
    if (!connection) return S_OK;
    return Serve(
        ChannelCall::Disconnect, connection,
        [=, this, self = shared_from_this(), id = _bstr_t(TextOf(invokeId))] {
            // Off the list before the DTM hears of it, so a request with the old reference made
            // from the callback is refused.
            Forget(*connection);
            connection->callbacks.PassLast([&] {
                connection->events->OnDisconnectResponse(id.GetBSTR(),
                                                         Answer(u"<DisconnectResponse/>").GetBSTR());
            });
        },
        result);
}

HRESULT SimulatedChannel::Bus::Exchange(BSTR invokeId, BSTR request, VARIANT_BOOL* result) {
    const RequestDocument document(request);
    const auto reference = document.Get(u"//DataExchangeRequest/@communicationReference");
    const auto command = document.GetByte(u"//DataExchangeRequest/@commandNumber");
    // No byteArray means a command without data, as FromHex turns empty text into an empty vector.
    // An odd count or a character that is no hex digit gets the request refused.
    const auto data = wire::FromHex(document.Get(u"//@byteArray").value_or(u""));
    const ConnectionPtr connection = Find(reference.value_or(u""));
    if (!connection || !command || !data) return S_OK;
    return Serve(
        ChannelCall::Transaction, connection,
        [=, this, self = shared_from_this(), id = _bstr_t(TextOf(invokeId))] {
            AnswerExchange(*connection, *command, *data, id);
        },
        result);
}

// A DTM that waits for the answer to its connect knows no reference yet: an abort without one ends that
// connect.
void SimulatedChannel::Bus::Abort(std::u16string_view reference) {
    std::list<ConnectionPtr> aborted;
    {
        const std::lock_guard lock(lock_);
        for (auto at = connections_.begin(); at != connections_.end();) {
            // Steps on before the splice, which moves the node; the loop would otherwise go on
            // through the other list.
            const auto known = at++;
            const Connection& connection = **known;
            if (reference.empty() ? connection.isConnecting : connection.reference == reference)
                aborted.splice(aborted.end(), connections_, known);
        }
    }
    // Done without lock_, which a callback in progress may need for a call into the channel.
    for (const ConnectionPtr& connection : aborted)
        connection->callbacks.Close();
}

std::list<SimulatedChannel::Bus::ConnectionPtr> SimulatedChannel::Bus::TakeConnections() {
    const std::lock_guard lock(lock_);
    // Emptying the list in one step lets callers end the connections without lock_, and no two of
    // them get the same one.
    return std::exchange(connections_, {});
}

void SimulatedChannel::Bus::EndConnections() {
    for (const ConnectionPtr& connection : TakeConnections())
        EndConnection(*connection);
}

void SimulatedChannel::Bus::Close() {
    // Gates first, then the thread: a closed gate makes Pause give up at its next step, so Stop
    // needn't wait out a long delay.
    for (const ConnectionPtr& connection : TakeConnections())
        connection->callbacks.Close();
    thread_.Stop();
}

// ---- answers, on the channel's thread or inside the request

void SimulatedChannel::Bus::AnswerConnect(Connection& connection, uint8_t address, const _bstr_t& invokeId) {
    // The first device with this address wins. A missing one is reported after the same pause.
    const auto device = std::ranges::find(devices_, address, &SimulatedDevice::GetPollingAddress);
    {
        const std::lock_guard busy(line_);  // a master identifies the device first
        // With pace kept this is 128 ms for the request and 348 ms for a reply of 2 status and 22
        // data bytes, 476 ms in all.
        if (!Pause(connection, Pace(0) + Pace(kStatusBytes + 22))) return;
    }
    if (device == devices_.end()) {
        Forget(connection);
        const _bstr_t error = Answer(u"<fdt:CommunicationError communicationError='noConnection'/>");
        return connection.callbacks.PassLast([&] { Tell(connection, invokeId, error); });
    }
    const std::u16string reference = NewReference();
    const _bstr_t response = ConnectResponse(reference);
    connection.callbacks.Pass([&] {
        {
            // Whoever has ended it meanwhile tells the DTM, which knows no reference yet.
            const std::lock_guard lock(lock_);
            if (std::ranges::find(connections_, &connection, &ConnectionPtr::get) == connections_.end())
                return;
            connection.device = *device;
            // Set before Tell, so that a request sent from inside the callback finds the
            // connection. That request takes lock_ too, hence the block that ends here.
            connection.reference = reference;
        }
        Tell(connection, invokeId, response);
    });
    // Until now an abort without a reference still ends this connection, even while the DTM is
    // being told.
    const std::lock_guard lock(lock_);
    connection.isConnecting = false;
}

// Only newer masters can be told which FDT version this channel speaks.
void SimulatedChannel::Bus::Tell(const Connection& connection, const _bstr_t& invokeId,
                                 const _bstr_t& response) {
    if (const auto events = connection.events.As<IFdtCommunicationEvents2>())
        events->OnConnectResponse2(invokeId.GetBSTR(), _bstr_t(kParentVersion).GetBSTR(), response.GetBSTR());
    else
        connection.events->OnConnectResponse(invokeId.GetBSTR(), response.GetBSTR());
}

// Lasts for the request's frame time, then the reply's plus its delay: two bytes sent, four
// returned and a delay of 50 make 146 + 183 + 50 ms when pace is kept. line_ is released before
// the callback, which may start another exchange on this same thread.
void SimulatedChannel::Bus::AnswerExchange(Connection& connection, uint8_t command, const wire::Bytes& data,
                                           const _bstr_t& invokeId) {
    using Arrival = SimulatedDevice::Reply::Arrival;
    SimulatedDevice::Reply reply;
    {
        const std::lock_guard busy(line_);
        // An abort during this pause ends the exchange before the device sees the command.
        if (!Pause(connection, Pace(data.size()))) return;
        reply = connection.device->Execute(command, data);
        // The DTM hears nothing, but the line is free for the next exchange.
        if (reply.arrival == Arrival::Never && patience_ == 0) return;
        const uint32_t wait = reply.arrival == Arrival::Never
                                  ? patience_.load()
                                  : Pace(kStatusBytes + reply.data.size()) + reply.delay;
        if (!Pause(connection, wait)) return;
    }
    if (reply.arrival == Arrival::ConnectionLost) return EndConnection(connection);
    const _bstr_t response = reply.arrival == Arrival::Never
                                 ? Answer(u"<fdt:CommunicationError communicationError='timeout'/>")
                                 : DataExchangeResponse(reply);
    connection.callbacks.Pass(
        [&] { connection.events->OnTransactionResponse(invokeId.GetBSTR(), response.GetBSTR()); });
}

// OnAbort comes on the thread that calls this, with an empty reference if the connect hasn't been
// answered yet.
void SimulatedChannel::Bus::EndConnection(Connection& connection) {
    Forget(connection);
    connection.callbacks.PassLast(
        [&] { connection.events->OnAbort(_bstr_t(connection.reference).GetBSTR()); });
}

SimulatedChannel::Bus::ConnectionPtr SimulatedChannel::Bus::Find(std::u16string_view reference) const {
    const std::lock_guard lock(lock_);
    const auto found = std::ranges::find_if(connections_, [&](const ConnectionPtr& connection) {
        // Connections that are still connecting have empty references, so an empty one mustn't
        // match.
        return !reference.empty() && connection->reference == reference;
    });
    return found == connections_.end() ? nullptr : *found;
}

void SimulatedChannel::Bus::Forget(const Connection& connection) {
    const std::lock_guard lock(lock_);
    connections_.remove_if([&](const ConnectionPtr& known) { return known.get() == &connection; });
}

// In small steps, so that an abort needn't wait for the end. False: the connection is gone.
bool SimulatedChannel::Bus::Pause(const Connection& connection, uint32_t milliseconds) const {
    constexpr uint32_t kStep = 10;
    // 25 ms go as 10, 10 and 5. The gate is tested before the time, so even a pause of 0 tells
    // whether the connection has ended.
    while (!connection.callbacks.IsClosed()) {
        if (milliseconds == 0) return true;
        const uint32_t step = std::min(milliseconds, kStep);
        clock_.Sleep(step);
        milliseconds -= step;
    }
    return false;
}

// ---- the channel

SimulatedChannel::SimulatedChannel(SimulatedLine devices, const Clock& clock)
    : bus_(std::make_shared<Bus>(std::move(devices), clock)) {
    // Fills the three reactions, which are empty functions until then; calling one of those would
    // throw.
    React(Reaction::Answer);
}

SimulatedChannel::~SimulatedChannel() {
    // Letting go of bus_ isn't enough: queued work owns the Bus too and would still call back.
    bus_->Close();
}

void SimulatedChannel::React(Reaction reaction) {
    React([=](ChannelCall) { return reaction; });
}

void SimulatedChannel::React(ChannelCall call, Reaction reaction) {
    bus_->React({call}, [=](ChannelCall) { return reaction; });
}

void SimulatedChannel::React(std::function<Reaction(ChannelCall)> decide) {
    bus_->React({ChannelCall::Connect, ChannelCall::Disconnect, ChannelCall::Transaction}, decide);
}

void SimulatedChannel::EndConnections() {
    bus_->EndConnections();
}

void SimulatedChannel::GiveUpAfter(uint32_t milliseconds) {
    bus_->GiveUpAfter(milliseconds);
}

void SimulatedChannel::KeepPace(bool on) {
    bus_->KeepPace(on);
}

HRESULT SimulatedChannel::Abort(BSTR request) {
    // A missing attribute is an error, but an empty one goes on to the Bus, where it stands for
    // the connects in progress.
    const auto reference = RequestDocument(request).Get(u"//Abort/@communicationReference");
    if (!reference) return E_INVALIDARG;
    bus_->Abort(*reference);
    return S_OK;
}

HRESULT SimulatedChannel::ConnectRequest(IFdtCommunicationEvents* events, BSTR invokeId, BSTR protocolId,
                                         BSTR request, VARIANT_BOOL* result) {
    if (!events || !result) return E_POINTER;
    *result = VARIANT_FALSE;
    // Another protocol is a refusal, not a failure: S_OK with the result left false.
    if (!text::EqualsIgnoringCase(TextOf(protocolId), kHartProtocol)) return S_OK;
    return bus_->Connect(events, invokeId, request, result);
}

HRESULT SimulatedChannel::DisconnectRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result) {
    if (!result) return E_POINTER;
    *result = VARIANT_FALSE;
    return bus_->Disconnect(invokeId, request, result);
}

HRESULT SimulatedChannel::TransactionRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result) {
    if (!result) return E_POINTER;
    *result = VARIANT_FALSE;
    return bus_->Exchange(invokeId, request, result);
}

// The caller owns the string and has to free it, as usual for COM out parameters.
HRESULT SimulatedChannel::GetSupportedProtocols(BSTR* result) {
    if (!result) return E_POINTER;
    *result = _bstr_t(kProtocols).Detach();
    return S_OK;
}

// It offers no sequences.
HRESULT SimulatedChannel::SequenceBegin(BSTR, VARIANT_BOOL* result) {
    if (!result) return E_POINTER;
    *result = VARIANT_FALSE;
    return S_OK;
}
HRESULT SimulatedChannel::SequenceStart(BSTR sequence, VARIANT_BOOL* result) {
    return SequenceBegin(sequence, result);
}
HRESULT SimulatedChannel::SequenceEnd(BSTR sequence, VARIANT_BOOL* result) {
    return SequenceBegin(sequence, result);
}
