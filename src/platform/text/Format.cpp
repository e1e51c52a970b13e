/*
 * Fills printf-like templates with typed arguments. FormatList copies plain text and hands each
 * percent sign to ReadConversion; a conversion that can be read takes the next argument, and the
 * type held in its variant picks the Append overload. Each overload turns its value into a sign or
 * prefix and a body, and AppendPadded brings these to the asked width. The letter therefore
 * chooses only the style, never how the argument is read.
 */
#include "platform/text/Format.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <optional>
#include <type_traits>

namespace text {

namespace {

// Templates come from files: whatever width or precision they ask for, one number never grows beyond this.
constexpr size_t kMaxPadding = 4096;

// "%" flags width "." precision size letter
struct Conversion {
    // A view into the template, so it is valid only as long as the template's characters are.
    std::u16string_view flags;
    size_t width = 0;
    std::optional<size_t> precision;
    char16_t letter = 0;
    size_t length = 0;

    bool Has(char16_t flag) const { return flags.find(flag) != flags.npos; }
    bool IsHexadecimal() const { return letter == u'x' || letter == u'X'; }
    bool IsFloat() const { return std::u16string_view(u"fFeEgG").find(letter) != std::u16string_view::npos; }
    bool IsUpperCase() const { return letter >= u'A' && letter <= u'Z'; }
};

// Expects text to begin with the percent sign, hence the start at 1. "%05.2f" gives flags "0",
// width 5, precision 2, letter f and length 6. Nothing comes back for an unknown letter or when
// the text ends before one.
std::optional<Conversion> ReadConversion(std::u16string_view text) {
    size_t at = 1;
    const auto next = [&] { return at < text.size() ? text[at] : u'\0'; };
    const auto skip = [&](std::u16string_view units) {
        const size_t first = at;
        at = std::min(text.find_first_not_of(units, at), text.size());
        return text.substr(first, at - first);
    };
    const auto number = [&] {
        size_t value = 0;
        // The value stops growing at INT32_MAX, so a long run of digits can't overflow it.
        for (const char16_t digit : skip(u"0123456789"))
            value = std::min<size_t>(value * 10 + (digit - u'0'), INT32_MAX);
        return value;
    };

    Conversion conversion;
    conversion.flags = skip(u"-+ #0");
    conversion.width = std::min(number(), kMaxPadding);
    // A point without digits means precision 0, which is not the same as having no precision.
    if (next() == u'.') {
        ++at;
        conversion.precision = number();
    }
    skip(u"hlL");  // the argument knows its own size
    conversion.letter = next();
    conversion.length = at + 1;
    if (!conversion.letter || std::u16string_view(u"diuxXcfFeEgGs").find(conversion.letter) == text.npos)
        return std::nullopt;
    return conversion;
}

// Zeros go between prefix and body, spaces outside both. With width 6, "-" and "42" give "   -42",
// or "-00042" with zeros; the flag "-" gives "-42   " and overrides zeros.
void AppendPadded(std::u16string& result, const Conversion& conversion, std::u16string_view prefix,
                  std::u16string_view body, bool withZeros) {
    const size_t length = prefix.size() + body.size();
    const size_t padding = conversion.width > length ? conversion.width - length : 0;
    const bool left = conversion.Has(u'-');
    if (!left && !withZeros) result.append(padding, u' ');
    result += prefix;
    if (!left && withZeros) result.append(padding, u'0');
    result += body;
    if (left) result.append(padding, u' ');
}

std::u16string_view Sign(const Conversion& conversion, bool negative) {
    return negative ? u"-" : conversion.Has(u'+') ? u"+" : conversion.Has(u' ') ? u" " : u"";
}

std::u16string Widen(std::string_view digits, bool upperCase) {
    std::u16string wide(digits.begin(), digits.end());
    if (upperCase)
        for (char16_t& unit : wide)
            if (unit >= u'a' && unit <= u'z') unit -= 0x20;
    return wide;
}

std::string FloatDigits(double magnitude, std::chars_format style, size_t precision) {
    std::string digits(precision + 320, '\0');  // the largest number has 309 digits before its point
    // to_chars knows no locale, so the point is a "." everywhere. Precision has to be limited by
    // the caller, since it sizes the buffer.
    const auto end = std::to_chars(digits.data(), digits.data() + digits.size(), magnitude, style,
                                   static_cast<int>(precision));
    digits.resize(static_cast<size_t>(end.ptr - digits.data()));
    return digits;
}

// With "#" the point stays, and in the general style so do the zeros behind it.
std::string FloatDigitsWithPoint(double magnitude, std::chars_format style, size_t precision) {
    if (style == std::chars_format::general) {
        const int significant = std::max(1, static_cast<int>(precision));
        // The exponent has to be read after rounding. With 6 significant digits 9.9999996 becomes
        // 1.00000e+01, so the exponent is 1, the style fixed and the precision 4, which gives
        // "10.0000".
        const std::string scientific =
            FloatDigits(magnitude, std::chars_format::scientific, static_cast<size_t>(significant - 1));
        const int exponent = std::stoi(scientific.substr(scientific.find('e') + 1));
        const bool fixed = exponent >= -4 && exponent < significant;
        style = fixed ? std::chars_format::fixed : std::chars_format::scientific;
        precision = static_cast<size_t>(significant - 1 - (fixed ? exponent : 0));
    }
    std::string digits = FloatDigits(magnitude, style, precision);
    // Without a fraction the point goes before the exponent or at the end: "3e+00" becomes
    // "3.e+00" and "3" becomes "3.".
    if (digits.find('.') == digits.npos) digits.insert(std::min(digits.find('e'), digits.size()), 1, '.');
    return digits;
}

void Append(std::u16string& result, const Conversion& conversion, double value) {
    std::chars_format style = std::chars_format::general;
    size_t precision = std::min(conversion.precision.value_or(6), kMaxPadding);
    if (conversion.letter == u'f' || conversion.letter == u'F') style = std::chars_format::fixed;
    if (conversion.letter == u'e' || conversion.letter == u'E') style = std::chars_format::scientific;
    if (conversion.letter == u's') precision = 15;  // all digits that are sure to be meant

    const double magnitude = std::fabs(value);
    std::string digits;
    if (std::isnan(value))
        digits = "nan";
    else if (std::isinf(value))
        digits = "inf";
    else if (conversion.Has(u'#'))
        digits = FloatDigitsWithPoint(magnitude, style, precision);
    else
        digits = FloatDigits(magnitude, style, precision);
    // signbit also sees the minus of -0.0, which prints as "-0". NaN gets no minus, and "nan" and
    // "inf" are filled with spaces even when zeros are asked for.
    AppendPadded(result, conversion, Sign(conversion, std::signbit(value) && !std::isnan(value)),
                 Widen(digits, conversion.IsUpperCase()), conversion.Has(u'0') && std::isfinite(value));
}

// Precision cuts the text only under "s", counted in 16-bit units: "%.3s" given "abcdef" prints
// "abc". The flag "0" has no effect here.
void Append(std::u16string& result, const Conversion& conversion, std::u16string_view value) {
    if (conversion.letter == u's' && conversion.precision) value = value.substr(0, *conversion.precision);
    AppendPadded(result, conversion, u"", value, false);
}

template <class Integer>
requires std::is_integral_v<Integer>
void Append(std::u16string& result, const Conversion& conversion, Integer value) {
    if (conversion.IsFloat()) return Append(result, conversion, static_cast<double>(value));
    if (conversion.letter == u'c') {
        const auto unit = static_cast<char16_t>(value);
        return AppendPadded(result, conversion, u"", {&unit, 1}, false);
    }

    using Magnitude = std::make_unsigned_t<Integer>;
    const bool hexadecimal = conversion.IsHexadecimal();
    // Hexadecimal shows the bits at the argument's own size instead of a sign: an int32_t of -1
    // prints as ffffffff.
    const bool negative = !hexadecimal && value < Integer{0};
    // Negating in the unsigned type keeps the smallest value defined: for INT32_MIN it gives
    // 2147483648, which int32_t can't hold.
    const auto magnitude =
        negative ? Magnitude{0} - static_cast<Magnitude>(value) : static_cast<Magnitude>(value);
    // The longest case, the largest uint64_t in decimal, takes 20 characters.
    char buffer[24];
    const char* end = std::to_chars(buffer, std::end(buffer), magnitude, hexadecimal ? 16 : 10).ptr;
    std::u16string digits = Widen({buffer, static_cast<size_t>(end - buffer)}, conversion.IsUpperCase());

    const bool fixedLength = conversion.precision && conversion.letter != u's';
    // For an integer, precision is the least number of digits: "%.3d" given 7 prints "007", and
    // "%.0d" given 0 prints no digit. It also switches off filling with zeros; under "s" it is
    // ignored.
    if (fixedLength) {
        const size_t least = std::min(*conversion.precision, kMaxPadding);
        if (least == 0 && magnitude == 0) digits.clear();
        if (digits.size() < least) digits.insert(0, least - digits.size(), u'0');
    }
    // Hexadecimal replaces the sign with "0x" or "0X", but only under "#" and for a value other
    // than 0. "%#08x" given 255 prints "0x0000ff".
    std::u16string_view prefix = Sign(conversion, negative);
    if (hexadecimal)
        prefix = !conversion.Has(u'#') || !magnitude ? u"" : conversion.IsUpperCase() ? u"0X" : u"0x";
    AppendPadded(result, conversion, prefix, digits, conversion.Has(u'0') && !fixedLength);
}

}  // namespace

std::u16string FormatList(std::u16string_view format, std::initializer_list<FormatArgument> arguments) {
    std::u16string result;
    auto argument = arguments.begin();
    while (true) {
        // Without a further percent sign this takes the whole rest, and the loop ends below.
        const size_t percent = std::min(format.find(u'%'), format.size());
        result += format.substr(0, percent);
        format.remove_prefix(percent);
        if (format.empty()) return result;

        const auto conversion = ReadConversion(format);
        if (conversion && argument != arguments.end()) {
            std::visit([&](const auto& value) { Append(result, *conversion, value); }, argument->Get());
            ++argument;
            format.remove_prefix(conversion->length);
        } else {
            // The percent sign becomes plain text and an argument is not used up. For "%q" the "q"
            // is copied in the next round; "%%" is skipped as a pair. At least one unit goes each
            // time, so the loop ends.
            result += u'%';
            format.remove_prefix(format.starts_with(u"%%") ? 2 : 1);
        }
    }
}

}  // namespace text
