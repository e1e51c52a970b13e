// Shows nothing, and measures text by a fixed rule: a screen for tests, and for programs that nobody sees.
#pragma once

#include <map>

#include "platform/window/Screen.h"

namespace window {

// Its public lists are the record that a test reads. Whoever answers a menu or a question must
// take it off its list and see to it that the callback runs, as User::Choose and User::Answer do;
// nothing in this class calls one.
class PlainScreen final : public Screen {
  public:
    struct OpenMenuState {
        std::vector<MenuItem> items;
        // Takes the id of the chosen item, or 0 when nothing was chosen.
        std::function<void(uint32_t id)> onClosed;
    };
    struct OpenQuestionState {
        Question question;
        std::function<void(MessageResult answer)> onAnswered;
    };
    std::vector<OpenMenuState> menus;  // the last one is on top
    std::vector<OpenQuestionState> questions;

    bool IsSeen() const override;
    void Show(Window& shown) override;
    // Keeps the selections from piling up for windows that are gone.
    void Drop(HWND dropped) override { selections_.erase(dropped); }
    void ShowFocus(HWND) override {}
    void SetCursor(HWND, Cursor cursor) override { shownCursor = cursor; }
    void PassKey(Window& target, const KeyPress& key) override;
    Selection GetSelection(const Edit& edit) override;
    Size Measure(std::u16string_view text, const Font& font) override;
    COLORREF GetColor(int32_t index) override;
    void OpenMenu(HWND owner, const std::vector<MenuItem>& items, Point onScreen,
                  std::function<void(uint32_t id)> onClosed) override;
    void OpenQuestion(HWND owner, const Question& question,
                      std::function<void(MessageResult answer)> onAnswered) override;
    std::optional<std::u16string> GetClipboardText() override { return clipboard; }
    void SetClipboardText(std::u16string_view text) override { clipboard = text; }
    bool OpenLink(const std::string& url) override;
    // No picture is ever written, and the caller is told so.
    bool SavePicture(Window&, const std::string&) override { return false; }
    threads::Sleeper* GetSleeper() override { return nullptr; }

    // Has no value until the program, or a test, puts text into it.
    std::optional<std::u16string> clipboard;
    std::vector<std::string> links;  // that the program has opened
    Cursor shownCursor = Cursor::Arrow;

  private:
    // Replaced by Show and by keys, and read back through GetSelection.
    std::map<HWND, Selection> selections_;
};

}  // namespace window
