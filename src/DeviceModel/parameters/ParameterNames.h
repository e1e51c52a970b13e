// Parameters as the user knows them.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

class IVirtualMemory;

// "Opening torque", "Closing torque", "Valve tag" and 20 more. Left out is what has no label, and what is
// there more than once: a reply's units and spare bits.
std::u16string NameParameters(const IVirtualMemory& memory, const std::vector<int32_t>& ids);
