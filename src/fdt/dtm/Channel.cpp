/*
 * Puts one channel of the DTM behind the COM interfaces that the frame and other DTMs call. Calls
 * from outside go through Answer, AnswerText or Serve, which preset the result, check that the
 * DTM's state allows the call, run the body and log what it raises. Work on communication and on
 * child DTMs is passed to the two handlers given at construction. Tag, protection and frame tag
 * live in the repository of the owner under the channel's id, so SetChannelId must come before
 * parameters are set or read. After Disconnect the object can still be called, but has nobody to
 * turn to.
 */
#include "fdt/dtm/Channel.h"

#include "fdt/documents/DTMParameterDocument.h"
#include "fdt/dtm/DTMOwner.h"
#include "fdt/dtm/DTMProxy.h"
#include "fdt/dtm/DTMStatus.h"
#include "fdt/dtm/DtmDeviceList.h"
#include "fdt/dtm/PersistenceManager.h"
#include "foundation/Conversions.h"
#include "foundation/DTMNotification.h"
#include "foundation/Guards.h"
#include "foundation/Logger.h"
#include "foundation/StringUtilities.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

namespace {

// What a channel has until the DTM gives it parameters. CHANNEL_ID and CHANNEL_TAG are overwritten
// by SetChannelId and FillParameters.
constexpr std::u16string_view kParameterTemplate =
    u"<?xml version='1.0'?>"
    u"<FDT xmlns='x-schema:FDTBasicChannelParameterSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
    u"<FDTChannelType><fdt:VersionInformation name=''/></FDTChannelType>"
    u"<FDTBasicChannel fdt:tag='CHANNEL_TAG' fdt:id='CHANNEL_ID'/></FDT>";
constexpr std::u16string_view kFailSafeData =
    u"<?xml version='1.0'?>"
    u"<FDT xmlns='x-schema:FDTFailSafeDataSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'/>";

// The star stands for whatever element is below FDT, so the same path works for parameters whose
// channel element has another name than FDTBasicChannel.
constexpr std::u16string_view kId = u"/FDT/*/@fdt:id";

// What the stored data set keeps of a channel, and where its parameters have it.
struct Property {
    std::u16string_view name;
    std::u16string_view xpath;
};
constexpr Property kTag{u"tag", u"/FDT/*/@fdt:tag"};
constexpr Property kProtection{u"protectedByChannelAssignment", u"/FDT/*/@protectedByChannelAssignment"};
constexpr Property kFrameTag{u"frameApplicationTag", u"//@frameApplicationTag"};

constexpr HRESULT ResultOf(uint16_t errorCode) {
    // Sets the error code into the low 16 bits of a failure code: 0x0201 becomes 0x80040201. The
    // top bit makes FAILED true for it.
    return Hresult(0x80040000u | errorCode);
}

std::u16string Read(const IXMLDOMNodePtr& document, std::u16string_view xpath) {
    return CXMLUtilities::GetNodeValue(document, xpath, false);
}

// Returns the argument itself, which lets a load and the check stand in one expression. A caller
// that passes a temporary must copy the result at once, as both do here.
const IXMLDOMDocument2Ptr& CheckTag(const IXMLDOMDocument2Ptr& parameters) {
    std::u16string tag = Read(parameters, kTag.xpath);
    if (CStringUtilities::Contains(tag, u"/"))  // it would end the name in a path
        throw CBaseException(u"CChannel::ValidateChannelParameters", ErrorCode::InvalidTag, std::move(tag));
    return parameters;
}

}  // namespace

// protocols_ ends up at the BusCategories element. AddSupportedProtocol adds below it, and its
// first child tells whether there is a protocol at all.
CChannel::CChannel(int32_t flags, IDTMOwner& owner, IChannelCommunicationHandler* communication,
                   IChannelTopologyHandler* topology, int32_t context)
    : flags_(flags),
      owner_(&owner),
      communication_(communication),
      topology_(topology),
      context_(context),
      parameters_(LoadXml(kParameterTemplate)),
      protocols_(
          CXmlBuilder::FdtDocument(u"x-schema:DTMProtocolsSchema.xml").AddElement(u"fdt:BusCategories")) {}

