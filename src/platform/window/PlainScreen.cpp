/*
 * Stands in for a real screen by keeping in memory what a widget would: the selection of each
 * edit, and the menus, questions and links that were opened. Keys change an edit's selection here
 * or its text through the edit itself. Menus and questions return at once and wait in their lists
 * with their callbacks, which User later takes out and posts. Text sizes and colours come from
 * fixed rules, so layouts don't depend on the machine.
 */
#include "platform/window/PlainScreen.h"

#include <algorithm>

#include "platform/window/Desktop.h"

namespace window {

bool PlainScreen::IsSeen() const {
    return Desktop::OfThread().HasUser();
}

void PlainScreen::Show(Window& shown) {
    if (auto* const edit = dynamic_cast<Edit*>(&shown))
        if (const auto wanted = edit->TakeWantedSelection()) selections_[edit->GetHandle()] = *wanted;
}

Selection PlainScreen::GetSelection(const Edit& edit) {
    // An edit without an entry gets a default one, which is stored by this lookup.
    return selections_[edit.GetHandle()];
}

void PlainScreen::PassKey(Window& target, const KeyPress& key) {
    Edit* const edit = dynamic_cast<Edit*>(&target);
    if (!edit) return;
    const Selection before = edit->GetSelection();
    const auto length = static_cast<int32_t>(edit->GetText().size());
    const bool isEmpty = before.begin == before.end;
    // With shift the selection only grows to take in the new caret: Left on 2..5 gives 1..5, and
    // without shift the bare caret 1.
    const auto moveTo = [&](int32_t caret) {
        caret = std::clamp(caret, 0, length);
        selections_[edit->GetHandle()] = {key.shift ? std::min(before.begin, caret) : caret,
                                          key.shift ? std::max(before.end, caret) : caret};
    };
    switch (key.key) {
        // Plain letters come this way too, since Window::PassTyping passes typed characters on as
        // text without a key.
        case 0:
            return edit->ReplaceSelection(key.text);
        case VK_BACK:
        case VK_DELETE: {
            // Without a selection, the unit before or after the caret is selected first and then
            // replaced by nothing. Backspace at 0 would begin at -1, and Delete at the end would
            // pass the length, so both do nothing.
            const int32_t begin = before.begin - (isEmpty && key.key == VK_BACK ? 1 : 0);
            const int32_t end = before.end + (isEmpty && key.key == VK_DELETE ? 1 : 0);
            if (begin < 0 || end > length) return;
            edit->SetSelection({begin, end});
            return edit->ReplaceSelection({});
        }
        case 'A':
            if (key.control) selections_[edit->GetHandle()] = {0, length};
            return;
        case VK_LEFT:
            return moveTo(before.begin - 1);
        case VK_RIGHT:
            return moveTo(before.end + 1);
        case VK_HOME:
            return moveTo(0);
        case VK_END:
            return moveTo(length);
        default:
            return;
    }
}

Size PlainScreen::Measure(std::u16string_view text, const Font& font) {
    const int32_t height = std::abs(font.height);
    const auto scale = [&](int32_t value) { return (value * height + 5) / 11; };
    return {scale(6 * static_cast<int32_t>(text.size())), scale(13)};
}

COLORREF PlainScreen::GetColor(int32_t index) {
    switch (index) {
        case COLOR_WINDOW:
        case COLOR_HIGHLIGHTTEXT:
        case COLOR_BTNHIGHLIGHT:
            return RGB(255, 255, 255);
        case COLOR_BTNFACE:
            return RGB(240, 240, 240);
        case COLOR_BTNSHADOW:
        case COLOR_GRAYTEXT:
            return RGB(128, 128, 128);
        case COLOR_HIGHLIGHT:
        case COLOR_ACTIVECAPTION:
            return RGB(0, 120, 215);
        default:
            return RGB(0, 0, 0);
    }
}

void PlainScreen::OpenMenu(HWND, const std::vector<MenuItem>& items, Point,
                           std::function<void(uint32_t id)> onClosed) {
    menus.push_back({items, std::move(onClosed)});
}

void PlainScreen::OpenQuestion(HWND, const Question& question,
                               std::function<void(MessageResult answer)> onAnswered) {
    questions.push_back({question, std::move(onAnswered)});
}

bool PlainScreen::OpenLink(const std::string& url) {
    links.push_back(url);
    // The link is recorded in either case; the result only tells whether somebody is there to see
    // it.
    return IsSeen();
}

}  // namespace window
