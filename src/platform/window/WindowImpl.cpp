#include "platform/window/WindowImpl.h"

#include "platform/window/Desktop.h"

using window::Desktop;
using window::MapLink;
using window::Window;

CWindowImpl::CWindowImpl() : link_(std::make_shared<MapLink>()) {}

CWindowImpl::~CWindowImpl() {
    Destroy();
    UnsubclassWindow();
}

void CWindowImpl::Attach(Window& window) {
    UnsubclassWindow();
    link_ = std::make_shared<MapLink>();
    link_->map = this;
    link_->next = window.maps_;
    window.maps_ = link_;
    window_ = window.GetHandle();
}

HWND CWindowImpl::Create(const NewWindow& wanted) {
    Desktop& desktop = Desktop::OfThread();
    const std::shared_ptr<Window> made = desktop.Make(wanted);
    if (!made) return HWND::None;
    Destroy();
    Attach(*made);
    isCreated_ = true;
    return desktop.Begin(*made, WM_CREATE);
}

Rect ToUnits(const Rect& dialogUnits) {
    const auto wide = [](int32_t value) { return (value * 6 + 2) / 4; };
    const auto high = [](int32_t value) { return (value * 13 + 4) / 8; };
    return {wide(dialogUnits.x), high(dialogUnits.y), wide(dialogUnits.width), high(dialogUnits.height)};
}

HWND CWindowImpl::CreateDialog(const DialogTemplate& dialog, HWND parent, std::u16string_view windowClass) {
    Desktop& desktop = Desktop::OfThread();
    const std::shared_ptr<Window> made =
        desktop.Make({windowClass, parent, ToUnits({0, 0, dialog.units.width, dialog.units.height}),
                      dialog.style, dialog.exStyle});
    if (!made) return HWND::None;
    Destroy();
    Attach(*made);
    isCreated_ = true;
    return desktop.Begin(*made, WM_INITDIALOG);
}

bool CWindowImpl::SubclassWindow(HWND window) {
    const std::shared_ptr<Window> found = window::Find(window);
    if (!found) return false;
    Destroy();
    Attach(*found);
    return true;
}

void CWindowImpl::UnsubclassWindow() {
    link_->map = nullptr;  // a message under way still finds those behind it
    if (const std::shared_ptr<Window> found = window::Find(window_))
        for (std::shared_ptr<MapLink>* link = &found->maps_; *link; link = &(*link)->next)
            if (*link == link_) {
                *link = link_->next;
                break;
            }
    window_ = HWND::None;
    isCreated_ = false;
}

void CWindowImpl::Destroy() {
    if (isCreated_) DestroyWindow(window_);
}

void CWindowImpl::Forget() {
    window_ = HWND::None;
    isCreated_ = false;
}

bool CWindowImpl::ProcessWindowMessage(uint32_t, WPARAM, LPARAM, LRESULT&) {
    return false;
}

bool CWindowImpl::ReflectNotifications(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) {
    HWND sender = HWND::None;
    switch (message) {
        case WM_COMMAND:
        case WM_CTLCOLOREDIT:
        case WM_CTLCOLORBTN:
        case WM_CTLCOLORSTATIC:
            sender = HWND{static_cast<uint64_t>(lParam)};
            break;
        case WM_NOTIFY:
            sender = reinterpret_cast<const NMHDR*>(lParam)->hwndFrom;
            break;
        default:
            return false;
    }
    if (!IsWindow(sender)) return false;
    result = SendMessage(sender, OCM__BASE + message, wParam, lParam);
    return true;
}
