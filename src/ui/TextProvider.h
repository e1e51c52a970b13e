// Every text that a user interface shows, in the DTM's current language.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "contracts/DtmServices.h"
#include "ui/UiTexts.h"

class ITextResource {
  public:
    virtual ~ITextResource() = default;
    virtual std::u16string GetText(std::u16string_view key) const = 0;  // "##" and the key: there is none
    virtual std::u16string GetUiText(const UiText& text) const = 0;
};

// Asks the DTM each time. Without one it knows the built-in texts only.
class CTextProvider final : public ITextResource {
  public:
    // One of them is enough; the first is asked if there are both.
    void SetInfoServices(com_ptr<IDTMInfoServices> services) { infoServices_ = std::move(services); }
    void SetBaseServices(com_ptr<IDTMBaseServices> services) { baseServices_ = std::move(services); }

    std::u16string GetText(std::u16string_view key) const override;
    std::u16string GetUiText(const UiText& text) const override;
    // For names that may be keys.
    std::u16string GetTextOrKey(std::u16string_view key) const;

  private:
    std::optional<std::u16string> TryGetText(std::u16string_view key) const;

    com_ptr<IDTMInfoServices> infoServices_;
    com_ptr<IDTMBaseServices> baseServices_;
};
