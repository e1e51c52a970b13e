// Checks what the user types, before the DTM gets it.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "platform/xml/Dom.h"
#include "ui/TextProvider.h"

class IValidator {
  public:
    virtual ~IValidator() = default;
    virtual bool Validate(std::u16string_view value) = 0;
    virtual const std::u16string& GetErrorText() const = 0;  // what was wrong last time; else empty
};

// For an element of a layout or of its values. Null: it sets no limits, or none that can be read.
std::unique_ptr<IValidator> CreateValidator(const IXMLDOMNodePtr& element, const ITextResource& texts);
