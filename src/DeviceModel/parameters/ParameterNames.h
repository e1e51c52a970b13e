// Parameters as the user knows them.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

class CPrimitiveParameter;

// "Opening torque", "Closing torque", "Valve tag" and 20 more. Left out is what has no label, what is there
// more than once, such as a reply's units, and what is spare.
std::u16string NameParameters(const std::vector<CPrimitiveParameter*>& parameters, uint32_t named = 3);
