/*
 * Shows a value of the DTM in an edit window and sends back what is typed. ApplyValue brings
 * values in and stores them in known_, against which IsUnsent compares the box. Changes, Enter and
 * the loss of the focus lead out through CommitInput. A value that comes while the entry has to
 * stay sets isBehind_, and ShowKnown catches up later.
 */
#include "ui/controls/TextControl.h"

#include <algorithm>

#include "foundation/AutoFlag.h"
#include "foundation/Conversions.h"
#include "platform/window/Edit.h"

using window::Edit;

namespace {

// As wide as the layout wants it, and no width at all is one, too.
Size GetBoxSize(const LayoutElement& element, Size usual) {
    const int32_t length = element.GetNumber(u"stringLength", -1);
    Size size = {element.width < 0 ? usual.width : element.width,
                 element.height < 0 ? usual.height : element.height};
    // Only widens the box: with a W 10 wide and a stringLength of 8 it gets at least 86.
    if (length > 0 && element.GetAttribute(u"autoSize") == u"1")
        size.width = std::max(size.width, MeasureText(u"W").width * length + 6);
    return size;
}

}  // namespace

CFdtTextControl::CFdtTextControl(const LayoutElement& element, CGenericApplicationView& view)
    : CFdtControlBase(element, view) {
    CreateRow({.windowClass = u"EDIT",
               .style = WS_TABSTOP | ES_AUTOHSCROLL,
               .size = GetBoxSize(element, kUsualSize)},
              element);
    if (element.GetAttribute(u"isPassword") == u"1") ModifyStyle(value_, 0, ES_PASSWORD);
    if (const int32_t length = element.GetNumber(u"stringLength", -1); length > 0) SetMaxLength(length);
    UpdateEnabledState();
}

// The limit holds for typing, not for text that is already there, so that is cut here: with 4,
// ABCDEF becomes ABCD and the caret goes behind it.
void CFdtTextControl::SetMaxLength(int32_t length) {
    if (length < 0) return;
    const auto edit = As<Edit>(value_);
    edit->SetLimit(length);
    if (std::ssize(edit->GetText()) <= length) return;
    edit->SetText(edit->GetText().substr(0, static_cast<size_t>(length)));
    edit->SetSelection({length, length});
}

// Read-only instead of disabled, so that the text can still be selected and copied.
void CFdtTextControl::UpdateEnabledState() {
    As<Edit>(value_)->SetReadOnly(!IsEditable());
}

bool CFdtTextControl::IsUnsent() const {
    return known_ && GetWindowText(value_) != *known_;
}

// An empty box passes if the known value is empty as well; one that the user has emptied goes to
// the validator.
std::optional<std::u16string> CFdtTextControl::FindInputError() {
    const std::u16string text = GetWindowText(value_);
    const bool hasNone = text.empty() && !IsUnsent();  // of an older data set
    if (!validator_ || !IsSetting() || hasNone || validator_->Validate(text)) return std::nullopt;
    return validator_->GetErrorText();
}

// What was entered and the DTM doesn't have stays, until it is accepted or discarded. What comes while
// somebody types is shown when he leaves.
void CFdtTextControl::ApplyValue(const IXMLDOMNodePtr& element) {
    validator_ = CreateValidator(element, GetController().GetTextResource());
    if (const auto length = FindNodeValue(element, u"./@stringLength"))
        SetMaxLength(CConversions::to_long(*length, 10));
    const auto value = FindNodeValue(element, u"./@value");
    if (!value) return;
    const std::u16string text = FormatValue(element, *value);
    // Renewed only until the value counts as modified, so after 50 was changed to 65 it still
    // holds 50 for TakeBackEdit.
    if (!CFdtControlBase::IsModified())
        unedited_ = IsAvailable() && IsEditable() ? std::optional(text) : std::nullopt;
    const bool hasFocus = GetFocus() == HWND(value_);
    // Enter leaves the focus here, so without the flag the answer to it would be held back as if
    // somebody were typing.
    const bool isBeingTyped = hasFocus && IsUnsent() && IsEditable() && !isCommittingByEnter_;
    const bool stays = IsSetting() && (isBeingTyped || IsKept());  // else nobody could set it right
    if (known_ != text) isTaken_ = false;
    known_ = text;
    isBehind_ = stays && IsUnsent();
    if (!isBehind_) ShowKnown();
}

void CFdtTextControl::ShowKnown() {
    const auto edit = As<Edit>(value_);
    const bool isNew = edit->GetText() != *known_;
    edit->SetText(*known_);
    if (isNew && GetFocus() == HWND(value_)) edit->SetSelection({0, Edit::kNoLimit});  // as on coming in
}

void CFdtTextControl::CommitInput() {
    const auto edit = As<Edit>(value_);
    if (!edit->IsModified()) return;
    // Cleared before sending, so that leaving after Enter doesn't send the same text again.
    edit->SetModified(false);
    const auto value = ParseInput(edit->GetText());
    if (!value) return;
    Commit<CTextDataSetEvent>(*value, !FindInputError());
    isTaken_ = !IsKept();
    UpdateState();
}

// The first keys of an entry may have been a valid one: nobody wants 65 who has typed 650.
void CFdtTextControl::TakeBackEdit() {
    if (!CFdtControlBase::IsModified() || !unedited_) return;
    const auto value = ParseInput(*unedited_);
    if (!value) return;
    CTextDataSetEvent event{{.tag = GetTag(), .value = *value}};
    Fire(event);
}

bool CFdtTextControl::HandleMessage(uint32_t message, WPARAM wParam, LPARAM, LRESULT&) {
    if (message == WM_KEYUP && wParam == VK_RETURN) {
        const CAutoFlag byEnter(isCommittingByEnter_);
        CommitInput();
    }
    if (message == WM_KILLFOCUS) {
        CommitInput();
        if (isBehind_ && !IsKept()) ShowKnown();
    }
    if (message == OCM_COMMAND && HIWORD(wParam) == EN_CHANGE && !IsBlocked()) {
        // Both flags belong to the previous text and must be gone before UpdateState asks
        // IsModified.
        isBehind_ = isTaken_ = false;
        UpdateState();
        if (!FindInputError()) CommitInput();
        if (IsKept()) TakeBackEdit();
    }
    return false;
}
