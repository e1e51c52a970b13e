// The communication provider of the DTM. It finds the parent channel through the frame's interfaces and hears
// of its answers through the events proxy.
//
// Nobody waits here for an answer that cannot come: a request stays pending until it is answered, and
// whatever ends it otherwise (an abort, a refusal, a failure while its answer is handled) answers it as
// aborted.
//
// Locks, outermost first: the ownership (taken by the callers around an exchange), stateLock_, that of the
// pending requests, that of the response buffer. Only stateLock_ is held while others are called, namely
// those who follow the DTM's state.
#pragma once

#include <functional>
#include <optional>
#include <set>
#include <string>

#include "fdt/HART/CommunicationEventsProxy.h"
#include "fdt/HART/CommunicationProvider.h"
#include "fdt/HART/PendingRequests.h"
#include "fdt/HART/ResponseBuffer.h"
#include "fdt/dtm/DTMStatus.h"
#include "foundation/Threading.h"

class CCommunicationProviderEx final : public _IFdtCommunicationEvents,
                                       public _IFdtCommunicationEvents2,
                                       public CCommunicationProviderBase {
  public:
    CCommunicationProviderEx() = default;
    ~CCommunicationProviderEx() override;

    // Without an interface access, the status object has to be one too.
    void Initialize(IDTMStatus* status, IFdtInterfaceAccess* interfaceAccess) override;
    void Initialize(IDTMStatus* status, IFdtInterfaceAccess* interfaceAccess, uint32_t threadingModel);
    void Uninitialize() override;
    CResponseBuffer* GetResponseBuffer() override { return &responseBuffer_; }

    void Abort(std::u16string_view request) override;
    void ConnectRequest(std::u16string_view invokeId, std::u16string_view protocolId,
                        std::u16string_view request) override;
    void DisconnectRequest(std::u16string_view invokeId, std::u16string_view request) override;
    void TransactionRequest(std::u16string_view invokeId, std::u16string_view request, bool keepRegistered,
                            bool confidential) override;
    std::u16string GetSupportedProtocols() override;
    void SequenceBegin(std::u16string_view sequence) override;
    void SequenceEnd(std::u16string_view sequence) override;
    void SequenceStart(std::u16string_view sequence) override;

    void FlushResponses() override;
    bool IsConnected() const override;
    std::u16string GetCommunicationReference() const override;
    uint32_t GetConnectionId() const override;
    WaitResult Wait(std::u16string_view invokeId, RequestItem& answer, uint32_t milliseconds) override;
    SchemaVersion GetParentFdtVersion() const override;
    ConnectionState GetConnectionState() const override;
    bool ObtainOwnership(uint32_t milliseconds) override;
    void ReleaseOwnership() override;

    void OnAbort(BSTR communicationReference) override;
    void OnConnectResponse(BSTR invokeId, BSTR response) override;
    void OnDisconnectResponse(BSTR invokeId, BSTR response) override;
    void OnTransactionResponse(BSTR invokeId, BSTR response) override;
    void OnConnectResponse2(BSTR invokeId, BSTR versionDocument, BSTR response) override;

  private:
    // What anybody may ask for at any time.
    struct Connection {
        bool initialized = false;
        IDTMStatus* status = nullptr;
        IFdtInterfaceAccess* interfaceAccess = nullptr;
        ConnectionState state = ConnectionState::NotConnected;
        std::u16string reference;  // empty: no connection
        uint32_t id = 0;           // of the latest connection
        SchemaVersion parentVersion;
    };
    enum class Reference { Any, None, Needed };
    struct ParentCall {
        DTMCondition condition;
        Reference reference;
        const char16_t* location;
        const char16_t* logText;
    };
    using SequenceCall = HRESULT (IFdtCommunication::*)(BSTR sequence, VARIANT_BOOL* result);

    Connection GetConnection() const;
    template <class Change>
    void ChangeConnection(const Change& change);
    std::u16string GetTag() const;  // of the device, for the log; never raises

    com_ptr<IFdtCommunication> OpenParent(const ParentCall& call) const;
    template <class Prepare, class Send, class Refused>
    void SendRequest(const ParentCall& call, const RequestItem& request, std::u16string_view logged,
                     const Prepare& prepare, const Send& send, const Refused& refused);
    void CallSequence(const ParentCall& call, SequenceCall operation, std::u16string_view sequence);
    void ShutdownConnection();

    // Each moves the DTM and the connection together. When the DTM refuses, InvalidStateTransition is raised
    // and nothing changes; NotConnected when those who hear of the move have ended the connection meanwhile.
    void MoveTo(DTMState dtmState, ConnectionState connectionState, std::u16string_view reason = {});
    void SetGoingOnline();
    void SetConnected();
    void SetGoingOffline();
    void SetDisconnected();
    void SetCommunicationFailed(std::u16string_view reason);
    void UndoMove(RequestItem::Kind kind);

    void ForgetPendingRequest(std::u16string_view invokeId);

    void HandleConnectResponse(std::u16string_view invokeId, const SchemaVersion& parentVersion,
                               std::u16string_view response);
    std::u16string ExtractCommunicationReference(std::u16string_view response) const;
    bool HasCommunicationError(std::u16string_view response) const;
    void ReportAbortedConnection();

    void CreateCommunicationEventsProxy(uint32_t threadingModel);
    void ReleaseProxyEx();

    const HANDLE ownership_ = CreateMutex(false);

    // Orders the moves from one connection state to the next. Those who hear of a move may ask the frame
    // something, and the frame may stand here meanwhile with an answer of the channel: so waiting for this
    // lock serves calls, and whoever is called by its holder may enter too.
    mutable Threading::CLogicalThreadLock stateLock_;
    // Under stateLock_: those whose end was reported while a connect was under way. Its answer may bring one.
    std::set<std::u16string, std::less<>> endedReferences_;

    Threading::CCriticalSection connectionLock_;  // over connection_ alone
    Connection connection_;

    CResponseBuffer responseBuffer_;
    CPendingRequests pendingRequests_{responseBuffer_};

    com_ptr<ICommunicationEventsProxy> proxy_;
    uint32_t proxyCookie_ = 0;  // of the proxy as the parent channel gets it; 0: there is none
};
