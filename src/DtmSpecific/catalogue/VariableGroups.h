// How HART reaches the device variables: the device variables by their code, the four dynamic variables by
// their place, and in each of them the same members under the same ids.
#pragma once

#include <cstdint>

namespace Catalogue {

enum MemberId : int32_t {
    Value = 0,
    Unit = 1,
    Current = 2,  // at the analog output
    AlarmCode = 3,
    Percentage = 4,  // of the range
    Transfer = 5,    // function
    UpperRange = 6,
    LowerRange = 7,
    Scaling = 9,  // collections from here on
    Analog = 10,
    Variable = 11,
};

inline constexpr int32_t FirstCollection = 41000;
inline constexpr int32_t DeviceVariables = 46000;
inline constexpr int32_t DynamicVariables = 46001;

// One place of a collection, found by a member id, or of an array, found by an index.
struct PlaceRow {
    int32_t groupId;
    const char16_t* groupName;
    int32_t place;
    int32_t refersTo;  // a parameter or, from FirstCollection on, a collection
    const char16_t* label = u"";
    const char16_t* help = u"";
};

// clang-format off
inline constexpr PlaceRow Collections[] = {
    {41000, u"actuator_position",         Value,         21, u"blank", u"digital_value_help"},
    {41000, u"actuator_position",         Unit,          25, u"blank", u"digital_units_help"},
    {41001, u"actuator_present_position", Value,         22, u"blank"},
    {41001, u"actuator_present_position", Unit,          25, u"units", u"digital_units_help"},
    {41002, u"present_torque",            Value,         23, u"blank"},
    {41002, u"present_torque",            Unit,          25, u"units", u"digital_units_help"},
    {41003, u"actuator_position_mA",      Value,         24, u"blank"},
    {41003, u"actuator_position_mA",      Unit,          25, u"units", u"digital_units_help"},
    {41004, u"analog_io",                 Current,      215, u"loop_current", u"analog_value_help"},
    {41004, u"analog_io",                 AlarmCode,    216, u"alarm_type", u"alarm_code_help"},
    {41005, u"scaling",                   Percentage,   217, u"percent_of_range", u"percent_of_range_help"},
    {41005, u"scaling",                   Transfer,     218, u"transfer_function", u"transfer_function_help"},
    {41005, u"scaling",                   UpperRange,   219, u"urv", u"upper_range_value_help"},
    {41005, u"scaling",                   LowerRange,   220, u"lrv", u"lower_range_value_help"},
    {41006, u"primary_variable",          Scaling,    41005},
    {41006, u"primary_variable",          Analog,     41004},
    {41006, u"primary_variable",          Variable,   41000},
    {41007, u"secondary_variable",        Variable,   41001},
    {41008, u"tertiary_variable",         Variable,   41002},
    {41009, u"quaternary_variable",       Variable,   41003},
};

inline constexpr PlaceRow IndexArrays[] = {
    {DeviceVariables,  u"deviceVariables",   0, 41000, u"deviceVariables_0_Descr"},
    {DeviceVariables,  u"deviceVariables",   1, 41001, u"deviceVariables_1_Descr"},
    {DeviceVariables,  u"deviceVariables",   2, 41002, u"deviceVariables_2_Descr"},
    {DeviceVariables,  u"deviceVariables",   3, 41003, u"deviceVariables_3_Descr"},
    {DynamicVariables, u"dynamic_variables", 0, 41006, u"pv"},
    {DynamicVariables, u"dynamic_variables", 1, 41007, u"sv"},
    {DynamicVariables, u"dynamic_variables", 2, 41008, u"tv"},
    {DynamicVariables, u"dynamic_variables", 3, 41009, u"qv"},
};
// clang-format on

}  // namespace Catalogue
