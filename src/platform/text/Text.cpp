/*
 * Converts between UTF-16 and UTF-8 and maps case unit by unit. Both conversions copy the leading
 * ASCII part directly and go character by character from the first other unit, through AppendUtf8
 * or DecodeUtf8. Malformed input never stops them; it turns into U+FFFD. Case mapping handles
 * ASCII itself and asks one shared locale table for the rest, so the process locale plays no part.
 */
#include "platform/text/Text.h"

#include <locale.h>
#include <wctype.h>

#include <algorithm>

namespace text {

namespace {

constexpr char32_t kReplacement = 0xFFFD;

// The lead byte shows the length in its high bits and each further byte carries six bits: U+20AC
// becomes E2 82 AC. Surrogates have to be replaced by the caller, as there is no check here.
void AppendUtf8(std::string& narrow, char32_t character) {
    const auto append = [&](char32_t byte) { narrow += static_cast<char>(byte); };
    if (character < 0x80) {
        append(character);
        return;
    }
    if (character < 0x800) {
        append(0xC0 | character >> 6);
    } else {
        if (character < 0x10000) {
            append(0xE0 | character >> 12);
        } else {
            append(0xF0 | character >> 18);
            append(0x80 | (character >> 12 & 0x3F));
        }
        append(0x80 | (character >> 6 & 0x3F));
    }
    append(0x80 | (character & 0x3F));
}

constexpr bool IsAscii(char32_t unit) {
    return unit < 0x80;  // a signed char beyond wraps
}

// The defaults describe a failure: one byte is used up and becomes U+FFFD, and decoding goes on at
// the next byte.
struct Decoded {
    char32_t character = kReplacement;
    size_t length = 1;
};

// Needs at least one byte. The position in kForms gives the length: E2 fits the third form and
// takes three bytes. A stray continuation byte fits no form and fails.
Decoded DecodeUtf8(std::string_view narrow) {
    struct Form {
        uint8_t mask, lead;
        char32_t smallest;  // anything below has a shorter form
    };
    constexpr Form kForms[] = {
        {0x80, 0x00, 0}, {0xE0, 0xC0, 0x80}, {0xF0, 0xE0, 0x800}, {0xF8, 0xF0, 0x10000}};

    const auto lead = static_cast<uint8_t>(narrow[0]);
    for (size_t length = 1; length <= std::size(kForms); ++length) {
        const Form& form = kForms[length - 1];
        if ((lead & form.mask) != form.lead) continue;
        if (narrow.size() < length) break;
        char32_t character = lead & ~form.mask;
        for (size_t i = 1; i < length; ++i) {
            const auto byte = static_cast<uint8_t>(narrow[i]);
            if ((byte & 0xC0) != 0x80) return {};
            character = character << 6 | (byte & 0x3F);
        }
        // Refuses longer forms than needed, such as C0 80 for 0, and values beyond Unicode.
        if (character < form.smallest || character > 0x10FFFF) break;
        // Surrogates have no place in UTF-8: ED A0 80 fails here and ends up as three U+FFFD, one
        // for each byte.
        if (IsHighSurrogate(character) || IsLowSurrogate(character)) break;
        return {character, length};
    }
    return {};
}

// Without the system's table only the Latin letters up to U+00FF have a case.
locale_t CaseTable() {
    // Created on first use, which the language makes safe between threads, and kept for the life
    // of the process.
    static const locale_t table = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    return table;
}

// A mapping that needs two units would break the rule of one unit to one, so the original stays.
char16_t OneUnit(wint_t mapped, char16_t original) {
    return mapped <= 0xFFFF ? static_cast<char16_t>(mapped) : original;
}

}  // namespace

std::string ToUtf8(std::u16string_view wide) {
    const auto plain = std::ranges::find_if_not(wide, IsAscii);  // most texts are nothing else
    std::string narrow(wide.begin(), plain);
    for (size_t i = narrow.size(); i < wide.size(); ++i) {
        char32_t character = wide[i];
        // Each half carries ten bits: D83D DE00 gives U+1F600. The ++i uses up the second half; a
        // half without its partner falls to the next branch.
        if (IsHighSurrogate(character) && i + 1 < wide.size() && IsLowSurrogate(wide[i + 1]))
            character = 0x10000 + ((character - 0xD800) << 10) + (wide[++i] - 0xDC00);
        else if (IsHighSurrogate(character) || IsLowSurrogate(character))
            character = kReplacement;
        AppendUtf8(narrow, character);
    }
    return narrow;
}

std::u16string FromUtf8(std::string_view narrow) {
    const auto plain = std::ranges::find_if_not(narrow, IsAscii);
    std::u16string wide(narrow.begin(), plain);
    // ASCII takes one byte and one unit, so the size of wide is also the number of bytes done.
    narrow.remove_prefix(wide.size());
    while (!narrow.empty()) {
        const auto [character, length] = DecodeUtf8(narrow);
        if (character < 0x10000) {
            wide += static_cast<char16_t>(character);
        } else {
            // The reverse of ToUtf8: U+1F600 gives D83D and DE00. The low half needs no
            // subtraction because the low ten bits of 0x10000 are 0.
            wide += static_cast<char16_t>(0xD800 + ((character - 0x10000) >> 10));
            wide += static_cast<char16_t>(0xDC00 + (character & 0x3FF));
        }
        narrow.remove_prefix(length);
    }
    return wide;
}

char16_t ToLower(char16_t unit) {
    if (unit >= u'A' && unit <= u'Z') return unit + 0x20;
    if (unit < 0x80) return unit;
    if (CaseTable()) return OneUnit(towlower_l(unit, CaseTable()), unit);
    // Small letters lie 0x20 above their capitals here; U+00D7, the multiplication sign, sits
    // among them and has no case.
    return unit >= u'\u00C0' && unit <= u'\u00DE' && unit != u'\u00D7' ? unit + 0x20 : unit;
}

char16_t ToUpper(char16_t unit) {
    if (unit >= u'a' && unit <= u'z') return unit - 0x20;
    if (unit < 0x80) return unit;
    if (CaseTable()) return OneUnit(towupper_l(unit, CaseTable()), unit);
    // U+00F7 is the division sign. U+00FF lies outside the range because its capital, U+0178,
    // isn't 0x20 below it.
    return unit >= u'\u00E0' && unit <= u'\u00FE' && unit != u'\u00F7' ? unit - 0x20 : unit;
}

std::u16string ToLower(std::u16string_view text) {
    std::u16string lower(text);
    for (char16_t& unit : lower)
        unit = ToLower(unit);
    return lower;
}

std::u16string ToUpper(std::u16string_view text) {
    std::u16string upper(text);
    for (char16_t& unit : upper)
        unit = ToUpper(unit);
    return upper;
}

// Units are compared one to one, so texts of different lengths are never equal.
bool EqualsIgnoringCase(std::u16string_view a, std::u16string_view b) {
    return std::ranges::equal(a, b, [](char16_t x, char16_t y) { return ToLower(x) == ToLower(y); });
}

}  // namespace text
