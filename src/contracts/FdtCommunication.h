// How a DTM talks to its device: requests go to the parent channel, answers come back as events, matched by
// invoke id. Every text is an XML document, or a plain id where the name says so.
#pragma once

#include "platform/com/Bstr.h"
#include "platform/com/Unknown.h"

// The receiver of a channel's answers. The channel may call it from any thread.
struct IFdtCommunicationEvents : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{036D1485-387B-11D4-86E1-00E0987270B9}"_guid;

    virtual HRESULT OnAbort(BSTR communicationReference) = 0;
    virtual HRESULT OnConnectResponse(BSTR invokeId, BSTR response) = 0;
    virtual HRESULT OnDisconnectResponse(BSTR invokeId, BSTR response) = 0;
    virtual HRESULT OnTransactionResponse(BSTR invokeId, BSTR response) = 0;
};

// Asked for first by channels that can tell their own FDT version with the connect answer.
struct IFdtCommunicationEvents2 : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{7D0E1C52-9B3A-4E0D-8A61-2F5C9E7B4A10}"_guid;

    // An FDT element with a dtmInfo:FDTVersion in it: its attributes are major and minor, and where there are
    // any, release and build.
    virtual HRESULT OnConnectResponse2(BSTR invokeId, BSTR parentVersion, BSTR response) = 0;
};

// A request counts as accepted when the call succeeds and the result is VARIANT_TRUE; its answer comes later,
// or even before the call returns.
struct IFdtCommunication : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{039ECFC4-9CA8-44E6-944D-B37F288A34D8}"_guid;

    virtual HRESULT Abort(BSTR request) = 0;
    virtual HRESULT ConnectRequest(IFdtCommunicationEvents* events, BSTR invokeId, BSTR protocolId,
                                   BSTR request, VARIANT_BOOL* result) = 0;
    virtual HRESULT DisconnectRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result) = 0;
    virtual HRESULT TransactionRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result) = 0;
    virtual HRESULT GetSupportedProtocols(BSTR* result) = 0;
    virtual HRESULT SequenceBegin(BSTR sequence, VARIANT_BOOL* result) = 0;
    virtual HRESULT SequenceStart(BSTR sequence, VARIANT_BOOL* result) = 0;
    virtual HRESULT SequenceEnd(BSTR sequence, VARIANT_BOOL* result) = 0;
};
