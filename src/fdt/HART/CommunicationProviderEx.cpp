/*
 * Sends requests to the parent channel, matches the answers to them by invoke id and keeps the
 * state of the one connection. A request passes OpenParent and SendRequest, which registers it and
 * then sends it; the answer comes through the events proxy to one of the On methods, which moves
 * the connection if need be and answers the pending request for whoever is in Wait. stateLock_
 * keeps moves and registrations in order, while connectionLock_ only guards copying and changing
 * connection_. Initialize has to come before the requests, and Uninitialize ends what it began.
 */
#include "fdt/HART/CommunicationProviderEx.h"

#include <limits>

#include "fdt/HART/ErrorCodes.h"
#include "fdt/HART/HartDocuments.h"
#include "fdt/dtm/DTMStateMachine.h"
#include "fdt/dtm/FdtInterfaceAccess.h"
#include "foundation/Conversions.h"
#include "foundation/GIT.h"
#include "foundation/Guards.h"
#include "foundation/IdGenerator.h"
#include "foundation/Logger.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "foundation/XmlBuilder.h"
#include "platform/com/Classes.h"

using Threading::CScopedLock;

namespace {

// Stands here so that whoever links the provider has its events proxy as well.
[[maybe_unused]] const bool proxyRegistered = (RegisterCommunicationEventsProxy(), true);

// The classes of events proxies by threading model; all offer the same operations.
struct ProxyClass {
    uint32_t threadingModel;
    GUID classId;
    GUID interfaceId;
};
constexpr uint32_t kFreeThreadedProxy = 2;
constexpr ProxyClass kProxyClasses[] = {
    {kFreeThreadedProxy, CLSID_CommunicationEventsProxy, ICommunicationEventsProxy::iid},
    {3, "{5F2650D9-9672-4A24-AEED-1021706D4857}"_guid, "{5F88F7D8-5FB8-4CAA-9A5F-E149774C4210}"_guid},
};

constexpr std::u16string_view kNoReference = u"00000000-0000-0000-0000-000000000000";

// A call can fail in two ways: it didn't work, or it worked and the channel said no. The HRESULT
// comes first, because the flag means nothing after a failed call.
void CheckAccepted(HRESULT hr, VARIANT_BOOL accepted, const Location& caller) {
    if (FAILED(hr)) throw CBaseException(caller, ErrorCode::ComError, CConversions::to_string(hr));
    if (accepted != VARIANT_TRUE) throw CBaseException(caller, CommunicationErrorCode::RequestDenied);
}

// A request as the log may show it: how many bytes it carries, but not which.
std::u16string WithoutData(std::u16string_view request) {
    const IXMLDOMDocument2Ptr document = LoadXml(request);
    // Two hexadecimal digits make a byte: "0A1B2C" has 6 digits and is logged as "3 bytes".
    const size_t digits = CXMLUtilities::GetNodeValue(document, u"//@byteArray", false).size();
    CXMLUtilities::SetNodeValue(document, u"//@byteArray",
                                CConversions::to_string(static_cast<uint32_t>(digits / 2)) + u" bytes");
    return document->xml();
}

// Only the first two numbers have to be there.
SchemaVersion ReadParentVersion(std::u16string_view versionDocument) {
    const IXMLDOMDocument2Ptr document = LoadXml(versionDocument);
    const auto read = [&](std::u16string_view name) {
        const std::u16string text =
            CXMLUtilities::GetAttributeValue(document, u"//dtmInfo:FDTVersion", name, false);
        const uint32_t number = text.empty() ? 0 : CConversions::to_ulong(text, 10);
        // Capped before the cast, which would make larger numbers negative: 4294967295 becomes
        // 2147483647 and not -1.
        return static_cast<int32_t>(std::min<uint32_t>(number, std::numeric_limits<int32_t>::max()));
    };
    return {read(u"major"), read(u"minor"), read(u"release"), read(u"build")};
}

}  // namespace

CCommunicationProviderEx::~CCommunicationProviderEx() {
    // Who owns the provider is going too, and the DTM's status with it.
    ChangeConnection([](Connection& connection) { connection = {}; });
    // After the connection has been emptied: a callback that comes in between finds no status to
    // call. Once this returns none comes any more, and the members can go.
    ReleaseProxyEx();
}

