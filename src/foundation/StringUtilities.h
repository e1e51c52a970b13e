// Comparing, trimming, filling and storing texts. Arguments are never changed.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/com/Stream.h"

class CStringUtilities {
  public:
    static bool IsWhiteSpace(char16_t character);
    static bool IsEqual(std::u16string_view a, std::u16string_view b, bool ignoreCase);
    static std::u16string ToLower(std::u16string_view text);
    static std::u16string ToUpper(std::u16string_view text);
    static std::u16string TrimLeft(std::u16string_view text);
    static std::u16string TrimRight(std::u16string_view text);
    static std::u16string Trim(std::u16string_view text);
    // How templates with "{0}" are filled: one call a placeholder.
    static std::u16string ReplaceFirst(std::u16string_view text, std::u16string_view search,
                                       std::u16string_view replacement);
    static bool Contains(std::u16string_view text, std::u16string_view part);
    static bool StartsWith(std::u16string_view text, std::u16string_view part);
    static bool EndsWith(std::u16string_view text, std::u16string_view part);
    static std::u16string AfterLastOf(std::u16string_view text, std::u16string_view characters);
    static std::u16string BeforeFirstOf(std::u16string_view text, std::u16string_view characters);
    // Between the separators there may be nothing: "1..2" has three parts.
    static std::vector<std::u16string> Split(std::u16string_view text, std::u16string_view separators);
    static std::u16string Mid(std::u16string_view text, uint32_t start, uint32_t count);

    static void WriteToStream(std::u16string_view text, com_ptr<IStream> stream);
    static std::u16string ReadFromStream(com_ptr<IStream> stream);
};

// Two parts of an FDT channel path, with one slash between them.
std::u16string JoinWithSlash(std::u16string_view base, std::u16string_view tail);
