#include "fdt/documents/Documentation.h"

#include "foundation/Exceptions.h"
#include "foundation/FdtEnumTexts.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

namespace {

constexpr std::u16string_view kNamespace = u"x-schema:DTMDocumentationSchema.xml";

void Require(const IXMLDOMNodePtr& node, const Location& caller) {
    if (!node) throw CBaseException(caller, ErrorCode::NotInitialized);
}

IXMLDOMElementPtr Append(const IXMLDOMNodePtr& parent, std::u16string_view name) {
    const IXMLDOMElementPtr element = parent->ownerDocument()->createElement(name);
    parent->appendChild(element);
    return element;
}

}  // namespace

void CDocumentation::Initialize(std::u16string_view title, std::u16string_view name,
                                std::u16string_view vendor, std::u16string_view version,
                                std::u16string_view date, std::u16string_view listName) {
    document_ = GetXMLLoader()->LoadFromString(
        u"<?xml version='1.0'?>"
        u"<FDT xmlns='x-schema:DTMDocumentationSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'"
        u" xmlns:dtmInfo='x-schema:DTMInformationSchema.xml' title=''>"
        u"<fdt:VersionInformation name='' vendor='' version='' date=''/>"
        u"<DocumentVariables fdt:name=''></DocumentVariables>"
        u"</FDT>",
        true, GetNullNamespaceManager());
    const auto set = [&](std::u16string_view xpath, std::u16string_view attribute,
                         std::u16string_view value) {
        CXMLUtilities::SetAttributeValue(document_, xpath, attribute, value);
    };
    set(u"/FDT", u"title", title);
    set(u"/FDT/fdt:VersionInformation", u"name", name);
    set(u"/FDT/fdt:VersionInformation", u"vendor", vendor);
    set(u"/FDT/fdt:VersionInformation", u"version", version);
    set(u"/FDT/fdt:VersionInformation", u"date", date);
    set(u"/FDT/DocumentVariables", u"fdt:name", listName);
    currentList_ = document_->selectSingleNode(u"//DocumentVariables");
    currentVariable_ = nullptr;
}

void CDocumentation::PushVariableList(std::u16string_view name) {
    Require(document_, u"CDocumentation::PushVariableList");
    const auto list = document_->createNode(NODE_ELEMENT, u"DocumentVariables", kNamespace);
    list.As<IXMLDOMElement>()->setAttribute(u"fdt:name", name);
    CXMLUtilities::InsertChildAfter(currentList_, list, {u"DocumentVariables"});
    currentList_ = list;
    currentVariable_ = nullptr;
}

void CDocumentation::PopVariableList() {
    currentVariable_ = nullptr;
    if (!currentList_) return;
    const IXMLDOMNodePtr parent = currentList_->parentNode();
    if (parent->nodeName() == u"DocumentVariables") currentList_ = parent;
}

void CDocumentation::AddDocumentVariable(std::u16string_view name, std::u16string_view display,
                                         int32_t statusFlag) {
    Require(currentList_, u"CDocumentation::AddDocumentVariable");
    const auto variable =
        document_->createNode(NODE_ELEMENT, u"DocumentVariable", kNamespace).As<IXMLDOMElement>();
    variable->setAttribute(u"fdt:name", name);
    variable->setAttribute(u"fdt:display", display);
    if (statusFlag != 0) variable->setAttribute(u"fdt:statusFlag", StatusFlagToString(statusFlag));
    CXMLUtilities::InsertChildAfter(currentList_, variable, {u"DocumentVariables", u"DocumentVariable"});
    currentVariable_ = variable;
}

void CDocumentation::AddUnit(std::u16string_view unit) {
    Require(currentVariable_, u"CDocumentation::AddUnit");
    if (unit.empty()) return;
    const IXMLDOMElementPtr element = document_->createElement(u"fdt:Unit");
    const IXMLDOMElementPtr entry =
        Append(Append(Append(element, u"fdt:EnumeratorVariable"), u"fdt:Variable"), u"fdt:EnumeratorEntry");
    entry->setAttribute(u"index", u"1");
    entry->setAttribute(u"name", unit);
    CXMLUtilities::InsertChildAfter(currentVariable_, element, {});
}

void CDocumentation::AddRange(std::u16string_view lower, std::u16string_view upper) {
    Require(currentVariable_, u"CDocumentation::AddRange");
    if (lower.empty() && upper.empty()) return;
    const IXMLDOMElementPtr element = document_->createElement(u"fdt:Ranges");
    const IXMLDOMElementPtr range = Append(element, u"fdt:Range");
    Append(Append(range, u"fdt:LowerRange"), u"fdt:NumberData")->setAttribute(u"number", lower);
    Append(Append(range, u"fdt:UpperRange"), u"fdt:NumberData")->setAttribute(u"number", upper);
    CXMLUtilities::InsertChildAfter(currentVariable_, element, {u"fdt:Unit"});
}

std::u16string CDocumentation::GetXML() const {
    return document_ ? document_->xml() : std::u16string();
}
