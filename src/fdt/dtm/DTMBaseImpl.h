// The DTM's side that faces the frame: its state and flags, what it tells the frame and what it asks for.
//
// Any thread may call it. The frame's interfaces are fetched anew for the calling thread at every call, and
// no lock is held meanwhile. Once terminated it reaches no frame any more; then everything that needs one
// answers as if it had refused.
#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "contracts/FdtChannel.h"
#include "contracts/FdtFrame.h"
#include "fdt/documents/DTMParameterDocument.h"
#include "fdt/documents/DeviceType.h"
#include "fdt/documents/FdtVersionExtender.h"
#include "fdt/documents/FunctionManager.h"
#include "fdt/documents/UserInfo.h"
#include "fdt/dtm/ContainerServices.h"
#include "fdt/dtm/DTMBaseCallback.h"
#include "fdt/dtm/DTMStateMachine.h"
#include "fdt/dtm/FdtInterfaceAccess.h"
#include "fdt/dtm/InternalPersistenceAdapter.h"
#include "fdt/dtm/LinkedDTMs.h"
#include "fdt/dtm/OnlineStateObserver.h"
#include "fdt/dtm/PersistenceManager.h"
#include "fdt/dtm/UIManager.h"
#include "fdt/dtm/WorkingThreads.h"
#include "foundation/DTMNotification.h"
#include "foundation/Location.h"
#include "foundation/Logger.h"
#include "foundation/SharedValue.h"

class CMessageDecoupler;
class IDTMOwner;

