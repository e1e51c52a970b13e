// The row of buttons above the status bar: OK, Cancel, Apply.
#pragma once

#include <memory>
#include <vector>

#include "platform/window/WindowImpl.h"

class CUIController;

// A push button that looks like the default one while it has the focus.
class CPushButton : public CWindowImpl {
  protected:
    bool ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;
};

class CActionArea : public CWindowImpl {
  public:
    explicit CActionArea(CUIController& controller) : controller_(controller) {}

    void Create(HWND parent);
    void AddButton(int32_t actionId,
                   std::u16string_view caption);  // at the right end; its caption is replaced
    void EnableButton(int32_t actionId, bool enable);
    void EnableAll(bool enable);

  protected:
    bool ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;

  private:
    struct Action {
        int32_t id;
        std::unique_ptr<CPushButton> button;
    };

    Action* Find(int32_t actionId);
    void PlaceButtons();

    CUIController& controller_;
    std::vector<Action> actions_;
};
