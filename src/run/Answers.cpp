/*
 * Takes answers line by line from the stream, waiting for one or first asking the terminal whether
 * there is any.
 */
#include "run/Answers.h"

#include <poll.h>

#include <algorithm>
#include <istream>

#include "platform/text/Text.h"

std::optional<std::u16string> Answers::Wait() {
    std::string line;
    if (!std::getline(lines_, line)) return std::nullopt;
    // For a line of blanks start is the size and the length below wraps round; substr cuts that to
    // an empty answer.
    const size_t start = std::min(line.find_first_not_of(' '), line.size());
    return text::FromUtf8(line.substr(start, line.find_last_not_of(' ') + 1 - start));
}

std::optional<std::u16string> Answers::TakeTyped() {
    pollfd typed{terminal_, POLLIN, 0};  // a terminal hands over whole lines
    return poll(&typed, 1, 0) > 0 ? Wait() : std::nullopt;
}
