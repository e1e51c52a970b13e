// The icons that areas and controls share, by their numbers: data/icons lies beside the library.
#pragma once

#include "platform/window/Drawing.h"

namespace IconId {
inline constexpr int32_t Normal = 34;  // empty: it stands beside every value
inline constexpr int32_t Refreshing = 16;
inline constexpr int32_t InstanceDataSet = 6;
inline constexpr int32_t Modified = 31;
inline constexpr int32_t SemanticError = 30;
inline constexpr int32_t NotAvailable = 29;
inline constexpr int32_t NavigationTree = 20;
inline constexpr int32_t Print = 202;
}  // namespace IconId

Icon GetResourceIcon(int32_t number);  // null: there is none
