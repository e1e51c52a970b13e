#include "fdt/dtm/UserDialog.h"

#include "fdt/dtm/ContainerServices.h"
#include "foundation/FdtEnumTexts.h"
#include "foundation/Guards.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "foundation/XmlBuilder.h"

namespace {

std::u16string MakeUserMessage(MessageType type, std::u16string_view title, std::u16string_view text,
                               MessageButtons buttons, DefaultButton defaultButton) {
    const CXmlBuilder fdt = CXmlBuilder::FdtDocument(u"x-schema:FDTUserMessageSchema.xml");
    fdt.AddElement(u"FDTUserMessage", {{u"messageType", MessageTypeToString(type)},
                                       {u"messageButtons", MessageButtonsToString(buttons)},
                                       {u"messageDefault", MessageButtonToString(defaultButton)},
                                       {u"title", title}})
        .AddElement(u"TextLine", {{u"fdt:string", text}});
    std::u16string xml = fdt.GetXML();
    GetXMLLoader()->Validate(Location(u"CUserDialog::ShowDialog").Text(), xml, true);
    return xml;
}

}  // namespace

void CUserDialog::ShowDialog(MessageType type, std::u16string_view title, std::u16string_view text) {
    container_->UserDialog(MakeUserMessage(type, title, text, MessageButtons::Ok, DefaultButton::Ok));
}

MessageResult CUserDialog::ShowDialog(MessageType type, std::u16string_view title, std::u16string_view text,
                                      MessageButtons buttons, DefaultButton defaultButton) {
    MessageResult result = MessageResult::NoButton;
    LogErrors(u"", u"", [&] {
        const std::u16string answer =
            container_->UserDialog(MakeUserMessage(type, title, text, buttons, defaultButton));
        result =
            MessageResultFromString(CXMLUtilities::GetNodeValue(LoadXml(answer), u"//@resultMessage", true));
    });
    return result;
}
