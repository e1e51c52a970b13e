/*
 * Reads the common settings of a layout element once, into plain fields, so that controls needn't
 * know where in the XML each one stands. The constructor does all of this through the same small
 * readers that controls use later for settings of their own. The node is kept for those later
 * reads.
 */
#include "ui/controls/LayoutElement.h"

#include "foundation/Conversions.h"
#include "ui/XmlHelpers.h"

namespace {

uint32_t GetControlId(const IXMLDOMNodePtr& node) {
    static uint32_t next = 20000;  // user interfaces live on one thread
    const uint32_t id = StringToULong(SelectNodeValue(node, u"./@controlId"));
    // An id of 0 counts as missing. The first two made up are 20000 and 20001.
    return id == 0 ? next++ : id;
}

int32_t GetNumberAt(const IXMLDOMNodePtr& node, std::u16string_view xpath, int32_t defaultNumber) {
    const std::u16string text = SelectNodeValue(node, xpath);
    return text.empty() ? defaultNumber : CConversions::to_long(text, 10);
}

}  // namespace

// The node must stay the first member, as the other initializers read through it and members are
// initialized in order of declaration. The tooltip setting is searched from the document's root,
// so it is the same for all elements of a document. Texts other than "0" and "1" fall differently:
// they disable the element, but still begin a new row.
LayoutElement::LayoutElement(const IXMLDOMNodePtr& element)
    : node(element),
      controlId(GetControlId(element)),
      tag(GetAttribute(u"tag")),
      label(GetAttribute(u"label")),
      unit(GetAttribute(u"unit")),
      isEnabled(GetAttribute(u"enabled", u"1") == u"1"),
      hasIconTooltips(SelectNodeValue(element, u"//ApplicationArea/@enableIconTooltip") == u"1"),
      showsInstanceDatasetIcon(GetFlag(u"showInstanceDatasetIcon")),
      width(GetNumberAt(element, u"./OverwriteSize/@controlWidth", -1)),
      height(GetNumberAt(element, u"./OverwriteSize/@controlHeight", -1)),
      labelLines(GetNumberAt(element, u"./OverwriteLabelLines/@labelLines", 1)),
      groupType(GetNumber(u"groupType", 0)),
      isNewRow(SelectNodeValue(element, u".//Location/@newRow", u"1") != u"0"),
      column(GetNumberAt(element, u".//Location/@column", 0)),
      position{static_cast<int32_t>(StringToULong(SelectNodeValue(element, u".//Location/@x"))),
               static_cast<int32_t>(StringToULong(SelectNodeValue(element, u".//Location/@y")))} {}

std::u16string LayoutElement::GetAttribute(std::u16string_view name, std::u16string_view defaultText) const {
    return SelectNodeValue(node, u"./@" + std::u16string(name), defaultText);
}

int32_t LayoutElement::GetNumber(std::u16string_view name, int32_t defaultNumber) const {
    return GetNumberAt(node, u"./@" + std::u16string(name), defaultNumber);
}

bool LayoutElement::GetFlag(std::u16string_view name, bool defaultFlag) const {
    const std::u16string text = GetAttribute(name);
    return text.empty() ? defaultFlag : CConversions::to_bool(text);
}

// Each dimension falls back on its own: a width of 120 without a height, where 200 by 20 is usual,
// gives 120 by 20.
Size LayoutElement::GetSize(Size usual) const {
    return {width > 0 ? width : usual.width, height > 0 ? height : usual.height};
}
