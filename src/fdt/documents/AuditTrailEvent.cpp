/*
 * Builds one audit trail document at a time and keeps it as text. Both Init methods assemble the
 * XML and overwrite xml_, so the last one called decides what GetXML returns. The schema check
 * runs when the text is fetched, so an entry that doesn't fit shows up there and not in the Init
 * call.
 */
#include "fdt/documents/AuditTrailEvent.h"

#include "foundation/Exceptions.h"
#include "foundation/XMLLoader.h"
#include "foundation/XmlBuilder.h"

namespace {

CXmlBuilder NewEvent() {
    return CXmlBuilder::FdtDocument(u"x-schema:DTMAuditTrailSchema.xml").AddElement(u"AuditTrailEvent");
}

}  // namespace

void CAuditTrailEvent::InitFunctionEvent(std::u16string_view displayText) {
    const CXmlBuilder event = NewEvent();
    event.AddElement(u"AuditTrailFunctionEvent", {{u"fdt:display", displayText}});
    xml_ = event.GetXML();
}

void CAuditTrailEvent::InitVariableEvent(std::u16string_view variable, std::u16string_view oldDisplayText,
                                         std::u16string_view newDisplayText) {
    // The builder stands on the inner element here, so ChangedFrom and ChangedTo become siblings
    // inside AuditTrailVariableEvent.
    const CXmlBuilder event = NewEvent().AddElement(u"AuditTrailVariableEvent", {{u"fdt:name", variable}});
    event.AddElement(u"ChangedFrom").AddElement(u"AuditTrailVariable", {{u"fdt:display", oldDisplayText}});
    event.AddElement(u"ChangedTo").AddElement(u"AuditTrailVariable", {{u"fdt:display", newDisplayText}});
    xml_ = event.GetXML();
}

std::u16string CAuditTrailEvent::GetXML() const {
    constexpr const char16_t* kHere = u"CAuditTrailEvent::GetXML";
    if (xml_.empty()) throw CBaseException(kHere, ErrorCode::NotInitialized);
    GetXMLLoader()->Validate(kHere, xml_, true);
    return xml_;
}
