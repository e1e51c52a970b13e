// Reads XML texts and files into a document node.
//
// White space between elements is dropped (unless xml:space asks to keep it). Entities that a file declares
// are read from plain files beside it when that is wanted, never from anywhere else, and for texts never. A
// document that would grow out of proportion, or whose elements are nested too deeply, is an error.
#pragma once

#include <string_view>

#include "platform/xml/Dom.h"
#include "platform/xml/Schema.h"

namespace xml {

class Node;

// On success `document`, which has to be empty, holds what was read, checked against the schemas if there are
// any. Otherwise it stays empty and the result tells what is wrong.
XMLParseError ParseText(Node& document, std::u16string_view text, const SchemaSet* schemas);
XMLParseError ParseFile(Node& document, std::u16string_view path, bool readEntities,
                        const SchemaSet* schemas);

bool IsQualifiedName(std::u16string_view name);

}  // namespace xml
