// A value as people read it.
#pragma once

#include <string>

#include "platform/xml/Dom.h"

struct ParameterText {
    explicit ParameterText(const IXMLDOMNodePtr& description);  // the ControlData of a parameter

    std::u16string GetValueAndUnit() const { return unit.empty() ? value : value + u" " + unit; }

    std::u16string label;
    std::u16string value;  // of enumerations what the number means
    std::u16string unit;
    bool isChoice;  // one of several answers, such as yes or no
};
