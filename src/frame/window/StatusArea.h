// Below the documents: the DTM's state, what is under way, and what was reported, the latest first.
#pragma once

#include <deque>
#include <functional>
#include <string>
#include <string_view>

#include "platform/window/WindowImpl.h"

class StatusArea final : public CWindowImpl {
  public:
    static int32_t GetHeight(int32_t frameHeight);  // in a higher window more of the reports are shown

    void Open(HWND parent, std::function<void()> onCancel);

    void ShowState(std::u16string_view text) { SetWindowText(state_, text); }
    void ShowProgress(std::u16string_view title, int32_t percent);
    void HideProgress() { SetBusy(false); }
    void AllowCancel(bool isAllowed) { ShowWindow(cancel_, isAllowed); }
    void Report(std::u16string_view text);

  protected:
    bool ProcessWindowMessage(uint32_t message, WPARAM wParam, LPARAM lParam, LRESULT& result) override;

  private:
    void SetBusy(bool isBusy);
    void PlaceWindows();

    std::function<void()> onCancel_;
    struct Line {
        std::u16string time;
        std::u16string text;
    };
    std::deque<Line> reported_;
    HWND line_ = HWND::None;
    HWND state_ = HWND::None;
    HWND title_ = HWND::None;
    HWND progress_ = HWND::None;
    HWND cancel_ = HWND::None;
    HWND reports_ = HWND::None;
};
