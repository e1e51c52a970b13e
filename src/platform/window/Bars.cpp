/*
 * Holds the buttons of a toolbar and the panes of a status bar, and turns what the user does with
 * them into messages. Changes to either go through methods that call Touch. Buttons are found by
 * id and panes by index; what doesn't exist is ignored or read as empty.
 */
#include "platform/window/Bars.h"

#include <algorithm>

#include "platform/text/Text.h"
#include "platform/window/Windows.h"

namespace window {

// ---- toolbar

ToolButton* Toolbar::Find(uint32_t id) {
    const auto found = std::ranges::find(buttons_, id, &ToolButton::id);
    // Id 0 marks a line, so it never finds anything. Of several buttons with the same id the first
    // is found.
    return id == 0 || found == buttons_.end() ? nullptr : &*found;
}

const ToolButton* Toolbar::GetButton(uint32_t id) const {
    return const_cast<Toolbar*>(this)->Find(id);
}

void Toolbar::Add(const ToolButton& button) {
    buttons_.push_back(button);
    Touch();
}

void Toolbar::EnableButton(uint32_t id, bool enable) {
    if (ToolButton* const button = Find(id)) button->isEnabled = enable;
    Touch();
}

void Toolbar::CheckButton(uint32_t id, bool isChecked) {
    if (ToolButton* const button = Find(id)) button->isChecked = isChecked;
    Touch();
}

void Toolbar::Press(uint32_t id) {
    ToolButton* const button = Find(id);
    if (!button || !button->isEnabled || !GetParent()) return;
    if (button->isCheck) button->isChecked = !button->isChecked;
    // The button has toggled by now, so the parent reads the new state while it handles the
    // command. The pointer isn't used after this, as the parent may add buttons and so move them
    // in memory.
    Touch();
    GetParent()->Send(WM_COMMAND, MakeLong(id, 0), static_cast<LPARAM>(GetHandle()));
}

std::u16string Toolbar::AskForTip(uint32_t id) {
    // The parent writes the text into this local while Send runs. Without a parent, or if it
    // leaves the text alone, the tip is empty.
    TipNotification notification;
    notification.hwndFrom = GetHandle();
    notification.idFrom = id;
    notification.code = TTN_GETDISPINFO;
    if (GetParent())
        GetParent()->Send(WM_NOTIFY, id, reinterpret_cast<LPARAM>(static_cast<NMHDR*>(&notification)));
    return notification.text;
}

std::string Toolbar::DescribeState() const {
    std::string state;
    // A checked but disabled button 7 gives " 7+(off)"; a line shows up as " 0".
    for (const ToolButton& button : buttons_)
        state += " " + std::to_string(button.id) + (button.isChecked ? "+" : "") +
                 (button.isEnabled ? "" : "(off)");
    return state;
}

// ---- status bar

void StatusBar::SetPanes(const std::vector<int32_t>& widths) {
    // Texts, icons and tips go as well, so panes have to be filled again after this.
    panes_.clear();
    for (const int32_t width : widths)
        panes_.push_back({width});
    Touch();
}

StatusPane StatusBar::GetPane(size_t pane) const {
    return pane < panes_.size() ? panes_[pane] : StatusPane();
}

void StatusBar::SetPane(size_t pane, std::u16string_view text, const Icon& icon, std::u16string_view tip) {
    if (pane >= panes_.size()) return;
    // The new pane is complete before it replaces the old one, so the width carries over and the
    // text may be a view into the old pane.
    panes_[pane] = {panes_[pane].width, std::u16string(text), icon, std::u16string(tip)};
    Touch();
}

Rect StatusBar::GetPaneRect(size_t pane) const {
    if (pane >= panes_.size()) return {};
    // For widths 100, 50 and 0 in a bar 300 wide, the second pane starts at 102 and the last at
    // 154, where it gets the remaining 146. In a bar that is too narrow the last one shrinks to 0,
    // never below.
    int32_t left = 0;
    for (size_t i = 0; i < pane; ++i)
        left += panes_[i].width + kGap;
    const bool isLast = pane + 1 == panes_.size();
    return {left, 0, isLast ? std::max(GetPlace().width - left, 0) : panes_[pane].width, GetPlace().height};
}

void StatusBar::ClickPane(size_t pane) {
    PaneNotification notification;
    notification.pane = static_cast<int32_t>(pane);
    NotifyWith(notification, NM_CLICK);
}

void StatusBar::ClickAt(Point point) {
    // The loop ends with the click, since the parent may change the panes in response. A point in
    // a gap clicks nothing.
    for (size_t pane = 0; pane < panes_.size(); ++pane)
        if (GetPaneRect(pane).Contains(point)) return ClickPane(pane);
}

std::string StatusBar::DescribeState() const {
    std::string state;
    for (const StatusPane& pane : panes_)
        state += "| " + text::ToUtf8(pane.text) + (pane.icon ? "*" : "") +
                 (pane.tip.empty() ? "" : "(" + text::ToUtf8(pane.tip) + ")");
    return state;
}

}  // namespace window
