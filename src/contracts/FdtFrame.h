// The frame application as its DTMs see it. All but the container are offered by the container object when
// it is asked for them; a frame may lack any. The DTM calls from whatever thread it works on. A system tag
// is the frame's name for a DTM; the other texts are XML documents, or plain ids where the name says so.
#pragma once

#include "platform/com/Bstr.h"
#include "platform/com/Unknown.h"

// A result is VARIANT_TRUE when the frame agrees.
struct IFdtContainer : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{036D1487-387B-11D4-86E1-00E0987270B9}"_guid;

    virtual HRESULT GetXMLSchemaPath(BSTR* result) = 0;  // a folder
    virtual HRESULT LockDataSet(BSTR systemTag, VARIANT_BOOL* result) = 0;
    virtual HRESULT UnlockDataSet(BSTR systemTag, VARIANT_BOOL* result) = 0;
    virtual HRESULT SaveRequest(BSTR systemTag, VARIANT_BOOL* result) = 0;
};

// What happens in a DTM. An invoke id is that of the frame's request which has come to its end.
struct IDtmEvents : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{F15BA42E-BBF1-42ED-8009-7F664A002CFB}"_guid;

    virtual HRESULT OnApplicationClosed(BSTR invokeId) = 0;
    virtual HRESULT OnDownloadFinished(BSTR invokeId, VARIANT_BOOL success) = 0;
    virtual HRESULT OnErrorMessage(BSTR systemTag, BSTR message) = 0;
    virtual HRESULT OnFunctionChanged(BSTR systemTag) = 0;
    virtual HRESULT OnInvokedFunctionFinished(BSTR invokeId, VARIANT_BOOL success) = 0;
    virtual HRESULT OnOnlineStateChanged(BSTR systemTag, VARIANT_BOOL online) = 0;
    virtual HRESULT OnParameterChanged(BSTR systemTag, BSTR parameter) = 0;  // empty: any
    virtual HRESULT OnPreparedToRelease(BSTR systemTag) = 0;
    virtual HRESULT OnPreparedToReleaseCommunication(BSTR systemTag) = 0;
    virtual HRESULT OnPrint(BSTR systemTag, BSTR functionCall) = 0;
    virtual HRESULT OnProgress(BSTR systemTag, BSTR title, int16_t percent, VARIANT_BOOL show) = 0;
    virtual HRESULT OnScanResponse(BSTR invokeId, BSTR response) = 0;
    virtual HRESULT OnUploadFinished(BSTR invokeId, VARIANT_BOOL success) = 0;
};

// From FDT 1.2.1 on.
struct IDtmEvents2 : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{494FFD2B-6E58-4E42-80DB-85EBDF6E2CF5}"_guid;

    virtual HRESULT OnStateTransition(BSTR systemTag, BSTR transition) = 0;
};

struct IDtmScanEvents : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{515590B9-5177-474A-9310-708A3E785B2B}"_guid;

    virtual HRESULT OnScanResponse(BSTR invokeId, BSTR response) = 0;
};

struct IDtmAuditTrailEvents : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{036D1479-387B-11D4-86E1-00E0987270B9}"_guid;

    virtual HRESULT OnStartTransaction(BSTR systemTag, VARIANT_BOOL* result) = 0;
    virtual HRESULT OnAuditTrailEvent(BSTR systemTag, BSTR event) = 0;
    virtual HRESULT OnEndTransaction(BSTR systemTag, VARIANT_BOOL* result) = 0;
};

// Opens and closes the user interfaces of a DTM.
struct IFdtActiveX : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{5959F485-2C51-4A55-80A7-DD3C45D8BAF2}"_guid;

    virtual HRESULT OpenActiveXControlRequest(BSTR systemTag, BSTR functionCall, VARIANT_BOOL* result) = 0;
    virtual HRESULT CloseActiveXControlRequest(BSTR invokeId, VARIANT_BOOL* result) = 0;
};

struct IFdtDialog : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{15C19931-6161-11D4-A0A9-005004011A04}"_guid;

    // Returns when the user has answered, with the button: buttonAbort, buttonRetry, buttonIgnore, buttonOk,
    // buttonCancel, buttonYes or buttonNo.
    //
    //     <FDT xmlns='x-schema:FDTUserMessageSchema.xml'><FDTUserMessage resultMessage='buttonOk'/></FDT>
    virtual HRESULT UserDialog(BSTR systemTag, BSTR userMessage, BSTR* answer) = 0;
};

struct IFdtTopology : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{036D147A-387B-11D4-86E1-00E0987270B9}"_guid;

    virtual HRESULT GetChildNodes(BSTR systemTag, BSTR channelPath, BSTR* result) = 0;
    virtual HRESULT CreateChild(BSTR description, BSTR channelPath, BSTR* systemTag) = 0;
    virtual HRESULT DeleteChild(BSTR systemTag, BSTR channelPath, VARIANT_BOOL* result) = 0;
    virtual HRESULT GetDTMForSystemTag(BSTR systemTag, IUnknown** dtm) = 0;
    virtual HRESULT ReleaseDTMForSystemTag(BSTR systemTag, VARIANT_BOOL* result) = 0;
};

// Of frames with an explorer view, which settles what the texts mean.
struct IExplorerViewServices : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{2357691C-E69A-4E0A-A8AA-EB7F1D080CEF}"_guid;

    virtual HRESULT Method1(BSTR first, BSTR second) = 0;
    virtual HRESULT Method2(BSTR first, BSTR second) = 0;
    virtual HRESULT Method3(BSTR first, BSTR second) = 0;
    virtual HRESULT Method4(BSTR first, BSTR second) = 0;
};
