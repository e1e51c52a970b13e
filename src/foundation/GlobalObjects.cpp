// The process-wide objects of the library. They exist from its load to its unload and are reached through the
// accessors below, each declared with its class.
#include "foundation/DefaultErrorTexts.h"
#include "foundation/GIT.h"
#include "foundation/LanguageSupportImpl.h"
#include "foundation/RingLogger.h"
#include "foundation/Threading.h"
#include "foundation/XMLLoaderImpl.h"

namespace {

// They use one another, but none does so while it is made or destroyed.
struct GlobalObjects {
    CXMLLoaderImpl xmlLoader;
    CLanguageSupportImpl languageSupport;
    Threading::COsAbstraction osAbstraction;
    CNullNamespaceManager nullNamespaces;
    CFdtCommonNamespaceManager fdtNamespaces;
    CRingLogger logger;
    CDefaultErrorTextsImpl defaultErrorTexts;
    CGIT interfaceTable;
};

GlobalObjects objects;

}  // namespace

CXMLLoader* GetXMLLoader() {
    return &objects.xmlLoader;
}

CLanguageSupport* GetLanguageSupport() {
    return &objects.languageSupport;
}

std::u16string GetLanguageText(std::u16string_view key) {
    return objects.languageSupport.GetText(key);
}

const INamespaceManager& GetNullNamespaceManager() {
    return objects.nullNamespaces;
}

const INamespaceManager& GetFdtNamespaceManager() {
    return objects.fdtNamespaces;
}

Threading::COsAbstraction* GetOsAbstraction() {
    return &objects.osAbstraction;
}

CLogger* GetLogger() {
    return &objects.logger;
}

CDefaultErrorTexts* GetDefaultErrorTexts() {
    return &objects.defaultErrorTexts;
}

CGIT* CGIT::GetInstance() {
    return &objects.interfaceTable;
}

CGIT* GetGIT() {
    return CGIT::GetInstance();
}
