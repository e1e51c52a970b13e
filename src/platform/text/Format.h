// The one formatter: printf-like templates from the language file and from device data, filled safely.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>
#include <variant>

namespace text {

class FormatArgument {
  public:
    FormatArgument(int32_t value) : value_(value) {}
    FormatArgument(uint32_t value) : value_(value) {}
    FormatArgument(int64_t value) : value_(value) {}
    FormatArgument(uint64_t value) : value_(value) {}
    FormatArgument(double value) : value_(value) {}
    FormatArgument(std::u16string_view value) : value_(value) {}
    FormatArgument(const std::u16string& value) : value_(std::u16string_view(value)) {}
    FormatArgument(const char16_t* value) : value_(std::u16string_view(value ? value : u"")) {}

    using Value = std::variant<int32_t, uint32_t, int64_t, uint64_t, double, std::u16string_view>;
    const Value& Get() const { return value_; }

  private:
    Value value_;
};

// Each conversion (%d %u %ld %lu %x %X %c %f %e %g %G %s with flags, width and precision) takes the next
// argument by that argument's own type, sign and size: "%s" given a number prints the number, "%d" given 2.5
// prints 2.5, "%u" given -1 prints -1. "%%" gives "%". A conversion without an argument, and anything
// unknown, stays in the text as it is. Exponents have at least two digits. A text can have any length; what
// width and precision add to a number is limited.
std::u16string FormatList(std::u16string_view format, std::initializer_list<FormatArgument> arguments);

template <class... Arguments>
std::u16string Format(std::u16string_view format, const Arguments&... arguments) {
    return FormatList(format, {FormatArgument(arguments)...});
}

}  // namespace text