void CCommunicationProviderEx::Initialize(IDTMStatus* status, IFdtInterfaceAccess* interfaceAccess) {
    Initialize(status, interfaceAccess, kFreeThreadedProxy);
}

void CCommunicationProviderEx::Initialize(IDTMStatus* status, IFdtInterfaceAccess* interfaceAccess,
                                          uint32_t threadingModel) {
    const Location here = u"CCommunicationProviderEx::Initialize";
    RethrowErrors(here, [&] {
        if (!status) throw CBaseException(here, ErrorCode::InvalidArgument, u"poDTMStatus == NULL");
        // Without an interface access of its own, the status object is asked whether it is one
        // too; the cast gives null if it isn't.
        if (!interfaceAccess) interfaceAccess = dynamic_cast<IFdtInterfaceAccess*>(status);
        if (!interfaceAccess) throw CBaseException(here, ErrorCode::InvalidArgument);
        ChangeConnection([&](Connection& connection) {
            connection.status = status;
            connection.interfaceAccess = interfaceAccess;
        });
        CreateCommunicationEventsProxy(threadingModel);
        responseBuffer_.Enable(true);
        // Last, because OpenParent and OnAbort go by this flag: nothing is sent before the proxy
        // and the response buffer have been dealt with. If a step before raises, the provider
        // stays uninitialized.
        ChangeConnection([](Connection& connection) { connection.initialized = true; });
    });
}

void CCommunicationProviderEx::Uninitialize() {
    bool wasInitialized = false;
    // Testing and clearing in one step lets a single caller through, however many come at once.
    // With the flag gone, OpenParent refuses new requests during the shutdown.
    ChangeConnection(
        [&](Connection& connection) { wasInitialized = std::exchange(connection.initialized, false); });
    if (!wasInitialized) return;
    // While status and interface access are still there, since the move to disconnected and the
    // abort at the parent need them.
    ShutdownConnection();
    responseBuffer_.Enable(false);
    FlushResponses();
    ChangeConnection([](Connection& connection) {
        // The parent's version can still be asked for after the shutdown; everything else goes
        // back to its defaults.
        const SchemaVersion parentVersion = connection.parentVersion;
        connection = {};
        connection.parentVersion = parentVersion;
    });
    ReleaseProxyEx();
}

// Whatever has become of the parent, the connection is over, and that comes first: whoever is sent away
// asks whether the device is still there, and the parent may take its time.
void CCommunicationProviderEx::ShutdownConnection() {
    const Location here = u"CCommunicationProviderEx::ShutdownConnection";
    com_ptr<IFdtCommunication> parent;
    std::u16string reference;
    LogErrors(GetTag(), here, [&] {
        const CScopedLock order(&stateLock_);
        const Connection connection = GetConnection();
        // This return leaves only the lambda. No parent has been fetched yet, so the method ends
        // below without sending an abort.
        if (connection.reference.empty()) return FlushResponses();  // nor may a connect still succeed
        // Kept outside the lambda for the abort document, because SetDisconnected clears the
        // reference in connection_.
        reference = connection.reference;
        // Those who hear of the end may take the parent away.
        LogErrors(GetTag(), here, [&] { parent = connection.interfaceAccess->GetCommunication(); });
        // Each step has its own LogErrors, so that one that raises doesn't keep the next from
        // running: the requests are aborted even if the move fails.
        LogErrors(GetTag(), here, [this] { SetDisconnected(); });
        pendingRequests_.AbortAll();
    });
    if (!parent) return;
    LogErrors(GetTag(), here, [&] {
        // Not CHartXMLBuilder's: the provider serves any protocol, so this abort names no schema.
        const std::u16string request = CXmlBuilder(u"<?xml version='1.0'?><FDT/>")
                                           .AddElement(u"Abort", {{u"communicationReference", reference}})
                                           .GetXML();
        parent->Abort(_bstr_t(request).GetBSTR());
    });
}

// ---- requests

