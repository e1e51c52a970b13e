// Fills an XML document with texts: every attribute value of the form {KEY} becomes the text of the key.
#pragma once

#include "platform/xml/Dom.h"

class CTranslator {
  public:
    virtual ~CTranslator() = default;
    // The whole document of the node is translated, not only what lies below it. Attributes of the excepted
    // name stay as they are.
    static void TranslateAttributeValues(const IXMLDOMNodePtr& node, std::u16string_view except = {});
};
