#include "foundation/MessageDecoupler.h"

#include <utility>

CMessageDecoupler* CMessageDecoupler::Create(IDecoupledMessages* target) {
    return new CMessageDecoupler(target);
}

CMessageDecoupler::CMessageDecoupler(IDecoupledMessages* target)
    : target_(target),
      window_(CreateMessageWindow([this](HWND window, uint32_t message, WPARAM wParam, LPARAM lParam) {
          return WindowProc(window, message, wParam, lParam);
      })) {}

LRESULT CMessageDecoupler::WindowProc(HWND window, uint32_t message, WPARAM wParam, LPARAM lParam) {
    ++dispatching_;
    LRESULT result = 0;
    if (message == ReleaseRequest) {
        SendMessage(window, WM_CLOSE, 0, 0);
    } else if (message == DecoupledMessage) {
        if (target_) target_->OnMessage(message, wParam, lParam);
        result = 1;
    } else {
        result = DefWindowProc(window, message, wParam, lParam);
        if (message == WM_NCDESTROY) {
            window_ = HWND::None;
            destroyed_ = true;
        }
    }
    // The window may have been destroyed from inside one of its own messages: the outermost one ends it.
    if (--dispatching_ == 0 && destroyed_) OnFinalMessage();
    return result;
}

void CMessageDecoupler::OnFinalMessage() {
    destroyed_ = false;
    if (IDecoupledMessages* target = std::exchange(target_, nullptr)) target->AsynchronousReleaseDTM();
    delete this;
}