// The checks that every call to the parent begins with, in their order. What they find holds while the caller
// holds stateLock_.
com_ptr<IFdtCommunication> CCommunicationProviderEx::OpenParent(const ParentCall& call) const {
    // A copy, so that status and interface access are called without connectionLock_ being held.
    const Connection connection = GetConnection();
    if (!connection.initialized) throw CBaseException(call.location, ErrorCode::NotInitialized);
    connection.status->VerifyCondition(call.condition);
    // A connect asks for None and fails if a reference is there; disconnect, transaction and
    // sequences ask for Needed and fail without one. With Any, as for Abort, neither check
    // applies.
    if (call.reference == Reference::None && !connection.reference.empty())
        throw CBaseException(call.location, CommunicationErrorCode::AlreadyConnected);
    if (call.reference == Reference::Needed && connection.reference.empty())
        throw CBaseException(call.location, CommunicationErrorCode::NoCommunicationReference);
    com_ptr<IFdtCommunication> parent = connection.interfaceAccess->GetCommunication();
    if (!parent) throw CBaseException(call.location, CommunicationErrorCode::NoParentChannel);
    return parent;
}

// The request is registered before it is sent, because its answer may come before the parent returns.
template <class Prepare, class Send, class Refused>
void CCommunicationProviderEx::SendRequest(const ParentCall& call, const RequestItem& request,
                                           std::u16string_view logged, const Prepare& prepare,
                                           const Send& send, const Refused& refused) {
    // Converted before anything is registered, so that a failure here leaves nothing to take back.
    const _bstr_t invokeId(request.GetInvokeId());
    com_ptr<IFdtCommunication> parent;
    {
        const CScopedLock order(&stateLock_);
        parent = OpenParent(call);
        // Between the checks and the registration: if it raises, the request was never registered,
        // and refused isn't called either.
        prepare();
        pendingRequests_.Register(request);
    }
    if (GetLogger()->IsEnabled(LogLevel::LibraryTrace))
        GetLogger()->Log(LogLevel::LibraryTrace, GetTag(), Location(call.location).Text(), call.logText,
                         logged);

    VARIANT_BOOL accepted = VARIANT_FALSE;
    // No lock is held here. The parent may answer from within the call or on another thread, and
    // the handlers of connect and disconnect answers need stateLock_.
    const HRESULT hr = send(*parent, invokeId.GetBSTR(), &accepted);
    if (SUCCEEDED(hr) && accepted == VARIANT_TRUE) return;

    const CScopedLock order(&stateLock_);
    // Forgetting a request that is still registered undoes its move, and refused adds what is
    // left. A connect goes from GoingOnline to NotConnected and then to Failed; a disconnect is
    // back at Connected already, and refused finds nothing to do.
    ForgetPendingRequest(request.GetInvokeId());
    refused();
    // At this point it raises in every case, as either the call failed or the flag isn't
    // VARIANT_TRUE.
    CheckAccepted(hr, accepted, call.location);
}

void CCommunicationProviderEx::ConnectRequest(std::u16string_view invokeId, std::u16string_view protocolId,
                                              std::u16string_view request) {
    static constexpr ParentCall kCall = {DTMCondition::ConnectRequest, Reference::None,
                                         u"CCommunicationProviderEx::ConnectRequest", u"Connect Request"};
    const _bstr_t protocol(protocolId);
    const _bstr_t document(request);
    com_ptr<IFdtCommunicationEvents> events;
    SendRequest(
        kCall, {RequestItem::Kind::Connect, invokeId, request, false}, request,
        [&] {
            // Taken from the interface table by its cookie, which gives a pointer that this thread
            // may use. Without a proxy there is none, and the connect fails before any state has
            // changed.
            events = GetGIT()->GetInterface<IFdtCommunicationEvents>(proxyCookie_);
            if (!events)
                throw CBaseException(kCall.location, ErrorCode::ComCreationFailed,
                                     u"IFdtCommunicationEvents");
            // Before the move, since OnAbort collects references while the state is GoingOnline.
            // One left over from an earlier attempt would make a new connection with the same
            // reference look ended.
            endedReferences_.clear();
            SetGoingOnline();
        },
        [&](IFdtCommunication& parent, BSTR id, VARIANT_BOOL* accepted) {
            return parent.ConnectRequest(events.Get(), id, protocol.GetBSTR(), document.GetBSTR(), accepted);
        },
        [&] { SetCommunicationFailed({}); });
}

