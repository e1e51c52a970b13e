// A hidden window on the frame's thread: what is posted to it runs there later, outside the call that asked
// for it.
//
// A release request closes the window, and its last message tells the target to release the DTM. The window
// shares in the decoupler until then; whoever holds it longer finds that posting fails.
#pragma once

#include <memory>

#include "foundation/DecoupledMessages.h"

class CMessageDecoupler {
  public:
    static constexpr uint32_t ReleaseRequest = WM_APP + 0x63;
    static constexpr uint32_t DecoupledMessage = WM_APP + 0x64;  // goes to IDecoupledMessages::OnMessage

    // The window belongs to the calling thread.
    static std::shared_ptr<CMessageDecoupler> Create(IDecoupledMessages* target);

    void SetTarget(IDecoupledMessages* target) { target_ = target; }  // on the window's thread
    HWND GetWindow() const { return window_; }                        // for posts from any thread
    bool PostReleaseRequest() const { return PostMessage(window_, ReleaseRequest, 0, 0); }

  private:
    LRESULT WindowProc(HWND window, uint32_t message, WPARAM wParam, LPARAM lParam);
    void OnFinalMessage();

    IDecoupledMessages* target_ = nullptr;
    HWND window_ = HWND::None;
    int32_t dispatching_ = 0;  // messages of the window that are being handled, one inside the other
    bool destroyed_ = false;
};
