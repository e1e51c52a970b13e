// Reading and changing nodes that a query selects.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/xml/Dom.h"

class CXMLUtilities {
  public:
    static std::u16string GetNodeValue(const IXMLDOMNodePtr& node, std::u16string_view xpath, bool mustExist);
    static void SetNodeValue(const IXMLDOMNodePtr& node, std::u16string_view xpath,
                             std::u16string_view value);
    // An empty query means the node itself. The name may leave out its prefix.
    static std::u16string GetAttributeValue(const IXMLDOMNodePtr& node, std::u16string_view xpath,
                                            std::u16string_view name, bool mustExist);
    static void SetAttributeValue(const IXMLDOMNodePtr& node, std::u16string_view xpath,
                                  std::u16string_view name, std::u16string_view value);
    static void RemoveXMLAttribute(const IXMLDOMNodePtr& element, std::u16string_view name);
    static void RemoveXMLElement(const IXMLDOMNodePtr& node);
    static void ReplaceXMLElement(const IXMLDOMNodePtr& old, const IXMLDOMNodePtr& replacement);
    static void AppendChild(const IXMLDOMNodePtr& parent, const IXMLDOMNodePtr& child, bool cloneFirst,
                            bool insertFirst);
    static void AppendChildAt(const IXMLDOMNodePtr& node, std::u16string_view xpath,
                              const IXMLDOMNodePtr& child, bool cloneFirst, bool insertFirst);
    // Behind the leading children that carry one of the names.
    static void InsertChildAfter(const IXMLDOMNodePtr& parent, const IXMLDOMNodePtr& child,
                                 const std::vector<std::u16string>& names);
    // A new element with the same attributes and element children; an empty name keeps the node's own.
    static IXMLDOMNodePtr CloneNode(const IXMLDOMNodePtr& node, std::u16string_view newName);
};
