// What the DTM offers its own user interfaces, and how they find each other. They call on the thread that has
// made the DTM. A UI kind is 1 for the offline user interface and 2 for the online one.
#pragma once

#include "contracts/DtmControl.h"
#include "platform/com/Bstr.h"
#include "platform/com/Unknown.h"
#include "platform/com/Variant.h"

inline constexpr GUID CLSID_DTMCore = "{B97E4A1D-00A3-434A-9379-F41A09BC87C9}"_guid;

namespace ProgIds {
inline constexpr char16_t Dtm[] = u"QX_Pravant_HART.DTMCore";
inline constexpr char16_t OnlineUI[] = u"QX_Pravant_HART_OnlineUI.UICtrl";
inline constexpr char16_t OfflineUI[] = u"QX_Pravant_HART_OfflineUI.UICtrl";
// Views that a frame may bring along.
inline constexpr char16_t AboutUI[] = u"QX_Pravant_HART_AboutUI.UICtrl";
inline constexpr char16_t ObserveUI[] = u"QX_Pravant_HART_ObserveUI.UICtrl";
inline constexpr char16_t ExplorerUI[] = u"QX_Pravant_HART_ExplorerUI.UICtrl";
}  // namespace ProgIds

// What the object is; it has nothing to call.
struct IDTMCore : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{AA08D43B-7A68-4D35-85C1-C49CDFA343B5}"_guid;
};

struct IDTMBaseServices : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{70EBB744-50D3-41DE-A132-2E4A967D6B4A}"_guid;

    virtual HRESULT CloseRequest(BSTR invokeId) = 0;  // the frame closes the control later
    virtual HRESULT GetText(BSTR key, BSTR* text) = 0;
    virtual HRESULT LockDataSet(VARIANT_BOOL* locked) = 0;
    virtual HRESULT UnlockDataSet(VARIANT_BOOL* done) = 0;
    virtual HRESULT GetVersionInfo(BSTR* version) = 0;
    virtual HRESULT GetDTMInfo(BSTR* info) = 0;  // a DTMInfo element
    virtual HRESULT GetItem(BSTR key, _variant_t* value) = 0;
    virtual HRESULT SetItem(BSTR key, const _variant_t& value, VARIANT_BOOL* accepted) = 0;
    // Notifications begin. With `lockDataSet`, `locked` tells whether the control may change the data set.
    virtual HRESULT RegisterActiveXControl(BSTR progId, BSTR invokeId, IDtmActiveXControl* control,
                                           VARIANT_BOOL lockDataSet, VARIANT_BOOL* locked) = 0;
    virtual HRESULT UnregisterActiveXControl(BSTR invokeId, VARIANT_BOOL unlock, VARIANT_BOOL* done) = 0;
};

// Another DTM may offer these two in their place. What they have in common is called alike.
struct IDTMUIServices : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{EB452898-962E-4299-BFC4-98F4C258DF3D}"_guid;

    virtual HRESULT RegisterActiveXControl(BSTR progId, BSTR invokeId, IDtmActiveXControl* control,
                                           VARIANT_BOOL lockDataSet, VARIANT_BOOL* locked) = 0;
    virtual HRESULT UnregisterActiveXControl(BSTR invokeId, VARIANT_BOOL unlock, VARIANT_BOOL* done) = 0;
};

struct IDTMInfoServices : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{6563A3BC-9DCE-4D6C-8435-B9C4932192A7}"_guid;

    virtual HRESULT GetText(BSTR key, BSTR* text) = 0;
    virtual HRESULT GetDTMInfo(BSTR* info) = 0;
};