// COM clients may hold the channel longer than its owner lives. From here on Owner and
// Communication raise NotInitialized instead of following a dead pointer, and topology_ is tested
// for null where it is used.
void CChannel::Disconnect() {
    owner_ = nullptr;
    communication_ = nullptr;
    topology_ = nullptr;
}

// The creation flags decide which interfaces the channel admits to. One of the needed flags is
// enough: Topology alone opens the communication interfaces, too, while Communication alone
// doesn't open those for the topology. An id that needs no flag goes straight to ComObject.
HRESULT CChannel::QueryInterface(const GUID& id, void** object) {
    const bool isForCommunication = id == IFdtCommunication::iid || id == IFdtFunctionBlockData::iid;
    const bool isForTopology =
        id == IFdtChannelSubTopology::iid || id == IFdtChannelSubTopology2::iid || id == IFdtChannelScan::iid;
    const int32_t needed = isForCommunication ? ChannelFlags::Topology | ChannelFlags::Communication
                           : isForTopology    ? ChannelFlags::Topology
                                              : 0;
    if (needed == 0 || (flags_ & needed)) return ComObject::QueryInterface(id, object);
    if (!object) return E_POINTER;
    *object = nullptr;
    return E_NOINTERFACE;
}

// ---- the course of a call

IDTMOwner& CChannel::Owner() const {
    if (!owner_) throw CBaseException(u"CChannel::Owner", ErrorCode::NotInitialized);
    return *owner_;
}

IChannelCommunicationHandler& CChannel::Communication() const {
    if (!communication_) throw CBaseException(u"CChannel::Communication", ErrorCode::NotInitialized);
    return *communication_;
}

bool CChannel::Guard(const Location& caller, const std::function<void()>& body) const {
    // Gives true when the body ran to its end without raising. The device tag is empty after
    // Disconnect, so that an error can still be logged then.
    return LogErrors(owner_ ? owner_->GetStatus().GetDeviceTag() : std::u16string(), caller, body);
}

HRESULT CChannel::Serve(const Location& caller, DTMCondition condition,
                        const std::function<void()>& body) const {
    // The condition is checked inside the guard, so a call in the wrong state is logged like any
    // other error and the body doesn't run. The HRESULT is S_OK either way; callers learn of a
    // failure from the preset result.
    Guard(caller, [&] {
        Owner().GetStatus().VerifyCondition(condition);
        body();
    });
    return S_OK;
}

HRESULT CChannel::Answer(const Location& caller, DTMCondition condition, VARIANT_BOOL* result,
                         const std::function<void()>& body) const {
    // The result is FALSE before the checks begin. A body only has to set TRUE on success;
    // whatever raises before that leaves the refusal in place.
    if (!result) return E_POINTER;
    *result = VARIANT_FALSE;
    return Serve(caller, condition, body);
}

HRESULT CChannel::AnswerText(const Location& caller, DTMCondition condition, BSTR* result,
                             const std::function<std::u16string()>& body) const {
    if (!result) return E_POINTER;
    *result = nullptr;
    // The text is built completely before the result is set, so an error leaves null. Detach
    // passes the string to the caller, who has to free it.
    return Serve(caller, condition, [&] { *result = _bstr_t(body()).Detach(); });
}

// ---- what the stored data set keeps

std::u16string CChannel::GetProperty(std::u16string_view name) const {
    // The id is part of the key: for the channel CH1 the tag is kept under
    // ChannelProperty::CH1::tag.
    return Owner()
        .GetPersistenceManager()
        .GetRepository()
        .GetItem(u"ChannelProperty::" + id_ + u"::" + std::u16string(name))
        .ToText();
}

