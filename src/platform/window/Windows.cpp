#include "platform/window/Windows.h"

#include <algorithm>

#include "platform/files/Files.h"
#include "platform/text/Text.h"
#include "platform/window/Desktop.h"

using window::Desktop;
using window::Edit;
using window::Window;

HWND CreateWindow(const NewWindow& wanted) {
    Desktop& desktop = Desktop::OfThread();
    const std::shared_ptr<Window> made = desktop.Make(wanted);
    return made ? desktop.Begin(*made, WM_CREATE) : HWND::None;
}

bool IsWindow(HWND window) {
    return window::Find(window) != nullptr;
}

HWND GetParent(HWND window) {
    const Window* const parent = As<Window>(window)->GetParent();
    return parent ? parent->GetHandle() : HWND::None;
}

bool IsChild(HWND parent, HWND window) {
    const auto above = window::Find(parent);
    const auto below = window::Find(window);
    return above && below && above != below && above->Contains(*below);
}

std::vector<HWND> GetChildren(HWND window) {
    std::vector<HWND> children;
    const auto parent = As<Window>(window);
    for (const Window* const child : parent->GetChildren())
        children.push_back(child->GetHandle());
    return children;
}

HWND GetDlgItem(HWND window, uint32_t id) {
    const auto dialog = As<Window>(window);
    const auto found = std::ranges::find(dialog->GetChildren(), id, &Window::GetId);
    return found == dialog->GetChildren().end() ? HWND::None : (*found)->GetHandle();
}

uint32_t GetDlgCtrlID(HWND window) {
    return As<Window>(window)->GetId();
}

Rect GetWindowRect(HWND window) {
    return As<Window>(window)->GetScreenRect();
}

Rect GetPlace(HWND window) {
    return As<Window>(window)->GetPlace();
}

Rect GetClientRect(HWND window) {
    return As<Window>(window)->GetClientRect();
}

void MoveWindow(HWND window, const Rect& place) {
    As<Window>(window)->MoveTo(place);
}

Point ClientToScreen(HWND window, Point point) {
    const Point corner = GetWindowRect(window).TopLeft();
    return {corner.x + point.x, corner.y + point.y};
}

Point ScreenToClient(HWND window, Point point) {
    const Point corner = GetWindowRect(window).TopLeft();
    return {point.x - corner.x, point.y - corner.y};
}

void ShowWindow(HWND window, bool show) {
    As<Window>(window)->Show(show);
}

bool IsWindowVisible(HWND window) {
    return As<Window>(window)->IsVisible();
}

void EnableWindow(HWND window, bool enable) {
    As<Window>(window)->Enable(enable);
}

bool IsWindowEnabled(HWND window) {
    return IsWindow(window) && !As<Window>(window)->HasStyle(WS_DISABLED);
}

uint32_t GetStyle(HWND window) {
    return As<Window>(window)->GetStyle();
}

void ModifyStyle(HWND window, uint32_t remove, uint32_t add) {
    As<Window>(window)->SetStyle((GetStyle(window) & ~remove) | add);
}

void SetWindowText(HWND window, std::u16string_view text) {
    As<Window>(window)->SetText(text);
}

std::u16string GetWindowText(HWND window) {
    return As<Window>(window)->GetText();
}

void SetFont(HWND window, const Font& font) {
    As<Window>(window)->SetFont(font);
}

void SetWindowContextHelpId(HWND window, uint32_t id) {
    As<Window>(window)->SetHelpId(id);
}

uint32_t GetWindowContextHelpId(HWND window) {
    return As<Window>(window)->GetHelpId();
}

// ---- focus

void SetFocus(HWND window) {
    Desktop::OfThread().SetFocus(window);
}

HWND GetFocus() {
    return Desktop::OfThread().GetFocus();
}

namespace {

// The tab stops below a window, in the order of Tab, and how many of them stand before a given window.
struct TabStops {
    std::vector<HWND> stops;
    size_t before = 0;
    bool isFound = false;

