// The actuator's commands, settings and faults.
#pragma once

#include "DtmSpecific/catalogue/ParameterRow.h"

namespace Catalogue {

inline constexpr Values RelayBits = {{1, 2, 8, 16, 32, 64, 128}, ByName};
// What an auxiliary command does. An actuator with SIL functions offers fewer.
inline constexpr Values AuxiliaryFunctions = {{0, 1, 2, 3, 4, 5, 7, 8, 9, 10, 11}};
inline constexpr Values AuxiliaryFunctionsWithSil = {{0, 1, 2, 3, 4, 5, 10}};
// Listed the other way round, each with the key of the other.
inline constexpr Values LocalStopInRemoteMode = {
    {{1, u"local_stop_in_remote_mode_var_0_EnumDescr"}, {0, u"local_stop_in_remote_mode_var_1_EnumDescr"}}};
inline constexpr Values NoLimit = {
    {{1, u"No_Limit_Checkbox_1_BitEnumDescr", u"No_Limit_Checkbox_1_BitEnumHelp"}}};

inline constexpr ParameterRow ActuatorSettings[] = {
    // clang-format off
    // id  name                                        type      access         values        initial unit
    {  4, u"Digital_position",                         Float,    Write,         Percent,        0,    ByName},
    {  5, u"force_digital_position_input",             Enum8,    Write,         OffOn,          0},
    {  6, u"Force_Digital_command",                    Enum8,    Write,         OffOn,          0},
    {  7, u"Opening_Command",                          Enum8,    Write,         OffOn,          0},
    {  8, u"Closing_Command",                          Enum8,    Write,         OffOn,          0},
    {  9, u"Stop_Command",                             Enum8,    Write,         OffOn,          0},
    { 10, u"Auxilliary_Command_1",                     Enum8,    Write,         OffOn,          0},
    { 11, u"Auxilliary_Command_2",                     Enum8,    Write,         OffOn,          0},
    { 12, u"Hart_control_mode",                        Enum8,    Read,          {{0, 1, 2}},    None, None,
           {.isComputed = true}},
    { 13, u"fixed_current_level",                      Float,    LiveReadWrite, Any,            None, ByName},
    { 14, u"write_device_var_value",                   Float,    LiveReadWrite},
    { 15, u"write_device_command_code",                Enum8,    LiveReadWrite, {{1, 2}}},
    { 16, u"write_relay_control_var",                  BitEnum8, LiveReadWrite, RelayBits},
    { 17, u"transducer_serial_number_var",             UInt24,   LiveReadWrite},
    { 18, u"set_up_for_auxiliary_command_1_var",       Enum8,    LiveReadWrite, AuxiliaryFunctions, 3},
    { 19, u"set_up_for_auxiliary_command_2_var",       Enum8,    LiveReadWrite, AuxiliaryFunctions},
    { 20, u"local_stop_inhibition_var",                Enum8,    LiveReadWrite, OffOn,          0},
    { 21, u"actuator_position_var",                    FloatAs(u"%.1f"), LiveReadWrite, Any,    None, ByName},
    { 22, u"actuator_present_position_var",            Float,    LiveRead,      Percent,        None, ByName},
    { 23, u"present_torque_var",                       Float,    LiveReadWrite, Range(0, 150),  None, ByName},
    { 24, u"actuator_position_mA_var",                 FloatAs(u"%.1f"), LiveReadWrite, Any,    None, ByName},
    { 25, u"ActuatorUnits",                            Enum8,    ReadWrite,     {{57}, ByName}},
    { 26, u"timing_control_var",                       Enum8,    LiveReadWrite, OffOn,          0},
    { 27, u"local_stop_in_remote_mode_var",            Enum8,    LiveReadWrite, LocalStopInRemoteMode, 0},
    { 28, u"open_priority_var",                        Enum8,    LiveReadWrite, OffOn,          0},
    { 29, u"close_priority_var",                       Enum8,    LiveReadWrite, OffOn,          0},
    { 30, u"torque_limit_in_case_of_emergency_command_var", Enum8, LiveReadWrite, OffOn,        0},
    { 31, u"thermal_overload_by_passed_in_case_of_emergency_command_var", Enum8, LiveReadWrite, OffOn, 0},
    { 32, u"fail_safe_position_in_case_of_loss_of_communication_var", Enum8, LiveReadWrite, {{0, 1, 2}}, 0},
    { 33, u"partial_stroke_start_position_var",        Enum8,    LiveReadWrite, OffOn,          1},
    { 34, u"start_of_closing_temporized_zone_var",     UInt8,    LiveReadWrite, Percent,        100,  ByName},
    { 35, u"end_of_closing_temporized_zone_var",       UInt8,    LiveReadWrite, Percent,        0,    ByName},
    { 36, u"start_of_opening_temporized_zone_var",     UInt8,    LiveReadWrite, Percent,        0,    ByName},
    { 37, u"end_of_opening_temporized_zone_var",       UInt8,    LiveReadWrite, Percent,        100,  ByName},
    { 38, u"timer_open_direction_expected_var",        UInt16,   LiveReadWrite, Any,            0,    ByName},
    { 39, u"timer_close_direction_expected_var",       UInt16,   LiveReadWrite, Any,            0,    ByName},
    { 40, u"user_password_var",                        Ascii(3), LiveReadWrite, Any,            None, None,
           {.isConfidential = true, .hasDefaultText = true}},
    { 41, u"valve_tag_number_var",                     Ascii(8), LiveReadWrite},
    { 42, u"open_breakout_torque_setting_var",         UInt8,    LiveReadWrite, Range(40, 101), 40,   ByName,
           {.isOpenBreakoutSetting = true}},
    { 43, u"no_limit_ascii",                           BitEnum8, NoAccess,      NoLimit,        None, None,
           {.isCommunicated = false}},
    { 44, u"partial_stroke_travel_var",                UInt8,    LiveReadWrite, Percent,        10,   ByName},
    { 45, u"close_tight_torque_setting_var",           UInt8,    LiveReadWrite, Range(40, 100), 40,   ByName},
    { 46, u"opening_torque_setting_var",               UInt8,    LiveReadWrite, Range(40, 100), 40,   ByName},
    { 47, u"closing_torque_setting_var",               UInt8,    LiveReadWrite, Range(40, 100), 40,   ByName},
    { 48, u"additional_device_status_bit_0to7",        BitEnum8, LiveRead,      EachBit},
    { 49, u"actuator_fault_signaling",                 Enum8,    LiveRead,      OffOn},
    { 50, u"position_sensor_fault",                    Enum8,    LiveRead,      OffOn},
    { 51, u"torque_sensor_fault",                      Enum8,    LiveRead,      OffOn},
    { 52, u"motor_locked_in_opening_dir",              Enum8,    LiveRead,      OffOn},
    { 53, u"motor_locked_in_closing_dir",              Enum8,    LiveRead,      OffOn},
    { 54, u"motor_thermal_relay_tripped",              Enum8,    LiveRead,      OffOn},
    { 55, u"lost_phase",                               Enum8,    LiveRead,      OffOn},
    { 56, u"overtravel",                               Enum8,    LiveRead,      OffOn},
    { 57, u"opening_direction_of_rotation_discrepant", Enum8,    LiveRead,      OffOn},
    { 58, u"closing_direction_of_rotation_discrepant", Enum8,    LiveRead,      OffOn},
    { 59, u"battery_low",                              Enum8,    LiveRead,      OffOn},
    { 60, u"valve_jammed",                             Enum8,    LiveRead,      OffOn},
    { 61, u"twentyfourVolt_aux_lost",                  Enum8,    LiveRead,      OffOn},
    { 62, u"partial_stroke_fault",                     Enum8,    LiveRead,      OffOn},
    // clang-format on
};

}  // namespace Catalogue
