// One window with every control in every state, as a program would arrange them. It notes what its controls
// tell it.
#pragma once

#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "platform/window/Lists.h"
#include "platform/window/WindowImpl.h"

class Gallery final : public CWindowImpl {
  public:
    enum Id : uint32_t {
        kTree = 100,
        kText,
        kNumber,
        kPassword,
        kReadOnly,
        kCapitals,
        kDisabledText,
        kList,
        kDisabledList,
        kDate,
        kAddress,
        kCheck,
        kDisabledCheck,
        kFirstRadio,
        kSecondRadio,
        kDisabledRadio,
        kTabs,
        kButton,
        kAskButton,
        kMenuButton,
        kDisabledButton,
        kToolbar,
        kStatusBar,
        kLink,
    };

    explicit Gallery(std::u16string_view dataFolder);

    HWND Get(Id id) const;  // at any depth
    window::HTREEITEM GetPage(size_t index) const { return pages_[index]; }

    // What has been told since the last call, a line each.
    std::vector<std::string> TakeNotes() { return std::exchange(notes_, {}); }

  protected:
    bool ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;

  private:
    Icon GetIcon(int32_t number, Size size = {16, 16}) const;
    HWND Add(HWND parent, std::u16string_view windowClass, const Rect& place, uint32_t style = 0,
             uint32_t id = 0, std::u16string_view text = {});
    // A label, an icon for the value's state, the control and its unit.
    HWND AddRow(int32_t x, int32_t y, std::u16string_view label, int32_t icon,
                std::u16string_view windowClass, uint32_t id, uint32_t style = 0,
                std::u16string_view text = {}, std::u16string_view unit = {});
    void FillTree();
    void FillView();
    void AddBars();
    void Arrange();

    const std::u16string dataFolder_;
    const MessageHook tab_{[this](MSG& message) {
        if (IsDialogMessage(*this, message)) message.message = 0;
    }};
    // Draws itself, on a colour of its own.
    class Header final : public CWindowImpl {
      public:
        std::optional<Picture> picture;

      protected:
        bool ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;
    };

    // What its controls tell goes on to its parent.
    class Page final : public CWindowImpl {
      protected:
        bool ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;
    };

    Header header_;
    HWND toolbar_ = HWND::None;
    HWND splitter_ = HWND::None;
    HWND tree_ = HWND::None;
    Page view_;
    HWND statusBar_ = HWND::None;
    std::vector<window::HTREEITEM> pages_;
    std::vector<std::string> notes_;
};
