#include "frame/window/StatusArea.h"

#include <algorithm>

#include "platform/text/Format.h"
#include "platform/threads/Clock.h"
#include "platform/window/Lists.h"

namespace {

constexpr int32_t kLineHeight = 30;
constexpr int32_t kStateWidth = 220;  // also in a narrow window
constexpr size_t kMostReports = 100;
constexpr ptrdiff_t kMostAtOnce = 4;  // that one failure leads to

}  // namespace

void StatusArea::Open(HWND parent, std::function<void()> onCancel) {
    onCancel_ = std::move(onCancel);
    Create({u"", parent, {0, 0, 0, kHeight}, WS_CHILD | WS_VISIBLE, WS_EX_CONTROLPARENT});
    const auto add = [&](std::u16string_view windowClass, uint32_t style, std::u16string_view text = {}) {
        return CreateWindow({windowClass, *this, {}, WS_CHILD | style, 0, 0, text});
    };
    line_ = add(u"STATIC", WS_VISIBLE | SS_ETCHEDVERT);
    state_ = add(u"STATIC", WS_VISIBLE | SS_CENTERIMAGE | SS_ENDELLIPSIS);
    title_ = add(u"STATIC", SS_CENTERIMAGE | SS_RIGHT | SS_ENDELLIPSIS);
    progress_ = add(u"msctls_progress32", PBS_SMOOTH);
    cancel_ = add(u"BUTTON", WS_TABSTOP, u"Cancel");
    reports_ = add(u"SysTreeView32", WS_VISIBLE | WS_TABSTOP);
}

void StatusArea::PlaceWindows() {
    const int32_t width = GetClientRect(*this).width;
    MoveWindow(line_, {0, 0, width, 1});
    MoveWindow(state_, {8, 2, kStateWidth, kLineHeight - 4});
    MoveWindow(title_, {kStateWidth + 16, 2, width - kStateWidth - 226, kLineHeight - 4});
    MoveWindow(progress_, {width - 200, 10, 100, 10});
    MoveWindow(cancel_, {width - 90, 2, 82, kLineHeight - 4});
    MoveWindow(reports_, {0, kLineHeight, width, kHeight - kLineHeight});
}

bool StatusArea::ProcessWindowMessage(uint32_t message, WPARAM, LPARAM, LRESULT&) {
    if (message == WM_SIZE) PlaceWindows();
    if (message == WM_COMMAND) onCancel_();
    return message == WM_SIZE || message == WM_COMMAND;
}

void StatusArea::ShowProgress(std::u16string_view title, int32_t percent) {
    SetWindowText(title_, title);
    As<window::ProgressBar>(progress_)->SetPosition(percent);
    for (const HWND part : {title_, progress_})
        ShowWindow(part, true);
}

void StatusArea::HideProgress() {
    for (const HWND part : {title_, progress_})
        ShowWindow(part, false);
}

void StatusArea::Report(std::u16string_view text) {
    const SYSTEMTIME now = SystemClock().GetLocalTime();
    std::u16string line(text);
    std::ranges::replace(line, u'\n', u' ');
    // What comes again with every reading takes no more room each time.
    const auto latest = reported_.begin() + std::min<ptrdiff_t>(std::ssize(reported_), kMostAtOnce);
    if (const auto same =
            std::find_if(reported_.begin(), latest, [&](const Line& one) { return one.text == line; });
        same != latest)
        reported_.erase(same);
    reported_.push_front(
        {text::Format(u"%02d:%02d:%02d", int32_t{now.wHour}, int32_t{now.wMinute}, int32_t{now.wSecond}),
         std::move(line)});
    if (reported_.size() > kMostReports) reported_.pop_back();
    const auto list = As<window::TreeView>(reports_);
    list->DeleteAllItems();
    for (const Line& one : reported_)
        list->InsertItem(one.time + u"  " + one.text, window::HTREEITEM::None);
}