void CCommunicationProviderEx::DisconnectRequest(std::u16string_view invokeId, std::u16string_view request) {
    static constexpr ParentCall kCall = {DTMCondition::DisconnectRequest, Reference::Needed,
                                         u"CCommunicationProviderEx::DisconnectRequest",
                                         u"Disconnect Request"};
    const _bstr_t document(request);
    SendRequest(
        kCall, {RequestItem::Kind::Disconnect, invokeId, request, false}, request, [&] { SetGoingOffline(); },
        [&](IFdtCommunication& parent, BSTR id, VARIANT_BOOL* accepted) {
            return parent.DisconnectRequest(id, document.GetBSTR(), accepted);
        },
        [&] {
            // Only while the move is still open: a connection that an abort has ended in the
            // meantime mustn't come back.
            if (GetConnectionState() == ConnectionState::GoingOffline) SetConnected();
        });
}

void CCommunicationProviderEx::TransactionRequest(std::u16string_view invokeId, std::u16string_view request,
                                                  bool keepRegistered, bool confidential) {
    static constexpr ParentCall kCall = {DTMCondition::TransactionRequest, Reference::Needed,
                                         u"CCommunicationProviderEx::TransactionRequest",
                                         u"Transaction Request"};
    const _bstr_t document(request);
    // Taking the bytes out means parsing the request, so it is done only if the trace is on. If it
    // is switched on just after this, an empty text is logged and not the bytes.
    const bool hideData = confidential && GetLogger()->IsEnabled(LogLevel::LibraryTrace);
    const std::u16string logged = hideData ? WithoutData(request) : std::u16string();
    SendRequest(
        kCall, {RequestItem::Kind::Transaction, invokeId, request, keepRegistered},
        confidential ? logged : request, [] {},
        [&](IFdtCommunication& parent, BSTR id, VARIANT_BOOL* accepted) {
            return parent.TransactionRequest(id, document.GetBSTR(), accepted);
        },
        [] {});
}

void CCommunicationProviderEx::Abort(std::u16string_view request) {
    static constexpr ParentCall kCall = {DTMCondition::Abort, Reference::Any,
                                         u"CCommunicationProviderEx::Abort", u"Abort Request"};
    const _bstr_t document(request);
    com_ptr<IFdtCommunication> parent;
    {
        const CScopedLock order(&stateLock_);
        parent = OpenParent(kCall);
        // Whoever waits is let go before the parent is called, which may take a while.
        pendingRequests_.AbortAll();
    }
    GetLogger()->Log(LogLevel::LibraryTrace, GetTag(), Location(kCall.location).Text(), kCall.logText,
                     request);
    // The result isn't looked at: the connection counts as ended, whatever the parent says.
    parent->Abort(document.GetBSTR());

    const CScopedLock order(&stateLock_);
    pendingRequests_.AbortAll();  // what came in meanwhile went to a channel that had aborted
    SetDisconnected();
}

std::u16string CCommunicationProviderEx::GetSupportedProtocols() {
    static constexpr ParentCall kCall = {DTMCondition::GetSupportedProtocols, Reference::Any,
                                         u"CCommunicationProviderEx::GetSupportedProtocols", u""};
    _bstr_t protocols;
    const HRESULT hr = OpenParent(kCall)->GetSupportedProtocols(protocols.GetAddress());
    // This call has no flag for acceptance, so VARIANT_TRUE is passed and only the HRESULT
    // decides.
    CheckAccepted(hr, VARIANT_TRUE, kCall.location);
    return protocols;
}

void CCommunicationProviderEx::CallSequence(const ParentCall& call, SequenceCall operation,
                                            std::u16string_view sequence) {
    // Nothing is registered for a sequence call, as its result is there when it returns. As in
    // SendRequest, the lock covers the checks but not the call.
    com_ptr<IFdtCommunication> parent;
    {
        const CScopedLock order(&stateLock_);
        parent = OpenParent(call);
    }
    VARIANT_BOOL accepted = VARIANT_FALSE;
    const HRESULT hr = ((*parent).*operation)(_bstr_t(sequence).GetBSTR(), &accepted);
    CheckAccepted(hr, accepted, call.location);
}

