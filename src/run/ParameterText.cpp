#include "run/ParameterText.h"

#include "foundation/Conversions.h"
#include "foundation/XMLUtilities.h"

namespace {

std::u16string Get(const IXMLDOMNodePtr& element, std::u16string_view attribute) {
    return CXMLUtilities::GetAttributeValue(element, u"", attribute, false);
}

std::u16string DescribeValue(const IXMLDOMNodePtr& description) {
    const std::u16string value = Get(description, u"value");
    const IXMLDOMNodeListPtr choices = description->selectNodes(u"./ChoiceCollection/Choice");
    while (const IXMLDOMNodePtr choice = choices->nextNode())
        if (Get(choice, u"tag") == value) return Get(choice, u"caption");

    std::u16string states;
    const IXMLDOMNodeListPtr bits = description->selectNodes(u"./BitEnumeratorList/BitEnumerator");
    while (const IXMLDOMNodePtr bit = bits->nextNode()) {
        const bool isSet = CConversions::to_ulong(value, 10) & CConversions::to_ulong(Get(bit, u"value"), 10);
        if (!states.empty()) states += u", ";
        states += Get(bit, u"label") + (isSet ? u": on" : u": off");
    }
    return states.empty() ? value : states;
}

}  // namespace

ParameterText::ParameterText(const IXMLDOMNodePtr& description)
    : label(Get(description, u"label")),
      value(DescribeValue(description)),
      unit(Get(description, u"unit")),
      isChoice(description->selectSingleNode(u"./ChoiceCollection") != nullptr) {}
