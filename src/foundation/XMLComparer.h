// Tells whether two nodes carry the same data: the same attributes with the same values on elements of the
// same names, the same number of times. Order, texts, comments and namespace declarations play no part.
#pragma once

#include "platform/xml/Dom.h"

class CXMLComparer {
  public:
    virtual ~CXMLComparer() = default;
    bool Compare(const IXMLDOMNodePtr& first, const IXMLDOMNodePtr& second) const;
};