void CCommunicationProviderEx::SequenceBegin(std::u16string_view sequence) {
    CallSequence(
        {DTMCondition::SequenceBegin, Reference::Needed, u"CCommunicationProviderEx::SequenceBegin", u""},
        &IFdtCommunication::SequenceBegin, sequence);
}

void CCommunicationProviderEx::SequenceStart(std::u16string_view sequence) {
    CallSequence(
        {DTMCondition::SequenceStart, Reference::Needed, u"CCommunicationProviderEx::SequenceStart", u""},
        &IFdtCommunication::SequenceStart, sequence);
}

void CCommunicationProviderEx::SequenceEnd(std::u16string_view sequence) {
    CallSequence(
        {DTMCondition::SequenceEnd, Reference::Needed, u"CCommunicationProviderEx::SequenceEnd", u""},
        &IFdtCommunication::SequenceEnd, sequence);
}

// ---- the connection

CCommunicationProviderEx::Connection CCommunicationProviderEx::GetConnection() const {
    // The copy holds fields that belong together, and the caller can use it without the lock. It
    // is a snapshot: what has to stay true for longer needs stateLock_ as well.
    const CAutoLock lock(connectionLock_.GetCriticalSection());
    return connection_;
}

// The change runs under connectionLock_, so it should only set fields and keep away from the
// status, whose listeners may call back into the provider.
template <class Change>
void CCommunicationProviderEx::ChangeConnection(const Change& change) {
    const CAutoLock lock(connectionLock_.GetCriticalSection());
    change(connection_);
}

std::u16string CCommunicationProviderEx::GetTag() const {
    std::u16string tag;
    // A log line without it is better than an answer that gets lost.
    if (const IDTMStatus* const status = GetConnection().status)
        LogErrors(u"", u"CCommunicationProviderEx::GetTag", [&] { tag = status->GetDeviceTag(); });
    return tag;
}

bool CCommunicationProviderEx::IsConnected() const {
    const Connection connection = GetConnection();
    // The DTM's state decides and not the reference, which is still there while the connection is
    // going offline.
    return connection.initialized && connection.status->GetState() == DTMState::Online;
}

std::u16string CCommunicationProviderEx::GetCommunicationReference() const {
    return GetConnection().reference;
}

uint32_t CCommunicationProviderEx::GetConnectionId() const {
    const Connection connection = GetConnection();
    // MoveTo clears the reference but not the id, so an old id may still be stored when there is
    // no connection.
    return connection.reference.empty() ? 0 : connection.id;
}

SchemaVersion CCommunicationProviderEx::GetParentFdtVersion() const {
    return GetConnection().parentVersion;
}

ConnectionState CCommunicationProviderEx::GetConnectionState() const {
    return GetConnection().state;
}

void CCommunicationProviderEx::MoveTo(DTMState dtmState, ConnectionState connectionState,
                                      std::u16string_view reason) {
    IDTMStatus* const status = GetConnection().status;
    // Without a status, as before Initialize or after Uninitialize, there is nothing to move.
    if (!status) return;
    status->SetState(dtmState, false, reason);
    // Those who were told may have ended the connection on the spot.
    if (dtmState != DTMState::CommunicationSet && status->GetState() != dtmState)
        throw CBaseException(u"CCommunicationProviderEx::MoveTo", CommunicationErrorCode::NotConnected);
    ChangeConnection([&](Connection& connection) {
        connection.state = connectionState;
        if (dtmState == DTMState::CommunicationSet) connection.reference.clear();
    });
}

void CCommunicationProviderEx::SetGoingOnline() {
    MoveTo(DTMState::GoingOnline, ConnectionState::GoingOnline);
}

void CCommunicationProviderEx::SetConnected() {
    MoveTo(DTMState::Online, ConnectionState::Connected);
}

void CCommunicationProviderEx::SetGoingOffline() {
    MoveTo(DTMState::GoingOffline, ConnectionState::GoingOffline);
}

void CCommunicationProviderEx::SetDisconnected() {
    MoveTo(DTMState::CommunicationSet, ConnectionState::NotConnected);
}

