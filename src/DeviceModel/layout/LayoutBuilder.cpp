#include "DeviceModel/layout/LayoutBuilder.h"

#include "foundation/Guards.h"
#include "foundation/Translator.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"

void CLayoutBuilder::Initialize(std::u16string_view path) {
    RethrowErrors(u"CLayoutBuilder::Initialize",
                  [&] { document_ = GetXMLLoader()->LoadFromFile(path, true, GetNullNamespaceManager()); });
}

std::u16string CLayoutBuilder::GetLayout(std::u16string_view uiProgId) const {
    const IXMLDOMNodeListPtr layouts = document_->selectNodes(u"//UILayoutDescription");
    IXMLDOMNodePtr chosen;
    while (const IXMLDOMNodePtr layout = layouts->nextNode()) {
        const std::u16string progId = CXMLUtilities::GetAttributeValue(layout, u"", u"progId", false);
        if (!progId.empty() && progId == uiProgId) {
            chosen = layout;
            break;
        }
        if (progId.empty() && !chosen) chosen = layout;
    }
    if (!chosen) return u"<UILayoutDescription />";
    const IXMLDOMDocument2Ptr result = LoadXml(chosen->xml());
    CTranslator::TranslateAttributeValues(result);
    return result->xml();
}
