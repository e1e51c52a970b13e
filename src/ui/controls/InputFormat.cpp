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
    struct Type {
        Kind kind;
        size_t longest;
    };
    static const std::map<std::u16string_view, Type> kTypes = {
        {u"EUInt8", {Kind::Unsigned, 3}},  {u"EUInt16", {Kind::Unsigned, 5}},
        {u"EUInt24", {Kind::Unsigned, 8}}, {u"EUInt32", {Kind::Unsigned, 10}},
        {u"EInt8", {Kind::Signed, 4}},     {u"EInt16", {Kind::Signed, 6}},
        {u"EInt24", {Kind::Signed, 8}},    {u"EInt32", {Kind::Signed, 11}},
        {u"EFloat", {Kind::AnyFloat, 40}}, {u"EDouble", {Kind::AnyFloat, 310}},
    };
    const auto known = kTypes.find(name);
    if (known == kTypes.end()) return;
    kind_ = known->second.kind;
    longest_ = known->second.longest;
    mayBeNegative_ = kind_ != Kind::Unsigned;
    mayHaveExponent_ = kind_ == Kind::AnyFloat;
}

void CInputFormat::SetEditFormat(std::u16string_view format) {
    if (!TakeOne(format, u"%")) return;
    const size_t width = StringToULong(format);
    Take(format, IsDigit);
    size_t decimals = 0;
    const bool hasDecimals = TakeOne(format, u".");
    if (hasDecimals) {
        decimals = StringToULong(format);
        if (Take(format, IsDigit) == 0) return;
    }
    Kind kind = Kind::Nothing;
    if (format == u"f") kind = Kind::Float;
    if (format == u"d" && !hasDecimals) kind = Kind::Decimal;
    if ((format == u"x" || format == u"X") && !hasDecimals) kind = Kind::Hexadecimal;
    if (kind == Kind::Nothing) return;
    kind_ = kind;
    longest_ = 0;
    if (width > 0) mostDigits_ = width;
    if (hasDecimals) mostDecimals_ = decimals;
}

bool CInputFormat::Accepts(std::u16string_view text) const {
    const size_t length = text.size();
    switch (kind_) {
        case Kind::Nothing:
            return text.empty();
        case Kind::AnyFloat:
            return length <= longest_ && std::ranges::any_of(text, IsDigit);
        case Kind::Hexadecimal:
            return IsWithin(length, mostDigits_) && Take(text, IsHexDigit) > 0 && text.empty();
        case Kind::Float: {
            TakeOne(text, u"-");
            if (!IsWithin(Take(text, IsDigit), mostDigits_)) return false;
            if (TakeOne(text, u".") && !IsWithin(Take(text, IsDigit), mostDecimals_)) return false;
            if (!TakeOne(text, u"eE")) return text.empty();
            TakeOne(text, u"-");
            return Take(text, IsDigit) <= 2 && text.empty();
        }
        default: {
            if (kind_ != Kind::Unsigned) TakeOne(text, u"-");
            const size_t digits = Take(text, IsDigit);
            return digits > 0 && text.empty() &&
                   (kind_ == Kind::Decimal ? IsWithin(digits, mostDigits_) : length <= longest_);
        }
    }
}

bool CInputFormat::AcceptsTyping(std::u16string_view text, size_t position, char16_t character) const {
    const bool hasExponent = text.find_first_of(u"eE") != text.npos;
    const bool endsWithExponent = text.ends_with(u'e') || text.ends_with(u'E');
    if (character == u'-' && ((mayBeNegative_ && text.empty()) || (mayHaveExponent_ && endsWithExponent)))
        return true;
    if (mayHaveExponent_ && !hasExponent && (character == u'e' || character == u'E')) return true;
    std::u16string typed(text);
    typed.insert(position, 1, character);
    return Accepts(typed);
}
