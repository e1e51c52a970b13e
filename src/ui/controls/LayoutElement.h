// One element of a layout, with what all controls read of it. What only one kind of control has, that control
// reads itself.
#pragma once

#include <string>
#include <string_view>

#include "platform/window/Geometry.h"
#include "platform/xml/Dom.h"

struct LayoutElement {
    explicit LayoutElement(const IXMLDOMNodePtr& element);

    // Missing or empty: the default. A number or truth value that is none raises a conversion error.
    std::u16string GetAttribute(std::u16string_view name, std::u16string_view defaultText = {}) const;
    int32_t GetNumber(std::u16string_view name, int32_t defaultNumber) const;
    bool GetFlag(std::u16string_view name, bool defaultFlag = false) const;
    Size GetSize(Size usual) const;  // of the value's window; 0 counts as missing

    IXMLDOMNodePtr node;
    uint32_t controlId;  // a missing one is made up, and never twice
    std::u16string tag;
    std::u16string label;
    std::u16string unit;
    bool isEnabled;        // false: it only ever shows its value
    bool hasIconTooltips;  // the state icon says what it means
    bool showsInstanceDatasetIcon;
    int32_t width;  // of the value's window; -1: as usual
    int32_t height;
    int32_t labelLines;
    int32_t groupType;
    bool isNewRow;
    int32_t column;
    Point position;
};
