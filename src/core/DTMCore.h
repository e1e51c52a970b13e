// The DTM for the actuator, as the frame creates it: the object that all others hang together in.
//
// It serves the frame and the user interfaces on the thread that has made it, and hands what they want to the
// class in charge. What takes long becomes a request for the worker (RequestQueue.h).
//
// The communication's release runs on a thread of its own: it closes the connection through the worker, sends
// whoever waits for the device away, ends the worker, and tells the frame. Until the frame has released the
// communication then, nothing else is begun.
#pragma once

#include <atomic>
#include <functional>
#include <mutex>
#include <string>
#include <string_view>

#include "DtmSpecific/ActuatorDeviceModel.h"
#include "core/BrandingManager.h"
#include "core/DeviceWork.h"
#include "core/OfflineEdits.h"
#include "core/OnlineEdits.h"
#include "core/RequestQueue.h"
#include "core/Settings.h"
#include "core/Transfers.h"
#include "fdt/HART/BusInformation.h"
#include "fdt/HART/CommunicationProviderEx.h"
#include "fdt/HART/HartAccessSynchron.h"
#include "fdt/dtm/DTMBase.h"
#include "foundation/Persistence.h"
#include "platform/threads/Clock.h"

class CDTMCore : public ExtendedObject<CDTMBase, IDTMCore, IDtmOnlineParameter, IDtmDocumentation,
                                       IFdtCommunicationEvents, IParameterAccess, IUserInteraction,
                                       IMethodInteraction, IObserveUIAccess>,
                 private IStateObserver,
                 private IParameterObserver {
  public:
    explicit CDTMCore(const Clock& clock = SystemClock());
    bool Initialize() override;

    // IDtmOnlineParameter, IDtmDocumentation
    HRESULT CancelAction(BSTR invokeId, VARIANT_BOOL* result) override;
    HRESULT DownloadRequest(BSTR invokeId, BSTR parameterPath, VARIANT_BOOL* result) override;
    HRESULT UploadRequest(BSTR invokeId, BSTR parameterPath, VARIANT_BOOL* result) override;
    HRESULT GetDocumentation(BSTR functionCall, BSTR* result) override;

    // IFdtCommunicationEvents: the parent channel answers the communication provider.
    HRESULT OnAbort(BSTR) override { return S_OK; }
    HRESULT OnConnectResponse(BSTR, BSTR) override { return S_OK; }
    HRESULT OnDisconnectResponse(BSTR, BSTR) override { return S_OK; }
    HRESULT OnTransactionResponse(BSTR, BSTR) override { return S_OK; }

    // IParameterAccess
    HRESULT GetLayoutDescription(BSTR progId, int32_t uiKind, BSTR* layout) override;
    HRESULT GetViewData(BSTR progId, int32_t uiKind, int32_t viewId, BSTR* viewData) override;
    HRESULT GetViewDataForControls(int32_t uiKind, BSTR listOfControls, BSTR* viewData) override;
    HRESULT GetParameterDescription(int32_t uiKind, int32_t parameterId, int32_t* valueType,
                                    BSTR* controlData) override;
    HRESULT SetEngineeringValue(int32_t uiKind, int32_t parameterId, BSTR value, BSTR* errorText) override;
    HRESULT ReadParameterRequest(int32_t uiKind, BSTR key, int32_t parameterId, VARIANT_BOOL front,
                                 VARIANT_BOOL* queued) override;
    HRESULT WriteParameterRequest(int32_t uiKind, BSTR key, int32_t parameterId, VARIANT_BOOL front,
                                  VARIANT_BOOL* queued) override;
    HRESULT CancelReadRequests(BSTR key, VARIANT_BOOL all, VARIANT_BOOL* done) override;
    HRESULT CancelWriteRequests(BSTR key, VARIANT_BOOL all, VARIANT_BOOL* done) override;
    HRESULT ManageEditSession(int32_t uiKind, int32_t code, BSTR data, VARIANT_BOOL* result) override;
    HRESULT GetUIKind(BSTR functionCall, int32_t* uiKind) override;
    HRESULT GetLayoutDescriptionForView(BSTR progId, int32_t uiKind, int32_t viewId, BSTR* layout) override;

    // IMethodInteraction, IUserInteraction, IObserveUIAccess
    HRESULT ExecuteMethod(BSTR senderProgId, BSTR methodName, VARIANT_BOOL* started) override;
    HRESULT CancelMethod(BSTR ignored, VARIANT_BOOL* done) override;
    HRESULT SetMethodResponse(BSTR response, VARIANT_BOOL* done) override;
    HRESULT ShowMessage(int32_t messageType, BSTR title, BSTR text) override;
    HRESULT AskQuestion(int32_t messageType, BSTR title, BSTR text, int32_t buttons, int32_t defaultButton,
                        int32_t* answer) override;
    HRESULT GetObserveUIParams(BSTR* params) override;

  private:
    // ---- what the base asks for: DTMCore.cpp
    void InitializeLogger() override { ConfigureLogger(settings_); }
    void Callback_SetLanguage(std::u16string_view lcid) override;
    GUID Callback_GetClassID() const override { return CLSID_DTMCore; }
    std::u16string GetDeviceTag() const override { return tag_.GetValue(); }
    bool IsDeviceTypeSupported(CDeviceType& deviceType) override;
    void FillInformationDocument(CDTMInformationDocumentImpl& document) override;
    std::u16string Callback_GetDeviceIdentificationInformation(CDeviceType& deviceType,
                                                               std::u16string_view protocolId) override;
    void OnInitNew(CDeviceType& deviceType) override;
    void FillParameterDocument(CDTMParameterDocumentImpl& document) override;
    bool Callback_SetParameterDocument(const CDTMParameterDocumentImpl& document) override;
    _variant_t Callback_GetItem(std::u16string_view key) override;
    bool Callback_SetItem(std::u16string_view key, const _variant_t& value) override;

    void RegisterUserInterfaceFunctions();
    void InitializeDeviceModel();
    void LinkSlaveAddressWithDeviceModel();
    bool TakeExportedValues(const CDTMParameterDocumentImpl& document);

    // ---- requests of the frame: DTMCoreRequests.cpp
    // Returns the key of the text that tells why not; empty: it's printed.
    std::u16string_view Print(const std::u16string& functionCall, std::u16string& text);
    void OnControlClosed(std::u16string_view progId) override;

    void OnStateChanged(DTMState oldState, DTMState newState, std::u16string_view reason) override;
    void OnValueChanged(int32_t parameterId, MemoryKind memoryKind) override;
    void OnRawValueSet(int32_t parameterId, MemoryKind memoryKind) override;
    std::u16string GetTagOf(MemoryKind memoryKind);
    void TakeTagOf(MemoryKind memoryKind);
    void OnTransferEnded(bool hasSucceeded);
    bool ShowHelp(uint32_t topic);
    void OnDeviceMoved(uint8_t pollingAddress);

    // ---- communication and release: DTMCoreRelease.cpp
    bool OnSetCommunication() override;
    bool OnPrepareToReleaseCommunication(bool& completesLater) override;
    bool OnReleaseCommunication() override;
    bool OnPrepareToRelease() override;
    bool IsHeldByMethod();  // one that can't be cancelled now; the frame is told
    void EndWork();
    void ReleaseCommunicationLater();

    // ---- values and edits: DTMCoreParameterAccess.cpp
    IVirtualMemory& GetMemory(MemoryKind kind) { return *model_.GetParameters()->GetMemory(kind); }
    HRESULT Give(const Location& entry, BSTR* result, const std::function<std::u16string(IUIService&)>& text);
    HRESULT CancelRequests(CommandRequest::Kind kind, BSTR key, VARIANT_BOOL all, VARIANT_BOOL* done);
    CPrimitiveParameter* FindOnlineValue(int32_t parameterId);  // null: the device has none of this id
    void ReadOnline(const std::function<void()>& read);
    bool QueueRead(int32_t wantedId, std::u16string_view key, bool front);
    bool QueueWrite(int32_t parameterId, std::u16string_view key, bool front);
    bool QueueConsistencyUpload();
    std::unique_ptr<CommandRequest> MakeOnlineRequest(std::function<void()> work, CommandRequest::Kind kind,
                                                      std::u16string_view key);
    void CancelConsistencyUpload();
    bool QueueEditAction(std::function<void()> action);
    bool HasPreEditActions(MemoryKind kind, std::u16string_view listOfControls);
    bool HasPostEditAction(MemoryKind kind, int32_t parameterId);
    bool QueueEditCommand(int32_t uiKind, int32_t code, const std::u16string& data);
    void ApplyModifiedParameters(int32_t uiKind);
    void ApplyOfflineParameters();
    void DiscardModifiedParameters(MemoryKind kind);
    void ApplyEditSessionData(std::u16string_view data);
    void AskToApplyOfflineChanges();
    void SendNavigationUpdate(MemoryKind kind);
    void ResetReadOptimizer();
    ICommunicationOptimizer* GetReadOptimizer();  // null: every read is needed

    // Milliseconds that the frame's thread waits for a device: for its last answers, or for the next one.
    static constexpr uint32_t kLongestSilence = 30'000;
    static constexpr int32_t kTag = 2;  // a parameter of every HART device

    const Clock& clock_;
    std::u16string moduleFolder_;
    DtmSettings settings_;
    CBrandingManager branding_;
    std::u16string deviceTypeName_;

    CStringObject tag_;
    CSlaveAddressInfo address_;
    CCommunicationProviderEx provider_;
    CHartAccessSynchron access_{clock_};
    CActuatorDeviceModel model_;
    CRequestQueue queue_{Frame()};
    COnlineEdits onlineEdits_{model_, tag_, [this] { Frame().SignalParameterChanged(); }};
    COfflineEdits offlineEdits_{model_};
    CDeviceWork work_{Frame(), model_, access_, queue_, onlineEdits_};
    CTransfers transfers_{Frame(),       model_,
                          queue_,        work_,
                          offlineEdits_, [this](bool hasSucceeded) { OnTransferEnded(hasSucceeded); }};

    enum class ReleaseState { None, UnderWay, Ready };
    std::atomic<ReleaseState> release_ = ReleaseState::None;  // of the communication
    std::atomic<bool> isClosing_ = false;                     // the DTM itself is being released

    std::atomic<bool> isTagReceived_ = false;  // by the transfer in hand

    std::mutex onlineRequestsLock_;  // over the number and the cancel that belongs to it
    int32_t onlineRequests_ = 0;     // those that may read the online values in one go
};
