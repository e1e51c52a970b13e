// A parameter as people read it.
#pragma once

#include <string>

class CPrimitiveParameter;

struct ParameterText {
    explicit ParameterText(const CPrimitiveParameter& parameter);

    std::u16string GetValueAndUnit() const { return unit.empty() ? value : value + u" " + unit; }

    std::u16string label;  // empty: the parameter isn't meant for people
    std::u16string value;  // of enumerations what the number means
    std::u16string unit;
};
