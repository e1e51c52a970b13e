#include "foundation/Location.h"

#include "foundation/Conversions.h"
#include "platform/text/Text.h"

std::u16string FormatLocation(std::u16string_view function, std::u16string_view file, uint32_t line) {
    std::u16string location(function);
    location.append(u" (").append(file).append(u":").append(CConversions::to_string(line)).append(u")");
    return location;
}

std::u16string Location::Text() const {
    if (plain_) return function_;
    return FormatLocation(function_, text::FromUtf8(where_.file_name()), where_.line());
}
