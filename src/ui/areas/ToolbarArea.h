// The row of small buttons below the header.
#pragma once

#include "platform/window/Bars.h"
#include "platform/window/WindowImpl.h"

class CUIController;

class CToolbarArea : public CWindowImpl {
  public:
    explicit CToolbarArea(CUIController& controller) : controller_(controller) {}

    void Create(HWND parent);
    // One that is there already gets the new text and state. Without an icon there is no button.
    void AddButton(uint32_t commandId, const Icon& icon, std::u16string_view tip);
    void AddCheckButton(uint32_t commandId, const Icon& icon, std::u16string_view tip, bool isChecked);
    void EnableButton(uint32_t commandId, bool enable);
    void CheckButton(uint32_t commandId, bool isChecked);

  protected:
    bool ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;

  private:
    void Add(const window::ToolButton& button, std::u16string_view tip);

    CUIController& controller_;
    std::map<uint32_t, std::u16string> tips_;
};
