// The table of texts, filled from a language file.
#pragma once

#include <string>
#include <unordered_map>

#include "foundation/LanguageSupport.h"
#include "foundation/Location.h"
#include "foundation/Threading.h"
#include "platform/xml/Dom.h"

class CLanguageSupportImpl : public CLanguageSupport {
  public:
    bool HasText(std::u16string_view key) const override;
    void SetLanguageFromFile(std::u16string_view path, std::u16string_view lcid, bool keep) override;
    void SetLanguageFromBinaryFile(std::u16string_view path, bool keep) override;
    void SetLanguageFromString(std::u16string_view xml, std::u16string_view lcid, bool keep) override;
    std::u16string GetText(std::u16string_view key) const override;
    std::u16string GetErrorTextKey(uint16_t code) const override;
    std::u16string GetLanguage() const override;
    void Clear() override;
    void SetMissingTextPrefix(std::u16string_view prefix) override;
    void AddText(std::u16string_view key, std::u16string_view text) override;

  private:
    struct KeyHash : std::hash<std::u16string_view> {
        using is_transparent = void;
    };

    void AddTexts(const Location& caller, const IXMLDOMDocument2Ptr& document, std::u16string_view lcid,
                  bool keep);

    mutable Threading::CCriticalSection lock_;
    std::u16string source_;    // the file last loaded; empty after a text
    std::u16string language_;  // LCID text
    std::unordered_map<std::u16string, std::u16string, KeyHash, std::equal_to<>> texts_;
    std::u16string missingTextPrefix_ = u"##";
};
