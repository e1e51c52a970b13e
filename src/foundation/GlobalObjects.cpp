// The process-wide objects of the library. They exist from its load to its unload and are reached through the
// accessors below, each declared with its class.
#include "foundation/DefaultErrorTexts.h"
#include "foundation/RingLogger.h"

namespace {

// Members are made in this order and destroyed in reverse: what is used by others stands before them.
//
// XML loader, language support, operating-system abstraction, null namespace manager, FDT namespace manager,
// logger, default error texts, global interface table.
struct GlobalObjects {
    CRingLogger logger;
    CDefaultErrorTextsImpl defaultErrorTexts;
};

GlobalObjects objects;

}  // namespace

CLogger* GetLogger() {
    return &objects.logger;
}

CDefaultErrorTexts* GetDefaultErrorTexts() {
    return &objects.defaultErrorTexts;
}
