/*
 * Lays out and fills the strip below the documents: a line with state, title, progress bar and
 * Cancel button, and under it a tree of reports. Open creates the child windows without a size;
 * PlaceWindows gives them one on WM_SIZE and when the busy state is set. The reports live in
 * reported_, and the tree is a copy of it that Report rebuilds.
 */
#include "frame/window/StatusArea.h"

#include <algorithm>

#include "platform/text/Format.h"
#include "platform/threads/Clock.h"
#include "platform/window/Lists.h"

namespace {

constexpr int32_t kLineHeight = 30;
constexpr int32_t kEdge = 8;
constexpr int32_t kStateWidth = 220;
constexpr int32_t kTitleWidth = 170;
constexpr int32_t kProgressWidth = 200;  // with the button
constexpr int32_t kFramePerReport = 180;
constexpr size_t kMostReports = 100;
constexpr ptrdiff_t kMostAtOnce = 4;  // that one failure leads to

}  // namespace

// The division comes first and drops the remainder, so that whole rows are added: a frame of 900
// gets 900 / 180 = 5 rows below the line, one of 899 gets 4.
int32_t StatusArea::GetHeight(int32_t frameHeight) {
    return kLineHeight + frameHeight / kFramePerReport * window::TreeView::kRowHeight;
}

void StatusArea::Open(HWND parent, std::function<void()> onCancel) {
    onCancel_ = std::move(onCancel);
    Create({u"", parent, {}, WS_CHILD | WS_VISIBLE, WS_EX_CONTROLPARENT});
    const auto add = [&](std::u16string_view windowClass, uint32_t style, std::u16string_view text = {}) {
        return CreateWindow({windowClass, *this, {}, WS_CHILD | style, 0, 0, text});
    };
    line_ = add(u"STATIC", WS_VISIBLE | SS_ETCHEDVERT);
    state_ = add(u"STATIC", WS_VISIBLE | SS_CENTERIMAGE | SS_ENDELLIPSIS);
    // Title, progress bar and button start hidden; SetBusy shows the first two, AllowCancel the
    // button.
    title_ = add(u"STATIC", SS_CENTERIMAGE | SS_RIGHT | SS_ENDELLIPSIS);
    progress_ = add(u"msctls_progress32", PBS_SMOOTH);
    cancel_ = add(u"BUTTON", WS_TABSTOP, u"Cancel");
    reports_ = add(u"SysTreeView32", WS_VISIBLE | WS_TABSTOP);
}

void StatusArea::PlaceWindows() {
    const auto [width, height] = GetClientRect(*this).GetSize();
    MoveWindow(line_, {0, 0, width, 1});
    // In a narrow window the state makes room for what is under way.
    const bool isBusy = GetStyle(title_) & WS_VISIBLE;
    // For a width of 500 while busy, room is 500 - 16 - 208 = 276: the state gets 276 - 170 = 106
    // and the title the other 170. From a width of 614 on, the state has its full 220 and the
    // title takes the rest.
    const int32_t room = width - 2 * kEdge - (isBusy ? kProgressWidth + kEdge : 0);
    const int32_t state = isBusy ? std::clamp(room - kTitleWidth, 0, kStateWidth) : room;
    MoveWindow(state_, {kEdge, 2, state, kLineHeight - 4});
    MoveWindow(title_, {kEdge + state, 2, room - state, kLineHeight - 4});
    MoveWindow(progress_, {width - kProgressWidth, 10, 100, 10});
    MoveWindow(cancel_, {width - 90, 2, 82, kLineHeight - 4});
    MoveWindow(reports_, {0, kLineHeight, width, height - kLineHeight});
}

bool StatusArea::ProcessWindowMessage(uint32_t message, WPARAM, LPARAM, LRESULT&) {
    if (message == WM_SIZE) PlaceWindows();
    // The button is the one child that sends WM_COMMAND, so the sender isn't looked at.
    if (message == WM_COMMAND) onCancel_();
    return message == WM_SIZE || message == WM_COMMAND;
}

void StatusArea::ShowProgress(std::u16string_view title, int32_t percent) {
    SetWindowText(title_, title);
    As<window::ProgressBar>(progress_)->SetPosition(percent);
    SetBusy(true);
}

void StatusArea::SetBusy(bool isBusy) {
    for (const HWND part : {title_, progress_})
        ShowWindow(part, isBusy);
    // PlaceWindows learns from the title's visibility whether something is under way, so it has to
    // come after ShowWindow.
    PlaceWindows();
}

void StatusArea::Report(std::u16string_view text) {
    const SYSTEMTIME now = SystemClock().GetLocalTime();
    std::u16string line(text);
    std::ranges::replace(line, u'\n', u' ');
    // What comes again with every reading takes no more room each time.
    const auto latest = reported_.begin() + std::min<ptrdiff_t>(std::ssize(reported_), kMostAtOnce);
    // An equal text among the latest four is taken out and comes back in front with the new time.
    // With A, B and C reported over and over, the list stays at three lines; an equal text further
    // down is kept.
    if (const auto same =
            std::find_if(reported_.begin(), latest, [&](const Line& one) { return one.text == line; });
        same != latest)
        reported_.erase(same);
    reported_.push_front(
        {text::Format(u"%02d:%02d:%02d", int32_t{now.wHour}, int32_t{now.wMinute}, int32_t{now.wSecond}),
         std::move(line)});
    // A call adds one line at most, so dropping one is enough to keep to the limit.
    if (reported_.size() > kMostReports) reported_.pop_back();
    const auto list = As<window::TreeView>(reports_);
    list->DeleteAllItems();
    for (const Line& one : reported_)
        list->InsertItem(one.time + u"  " + one.text, window::HTREEITEM::None);
}
