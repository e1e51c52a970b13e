#include "fdt/HART/HartDocuments.h"

#include "foundation/Conversions.h"
#include "foundation/FdtEnumTexts.h"
#include "foundation/Guards.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

namespace {

constexpr std::u16string_view kDataTypes = u"x-schema:FDTDataTypesSchema.xml";

IXMLDOMDocument2Ptr Load(std::u16string_view xml,
                         const INamespaceManager& namespaces = GetNullNamespaceManager()) {
    return GetXMLLoader()->LoadFromString(xml, false, namespaces);
}

// A request document around its one element, whose attributes are still to be filled.
IXMLDOMDocument2Ptr LoadRequest(std::u16string_view element) {
    std::u16string xml =
        u"<?xml version='1.0'?><FDT xmlns='x-schema:FDTHARTCommunicationSchema.xml'"
        u" xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>";
    return Load(xml.append(element).append(u"</FDT>"));
}

void SetReference(const IXMLDOMDocument2Ptr& document, std::u16string_view communicationReference) {
    CXMLUtilities::SetNodeValue(document, u"//@communicationReference", communicationReference);
}

// The prefixes of the queries on answers.
const INamespaceManager& AnswerNamespaces() {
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
    const IXMLDOMDocument2Ptr document =
        LoadRequest(u"<ConnectRequest fdt:tag=''><ShortAddress shortAddress=''/></ConnectRequest>");
    CXMLUtilities::SetNodeValue(document, u"//@fdt:tag", tag);
    CXMLUtilities::SetNodeValue(document, u"//@shortAddress", CConversions::to_string(shortAddress));
    if (version_.Compare({1, 2, 1, 0}) >= 0 && !systemTag.empty())
        CXMLUtilities::SetAttributeValue(document, u"//ConnectRequest", u"fdt:systemTag", systemTag);
    return document->xml();
}

std::u16string CHartXMLBuilder::CreateDisconnectRequest(std::u16string_view communicationReference) const {
    const IXMLDOMDocument2Ptr document = LoadRequest(u"<DisconnectRequest communicationReference=''/>");
    SetReference(document, communicationReference);
    return document->xml();
}

std::u16string CHartXMLBuilder::CreateDataExchangeRequest(uint8_t command,
                                                          std::u16string_view communicationReference,
                                                          std::u16string_view data) const {
    const IXMLDOMDocument2Ptr document =
        LoadRequest(u"<DataExchangeRequest commandNumber='' communicationReference=''/>");
    CXMLUtilities::SetNodeValue(document, u"//@commandNumber", CConversions::to_string(command));
    SetReference(document, communicationReference);
    if (!data.empty()) {
        const IXMLDOMElementPtr element = document->createElement(u"fdt:CommunicationData");
        element->setAttribute(u"byteArray", data);
        CXMLUtilities::AppendChildAt(document, u"//DataExchangeRequest", element, false, false);
    }
    return document->xml();
}

std::u16string CHartXMLBuilder::CreateAbort(std::u16string_view communicationReference) const {
    const IXMLDOMDocument2Ptr document = LoadRequest(u"<Abort communicationReference=''/>");
    SetReference(document, communicationReference);
    return document->xml();
}

void CHartXMLExtractor::LoadXML(std::u16string_view response) {
    RethrowErrors(u"CHartXMLExtractor::LoadXML", [&] { document_ = Load(response, AnswerNamespaces()); });
}

IXMLDOMNodePtr CHartXMLExtractor::GetNode(std::u16string_view xpath, bool required) const {
    const Location here = u"CHartXMLExtractor::GetNode";
    if (!document_) throw CBaseException(here, ErrorCode::NotInitialized);
    IXMLDOMNodePtr node = document_->selectSingleNode(xpath);
    if (!node && required) throw CBaseException(here, ErrorCode::MissingAttribute, std::u16string(xpath));
    return node;
}

std::u16string CHartXMLExtractor::GetByteArray() const {
    const IXMLDOMNodePtr node = GetNode(u"//@byteArray", false);
    return node ? node->nodeValue().ToText() : std::u16string();
}

uint8_t CHartXMLExtractor::GetCommandNumber() const {
    return GetByte(u"//@commandNumber");
}

CDataExchangeStatus CHartXMLExtractor::GetStatus() const {
    CDataExchangeStatus status;
    status.deviceStatus = GetByte(u"//Status/@deviceStatus");
    status.isCommandResponse = !GetNode(u"//Status/CommunicationStatus", false);
    if (status.isCommandResponse) GetNode(u"//Status/CommandResponse", true);
    status.code = GetByte(u"//Status/*/@value");
    return status;
}

uint8_t CHartXMLExtractor::GetByte(std::u16string_view xpath) const {
    const std::u16string text = GetNode(xpath, true)->nodeValue().ToText();
    try {
        return CConversions::to_byte(text, 10);
    } catch (const std::exception&) {
        throw _com_error(DISP_E_TYPEMISMATCH);
    }
}

bool ContainsCommunicationError(std::u16string_view response) {
    return bool(Load(response, AnswerNamespaces())->selectSingleNode(u"//fdt:CommunicationError"));
}

std::u16string BuildCommunicationErrorXml(int32_t communicationError, std::u16string_view tag,
                                          std::u16string_view errorCode, std::u16string_view descriptor,
                                          std::u16string_view rootNamespace) {
    CXmlBuilder builder;
    if (rootNamespace.empty())
        builder.AddElement(u"FDT");
    else
        builder.AddElementNS(u"FDT", rootNamespace);
    builder.AddElementNS(u"CommunicationError", kDataTypes);
    builder.SetAttribute(u"communicationError", CommunicationErrorToString(communicationError));
    builder.SetAttribute(u"tag", tag);
    if (!errorCode.empty()) builder.SetAttribute(u"errorCode", errorCode);
    if (!descriptor.empty()) builder.SetAttribute(u"descriptor", descriptor);
    return builder.GetXML();
}
