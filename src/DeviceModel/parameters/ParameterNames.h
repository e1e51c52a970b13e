// Parameters as the user knows them.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

class CPrimitiveParameter;

// "Opening torque", "Closing torque", "Valve tag" and 20 more. Left out is what has no label, what is there
// more than once, such as a reply's units, and what is spare.
std::u16string NameParameters(const std::vector<CPrimitiveParameter*>& parameters, uint32_t named = 3);

// What people read of a value: the words of a choice, not its number.
std::u16string GetReadableValue(const CPrimitiveParameter& parameter);
std::u16string GetReadableUnit(const CPrimitiveParameter& parameter);

// "Opening torque": 55 %, with a line for each. Of a confidential one only the name.
std::u16string ListValues(const std::vector<CPrimitiveParameter*>& parameters);
