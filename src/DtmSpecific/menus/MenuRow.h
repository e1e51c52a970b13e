// The words in which the menus are written.
#pragma once

#include <span>

#include "DtmSpecific/ParameterCatalogue.h"

namespace Menus {

// A parameter, written by its name, or one of those below.
struct Element {
    enum class Kind { Parameter, ReadOnlyParameter, FloatBar, Caption };

    consteval Element(const char16_t* parameter) : Element(Kind::Parameter, parameter) {}
    consteval Element(Kind elementKind, const char16_t* parameter)
        : kind(elementKind), parameterId(Catalogue::ParameterId(parameter)) {}
    constexpr explicit Element(std::u16string_view captionKey) : kind(Kind::Caption), caption(captionKey) {}

    Kind kind;
    int32_t parameterId = 0;
    std::u16string_view caption = {};  // a text key
};

consteval Element Shown(const char16_t* parameter) {  // never entered here
    return {Element::Kind::ReadOnlyParameter, parameter};
}
consteval Element Bar(const char16_t* parameter) {
    return {Element::Kind::FloatBar, parameter};
}
constexpr Element Caption(std::u16string_view key) {
    return Element(key);
}

// The rows of a tree come in the order in which its navigation area lists them, each below its parent.
struct Menu {
    int32_t id;
    int32_t depth;
    std::u16string_view name;      // for look-ups, behind that of its tree
    std::u16string_view labelKey;  // also the caption on top of its view
    std::span<const Element> elements = {};
};

struct Tree {
    std::u16string_view progId;
    std::u16string_view name;
    std::span<const Menu> menus;
};

}  // namespace Menus
