#include "ui/areas/ToolbarArea.h"

#include "ui/UIController.h"

using window::TipNotification;
using window::Toolbar;

void CToolbarArea::Create(HWND parent) {
    CWindowImpl::Create({u"ToolbarWindow32", parent, {}, WS_CHILD | WS_VISIBLE, WS_EX_CONTROLPARENT});
}

void CToolbarArea::Add(const window::ToolButton& button, std::u16string_view tip) {
    if (!button.icon) return;
    tips_[button.id] = tip;
    const auto toolbar = As<Toolbar>(*this);
    if (toolbar->GetButton(button.id))
        toolbar->CheckButton(button.id, button.isChecked);
    else
        toolbar->Add(button);
}

void CToolbarArea::AddButton(uint32_t commandId, const Icon& icon, std::u16string_view tip) {
    Add({.id = commandId, .icon = icon}, tip);
}

void CToolbarArea::AddCheckButton(uint32_t commandId, const Icon& icon, std::u16string_view tip,
                                  bool isChecked) {
    Add({.id = commandId, .icon = icon, .isCheck = true, .isChecked = isChecked}, tip);
}

void CToolbarArea::EnableButton(uint32_t commandId, bool enable) {
    As<Toolbar>(*this)->EnableButton(commandId, enable);
}

void CToolbarArea::CheckButton(uint32_t commandId, bool isChecked) {
    As<Toolbar>(*this)->CheckButton(commandId, isChecked);
}

bool CToolbarArea::ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT&) {
    const auto toolbar = As<Toolbar>(*this);
    if (message == OCM_COMMAND) {
        const uint32_t id = LOWORD(wParam);
        const window::ToolButton* const button = toolbar->GetButton(id);
        CActionEvent event{.actionId = static_cast<int32_t>(id), .isPressed = button && button->isChecked};
        controller_.FireEvent(event);
        return true;
    }
    if (message != OCM_NOTIFY || reinterpret_cast<const NMHDR*>(lParam)->code != TTN_GETDISPINFO)
        return false;
    TipNotification& asked = static_cast<TipNotification&>(*reinterpret_cast<NMHDR*>(lParam));
    const window::ToolButton* const button = toolbar->GetButton(asked.idFrom);
    asked.text = button && !button->isEnabled
                     ? controller_.GetTextResource().GetUiText(UiTexts::ButtonDisabled)
                     : tips_[asked.idFrom];
    return true;
}