void CCommunicationProviderEx::SetCommunicationFailed(std::u16string_view reason) {
    // The DTM ends up in the same state as after SetDisconnected; the connection state Failed and
    // the reason make the difference.
    MoveTo(DTMState::CommunicationSet, ConnectionState::Failed,
           reason.empty()
               ? BuildCommunicationErrorXml(CommunicationError::NoConnection, GetTag(), u"", u"", u"")
               : std::u16string(reason));
}

// A connect or disconnect that gets no answer leaves the connection as it was before.
void CCommunicationProviderEx::UndoMove(RequestItem::Kind kind) {
    const CScopedLock order(&stateLock_);
    const IDTMStatus* const status = GetConnection().status;
    if (!status) return;
    // The kind alone isn't enough: an answer or an abort may have completed or ended the move
    // already, and then nothing is undone.
    if (kind == RequestItem::Kind::Connect && status->GetState() == DTMState::GoingOnline) SetDisconnected();
    if (kind == RequestItem::Kind::Disconnect && status->GetState() == DTMState::GoingOffline) SetConnected();
}

bool CCommunicationProviderEx::ObtainOwnership(uint32_t milliseconds) {
    // Serves calls meanwhile: the present owner may need this thread to get its answer.
    uint32_t index = 0;
    return SUCCEEDED(CoWaitForMultipleHandles(milliseconds, &ownership_, 1, &index));
}

void CCommunicationProviderEx::ReleaseOwnership() {
    // A mutex belongs to the thread that obtained it, so that same thread has to release it, once
    // for each time it obtained it.
    ReleaseMutex(ownership_);
}

// ---- requests that wait for their answer

WaitResult CCommunicationProviderEx::Wait(std::u16string_view invokeId, RequestItem& answer,
                                          uint32_t milliseconds) {
    // Filled in first, so that the caller gets a defined item of kind Unspecified if no answer
    // comes.
    answer = RequestItem(RequestItem::Kind::Unspecified, invokeId, {}, false);
    // The condition tells whether an answer can still come: for a given invoke id only while the
    // request is registered, for an empty one at any time.
    const WaitResult result = responseBuffer_.Wait(
        answer, milliseconds, [&] { return invokeId.empty() || pendingRequests_.Contains(invokeId); });
    // The request is given up, so a late answer doesn't find it, and a connect or disconnect under
    // way is undone. One that is kept registered can still be answered for a later Wait.
    if (result == WaitResult::TimedOut && !invokeId.empty() && !pendingRequests_.IsKeepRegistered(invokeId))
        ForgetPendingRequest(invokeId);
    return result;
}

void CCommunicationProviderEx::FlushResponses() {
    responseBuffer_.Flush();
    const CScopedLock order(&stateLock_);
    // Whoever began a move is sent away with the others, so nobody would end it.
    LogErrors(GetTag(), u"CCommunicationProviderEx::FlushResponses", [&] {
        // At most one of the two finds its move under way, since the DTM is in one state at a
        // time.
        UndoMove(RequestItem::Kind::Connect);
        UndoMove(RequestItem::Kind::Disconnect);
    });
    // Outside LogErrors, so that the requests go even if undoing the move raised.
    pendingRequests_.AbortAll();
}

void CCommunicationProviderEx::ForgetPendingRequest(std::u16string_view invokeId) {
    // SendRequest holds this lock already when it calls here, and UndoMove takes it once more, so
    // it has to be one that a thread can take repeatedly.
    const CScopedLock order(&stateLock_);
    // Empty if the request isn't registered any more; whoever took it out has seen to its move.
    if (const auto kind = pendingRequests_.Forget(invokeId)) UndoMove(*kind);
}

// ---- answers of the parent channel

