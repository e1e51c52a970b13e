// Reads XML texts and files into a document node.
//
// Whatever the input is, the time to read it grows with its length only. A document is an error when it is
// too long or would grow out of proportion, when its elements are nested too deeply, or when one and those
// around it have too many attributes.
#pragma once

#include <string_view>

#include "platform/xml/Dom.h"
#include "platform/xml/Schema.h"

namespace xml {

class Node;

struct ParseOptions {
    const SchemaSet* schemas = nullptr;  // null: the document isn't checked
    bool keepsBlanks = false;            // between elements; they are layout unless xml:space says otherwise
    bool readsEntities = false;          // of a file, from plain files beside it; of a text never
};

// On success `document`, which has to be empty, holds what was read. Otherwise it stays empty and the result
// tells what is wrong.
XMLParseError ParseText(Node& document, std::u16string_view text, const ParseOptions& options);
XMLParseError ParseFile(Node& document, std::u16string_view path, const ParseOptions& options);

bool IsQualifiedName(std::u16string_view name);

}  // namespace xml
