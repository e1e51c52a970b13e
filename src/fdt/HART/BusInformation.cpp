/*
 * Turns the place of a device on its bus into XML and back, in one form for a slave address and
 * one for a master-slave bus. ReadFromXML calls the derived Parse, which reads into locals, stores
 * them once everything could be read and marks the object as modified. The other way, CreateXML
 * hands its attributes to BuildXML, which adds the access rights, and BuildNode makes a DOM node
 * of that text. CreateBusInformation picks the class by bus category.
 */
#include "fdt/HART/BusInformation.h"

#include "fdt/HART/HartDocuments.h"
#include "foundation/Conversions.h"
#include "foundation/Guards.h"
#include "foundation/StringUtilities.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

namespace {

constexpr std::u16string_view kMasterSlaveBusId = u"036D1499-387B-11D4-86E1-00E0987270B9";
constexpr std::u16string_view kDataTypesSchema = u"x-schema:FDTDataTypesSchema.xml";

}  // namespace

void CBusInformation::ReadFromXML(std::u16string_view xml) {
    RethrowErrors(u"CBusInformation::ReadFromXML", [&] {
        Parse(xml);
        // After Parse, which sets the mark itself. If Parse raises, the mark stays as it was.
        modified_ = false;
    });
}

std::u16string CBusInformation::BuildXML(std::u16string_view child,
                                         CXmlBuilder::Attributes attributes) const {
    const CXmlBuilder information(u"<BusInformation xmlns='x-schema:DTMParameterSchema.xml'/>");
    const std::u16string readAccess = readAccess_.Get(), writeAccess = writeAccess_.Get();
    // The prefix is declared only if one of the two attributes below is going to use it.
    if (!readAccess.empty() || !writeAccess.empty()) information.SetAttribute(u"xmlns:fdt", kDataTypesSchema);
    const CXmlBuilder address = information.AddElement(child, attributes);
    if (!readAccess.empty()) address.SetAttribute(u"fdt:readAccess", readAccess);
    if (!writeAccess.empty()) address.SetAttribute(u"fdt:writeAccess", writeAccess);
    return address.GetXML();
}

IXMLDOMNodePtr CBusInformation::BuildNode(const Location& caller) const {
    // The deep copy brings the child element and its attributes along.
    return RethrowErrors(caller, [&] { return LoadXml(CreateXML())->documentElement()->cloneNode(true); });
}

// Both values are read before either is stored, so an error leaves the old pair in place. A null
// child empties both.
void CBusInformation::ReadAccessRights(const IXMLDOMNodePtr& child) {
    std::u16string readAccess, writeAccess;
    if (child) {
        readAccess = CXMLUtilities::GetNodeValue(child, u"@fdt:readAccess", false);
        writeAccess = CXMLUtilities::GetNodeValue(child, u"@fdt:writeAccess", false);
    }
    readAccess_ = std::move(readAccess);
    writeAccess_ = std::move(writeAccess);
}

// What was stored has the element, if only with an empty address.
void CSlaveAddressInfo::Check(std::u16string_view xml) const {
    // The base class parses into a clone, and Parse accepts a document without the element. The
    // lookup after it doesn't.
    CBusInformation::Check(xml);
    CXMLUtilities::GetNodeValue(LoadXml(xml), u"//dtmPara:BusInformation/dtmPara:SlaveAddress/@slaveAddress",
                                true);
}

void CSlaveAddressInfo::Parse(std::u16string_view xml) {
    RethrowErrors(u"CSlaveAddressInfo::Parse", [&] {
        const IXMLDOMNodePtr child =
            LoadXml(xml)->selectSingleNode(u"//dtmPara:BusInformation/dtmPara:SlaveAddress");
        std::u16string address;
        if (child) {
            address = CXMLUtilities::GetNodeValue(child, u"@slaveAddress", true);
            // Raises for anything but a number. Without an address it is stored as empty.
            if (!address.empty()) CConversions::to_ulong(address, 10);
        }
        // Reading the rights may still raise, so they come before the address is stored; after
        // them nothing is left to read.
        ReadAccessRights(child);
        slaveAddress_ = std::move(address);
        modified_ = true;
    });
}

std::u16string CSlaveAddressInfo::CreateXML() const {
    return BuildXML(u"SlaveAddress", {{u"slaveAddress", slaveAddress_.Get()}});
}

bool CSlaveAddressInfo::IsEqual(const CBusInformation& other) const {
    bool equal = false;
    LogErrors(u"", u"CSlaveAddressInfo::IsEqual", [&] {
        // The cast to a reference raises for another kind of bus information, and the result stays
        // false. Addresses are compared as text, so a parsed "05" isn't equal to "5".
        equal = dynamic_cast<const CSlaveAddressInfo&>(other).slaveAddress_.Get() == slaveAddress_.Get();
    });
    return equal;
}

