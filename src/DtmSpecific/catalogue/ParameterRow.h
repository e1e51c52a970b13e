// The words in which the parameter catalogue is written. A row reads like the actuator's manual; columns at
// its end that have nothing to say are left out.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <limits>
#include <optional>
#include <string>
#include <string_view>

#include "DeviceModel/parameters/NumericParameter.h"

class CBitEnumParameter;
class CEnumParameter;

namespace Catalogue {

inline constexpr std::nullopt_t None = std::nullopt;

// Where a text key comes from. Most are made of the parameter's name:
//   valve_open_Label  valve_open_Help  running_torque_ConstantUnit  user_password_var_Default
//   valve_open_1_EnumDescr  ActuatorUnits_57_EnumHelp
//   write_relay_control_var_8_BitEnumDescr  write_relay_control_var_8_BitEnumHelp
struct TextKey {
    enum class Source : uint8_t { Nowhere, Name, HelpedText, List, Written };

    constexpr TextKey(std::nullopt_t) : source(Source::Nowhere) {}
    constexpr TextKey(Source keySource) : source(keySource) {}
    constexpr TextKey(const char16_t* key) : source(Source::Written), written(key) {}

    Source source;
    std::u16string_view written;
};
inline constexpr TextKey ByName = TextKey::Source::Name;
inline constexpr TextKey PlusHelp = TextKey::Source::HelpedText;  // the text's that it helps with, + "_help"
inline constexpr TextKey AsListed = TextKey::Source::List;        // as said for the whole list

// One choice of an enumeration, or the mask of a bit.
struct Entry {
    constexpr Entry(uint32_t entryValue, TextKey descriptionKey = ByName, TextKey helpKey = AsListed)
        : value(entryValue), description(descriptionKey), help(helpKey) {}

    uint32_t value;
    TextKey description;
    TextKey help;
};

// What a parameter may hold. The order of the entries is that of the choices.
struct Values {
    std::initializer_list<Entry> entries = {};
    TextKey help = None;
    std::optional<CNumericRange> range = {};
};
inline constexpr Values Any = {};
inline constexpr Values OffOn = {{0, 1}};
inline constexpr Values EachBit = {{1, 2, 4, 8, 16, 32, 64, 128}};
constexpr Values Range(double minimum, double maximum) {
    return {.range = CNumericRange{minimum, maximum}};
}
inline constexpr Values Percent = Range(0, 100);
inline constexpr Values AnyFloat =
    Range(std::numeric_limits<float>::lowest(), std::numeric_limits<float>::max());

struct Type {
    DataType code;
    uint32_t size;                     // bytes of a value
    int32_t detail = 0;                // of a text its characters, of an index the array it selects from
    const char16_t* format = nullptr;  // printf-like; without one the type's own
    double factor = 1.0;               // from the stored number to the one that is shown
};
inline constexpr Type UInt8 = {DataType::UInt8, 1};
inline constexpr Type UInt16 = {DataType::UInt16, 2};
inline constexpr Type UInt24 = {DataType::UInt24, 3};
inline constexpr Type UInt32 = {DataType::UInt32, 4};
inline constexpr Type Int8 = {DataType::Int8, 1};
inline constexpr Type Int32 = {DataType::Int32, 4};
inline constexpr Type Float = {DataType::Float, 4};
inline constexpr Type Enum8 = {DataType::Enum8, 1};
inline constexpr Type Enum16 = {DataType::Enum16, 2};
inline constexpr Type BitEnum8 = {DataType::BitEnum8, 1};
inline constexpr Type Date = {DataType::Date, 3};
constexpr Type FloatAs(const char16_t* format) {
    return {.code = DataType::Float, .size = 4, .format = format};
}
constexpr Type Ascii(uint32_t characters) {
    return {DataType::Ascii, characters, static_cast<int32_t>(characters)};
}
constexpr Type PackedAscii(uint32_t characters) {
    return {DataType::PackedAscii, characters / 4 * 3, static_cast<int32_t>(characters)};
}

struct Access {
    Handling handling;
    bool isLive = false;  // while online, the user interface reads it again and again
};
inline constexpr Access Read = {Handling::Read};
inline constexpr Access Write = {Handling::Write};
inline constexpr Access ReadWrite = {Handling::ReadWrite};
inline constexpr Access NoAccess = {Handling::None};
inline constexpr Access LiveRead = {Handling::Read, true};
inline constexpr Access LiveReadWrite = {Handling::ReadWrite, true};
inline constexpr Access LiveNoAccess = {Handling::None, true};

// What only a few parameters have.
struct Extras {
    bool isConfidential = false;
    bool hasDefaultText = false;  // the language file's
    bool isOpenBreakoutSetting = false;
    bool isCommunicated = true;  // false: the device doesn't know it
    bool isComputed = false;     // by updaters
    bool isSpare = false;        // unused places of a reply
    int32_t updaterOrder = 0;
};

struct ParameterRow {
    int32_t id;
    const char16_t* name;
    Type type;
    Access access;
    Values values = Any;
    std::optional<double> initial = None;  // without one 0, or the first choice
    TextKey unit = None;
    Extras extras = {};
};

// The label and the help of a parameter whose keys aren't made of its name.
struct TextRow {
    int32_t id;
    TextKey label;
    TextKey help;
};

// What the words mean for a parameter. The key by name is given, the helped one for helps only.
std::u16string GetKey(const TextKey& key, std::u16string_view byName, std::u16string_view helpedKey = {});
void AddEntries(CEnumParameter& parameter, const Values& values);
void AddEntries(CBitEnumParameter& parameter, const Values& values);

}  // namespace Catalogue
