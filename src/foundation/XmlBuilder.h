// The way to write XML. A builder stands at one element, adds others below it and sets attributes. It starts
// with a template, or anywhere in a loaded document. Values are always escaped; prefixes are those that the
// document declares.
//
//     const CXmlBuilder fdt = CXmlBuilder::FdtDocument(u"x-schema:FDTHARTCommunicationSchema.xml");
//     const CXmlBuilder request = fdt.AddElement(u"ConnectRequest", {{u"fdt:tag", tag}});
//     if (!systemTag.empty()) request.SetAttribute(u"fdt:systemTag", systemTag);
//     request.AddElement(u"ShortAddress", {{u"shortAddress", 5}});
//     return fdt.GetXML();
//
// Where the order of a schema asks for another place than the last one:
//
//     variable.AddElement(u"fdt:Ranges").MoveBehind({u"fdt:Unit"});
#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

#include "platform/xml/Dom.h"

class CXmlBuilder {
  public:
    // A text as it is, a number in decimal, a truth value as "1" or "0".
    class Value {
      public:
        Value(std::u16string_view text) : text_(text) {}
        Value(const std::u16string& text) : text_(text) {}
        Value(const char16_t* text) : text_(text) {}
        Value(bool value) : text_(value ? u"1" : u"0") {}
        Value(int32_t number);
        Value(uint32_t number);

        const std::u16string& Text() const { return text_; }

      private:
        std::u16string text_;
    };
    struct Attribute {
        std::u16string_view name;
        Value value;
    };
    using Attributes = std::initializer_list<Attribute>;

    // At the top element of this document, with these attributes on it.
    explicit CXmlBuilder(std::u16string_view xml, Attributes attributes = {});
    explicit CXmlBuilder(const IXMLDOMNodePtr& element);
    // At the element `FDT` of a new document with this schema; the prefix fdt is declared.
    static CXmlBuilder FdtDocument(std::u16string_view schema);

    // Stands at the new element, which is the last one below this. Attributes keep their order.
    CXmlBuilder AddElement(std::u16string_view name, Attributes attributes = {}) const;
    void SetAttribute(std::u16string_view name, const Value& value) const;
    void SetAttributes(Attributes attributes) const;
    // Both move the element below its parent; the first one behind the leading ones with these names.
    CXmlBuilder MoveBehind(const std::vector<std::u16string>& names) const;
    CXmlBuilder MoveToFront() const { return MoveBehind({}); }

    const IXMLDOMElementPtr& GetElement() const { return element_; }
    std::u16string GetXML() const;  // the whole document

  private:
    IXMLDOMElementPtr element_;
};