// What ManageEditSession does; the data go with it as text. Without "worker" it is done when the call
// returns. The result is VARIANT_TRUE when the worker will do it, or when there is something to decide. An
// Apply always answers VARIANT_FALSE: offline a refusal comes as OnErrorMessage, and online WritingEnded
// tells the end.
enum class EditCode : int32_t {
    UploadConsistently = 0,  // worker: reads the online values, so that they belong together
    Cancel = 1,              // "CancelConsistencyUpload"
    Apply = 2,               // offline into the data set, online by the worker into the device
    Discard = 3,
    Read = 4,  // worker: a parameter id, as the next
    Write = 5,
    CancelReads = 6,
    CancelWrites = 7,
    Print = 8,                  // a function id
    RegisterDocumentation = 9,  // worker: a UserDocumentation element
    ReportUploadFailure = 11,   // the user has read of it; the DTM does nothing more
    PreEditActions = 12,        // worker: a ListOfControls element
    PostEditAction = 13,        // worker: a parameter id
    Close = 14,                 // may ask whether to apply; VARIANT_FALSE: there is nothing to decide
    ApplyValue = 15,            // an ApplyData element
    UpdateNavigation = 16,
    ExecuteCommand = 17,  // worker: a CommandIdentifier element
};

// Layouts, values and edits. `queued` is VARIANT_TRUE when a notification will follow.
struct IParameterAccess : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{DA3367B7-D428-4EC1-B193-ADE5705DCC33}"_guid;

    virtual HRESULT GetLayoutDescription(BSTR progId, int32_t uiKind, BSTR* layout) = 0;
    virtual HRESULT GetViewData(BSTR progId, int32_t uiKind, int32_t viewId, BSTR* viewData) = 0;
    virtual HRESULT GetViewDataForControls(int32_t uiKind, BSTR listOfControls, BSTR* viewData) = 0;
    virtual HRESULT GetParameterDescription(int32_t uiKind, int32_t parameterId, int32_t* valueType,
                                            BSTR* controlData) = 0;
    virtual HRESULT SetEngineeringValue(int32_t uiKind, int32_t parameterId, BSTR value,
                                        BSTR* errorText) = 0;  // empty: accepted
    virtual HRESULT ReadParameterRequest(int32_t uiKind, BSTR key, int32_t parameterId, VARIANT_BOOL front,
                                         VARIANT_BOOL* queued) = 0;
    virtual HRESULT WriteParameterRequest(int32_t uiKind, BSTR key, int32_t parameterId, VARIANT_BOOL front,
                                          VARIANT_BOOL* queued) = 0;
    // Those that carry the key, or all.
    virtual HRESULT CancelReadRequests(BSTR key, VARIANT_BOOL all, VARIANT_BOOL* done) = 0;
    virtual HRESULT CancelWriteRequests(BSTR key, VARIANT_BOOL all, VARIANT_BOOL* done) = 0;
    virtual HRESULT ManageEditSession(int32_t uiKind, int32_t code, BSTR data, VARIANT_BOOL* result) = 0;
    virtual HRESULT GetUIKind(BSTR functionCall, int32_t* uiKind) = 0;
    virtual HRESULT GetLayoutDescriptionForView(BSTR progId, int32_t uiKind, int32_t viewId,
                                                BSTR* layout) = 0;
};

// Device methods. Their pages come as notifications.
struct IMethodInteraction : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{71CBCEDA-2813-4B89-A42A-5C6A45A381AF}"_guid;

    virtual HRESULT ExecuteMethod(BSTR senderProgId, BSTR methodName, VARIANT_BOOL* started) = 0;
    virtual HRESULT CancelMethod(BSTR ignored, VARIANT_BOOL* done) = 0;
    virtual HRESULT SetMethodResponse(BSTR response, VARIANT_BOOL* done) = 0;
};

// Messages and questions, which the frame shows; the numbers are those of an FDT user message.
struct IUserInteraction : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{784AD341-6D8D-40BE-8D35-60954412B711}"_guid;

    virtual HRESULT ShowMessage(int32_t messageType, BSTR title, BSTR text) = 0;
    virtual HRESULT AskQuestion(int32_t messageType, BSTR title, BSTR text, int32_t buttons,
                                int32_t defaultButton, int32_t* answer) = 0;
};

struct IObserveUIAccess : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{E8647FB8-7ACD-4BAB-AB1D-3D625A3C2BE0}"_guid;

    virtual HRESULT GetObserveUIParams(BSTR* params) = 0;
};