void CChannel::SetProperty(std::u16string_view name, std::u16string_view value) {
    Owner().GetPersistenceManager().GetRepository().SetItem(
        u"ChannelProperty::" + id_ + u"::" + std::u16string(name), value);
}

void CChannel::StoreProperties(const IXMLDOMDocument2Ptr& parameters) {
    const bool hasProtection = flags_ & ChannelFlags::Protection;
    // Raises for anything but a truth value: before something is stored.
    const bool isProtected = hasProtection && CConversions::to_bool(Read(parameters, kProtection.xpath));
    // A channel without the Protection flag keeps its tag only. With it, the truth value is stored
    // as 1 or 0, however the document wrote it.
    SetProperty(kTag.name, Read(parameters, kTag.xpath));
    if (!hasProtection) return;
    SetProperty(kProtection.name, isProtected ? u"1" : u"0");
    const std::u16string frameTag = Read(parameters, kFrameTag.xpath);
    // An empty frame tag doesn't erase the one stored earlier.
    if (!frameTag.empty()) SetProperty(kFrameTag.name, frameTag);
}

void CChannel::FillParameters(const IXMLDOMDocument2Ptr& parameters, bool tagOnly) const {
    CXMLUtilities::SetNodeValue(parameters, kId, id_);
    // The stored tag wins over the one in the document, because SetChannelTag and
    // SetChannelParameters change the repository and not parameters_.
    CXMLUtilities::SetNodeValue(parameters, kTag.xpath, GetProperty(kTag.name));
    if (tagOnly || !(flags_ & ChannelFlags::Protection)) return;
    // Each property has its own guard, so when one can't be written, the other still is.
    for (const Property& property : {kProtection, kFrameTag})
        static_cast<void>(HoldErrors(u"CChannel::FillParameters", [&] {  // a missing one isn't told
            CXMLUtilities::SetNodeValue(parameters, property.xpath, GetProperty(property.name));
        }));
}

// ---- how the DTM sets it up

HRESULT CChannel::SetParameterXML(BSTR parameters) {
    // Without an id there is no key under which the properties could be stored.
    if (id_.empty()) return ResultOf(ErrorCode::NotInitialized);
    VARIANT_BOOL isProtected = VARIANT_FALSE;
    IsChannelProtected(&isProtected);
    // Protection only stops the DTM's own changes through this method. SetChannelParameters
    // doesn't ask for it, so the frame can still change the parameters and lift the protection.
    if (isProtected == VARIANT_TRUE) return ResultOf(ErrorCode::ChannelProtected);
    const bool isTaken = Guard(u"CChannel::SetParameterXML", [&] {
        const IXMLDOMDocument2Ptr document = CheckTag(LoadXml(TextOf(parameters)));
        StoreProperties(document);
        // Taken over last: when the XML, the tag or the storing raises, the channel keeps its
        // former parameters.
        parameters_ = document;
    });
    return isTaken ? S_OK : ResultOf(ErrorCode::InvalidXml);
}

HRESULT CChannel::GetParameterXML(BSTR* result) {
    if (!result) return E_POINTER;
    *result = nullptr;
    if (id_.empty()) return ResultOf(ErrorCode::NotInitialized);
    Guard(u"CChannel::GetParameterXML", [&] {
        // Brings the kept document up to date with the repository before its text is handed out.
        FillParameters(parameters_, false);
        *result = _bstr_t(parameters_->xml()).Detach();
    });
    return S_OK;
}

HRESULT CChannel::IsChannelProtected(VARIANT_BOOL* result) {
    if (!result) return E_POINTER;
    *result = VARIANT_FALSE;
    // A channel without the flag is never protected. A stored value that can't be read counts as
    // not protected, since the result is already FALSE.
    if (flags_ & ChannelFlags::Protection)
        Guard(u"CChannel::IsChannelProtected", [&] {
            if (CConversions::to_bool(GetProperty(kProtection.name))) *result = VARIANT_TRUE;
        });
    return S_OK;
}

