// The DTM's parameter document, for those who add their part to it or read it.
#pragma once

#include "platform/xml/Dom.h"

class IParameterDocument {
  public:
    virtual ~IParameterDocument() = default;
    virtual IXMLDOMDocument2Ptr GetDocument() const = 0;  // null: there is none yet
};
