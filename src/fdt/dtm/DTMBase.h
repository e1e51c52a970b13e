// The DTM as an object that a frame works with: the life cycle of every DTM, its documents, its stored data
// set and what its user interfaces need. A DTM for a certain device derives from it.
//
// The frame calls on the thread that has made the object. Each call is logged, checked against the DTM's
// state, and never raises: what goes wrong is logged, and the frame gets a negative or empty answer.
//
// Once it knows its frame, the DTM holds a reference to itself until the frame has had it released
// (PrepareToRelease), and each call one while it runs: the frame may drop its own at any time. Before that,
// nobody can have it released: one whose data set can't be loaded goes with the frame's last reference.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "contracts/Dtm.h"
#include "contracts/DtmServices.h"
#include "fdt/dtm/Channel.h"
#include "fdt/dtm/DTMBaseCallback.h"
#include "fdt/dtm/DTMBaseImpl.h"
#include "fdt/dtm/DTMOwner.h"
#include "foundation/DecoupledMessages.h"
#include "platform/com/Stream.h"

class CDTMInformationDocumentImpl;
class CXMLTagFilterBase;
class IChannelCommunicationHandler;
class IChannelTopologyHandler;

class CDTMBase
    : public ComObject<IDtm, IDtmActiveXInformation, IDTMBaseServices, IDtmInformation, IDtmParameter,
                       IFdtEvents, IPersistStreamInit, IDtmChannel, IDtmInformation2>,
      protected IDTMBaseCallback,
      protected IDTMOwner,
      private IDecoupledMessages {
  public:
    // Once, right after the construction. False: there won't be a DTM.
    virtual bool Initialize();

    // IDtm
    HRESULT Environment(BSTR systemTag, IFdtContainer* container, VARIANT_BOOL* result) final;
    HRESULT InitNew(BSTR deviceType, VARIANT_BOOL* result) final;
    HRESULT Config(BSTR userInformation, VARIANT_BOOL* result) final;
    HRESULT SetCommunication(IFdtCommunication* communication, VARIANT_BOOL* result) final;
    HRESULT PrepareToRelease(VARIANT_BOOL* result) final;
    HRESULT PrepareToReleaseCommunication(VARIANT_BOOL* result) final;
    HRESULT ReleaseCommunication(VARIANT_BOOL* result) final;
    HRESULT PrepareToDelete(VARIANT_BOOL* result) final;
    HRESULT SetLanguage(int32_t languageId, VARIANT_BOOL* result) final;
    HRESULT GetFunctions(BSTR operationState, BSTR* result) final;
    HRESULT InvokeFunctionRequest(BSTR invokeId, BSTR functionCall, VARIANT_BOOL* result) final;
    HRESULT PrivateDialogEnabled(VARIANT_BOOL enabled, VARIANT_BOOL* result) final;

    // IPersistStreamInit
    HRESULT GetClassID(GUID* classId) final;
    HRESULT IsDirty() final;
    HRESULT Load(IStream* stream) final;
    HRESULT Save(IStream* stream, int32_t clearDirty) final;
    HRESULT GetSizeMax(uint64_t* bytes) final;
    HRESULT InitNew() final;

    // Documents and channels
    HRESULT GetInformation(BSTR* result) final;
    HRESULT GetDeviceIdentificationInformation(BSTR deviceType, BSTR protocolId, BSTR* result) final;
    HRESULT GetParameters(BSTR parameterPath, BSTR* result) final;
    HRESULT SetParameters(BSTR parameterPath, BSTR parameters, VARIANT_BOOL* result) final;
    HRESULT GetChannels(IChannelCollection** result) final;
    HRESULT GetActiveXGuid(BSTR functionCall, BSTR* result) final;
    HRESULT GetActiveXProgId(BSTR functionCall, BSTR* result) final;

    // IFdtEvents
    HRESULT OnChildParameterChanged(BSTR systemTag) final;
    HRESULT OnParameterChanged(BSTR systemTag, BSTR parameter) final;
    HRESULT OnLockDataSet(BSTR systemTag, BSTR userName) final;
    HRESULT OnUnlockDataSet(BSTR systemTag, BSTR userName, VARIANT_BOOL* result) final;

    // IDTMBaseServices
    HRESULT CloseRequest(BSTR invokeId) final;
    HRESULT GetText(BSTR key, BSTR* text) final;
    HRESULT LockDataSet(VARIANT_BOOL* locked) final;
    HRESULT UnlockDataSet(VARIANT_BOOL* done) final;
    HRESULT GetVersionInfo(BSTR* version) final;
    HRESULT GetDTMInfo(BSTR* info) final;
    HRESULT GetItem(BSTR key, _variant_t* value) final;
    HRESULT SetItem(BSTR key, const _variant_t& value, VARIANT_BOOL* accepted) final;
    HRESULT RegisterActiveXControl(BSTR progId, BSTR invokeId, IDtmActiveXControl* control,
                                   VARIANT_BOOL lockDataSet, VARIANT_BOOL* locked) final;
    HRESULT UnregisterActiveXControl(BSTR invokeId, VARIANT_BOOL unlock, VARIANT_BOOL* done) final;

  protected:
    CDTMBase() = default;
    void FinalRelease() override { Terminate(); }

    CDTMBaseImpl& Frame() { return impl_; }
    const CDTMBaseImpl& Frame() const { return impl_; }

    // What a DTM for a certain device may add. Texts and documents may be empty.
    virtual void InitializeLogger() {}
    virtual void Callback_SetLanguage(std::u16string_view /*lcid*/) {}
    virtual GUID Callback_GetClassID() const { return {}; }
    virtual void FillInformationDocument(CDTMInformationDocumentImpl& /*document*/) {}
    virtual std::u16string Callback_GetDeviceIdentificationInformation(CDeviceType& /*deviceType*/,
                                                                       std::u16string_view /*protocolId*/) {
        return {};
    }
    // True: something has changed.
    virtual bool Callback_SetParameterDocument(const CDTMParameterDocumentImpl& /*document*/) {
        return false;
    }
    virtual _variant_t Callback_GetItem(std::u16string_view /*key*/) { return {}; }
    virtual bool Callback_SetItem(std::u16string_view /*key*/, const _variant_t& /*value*/) { return true; }

    // Each may refuse. With `completesLater`, the DTM itself tells the frame when it is ready.
    virtual bool OnSetCommunication() { return true; }
    virtual bool OnPrepareToReleaseCommunication(bool& /*completesLater*/) { return true; }
    virtual bool OnReleaseCommunication() { return true; }
    virtual bool OnPrepareToRelease() { return true; }
    virtual bool OnPrepareToDelete() { return true; }
    // What was sent to the ProgID reaches nobody any more, or another control that hasn't asked for it.
    virtual void OnControlClosed(std::u16string_view /*progId*/) {}

    bool IsDeviceTypeSupported(CDeviceType& /*deviceType*/) override { return false; }
    void OnInitNew(CDeviceType& /*deviceType*/) override {}
    void OnStatusChanged(StorageEvent /*event*/) override {}
    std::u16string GetDeviceTag() const override { return u"_tag_not_available"; }
    void FillParameterDocument(CDTMParameterDocumentImpl& /*document*/) override {}
    bool OnExecuteFunction(int32_t, std::u16string_view, bool& /*handled*/) override { return false; }
    void AdaptFunctionsDocument(const IXMLDOMDocument2Ptr&, OperationPhase) override {}

    // Makes one and gives it to the DTM, whose frame sees it from then on. The handlers may be null.
    com_ptr<IFdtChannel> AddChannel(std::u16string_view id, int32_t flags,
                                    IChannelCommunicationHandler* communication,
                                    IChannelTopologyHandler* topology, int32_t context);
    void ClearChannels();

    // The course of a call that isn't checked against the DTM's state. What the body raises is logged; false:
    // it raised.
    bool Run(const Location& entry, const std::function<void()>& body);

    // The course of a call of the frame; `result` is the failure's until the body says otherwise.
    HRESULT Answer(const Location& entry, std::optional<DTMCondition> condition, VARIANT_BOOL* result,
                   const std::function<bool()>& body);
    HRESULT AnswerText(const Location& entry, std::optional<DTMCondition> condition, BSTR* result,
                       const std::function<void(std::u16string& text)>& body);

    // IDTMOwner
    IDTMBaseCallback& GetCallback() override { return *this; }
    IDTMStatus& GetStatus() override { return impl_; }
    IDTMNotification& GetNotification() override { return impl_; }
    IContainerServices& GetContainerServices() override { return impl_; }
    CPersistenceManager& GetPersistenceManager() override { return impl_.GetPersistenceManager(); }
    CDeviceType& GetDeviceType() override { return impl_.GetDeviceType(); }
    com_ptr<IChannelCollection> GetChannelCollection() override { return impl_.GetChannelCollection(); }
    void LockPublishUnlockSequence() override;

  private:
    void Terminate();
    void OnMessage(uint32_t message, WPARAM wParam, LPARAM lParam) override;
    void AsynchronousReleaseDTM() override;

    HRESULT Persist(const Location& entry, std::optional<DTMCondition> condition,
                    const std::function<void()>& body);
    HRESULT Report(const Location& entry, const std::function<void()>& body);
    void RefuseWhileBusy(const Location& entry) const;
    void SignalError(uint16_t errorCode, const Location& entry);
    void AdaptToFrame(const Location& entry, std::u16string& xml,
                      void (CXMLTagFilterBase::*filter)(std::u16string& xml) const,
                      std::u16string_view logMessage = {}) const;

    CDTMBaseImpl impl_{*this};
    com_ptr<IUnknown> self_;  // until the DTM is released, once it knows its frame
    std::vector<com_ptr<CChannel>> channels_;
};
