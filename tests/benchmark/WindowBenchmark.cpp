// How long windows take, in the heart alone and until they are drawn; works without a display:
//     cmake --build --preset dev --target window_benchmark && build/dev/bin/window_benchmark
#include <chrono>
#include <iostream>

#include "platform/window/Panes.h"
#include "platform/window/Windows.h"
#include "screen/QtScreen.h"

namespace {

using Milliseconds = std::chrono::duration<double, std::milli>;
using window::ScrollView;

constexpr uint32_t kVisible = WS_CHILD | WS_VISIBLE;
constexpr int32_t kRows = 40;  // of four windows

// The best of several times: the others say what else the machine did.
template <class Body>
void Measure(const char* name, int times, Body&& body) {
    // Starts at the largest value, so that the first pass replaces it.
    Milliseconds best = Milliseconds::max();
    for (int i = 0; i < times; ++i) {
        const auto start = std::chrono::steady_clock::now();
        body(i);
        best = std::min<Milliseconds>(best, std::chrono::steady_clock::now() - start);
    }
    std::cout << name << ": " << best.count() << " ms\n";
}

// The view has no WS_VISIBLE and stays hidden until ShowWindow. Its 40 rows of four make 160
// windows. Every fourth row, from row 0 on, has a COMBOBOX instead of an EDIT: 10 of the one and
// 30 of the other.
HWND MakeView(HWND parent) {
    const HWND view = CreateWindow({u"ScrollView", parent, {0, 0, 800, 600}, WS_CHILD});
    for (int32_t row = 0; row < kRows; ++row) {
        const int32_t y = 20 + 32 * row;
        CreateWindow({u"STATIC", view, {22, y, 250, 32}, kVisible, 0, 0, u"Torque in direction OPEN"});
        CreateWindow({u"STATIC", view, {272, y, 16, 16}, kVisible | SS_ICON});
        CreateWindow(
            {row % 4 ? u"EDIT" : u"COMBOBOX", view, {298, y, 200, 24}, kVisible | WS_TABSTOP, 0, 0, u"120"});
        CreateWindow({u"STATIC", view, {508, y, 70, 24}, kVisible, 0, 0, u"Nm"});
    }
    // The content is 40 + 32 * 40 = 1320 high and the view 600, so there are 720 left to scroll.
    As<ScrollView>(view)->SetContentSize({600, 40 + 32 * kRows});
    return view;
}

// Until nothing is left to do or to draw.
void Settle() {
    // What the first round handles may cause further messages, which the second one takes.
    for (int i = 0; i < 2; ++i) {
        for (MSG message; PeekMessage(message);)
            DispatchMessage(message);
        MsgWaitForMultipleObjects(0, nullptr, false, 0);
    }
}

}  // namespace

int main() {
    const screen::QtScreen screen;
    const HWND top = CreateWindow({u"", HWND::None, {0, 0, 800, 600}, WS_OVERLAPPEDWINDOW | WS_VISIBLE});
    Settle();
    HWND parent = HWND::None;
    Measure("1,600 windows made in the heart, and those before destroyed", 10, [&](int) {
        // In the first pass there is no parent yet. Later the 1,600 windows of the pass before go
        // with their parent, within the measured time.
        DestroyWindow(parent);
        parent = CreateWindow({u"", top, {}, WS_CHILD});
        for (int i = 0; i < 1600; ++i)
            CreateWindow({u"STATIC", parent, {0, 0, 10, 10}, kVisible});
    });
    std::vector<HWND> views;
    // One view for each of the ten passes below, so that each is painted for the first time. More
    // passes would index beyond the vector.
    for (int i = 0; i < 10; ++i)
        views.push_back(MakeView(top));
    Measure("A view with 160 windows, from ShowWindow to painted", 10, [&](int i) {
        // Hides the view of the pass before, so only one is visible when the time ends.
        if (i > 0) ShowWindow(views[static_cast<size_t>(i) - 1], false);
        ShowWindow(views[static_cast<size_t>(i)], true);
        Settle();
    });
    Measure("A step of scrolling in it", 100, [&](int i) {
        // Runs through 48, 96 and so on to 480 and then back to 48. Each step changes the
        // position, and all stay within the 720 that can be scrolled.
        As<ScrollView>(views.back())->ScrollTo({0, (i % 10 + 1) * 48});
        Settle();
    });
}
