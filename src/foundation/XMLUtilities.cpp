/*
 * Reads and changes DOM nodes, keeping no state of its own. Where a query is given, it goes
 * through selectSingleNode, so only the first match counts. The getters let mustExist decide
 * between an exception and an empty text, while SetNodeValue and SetAttributeValue pass silently
 * over a query without a match. Methods that add a node end in InsertChild, and those that remove
 * or replace one raise InvalidArgument when there is no parent to work on.
 */
#include "foundation/XMLUtilities.h"

#include "foundation/Exceptions.h"

namespace {

// Takes the location of the public method, so that the error names that one and not this helper.
void Require(bool condition, const Location& caller) {
    if (!condition) throw CBaseException(caller, ErrorCode::InvalidArgument);
}

// A null `before` means the end of the list. A child that already stands in a tree is moved, not
// copied, as the DOM allows a node only one parent.
void InsertChild(const IXMLDOMNodePtr& parent, const IXMLDOMNodePtr& child, const IXMLDOMNodePtr& before) {
    if (before)
        parent->insertBefore(child, before);
    else
        parent->appendChild(child);
}

}  // namespace

std::u16string CXMLUtilities::GetNodeValue(const IXMLDOMNodePtr& node, std::u16string_view xpath,
                                           bool mustExist) {
    const Location here = u"CXMLUtilities::GetNodeValue";
    Require(static_cast<bool>(node), here);
    const IXMLDOMNodePtr found = node->selectSingleNode(xpath);
    // An element has no value of its own in the DOM, so the query should select an attribute or a
    // text node, as in Device/@name.
    if (found) return found->nodeValue().ToText();
    if (mustExist) throw CBaseException(here, ErrorCode::InvalidXPath, std::u16string(xpath));
    // The caller can't tell this from a node whose value is empty.
    return {};
}

// Changes only what is there: a missing node is not created.
void CXMLUtilities::SetNodeValue(const IXMLDOMNodePtr& node, std::u16string_view xpath,
                                 std::u16string_view value) {
    if (!node) return;
    if (const IXMLDOMNodePtr found = node->selectSingleNode(xpath)) found->putNodeValue(value);
}

std::u16string CXMLUtilities::GetAttributeValue(const IXMLDOMNodePtr& node, std::u16string_view xpath,
                                                std::u16string_view name, bool mustExist) {
    const Location here = u"CXMLUtilities::GetAttributeValue";
    Require(static_cast<bool>(node), here);
    const IXMLDOMNodePtr element = xpath.empty() ? node : node->selectSingleNode(xpath);
    if (!element) {
        if (mustExist) throw CBaseException(here, ErrorCode::InvalidXPath, std::u16string(xpath));
        return {};
    }
    const IXMLDOMNamedNodeMapPtr attributes = element->attributes();
    for (int32_t i = 0; i < attributes->length(); ++i) {
        const IXMLDOMNodePtr attribute = attributes->item(i);
        // The name tag finds both tag and fdt:tag, whichever comes first in the map, while fdt:tag
        // finds only the attribute with that prefix.
        if (attribute->baseName() == name || attribute->nodeName() == name)
            return attribute->nodeValue().ToText();
    }
    if (mustExist) throw CBaseException(here, ErrorCode::MissingAttribute, std::u16string(name));
    return {};
}

void CXMLUtilities::SetAttributeValue(const IXMLDOMNodePtr& node, std::u16string_view xpath,
                                      std::u16string_view name, std::u16string_view value) {
    Require(static_cast<bool>(node), u"CXMLUtilities::SetAttributeValue");
    const IXMLDOMNodePtr target = xpath.empty() ? node : node->selectSingleNode(xpath);
    if (!target) return;
    // Stricter than GetAttributeValue: tag doesn't match an existing fdt:tag here, so a second
    // attribute is added beside it.
    if (const IXMLDOMNodePtr existing = target->selectSingleNode(u"./@" + std::u16string(name)))
        return existing->putNodeValue(value);
    // A document node has no owner; then the node is itself the document that must create the
    // attribute.
    IXMLDOMDocument2Ptr document = node->ownerDocument();
    if (!document) document = node.As<IXMLDOMDocument2>();
    const IXMLDOMNodePtr attribute = document->createAttribute(name);
    attribute->putNodeValue(value);
    target->attributes()->setNamedItem(attribute);
}

