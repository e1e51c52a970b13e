#pragma once

#include <utility>

#include "foundation/Guards.h"

// Runs the body of an initializer: an error ends it and is logged, what was done before stays. Nothing gets
// out.
template <class Body>
void InitializeGuarded(const Location& initializer, Body&& body) {
    try {
        const CBaseException error = HoldErrors(initializer, std::forward<Body>(body));
        if (error.IsSet()) LogError(u"", error);
    } catch (...) {
        // Even the log record has failed; there is no other place to tell it.
    }
}
