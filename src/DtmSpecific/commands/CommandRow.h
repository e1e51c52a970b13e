// The words in which the command table is written. A request or a reply reads like its page in the actuator's
// manual, value by value.
#pragma once

#include <algorithm>
#include <array>
#include <optional>
#include <span>

#include "DtmSpecific/ParameterCatalogue.h"
#include "DtmSpecific/commands/ResponseCodes.h"

namespace Commands {

// What a value in the data bytes belongs to: a parameter, written by its name, or one of those below.
struct Content {
    using Kind = CTransactionItem::Kind;

    consteval Content(const char16_t* parameter) : id(Catalogue::ParameterId(parameter)), askedFor(id) {}
    constexpr Content(Kind contentKind, int32_t contentId, const std::array<IndexEntry, 3>& contentPath = {})
        : kind(contentKind), id(contentId), path(contentPath) {}

    Kind kind = Kind::Parameter;
    int32_t id;                            // of a constant its value; of an element where its path starts
    std::array<IndexEntry, 3> path = {};   // ends where nothing is selected
    std::optional<int32_t> askedFor = {};  // the parameter that a read command is sent for to get this value
};

constexpr Content Constant(uint8_t value) {
    return {Content::Kind::Constant, value};
}

// It only comes along with others. What is asked for in its place is the parameter that it once was.
consteval Content Unasked(const char16_t* parameter) {
    return {Content::Kind::Parameter, Catalogue::ParameterId(parameter)};
}
consteval Content Unasked(const char16_t* parameter, const char16_t* askedInItsPlace) {
    Content content = Unasked(parameter);
    content.askedFor = Catalogue::ParameterId(askedInItsPlace);
    return content;
}

consteval int32_t FollowPlace(std::span<const Catalogue::PlaceRow> groups, int32_t group, int32_t place) {
    return std::ranges::find_if(
               groups,
               [&](const Catalogue::PlaceRow& row) { return row.groupId == group && row.place == place; })
        ->refersTo;
}

// A member of the first, second ... dynamic variable, and in it a member of that.
consteval Content DynamicVariable(int32_t number, int32_t group, int32_t member) {
    using namespace Catalogue;
    Content content(Content::Kind::Indexed, DynamicVariables, {{{number}, {group}, {member}}});
    const int32_t variable = FollowPlace(IndexArrays, DynamicVariables, number);
    content.askedFor = FollowPlace(Collections, FollowPlace(Collections, variable, group), member);
    return content;
}

// A member of the device variable whose code the parameter holds.
consteval Content DeviceVariable(const char16_t* code, int32_t member) {
    return {Content::Kind::Indexed,
            Catalogue::DeviceVariables,
            {{{Catalogue::ParameterId(code), IndexEntry::Kind::Parameter}, {member}}}};
}

inline constexpr uint32_t All = 0;

struct Item {
    uint32_t byte;  // as in the manual; what counts are the order and the widths of the values
    uint32_t bits;  // those that carry the value in a shared byte
    Content content;
};
using Layout = std::span<const Item>;
inline constexpr Layout NoData = {};

// Whether the command is sent when one of its parameters is to be read or written. The others are sent by
// their number.
enum class Picked { Never, ToRead, ToWrite };
using enum Picked;

struct CommandRow {
    uint8_t number;
    Picked picked;
    Layout request;
    Layout reply;
    Codes codes;
    // The second transaction is sent by its number only.
    Layout secondRequest = {};
    Layout secondReply = {};
};

// A command that writes one parameter and nothing else.
struct SettingRow {
    uint8_t command;
    Content setting;
};

}  // namespace Commands
