// What a body raises, for tests that expect it to fail.
#pragma once

#include <string>

#include "foundation/Guards.h"
#include "platform/text/Text.h"

// The error's code; 0 when the body raises none.
template <class Body>
uint16_t ErrorOf(const Body& body) {
    const CBaseException error = HoldErrors(u"", body);
    return error.IsSet() ? error.GetErrorCode() : uint16_t{0};
}

// The error's code and detail, or the message of a COM error; "" when the body raises none.
template <class Body>
std::string Raised(const Body& body) {
    try {
        body();
        return "";
    } catch (const CBaseException& error) {
        return std::to_string(error.GetErrorCode()) + " " + text::ToUtf8(error.GetDetail());
    } catch (const _com_error& error) {
        return text::ToUtf8(error.ErrorMessage());
    }
}
