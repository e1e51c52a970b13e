// Hands out the values of the nodes that a query selects, one by one. Load comes first.
//
//     CXmlNodeValueEnumerator tags;
//     tags.Load(children, u"//DtmSystemTag/@systemTag", false, GetNullNamespaceManager());
//     while (tags.MoveNext()) list.push_back(tags.GetValue().ToText());
#pragma once

#include <string>
#include <string_view>

#include "foundation/NamespaceManager.h"

class CXmlNodeValueEnumerator {
  public:
    virtual ~CXmlNodeValueEnumerator() = default;
    void Load(std::u16string_view xml, std::u16string_view query, bool validate,
              const INamespaceManager& namespaces);
    void Reset();
    bool MoveNext();
    _variant_t GetValue() const;

  private:
    IXMLDOMDocument2Ptr document_;
    IXMLDOMNodeListPtr nodes_;
    IXMLDOMNodePtr current_;
    std::u16string query_;
};
