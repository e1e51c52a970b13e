#include "foundation/NamespaceManager.h"

#include "foundation/StringUtilities.h"

void CNullNamespaceManager::ApplyToDocument(const IXMLDOMDocument2Ptr&) const {}

void CNullNamespaceManager::AddNamespace(std::u16string_view, std::u16string_view) {}

void CNamespaceManager::ApplyToDocument(const IXMLDOMDocument2Ptr& document) const {
    if (document && !declarations_.empty()) document->setProperty(u"SelectionNamespaces", declarations_);
}

void CNamespaceManager::AddNamespace(std::u16string_view prefix, std::u16string_view uri) {
    const std::u16string declaration = CStringUtilities::ReplaceFirst(u"xmlns:{0}='{1}' ", u"{0}", prefix);
    declarations_ += CStringUtilities::ReplaceFirst(declaration, u"{1}", uri);
}

CFdtCommonNamespaceManager::CFdtCommonNamespaceManager() {
    declarations_.AddNamespace(u"fdt", u"x-schema:FDTDataTypesSchema.xml");
    declarations_.AddNamespace(u"dtmInfo", u"x-schema:DTMInformationSchema.xml");
    declarations_.AddNamespace(u"dtmPara", u"x-schema:DTMParameterSchema.xml");
    declarations_.AddNamespace(u"appId", u"x-schema:FDTApplicationIdSchema.xml");
    declarations_.AddNamespace(u"func", u"x-schema:DTMFunctionsSchema.xml");
    declarations_.AddNamespace(u"ops", u"x-schema:FDTOperationPhaseSchema.xml");
}

void CFdtCommonNamespaceManager::ApplyToDocument(const IXMLDOMDocument2Ptr& document) const {
    declarations_.ApplyToDocument(document);
}

void CFdtCommonNamespaceManager::AddNamespace(std::u16string_view, std::u16string_view) {}
