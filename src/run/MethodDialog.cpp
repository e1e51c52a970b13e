#include "run/MethodDialog.h"

#include <algorithm>

#include "DeviceModel/methods/Operations.h"
#include "foundation/Guards.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "foundation/XmlBuilder.h"

namespace {

std::vector<std::u16string> GetValues(const IXMLDOMNodePtr& page, std::u16string_view query) {
    std::vector<std::u16string> values;
    const IXMLDOMNodeListPtr nodes = page->selectNodes(query);
    while (const IXMLDOMNodePtr node = nodes->nextNode())
        values.push_back(node->text());
    return values;
}

MethodPage Read(const IXMLDOMNodePtr& page) {
    const auto get = [&](std::u16string_view query) {
        return CXMLUtilities::GetNodeValue(page, query, false);
    };
    MethodPage read;
    read.caption = get(u"//FdtCaptionControl/@label");
    read.text = get(u"//ControlData/@label");
    // Lists and fields carry the message themselves.
    if (read.text.empty()) read.text = get(u"//GenericView/*[@tag and @showInstanceDatasetIcon]/@label");
    read.choices = GetValues(page, u"//Choice/@caption");
    read.value = get(u"//Response/Value/@value");
    read.buttons = GetValues(page, u"//FdtButtonControl/@tag");
    return read;
}

}  // namespace

bool MethodPage::Has(std::u16string_view button) const {
    return std::ranges::find(buttons, button) != buttons.end();
}

MethodDialog::MethodDialog(IOperations& operations, Person person)
    : operations_(operations), person_(std::move(person)) {
    pages_.Start(this, &MethodDialog::Show);
}

MethodDialog::~MethodDialog() {
    pages_.Stop(true);
}

void MethodDialog::NotifyControl(std::u16string_view key, ControlNotification kind,
                                 std::u16string_view payload) {
    if (key == Key) NotifyAllControls(kind, payload);
}

void MethodDialog::NotifyAllControls(ControlNotification kind, std::u16string_view payload) {
    if (kind == ControlNotification::MethodPage)
        pages_.PushBack(std::make_unique<PostedPage>(std::u16string(payload)));
}

void MethodDialog::Show(PostedPage* page) {
    LogErrors(u"", u"MethodDialog::Show", [&] {
        const IXMLDOMDocument2Ptr document = LoadXml(page->xml);
        const std::optional<MethodAnswer> answer = person_(Read(document));
        if (!answer) return;
        const CXmlBuilder response(document->selectSingleNode(u"//Response"));
        response.SetAttribute(u"clicked", answer->button);
        if (answer->value)
            CXmlBuilder(document->selectSingleNode(u"//Response/Value"))
                .SetAttribute(u"value", *answer->value);
        operations_.OnResponse(document->xml());
    });
}
