#include "foundation/MessageDecoupler.h"

#include <utility>

std::shared_ptr<CMessageDecoupler> CMessageDecoupler::Create(IDecoupledMessages* target) {
    const auto decoupler = std::make_shared<CMessageDecoupler>();
    decoupler->SetTarget(target);
    decoupler->window_ =
        CreateMessageWindow([decoupler](HWND window, uint32_t message, WPARAM wParam, LPARAM lParam) {
            return decoupler->WindowProc(window, message, wParam, lParam);
        });
    return decoupler;
}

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
        if (message == WM_NCDESTROY) destroyed_ = true;
    }
    // The window may have been destroyed from inside one of its own messages: the outermost one ends it.
    if (--dispatching_ == 0 && destroyed_) OnFinalMessage();
    return result;
}

void CMessageDecoupler::OnFinalMessage() {
    if (IDecoupledMessages* target = std::exchange(target_, nullptr)) target->AsynchronousReleaseDTM();
}
