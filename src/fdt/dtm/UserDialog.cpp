#include "fdt/dtm/UserDialog.h"

#include "fdt/dtm/ContainerServices.h"
#include "foundation/FdtEnumTexts.h"
#include "foundation/Guards.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

namespace {

constexpr std::u16string_view kUserMessage =
    u"<?xml version='1.0'?><FDT xmlns='x-schema:FDTUserMessageSchema.xml'"
    u" xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
    u"<FDTUserMessage messageType='' messageButtons='' messageDefault='' title='' >"
    u"<TextLine fdt:string=''/></FDTUserMessage></FDT>";

std::u16string MakeUserMessage(int32_t type, std::u16string_view title, std::u16string_view text,
                               int32_t buttons, int32_t defaultButton) {
    const IXMLDOMDocument2Ptr document =
        GetXMLLoader()->LoadFromString(kUserMessage, false, GetNullNamespaceManager());
    const auto fill = [&](std::u16string_view xpath, std::u16string_view value) {
        CXMLUtilities::SetNodeValue(document, xpath, value);
    };
    fill(u"//TextLine/@fdt:string", text);
    fill(u"//FDTUserMessage/@title", title);
    fill(u"//FDTUserMessage/@messageType", MessageTypeToString(type));
    fill(u"//FDTUserMessage/@messageButtons", MessageButtonsToString(buttons));
    fill(u"//FDTUserMessage/@messageDefault", MessageButtonToString(defaultButton));

    std::u16string xml = document->xml();
    GetXMLLoader()->Validate(Location(u"CUserDialog::ShowDialog").Text(), xml, true);
    return xml;
}

}  // namespace

void CUserDialog::ShowDialog(int32_t type, std::u16string_view title, std::u16string_view text) {
    container_->UserDialog(MakeUserMessage(type, title, text, MessageButtons::Ok, DefaultButton::Ok));
}

int32_t CUserDialog::ShowDialog(int32_t type, std::u16string_view title, std::u16string_view text,
                                int32_t buttons, int32_t defaultButton) {
    int32_t result = MessageResult::NoButton;
    LogErrors(u"", u"", [&] {
        const std::u16string answer =
            container_->UserDialog(MakeUserMessage(type, title, text, buttons, defaultButton));
        const IXMLDOMDocument2Ptr document =
            GetXMLLoader()->LoadFromString(answer, false, GetNullNamespaceManager());
        result = MessageResultFromString(CXMLUtilities::GetNodeValue(document, u"//@resultMessage", true));
    });
    return result;
}
