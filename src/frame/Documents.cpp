/*
 * Loads XML text into a DOM document and reads single values from it by attribute name or query.
 */
#include "frame/Documents.h"

#include "platform/com/Classes.h"

IXMLDOMDocument2Ptr LoadDocument(std::u16string_view xml) {
    auto document = CreateInstance<IXMLDOMDocument2>(CLSID_DOMDocument30);
    document->loadXML(xml);
    return document;
}

std::u16string GetAttribute(const IXMLDOMNodePtr& element, std::u16string_view name) {
    const _variant_t value = element.As<IXMLDOMElement>()->getAttribute(name);
    // An attribute that is there but empty reads the same as an absent one.
    return value.IsNull() ? std::u16string() : value.ToText();
}

std::u16string FindText(const IXMLDOMNodePtr& node, std::u16string_view query) {
    const IXMLDOMNodePtr found = node->selectSingleNode(query);
    return found ? found->text() : std::u16string();
}
