// The action ids of a user interface's own buttons. All others run a device method, or answer a page of one.
#pragma once

#include <cstdint>

namespace Commands {
inline constexpr int32_t ShowTree = 10;
inline constexpr int32_t Print = 11;
inline constexpr int32_t Ok = 100;
inline constexpr int32_t Cancel = 200;
inline constexpr int32_t Apply = 300;
}  // namespace Commands

constexpr bool IsOwnCommand(int32_t actionId) {
    return actionId == Commands::ShowTree || actionId == Commands::Print || actionId == Commands::Ok ||
           actionId == Commands::Cancel || actionId == Commands::Apply;
}
