#include "DeviceModel/hart/CommandSelector.h"

#include "DeviceModel/parameters/CommonServices.h"
#include "foundation/Conversions.h"
#include "foundation/Exceptions.h"
#include "foundation/LanguageSupport.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "platform/text/Format.h"

void CCommandSelector::AddCommandIdentifier(int32_t parameterId, int32_t command, int32_t transaction,
                                            bool write) {
    (write ? writeIdentifiers_ : readIdentifiers_)[parameterId].emplace_back(command, transaction);
}

CCommandIdentifier CCommandSelector::GetCommandIdentifierForParameter(int32_t parameterId, bool write) const {
    const Identifiers& identifiers = write ? writeIdentifiers_ : readIdentifiers_;
    const auto entry = identifiers.find(parameterId);
    if (entry != identifiers.end()) return entry->second.front();

    // Whoever reads what is on the screen again and again asks for values without a command, too.
    services_.GetLogger()->Log(write ? Severity::Error : Severity::Trace,
                               text::Format(write ? u"No command to write parameter with ID %d"
                                                  : u"No command to read parameter with ID %d",
                                            parameterId),
                               {});
    throw CBaseException(
        u"CCommandSelector::GetCommandIdentifierForParameter",
        GetLanguageText(write ? u"COMMAND_SELECTOR_NO_COMMAND_WRITE" : u"COMMAND_SELECTOR_NO_COMMAND_READ"),
        {});
}

bool CCommandSelector::HasCommandIdentifier(int32_t parameterId, bool write) const {
    return (write ? writeIdentifiers_ : readIdentifiers_).contains(parameterId);
}

bool CCommandIdentifierHelper::Parse(std::u16string_view xml) {
    const IXMLDOMDocument2Ptr document = LoadValidXml(xml);
    const IXMLDOMNodePtr root = document->selectSingleNode(u"/CommandIdentifier");
    if (!root) return false;
    const auto number = [&](std::u16string_view attribute) {
        return CConversions::to_byte(CXMLUtilities::GetNodeValue(root, attribute, false), 10);
    };
    const uint8_t command = number(u"./@commandNumber");
    const uint8_t transaction = number(u"./@commandTransaction");
    commandNumber_ = command;
    transactionNumber_ = transaction;
    return true;
}
