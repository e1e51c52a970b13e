// The way from the parent channel's callbacks to the communication provider.
#pragma once

#include "contracts/FdtCommunication.h"

// What the provider hears of its parent channel, on whatever thread the channel calls. Nothing here raises.
class _IFdtCommunicationEvents {
  public:
    virtual ~_IFdtCommunicationEvents() = default;
    virtual void OnAbort(BSTR communicationReference) = 0;
    virtual void OnConnectResponse(BSTR invokeId, BSTR response) = 0;
    virtual void OnDisconnectResponse(BSTR invokeId, BSTR response) = 0;
    virtual void OnTransactionResponse(BSTR invokeId, BSTR response) = 0;
};

class _IFdtCommunicationEvents2 {
  public:
    virtual ~_IFdtCommunicationEvents2() = default;
    virtual void OnConnectResponse2(BSTR invokeId, BSTR versionDocument, BSTR response) = 0;
};

// Stands between the two: the channel may keep it as long as it likes, and call it from any thread.
struct ICommunicationEventsProxy : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{A946729B-AEC1-4529-BE46-71A3C2E374E0}"_guid;

    // Both before the channel gets the proxy.
    virtual HRESULT SetEventsTarget(_IFdtCommunicationEvents* target) = 0;
    virtual HRESULT SetEvents2Target(_IFdtCommunicationEvents2* target) = 0;
    // The targets aren't called any more, and no other thread is still in one of their calls.
    virtual HRESULT ReleaseTargets() = 0;
};

inline constexpr GUID CLSID_CommunicationEventsProxy = "{F40E95DA-D29C-4C89-9E07-89F616011585}"_guid;

void RegisterCommunicationEventsProxy();