HRESULT CChannel::GetCreationFlags(int32_t* result) {
    if (!result) return E_POINTER;
    *result = flags_;
    return S_OK;
}

HRESULT CChannel::GetChannelId(BSTR* result) {
    if (!result) return E_POINTER;
    *result = _bstr_t(id_).Detach();
    return S_OK;
}

HRESULT CChannel::SetChannelId(BSTR channelId) {
    const Location here = u"CChannel::SetChannelId";
    const std::u16string_view id = TextOf(channelId);
    // Setting the same id again is allowed and does nothing, not even a log entry.
    if (id == id_) return S_OK;
    Guard(here, [&] {
        // The first id stays for good, because the stored properties are filed under it. A
        // different one is only logged, and the caller still gets S_OK.
        if (!id_.empty()) {
            GetLogger()->Log(LogLevel::Warning, Owner().GetStatus().GetDeviceTag(), here.Text(),
                             u"Channel ID ignored. Already set!", u"");
            return;
        }
        // Must be set before StoreProperties, which builds its keys from it.
        id_ = id;
        CXMLUtilities::SetNodeValue(parameters_, kId, id_);
        StoreProperties(parameters_);
    });
    return S_OK;
}

HRESULT CChannel::GetChannelTag(BSTR* result) {
    if (!result) return E_POINTER;
    *result = nullptr;
    Guard(u"CChannel::GetChannelTag", [&] { *result = _bstr_t(GetProperty(kTag.name)).Detach(); });
    return S_OK;
}

HRESULT CChannel::SetChannelTag(BSTR tag) {
    Guard(u"CChannel::SetChannelTag", [&] { SetProperty(kTag.name, TextOf(tag)); });
    return S_OK;
}

HRESULT CChannel::GetSupportedProtocolsXML(BSTR* result) {
    const Location here = u"CChannel::GetSupportedProtocolsXML";
    if (!result) return E_POINTER;
    *result = nullptr;
    // No BusCategory has been added yet, so there is nothing to hand out.
    if (!protocols_.GetElement()->firstChild()) return ResultOf(ErrorCode::NotInitialized);
    Guard(here, [&] {
        const std::u16string xml = protocols_.GetXML();
        *result = _bstr_t(xml).Detach();
        GetXMLLoader()->Validate(here.Text(), xml, true);  // told, but no reason to keep it back
    });
    return S_OK;
}

HRESULT CChannel::AddSupportedProtocol(BSTR busCategory, BSTR busCategoryName) {
    Guard(u"CChannel::AddSupportedProtocol", [&] {
        // The second AddElement goes below the new BusCategory. Its communication type says that
        // the channel offers the protocol, whereas ValidateAddChild looks for the ones a child
        // requires.
        protocols_
            .AddElement(u"fdt:BusCategory", {{u"busCategory", TextOf(busCategory)},
                                             {u"busCategoryName", TextOf(busCategoryName)}})
            .AddElement(u"fdt:CommunicationTypeEntry", {{u"communicationType", u"supported"}});
    });
    return S_OK;
}

bool CChannel::IsProtocolSupported(std::u16string_view protocolId) const {
    // Looks only at the direct children of BusCategories, one for each AddSupportedProtocol.
    const IXMLDOMNodeListPtr ids = protocols_.GetElement()->selectNodes(u"fdt:BusCategory/@busCategory");
    while (const IXMLDOMNodePtr id = ids->nextNode())
        if (CStringUtilities::IsEqual(id->text(), protocolId, true)) return true;
    return false;
}

// ---- IFdtChannel

HRESULT CChannel::GetChannelPath(BSTR* result) {
    // A system tag A1 and the id CH1 give A1/CH1.
    return AnswerText(u"CChannel::GetChannelPath", DTMCondition::Channel, result,
                      [&] { return JoinWithSlash(Owner().GetStatus().GetSystemTag(), id_); });
}