// A node that isn't an element comes out of the cast as null and raises InvalidArgument.
void CXMLUtilities::RemoveXMLAttribute(const IXMLDOMNodePtr& element, std::u16string_view name) {
    const auto target = element.As<IXMLDOMElement>();
    Require(static_cast<bool>(target), u"CXMLUtilities::RemoveXMLAttribute");
    target->removeAttribute(name);
}

void CXMLUtilities::RemoveXMLElement(const IXMLDOMNodePtr& node) {
    const IXMLDOMNodePtr parent = node ? node->parentNode() : nullptr;
    // The removal happens inside the condition, so this is more than a check. The && keeps a null
    // parent from being called.
    Require(parent && parent->removeChild(node), u"CXMLUtilities::RemoveXMLElement");
}

// Null for either node, or an old one without a parent, raises InvalidArgument before anything
// changes.
void CXMLUtilities::ReplaceXMLElement(const IXMLDOMNodePtr& old, const IXMLDOMNodePtr& replacement) {
    const IXMLDOMNodePtr parent = old && replacement ? old->parentNode() : nullptr;
    Require(parent && parent->replaceChild(replacement, old), u"CXMLUtilities::ReplaceXMLElement");
}

void CXMLUtilities::AppendChild(const IXMLDOMNodePtr& parent, const IXMLDOMNodePtr& child, bool cloneFirst,
                                bool insertFirst) {
    // Null for a parent without children; then inserting first and appending come to the same.
    const IXMLDOMNodePtr first = parent->firstChild();
    // A deep clone leaves the child where it was; without cloning it leaves its former parent.
    InsertChild(parent, cloneFirst ? child->cloneNode(true) : child, insertFirst ? first : nullptr);
}

void CXMLUtilities::AppendChildAt(const IXMLDOMNodePtr& node, std::u16string_view xpath,
                                  const IXMLDOMNodePtr& child, bool cloneFirst, bool insertFirst) {
    AppendChild(node->selectSingleNode(xpath), child, cloneFirst, insertFirst);
}

void CXMLUtilities::InsertChildAfter(const IXMLDOMNodePtr& parent, const IXMLDOMNodePtr& child,
                                     const std::vector<std::u16string>& names) {
    IXMLDOMNodePtr next = parent->firstChild();
    for (; next; next = next->nextSibling()) {
        const bool comesBefore = std::ranges::any_of(names, [&](const std::u16string& name) {
            return name == next->nodeName() || name == next->baseName();
        });
        // Stops at the first child that is neither a comment nor named. With the name Unit and the
        // children Unit, comment, Range, Unit, the new one goes before Range, and the last Unit
        // plays no part. If nothing stops the walk, next is null and the child goes to the end.
        if (!comesBefore && next->nodeType() != NODE_COMMENT) break;
    }
    InsertChild(parent, child, next);
}

IXMLDOMNodePtr CXMLUtilities::CloneNode(const IXMLDOMNodePtr& node, std::u16string_view newName) {
    const Location here = u"CXMLUtilities::CloneNode";
    Require(static_cast<bool>(node), here);
    const IXMLDOMDocument2Ptr document = node->ownerDocument();
    const std::u16string name = newName.empty() ? node->nodeName() : std::u16string(newName);
    // The copy keeps the namespace of the node even under a new name. It has no parent yet;
    // placing it is up to the caller.
    const IXMLDOMNodePtr copy = document->createNode(NODE_ELEMENT, name, node->namespaceURI());
    if (!copy) throw CBaseException(here, ErrorCode::Unknown, u"Fail to create new XML node.");
    const IXMLDOMNamedNodeMapPtr attributes = node->attributes();
    for (int32_t i = 0; i < attributes->length(); ++i) {
        const IXMLDOMNodePtr attribute = attributes->item(i);
        // An attribute node can belong to only one element, so each is made anew instead of being
        // handed over.
        const IXMLDOMNodePtr newAttribute = document->createAttribute(attribute->nodeName());
        newAttribute->putNodeValue(attribute->nodeValue());
        copy->attributes()->setNamedItem(newAttribute);
    }
    // The empty name lets everything below keep its own; only the top element is renamed.
    for (IXMLDOMNodePtr child = node->firstChild(); child; child = child->nextSibling())
        copy->appendChild(CloneNode(child, {}));
    return copy;
}
