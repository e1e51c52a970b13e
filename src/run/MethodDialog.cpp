/*
 * Answers the pages of a device method in place of a user interface. Notifications bring each page
 * as XML and queue it with a number; on the queue's thread Show reads it into a MethodPage, asks
 * the person, writes the answer into the same document and hands that to the operations. The
 * counter latest_ links the two threads: an answer counts only while its page is still the latest.
 */
#include "run/MethodDialog.h"

#include <algorithm>

#include "DeviceModel/methods/Operations.h"
#include "foundation/Conversions.h"
#include "foundation/Guards.h"
#include "foundation/StringUtilities.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "foundation/XmlBuilder.h"
#include "run/ConsoleFrame.h"

namespace {

MethodPage Read(const IXMLDOMDocument2Ptr& document) {
    const auto get = [&](std::u16string_view query) {
        return CXMLUtilities::GetNodeValue(document, query, false);
    };
    MethodPage page;
    page.caption = get(u"//FdtCaptionControl/@label");
    // Lists and fields carry the message themselves; only they have that attribute.
    page.text = get(u"//GenericView/*[@showInstanceDatasetIcon]/@label");
    if (page.text.empty()) page.text = get(u"//ControlData/@label");

    const IXMLDOMNodeListPtr choices = document->selectNodes(u"//Choice");
    while (const IXMLDOMNodePtr choice = choices->nextNode())
        page.choices.push_back({CXMLUtilities::GetAttributeValue(choice, u"", u"caption", false),
                                CXMLUtilities::GetAttributeValue(choice, u"", u"tag", false)});
    // Tells a missing value from an empty one: without the attribute the page asks for nothing,
    // with an empty one it proposes an empty text.
    if (const IXMLDOMNodePtr value = document->selectSingleNode(u"//Response/Value/@value"))
        page.value = value->text();
    page.unit = get(u"//ControlData/@unit");
    const IXMLDOMNodeListPtr buttons = document->selectNodes(u"//FdtButtonControl/@tag");
    while (const IXMLDOMNodePtr button = buttons->nextNode())
        page.buttons.push_back(button->text());
    return page;
}

}  // namespace

bool MethodPage::Has(std::u16string_view button) const {
    return std::ranges::find(buttons, button) != buttons.end();
}

// Buttons go first and in any case of letters, so a line that equals a button's name is that
// button, even where a value is asked for. An answer with a button alone leaves the proposed value
// as it is.
std::optional<MethodAnswer> MethodPage::Interpret(std::u16string_view line) const {
    const std::u16string button = line.empty() ? u"ok" : CStringUtilities::ToLower(line);
    if (Has(button)) return MethodAnswer{button};
    if (!value || line.empty()) return std::nullopt;
    if (choices.empty()) return MethodAnswer{u"ok", std::u16string(line)};
    // Compared as text: 2 takes the second choice, while 0, 02 or a number past the end gives
    // none.
    for (size_t index = 0; index < choices.size(); ++index)
        if (line == CConversions::to_string(static_cast<uint32_t>(index + 1)))
            return MethodAnswer{u"ok", choices[index].value};
    return std::nullopt;
}

MethodDialog::MethodDialog(CConsoleFrame& frame, IOperations& operations, Person person)
    : frame_(frame), operations_(operations), person_(std::move(person)) {
    // The queue must run before the frame knows the dialog, since a page may come at once.
    pages_.Start(this, &MethodDialog::Show);
    frame_.SetControl(this);
}

MethodDialog::~MethodDialog() {
    // The reverse of the constructor: the frame lets go of the dialog before the queue stops.
    frame_.SetControl(nullptr);
    pages_.Stop(true);
}

void MethodDialog::NotifyControl(std::u16string_view key, ControlNotification kind,
                                 std::u16string_view payload) {
    if (key == Key) NotifyAllControls(kind, payload);
}

void MethodDialog::NotifyAllControls(ControlNotification kind, std::u16string_view payload) {
    // The payload is copied because the view needn't outlive this call, while the page waits for
    // its turn.
    if (kind == ControlNotification::MethodPage)
        pages_.PushBack(std::make_unique<PostedPage>(std::u16string(payload), ++latest_));
    else if (kind == ControlNotification::MethodEnded)
        ++latest_;
}

void MethodDialog::Show(PostedPage* page) {
    LogErrors(u"", u"MethodDialog::Show", [&] {
        const IXMLDOMDocument2Ptr document = LoadXml(page->xml);
        const std::optional<MethodAnswer> answer = person_(Read(document));
        // The method may have gone on meanwhile: the answer isn't meant for the next page.
        if (!answer || page->number != latest_) return;
        CXmlBuilder(document->selectSingleNode(u"//Response")).SetAttribute(u"clicked", answer->button);
        if (answer->value)
            CXmlBuilder(document->selectSingleNode(u"//Response/Value"))
                .SetAttribute(u"value", *answer->value);
        // Goes back as the whole page, with only the attributes set above changed.
        operations_.OnResponse(document->xml());
    });
}
