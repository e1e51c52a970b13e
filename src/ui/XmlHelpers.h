// Reading the documents that the DTM sends: layouts, values, pages of methods. They are changed with
// foundation/XMLUtilities.h.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "platform/xml/Dom.h"

// Null, and a record in the log, when it can't be read.
IXMLDOMDocument2Ptr LoadXmlDocument(std::u16string_view xml);

// The value of the attribute that the query selects; nothing: there is none. An empty one is a value, too.
std::optional<std::u16string> FindNodeValue(const IXMLDOMNodePtr& node, std::u16string_view xpath);
std::u16string SelectNodeValue(const IXMLDOMNodePtr& node, std::u16string_view xpath,
                               std::u16string_view defaultText = {});

// As far as there are digits: 0 for no number at all, and 4294967295 for "-1".
uint32_t StringToULong(std::u16string_view text);
