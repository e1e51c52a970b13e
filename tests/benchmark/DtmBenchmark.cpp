// How long a frame waits for its DTMs, and how much memory they take:
//     cmake --build --preset dev --target dtm_benchmark && build/dev/bin/dtm_benchmark
#include <chrono>
#include <ctime>
#include <fstream>
#include <iostream>

#include "frame/DtmSite.h"
#include "frame/SimulatedActuator.h"
#include "frame/SimulatedChannel.h"
#include "platform/com/Apartment.h"
#include "platform/com/Classes.h"
#include "platform/files/Files.h"
#include "platform/text/Format.h"

namespace {

using Milliseconds = std::chrono::duration<double, std::milli>;

// The time that all threads of the process have spent on a processor, in milliseconds: 2 s and
// 500,000 ns give 2000.5.
double ProcessorTime() {
    timespec time{};
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) / 1e6;
}

// On a busy machine the processor's time tells more.
template <class Body>
void Measure(const char* what, int times, const Body& body) {
    const auto start = std::chrono::steady_clock::now();
    const double processorStart = ProcessorTime();
    for (int i = 0; i < times; ++i)
        body();
    const Milliseconds time = std::chrono::steady_clock::now() - start;
    std::cout << what << ": " << time.count() / times << " ms, of the processor's "
              << (ProcessorTime() - processorStart) / times << '\n';
}

// The second number in statm counts the pages that are in memory. They are taken as 4096 bytes
// each, so 25,000 pages give 102.4 MB. If the file can't be read, the result is 0.
double ResidentMegabytes() {
    size_t pages = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> pages >> resident;
    return static_cast<double>(resident) * 4096 / 1e6;
}

}  // namespace

int main() {
    CoInitialize();
    const std::u16string program = files::ExecutablePath(), folder = program.substr(0, program.rfind(u'\\'));
    std::vector<com_ptr<DtmSite>> plant;
    const auto add = [&] {
        // The number of DTMs so far makes the tag unique: FV-0, FV-1 and so on.
        const std::u16string tag = text::Format(u"FV-%d", static_cast<int32_t>(plant.size()));
        plant.push_back(MakeObject<DtmSite>(tag, folder + u"\\schemas\\1.2.1"));
        if (!plant.back()->StartNew()) std::cout << "A DTM didn't start.\n";
    };

    Measure("From loading the library to the first DTM", 1, [&] {
        RegisterServers(folder);
        add();
    });
    // Read after the first DTM, so that what loading the libraries takes isn't charged to the 99
    // that follow.
    const double memory = ResidentMegabytes();
    constexpr int kMore = 99;
    Measure("One more DTM", kMore, add);
    std::cout << "Its memory: " << (ResidentMegabytes() - memory) / kMore << " MB\n";

    // Each DTM gets a channel and an actuator of its own, so none waits for another's line.
    for (const com_ptr<DtmSite>& site : plant) {
        const auto actuator = std::make_shared<SimulatedActuator>();
        site->SetCommunication(MakeObject<SimulatedChannel>(SimulatedLine{actuator}).Get());
    }
    plant.front()->Upload();  // connects
    Measure("An upload, with channel and actuator", 20, [&] { plant.front()->Upload(); });
    Measure("A hundred DTMs that upload at once", 1, [&] {
        for (const com_ptr<DtmSite>& site : plant) {
            // Without this, an event from an earlier upload could pass for the end of this one.
            site->events.clear();
            site->Request(&IDtmOnlineParameter::UploadRequest, u"all");
        }
        // All requests are out before the first wait, so the uploads overlap. The order of waiting
        // doesn't matter, as an event that came early is still in its site's list.
        for (const com_ptr<DtmSite>& site : plant)
            DtmSite::WaitUntil([&] { return site->HasEvent("OnUploadFinished", u"all"); });
    });
    Measure("Their release", 1, [&] {
        for (const com_ptr<DtmSite>& site : plant)
            if (!site->ReleaseCommunication() || !site->ReleaseDtm()) std::cout << "A DTM didn't go.\n";
    });
    // Lets go of the sites while COM is still initialized.
    plant.clear();
    CoUninitialize();
}
