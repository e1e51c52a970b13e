// Where something happened: the function, and the file and line of the code that names it.
#pragma once

#include <cstdint>
#include <source_location>
#include <string>
#include <string_view>

// function + " (" + file + ":" + line + ")": the location text of every exception and log record.
std::u16string FormatLocation(std::u16string_view function, std::u16string_view file, uint32_t line);

// Built from the function's name alone wherever a location is asked for: file and line are those of the
// caller.
class Location {
  public:
    Location(const char16_t* function, std::source_location where = std::source_location::current())
        : function_(function), where_(where) {}

    // A fixed text without file and line.
    static Location Plain(const char16_t* text) {
        Location location(text);
        location.plain_ = true;
        return location;
    }

    std::u16string Text() const;

  private:
    const char16_t* function_;
    std::source_location where_;
    bool plain_ = false;
};
