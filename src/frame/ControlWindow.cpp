/*
 * Creates a window, lets a control host fill it and returns the control inside; afterwards the
 * host follows the size of the window, and a wish to close is only passed on.
 */
#include "frame/ControlWindow.h"

#include "platform/window/Hosting.h"

namespace {

constexpr Rect kPlace = {80, 80, 950, 640};

}  // namespace

com_ptr<IDtmActiveXControl> ControlWindow::Open(std::u16string_view title, std::u16string_view progId,
                                                HWND parent) {
    const bool isInside = parent != HWND::None;
    Create({u"", parent, isInside ? GetClientRect(parent) : kPlace, isInside ? WS_CHILD : WS_OVERLAPPEDWINDOW,
            WS_EX_CONTROLPARENT, 0, title});
    // Without a host the window goes again, so a failed Open leaves none behind.
    if (FAILED(CreateControlHost(*this, GetClientRect(*this), WS_VISIBLE, progId, &host_))) {
        Destroy();
        return nullptr;
    }
    ShowWindow(*this, true);
    return GetHostedControl(host_).As<IDtmActiveXControl>();
}

bool ControlWindow::ProcessWindowMessage(uint32_t message, WPARAM, LPARAM, LRESULT&) {
    if (message == WM_SIZE) MoveWindow(host_, GetClientRect(*this));
    if (message != WM_CLOSE) return false;
    // The message counts as handled: the default handling would destroy the window.
    onCross_();
    return true;
}
