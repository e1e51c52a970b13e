// Sets of DTM states, one bit each, for tables that say what is allowed when.
#pragma once

#include <cstdint>

#include "fdt/dtm/DTMStatus.h"

namespace DTMStateSets {

template <class... States>
constexpr uint16_t Set(States... states) {
    return static_cast<uint16_t>((0 | ... | (1 << static_cast<int32_t>(states))));
}

constexpr bool Contains(uint16_t states, DTMState state) {
    return state >= DTMState::Up && state <= DTMState::Zombie && (states & Set(state));
}

// The sets that most calls share, each wider than the one before.
inline constexpr uint16_t kNotLeaving =
    Set(DTMState::Online, DTMState::GoingOnline, DTMState::CommunicationSet);
inline constexpr uint16_t kCommunication = kNotLeaving | Set(DTMState::GoingOffline);
inline constexpr uint16_t kFromConfigured = kCommunication | Set(DTMState::Configured);
inline constexpr uint16_t kFromRunning = kFromConfigured | Set(DTMState::Running);
inline constexpr uint16_t kFromEnabled = kFromRunning | Set(DTMState::NewEnabled);

}  // namespace DTMStateSets
