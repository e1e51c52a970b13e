// The DTM's side of its parent channel: sends requests, keeps the one connection, hands answers to whoever
// waits.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "fdt/HART/RequestItem.h"
#include "fdt/HART/SchemaVersion.h"

class CResponseBuffer;
class IDTMStatus;
class IFdtInterfaceAccess;

enum class ConnectionState { Failed, Connected, NotConnected, GoingOnline, GoingOffline };

enum class WaitResult {
    TimedOut,
    Aborted,  // the provider is being shut down
    Busy,     // another thread waits already
    Answered,
};

class CCommunicationProviderBase {
  public:
    virtual ~CCommunicationProviderBase() = default;
    virtual void Initialize(IDTMStatus* status, IFdtInterfaceAccess* interfaceAccess) = 0;
    virtual void Uninitialize() = 0;  // wakes whoever waits
    virtual CResponseBuffer* GetResponseBuffer() = 0;
    virtual void Abort(std::u16string_view request) = 0;
    virtual void ConnectRequest(std::u16string_view invokeId, std::u16string_view protocolId,
                                std::u16string_view request) = 0;
    virtual void DisconnectRequest(std::u16string_view invokeId, std::u16string_view request) = 0;
    // A confidential request is logged without its data bytes.
    virtual void TransactionRequest(std::u16string_view invokeId, std::u16string_view request,
                                    bool keepRegistered, bool confidential) = 0;
    virtual std::u16string GetSupportedProtocols() = 0;
    virtual void SequenceBegin(std::u16string_view sequence) = 0;
    virtual void SequenceEnd(std::u16string_view sequence) = 0;
    virtual void SequenceStart(std::u16string_view sequence) = 0;
    virtual void FlushResponses() = 0;
    virtual bool IsConnected() const = 0;
    virtual std::u16string GetCommunicationReference() const = 0;  // empty: no connection
    // Tells connections apart that have the same reference, one after the other; 0: no connection.
    virtual uint32_t GetConnectionId() const = 0;
    virtual WaitResult Wait(std::u16string_view invokeId, RequestItem& answer, uint32_t milliseconds) = 0;
    virtual SchemaVersion GetParentFdtVersion() const = 0;
    virtual ConnectionState GetConnectionState() const = 0;
    // The right to talk to the device, owned by one thread at a time and as often as it asks.
    virtual bool ObtainOwnership(uint32_t milliseconds) = 0;
    virtual void ReleaseOwnership() = 0;
};
