// How long a user interface keeps its user waiting, each time until everything is painted; works without a
// display:
//     cmake --build --preset dev --target ui_benchmark && build/dev/bin/ui_benchmark
#include <chrono>
#include <iostream>

#include "frame/DtmSite.h"
#include "frame/SimulatedActuator.h"
#include "frame/SimulatedChannel.h"
#include "platform/com/Apartment.h"
#include "platform/com/Classes.h"
#include "platform/files/Files.h"
#include "platform/window/Desktop.h"
#include "platform/window/Edit.h"
#include "platform/window/Lists.h"
#include "screen/QtScreen.h"

namespace {

using Milliseconds = std::chrono::duration<double, std::milli>;

constexpr int32_t kOnlineFunction = 3;
constexpr uint64_t kAlarms = 6;  // items of the tree
constexpr uint64_t kTorque = 8;
constexpr std::u16string_view kClosingTorque = u"47";

// Two rounds, because handling the first messages may cause new ones. The wait has a timeout of 0,
// so it doesn't hold up the measurement.
void Settle() {
    for (int i = 0; i < 2; ++i) {
        DtmSite::Dispatch();
        MsgWaitForMultipleObjects(0, nullptr, false, 0);
    }
}

// Counts the calling thread only, in milliseconds. What worker threads do meanwhile isn't in it,
// unlike in a time taken from the clock on the wall.
double GetThreadTime() {
    timespec time{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) / 1e6;
}

// The first time, which loads and builds what isn't there yet; the best of those after it, as the others say
// what else the machine did; and what the user's thread works in all, once the DTM has told everything that
// follows.
template <class Body>
void Measure(const char* name, double goal, const Body& body) {
    // At least two are needed: the first pass goes into first, and without another one best would
    // keep its initial 1e9.
    constexpr int kTimes = 10;
    double first = 0, best = 1e9;
    const double workBefore = GetThreadTime();
    for (int i = 0; i < kTimes; ++i) {
        const auto start = std::chrono::steady_clock::now();
        // The body gets the number of the pass, so that it can do something different from the
        // pass before.
        body(i);
        Settle();
        const double time = Milliseconds(std::chrono::steady_clock::now() - start).count();
        if (i == 0)
            first = time;
        else
            best = std::min(best, time);
        // The condition never holds, so this lasts its whole 200 ms. It comes after the clock was
        // read: what happens here counts as work but not as waiting.
        DtmSite::WaitUntil([] { return false; }, 200);
    }
    std::cout << name << ": first " << first << " ms, then " << best << "; work "
              << (GetThreadTime() - workBefore) / kTimes << " (goal: " << goal << ")\n";
}

// Looks at the window itself, then goes depth first through its children and gives the first
// match. The text has to be equal, so a search without one finds only a window whose text is
// empty.
HWND Find(HWND window, std::u16string_view windowClass, std::u16string_view text = {}) {
    if (As<window::Window>(window)->GetClass() == windowClass && GetWindowText(window) == text) return window;
    for (const HWND child : GetChildren(window))
        if (const HWND found = Find(child, windowClass, text); found != HWND::None) return found;
    return HWND::None;
}

}  // namespace

int main() {
    const screen::QtScreen screen;
    CoInitialize();
    const std::u16string program = files::ExecutablePath();
    const std::u16string folder = program.substr(0, program.rfind(u'\\'));
    RegisterServers(folder);
    {
        const auto channel =
            MakeObject<SimulatedChannel>(SimulatedLine{std::make_shared<SimulatedActuator>()});
        channel->React(Reaction::AnswerInsideCall);
        const auto site = MakeObject<DtmSite>(u"FV-101", folder + u"\\schemas\\1.2.1");
        // Stops at the first step that fails, as each needs the one before it.
        if (!site->StartNew() || !site->SetCommunication(channel.Get()) || !site->Upload()) return 1;

        com_ptr<IDtmActiveXControl> control;
        Measure("From choosing the function to the first page", 150, [&](int) {
            // Nothing is open in the first pass. From the second on, closing the former control is
            // part of the time.
            if (control) site->CloseControls();
            control = site->OpenControl(kOnlineFunction);
        });
        const HWND tree = Find(site->GetControlWindow(), u"SysTreeView32");
        const auto choose = [&](uint64_t item) {
            As<window::TreeView>(tree)->Select(window::HTREEITEM{item});
        };
        Measure("Another page", 50, [&](int i) { choose(i % 2 == 0 ? kTorque : kAlarms); });
        // The tenth pass, with i = 9, has left the alarms open, and the field sought next is on
        // the torque page.
        choose(kTorque);
        const HWND breakoutTorque = Find(site->GetControlWindow(), u"EDIT", u"90");  // more hangs on it
        SetFocus(breakoutTorque);
        // Puts the caret behind the two digits of "90". Even passes then delete the 0 and leave
        // "9", odd ones type it again, so the text changes with each key.
        As<window::Edit>(breakoutTorque)->SetSelection({2, 2});
        Measure("A key in a field", 16, [&](int i) {
            // The key is only queued here; Settle in Measure has it handled and painted.
            window::Desktop::OfThread().Append(i % 2 == 0 ? window::KeyPress{VK_BACK, u"\b"}
                                                          : window::KeyPress{0, u"0"});
        });
        Measure("A thousand received values", 500, [&](int) {
            // All thousand come before Settle runs, so the pass includes whatever painting they
            // leave to be done.
            for (int i = 0; i < 1000; ++i)
                control.As<IUpdateUI>()->UpdateUI(100, _variant_t(kClosingTorque));
        });
        // Gives up this reference before the site closes the control and then releases the
        // communication and the DTM, in this order.
        control = nullptr;
        site->CloseControls();
        site->ReleaseCommunication();
        site->ReleaseDtm();
    }
    CoUninitialize();
}
