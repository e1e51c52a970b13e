#include "foundation/XMLComparer.h"

#include <string>
#include <vector>

namespace {

// One entry an attribute: path "/" name ":" value. The path repeats the name of every element below the root
// and leaves out that of the root itself, so roots of different names are equal unless they have attributes.
using Entries = std::vector<std::u16string>;

void Flatten(const IXMLDOMNodePtr& node, const std::u16string& prefix, Entries& entries) {
    const std::u16string path = prefix + node->nodeName();
    if (const IXMLDOMNamedNodeMapPtr attributes = node->attributes()) {
        for (int32_t i = 0; i < attributes->length(); ++i) {
            const IXMLDOMNodePtr attribute = attributes->item(i);
            const std::u16string name = attribute->nodeName();
            if (name.find(u"xmlns") == name.npos)
                entries.push_back(path + u"/" + name + u":" + attribute->nodeValue().ToText());
        }
    }
    for (IXMLDOMNodePtr child = node->firstChild(); child; child = child->nextSibling())
        if (child->nodeType() == NODE_ELEMENT) Flatten(child, prefix + u"/" + child->nodeName(), entries);
}

Entries Flatten(const IXMLDOMNodePtr& node) {
    Entries entries;
    Flatten(node, u"", entries);
    std::ranges::sort(entries);
    return entries;
}

}  // namespace

bool CXMLComparer::Compare(const IXMLDOMNodePtr& first, const IXMLDOMNodePtr& second) const {
    return Flatten(first) == Flatten(second);
}
