/*
 * Builds the readable form of a parameter from its XML description. DescribeValue tries the
 * choices first, then the bits, and falls back to the raw value.
 */
#include "run/ParameterText.h"

#include "frame/Documents.h"
#include "platform/text/Numbers.h"

namespace {

uint32_t ToBits(std::u16string_view number) {
    return text::ParseUInt32(number, 10).value;
}

std::u16string DescribeValue(const IXMLDOMNodePtr& description) {
    const std::u16string value = GetAttribute(description, u"value");
    const IXMLDOMNodeListPtr choices = description->selectNodes(u"./ChoiceCollection/Choice");
    // Tags are compared as text, so "01" wouldn't match "1". A value without a matching choice
    // goes on to the bits.
    while (const IXMLDOMNodePtr choice = choices->nextNode())
        if (GetAttribute(choice, u"tag") == value) return GetAttribute(choice, u"caption");

    std::u16string states;
    const IXMLDOMNodeListPtr bits = description->selectNodes(u"./BitEnumeratorList/BitEnumerator");
    while (const IXMLDOMNodePtr bit = bits->nextNode()) {
        // A value of 5 with bits 1, 2 and 4 labelled A, B and C gives "A: on, B: off, C: on".
        const bool isSet = ToBits(value) & ToBits(GetAttribute(bit, u"value"));
        if (!states.empty()) states += u", ";
        states += GetAttribute(bit, u"label") + (isSet ? u": on" : u": off");
    }
    return states.empty() ? value : states;
}

}  // namespace

ParameterText::ParameterText(const IXMLDOMNodePtr& description)
    : label(GetAttribute(description, u"label")),
      value(DescribeValue(description)),
      unit(GetAttribute(description, u"unit")),
      isChoice(description->selectSingleNode(u"./ChoiceCollection") != nullptr) {}