    void Collect(const Window& window, HWND from) {
        for (const Window* const child : window.GetChildren()) {
            const HWND handle = child->GetHandle();
            if (handle == from) {
                isFound = true;
                before = stops.size();
            }
            if (!child->HasStyle(WS_VISIBLE) || child->HasStyle(WS_DISABLED)) continue;
            const size_t count = stops.size();
            if (child->HasExStyle(WS_EX_CONTROLPARENT)) Collect(*child, from);
            if (stops.size() == count && child->HasStyle(WS_TABSTOP)) stops.push_back(handle);
        }
    }
};

}  // namespace

HWND GetNextDlgTabItem(HWND window, HWND from, bool backwards) {
    TabStops tab;
    tab.Collect(*As<Window>(window), from);
    const size_t count = tab.stops.size();
    if (count == 0) return window;
    const bool isStop = tab.isFound && tab.before < count && tab.stops[tab.before] == from;
    if (backwards) return tab.stops[(tab.before + count - 1) % count];
    return tab.stops[(tab.before + (isStop ? 1 : 0)) % count];
}

void EnterWindow(HWND window) {
    SetFocus(window);
    As<Edit>(GetFocus())->SetSelection({0, Edit::kNoLimit});  // it may have passed it on
}

bool IsDialogMessage(HWND window, const MSG& message) {
    if (message.message != WM_KEYDOWN || message.wParam != VK_TAB || IsKeyPressed(VK_CONTROL)) return false;
    EnterWindow(GetNextDlgTabItem(window, GetFocus(), IsKeyPressed(VK_SHIFT)));
    return true;
}

// ---- painting, time, the mouse

void InvalidateRect(HWND window) {
    As<Window>(window)->Invalidate();
}

void SetTimer(HWND window, uint32_t id, uint32_t milliseconds) {
    Desktop::OfThread().SetTimer(window, id, milliseconds);
}

void KillTimer(HWND window, uint32_t id) {
    Desktop::OfThread().KillTimer(window, id);
}

void SetTimerClock(const Clock& clock) {
    Desktop::OfThread().SetClock(clock);
}

bool IsKeyPressed(uint32_t key) {
    return Desktop::OfThread().IsKeyPressed(key);
}

Point GetCursorPos() {
    return Desktop::OfThread().GetCursorPos();
}

void SetCursor(Cursor cursor) {
    Desktop::OfThread().WantCursor(cursor);
}

std::optional<std::u16string> GetClipboardText() {
    return Desktop::OfThread().GetScreen().GetClipboardText();
}

void SetClipboardText(std::u16string_view text) {
    Desktop::OfThread().GetScreen().SetClipboardText(text);
}

bool OpenLink(std::u16string_view link) {
    window::Screen& screen = Desktop::OfThread().GetScreen();
    if (link.starts_with(u"http://") || link.starts_with(u"https://"))
        return screen.OpenLink(text::ToUtf8(link));
    const std::u16string_view file = files::Exists(link) ? link : link.substr(0, link.find(u'#'));
    if (!files::FileSize(file)) return false;
    std::string url = "file://";
    for (const char byte : files::ToNative(files::ResolveLinks(file))) {
        constexpr std::string_view kHex = "0123456789ABCDEF";
        const auto code = static_cast<uint8_t>(byte);
        const bool isPlain = (byte >= '0' && byte <= '9') || (byte >= 'A' && byte <= 'Z') ||
                             (byte >= 'a' && byte <= 'z') ||
                             std::string_view("/-_.~").find(byte) != std::string_view::npos;
        url += isPlain ? std::string(1, byte) : std::string{'%', kHex[code >> 4], kHex[code & 15]};
    }
    return screen.OpenLink(url + text::ToUtf8(link.substr(file.size())));
}

PaintLock::PaintLock(HWND window) : window_(window) {
    As<Window>(window_)->LockPainting(true);
}

PaintLock::~PaintLock() {
    As<Window>(window_)->LockPainting(false);
}

MessageHook::MessageHook(std::function<void(MSG& message)> hook)
    : hook_(std::make_shared<std::function<void(MSG&)>>(std::move(hook))) {
    Desktop::OfThread().AddHook(hook_);
}

