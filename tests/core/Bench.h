// A frame with DTMs on a simulated line, as a plant has them.
#pragma once

#include "frame/DtmSite.h"
#include "frame/ScriptedControl.h"
#include "frame/SimulatedActuator.h"
#include "frame/SimulatedChannel.h"
#include "platform/com/Apartment.h"
#include "platform/com/Classes.h"
#include "platform/files/Files.h"

inline constexpr int32_t kOfflineFunction = 2;
inline constexpr int32_t kOnlineFunction = 3;

// The libraries lie beside the test.
inline std::u16string GetLibraryFolder() {
    // Cuts the path at its last backslash; the result has none at its end, so callers add their
    // own.
    const std::u16string path = files::ExecutablePath();
    return path.substr(0, path.rfind(u'\\'));
}

class Bench {
  public:
    enum class Controls { Scripted, Real };
    explicit Bench(Controls controls = Controls::Scripted) {
        CoInitialize();
        // Static, so the servers are registered once in a process, however many benches the tests
        // make. COM has to be initialized before, and the controls are replaced only after it.
        static const uint32_t registered = RegisterServers(GetLibraryFolder());
        EXPECT_GE(registered, 1u);
        if (controls == Controls::Scripted) ScriptedControl::ReplaceControls();
    }
    ~Bench() { CoUninitialize(); }

    // The site is neither started nor connected yet; the caller does both.
    com_ptr<DtmSite> MakeSite(std::u16string_view systemTag = u"FV-101") const {
        return MakeObject<DtmSite>(systemTag, GetLibraryFolder() + u"\\schemas\\1.2.1");
    }

    // Has to stay above the channel, whose initializer puts it on the line.
    const std::shared_ptr<SimulatedActuator> actuator = std::make_shared<SimulatedActuator>();
    const com_ptr<SimulatedChannel> channel = MakeObject<SimulatedChannel>(SimulatedLine{actuator});
};
