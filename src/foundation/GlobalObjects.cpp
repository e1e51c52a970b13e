// The process-wide objects of the library, reached through the accessors below, each declared with its class.
#include "foundation/DefaultErrorTexts.h"
#include "foundation/GIT.h"
#include "foundation/LanguageSupportImpl.h"
#include "foundation/RingLogger.h"
#include "foundation/XMLLoaderImpl.h"
#include "platform/threads/ProcessWide.h"

namespace {

// They use one another, but none does so while it is made.
struct GlobalObjects {
    CXMLLoaderImpl xmlLoader;
    CLanguageSupportImpl languageSupport;
    CNullNamespaceManager nullNamespaces;
    CFdtCommonNamespaceManager fdtNamespaces;
    CRingLogger logger;
    CDefaultErrorTextsImpl defaultErrorTexts;
    CGIT interfaceTable;
};

GlobalObjects& Objects() {
    return ProcessWide<GlobalObjects>();
}

}  // namespace

CXMLLoader* GetXMLLoader() {
    return &Objects().xmlLoader;
}

CLanguageSupport* GetLanguageSupport() {
    return &Objects().languageSupport;
}

std::u16string GetLanguageText(std::u16string_view key) {
    return Objects().languageSupport.GetText(key);
}

const INamespaceManager& GetNullNamespaceManager() {
    return Objects().nullNamespaces;
}

const INamespaceManager& GetFdtNamespaceManager() {
    return Objects().fdtNamespaces;
}

CLogger* GetLogger() {
    return &Objects().logger;
}

CDefaultErrorTexts* GetDefaultErrorTexts() {
    return &Objects().defaultErrorTexts;
}

CGIT* CGIT::GetInstance() {
    return &Objects().interfaceTable;
}

CGIT* GetGIT() {
    return CGIT::GetInstance();
}
