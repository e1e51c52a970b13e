// The built-in English texts of the error codes, for when the language file has none.
#pragma once

#include <cstdint>
#include <map>
#include <string>

class CDefaultErrorTexts {
  public:
    virtual ~CDefaultErrorTexts() = default;
    virtual void SetText(uint16_t code, std::u16string text) = 0;
    virtual std::u16string GetText(uint16_t code) const = 0;  // "_not_found_" for a code without a text
};

class CDefaultErrorTextsImpl : public CDefaultErrorTexts {
  public:
    CDefaultErrorTextsImpl();
    void SetText(uint16_t code, std::u16string text) override;
    std::u16string GetText(uint16_t code) const override;

  private:
    std::map<uint16_t, std::u16string> texts_;
};

CDefaultErrorTexts* GetDefaultErrorTexts();
