/*
 * Writes the XML requests for connecting, disconnecting, data exchange and abort, and reads values
 * from the answers by XPath. The requests start from a common document, to which the builder adds
 * one element with its attributes. An extractor has to load an answer before it is queried; its
 * queries then pass through GetNode, where the caller chooses whether a missing node is an error
 * or a null result.
 */
#include "fdt/HART/HartDocuments.h"

#include "foundation/Conversions.h"
#include "foundation/Guards.h"
#include "foundation/XMLLoader.h"
#include "foundation/XmlBuilder.h"

namespace {

constexpr std::u16string_view kDataTypes = u"x-schema:FDTDataTypesSchema.xml";

// Returns the added element and not the root, so what a caller adds afterwards lands inside the
// request.
CXmlBuilder NewRequest(std::u16string_view element, CXmlBuilder::Attributes attributes) {
    return CXmlBuilder::FdtDocument(u"x-schema:FDTHARTCommunicationSchema.xml")
        .AddElement(element, attributes);
}

// The prefixes of the queries on answers.
const INamespaceManager& AnswerNamespaces() {
    // Filled once, on first use, and shared by later loads; the language makes that first use
    // thread-safe. GetStatus depends on the prefix fdthart being among these.
    static const CNamespaceManager namespaces = [] {
        CNamespaceManager filled;
        filled.AddNamespace(u"fdt", kDataTypes);
        filled.AddNamespace(u"fdthart", u"x-schema:FDTHARTCommunicationSchema.xml");
        filled.AddNamespace(u"dtmInfo", u"x-schema:DTMInformationSchema.xml");
        filled.AddNamespace(u"dt", u"urn:schemas-microsoft-com:datatypes");
        filled.AddNamespace(u"hartident", u"x-schema:FDTHARTIdentSchema.xml");
        filled.AddNamespace(u"ident", u"x-schema:DTMIdentSchema.xml");
        filled.AddNamespace(u"appId", u"x-schema:FDTApplicationIdSchema.xml");
        return filled;
    }();
    return namespaces;
}

}  // namespace

std::u16string CHartXMLBuilder::CreateConnectRequest(std::u16string_view tag, uint8_t shortAddress,
                                                     std::u16string_view systemTag) const {
    const CXmlBuilder request = NewRequest(u"ConnectRequest", {{u"fdt:tag", tag}});
    if (version_.Compare({1, 2, 1, 0}) >= 0 && !systemTag.empty())
        request.SetAttribute(u"fdt:systemTag", systemTag);
    request.AddElement(u"ShortAddress", {{u"shortAddress", shortAddress}});
    return request.GetXML();
}

std::u16string CHartXMLBuilder::CreateDisconnectRequest(std::u16string_view communicationReference) const {
    return NewRequest(u"DisconnectRequest", {{u"communicationReference", communicationReference}}).GetXML();
}

std::u16string CHartXMLBuilder::CreateDataExchangeRequest(uint8_t command,
                                                          std::u16string_view communicationReference,
                                                          std::u16string_view data) const {
    const CXmlBuilder request =
        NewRequest(u"DataExchangeRequest",
                   {{u"commandNumber", command}, {u"communicationReference", communicationReference}});
    // A command without data gets no CommunicationData element at all.
    if (!data.empty()) request.AddElement(u"fdt:CommunicationData", {{u"byteArray", data}});
    return request.GetXML();
}

std::u16string CHartXMLBuilder::CreateAbort(std::u16string_view communicationReference) const {
    return NewRequest(u"Abort", {{u"communicationReference", communicationReference}}).GetXML();
}

void CHartXMLExtractor::LoadXML(std::u16string_view response) {
    // The assignment happens only after a successful load, so a failed one leaves the previous
    // document in place.
    RethrowErrors(u"CHartXMLExtractor::LoadXML", [&] { document_ = LoadXml(response, AnswerNamespaces()); });
}

IXMLDOMNodePtr CHartXMLExtractor::GetNode(std::u16string_view xpath, bool required) const {
    const Location here = u"CHartXMLExtractor::GetNode";
    if (!document_) throw CBaseException(here, ErrorCode::NotInitialized);
    IXMLDOMNodePtr node = document_->selectSingleNode(xpath);
    // The query itself becomes the detail of the error and shows which node was missing.
    if (!node && required) throw CBaseException(here, ErrorCode::MissingAttribute, std::u16string(xpath));
    return node;
}

std::u16string CHartXMLExtractor::GetByteArray() const {
    // Searches the whole document for the attribute, so the element that holds it may have any
    // name or prefix.
    const IXMLDOMNodePtr node = GetNode(u"//@byteArray", false);
    return node ? node->nodeValue().ToText() : std::u16string();
}

uint8_t CHartXMLExtractor::GetCommandNumber() const {
    return GetByte(u"//@commandNumber");
}

CDataExchangeStatus CHartXMLExtractor::GetStatus() const {
    // Some channels put a prefix on every element.
    const std::u16string prefix = GetNode(u"//Status", false) ? u"" : u"fdthart:";
    const std::u16string element = u"//" + prefix + u"Status/";
    CDataExchangeStatus status;
    status.deviceStatus = GetByte(element + u"@deviceStatus");
    // The kind is told by absence: without a CommunicationStatus below Status, the answer counts
    // as a command response.
    status.isCommandResponse = !GetNode(element + prefix + u"CommunicationStatus", false);
    // Called only for its exception. Otherwise a Status with neither child would pass as a command
    // response.
    if (status.isCommandResponse) GetNode(element + prefix + u"CommandResponse", true);
    // The wildcard reads the value from either kind of child, so one query serves both cases.
    status.code = GetByte(element + u"*/@value");
    return status;
}

uint8_t CHartXMLExtractor::GetByte(std::u16string_view xpath) const {
    // Outside the try block, so a missing node keeps its own error and is not turned into a type
    // mismatch.
    const std::u16string text = GetNode(xpath, true)->nodeValue().ToText();
    try {
        // Numbers in attributes are decimal, unlike the hexadecimal byte arrays: "16" is 16 here.
        // Text that does not convert ends as a COM type mismatch.
        return CConversions::to_byte(text, 10);
    } catch (const std::exception&) {
        throw _com_error(DISP_E_TYPEMISMATCH);
    }
}

bool ContainsCommunicationError(std::u16string_view response) {
    return bool(LoadXml(response)->selectSingleNode(u"//fdt:CommunicationError | //@communicationError"));
}

std::u16string BuildCommunicationErrorXml(CommunicationError communicationError, std::u16string_view tag,
                                          std::u16string_view errorCode, std::u16string_view descriptor,
                                          std::u16string_view rootNamespace) {
    const CXmlBuilder root(u"<FDT/>");
    if (!rootNamespace.empty()) root.SetAttribute(u"xmlns", rootNamespace);
    // The element declares its own namespace, so it does not depend on rootNamespace, which may be
    // empty. The tag is written even when empty, whereas an empty error code or descriptor is left
    // out.
    const CXmlBuilder error = root.AddElement(
        u"CommunicationError", {{u"xmlns", kDataTypes},
                                {u"communicationError", CommunicationErrorToString(communicationError)},
                                {u"tag", tag}});
    if (!errorCode.empty()) error.SetAttribute(u"errorCode", errorCode);
    if (!descriptor.empty()) error.SetAttribute(u"descriptor", descriptor);
    return root.GetXML();
}
