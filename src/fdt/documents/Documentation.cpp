/*
 * Builds one XML tree through two cursors, the current list and the variable added last.
 * Initialize creates the tree and sets the list cursor; pushing and popping move it down and up.
 * Each change of list clears the variable cursor, so a unit or range has to be added before the
 * list changes. The text can be taken at any depth, as it is read from the document that owns the
 * current list.
 */
#include "fdt/documents/Documentation.h"

#include "foundation/Exceptions.h"
#include "foundation/XMLLoader.h"
#include "foundation/XmlBuilder.h"

namespace {

const IXMLDOMNodePtr& Require(const IXMLDOMNodePtr& node, const Location& caller) {
    if (!node) throw CBaseException(caller, ErrorCode::NotInitialized);
    return node;
}

}  // namespace

void CDocumentation::Initialize(std::u16string_view title, std::u16string_view name,
                                std::u16string_view vendor, std::u16string_view version,
                                std::u16string_view date, std::u16string_view listName) {
    // The finished text is loaded again, so the list cursor points into the loaded document and
    // not into the builder's.
    const CXmlBuilder fdt = CXmlBuilder::FdtDocument(u"x-schema:DTMDocumentationSchema.xml");
    fdt.SetAttribute(u"title", title);
    fdt.AddElement(u"fdt:VersionInformation",
                   {{u"name", name}, {u"vendor", vendor}, {u"version", version}, {u"date", date}});
    fdt.AddElement(u"DocumentVariables", {{u"fdt:name", listName}});
    currentList_ = LoadValidXml(fdt.GetXML())->selectSingleNode(u"//DocumentVariables");
    currentVariable_ = nullptr;
}

void CDocumentation::PushVariableList(std::u16string_view name) {
    const CXmlBuilder enclosing(Require(currentList_, u"CDocumentation::PushVariableList"));
    // Lists stay together in the order they were pushed: with list A and variable x present,
    // pushing B gives A, B, x.
    currentList_ = enclosing.AddElement(u"DocumentVariables", {{u"fdt:name", name}})
                       .MoveBehind({u"DocumentVariables"})
                       .GetElement();
    currentVariable_ = nullptr;
}

void CDocumentation::PopVariableList() {
    currentVariable_ = nullptr;
    if (!currentList_) return;
    const IXMLDOMNodePtr parent = currentList_->parentNode();
    // The outermost list hangs under the root element, which has another name, so one pop too many
    // leaves the cursor where it is.
    if (parent->nodeName() == u"DocumentVariables") currentList_ = parent;
}

void CDocumentation::AddDocumentVariable(std::u16string_view name, std::u16string_view display,
                                         StatusFlag status) {
    const CXmlBuilder list(Require(currentList_, u"CDocumentation::AddDocumentVariable"));
    const CXmlBuilder variable =
        list.AddElement(u"DocumentVariable", {{u"fdt:name", name}, {u"fdt:display", display}});
    if (status != StatusFlag::None) variable.SetAttribute(u"fdt:statusFlag", StatusFlagToString(status));
    currentVariable_ = variable.GetElement();
}

void CDocumentation::AddUnit(std::u16string_view unit) {
    // Checked before the empty text is, so even an empty unit needs a variable.
    const CXmlBuilder variable(Require(currentVariable_, u"CDocumentation::AddUnit"));
    if (unit.empty()) return;
    // A unit is written as an enumeration with a single entry. It moves to the front so that it
    // precedes the ranges even when AddRange ran first.
    variable.AddElement(u"fdt:Unit")
        .MoveToFront()
        .AddElement(u"fdt:EnumeratorVariable")
        .AddElement(u"fdt:Variable")
        .AddElement(u"fdt:EnumeratorEntry", {{u"index", 1}, {u"name", unit}});
}

void CDocumentation::AddRange(std::u16string_view lower, std::u16string_view upper) {
    const CXmlBuilder variable(Require(currentVariable_, u"CDocumentation::AddRange"));
    // One limit is enough: then both bounds are written.
    if (lower.empty() && upper.empty()) return;
    const CXmlBuilder range =
        variable.AddElement(u"fdt:Ranges").MoveBehind({u"fdt:Unit"}).AddElement(u"fdt:Range");
    range.AddElement(u"fdt:LowerRange").AddElement(u"fdt:NumberData", {{u"number", lower}});
    range.AddElement(u"fdt:UpperRange").AddElement(u"fdt:NumberData", {{u"number", upper}});
}

std::u16string CDocumentation::GetXML() const {
    return currentList_ ? currentList_->ownerDocument()->xml() : std::u16string();
}
