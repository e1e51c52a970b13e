// Turns a node and everything below it into text.
#pragma once

#include <string>

namespace xml {

class Node;

// An element that is written alone gets the namespace declarations that are in scope further up, so that the
// text can be parsed by itself. Nodes that were moved here get the declarations that they need. Characters
// that XML can't hold are left out.
std::u16string Write(const Node& node);

}  // namespace xml
