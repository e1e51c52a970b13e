/*
 * Runs the support routine of badly behaving window handlers with one User.
 */
#include "support/WorstHandlers.h"

namespace {

TEST(WindowThreads, SurviveHandlersThatDoTheirWorst) {
    User user;
    LetHandlersDoTheirWorst(user);
}

}  // namespace
