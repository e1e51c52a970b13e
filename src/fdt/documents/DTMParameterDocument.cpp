/*
 * Keeps the parameter document as an XML tree and refreshes it from the owner on request.
 * Initialize loads a given text or the template; GetParameters then overwrites tag, states, device
 * type and channel references with the owner's present data and returns the text, while GetXML
 * returns the tree without a refresh. Filling replaces old elements instead of adding to them, so
 * it can be repeated. The owner is kept as a plain pointer and must outlive its use here.
 */
#include "fdt/documents/DTMParameterDocument.h"

#include <optional>
#include <set>

#include "fdt/HART/BusInformation.h"
#include "fdt/documents/DeviceType.h"
#include "fdt/dtm/DTMBaseCallback.h"
#include "fdt/dtm/DTMOwner.h"
#include "fdt/dtm/DTMStatus.h"
#include "fdt/dtm/PersistenceManager.h"
#include "foundation/Conversions.h"
#include "foundation/Guards.h"
#include "foundation/Logger.h"
#include "foundation/StringUtilities.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "foundation/XmlBuilder.h"

namespace {

// The tag and both states are present from the start because their setters address them as
// existing attribute nodes. modifiedInDevice is missing here, and its setter therefore names the
// element and the attribute separately.
constexpr std::u16string_view kTemplate =
    u"<?xml version='1.0' ?>"
    u"<FDT xmlns='x-schema:DTMParameterSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'"
    u" fdt:storageState='persistent' fdt:dataSetState='default'>"
    u"<fdt:DtmDeviceType/><DtmDevice fdt:tag=''/></FDT>";

// By the bits of a channel's creation flags.
constexpr std::u16string_view kChannelModes[] = {u"communication", u"moduleSlot", u"processValue"};

// What a channel says about itself goes into the reference to it. One without protocols says nothing.
void DescribeChannel(const com_ptr<IFdtChannel>& channel, const CXmlBuilder& reference) {
    // The interface is optional for a channel. Without it the reference carries nothing but its
    // idref.
    const auto configuration = channel.As<IChannelConfiguration>();
    if (!configuration) return;
    int32_t flags = 0;
    CheckHresult(configuration->GetCreationFlags(&flags));
    _bstr_t protocols;
    configuration->GetSupportedProtocolsXML(protocols.GetAddress());
    if (protocols.length() == 0) return;

    const CXmlBuilder information = reference.AddElement(u"fdt:ChannelInformation");
    const IXMLDOMNodeListPtr found = LoadValidXml(protocols.view())->selectNodes(u"//fdt:BusCategory");
    if (found->length() > 0) {
        const CXmlBuilder list = information.AddElement(u"fdt:BusCategories");
        while (const IXMLDOMNodePtr busCategory = found->nextNode())
            list.AddElement(u"fdt:BusCategory",
                            {{u"busCategory",
                              CXMLUtilities::GetAttributeValue(busCategory, u"", u"busCategory", false)}});
    }
    const CXmlBuilder modes = information.AddElement(u"fdt:ChannelModes");
    // Bit i stands for entry i of kChannelModes. Flags of 5, binary 101, give communication and
    // processValue; bits above the third are ignored.
    for (size_t i = 0; i < std::size(kChannelModes); ++i)
        if (flags >> i & 1) modes.AddElement(u"fdt:ChannelMode", {{u"channelMode", kChannelModes[i]}});
}

}  // namespace

void CDTMParameterDocumentImpl::Initialize(IDTMOwner* owner, std::u16string_view xml) {
    owner_ = owner;
    LoadTemplate(xml.empty() ? kTemplate : xml);
}

std::u16string CDTMParameterDocumentImpl::GetParameters() {
    return RethrowErrors(u"CDTMParameterDocumentImpl::GetParameters", [&] {
        // Without an owner there is nothing to refresh from, and the loaded document is returned
        // as it stands.
        if (owner_) Fill();
        return GetXML();
    });
}

std::u16string CDTMParameterDocumentImpl::GetXML() const {
    return document_ ? document_->xml() : std::u16string();
}

void CDTMParameterDocumentImpl::Fill() {
    const Location here = u"CDTMParameterDocumentImpl::FillTemplate";
    GetLogger()->Log(LogLevel::LibraryTrace, u"", here.Text(), u"", u"");
    if (!document_) throw CBaseException(here, ErrorCode::NotInitialized);
    const IDTMStatus& status = owner_->GetStatus();
    SetTag(owner_->GetCallback().GetDeviceTag());
    CXMLUtilities::SetNodeValue(document_, u"//FDT/@fdt:storageState",
                                owner_->GetPersistenceManager().IsDirty() ? u"transient" : u"persistent");
    SetDataSetState(status.GetDataSetState());
    FillDeviceType();
    FillChannels();
    if (status.GetFdtVersion() >= FdtVersion::Fdt_1_2_1) SetModifiedInDevice(status.IsModifiedInDevice());
    // Comes last, so the callback finds a document that is already filled, and what it writes
    // isn't overwritten by the steps above.
    owner_->GetCallback().FillParameterDocument(*this);
}

