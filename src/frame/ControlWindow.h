// A user interface of a DTM in a window of its own, on the desktop or filling another one.
#pragma once

#include <functional>
#include <string_view>

#include "contracts/DtmControl.h"
#include "platform/window/WindowImpl.h"

class ControlWindow final : public CWindowImpl {
  public:
    // The user wants to close it, which the frame decides.
    explicit ControlWindow(std::function<void()> onCross) : onCross_(std::move(onCross)) {}

    // Null: the class can't be created, or has no window.
    com_ptr<IDtmActiveXControl> Open(std::u16string_view title, std::u16string_view progId,
                                     HWND parent = HWND::None);

  protected:
    bool ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;

  private:
    const std::function<void()> onCross_;
    HWND host_ = HWND::None;
};
