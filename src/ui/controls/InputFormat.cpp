/*
 * Decides whether a text is a complete number for a field. The setters translate names from the
 * device into a kind of number and its limits; Accepts then eats the text from the front, part by
 * part, and what is left over at the end makes it fail. A known edit format outranks the value
 * type, whose kind and length count only without one.
 */
#include "ui/controls/InputFormat.h"

#include <algorithm>
#include <map>

#include "ui/XmlHelpers.h"

namespace {

bool IsDigit(char16_t character) {
    return character >= u'0' && character <= u'9';
}

bool IsHexDigit(char16_t character) {
    return IsDigit(character) || (character >= u'a' && character <= u'f') ||
           (character >= u'A' && character <= u'F');
}

// Takes what matches from the front, and tells how much that was.
size_t Take(std::u16string_view& text, bool (*matches)(char16_t)) {
    const auto end = std::ranges::find_if_not(text, matches);
    const auto count = static_cast<size_t>(end - text.begin());
    text.remove_prefix(count);
    return count;
}

// For optional parts: when the front is none of the characters, the text stays as it was, and
// callers may ignore the result.
bool TakeOne(std::u16string_view& text, std::u16string_view characters) {
    if (text.empty() || characters.find(text.front()) == characters.npos) return false;
    text.remove_prefix(1);
    return true;
}

bool IsWithin(size_t count, size_t most) {
    return most == 0 || count <= most;
}

}  // namespace

void CInputFormat::SetValueType(std::u16string_view name) {
    struct Known {
        Type type;
        size_t longest;
    };
    // The lengths count characters with the sign, so "-128" gives 4 and "-2147483648" gives 11.
    // They don't bound the value: "999" passes as EUInt8.
    static const std::map<std::u16string_view, Known> kTypes = {
        {u"EUInt8", {Type::Unsigned, 3}},  {u"EUInt16", {Type::Unsigned, 5}},
        {u"EUInt24", {Type::Unsigned, 8}}, {u"EUInt32", {Type::Unsigned, 10}},
        {u"EInt8", {Type::Signed, 4}},     {u"EInt16", {Type::Signed, 6}},
        {u"EInt24", {Type::Signed, 8}},    {u"EInt32", {Type::Signed, 11}},
        {u"EFloat", {Type::Float, 40}},    {u"EDouble", {Type::Float, 310}},
    };
    const auto known = kTypes.find(name);
    if (known == kTypes.end()) return;
    type_ = known->second.type;
    longest_ = known->second.longest;
}

void CInputFormat::SetEditFormat(std::u16string_view text) {
    static const std::map<std::u16string_view, Format> kFormats = {{u"f", Format::Float},
                                                                   {u"d", Format::Decimal},
                                                                   {u"x", Format::Hexadecimal},
                                                                   {u"X", Format::Hexadecimal}};
    if (!TakeOne(text, u"%")) return;
    // The number has to be read before Take removes its digits. "%8.3f" gives width 8 and decimals
    // 3, and leaves "f" to be looked up.
    const size_t width = StringToULong(text);
    const bool hasWidth = Take(text, IsDigit) > 0;
    const bool hasDecimals = TakeOne(text, u".");
    const size_t decimals = StringToULong(text);
    if (hasDecimals && Take(text, IsDigit) == 0) return;
    const auto known = kFormats.find(text);
    if (known == kFormats.end() || (hasDecimals && known->second != Format::Float)) return;
    // Nothing is stored before all checks have passed, so a format like "%.3d" changes nothing. A
    // part that the format leaves out keeps its earlier limit.
    format_ = known->second;
    if (hasWidth) mostDigits_ = width;
    if (hasDecimals) mostDecimals_ = decimals;
}

bool CInputFormat::Accepts(std::u16string_view text) const {
    if (format_ == Format::None) {
        if (type_ == Type::Unknown) return true;  // the DTM knows
        if (text.size() > longest_) return false;
    }
    // Neither a sign nor a prefix is taken: with "%4X", "1F2B" passes, while "-1" and "0x1F" fail.
    if (format_ == Format::Hexadecimal) {
        const size_t digits = Take(text, IsHexDigit);
        return digits > 0 && IsWithin(digits, mostDigits_) && text.empty();
    }
    // Only an unsigned type without an edit format refuses the minus. A leading plus is never
    // taken, so it fails as a character left over.
    if (format_ != Format::None || type_ != Type::Unsigned) TakeOne(text, u"-");
    const size_t digits = Take(text, IsDigit);
    if (!IsWithin(digits, mostDigits_)) return false;
    if (!IsDecimal()) return digits > 0 && text.empty();
    // Digits may be missing on one side of the point but not on both: "12." and ".5" pass, "."
    // doesn't. The width limits only the digits before the point.
    const size_t decimals = TakeOne(text, u".") ? Take(text, IsDigit) : 0;
    if (digits + decimals == 0 || !IsWithin(decimals, mostDecimals_)) return false;
    // An exponent needs a digit of its own: "1.5e-3" passes, "1e" doesn't.
    if (!TakeOne(text, u"eE")) return text.empty();
    TakeOne(text, u"+-");
    return Take(text, IsDigit) > 0 && text.empty();
}
