/*
 * Gets texts from the DTM through whichever of its services is set. TryGetText turns a missing
 * service, a failed call and an answer that means "not found" into the same empty result, and each
 * public method puts its own substitute in its place.
 */
#include "ui/TextProvider.h"

#include "foundation/Conversions.h"
#include "foundation/Guards.h"

namespace {

constexpr std::u16string_view kMissing = u"##";

template <class Services>
std::u16string Ask(Services& services, std::u16string_view key) {
    _bstr_t text;
    CheckHresult(services.GetText(_bstr_t(key).GetBSTR(), text.GetAddress()));
    return text.str();
}

std::u16string Missing(std::u16string_view key) {
    return std::u16string(kMissing).append(key);
}

}  // namespace

// A text that can't be had is missing, so everybody may ask at any moment.
std::optional<std::u16string> CTextProvider::TryGetText(std::u16string_view key) const {
    if (!infoServices_ && !baseServices_) return std::nullopt;
    std::optional<std::u16string> text;
    LogErrors({}, u"CTextProvider::TryGetText",
              [&] { text = infoServices_ ? Ask(*infoServices_, key) : Ask(*baseServices_, key); });
    // For an unknown key ABC the answer is "##ABC", which is no text.
    if (text == Missing(key)) return std::nullopt;
    return text;
}

std::u16string CTextProvider::GetText(std::u16string_view key) const {
    return TryGetText(key).value_or(Missing(key));
}

std::u16string CTextProvider::GetUiText(const UiText& text) const {
    // Number 12 is asked for as "UI_TEXT_12"; failing that, the built-in English text is used.
    return TryGetText(u"UI_TEXT_" + CConversions::to_string(text.number))
        .value_or(std::u16string(text.english));
}

std::u16string CTextProvider::GetTextOrKey(std::u16string_view key) const {
    const std::u16string text = GetText(key);
    // "##ABC" becomes "ABC" again, so a plain name comes back unchanged.
    return text.starts_with(kMissing) ? std::u16string(key) : text;
}
