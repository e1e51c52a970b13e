// The words in which the menus are written.
#pragma once

#include <algorithm>
#include <span>

#include "DtmSpecific/ParameterCatalogue.h"
#include "DtmSpecific/methods/MethodTable.h"

namespace Menus {

// A parameter, written by its name, or one of those below.
struct Element {
    enum class Kind { Parameter, ReadOnlyParameter, FloatBar, Caption, Procedure };

    consteval Element(const char16_t* parameter) : Element(Kind::Parameter, parameter) {}
    consteval Element(Kind elementKind, const char16_t* parameter)
        : kind(elementKind), parameterId(Catalogue::ParameterId(parameter)) {}
    constexpr Element(Kind elementKind, std::u16string_view elementText)
        : kind(elementKind), text(elementText) {}

    Kind kind;
    int32_t parameterId = 0;
    std::u16string_view text = {};  // the key of a caption, or the name of a procedure
};

consteval Element Shown(const char16_t* parameter) {  // never entered here
    return {Element::Kind::ReadOnlyParameter, parameter};
}
consteval Element Bar(const char16_t* parameter) {
    return {Element::Kind::FloatBar, parameter};
}
constexpr Element Caption(std::u16string_view key) {
    return {Element::Kind::Caption, key};
}
consteval Element Start(std::u16string_view procedure) {  // a button
    if (std::ranges::find(Procedures::Methods, procedure, &Procedures::MethodRow::name) ==
        std::end(Procedures::Methods))
        throw "There is no such procedure";
    return {Element::Kind::Procedure, procedure};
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