MessageHook::~MessageHook() {
    Desktop::OfThread().RemoveHook(hook_);
}

// ---- loops

void RunLoop(const HANDLE& until) {
    while (MsgWaitForMultipleObjects(1, &until, false, INFINITE) == 1)
        if (MSG message; PeekMessage(message)) DispatchMessage(message);
}

namespace {

// While something modal is open, nothing else gets what the user does.
class Modal {
  public:
    Modal() { Desktop::OfThread().BlockInput(true); }
    ~Modal() { Desktop::OfThread().BlockInput(false); }
    Modal(const Modal&) = delete;
    Modal& operator=(const Modal&) = delete;
};

}  // namespace

void TrackPopupMenu(HWND owner, const std::vector<MenuItem>& items, Point onScreen) {
    Desktop& desktop = Desktop::OfThread();
    if (!desktop.GetScreen().IsSeen()) return;
    desktop.BeforeSleep();  // its owner has to be there
    const HANDLE closed = CreateEvent(true, false);
    uint32_t chosen = 0;
    {
        const Modal modal;
        desktop.GetScreen().OpenMenu(owner, items, onScreen, [&](uint32_t id) {
            chosen = id;
            SetEvent(closed);
        });
        RunLoop(closed);
    }
    if (chosen != 0) SendMessage(owner, WM_COMMAND, chosen, 0);
}

MessageResult AskUser(HWND owner, const Question& question) {
    Desktop& desktop = Desktop::OfThread();
    if (!desktop.GetScreen().IsSeen()) return MessageResult::NoButton;
    desktop.BeforeSleep();
    const HWND focused = GetFocus();
    const HANDLE answered = CreateEvent(true, false);
    MessageResult given = MessageResult::NoButton;
    {
        const Modal modal;
        desktop.GetScreen().OpenQuestion(owner, question, [&](MessageResult answer) {
            given = answer;
            SetEvent(answered);
        });
        SetFocus(HWND::None);
        RunLoop(answered);
    }
    const bool isTaken = GetFocus() != HWND::None;
    if (!isTaken && focused != HWND::None) SetFocus(IsWindow(focused) ? focused : owner);
    return given;
}

// ---- for people who look at it

namespace {

void Describe(const Window& window, HWND focused, size_t depth, std::string& text) {
    const Rect& place = window.GetPlace();
    const auto number = [](auto value) { return std::to_string(value); };
    text +=
        std::string(2 * depth, ' ') + text::ToUtf8(window.GetClass().empty() ? u"window" : window.GetClass());
    if (window.GetId() != 0) text += " #" + number(window.GetId());
    text += " " + number(place.x) + "," + number(place.y) + " " + number(place.width) + "x" +
            number(place.height);
    const auto* const edit = dynamic_cast<const Edit*>(&window);
    if (edit && edit->IsPassword())
        text += " \"***\"";
    else if (!window.GetText().empty())
        text += " \"" + text::ToUtf8(window.GetText()) + "\"";
    if (const std::string state = window.DescribeState(); !state.empty()) text += " [" + state + "]";
    if (!window.HasStyle(WS_VISIBLE)) text += " hidden";
    if (window.HasStyle(WS_DISABLED)) text += " disabled";
    if (!window.GetTip().empty()) text += " (" + text::ToUtf8(window.GetTip()) + ")";
    if (window.GetHandle() == focused) text += " <- focus";
    text += "\n";
    for (const Window* const child : window.GetChildren())
        Describe(*child, focused, depth + 1, text);
}

}  // namespace

std::string DescribeWindows(HWND window) {
    std::string description;
    if (const auto found = window::Find(window)) Describe(*found, GetFocus(), 0, description);
    return description;
}

bool SavePicture(HWND window, std::u16string_view path) {
    const auto shown = window::Find(window);
    if (!shown) return false;
    Desktop& desktop = Desktop::OfThread();
    desktop.PaintAll();
    desktop.BeforeSleep();
    return desktop.GetScreen().SavePicture(*shown, files::ToNative(path));
}
