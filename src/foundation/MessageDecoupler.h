// A hidden window on the frame's thread: what is posted to it runs there later, outside the call that asked
// for it.
//
// It is made on the heap and destroys itself: a release request closes the window, the last message tells the
// target to release the DTM, and then the decoupler is gone.
#pragma once

#include "foundation/DecoupledMessages.h"

class CMessageDecoupler {
  public:
    static constexpr uint32_t ReleaseRequest = WM_APP + 0x63;
    static constexpr uint32_t DecoupledMessage = WM_APP + 0x64;  // goes to IDecoupledMessages::OnMessage

    // The window belongs to the calling thread.
    static CMessageDecoupler* Create(IDecoupledMessages* target);

    void SetTarget(IDecoupledMessages* target) { target_ = target; }
    HWND GetWindow() const { return window_; }
    bool PostReleaseRequest() { return PostMessage(window_, ReleaseRequest, 0, 0); }

  private:
    explicit CMessageDecoupler(IDecoupledMessages* target);
    CMessageDecoupler(const CMessageDecoupler&) = delete;
    ~CMessageDecoupler() = default;  // by itself

    LRESULT WindowProc(HWND window, uint32_t message, WPARAM wParam, LPARAM lParam);
    void OnFinalMessage();

    IDecoupledMessages* target_;
    HWND window_;
    int32_t dispatching_ = 0;  // messages of the window that are being handled, one inside the other
    bool destroyed_ = false;
};
