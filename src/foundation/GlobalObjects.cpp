// The process-wide objects of the library. They exist from its load to its unload and are reached through the
// accessors below, each declared with its class.
#include "foundation/DefaultErrorTexts.h"
#include "foundation/GIT.h"
#include "foundation/RingLogger.h"
#include "foundation/Threading.h"

namespace {

// Members are made in this order and destroyed in reverse: what is used by others stands before them.
//
// XML loader, language support, operating-system abstraction, null namespace manager, FDT namespace manager,
// logger, default error texts, global interface table.
struct GlobalObjects {
    Threading::COsAbstraction osAbstraction;
    CRingLogger logger;
    CDefaultErrorTextsImpl defaultErrorTexts;
    CGIT interfaceTable;
};

GlobalObjects objects;

}  // namespace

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
