#include "foundation/Conversions.h"

#include <limits>
#include <stdexcept>
#include <type_traits>

#include "foundation/StringUtilities.h"
#include "platform/text/Format.h"
#include "platform/text/Numbers.h"

namespace {

constexpr char kEmpty[] = "Input is empty";
constexpr char kInvalidFormat[] = "Input format is not valid";
constexpr char kOutOfRange[] = "Value is out of range";

// The number must reach to the end of the text; only white space in front is skipped.
template <class Number>
Number WholeNumber(std::u16string_view text, const text::ParsedNumber<Number>& parsed) {
    if (text.empty()) throw std::invalid_argument(kEmpty);
    if (parsed.length != text.size()) throw std::runtime_error(kInvalidFormat);
    if (parsed.outOfRange) throw std::runtime_error(kOutOfRange);
    return parsed.value;
}

template <class Narrow>
Narrow Narrowed(uint32_t value) {
    if (value > std::numeric_limits<Narrow>::max()) throw std::runtime_error(kOutOfRange);
    return static_cast<Narrow>(value);
}

template <class Number>
Number WideNumber(std::u16string_view text) {
    const std::u16string trimmed = CStringUtilities::Trim(text);
    if (trimmed.empty()) throw std::invalid_argument(kEmpty);
    const bool isNegative = trimmed[0] == u'-';
    if (isNegative && std::is_unsigned_v<Number>) throw std::runtime_error(kInvalidFormat);
    Number value = 0;
    for (const char16_t c : std::u16string_view(trimmed).substr(isNegative || trimmed[0] == u'+')) {
        const int digit = c - u'0';
        if (digit < 0 || digit > 9 || __builtin_mul_overflow(value, 10, &value) ||
            __builtin_add_overflow(value, isNegative ? -digit : digit, &value))
            throw std::runtime_error(kInvalidFormat);
    }
    return value;
}

int HexDigit(char16_t c) {
    if (c >= u'0' && c <= u'9') return c - u'0';
    if (c >= u'A' && c <= u'F') return c - u'A' + 10;
    if (c >= u'a' && c <= u'f') return c - u'a' + 10;
    throw std::runtime_error(kInvalidFormat);
}

}  // namespace

int32_t CConversions::to_long(std::u16string_view text, int radix) {
    return WholeNumber(text, text::ParseInt32(text, radix));
}

int32_t CConversions::to_int(std::u16string_view text, int radix) {
    return to_long(text, radix);
}

uint32_t CConversions::to_ulong(std::u16string_view text, int radix) {
    // The parser would wrap a negative number round; anywhere else a '-' is refused anyway.
    if (text.find(u'-') != text.npos) throw std::runtime_error(kInvalidFormat);
    return WholeNumber(text, text::ParseUInt32(text, radix));
}

uint32_t CConversions::to_uint(std::u16string_view text, int radix) {
    return to_ulong(text, radix);
}

uint16_t CConversions::to_ushort(std::u16string_view text, int radix) {
    return Narrowed<uint16_t>(to_ulong(text, radix));
}

uint8_t CConversions::to_byte(std::u16string_view text, int radix) {
    return Narrowed<uint8_t>(to_ulong(text, radix));
}

double CConversions::to_double(std::u16string_view text) {
    return WholeNumber(text, text::ParseDouble(text));
}

bool CConversions::to_bool(std::u16string_view text) {
    if (text == u"1" || text == u"true") return true;
    if (text == u"0" || text == u"false" || text.empty()) return false;
    throw std::runtime_error(kInvalidFormat);
}

int64_t CConversions::to_int64(std::u16string_view text) {
    return WideNumber<int64_t>(text);
}

uint64_t CConversions::to_uint64(std::u16string_view text) {
    return WideNumber<uint64_t>(text);
}

std::u16string CConversions::to_string(bool value) {
    return value ? u"1" : u"0";
}

std::u16string CConversions::to_string(VARIANT_BOOL value) {
    return value == VARIANT_TRUE ? u"VARIANT_TRUE" : u"VARIANT_FALSE";
}

std::u16string CConversions::to_string(int32_t value) {
    return text::Format(u"%d", value);
}

std::u16string CConversions::to_string(uint32_t value) {
    return text::Format(u"%u", value);
}

std::u16string CConversions::to_string(int64_t value) {
    return text::Format(u"%d", value);
}

std::u16string CConversions::to_string(uint64_t value) {
    return text::Format(u"%u", value);
}

std::u16string CConversions::to_string(double value) {
    return text::Format(u"%.18g", value);
}

std::u16string CConversions::to_string(char value) {
    return to_string(int32_t{static_cast<signed char>(value)});
}

std::u16string CConversions::to_string(unsigned char value) {
    return to_string(int32_t{value});
}

std::u16string CConversions::to_hex_string(const uint8_t* bytes, uint32_t count) {
    if ((bytes == nullptr) != (count == 0)) throw std::invalid_argument("Input values are inconsistent");
    constexpr char16_t kDigits[] = u"0123456789ABCDEF";
    std::u16string text;
    text.reserve(size_t{2} * count);
    for (uint32_t i = 0; i < count; ++i) {
        text += kDigits[bytes[i] >> 4];
        text += kDigits[bytes[i] & 0x0F];
    }
    return text;
}

std::vector<uint8_t> CConversions::to_byte_array(std::u16string_view text, bool removeBlanks) {
    const std::u16string digits = removeBlanks ? RemoveBlanks(text) : std::u16string(text);
    if (digits.size() % 2 != 0)
        throw std::invalid_argument("Invalid argument at CConversions::to_byte_array");
    std::vector<uint8_t> bytes;
    bytes.reserve(digits.size() / 2);
    for (size_t i = 0; i < digits.size(); i += 2)
        bytes.push_back(static_cast<uint8_t>(HexDigit(digits[i]) << 4 | HexDigit(digits[i + 1])));
    return bytes;
}

std::u16string CConversions::RemoveBlanks(std::u16string_view text) {
    std::u16string result(text);
    std::erase(result, u' ');
    return result;
}

VARIANT_BOOL ToVariantBool(bool value) {
    return value ? VARIANT_TRUE : VARIANT_FALSE;
}

bool IsVariantTrue(VARIANT_BOOL value) {
    return value == VARIANT_TRUE;
}
