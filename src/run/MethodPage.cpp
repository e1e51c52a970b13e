/*
 * Turns the XML of a method page into a MethodPage, reads a typed line as an answer to it, and
 * writes that answer into the XML. Interpret works on the fields that Read has filled. FillIn
 * parses the XML anew, so it needs the same document that the page was read from.
 */
#include "run/MethodPage.h"

#include <algorithm>

#include "frame/Documents.h"
#include "platform/text/Format.h"
#include "platform/text/Text.h"

MethodPage MethodPage::Read(std::u16string_view xml) {
    const IXMLDOMDocument2Ptr document = LoadDocument(xml);
    MethodPage page;
    page.caption = FindText(document, u"//FdtCaptionControl/@label");
    // Lists and fields carry the message themselves; only they have that attribute.
    page.text = FindText(document, u"//GenericView/*[@showInstanceDatasetIcon]/@label");
    if (page.text.empty()) page.text = FindText(document, u"//ControlData/@label");

    const IXMLDOMNodeListPtr choices = document->selectNodes(u"//Choice");
    while (const IXMLDOMNodePtr choice = choices->nextNode())
        page.choices.push_back({GetAttribute(choice, u"caption"), GetAttribute(choice, u"tag")});
    // A missing attribute leaves the value unset, which differs from an empty one: Interpret then
    // takes nothing but buttons.
    if (const IXMLDOMNodePtr value = document->selectSingleNode(u"//Response/Value/@value"))
        page.value = value->text();
    page.unit = FindText(document, u"//ControlData/@unit");
    const IXMLDOMNodeListPtr buttons = document->selectNodes(u"//FdtButtonControl/@tag");
    while (const IXMLDOMNodePtr button = buttons->nextNode())
        page.buttons.push_back(button->text());
    return page;
}

bool MethodPage::Has(std::u16string_view button) const {
    return std::ranges::find(buttons, button) != buttons.end();
}

std::optional<MethodAnswer> MethodPage::Interpret(std::u16string_view line) const {
    // The buttons are compared in lower case and before the value, so "Cancel" cancels even where
    // a value is asked for.
    const std::u16string button = line.empty() ? u"ok" : text::ToLower(line);
    if (Has(button)) return MethodAnswer{button};
    if (!value || line.empty()) return std::nullopt;
    if (choices.empty()) return MethodAnswer{u"ok", std::u16string(line)};
    // With three choices, "2" gives choices[1].value, while "0", "4" and "02" match nothing.
    for (size_t index = 0; index < choices.size(); ++index)
        if (line == text::Format(u"%u", static_cast<uint32_t>(index + 1)))
            return MethodAnswer{u"ok", choices[index].value};
    return std::nullopt;
}

std::u16string FillIn(std::u16string_view page, const MethodAnswer& answer) {
    const IXMLDOMDocument2Ptr document = LoadDocument(page);
    document->selectSingleNode(u"//Response").As<IXMLDOMElement>()->setAttribute(u"clicked", answer.button);
    // Without a value the attribute stays untouched, so the page's own proposal goes back.
    if (answer.value)
        document->selectSingleNode(u"//Response/Value")
            .As<IXMLDOMElement>()
            ->setAttribute(u"value", *answer.value);
    return document->xml();
}