std::unique_ptr<CBusInformation> CSlaveAddressInfo::Clone() const {
    auto clone = std::make_unique<CSlaveAddressInfo>(*this);
    // Set after the copy, which may have brought a cleared mark with it.
    clone->modified_ = true;
    return clone;
}

IXMLDOMNodePtr CSlaveAddressInfo::GetClonedNode() const {
    return BuildNode(u"CSlaveAddressInfo::GetClonedNode");
}

void CSlaveAddressInfo::SetSlaveAddress(int32_t address) {
    std::u16string text = CConversions::to_string(address);
    // Setting the same address again doesn't count as a change. The comparison is one of texts: 5
    // over a parsed "05" is a change.
    if (text == slaveAddress_.Get()) return;
    slaveAddress_ = std::move(text);
    modified_ = true;
}

uint8_t CSlaveAddressInfo::GetSlaveAddress() const {
    return RethrowErrors(u"CSlaveAddressInfo::GetSlaveAddress",
                         [&] { return CConversions::to_byte(slaveAddress_.Get(), 10); });
}

void CMasterSlaveBusInfo::Parse(std::u16string_view xml) {
    RethrowErrors(u"CMasterSlaveBusInfo::Parse", [&] {
        const IXMLDOMDocument2Ptr document = LoadXml(xml);
        std::u16string address, configuration;
        IXMLDOMNodePtr child;
        if (document->selectSingleNode(u"//BusInformation")) {
            const auto read = [&](std::u16string_view xpath) {
                return CXMLUtilities::GetNodeValue(document, xpath, true);
            };
            // To a number and back, which gives the address one spelling: "007" is stored as "7".
            // An empty address raises here, whereas CSlaveAddressInfo accepts one.
            address = CConversions::to_string(
                CConversions::to_ulong(read(u"//BusInformation/MasterSlaveBus/@busAddress"), 10));
            configuration = read(u"//BusInformation/MasterSlaveBus/@busMasterConfigurationPart");
            child = document->selectSingleNode(u"//BusInformation/MasterSlaveBus");
        }
        // As in CSlaveAddressInfo, the last step that can raise while reading comes before the
        // first value of this class is stored.
        ReadAccessRights(child);
        busAddress_ = std::move(address);
        busMasterConfigurationPart_ = std::move(configuration);
        modified_ = true;
    });
}

std::u16string CMasterSlaveBusInfo::CreateXML() const {
    return BuildXML(u"MasterSlaveBus", {{u"busAddress", busAddress_.Get()},
                                        {u"busMasterConfigurationPart", busMasterConfigurationPart_.Get()}});
}

bool CMasterSlaveBusInfo::IsEqual(const CBusInformation& other) const {
    bool equal = false;
    LogErrors(u"", u"CMasterSlaveBusInfo::IsEqual", [&] {
        const auto& bus = dynamic_cast<const CMasterSlaveBusInfo&>(other);
        // GetBusAddress raises when there is no address, so two objects without one aren't equal:
        // the error is logged and the result stays false.
        equal = bus.GetBusAddress() == GetBusAddress() &&
                bus.busMasterConfigurationPart_.Get() == busMasterConfigurationPart_.Get();
    });
    return equal;
}

std::unique_ptr<CBusInformation> CMasterSlaveBusInfo::Clone() const {
    auto clone = std::make_unique<CMasterSlaveBusInfo>(*this);
    clone->modified_ = true;
    return clone;
}

IXMLDOMNodePtr CMasterSlaveBusInfo::GetClonedNode() const {
    return BuildNode(u"CMasterSlaveBusInfo::GetNode");
}

uint8_t CMasterSlaveBusInfo::GetBusAddress() const {
    return RethrowErrors(u"CMasterSlaveBusInfo::GetBusAddress",
                         [&] { return CConversions::to_byte(busAddress_.Get(), 10); });
}

std::unique_ptr<CBusInformation> CUserDefinedBusInfos::CreateBusInformation(
    std::u16string_view busCategory) const {
    // The new object has no values yet and counts as modified; Parse or ReadFromXML fills it.
    if (CStringUtilities::IsEqual(busCategory, kMasterSlaveBusId, true))
        return std::make_unique<CMasterSlaveBusInfo>();
    if (CStringUtilities::IsEqual(busCategory, HartProtocolId, true))
        return std::make_unique<CSlaveAddressInfo>();
    return nullptr;
}

CUserDefinedBusInfos* GetUserDefinedBusInfos() {
    // Made at the first call, which C++ guards against several threads, and owned by this
    // function: callers mustn't delete it.
    static CUserDefinedBusInfos busInfos;
    return &busInfos;
}
