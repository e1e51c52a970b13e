#include "platform/window/Edit.h"

#include <algorithm>

#include "platform/text/Text.h"
#include "platform/window/Desktop.h"

namespace window {

void Edit::SetText(std::u16string_view text) {
    isModified_ = false;
    if (GetText() == text) return;
    Window::SetText(text);
    Notify(EN_CHANGE);
}

void Edit::SetReadOnly(bool isReadOnly) {
    SetStyle(isReadOnly ? GetStyle() | ES_READONLY : GetStyle() & ~ES_READONLY);
    Invalidate();
}

Selection Edit::GetSelection() const {
    if (!GetDesktop()) return {};
    const Selection selection =
        wantedSelection_ ? *wantedSelection_ : GetDesktop()->GetScreen().GetSelection(*this);
    const auto length = static_cast<int32_t>(GetText().size());  // it may have become shorter since
    return {std::min(selection.begin, length), std::min(selection.end, length)};
}

std::optional<Selection> Edit::TakeWantedSelection() {
    if (!wantedSelection_) return std::nullopt;
    const Selection wanted = GetSelection();
    wantedSelection_.reset();
    return wanted;
}

void Edit::SetSelection(Selection selection) {
    const auto [begin, end] = std::minmax(selection.begin, selection.end);
    wantedSelection_ = Selection{std::max(begin, 0), std::max(end, 0)};
    Touch();
}

void Edit::Change(std::u16string_view text) {
    Touch();
    const std::u16string changed = HasStyle(ES_UPPERCASE) ? text::ToUpper(text) : std::u16string(text);
    const bool isTooLong = std::ssize(changed) > limit_ && changed.size() > GetText().size();
    if (IsReadOnly() || isTooLong || changed == GetText()) return;
    Window::SetText(changed);
    isModified_ = true;
    Notify(EN_CHANGE);
}

void Edit::ReplaceSelection(std::u16string_view text) {
    const Selection selection = GetSelection();
    std::u16string changed = GetText();
    const auto begin = static_cast<size_t>(selection.begin);
    changed.erase(begin, static_cast<size_t>(selection.end - selection.begin));
    const auto room = static_cast<size_t>(std::max<ptrdiff_t>(limit_ - std::ssize(changed), 0));
    std::u16string_view inserted = text.substr(0, room);
    if (!inserted.empty() && text::IsHighSurrogate(inserted.back())) inserted.remove_suffix(1);
    changed.insert(begin, inserted);
    if (IsReadOnly()) return;
    const auto caret = static_cast<int32_t>(begin + inserted.size());
    wantedSelection_ = Selection{caret, caret};
    Change(changed);
}

void Edit::Copy() {
    const Selection selection = GetSelection();
    const auto begin = static_cast<size_t>(selection.begin);
    const auto length = static_cast<size_t>(selection.end - selection.begin);
    if (length > 0 && !IsPassword()) SetClipboardText(GetText().substr(begin, length));
}

// The messages come first, so that a map can refuse them.
bool Edit::HandleShortcut(uint32_t key) {
    const bool control = ::IsKeyPressed(VK_CONTROL);
    const bool shift = ::IsKeyPressed(VK_SHIFT);
    const uint32_t message = (control && key == 'V') || (shift && key == VK_INSERT)     ? WM_PASTE
                             : (control && key == 'C') || (control && key == VK_INSERT) ? WM_COPY
                             : (control && key == 'X') || (shift && key == VK_DELETE)   ? WM_CUT
                                                                                        : 0;
    if (message) Send(message);
    return message != 0;
}

// What is chosen comes as a message, too.
void Edit::OpenMenu() {
    constexpr uint32_t kSelectAll = 1;
    Screen& screen = GetDesktop()->GetScreen();
    const HWND window = GetHandle();
    GetDesktop()->SetFocus(window);
    if (GetHandle() == HWND::None || !screen.IsSeen()) return;
    const Selection selection = GetSelection();
    const bool canCopy = selection.begin != selection.end && !IsPassword();
    const bool canWrite = !IsReadOnly();
    screen.OpenMenu(window,
                    {{WM_CUT, u"Cut", canCopy && canWrite},
                     {WM_COPY, u"Copy", canCopy},
                     {WM_PASTE, u"Paste", canWrite && screen.GetClipboardText().has_value()},
                     {},
                     {kSelectAll, u"Select all", !GetText().empty()}},
                    GetDesktop()->GetCursorPos(), [=](uint32_t chosen) {
                        if (chosen == kSelectAll) As<Edit>(window)->SetSelection({0, kNoLimit});
                        if (chosen > kSelectAll) SendMessage(window, chosen, 0, 0);
                    });
}

LRESULT Edit::HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam) {
    switch (message) {
        case WM_RBUTTONUP:
            OpenMenu();
            return 0;
        case WM_SETFOCUS:
            Notify(EN_SETFOCUS);
            return 0;
        case WM_KILLFOCUS:
            Notify(EN_KILLFOCUS);
            return 0;
        case WM_PASTE:
            if (const auto text = GetClipboardText())
                ReplaceSelection(std::u16string_view(*text).substr(0, text->find_first_of(u"\r\n")));
            return 0;
        case WM_COPY:
        case WM_CUT:
            Copy();
            if (message == WM_CUT && !IsPassword()) ReplaceSelection({});
            return 0;
        case WM_KEYDOWN:
            if (wParam == VK_F1) break;
            if (wParam == VK_APPS) {
                OpenMenu();
                return 0;
            }
            if (!HandleShortcut(static_cast<uint32_t>(wParam))) PassTyping(message, wParam);
            return 0;
        case WM_CHAR:
            PassTyping(message, wParam);
            return 0;
        default:
            break;
    }
    return Window::HandleMessage(message, wParam, lParam);
}

