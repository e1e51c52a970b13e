/*
 * Builds XML by changing a live DOM document. A builder holds just a pointer to its element, so
 * copies of it and its const methods all work on the same document, and GetXML gives the whole
 * text from whichever element it is called on. A template text is loaded without a schema check.
 */
#include "foundation/XmlBuilder.h"

#include "foundation/Conversions.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

CXmlBuilder::Value::Value(int32_t number) : text_(CConversions::to_string(number)) {}

CXmlBuilder::Value::Value(uint32_t number) : text_(CConversions::to_string(number)) {}

CXmlBuilder::CXmlBuilder(std::u16string_view xml, Attributes attributes)
    : element_(LoadXml(xml)->documentElement()) {
    SetAttributes(attributes);
}

CXmlBuilder::CXmlBuilder(const IXMLDOMNodePtr& element) : element_(element.As<IXMLDOMElement>()) {}

CXmlBuilder CXmlBuilder::FdtDocument(std::u16string_view schema) {
    return CXmlBuilder(u"<?xml version='1.0'?><FDT/>",
                       {{u"xmlns", schema}, {u"xmlns:fdt", u"x-schema:FDTDataTypesSchema.xml"}});
}

CXmlBuilder CXmlBuilder::AddElement(std::u16string_view name, Attributes attributes) const {
    // Only the owning document can create the element; it becomes part of the tree with
    // appendChild below.
    const CXmlBuilder child(element_->ownerDocument()->createElement(name));
    child.SetAttributes(attributes);
    element_->appendChild(child.element_);
    return child;
}

void CXmlBuilder::SetAttributes(Attributes attributes) const {
    for (const Attribute& attribute : attributes)
        SetAttribute(attribute.name, attribute.value);
}

void CXmlBuilder::SetAttribute(std::u16string_view name, const Value& value) const {
    element_->setAttribute(name, value.Text());
}

CXmlBuilder CXmlBuilder::MoveBehind(const std::vector<std::u16string>& names) const {
    // The element already has a parent, so inserting it again moves it.
    CXMLUtilities::InsertChildAfter(element_->parentNode(), element_, names);
    return *this;
}

std::u16string CXmlBuilder::GetXML() const {
    return element_->ownerDocument()->xml();
}
