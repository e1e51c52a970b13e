/*
 * Adapts the text control to packed ASCII, numbers and enumerations, and adds a plain text that
 * fits its height to its content. The edit controls hook into the base class: FormatValue on the
 * way in, ParseInput and FindInputError on the way out, HandleMessage to swallow keys before the
 * edit window gets them.
 */
#include "ui/controls/TextControls.h"

#include <algorithm>

#include "foundation/Conversions.h"
#include "foundation/StringUtilities.h"
#include "platform/text/Numbers.h"
#include "platform/window/Edit.h"
#include "ui/Choices.h"

using window::Edit;

// ---- packed ASCII

namespace {

// From the blank to the underscore are 64 characters, just what six bits can tell apart. Small
// letters pass because ES_UPPERCASE turns them into capitals.
bool IsPacked(char16_t character) {
    return (character >= u' ' && character <= u'_') || (character >= u'a' && character <= u'z');
}

}  // namespace

CFdtPackedAsciiControl::CFdtPackedAsciiControl(const LayoutElement& element, CGenericApplicationView& view)
    : CFdtTextControl(element, view) {
    ModifyStyle(value_, 0, ES_UPPERCASE);
}

bool CFdtPackedAsciiControl::HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) {
    // Returning true keeps the character from the edit window. Backspace arrives as WM_CHAR too
    // and lies below the blank, so it needs its exception.
    if (message == WM_CHAR && wParam != VK_BACK && !IsPacked(static_cast<char16_t>(wParam))) return true;
    // One character that doesn't fit refuses the whole paste. An empty clipboard passes, as all_of
    // holds for no characters.
    if (message == WM_PASTE && !std::ranges::all_of(GetClipboardText().value_or(u""), IsPacked)) return true;
    return CFdtTextControl::HandleMessage(message, wParam, lParam, result);
}

// ---- numbers

CFdtNumericControl::CFdtNumericControl(const LayoutElement& element, CGenericApplicationView& view)
    : CFdtTextControl(element, view) {
    format_.SetEditFormat(element.GetAttribute(u"editFormat"));
}

std::u16string CFdtNumericControl::GetNoLimitText() const {
    return GetController().GetTextResource().GetText(u"No_Limit_Checkbox_1_BitEnumDescr");
}

// The base class calls FormatValue while it applies the value, so the formats and mayHaveNoLimit_
// must be set before it runs.
void CFdtNumericControl::ApplyValue(const IXMLDOMNodePtr& element) {
    mayHaveNoLimit_ = SelectNodeValue(element, u"./@openBreakoutSetting") == u"1";
    format_.SetValueType(SelectNodeValue(element, u"./@valueType"));
    format_.SetEditFormat(SelectNodeValue(element, u"./@editFormat"));
    CFdtTextControl::ApplyValue(element);
}

std::u16string CFdtNumericControl::FormatValue(const IXMLDOMNodePtr&, std::u16string_view value) {
    const std::u16string trimmed = CStringUtilities::Trim(value);
    return mayHaveNoLimit_ && trimmed == u"101" ? GetNoLimitText() : trimmed;
}

// Hexadecimal input goes out as a decimal number: 1F becomes 31. What the format refuses or 32
// bits can't hold gives nothing, and then CommitInput sends nothing.
std::optional<std::u16string> CFdtNumericControl::ParseInput(std::u16string_view input) {
    if (!format_.IsHexadecimal()) return std::u16string(input);
    const auto number = text::ParseUInt32(input, 16);
    if (!format_.Accepts(input) || number.outOfRange) return std::nullopt;
    return CConversions::to_string(number.value);
}

// The words for no limit are let through first, since neither the validator nor the edit format is
// meant for words. A format error is reported only for text that differs from the DTM's value.
std::optional<std::u16string> CFdtNumericControl::FindInputError() {
    const std::u16string text = GetWindowText(value_);
    if (mayHaveNoLimit_ && text == GetNoLimitText()) return std::nullopt;
    if (const auto error = CFdtTextControl::FindInputError()) return error;
    if (format_.Accepts(text) || !IsUnsent()) return std::nullopt;
    return GetController().GetTextResource().GetText(u"VALIDATION_ERROR_NOTMATCH_EDITFORMAT");
}

bool CFdtNumericControl::HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) {
    if (message == WM_CHAR && wParam == u',' && format_.IsDecimal()) {
        As<Edit>(value_)->ReplaceSelection(u".");  // many keyboards have only a comma beside their numbers
        return true;
    }
    return CFdtTextControl::HandleMessage(message, wParam, lParam, result);
}

// ---- words

std::u16string CFdtEnumTextControl::FormatValue(const IXMLDOMNodePtr& element, std::u16string_view value) {
    try {
        return GetCurrentCaption(element);
    } catch (const std::exception&) {
        return std::u16string(value);  // one that is no number stays as it is
    }
}

CFdtStaticTextControl::CFdtStaticTextControl(const LayoutElement& element, CGenericApplicationView& view)
    : CShownControl(element, view), size_(element.GetSize({400, 24})) {
    value_.Create({u"STATIC", view, {0, 0, size_.width, size_.height}, WS_CHILD | WS_VISIBLE});
    AddWindow(value_);
    SetText(element.label);
}

// Estimates the rows from the width on one line: 900 in a box of 400 gives 900 / 400 + 1 = 3 rows.
// The width must not be 0. The corner is read from the window, so the text stays where the layout
// has put it.
void CFdtStaticTextControl::SetText(std::u16string_view text) {
    SetWindowText(value_, text);
    const Size needed = MeasureText(text);
    const Point corner = GetPlace(value_).TopLeft();
    const int32_t height = std::max(size_.height, needed.height * (needed.width / size_.width + 1));
    MoveWindow(value_, {corner.x, corner.y, size_.width, height});
}

void CFdtStaticTextControl::ApplyValue(const IXMLDOMNodePtr& element) {
    if (const auto label = FindNodeValue(element, u"./@label")) SetText(*label);
}