HRESULT CChannel::GetChannelParameters(BSTR, BSTR protocolId, BSTR* result) {
    const Location here = u"CChannel::GetChannelParameters";
    return AnswerText(here, DTMCondition::Channel, result, [&]() -> std::u16string {
        const std::u16string_view protocol = TextOf(protocolId);
        // The topology handler is asked first. UNSUPPORTED gives the frame an empty text, any
        // other text goes out as it is, and an empty one means that the channel answers by itself.
        const std::u16string special =
            topology_ ? topology_->GetChannelParameters(id_, protocol) : std::u16string();
        if (CStringUtilities::IsEqual(special, u"UNSUPPORTED", true)) return {};
        if (!special.empty()) return special;
        if (IsProtocolSupported(protocol)) {
            _bstr_t own;
            GetParameterXML(own.GetAddress());
            return own.str();
        }
        GetLogger()->Log(LogLevel::Warning, Owner().GetStatus().GetDeviceTag(), here.Text(),
                         u"Protocol is not supported. Did you forget to call AddSupportedProtocol()?",
                         protocol);
        // For a foreign protocol the frame still gets a basic document, with id and tag only. It
        // starts from the template, so nothing of the channel's own parameters gets into it.
        const IXMLDOMDocument2Ptr basic = LoadXml(kParameterTemplate);
        FillParameters(basic, true);
        return basic->xml();
    });
}

HRESULT CChannel::SetChannelParameters(BSTR, BSTR protocolId, BSTR parameters, VARIANT_BOOL* result) {
    const Location here = u"CChannel::SetChannelParameters";
    const HRESULT hr = Answer(here, DTMCondition::Channel, result, [&] {
        // Lives until the end of the body, so the checks, the storing and the publishing happen
        // under one lock.
        const CDataSetLock lock(Owner().GetPersistenceManager());
        if (!lock) throw CBaseException(here, ErrorCode::LockRefused);
        const std::u16string_view xml = TextOf(parameters), protocol = TextOf(protocolId);
        const IXMLDOMDocument2Ptr document = CheckTag(LoadValidXml(xml));
        // Parameters of another channel would otherwise be stored under the id of this one.
        if (Read(document, kId) != id_)
            throw CBaseException(u"CChannel::ValidateChannelParameters", ErrorCode::InvalidXml);
        if (!IsProtocolSupported(protocol))
            throw CBaseException(here, ErrorCode::ProtocolNotSupported, std::u16string(protocol));
        // The handler has the last word. It is asked after the channel's own checks and before
        // anything is stored, so its refusal leaves the repository unchanged.
        if (topology_ && !topology_->SetChannelParameters(id_, protocol, xml))
            throw CBaseException(here, ErrorCode::ChannelParametersNotAccepted);
        StoreProperties(document);
        Owner().LockPublishUnlockSequence();
        *result = VARIANT_TRUE;
    });
    // Serve gives S_OK even when the body raised, so the result tells of the refusal. The HRESULT
    // is tested first because it is a failure when result is null. After Disconnect there is no
    // one to notify.
    if (SUCCEEDED(hr) && *result != VARIANT_TRUE && owner_)
        owner_->GetNotification().SignalError(
            CBaseException(here, ErrorCode::ChannelParametersNotAccepted).GetMessage());
    return hr;
}

// ---- the DTMs below it

