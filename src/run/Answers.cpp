#include "run/Answers.h"

#include <poll.h>

#include <istream>

#include "foundation/StringUtilities.h"
#include "platform/text/Text.h"

std::optional<std::u16string> Answers::Wait() {
    std::string line;
    if (!std::getline(lines_, line)) return std::nullopt;
    return CStringUtilities::Trim(text::FromUtf8(line));
}

std::optional<std::u16string> Answers::TakeTyped() {
    pollfd typed{terminal_, POLLIN, 0};  // a terminal hands over whole lines
    return poll(&typed, 1, 0) > 0 ? Wait() : std::nullopt;
}
