// The words in which the command table is written. A request or a reply reads like its page in the actuator's
// manual, value by value.
#pragma once

#include <algorithm>
#include <array>
#include <span>

#include "DtmSpecific/ParameterCatalogue.h"
#include "DtmSpecific/commands/ResponseCodes.h"

namespace Commands {

inline constexpr int32_t Nobody = -1;

struct Content {
    using Kind = CTransactionItem::Kind;

    constexpr Content(const char16_t* parameter) : id(Catalogue::ParameterId(parameter)), askedFor(id) {}
    constexpr Content(Kind contentKind, int32_t contentId, const std::array<IndexEntry, 3>& contentPath = {})
        : kind(contentKind), id(contentId), path(contentPath) {}

    Kind kind = Kind::Parameter;
    int32_t id;  // of a constant its value, of an element the array where its path starts
    std::array<IndexEntry, 3> path = {};  // ends where nothing is selected
    int32_t askedFor = Nobody;            // the parameter that is read by asking for this value
};

constexpr Content Constant(uint8_t value) {
    return {Content::Kind::Constant, value};
}

// It comes along with others: nothing is sent to read this parameter.
constexpr Content Unasked(const char16_t* parameter) {
    return {Content::Kind::Parameter, Catalogue::ParameterId(parameter)};
}
constexpr Content Unasked(const char16_t* parameter, const char16_t* askedFor) {
    Content content = Unasked(parameter);
    content.askedFor = Catalogue::ParameterId(askedFor);
    return content;
}

constexpr int32_t GetPlace(std::span<const Catalogue::PlaceRow> groups, int32_t group, int32_t place) {
    return std::ranges::find_if(
               groups,
               [&](const Catalogue::PlaceRow& row) { return row.groupId == group && row.place == place; })
        ->refersTo;
}

constexpr Content DynamicVariable(int32_t number, int32_t group, int32_t member) {
    using namespace Catalogue;
    Content content(Content::Kind::Indexed, DynamicVariables, {{{number}, {group}, {member}}});
    const int32_t variable = GetPlace(IndexArrays, DynamicVariables, number);
    content.askedFor = GetPlace(Collections, GetPlace(Collections, variable, group), member);
    return content;
}

// Of the device variable whose code the parameter holds.
constexpr Content DeviceVariable(const char16_t* code, int32_t member) {
    return {Content::Kind::Indexed,
            Catalogue::DeviceVariables,
            {{{Catalogue::ParameterId(code), IndexEntry::Kind::Parameter}, {member}}}};
}

inline constexpr uint32_t All = 0;

struct Item {
    uint32_t byte;  // as the manual has it; the true place follows from the widths of all values
    uint32_t bits;  // those that carry the value in a shared byte, or all
    Content content;
};
using Layout = std::span<const Item>;
inline constexpr Layout NoData = {};

// Whether the command is sent when somebody wants to read or to write one of its parameters. All others are
// sent by their number.
enum class Picked { Never, ToRead, ToWrite };
using enum Picked;

struct CommandRow {
    uint8_t number;
    Picked picked;
    Layout request;
    Layout reply;
    Codes codes;
    // A second transaction, sent by its number only.
    Layout secondRequest = {};
    Layout secondReply = {};
};

struct SettingRow {
    uint8_t command;
    Content setting;
};

}  // namespace Commands
