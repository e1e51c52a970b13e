// What the actuator tells about itself: its state, its counters and its data sheet.
#pragma once

#include "DtmSpecific/catalogue/ParameterRow.h"

namespace Catalogue {

// Counted in tenths of a second, shown in hours by this rounded factor, not by 1/36000.
inline constexpr Type Hours = {.code = DataType::UInt32, .size = 4, .factor = 2.78e-05};

inline constexpr ParameterRow ActuatorStatus[] = {
    // clang-format off
    // id  name                                        type      access    values  initial unit
    { 63, u"configuration_memory_fault",               Enum8,    LiveRead, OffOn},
    { 64, u"activity_memory_fault",                    Enum8,    LiveRead, OffOn},
    { 65, u"base_memory_fault",                        Enum8,    LiveRead, OffOn},
    { 66, u"lost_signal",                              Enum8,    LiveRead, OffOn},
    { 67, u"actuator_opening",                         Enum8,    LiveRead, OffOn},
    { 68, u"actuator_closing",                         Enum8,    LiveRead, OffOn},
    { 69, u"handwheel_action",                         Enum8,    LiveRead, OffOn},
    { 70, u"actuator_receive_emmegency_command",       Enum8,    LiveRead, OffOn},
    { 71, u"actuator_running",                         Enum8,    LiveRead, OffOn},
    { 72, u"valve_open",                               Enum8,    LiveRead, OffOn},
    { 73, u"valve_closed",                             Enum8,    LiveRead, OffOn},
    { 74, u"torque_limiter_action_in_open_dir",        Enum8,    LiveRead, OffOn},
    { 75, u"torque_limiter_action_in_closing_dir",     Enum8,    LiveRead, OffOn},
    { 76, u"selector_in_local_position",               Enum8,    LiveRead, OffOn,    0},
    { 77, u"selector_in_remote_position",              Enum8,    LiveRead, OffOn},
    { 78, u"selector_in_off_position",                 Enum8,    LiveRead, OffOn},
    { 79, u"power_on",                                 Enum8,    LiveRead, OffOn},
    { 80, u"too_many_starts",                          Enum8,    LiveRead, OffOn},
    { 81, u"actuator_hunting",                         Enum8,    LiveRead, OffOn},
    { 82, u"stop_mid_travel",                          Enum8,    LiveRead, OffOn},
    { 83, u"change_in_adr_16_53",                      Enum8,    LiveRead, OffOn},
    { 84, u"indication_is_active_on_terminal_8",       Int8,     LiveRead},
    { 85, u"indication_is_active_on_terminal_9",       Int8,     LiveRead},
    { 86, u"indication_is_active_on_terminal_10",      Int8,     LiveRead},
    { 87, u"indication_is_active_on_terminal_11",      Int8,     LiveRead},
    { 88, u"indication_is_active_on_terminal_12",      Int8,     LiveRead},
    { 89, u"partial_stroke_in_progress",               Enum8,    LiveRead, OffOn},
    { 90, u"hart_command_wired",                       Enum8,    LiveRead, OffOn},
    { 91, u"additional_device_status_bit_8to15",       BitEnum8, LiveRead, EachBit},
    { 92, u"running_torque",                           Int8,     LiveRead, Any,      None, ByName},
    { 93, u"actuator_position_in_percent_of_opening",  UInt8,    LiveRead, Percent,  None, ByName},
    { 94, u"read_modbus_addr_1_bit_8to15",             BitEnum8, LiveRead, EachBit},
    { 95, u"read_modbus_addr_2_bit_0to7",              BitEnum8, Read,     EachBit},
    { 96, u"actuator_position_per",                    UInt8,    LiveRead, Any,      None, ByName},
    { 97, u"close_tight_max_torque_during_last_elec_actuation", UInt8, LiveRead, Any, None, ByName},
    { 98, u"open_breakout_max_torque",                 UInt8,    LiveRead, Any,      None, ByName},
    { 99, u"closing_max_torque",                       UInt8,    LiveRead, Any,      None, ByName},
    {100, u"opening_max_torque",                       UInt8,    LiveRead, Any,      None, ByName},
    {101, u"starts_last_12_hours",                     UInt16,   LiveRead},
    {102, u"total_number_of_starts",                   UInt32,   LiveRead},
    {103, u"total_running_time",                       Hours,    LiveRead, Any,      None, ByName},
    {104, u"partial_number_of_starts",                 Int32,    LiveRead},
    {105, u"partial_running_time",                     Hours,    LiveRead, Any,      None, ByName},
    {106, u"actuator_position_01percent_of_opening",   UInt16,   LiveRead},
    {107, u"actuator_position_01percent_of_opening2",  UInt8,    LiveRead},
    {108, u"actuator_position_01percent_of_opening_float", FloatAs(u"%3.1f"), Read, Any, None, ByName},
    {109, u"analog_signal",                            UInt8,    Read},
    {110, u"analog_signal_float",                      FloatAs(u"%3.2f"), Read, Any, None, ByName},
    {111, u"Dead_Band",                                UInt8,    LiveReadWrite, Range(2, 50), 10},
    {112, u"empty",                                    UInt8,    Read,     Any,      None, None, {.isSpare = true}},
    {113, u"empty2",                                   UInt8,    Read,     Any,      None, None, {.isSpare = true}},
    {114, u"opening_time_without_timer",               UInt16,   LiveRead, Any,      60,   ByName},
    {115, u"operation_class",                          Enum8,    LiveRead, {{1, 2, 3}}},
    {116, u"motor_supply_type",                        Enum8,    LiveRead, OffOn},
    {117, u"closing_mode",                             Enum8,    LiveRead, {{0, 1, 3}}},
    {118, u"stroke_unit",                              Enum8,    LiveRead, {{1, 2, 3}}, 1, None,
           {.updaterOrder = 100}},
    {119, u"nut_thread",                               UInt8,    LiveRead},
    {120, u"locked_motor_timing",                      UInt8,    LiveRead, Any,      10,   ByName},
    {121, u"reverse_delay_time",                       UInt8,    LiveRead, Any,      4,    ByName},
    {122, u"external_gear_ratio",                      UInt16,   LiveRead},
    {123, u"stroke_measured_during_setup",             UInt16,   LiveRead},
    {124, u"software_version",                         Ascii(6),  LiveRead},
    {125, u"manufacture_date",                         Ascii(12), LiveRead},
    {126, u"actuator_number",                          Ascii(16), LiveRead},
    // clang-format on
};

}  // namespace Catalogue
