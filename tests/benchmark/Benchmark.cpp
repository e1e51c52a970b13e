// How long the DTM takes for an exchange, when the channel answers at once, for a view, and to start:
//     cmake --build --preset dev --target benchmark && build/dev/bin/benchmark
#include <iostream>
#include <sstream>

#include "DeviceModel/services/IUIService.h"
#include "frame/ManualClock.h"
#include "frame/SimulatedActuator.h"
#include "frame/SimulatedChannel.h"
#include "run/LineMeter.h"
#include "run/Session.h"
#include "run/TextsAndSchemas.h"

namespace {

using Milliseconds = std::chrono::duration<double, std::milli>;

// Gives the mean time of one call. The clock is read once around the whole loop, so 200 calls in
// 50 ms give 0.25 ms. The sum is divided by times, which therefore has to be above 0.
template <class Body>
Milliseconds TimeOf(int times, Body&& body) {
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < times; ++i)
        body();
    return Milliseconds(std::chrono::steady_clock::now() - start) / times;
}

}  // namespace

int main() {
    LoadTextsAndSchemas();
    std::ostringstream output;
    Console console(output, output);
    const auto channel = MakeObject<SimulatedChannel>(SimulatedLine{std::make_shared<SimulatedActuator>()});
    channel->React(Reaction::AnswerInsideCall);
    const ManualClock pauses;
    LineMeter meter(pauses);
    CConsoleFrame frame(console, meter.Watch(channel));
    Session session(frame, 0, meter);

    const auto measure = [&](const char* name, bool (Session::*transfer)()) {
        constexpr int kTimes = 100;
        // What the session worked less what it waited for the line leaves the DTM's own share.
        // Both values keep growing, so only the difference between two readings counts.
        const auto ownTime = [&] { return session.GetWorkingTime() - meter.GetWaitingTime(); };
        const auto timeBefore = ownTime();
        const uint32_t before = meter.GetExchangeCount();
        for (int i = 0; i < kTimes; ++i)
            (session.*transfer)();
        const uint32_t exchanges = meter.GetExchangeCount() - before;
        const Milliseconds time = ownTime() - timeBefore;
        // Divided by exchanges and not by kTimes, as a transfer may take many of them: 2,000
        // exchanges in 500 ms are 0.25 ms each.
        std::cout << name << ": " << time.count() / exchanges << " ms an exchange (" << exchanges << ")\n";
    };
    measure("Upload", &Session::Upload);
    measure("Download", &Session::Download);

    IUIService& ui = *session.GetModel().GetUIService();
    constexpr uint32_t kSilAlarms = 1005012;  // has 22 values
    const Milliseconds view = TimeOf(200, [&] {
        ui.GetLayoutDescriptionForView(session.GetUser(), Session::OnlineUI, MemoryKind::Online, kSilAlarms);
        ui.GetViewData(session.GetUser(), Session::OnlineUI, MemoryKind::Online, kSilAlarms);
    });
    std::cout << "View with 22 values, layout and data: " << view.count() << " ms\n";

    // The interfaces are built anew in each pass because the model takes them over by move. The
    // model is a temporary that dies at the end of its statement, so the time includes its
    // destruction.
    const Milliseconds start = TimeOf(50, [&] {
        auto interfaces = std::make_unique<CHartBaseLibraryInterfaces>();
        interfaces->dtmBase = &frame;
        interfaces->uiManager = &frame;
        interfaces->hartAccess = &session.GetAccess();
        CActuatorDeviceModel().InitializeForDTM(std::move(interfaces), {});
    });
    std::cout << "Start of the device model: " << start.count() << " ms\n";
}