HRESULT CChannel::ValidateAddChild(BSTR systemTag, VARIANT_BOOL* result) {
    // The child is accepted when the channel serves at least one protocol that it requires and the
    // topology handler agrees. If the child requires A and B and the channel supports only B, the
    // first part is met. A category that is merely marked as supported by the child doesn't count.
    const Location here = u"CChannel::ValidateAddChild";
    return Answer(here, DTMCondition::ValidateAddChild, result, [&] {
        CDTMProxy child(Owner().GetContainerServices(), TextOf(systemTag));
        CDTMParameterDocumentImpl document;
        child.GetBusInformation(document);
        // A bus category that doesn't say how the DTM uses it is required, too.
        const IXMLDOMNodeListPtr required = document.GetDocument()->selectNodes(
            u"//fdt:DtmDeviceType/fdt:BusCategories/fdt:BusCategory[not(fdt:CommunicationTypeEntry)]"
            u"/@busCategory"
            u"|//fdt:DtmDeviceType/fdt:BusCategories/fdt:BusCategory"
            u"[fdt:CommunicationTypeEntry/@communicationType='required']/@busCategory");
        // Walks the list to its first match and doesn't rewind it, so it can be asked only once.
        const auto isServed = [&] {
            while (const IXMLDOMNodePtr busCategory = required->nextNode())
                if (IsProtocolSupported(busCategory->text())) return true;
            return false;
        };
        if (!isServed()) throw CBaseException(here, ErrorCode::ProtocolNotSupported);
        // Without a topology handler the result stays FALSE and no error is logged.
        if (topology_ && topology_->ValidateChild(id_, child, true)) *result = VARIANT_TRUE;
    });
}

HRESULT CChannel::ValidateRemoveChild(BSTR systemTag, VARIANT_BOOL* result) {
    return Answer(u"CChannel::ValidateRemoveChild", DTMCondition::ValidateRemoveChild, result, [&] {
        CDTMProxy child(Owner().GetContainerServices(), TextOf(systemTag));
        // No protocol check is needed for leaving; the handler alone decides, told by the last
        // argument that this is a removal.
        if (topology_ && topology_->ValidateChild(id_, child, false)) *result = VARIANT_TRUE;
    });
}

HRESULT CChannel::TellOfChild(const Location& caller, DTMCondition condition, BSTR systemTag, bool isAdded) {
    // Adding and removing share this path and differ in the condition and in the flag for the
    // handler. Without a handler the state is still checked, but nobody is told.
    return Serve(caller, condition, [&] {
        CDTMProxy child(Owner().GetContainerServices(), TextOf(systemTag));
        if (topology_) topology_->OnChildChanged(id_, child, isAdded);
    });
}

HRESULT CChannel::OnAddChild(BSTR systemTag) {
    return TellOfChild(u"CChannel::OnAddChild", DTMCondition::AddChild, systemTag, true);
}

HRESULT CChannel::OnRemoveChild(BSTR systemTag) {
    return TellOfChild(u"CChannel::OnRemoveChild", DTMCondition::RemoveChild, systemTag, false);
}

HRESULT CChannel::SetChildrenAddresses(BSTR deviceList, BSTR* result) {
    const Location here = u"CChannel::SetChildrenAdresses";
    return AnswerText(here, DTMCondition::SetChildrenAddresses, result, [&] {
        // Here a missing handler is an error, since only the handler can give the addresses.
        if (!topology_) throw CBaseException(here, ErrorCode::NotInitialized);
        CDtmDeviceList devices;
        devices.LoadXML(TextOf(deviceList));
        // The list goes in as the frame sent it and is changed by the handler; its text afterwards
        // is the answer.
        topology_->SetChildrenAddresses(id_, devices);
        std::u16string xml = devices.GetXML();
        GetXMLLoader()->Validate(u"CChannel::SetChildrenAdresses", xml, true);
        return xml;
    });
}

// ---- requests that the DTM's handler serves

HRESULT CChannel::ScanRequest(BSTR invokeId, VARIANT_BOOL* result) {
    // The handler gets the result pointer itself, preset to FALSE, and has to set TRUE when it
    // takes the request. context_ is the number from the constructor, passed on unchanged, so that
    // one handler can serve several channels. The requests below work the same way.
    return Answer(u"CChannel::ScanRequest", DTMCondition::ScanSubTopology, result,
                  [&] { Communication().SubTopologyScanRequest(invokeId, result, context_); });
}

