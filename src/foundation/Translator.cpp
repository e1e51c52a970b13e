#include "foundation/Translator.h"

#include "foundation/Exceptions.h"
#include "foundation/LanguageSupport.h"

void CTranslator::TranslateAttributeValues(const IXMLDOMNodePtr& node, std::u16string_view except) {
    if (!node) throw CBaseException(u"CTranslator::TranslateAttributeValues", ErrorCode::InvalidArgument);
    const IXMLDOMNodeListPtr attributes = node->selectNodes(u"//@*");
    while (const IXMLDOMNodePtr attribute = attributes->nextNode()) {
        const std::u16string value = attribute->nodeValue().ToText();
        if (value.size() >= 2 && attribute->nodeName() != except && value.front() == u'{' &&
            value.back() == u'}')
            attribute->putNodeValue(GetLanguageText(value.substr(1, value.size() - 2)));
    }
}
