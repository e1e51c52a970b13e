// Reading the XML documents that a DTM gives out.
#pragma once

#include <string>
#include <string_view>

#include "platform/xml/Dom.h"

// What isn't XML becomes a document without elements.
IXMLDOMDocument2Ptr LoadDocument(std::u16string_view xml);
// Empty when there is none. Names have their prefix.
std::u16string GetAttribute(const IXMLDOMNodePtr& element, std::u16string_view name);
std::u16string FindText(const IXMLDOMNodePtr& node, std::u16string_view query);  // of the first one