void CDTMParameterDocumentImpl::FillDeviceType() {
    // The old element goes first, be it the empty one of the template or that of an earlier fill;
    // otherwise each refresh would add another. GetNode supplies a clone, so the owner keeps its
    // own element.
    if (const IXMLDOMNodePtr old = document_->selectSingleNode(u"//fdt:DtmDeviceType"))
        CXMLUtilities::RemoveXMLElement(old);
    CXMLUtilities::AppendChildAt(document_, u"//FDT", owner_->GetDeviceType().GetNode(), false, true);
}

void CDTMParameterDocumentImpl::FillChannels() {
    const IXMLDOMNodePtr device = document_->selectSingleNode(u"//DtmDevice");
    // This must happen before the ids are collected below. References from an earlier fill would
    // otherwise count as listed, and with a topology their channels would be skipped.
    if (const IXMLDOMNodePtr old = device->selectSingleNode(u"./fdt:ChannelReferences"))
        CXMLUtilities::RemoveXMLElement(old);

    // A channel that the internal topology refers to isn't listed again.
    const bool hasTopology = bool(document_->selectSingleNode(u"//InternalTopology"));
    // Holds the ids already referred to in the document, and then also those of the channels
    // handled in the loop.
    std::set<std::u16string> listed;
    const IXMLDOMNodeListPtr ids = document_->selectNodes(u"//fdt:ChannelReference/@idref");
    while (const IXMLDOMNodePtr id = ids->nextNode())
        listed.insert(id->text());

    const com_ptr<IChannelCollection> channels = owner_->GetChannelCollection();
    int32_t count = 0;
    CheckHresult(channels->Count(&count));
    std::optional<CXmlBuilder> references;
    // The collection counts from 1, so the last valid index is count itself.
    for (int32_t i = 1; i <= count; ++i) {
        com_ptr<IFdtChannel> channel;
        CheckHresult(channels->Item(i, channel.Receive()));
        if (!channel) continue;
        _bstr_t path;
        CheckHresult(channel->GetChannelPath(path.GetAddress()));
        // The id is the last part of the channel path: "A/B/C1" gives "C1".
        const std::u16string id = CStringUtilities::AfterLastOf(path.view(), u"/");
        // insert reports false for an id that is already in the set. That skips the channel only
        // when there is a topology; without one, every channel of the collection is listed, even
        // if an id repeats.
        if (!listed.insert(id).second && hasTopology) continue;
        // Created with the first channel that is really listed, so a device without such channels
        // gets no empty list. It is moved to the front of DtmDevice, ahead of what was there
        // before.
        if (!references) references = CXmlBuilder(device).AddElement(u"fdt:ChannelReferences").MoveToFront();
        DescribeChannel(channel, references->AddElement(u"fdt:ChannelReference", {{u"idref", id}}));
    }
}

std::u16string CDTMParameterDocumentImpl::GetTag() const {
    return CXMLUtilities::GetAttributeValue(document_, u"//dtmPara:DtmDevice", u"tag", false);
}

void CDTMParameterDocumentImpl::SetTag(std::u16string_view tag) {
    CXMLUtilities::SetNodeValue(document_, u"//FDT/DtmDevice/@fdt:tag", tag);
}

DataSetState CDTMParameterDocumentImpl::GetDataSetState() const {
    // The state is stored as text; the setter below uses the opposite conversion, so the two must
    // stay in step.
    return DataSetStateFromString(CXMLUtilities::GetNodeValue(document_, u"//FDT/@fdt:dataSetState", false));
}

void CDTMParameterDocumentImpl::SetDataSetState(DataSetState state) {
    CXMLUtilities::SetNodeValue(document_, u"//FDT/@fdt:dataSetState", DataSetStateToString(state));
}

bool CDTMParameterDocumentImpl::GetModifiedInDevice() const {
    return CConversions::to_bool(
        CXMLUtilities::GetNodeValue(document_, u"//FDT/@fdt:modifiedInDevice", false));
}

void CDTMParameterDocumentImpl::SetModifiedInDevice(bool modified) {
    CXMLUtilities::SetAttributeValue(document_, u"//FDT", u"fdt:modifiedInDevice",
                                     CConversions::to_string(modified));
}

bool CDTMParameterDocumentImpl::HasExportedVariables() const {
    return bool(document_->selectSingleNode(u"/FDT/DtmDevice/ExportedVariables"));
}

void CDTMParameterDocumentImpl::SetBusInformation(const CBusInformation& busInformation) {
    // The clone is taken before the old element is removed. If this raises, the document still has
    // its former bus information.
    const IXMLDOMNodePtr added = busInformation.GetClonedNode();
    if (const IXMLDOMNodePtr old = document_->selectSingleNode(u"//BusInformation"))
        CXMLUtilities::RemoveXMLElement(old);
    // The new element belongs inside DtmDevice behind the channel references, which FillChannels
    // in turn puts at the front. Both places keep the same order, whichever runs first.
    CXMLUtilities::InsertChildAfter(document_->selectSingleNode(u"//DtmDevice"), added,
                                    {u"ChannelReferences"});
}

void CDTMParameterDocumentImpl::ReadBusInformation(CBusInformation& busInformation) const {
    // Works on the text of the whole document and not on its nodes, so later changes to
    // `busInformation` don't reach this document.
    busInformation.Parse(GetXML());
}
