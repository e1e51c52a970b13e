// A DTM as its frame sees it. The frame calls on the thread that has made the DTM.
//
// A boolean result is VARIANT_TRUE when the DTM agrees; calls that the DTM's state forbids succeed with
// VARIANT_FALSE or an empty text. Texts are XML documents, or plain ids where the name says so.
#pragma once

#include "contracts/DtmParameter.h"
#include "contracts/FdtChannel.h"
#include "contracts/FdtCommunication.h"
#include "contracts/FdtFrame.h"

// A new DTM:     IPersistStreamInit::InitNew, Environment, InitNew, Config
// A stored one:  IPersistStreamInit::Load, Environment, Config
struct IDtm : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{036D1481-387B-11D4-86E1-00E0987270B9}"_guid;

    virtual HRESULT Environment(BSTR systemTag, IFdtContainer* container, VARIANT_BOOL* result) = 0;
    // One of the fdt:DtmDeviceType elements that IDtmInformation::GetInformation offers.
    virtual HRESULT InitNew(BSTR deviceType, VARIANT_BOOL* result) = 0;
    // A document of FDTUserInformationSchema. After a refusal it has to be called again, with success, before
    // the DTM can be released.
    virtual HRESULT Config(BSTR userInformation, VARIANT_BOOL* result) = 0;
    virtual HRESULT SetCommunication(IFdtCommunication* communication, VARIANT_BOOL* result) = 0;
    // The end comes as IDtmEvents::OnPreparedToRelease and OnPreparedToReleaseCommunication.
    // PrepareToRelease is refused in the state "Running", that is until Config, and before
    // ReleaseCommunication.
    virtual HRESULT PrepareToRelease(VARIANT_BOOL* result) = 0;
    virtual HRESULT PrepareToReleaseCommunication(VARIANT_BOOL* result) = 0;
    virtual HRESULT ReleaseCommunication(VARIANT_BOOL* result) = 0;
    virtual HRESULT PrepareToDelete(VARIANT_BOOL* result) = 0;
    virtual HRESULT SetLanguage(int32_t languageId, VARIANT_BOOL* result) = 0;
    virtual HRESULT GetFunctions(BSTR operationState, BSTR* result) = 0;  // of FDTOperationPhaseSchema
    virtual HRESULT InvokeFunctionRequest(BSTR invokeId, BSTR functionCall, VARIANT_BOOL* result) = 0;
    virtual HRESULT PrivateDialogEnabled(VARIANT_BOOL enabled, VARIANT_BOOL* result) = 0;
};

// The control that belongs to a function.
struct IDtmActiveXInformation : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{036D1480-387B-11D4-86E1-00E0987270B9}"_guid;

    virtual HRESULT GetActiveXGuid(BSTR functionCall, BSTR* result) = 0;  // without braces
    virtual HRESULT GetActiveXProgId(BSTR functionCall, BSTR* result) = 0;
};

struct IDtmInformation : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{036D147F-387B-11D4-86E1-00E0987270B9}"_guid;

    virtual HRESULT GetInformation(BSTR* result) = 0;
};

struct IDtmInformation2 : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{C2934CC6-B72D-4611-890F-1C6531D1F8EB}"_guid;

    virtual HRESULT GetDeviceIdentificationInformation(BSTR deviceType, BSTR protocolId, BSTR* result) = 0;
};

struct IDtmChannel : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{036D1489-387B-11D4-86E1-00E0987270B9}"_guid;

    virtual HRESULT GetChannels(IChannelCollection** result) = 0;
};

struct IDtmDocumentation : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{036D147C-387B-11D4-86E1-00E0987270B9}"_guid;

    virtual HRESULT GetDocumentation(BSTR functionCall, BSTR* result) = 0;  // of DTMFunctionCallSchema
};

// The end of a transfer comes as IDtmEvents::OnUploadFinished and OnDownloadFinished. That of a cancelled one
// doesn't, unless it had succeeded all the same.
struct IDtmOnlineParameter : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{036D1483-387B-11D4-86E1-00E0987270B9}"_guid;

    virtual HRESULT CancelAction(BSTR invokeId, VARIANT_BOOL* result) = 0;
    virtual HRESULT DownloadRequest(BSTR invokeId, BSTR parameterPath, VARIANT_BOOL* result) = 0;
    virtual HRESULT UploadRequest(BSTR invokeId, BSTR parameterPath, VARIANT_BOOL* result) = 0;
};

// What the frame tells its DTMs.
struct IFdtEvents : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{036D1478-387B-11D4-86E1-00E0987270B9}"_guid;

    virtual HRESULT OnChildParameterChanged(BSTR systemTag) = 0;
    virtual HRESULT OnParameterChanged(BSTR systemTag, BSTR parameter) = 0;
    // Somebody holds the data set of this DTM, or has let go of it. The DTM does nothing about it: the answer
    // to IFdtContainer::LockDataSet decides.
    virtual HRESULT OnLockDataSet(BSTR systemTag, BSTR userName) = 0;
    virtual HRESULT OnUnlockDataSet(BSTR systemTag, BSTR userName, VARIANT_BOOL* result) = 0;
};