void CCommunicationProviderEx::OnAbort(BSTR communicationReference) {
    LogErrors(GetTag(), u"CCommunicationProviderEx::OnAbort", [&] {
        const CScopedLock order(&stateLock_);
        const Connection connection = GetConnection();
        if (!connection.initialized) return;
        const std::u16string_view reference = TextOf(communicationReference);
        if (reference != connection.reference) {
            // The abort may be for the very connection that is being set up and overtake its
            // connect response. It is noted for HandleConnectResponse to compare; in other states
            // an abort for a foreign reference is ignored.
            if (connection.state == ConnectionState::GoingOnline) endedReferences_.emplace(reference);
            return;
        }
        const Location here = u"CCommunicationProviderEx::ReportAbortedConnection";
        // In a LogErrors of its own, so that the pending requests are aborted even if the report
        // raises.
        LogErrors(GetTag(), here, [this] { ReportAbortedConnection(); });
        pendingRequests_.AbortAll();
    });
}

void CCommunicationProviderEx::ReportAbortedConnection() {
    SetCommunicationFailed(BuildCommunicationErrorXml(CommunicationError::Abort, GetTag(), u"", u"", u""));
}

void CCommunicationProviderEx::OnConnectResponse(BSTR invokeId, BSTR response) {
    LogErrors(GetTag(), u"CCommunicationProviderEx::OnConnectResponse",
              [&] { HandleConnectResponse(TextOf(invokeId), SchemaVersion(), TextOf(response)); });
}

void CCommunicationProviderEx::OnConnectResponse2(BSTR invokeId, BSTR versionDocument, BSTR response) {
    const Location here = u"CCommunicationProviderEx::OnConnectResponse2";
    SchemaVersion parentVersion;  // one that can't be read counts as none
    LogErrors(GetTag(), here, [&] { parentVersion = ReadParentVersion(TextOf(versionDocument)); });
    LogErrors(GetTag(), here,
              [&] { HandleConnectResponse(TextOf(invokeId), parentVersion, TextOf(response)); });
}

void CCommunicationProviderEx::HandleConnectResponse(std::u16string_view invokeId,
                                                     const SchemaVersion& parentVersion,
                                                     std::u16string_view response) {
    ChangeConnection([&](Connection& connection) { connection.parentVersion = parentVersion; });
    // Asked twice: here to spare the parsing for an answer that nobody waits for, and again under
    // stateLock_, because the request may have been forgotten while the response was read.
    if (!pendingRequests_.Contains(invokeId)) return;
    const std::u16string reference =
        HasCommunicationError(response) ? std::u16string() : ExtractCommunicationReference(response);

    const CScopedLock order(&stateLock_);
    if (!pendingRequests_.Contains(invokeId)) return;
    // The result says only that nothing was raised. A refused connect gives true as well, and
    // whoever waits gets the response with the error in it.
    const bool moved = LogErrors(GetTag(), u"CCommunicationProviderEx::HandleConnectResponse", [&] {
        if (reference.empty()) return SetCommunicationFailed(response);
        if (endedReferences_.contains(reference)) return ReportAbortedConnection();
        // Before SetConnected, since those who hear of the connection may send at once, and
        // OpenParent asks for the reference.
        ChangeConnection([&](Connection& connection) {
            connection.reference = reference;
            connection.id = CIdGenerator().GetId();
        });
        SetConnected();
    });
    // SetConnected may raise with the reference already stored, for example when a listener ends
    // the connection on the spot. Left there, it would make OpenParent refuse the next connect as
    // already connected.
    if (!moved) {
        ChangeConnection([](Connection& connection) {
            connection.reference.clear();
            connection.state = ConnectionState::Failed;
        });
    }
    // Last, so that whoever wakes up finds the state settled. After an error the request is
    // answered without a response.
    pendingRequests_.Answer(invokeId, moved ? std::optional(response) : std::nullopt);
}

// Empty when there is none that could be used.
std::u16string CCommunicationProviderEx::ExtractCommunicationReference(std::u16string_view response) const {
    std::u16string reference;
    LogErrors(GetTag(), u"CCommunicationProviderEx::ExtractCommunicationReference", [&] {
        const IXMLDOMDocument2Ptr document = LoadXml(response);
        // Tried without a prefix first and then with the one of the data types, as a response may
        // carry either.
        reference = CXMLUtilities::GetNodeValue(document, u"//@communicationReference", false);
        if (reference.empty())
            reference = CXMLUtilities::GetNodeValue(document, u"//@fftypes:communicationReference", false);
        // This value stands for no connection; made empty, it lets HandleConnectResponse treat the
        // answer as a failed connect.
        if (reference == kNoReference) reference.clear();
    });
    return reference;
}

