/*
 * Keeps a row of push buttons at the right edge of its window and turns each click into a
 * CActionEvent for the controller. The buttons are child windows, so Create has to come before the
 * first AddButton. Their order in actions_ is their order on the screen, and they are placed anew
 * after an addition or a change of size.
 */
#include "ui/areas/ActionArea.h"

#include <algorithm>

#include "ui/UIController.h"

namespace {

constexpr DialogTemplate kButtonRow = {{249, 28}, WS_CHILD | WS_VISIBLE, WS_EX_CONTROLPARENT};
constexpr Size kButton = {100, 28};
constexpr int32_t kGap = 10;

}  // namespace

bool CPushButton::ProcessWindowMessage(uint32_t message, WPARAM, LPARAM, LRESULT&) {
    // The style follows the focus. The message still counts as unhandled, so the button's normal
    // treatment of it goes on.
    if (message == WM_SETFOCUS) ModifyStyle(*this, 0, BS_DEFPUSHBUTTON);
    if (message == WM_KILLFOCUS) ModifyStyle(*this, BS_DEFPUSHBUTTON, 0);
    return false;
}

void CActionArea::Create(HWND parent) {
    CreateDialog(kButtonRow, parent);
}

// The pointer leads into the vector and is good only until the next button is added.
CActionArea::Action* CActionArea::Find(int32_t actionId) {
    const auto found = std::ranges::find(actions_, actionId, &Action::id);
    return found == actions_.end() ? nullptr : &*found;
}

void CActionArea::AddButton(int32_t actionId, std::u16string_view caption) {
    // A known id gets a new caption, not a second button.
    if (const Action* const known = Find(actionId)) return SetWindowText(*known->button, caption);
    actions_.push_back({actionId, std::make_unique<CPushButton>()});
    actions_.back().button->Create({u"BUTTON",
                                    *this,
                                    {0, 0, kButton.width, kButton.height},
                                    WS_CHILD | WS_VISIBLE | WS_TABSTOP,
                                    0,
                                    0,
                                    caption});
    PlaceButtons();
}

void CActionArea::EnableButton(int32_t actionId, bool enable) {
    if (const Action* const action = Find(actionId)) EnableWindow(*action->button, enable);
}

// Overrides what EnableButton set for single buttons; their earlier states are not kept.
void CActionArea::EnableAll(bool enable) {
    for (const Action& action : actions_)
        EnableWindow(*action.button, enable);
}

// Works from the right edge back through the list, so the button added last stands rightmost. In a
// client area 400 wide it starts at 290 and the one before it at 180.
void CActionArea::PlaceButtons() {
    const Rect client = GetClientRect(*this);
    int32_t left = client.width;
    for (auto action = actions_.rbegin(); action != actions_.rend(); ++action) {
        left -= kButton.width + kGap;
        MoveWindow(*action->button,
                   {left, (client.height - kButton.height) / 2, kButton.width, kButton.height});
    }
}

bool CActionArea::ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT&) {
    if (message == WM_SIZE) PlaceButtons();
    if (message != WM_COMMAND || HIWORD(wParam) != BN_CLICKED) return false;
    // lParam of a button's message is its window handle. Commands from other sources find no match
    // and stay unhandled.
    const auto pressed = std::ranges::find_if(
        actions_, [&](const Action& action) { return static_cast<LPARAM>(HWND(*action.button)) == lParam; });
    if (pressed == actions_.end()) return false;
    // The id is copied into the event, so a handler may add buttons without harm to it.
    CActionEvent event{pressed->id};
    controller_.FireEvent(event);
    return true;
}