class CDTMBaseImpl final : public IDTMNotification,
                           public IContainerServices,
                           public IFdtInterfaceAccess,
                           public IDTMStatus {
  public:
    explicit CDTMBaseImpl(IDTMBaseCallback& callback) : callback_(callback) {}
    ~CDTMBaseImpl() override;

    // `dtm` is the object that these services belong to. What was begun when this raises, Terminate ends.
    void Initialize(IDTMOwner& owner, IUnknown* dtm, com_ptr<IChannelCollection> channels);
    void Terminate();
    bool IsInitialized() const { return isInitialized_; }
    void SetMessageDecoupler(std::shared_ptr<CMessageDecoupler> decoupler) {
        decoupler_ = std::move(decoupler);
    }
    void PostReleaseRequest() const;

    // What the frame gives the DTM.
    void SetSystemTag(std::u16string_view systemTag) { systemTag_ = std::u16string(systemTag); }
    void SetContainer(IFdtContainer* container);              // null: there is none any more
    void SetCommunication(IFdtCommunication* communication);  // likewise
    void SetUserInfo(std::u16string_view xml);
    void SetDeviceType(const CDeviceType& deviceType);
    void SetFdtVersion(FdtVersion version);  // before there are other threads that ask for it
    void SetLanguage(std::u16string_view lcid) { language_ = std::u16string(lcid); }
    std::u16string GetLanguage() const { return language_.Get(); }
    std::u16string GetXmlSchemaPath() const { return schemaPath_.Get(); }

    CDTMStateMachine& GetStateMachine() { return stateMachine_; }
    CWorkingThreads& GetWorkingThreads() { return workingThreads_; }
    CUIManager& GetUIManager() { return uiManager_; }
    CFunctionManagerImpl& GetFunctionManager() { return functionManager_; }
    CPersistenceManager& GetPersistenceManager() { return persistenceManager_; }
    CDTMParameterDocumentImpl& GetParameterDocument() { return parameterDocument_; }
    CDeviceType& GetDeviceType() { return deviceType_; }
    const CUserInfo& GetUserInfo() const { return userInfo_; }
    CLinkedDTMList& GetLinkedDTMList() { return linkedDTMs_; }
    const CFdtVersionExtenderBase& GetVersionExtender() const { return *versionExtender_; }

    // The DTM's own channels.
    com_ptr<IChannelCollection> GetChannelCollection() const { return channels_; }
    void AddChannel(std::u16string_view id, const com_ptr<IFdtChannel>& channel);
    void ClearChannels();

    // IDTMStatus, and the flags that it doesn't show. What the user interfaces show of them, they are told.
    void SetState(DTMState newState, bool skipCheck, std::u16string_view reason) override;
    DTMState GetState() const override { return stateMachine_.GetState(); }
    bool VerifyCondition(DTMCondition incomingCall) const override;
    std::u16string GetDeviceTag() const override { return callback_.GetDeviceTag(); }
    std::u16string GetSystemTag() const override { return systemTag_.Get(); }
    FdtVersion GetFdtVersion() const override { return versionExtender_->GetFdtVersion(); }
    DataSetState GetDataSetState() const override { return dataSetState_; }
    void SetDataSetState(DataSetState state) override;
    bool IsModifiedInDevice() const override { return isModifiedInDevice_; }
    void SetIsModifiedInDevice(bool modified) override;
    bool IsBusy() const { return isBusy_; }  // a busy DTM can't be released
    void SetBusy(bool busy) { isBusy_ = busy; }
    bool IsPrivateDialogEnabled() const { return isPrivateDialogEnabled_; }  // may it open windows itself?
    void CanOpenPrivateDialog(bool enabled);
    void TellControls(std::u16string_view attribute, std::u16string_view value);  // of a DTMInfo element

    // IDTMNotification
    void SignalParameterChanged() override;
    bool SignalSaveRequest() override;
    void SignalFunctionChanged() override;
    void SignalFunctionFinished(std::u16string_view invokeId, bool success) override;
    void SingalApplicationClosed(std::u16string_view invokeId) override;
    void SignalPreparedToRelease() override;
    void SignalScanResponse(std::u16string_view invokeId, std::u16string_view response) override;
    void SignalError(std::u16string_view message) override;
    void SignalOnlineStateChanged(bool online) override;
    void SignalPreparedToReleaseCommunication() override;
    void SignalProgress(std::u16string_view title, uint16_t percent, bool show) override;
    void SignalUploadFinished(std::u16string_view invokeId, bool success) override;
    void SignalDownloadFinished(std::u16string_view invokeId, bool success) override;
    void SignalPrint(int32_t functionId, bool checkFlag) override;
    bool SignalAuditTrailTransaction(bool start) override;
    void SignalAuditTrailEvent(std::u16string_view event) override;
    void SignalExplorerMethod1(std::u16string_view first, std::u16string_view second) override;
    void SignalExplorerMethod4(std::u16string_view first, std::u16string_view second) override;
    void SignalExplorerMethod3(std::u16string_view first, std::u16string_view second) override;

    // IContainerServices
    bool OpenActiveXRequest(std::u16string_view functionCall) override;
    bool CloseActiveXRequest(std::u16string_view invokeId, bool decouple) override;
    bool LockDataSet() override;
    bool UnlockDataSet() override;
    com_ptr<IUnknown> GetDTMForSystemTag(std::u16string_view systemTag) override;
    bool ReleaseDTMForSystemTag(std::u16string_view systemTag) override;
    std::vector<std::u16string> GetLinkedDTMs(std::u16string_view systemTag,
                                              std::u16string_view channel) override;
    bool IsProtocolRequired(std::u16string_view systemTag, std::u16string_view protocolId) override;
    std::vector<std::u16string> GetChildren(std::u16string_view channelName) override;
    void DeleteChild(std::u16string_view channelName, std::u16string_view systemTag) override;
    std::u16string CreateChild(std::u16string_view channelName, std::u16string_view description) override;
    std::u16string UserDialog(std::u16string_view userMessage) override;

    com_ptr<IFdtCommunication> GetCommunication() override;
    com_ptr<IFdtContainer> GetContainer() const;
    // Another interface of the container; null: the frame doesn't offer it. Every other failure raises.
    template <class Interface>
    com_ptr<Interface> AskContainer() const {
        const com_ptr<IFdtContainer> container = GetContainer();
        com_ptr<Interface> offered;
        if (!container) return offered;
        const HRESULT hr = container->QueryInterface(Interface::iid, offered.Receive());
        if (hr != E_NOINTERFACE) CheckHresult(hr);
        return offered;
    }

    void Log(LogLevel level, const Location& location, std::u16string_view message,
             std::u16string_view detail = {}) const;

  private:
    // What the frame says to a question. Yes is only VARIANT_TRUE, from a call that went well.
    struct Reply {
        HRESULT hr = S_OK;
        VARIANT_BOOL value = VARIANT_FALSE;
        bool IsYes() const { return SUCCEEDED(hr) && value == VARIANT_TRUE; }
    };

    bool VerifyCondition(OutgoingCall call) const;
    // A part of the stored data set that the user interfaces show.
    template <class Value>
    void ChangeStored(std::atomic<Value>& value, Value newValue, std::u16string_view attribute,
                      std::u16string_view text);
    // Runs what tells the frame something, and logs when that fails.
    template <class Interface, class Call>
    void Tell(const Location& caller, std::u16string_view method, const Call& call) const;
    template <class Finished>
    void SignalTransferFinished(const Location& caller, std::u16string_view method, const Finished& finished,
                                std::u16string_view invokeId, bool success);
    template <class Method>
    void SignalExplorer(const Location& caller, const Method& method, std::u16string_view first,
                        std::u16string_view second);
    template <class Method>
    bool AskForDataSet(const Location& caller, OutgoingCall condition, const Method& method) const;
    com_ptr<IFdtTopology> GetTopology() const;  // raises InterfaceNotSupported
    std::u16string GetChannelPath(std::u16string_view channelName) const;

    IDTMBaseCallback& callback_;
    std::atomic<bool> isInitialized_ = false;
    std::shared_ptr<CMessageDecoupler> decoupler_;
    com_ptr<IChannelCollection> channels_;

    std::atomic<uint32_t> containerCookie_ = 0;  // in the interface table; 0: there is none
    std::atomic<uint32_t> communicationCookie_ = 0;
    SharedValue<std::u16string> systemTag_;
    SharedValue<std::u16string> schemaPath_;
    SharedValue<std::u16string> language_;

    std::mutex changeLock_;  // of the next two
    std::atomic<DataSetState> dataSetState_ = DataSetState::Default;
    std::atomic<bool> isModifiedInDevice_ = false;
    std::atomic<bool> isBusy_ = false;
    std::atomic<bool> isPrivateDialogEnabled_ = false;
    std::atomic<int32_t> borrowedDTMs_ = 0;  // got from the frame and not given back yet

    CWorkingThreads workingThreads_;
    CDTMStateMachine stateMachine_;
    std::unique_ptr<CFdtVersionExtenderBase> versionExtender_ =
        std::make_unique<CFdtVersionExtender_1_2>(*this);
    CDeviceType deviceType_;
    CInternalPersistenceAdapter persistenceAdapter_;
    CPersistenceManager persistenceManager_;
    CDTMParameterDocumentImpl parameterDocument_;
    CUIManager uiManager_;
    CFunctionManagerImpl functionManager_;
    CUserInfo userInfo_;
    CLinkedDTMList linkedDTMs_;
    COnlineStateObserver onlineStateObserver_{*this};
};
