#pragma once

#include "foundation/Guards.h"

// The code of the error that the body raises; 0 when it raises none.
template <class Body>
uint16_t ErrorOf(const Body& body) {
    const CBaseException error = HoldErrors(u"", body);
    return error.IsSet() ? error.GetErrorCode() : uint16_t{0};
}
