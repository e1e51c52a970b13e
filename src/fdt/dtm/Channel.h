// A channel of the DTM, as the frame and the DTMs below it see it. It checks each call, keeps its own
// settings with the stored data set, and leaves the work to the two handlers of the DTM that has made it.
//
// As the frame may keep it longer than the DTM, the DTM calls Disconnect at its end. What goes wrong is
// logged, and the frame gets an empty or negative answer.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "contracts/FdtChannel.h"
#include "contracts/FdtCommunication.h"
#include "foundation/Location.h"
#include "foundation/XmlBuilder.h"

class CDTMProxy;
class CDtmDeviceList;
class IDTMOwner;
enum class DTMCondition;

// Serves the DTMs below the channel. The arguments are those of the interfaces in FdtCommunication.h and
// FdtChannel.h; `context` is the DTM's own.
class IChannelCommunicationHandler {
  public:
    virtual ~IChannelCommunicationHandler() = default;
    virtual void ConnectRequest(IFdtCommunicationEvents* events, BSTR invokeId, BSTR protocolId, BSTR request,
                                VARIANT_BOOL* result, int32_t context) = 0;
    virtual void DisconnectRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result, int32_t context) = 0;
    virtual void TransactionRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result, int32_t context) = 0;
    virtual void SubTopologyScanRequest(BSTR invokeId, VARIANT_BOOL* result, int32_t context) = 0;
    virtual void ScanRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result, int32_t context) = 0;
    virtual void CancelAction(BSTR invokeId, VARIANT_BOOL* result, int32_t context) = 0;
    virtual void Abort(BSTR request, int32_t context) = 0;
    virtual void SequenceBegin(BSTR sequence, VARIANT_BOOL* result, int32_t context) = 0;
    virtual void SequenceEnd(BSTR sequence, VARIANT_BOOL* result, int32_t context) = 0;
    virtual void SequenceStart(BSTR sequence, VARIANT_BOOL* result, int32_t context) = 0;
};

// Decides which DTMs may stand below the channel, and what their protocols set in it.
class IChannelTopologyHandler {
  public:
    virtual ~IChannelTopologyHandler() = default;
    // Empty: the channel answers itself. "UNSUPPORTED": there are none.
    virtual std::u16string GetChannelParameters(std::u16string_view channelId,
                                                std::u16string_view protocolId) = 0;
    virtual bool SetChannelParameters(std::u16string_view channelId, std::u16string_view protocolId,
                                      std::u16string_view parameters) = 0;
    virtual void OnChildChanged(std::u16string_view channelId, CDTMProxy& child, bool isAdded) = 0;
    virtual bool ValidateChild(std::u16string_view channelId, CDTMProxy& child, bool isAdding) = 0;
    virtual void SetChildrenAddresses(std::u16string_view channelId, CDtmDeviceList& devices) = 0;
};

namespace ChannelFlags {
inline constexpr int32_t Topology = 1;  // other DTMs may stand below it: every interface
inline constexpr int32_t Communication = 2;
inline constexpr int32_t Protection = 4;  // the frame may protect it, and give it a tag of its own
}  // namespace ChannelFlags

class CChannel final
    : public ComObject<IFdtChannel, IChannelConfiguration, IFdtChannelSubTopology, IFdtChannelSubTopology2,
                       IFdtCommunication, IFdtFunctionBlockData, IFdtChannelScan> {
  public:
    // Either handler may be null.
    CChannel(int32_t flags, IDTMOwner& owner, IChannelCommunicationHandler* communication,
             IChannelTopologyHandler* topology, int32_t context);
    void Disconnect();  // from the DTM, which ends

    HRESULT QueryInterface(const GUID& id, void** object) override;

    HRESULT SetParameterXML(BSTR parameters) override;
    HRESULT GetParameterXML(BSTR* result) override;
    HRESULT IsChannelProtected(VARIANT_BOOL* result) override;
    HRESULT GetCreationFlags(int32_t* result) override;
    HRESULT GetChannelId(BSTR* result) override;
    HRESULT SetChannelId(BSTR channelId) override;
    HRESULT GetChannelTag(BSTR* result) override;
    HRESULT SetChannelTag(BSTR tag) override;
    HRESULT GetSupportedProtocolsXML(BSTR* result) override;
    HRESULT AddSupportedProtocol(BSTR busCategory, BSTR busCategoryName) override;

    HRESULT GetChannelPath(BSTR* result) override;
    HRESULT GetChannelParameters(BSTR parameterPath, BSTR protocolId, BSTR* result) override;
    HRESULT SetChannelParameters(BSTR parameterPath, BSTR protocolId, BSTR parameters,
                                 VARIANT_BOOL* result) override;

    HRESULT ScanRequest(BSTR invokeId, VARIANT_BOOL* result) override;
    HRESULT ValidateAddChild(BSTR systemTag, VARIANT_BOOL* result) override;
    HRESULT ValidateRemoveChild(BSTR systemTag, VARIANT_BOOL* result) override;
    HRESULT OnAddChild(BSTR systemTag) override;
    HRESULT OnRemoveChild(BSTR systemTag) override;
    HRESULT SetChildrenAddresses(BSTR deviceList, BSTR* result) override;

    HRESULT Abort(BSTR request) override;
    HRESULT ConnectRequest(IFdtCommunicationEvents* events, BSTR invokeId, BSTR protocolId, BSTR request,
                           VARIANT_BOOL* result) override;
    HRESULT DisconnectRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result) override;
    HRESULT TransactionRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result) override;
    HRESULT GetSupportedProtocols(BSTR* result) override;
    HRESULT SequenceBegin(BSTR sequence, VARIANT_BOOL* result) override;
    HRESULT SequenceStart(BSTR sequence, VARIANT_BOOL* result) override;
    HRESULT SequenceEnd(BSTR sequence, VARIANT_BOOL* result) override;

    HRESULT SetFailSafeData(BSTR failSafeData, VARIANT_BOOL* result) override;
    HRESULT GetFailSafeData(BSTR parameterPath, BSTR* result) override;

    HRESULT ScanRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result) override;
    HRESULT CancelAction(BSTR invokeId, VARIANT_BOOL* result) override;

  private:
    IDTMOwner& Owner() const;
    IChannelCommunicationHandler& Communication() const;
    bool Guard(const Location& caller, const std::function<void()>& body) const;
    // How every call of the frame goes. The result stays empty or negative unless the body says otherwise.
    HRESULT Serve(const Location& caller, DTMCondition condition, const std::function<void()>& body) const;
    HRESULT Answer(const Location& caller, DTMCondition condition, VARIANT_BOOL* result,
                   const std::function<void()>& body) const;
    HRESULT AnswerText(const Location& caller, DTMCondition condition, BSTR* result,
                       const std::function<std::u16string()>& body) const;

    std::u16string GetProperty(std::u16string_view name) const;
    void SetProperty(std::u16string_view name, std::u16string_view value);
    void StoreProperties(const IXMLDOMDocument2Ptr& parameters);
    void FillParameters(const IXMLDOMDocument2Ptr& parameters, bool tagOnly) const;
    bool IsProtocolSupported(std::u16string_view protocolId) const;
    HRESULT TellOfChild(const Location& caller, DTMCondition condition, BSTR systemTag, bool isAdded);

    const int32_t flags_;
    IDTMOwner* owner_;  // null: the DTM has ended, and the handlers with it
    IChannelCommunicationHandler* communication_;
    IChannelTopologyHandler* topology_;
    const int32_t context_;
    std::u16string id_;
    IXMLDOMDocument2Ptr parameters_;
    const CXmlBuilder protocols_;
};
