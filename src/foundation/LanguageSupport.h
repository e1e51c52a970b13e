// Every text that a user sees is a key into one table. A missing key is never an error: it shows as "##" and
// the key.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

class CLanguageSupport {
  public:
    virtual ~CLanguageSupport() = default;
    virtual bool HasText(std::u16string_view key) const = 0;
    // Loaders: with `keep` the new texts join the table, without it they replace it. The LCID is decimal text
    // ("1033").
    virtual void SetLanguageFromFile(std::u16string_view path, std::u16string_view lcid, bool keep) = 0;
    virtual void SetLanguageFromBinaryFile(std::u16string_view path, bool keep) = 0;
    virtual void SetLanguageFromString(std::u16string_view xml, std::u16string_view lcid, bool keep) = 0;
    virtual std::u16string GetText(std::u16string_view key) const = 0;
    virtual std::u16string GetErrorTextKey(uint16_t code) const = 0;
    virtual std::u16string GetLanguage() const = 0;  // LCID text, empty when none is loaded
    virtual void Clear() = 0;
    virtual void SetMissingTextPrefix(std::u16string_view prefix) = 0;
    virtual void AddText(std::u16string_view key, std::u16string_view text) = 0;
};

CLanguageSupport* GetLanguageSupport();
std::u16string GetLanguageText(std::u16string_view key);
