/*
 * Lets the user choose from an enumeration in a drop-down list, and sends the choice to the DTM.
 * An index means the same in the window's list and in the choices, and the selection is compared
 * with the DTM's own value to tell whether something is unsent. The base class commits on each
 * change of selection; the custom one only updates its state then, and commits in EndChoice.
 * Messages that the custom one doesn't treat itself go on to the base.
 */
#include "ui/controls/ListControls.h"

#include "platform/window/Lists.h"

using window::ComboBox;

CFdtComboBoxControl::CFdtComboBoxControl(const LayoutElement& element, CGenericApplicationView& view)
    : CFdtControlBase(element, view) {
    CreateRow({.windowClass = u"COMBOBOX",
               .style = WS_TABSTOP | CBS_DROPDOWNLIST,
               .size = element.GetSize(kUsualSize),
               .unitWidth = 70},
              element);
    SetChoices(ReadChoices(element.node));
    UpdateEnabledState();
}

void CFdtComboBoxControl::SetChoices(const CChoiceCollection& choices) {
    // Filling the list again would lose the selection, so equal choices leave the window alone.
    if (choices == choices_) return;
    choices_ = choices;
    const auto list = As<ComboBox>(value_);
    list->Clear();
    for (int32_t i = 0; i < choices_.GetCount(); ++i)
        list->Add(choices_.GetAt(i).caption);
}

int32_t CFdtComboBoxControl::GetSelection() const {
    return As<ComboBox>(value_)->GetCurSel();
}

void CFdtComboBoxControl::Select(int32_t index) {
    As<ComboBox>(value_)->SetCurSel(index);
}

void CFdtComboBoxControl::UpdateEnabledState() {
    const bool isEditable = IsEditable();
    // Closes the list only at the moment when editing ends. Later calls leave alone a list that
    // was opened just for looking.
    if (std::exchange(wasEditable_, isEditable) && !isEditable) As<ComboBox>(value_)->Close();
    EnableWindow(value_, isEditable || MayBeLookedThrough());
    InvalidateRect(value_);  // its colours tell, too
}

// What was chosen and the DTM doesn't have stays, and so does an open list.
void CFdtComboBoxControl::ApplyValue(const IXMLDOMNodePtr& element) {
    // Both flags must be found before the choices and the known value change below, since being
    // unsent is judged by the old ones.
    const bool isBeingChosen = IsEditable() && IsUnsent() && GetFocus() == HWND(value_);
    const bool isKept = isBeingChosen || IsKept();
    if (element->selectSingleNode(u".//ChoiceCollection")) SetChoices(ReadChoices(element));
    known_.reset();
    if (const auto value = FindNodeValue(element, u"./@value")) known_ = choices_.SelectByTag(*value);
    // Even a kept selection gives way when refilling the list has left none. Without a value from
    // the DTM the index is -1, which clears the selection.
    if (!isKept || GetSelection() < 0) Select(GetKnown());
}

void CFdtComboBoxControl::CommitSelection() {
    const CChoice& choice = choices_.GetAt(GetSelection());
    Commit<CComboBoxSetEvent>(choice.tag, !choice.isNull);
}

bool CFdtComboBoxControl::HandleMessage(uint32_t message, WPARAM wParam, LPARAM, LRESULT&) {
    if (message != OCM_COMMAND) return false;
    constexpr int32_t kRows = 7;
    // A combo box's window height includes its list, so setting it here, before the list shows,
    // decides how far it drops.
    if (HIWORD(wParam) == CBN_DROPDOWN) {
        Rect place = GetPlace(value_);
        place.height = kRows * ComboBox::kFieldHeight;
        MoveWindow(value_, place);
    }
    if (HIWORD(wParam) == CBN_SELCHANGE) CommitSelection();
    return true;
}

void CFdtCustomComboBoxControl::EndChoice() {
    // Has to come before the check below: once the DTM's value is selected again nothing is
    // unsent, and a choice made while read-only isn't sent.
    if (!IsEditable()) Select(GetKnown());
    if (IsUnsent())
        CommitSelection();
    else
        ForgetRefusal();
}

bool CFdtCustomComboBoxControl::HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam,
                                              LRESULT& result) {
    switch (message) {
        case WM_KEYUP:
            if (wParam == VK_RETURN) EndChoice();
            return true;
        case WM_CTLCOLORLISTBOX:
        case OCM_CTLCOLORSTATIC:
        case OCM_CTLCOLOREDIT:
            ControlColors::From(wParam).background = GetSysColor(IsEditable() ? COLOR_WINDOW : COLOR_BTNFACE);
            return true;
        case OCM_COMMAND:
            switch (HIWORD(wParam)) {
                case CBN_SELENDOK:
                    if (!IsEditable()) Select(GetKnown());
                    return true;
                // Handled here so that it doesn't reach the base, which would send at once, for
                // instance at each arrow key.
                case CBN_SELCHANGE:
                    UpdateState();
                    return true;
                case CBN_CLOSEUP:
                case CBN_KILLFOCUS:
                    EndChoice();
                    return true;
                default:
                    break;
            }
            break;
        default:
            break;
    }
    return CFdtComboBoxControl::HandleMessage(message, wParam, lParam, result);
}
