#include "ui/controls/LayoutElement.h"

#include "foundation/Conversions.h"
#include "ui/XmlHelpers.h"

namespace {

uint32_t GetControlId(const IXMLDOMNodePtr& node) {
    static uint32_t next = 20000;  // user interfaces live on one thread
    const uint32_t id = StringToULong(SelectNodeValue(node, u"./@controlId"));
    return id == 0 ? next++ : id;
}

std::optional<int32_t> GetLength(const IXMLDOMNodePtr& node, std::u16string_view xpath) {
    const std::u16string text = SelectNodeValue(node, xpath);
    const int32_t length = text.empty() ? -1 : CConversions::to_long(text, 10);
    return length > 0 ? std::optional(length) : std::nullopt;
}

}  // namespace

LayoutElement::LayoutElement(const IXMLDOMNodePtr& element)
    : node(element),
      controlId(GetControlId(element)),
      tag(GetAttribute(u"tag")),
      label(GetAttribute(u"label")),
      unit(GetAttribute(u"unit")),
      isEnabled(GetAttribute(u"enabled", u"1") == u"1"),
      hasIconTooltips(SelectNodeValue(element, u"//ApplicationArea/@enableIconTooltip") == u"1"),
      showsInstanceDatasetIcon(GetFlag(u"showInstanceDatasetIcon")),
      width(GetLength(element, u"./OverwriteSize/@controlWidth")),
      height(GetLength(element, u"./OverwriteSize/@controlHeight")),
      labelLines(GetLength(element, u"./OverwriteLabelLines/@labelLines").value_or(1)),
      groupType(GetNumber(u"groupType", 0)),
      isNewRow(SelectNodeValue(element, u".//Location/@newRow", u"1") != u"0"),
      column(GetLength(element, u".//Location/@column").value_or(0)),
      position{static_cast<int32_t>(StringToULong(SelectNodeValue(element, u".//Location/@x"))),
               static_cast<int32_t>(StringToULong(SelectNodeValue(element, u".//Location/@y")))} {}

std::u16string LayoutElement::GetAttribute(std::u16string_view name, std::u16string_view defaultText) const {
    return SelectNodeValue(node, u"./@" + std::u16string(name), defaultText);
}

int32_t LayoutElement::GetNumber(std::u16string_view name, int32_t defaultNumber) const {
    const std::u16string text = GetAttribute(name);
    return text.empty() ? defaultNumber : CConversions::to_long(text, 10);
}

bool LayoutElement::GetFlag(std::u16string_view name, bool defaultFlag) const {
    const std::u16string text = GetAttribute(name);
    return text.empty() ? defaultFlag : CConversions::to_bool(text);
}
