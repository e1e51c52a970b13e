#pragma once

#include "platform/com/Error.h"

// The code of the COM error that the body raises; S_OK when it raises none.
template <class Body>
HRESULT ComErrorOf(const Body& body) {
    try {
        body();
    } catch (const _com_error& error) {
        return error.Error();
    }
    return S_OK;
}
