// The query language of selectSingleNode and selectNodes. It looks like XPath, but isn't:
//
//   query      path | path | ...       in parentheses too; the nodes come in document order, each once
//   path       /a/b  //a  a/b  .//a    a leading / or // starts at the document, whatever node is asked
//                                      (at the topmost element where that isn't inserted anywhere yet)
//   step       a  p:a  *  @a  @*  .  ..
//   predicate  [n]                     the n-th of what is selected under one parent, counted from 0
//              [@a]  [b/@c]  [b]       there is such a node
//              [@a='v']                there is one with this text
//              [x and y]  [not(x)]
//
// A name without prefix matches what is written without prefix, whatever default namespace it stands in. A
// prefix that the document's selection namespaces declare matches by namespace and local name; any other
// prefix matches names as they are written. Namespace declarations are attributes like any other.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

namespace xml {

class Node;

struct SelectionNamespace {
    std::u16string prefix, uri;
};
using SelectionNamespaces = std::vector<SelectionNamespace>;

// Reads declarations such as "xmlns:fdt='x-schema:FDTDataTypesSchema.xml'", separated by white space.
SelectionNamespaces ReadSelectionNamespaces(std::u16string_view declarations);

// The first nodes that match, at most `limit`. A malformed query raises _com_error.
std::vector<Node*> Select(Node& from, std::u16string_view query, const SelectionNamespaces& namespaces,
                          size_t limit = SIZE_MAX);

}  // namespace xml
