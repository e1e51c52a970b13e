// How much time the DTM itself spends on an exchange, when the channel answers at once:
//     cmake --build --preset dev --target exchange_benchmark && build/dev/bin/exchange_benchmark
#include <iostream>
#include <sstream>

#include "frame/ManualClock.h"
#include "frame/SimulatedActuator.h"
#include "frame/SimulatedChannel.h"
#include "run/LineMeter.h"
#include "run/Program.h"
#include "run/Session.h"

int main() {
    LoadTextsAndSchemas();
    std::ostringstream output;
    Console console(output, output);
    const auto channel = MakeObject<SimulatedChannel>(SimulatedLine{std::make_shared<SimulatedActuator>()});
    // The answer comes within the call that asks for it, so no time passes on a line.
    channel->React(Reaction::AnswerInsideCall);
    const ManualClock pauses;
    LineMeter meter(pauses);
    CConsoleFrame frame(console, meter.Watch(channel));
    Session session(frame, 0, meter);

    const auto measure = [&](const char* name, bool (Session::*transfer)()) {
        constexpr int kTimes = 100;
        // The meter's waiting time is taken off the session's working time; what remains is spent
        // in the DTM itself. Both go on growing, hence the reading before and after the transfers.
        const auto ownTime = [&] { return session.GetWorkingTime() - meter.GetWaitingTime(); };
        const auto timeBefore = ownTime();
        const uint32_t before = meter.GetExchangeCount();
        for (int i = 0; i < kTimes; ++i)
            (session.*transfer)();
        // The transfers are counted in exchanges, since one of them may need many: if 100 uploads
        // make 3,000 exchanges in 600 ms, the line shows 0.2 ms.
        const uint32_t exchanges = meter.GetExchangeCount() - before;
        const std::chrono::duration<double, std::milli> time = ownTime() - timeBefore;
        std::cout << name << ": " << time.count() / exchanges << " ms an exchange (" << exchanges << ")\n";
    };
    measure("Upload", &Session::Upload);
    measure("Download", &Session::Download);
}
