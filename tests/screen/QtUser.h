// Plays the person with real events of Qt: moves the mouse, hits the keys, and sees what is open.
#pragma once

#include <QtCore/qnamespace.h>

#include "screen/QtScreen.h"
#include "support/User.h"

class QtUser final : public User {
  public:
    explicit QtUser(const screen::QtScreen& screen);

    void Press(uint32_t key, Modifiers modifiers = {}) override;
    void Type(std::u16string_view text) override;
    void MoveMouse(HWND window, Point at) override;
    void Click(HWND window, std::optional<Point> at = {}) override;
    void TurnWheel(HWND window, int32_t notches) override;
    void Pick(HWND list, int32_t index) override;
    void Pick(HWND tree, window::HTREEITEM item) override;
    void ClickRight(HWND tree, window::HTREEITEM item) override;
    void PickDate(HWND picker, const SYSTEMTIME& date) override;
    void PressTool(HWND toolbar, uint32_t id) override;
    void Close(HWND topLevel) override;

    std::optional<Question> GetQuestion() const override;
    void Answer(MessageResult button) override;
    std::vector<MenuItem> GetMenu() const override;
    void Choose(uint32_t id) override;

  private:
    template <class Widget>
    Widget* Look(HWND window) const;  // null: it isn't there, or is another one
    void ClickItem(HWND tree, window::HTREEITEM item, Qt::MouseButton button);

    const screen::QtScreen& screen_;
};