std::string Edit::DescribeState() const {
    return std::string(IsReadOnly() ? "read-only" : "") + (isModified_ ? "modified" : "");
}

// ---- an address

uint32_t AddressBox::GetAddress() const {
    uint32_t address = 0;
    for (const Window* const field : GetChildren()) {
        uint32_t number = 0;
        for (const char16_t digit : field->GetText())
            number = number * 10 + (digit - u'0');
        address = address << 8 | std::min(number, 255u);
    }
    return address;
}

void AddressBox::SetAddress(uint32_t address) {
    uint32_t shift = 32;
    for (const HWND field : ::GetChildren(GetHandle())) {
        const std::string number = std::to_string(address >> (shift -= 8) & 0xFF);
        SetWindowText(field, std::u16string(number.begin(), number.end()));
    }
}

void AddressBox::GoOn(const Window& field) {
    const auto next = std::ranges::find(GetChildren(), &field) + 1;
    if (next >= GetChildren().end()) return;
    const std::shared_ptr<Window> target = (*next)->shared_from_this();
    GetDesktop()->SetFocus(target->GetHandle());
    static_cast<Edit&>(*target).SetSelection({0, Edit::kNoLimit});
}

LRESULT AddressBox::HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam) {
    if (message == WM_CREATE) {
        SetExStyle(GetExStyle() | WS_EX_CONTROLPARENT);
        for (uint32_t i = 0; i < 4; ++i)
            CreateWindow({u"EDIT", GetHandle(), {}, WS_CHILD | WS_VISIBLE | WS_TABSTOP, 0, i + 1, u"0"});
        OnResized();
    }
    if (message == WM_SETFOCUS && !GetChildren().empty())
        GetDesktop()->SetFocus(GetChildren()[0]->GetHandle());
    return Window::HandleMessage(message, wParam, lParam);
}

void AddressBox::OnResized() {
    const std::vector<HWND> fields = ::GetChildren(GetHandle());
    const auto count = static_cast<int32_t>(fields.size());
    const Size size = GetPlace().GetSize();
    for (int32_t i = 0; i < count; ++i) {
        const int32_t left = i * size.width / count;
        MoveWindow(fields[static_cast<size_t>(i)],
                   {left, 0, (i + 1) * size.width / count - left, size.height});
    }
}

LRESULT AddressField::HandleMessage(uint32_t message, WPARAM wParam, LPARAM lParam) {
    if (message != WM_CHAR || wParam == VK_BACK || !GetParent())
        return Edit::HandleMessage(message, wParam, lParam);
    AddressBox& box = static_cast<AddressBox&>(*GetParent());
    const bool isDigit = wParam >= '0' && wParam <= '9';
    if (wParam == '.' && !GetText().empty()) box.GoOn(*this);
    if (!isDigit) return 0;
    SetLimit(3);
    Edit::HandleMessage(message, wParam, lParam);
    if (GetHandle() == HWND::None || GetText().size() < 3) return 0;
    if (GetText() > u"255") Change(u"255");
    if (GetHandle() != HWND::None) box.GoOn(*this);
    return 0;
}

}  // namespace window