void CCommunicationProviderEx::OnDisconnectResponse(BSTR invokeId, BSTR response) {
    LogErrors(GetTag(), u"CCommunicationProviderEx::OnDisconnectResponse", [&] {
        const std::u16string_view id = TextOf(invokeId);
        if (!pendingRequests_.Contains(id)) return;
        const bool refused = HasCommunicationError(TextOf(response));

        const CScopedLock order(&stateLock_);
        // Asked again under the lock, for the same reason as in HandleConnectResponse.
        if (!pendingRequests_.Contains(id)) return;
        const bool moved = LogErrors(GetTag(), u"CCommunicationProviderEx::HandleDisconnectResponse", [&] {
            if (!refused)
                SetDisconnected();
            else if (GetConnectionState() == ConnectionState::GoingOffline)
                SetConnected();
        });
        // Before AbortAll, which would otherwise take the disconnect request away with the others,
        // unanswered.
        pendingRequests_.Answer(id, moved ? std::optional(TextOf(response)) : std::nullopt);
        if (!refused) pendingRequests_.AbortAll();  // the connection that would have answered them is gone
    });
}

// An answer that can't be read counts as one.
bool CCommunicationProviderEx::HasCommunicationError(std::u16string_view response) const {
    bool hasError = true;
    LogErrors(GetTag(), u"CCommunicationProviderEx::HasCommunicationError",
              [&] { hasError = ContainsCommunicationError(response); });
    return hasError;
}

void CCommunicationProviderEx::OnTransactionResponse(BSTR invokeId, BSTR response) {
    // A transaction moves no state, so stateLock_ isn't needed here.
    LogErrors(GetTag(), u"CCommunicationProviderEx::OnTransactionResponse",
              [&] { pendingRequests_.Answer(TextOf(invokeId), TextOf(response)); });
}

// ---- the events proxy

void CCommunicationProviderEx::CreateCommunicationEventsProxy(uint32_t threadingModel) {
    // A proxy that is already registered is kept, whatever threading model is asked for this time.
    if (proxyCookie_ != 0) return;
    if (threadingModel < kFreeThreadedProxy)
        throw CBaseException(u"CCommunicationProvider::CreateCommunicationEventsProxyEx",
                             CommunicationErrorCode::ThreadingModelNotSupported,
                             u"Not supported threading model!");
    // Models 2 and 3 have a row. Another one above them, such as 4, finds none and leaves the
    // provider without a proxy, whereas 0 and 1 have raised above.
    const auto proxyClass = std::ranges::find(kProxyClasses, threadingModel, &ProxyClass::threadingModel);
    if (proxyClass == std::end(kProxyClasses)) return;

    // Without a proxy the provider works on, but can't connect.
    const bool created =
        LogErrors(GetTag(), u"CCommunicationProviderEx::CreateCommunicationEventsProxy", [&] {
            CheckHresult(CoCreateInstance(proxyClass->classId, proxyClass->interfaceId, proxy_.Receive()));
            CheckHresult(proxy_->SetEventsTarget(this));
            CheckHresult(proxy_->SetEvents2Target(this));
            // Registered once both targets are set, because from here on a connect can hand the
            // proxy to the channel.
            proxyCookie_ = GetGIT()->RegisterInterface(proxy_.As<IFdtCommunicationEvents>().Get(),
                                                       IFdtCommunicationEvents::iid);
        });
    // The registration was the last step, so the cookie is still 0: connects fail, and a later
    // Initialize tries again.
    if (!created) proxy_ = nullptr;
}

void CCommunicationProviderEx::ReleaseProxyEx() {
    // First of all: the parent channel may keep the proxy, but no callback may come any more.
    if (proxy_) proxy_->ReleaseTargets();
    proxy_ = nullptr;
    // The cookie is cleared before the call, so it is never revoked twice, and
    // CreateCommunicationEventsProxy can make a new proxy later.
    LogErrors(GetTag(), u"CCommunicationProviderEx::ReleaseProxyEx",
              [&] { GetGIT()->RevokeInterface(std::exchange(proxyCookie_, 0)); });
}