HRESULT CChannel::ScanRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result) {
    return Answer(u"CChannel::ScanRequest", DTMCondition::ScanRequest, result,
                  [&] { Communication().ScanRequest(invokeId, request, result, context_); });
}

HRESULT CChannel::CancelAction(BSTR invokeId, VARIANT_BOOL* result) {
    return Answer(u"CChannel::CancelAction", DTMCondition::CancelScan, result,
                  [&] { Communication().CancelAction(invokeId, result, context_); });
}

HRESULT CChannel::Abort(BSTR request) {
    // There is no result to preset, so a failure shows in the log only.
    return Serve(u"CChannel::Abort", DTMCondition::Abort, [&] { Communication().Abort(request, context_); });
}

HRESULT CChannel::ConnectRequest(IFdtCommunicationEvents* events, BSTR invokeId, BSTR protocolId,
                                 BSTR request, VARIANT_BOOL* result) {
    const Location here = u"CChannel::ConnectRequest";
    return Answer(here, DTMCondition::ConnectRequest, result, [&] {
        // Fetched before the protocol is checked, so a channel without a handler reports
        // NotInitialized whatever protocol was asked for.
        IChannelCommunicationHandler& handler = Communication();
        const std::u16string_view protocol = TextOf(protocolId);
        // Only the connect request names a protocol, so this is the one place where a request is
        // checked for it.
        if (!IsProtocolSupported(protocol))
            throw CBaseException(here, ErrorCode::ProtocolNotSupported, std::u16string(protocol));
        handler.ConnectRequest(events, invokeId, protocolId, request, result, context_);
    });
}

HRESULT CChannel::DisconnectRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result) {
    return Answer(u"CChannel::DisconnectRequest", DTMCondition::DisconnectRequest, result,
                  [&] { Communication().DisconnectRequest(invokeId, request, result, context_); });
}

HRESULT CChannel::TransactionRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result) {
    return Answer(u"CChannel::TransactionRequest", DTMCondition::TransactionRequest, result,
                  [&] { Communication().TransactionRequest(invokeId, request, result, context_); });
}

HRESULT CChannel::SequenceBegin(BSTR sequence, VARIANT_BOOL* result) {
    return Answer(u"CChannel::SequenceBegin", DTMCondition::SequenceBegin, result,
                  [&] { Communication().SequenceBegin(sequence, result, context_); });
}

HRESULT CChannel::SequenceStart(BSTR sequence, VARIANT_BOOL* result) {
    return Answer(u"CChannel::SequenceStart", DTMCondition::SequenceStart, result,
                  [&] { Communication().SequenceStart(sequence, result, context_); });
}

HRESULT CChannel::SequenceEnd(BSTR sequence, VARIANT_BOOL* result) {
    return Answer(u"CChannel::SequenceEnd", DTMCondition::SequenceEnd, result,
                  [&] { Communication().SequenceEnd(sequence, result, context_); });
}

HRESULT CChannel::GetSupportedProtocols(BSTR* result) {
    return AnswerText(u"CChannel::GetSupportedProtocols", DTMCondition::GetSupportedProtocols, result, [&] {
        _bstr_t protocols;
        // Its HRESULT isn't passed on: with no protocol added, the frame still gets S_OK from
        // here.
        GetSupportedProtocolsXML(protocols.GetAddress());
        return protocols.str();
    });
}

// ---- values of function blocks, which it has none of

HRESULT CChannel::SetFailSafeData(BSTR, VARIANT_BOOL* result) {
    // The empty body leaves the result at FALSE, so data is refused, while a wrong state is still
    // logged.
    return Answer(u"CChannel::SetFailSafeData", DTMCondition::FunctionBlockData, result, [] {});
}

HRESULT CChannel::GetFailSafeData(BSTR, BSTR* result) {
    // The answer is a document with nothing below its root, the same for each request.
    return AnswerText(u"CChannel::GetFailSafeData", DTMCondition::FunctionBlockData, result,
                      [] { return std::u16string(kFailSafeData); });
}
