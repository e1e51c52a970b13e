// The three guards: a body that must not let an exception out runs in one of them.
//
//     LogErrors(deviceTag, u"CDTMBase::_InitNew", [&] { ... });          log it and go on
//     CBaseException error = HoldErrors(u"CPersistence::Load", [&] { ... });   keep it for later
//     RethrowErrors(u"CHartAccess::Connect", [&] { ... });               pass it on with the location added
//
// All of them catch everything: CBaseException, _com_error, a thrown text, standard exceptions, outside
// exceptions and anything else.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <utility>

#include "foundation/Exceptions.h"

// The exception being handled, as the guards see it. Call it in a catch block only.
struct CaughtException {
    CBaseException converted;  // with the guard's location in front
    // What a logging guard writes in place of the converted one's location and message. Without a text it is
    // the message, which is looked up only then: that takes the lock of the language texts.
    std::u16string location;
    std::optional<std::u16string> text;
};
CaughtException DescribeCurrentException(const Location& location);

void LogCurrentException(std::u16string_view context, const Location& location);  // one record of level 1
void LogError(std::u16string_view context, const CBaseException& error);          // likewise, for a held one

// True when the body ran to its end.
template <class Body>
bool LogErrors(std::u16string_view context, const Location& location, Body&& body) {
    try {
        std::forward<Body>(body)();
        return true;
    } catch (...) {
        LogCurrentException(context, location);
        return false;
    }
}

template <class Body>
[[nodiscard]] CBaseException HoldErrors(const Location& location, Body&& body) {
    try {
        std::forward<Body>(body)();
        return {};
    } catch (...) {
        return DescribeCurrentException(location).converted;
    }
}

template <class Body>
decltype(auto) RethrowErrors(const Location& location, Body&& body) {
    try {
        return std::forward<Body>(body)();
    } catch (...) {
        throw DescribeCurrentException(location).converted;
    }
}
