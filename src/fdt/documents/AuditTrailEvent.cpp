#include "fdt/documents/AuditTrailEvent.h"

#include "foundation/Exceptions.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

void CAuditTrailEvent::InitFunctionEvent(std::u16string_view displayText) {
    LoadTemplate(u"<AuditTrailFunctionEvent fdt:display=''/>");
    CXMLUtilities::SetAttributeValue(document_, u"//AuditTrailFunctionEvent", u"fdt:display", displayText);
}

void CAuditTrailEvent::InitVariableEvent(std::u16string_view variable, std::u16string_view oldDisplayText,
                                         std::u16string_view newDisplayText) {
    LoadTemplate(
        u"<AuditTrailVariableEvent fdt:name=''>"
        u"<ChangedFrom><AuditTrailVariable fdt:display=''/></ChangedFrom>"
        u"<ChangedTo><AuditTrailVariable fdt:display=''/></ChangedTo>"
        u"</AuditTrailVariableEvent>");
    CXMLUtilities::SetAttributeValue(document_, u"//AuditTrailVariableEvent", u"fdt:name", variable);
    CXMLUtilities::SetAttributeValue(document_, u"//ChangedFrom/AuditTrailVariable", u"fdt:display",
                                     oldDisplayText);
    CXMLUtilities::SetAttributeValue(document_, u"//ChangedTo/AuditTrailVariable", u"fdt:display",
                                     newDisplayText);
}

void CAuditTrailEvent::LoadTemplate(std::u16string_view event) {
    document_ = nullptr;
    std::u16string xml =
        u"<?xml version='1.0'?><FDT xmlns='x-schema:DTMAuditTrailSchema.xml'"
        u" xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><AuditTrailEvent>";
    xml.append(event).append(u"</AuditTrailEvent></FDT>");
    document_ = GetXMLLoader()->LoadFromString(xml, false, GetNullNamespaceManager());
}

std::u16string CAuditTrailEvent::GetXML() const {
    constexpr const char16_t* kHere = u"CAuditTrailEvent::GetXML";
    if (!document_) throw CBaseException(kHere, ErrorCode::NotInitialized);
    std::u16string xml = document_->xml();
    GetXMLLoader()->Validate(kHere, xml, true);
    return xml;
}
