/*
 * Loads a template from text or from a file and then translates its attribute values in place.
 */
#include "fdt/documents/TemplateDocument.h"

#include "foundation/Guards.h"
#include "foundation/Translator.h"
#include "foundation/XMLLoader.h"

void CTemplateDocument::LoadTemplate(std::u16string_view xml) {
    RethrowErrors(u"CTemplateDocument::LoadTemplate", [&] {
        // Dropped before the load, so that a load that raises leaves null and not the previous
        // document.
        document_ = nullptr;
        document_ = LoadXml(xml);
        CTranslator::TranslateAttributeValues(document_);
    });
}

void CTemplateDocument::LoadTemplateFromFile(std::u16string_view path) {
    RethrowErrors(u"CTemplateDocument::LoadTemplateFromFile", [&] {
        document_ = nullptr;
        document_ = GetXMLLoader()->LoadFromFile(path, false, GetFdtNamespaceManager());
        CTranslator::TranslateAttributeValues(document_);
    });
}
