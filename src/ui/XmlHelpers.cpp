/*
 * Wraps XML loading and XPath lookups so that callers get null, nothing or a default where a
 * document or node is missing.
 */
#include "ui/XmlHelpers.h"

#include "foundation/Guards.h"
#include "foundation/XMLLoader.h"
#include "platform/text/Numbers.h"

IXMLDOMDocument2Ptr LoadXmlDocument(std::u16string_view xml) {
    IXMLDOMDocument2Ptr document;
    LogErrors(u"", u"LoadXmlDocument", [&] { document = LoadXml(xml); });
    return document;
}

std::optional<std::u16string> FindNodeValue(const IXMLDOMNodePtr& node, std::u16string_view xpath) {
    const IXMLDOMNodePtr found = node->selectSingleNode(xpath);
    if (!found) return std::nullopt;
    return found->nodeValue().ToText();
}

std::u16string SelectNodeValue(const IXMLDOMNodePtr& node, std::u16string_view xpath,
                               std::u16string_view defaultText) {
    // The default stands in for a missing node only; an attribute that is present but empty gives
    // empty text.
    return FindNodeValue(node, xpath).value_or(std::u16string(defaultText));
}

uint32_t StringToULong(std::u16string_view text) {
    return text::ParseUInt32(text, 10).value;
}
