// Shows the main thread's windows to people, through Qt.
//
//     int main() {
//         screen::QtScreen screen;  // first of all, so that it ends last
//         ...
//     }
//
// Where there is no display it still draws, so that pictures can be taken; IsSeen tells.
#pragma once

#include <memory>
#include <optional>
#include <set>
#include <unordered_map>
#include <vector>

#include "platform/window/Screen.h"

class QApplication;
class QObject;
class QWidget;

namespace screen {

class Input;
class View;

struct Looks {
    std::optional<bool> isDark = {};  // none: as the desktop
    int fontSize = 0;                 // in points; 0: the desktop's
    double scale = 1;                 // pixels of a fine screen for one
};

class QtScreen final : public window::Screen, private threads::Sleeper {
  public:
    explicit QtScreen(const Looks& looks = {});
    ~QtScreen() override;
    QtScreen(const QtScreen&) = delete;
    QtScreen& operator=(const QtScreen&) = delete;

    QWidget* FindWidget(HWND window) const;  // null: it has never been seen
    // What is selected anywhere on the desktop, where the middle button does that.
    void PasteSelected(HWND window);

    bool IsSeen() const override;
    void Show(window::Window& shown) override;
    void Drop(HWND dropped) override;
    void ShowFocus(HWND focused) override;
    void SetCursor(HWND below, Cursor cursor) override;
    void PassKey(window::Window& target, const window::KeyPress& key) override;
    window::Selection GetSelection(const window::Edit& edit) override;
    Size Measure(std::u16string_view text, const Font& font) override;
    COLORREF GetColor(int32_t index) override;
    void OpenMenu(HWND owner, const std::vector<MenuItem>& items, Point onScreen,
                  std::function<void(uint32_t id)> onClosed) override;
    void OpenQuestion(HWND owner, const Question& question,
                      std::function<void(MessageResult answer)> onAnswered) override;
    std::optional<std::u16string> GetClipboardText() override;
    void SetClipboardText(std::u16string_view text) override;
    bool OpenLink(const std::string& url) override;
    bool SavePicture(window::Window& shown, const std::string& path) override;
    threads::Sleeper* GetSleeper() override { return this; }

  private:
    struct TopLevel {
        QWidget* widget = nullptr;
        Point corner = {};  // in the heart
    };
    TopLevel GetTopLevel(HWND window) const;  // that it is in
    void StackChildren(HWND parent);

    void Sleep(threads::Deadline deadline) override;
    void Wake() override;

    std::unique_ptr<QApplication> application_;
    std::unordered_map<HWND, std::unique_ptr<View>> views_;
    std::unique_ptr<Input> input_;
    bool isPastingSelected_ = false;
    std::vector<HWND> revealed_;  // are made visible when their children are
    std::set<HWND> restacked_;    // whose new children may belong below others
};

}  // namespace screen
