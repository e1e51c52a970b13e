// Dates as the user writes them.
#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace text {

// "2011-03-15" in the short form of the user's locale; nothing when it isn't a date of that form.
std::optional<std::u16string> ToUserDate(std::u16string_view date);

}  // namespace text
