/*
 * Reads Choice elements into a list and finds entries in it by tag. A selection is kept as an
 * index, with -1 for none, which GetAt turns into the null choice.
 */
#include "ui/Choices.h"

#include <stdexcept>

#include "foundation/Conversions.h"
#include "ui/XmlHelpers.h"

const CChoice& CChoiceCollection::GetAt(int32_t index) const {
    // Static, because the caller gets a reference that must outlive the call.
    static const CChoice kNull{u"", u"", true};
    return index >= 0 && index < GetCount() ? choices_[index] : kNull;
}

int32_t CChoiceCollection::SelectByTag(std::u16string_view tag) {
    const auto found = std::ranges::find(choices_, tag, &CChoice::tag);
    // An unknown tag clears the earlier selection. Of equal tags the first is taken.
    selected_ = found == choices_.end() ? -1 : static_cast<int32_t>(found - choices_.begin());
    return selected_;
}

CChoiceCollection ReadChoices(const IXMLDOMNodePtr& element) {
    std::vector<CChoice> choices;
    const IXMLDOMNodeListPtr nodes = element->selectNodes(u".//Choice");
    while (const IXMLDOMNodePtr node = nodes->nextNode())
        choices.push_back(
            {.caption = SelectNodeValue(node, u"./@caption"), .tag = SelectNodeValue(node, u"./@tag")});
    return CChoiceCollection(std::move(choices));
}

std::u16string GetCurrentCaption(const IXMLDOMNodePtr& controlData) {
    const uint32_t value = CConversions::to_ulong(SelectNodeValue(controlData, u"./@value"), 10);
    const CChoiceCollection choices = ReadChoices(controlData);
    std::u16string caption;
    try {
        // Tags are compared as numbers, not as text. The loop runs on after a match, so of several
        // equal ones the last gives the caption.
        for (int32_t i = 0; i < choices.GetCount(); ++i)
            if (CConversions::to_ulong(choices.GetAt(i).tag, 10) == value) caption = choices.GetAt(i).caption;
    } catch (const std::exception&) {
        // those before the malformed tag count
    }
    return caption;
}
