// The actuator's own commands.
#pragma once

#include "DtmSpecific/commands/CommandRow.h"

namespace Commands {

// clang-format off

// The reply repeats the value that the actuator has taken.
inline constexpr SettingRow Settings[] = {
    {133, u"write_relay_control_var"},
    {134, u"set_up_for_auxiliary_command_1_var"},
    {135, u"set_up_for_auxiliary_command_2_var"},
    {136, u"local_stop_inhibition_var"},
    {137, u"timing_control_var"},
    {138, u"local_stop_in_remote_mode_var"},
    {139, u"open_priority_var"},
    {140, u"close_priority_var"},
    {141, u"torque_limit_in_case_of_emergency_command_var"},
    {142, u"thermal_overload_by_passed_in_case_of_emergency_command_var"},
    {143, u"fail_safe_position_in_case_of_loss_of_communication_var"},
    {144, u"partial_stroke_start_position_var"},
    {145, u"Dead_Band"},
    {146, u"start_of_closing_temporized_zone_var"},
    {147, u"end_of_closing_temporized_zone_var"},
    {149, u"end_of_opening_temporized_zone_var"},
    {148, u"start_of_opening_temporized_zone_var"},
    {150, u"timer_open_direction_expected_var"},
    {151, u"timer_close_direction_expected_var"},
    {152, u"user_password_var"},
    {153, u"valve_tag_number_var"},
    {154, u"open_breakout_torque_setting_var"},
    {155, u"partial_stroke_travel_var"},
    {156, u"close_tight_torque_setting_var"},
    {157, u"opening_torque_setting_var"},
    {158, u"closing_torque_setting_var"},
};

inline constexpr Item ActuatorState[] = {
    // byte bits  value
    { 0, 0x80, u"torque_sensor_fault"},
    { 0, 0x40, u"position_sensor_fault"},
    { 0, 0x20, u"actuator_fault_signaling"},
    { 0, 0x10, u"actuator_running"},
    { 0, 0x08, u"actuator_receive_emmegency_command"},
    { 0, 0x04, u"handwheel_action"},
    { 0, 0x02, u"actuator_closing"},
    { 0, 0x01, u"actuator_opening"},
    { 1, 0x80, u"power_on"},
    { 1, 0x40, u"selector_in_off_position"},
    { 1, 0x20, u"selector_in_remote_position"},
    { 1, 0x10, u"selector_in_local_position"},
    { 1, 0x08, u"torque_limiter_action_in_closing_dir"},
    { 1, 0x04, u"torque_limiter_action_in_open_dir"},
    { 1, 0x02, u"valve_closed"},
    { 1, 0x01, u"valve_open"},
    { 2, All,  u"running_torque"},
    { 3, 0x80, u"battery_low"},
    { 3, 0x40, u"closing_direction_of_rotation_discrepant"},
    { 3, 0x20, u"opening_direction_of_rotation_discrepant"},
    { 3, 0x10, u"overtravel"},
    { 3, 0x08, u"lost_phase"},
    { 3, 0x04, u"motor_thermal_relay_tripped"},
    { 3, 0x02, u"motor_locked_in_closing_dir"},
    { 3, 0x01, u"motor_locked_in_opening_dir"},
    { 4, 0x80, u"too_many_starts"},
    { 4, 0x40, u"twentyfourVolt_aux_lost"},
    { 4, 0x20, u"valve_jammed"},
    { 4, 0x10, u"indication_is_active_on_terminal_12"},
    { 4, 0x08, u"indication_is_active_on_terminal_11"},
    { 4, 0x04, u"indication_is_active_on_terminal_10"},
    { 4, 0x02, u"indication_is_active_on_terminal_9"},
    { 4, 0x01, u"indication_is_active_on_terminal_8"},
    { 5, All,  u"actuator_position_in_percent_of_opening"},
    { 6, All,  u"close_tight_max_torque_during_last_elec_actuation"},
    { 7, All,  u"open_breakout_max_torque"},
    { 8, All,  u"closing_max_torque"},
    { 9, All,  u"opening_max_torque"},
    {10, All,  u"starts_last_12_hours"},
    {12, All,  u"total_number_of_starts"},
    {16, All,  u"total_running_time"},
    {20, All,  u"partial_number_of_starts"},
    {24, All,  u"partial_running_time"},
    // Three spare bits once, and still asked for as such.
    {28, 0x80, Unasked(u"SIL_relay", u"empty")},
    {28, 0x40, Unasked(u"SIL_position")},
    {28, 0x20, Unasked(u"actuator_type")},
    {28, 0x10, u"hart_command_wired"},
    {28, 0x08, u"partial_stroke_fault"},
    {28, 0x04, u"partial_stroke_in_progress"},
    {28, 0x03, u"actuator_position_01percent_of_opening"},
    {29, All,  u"actuator_position_01percent_of_opening2"},
    {30, 0x80, u"empty"},
    {30, 0x40, u"change_in_adr_16_53"},
    {30, 0x20, u"lost_signal"},
    {30, 0x10, u"stop_mid_travel"},
    {30, 0x08, u"base_memory_fault"},
    {30, 0x04, u"activity_memory_fault"},
    {30, 0x02, u"configuration_memory_fault"},
    {30, 0x01, u"actuator_hunting"},
    {31, All,  u"analog_signal"},
};

inline constexpr Item ActuatorSettings[] = {
    // byte bits  value
    { 0, 0x80, u"empty"},
    { 0, 0x40, u"thermal_overload_by_passed_in_case_of_emergency_command_var"},
    { 0, 0x20, u"torque_limit_in_case_of_emergency_command_var"},
    { 0, 0x10, u"close_priority_var"},
    { 0, 0x08, u"open_priority_var"},
    { 0, 0x04, u"local_stop_in_remote_mode_var"},
    { 0, 0x02, u"timing_control_var"},
    { 0, 0x01, u"local_stop_inhibition_var"},
    { 1, 0xF0, u"set_up_for_auxiliary_command_2_var"},
    { 1, 0x0F, u"set_up_for_auxiliary_command_1_var"},
    { 2, 0xF0, u"empty"},
    { 2, 0x08, u"partial_stroke_start_position_var"},
    { 2, 0x07, u"fail_safe_position_in_case_of_loss_of_communication_var"},
    { 3, All,  u"Dead_Band"},
    { 4, All,  u"start_of_closing_temporized_zone_var"},
    { 5, All,  u"end_of_closing_temporized_zone_var"},
    { 6, All,  u"start_of_opening_temporized_zone_var"},
    { 7, All,  u"end_of_opening_temporized_zone_var"},
    { 8, All,  u"timer_open_direction_expected_var"},
    {10, All,  u"timer_close_direction_expected_var"},
    {12, All,  u"opening_time_without_timer"},
    {14, All,  u"user_password_var"},
    {17, All,  u"empty"},
    {18, All,  u"valve_tag_number_var"},
    {26, All,  u"open_breakout_torque_setting_var"},
    {27, All,  u"partial_stroke_travel_var"},
    {28, All,  u"close_tight_torque_setting_var"},
    {29, All,  u"empty"},
    {30, All,  u"opening_torque_setting_var"},
    {31, All,  u"empty"},
    {32, All,  u"closing_torque_setting_var"},
    {33, All,  u"empty"},
};

inline constexpr Item DataSheet[] = {
    // byte bits  value
    { 0, 0x80, u"empty"},
    { 0, 0x60, u"stroke_unit"},
    { 0, 0x18, u"closing_mode"},
    { 0, 0x04, u"motor_supply_type"},
    { 0, 0x03, u"operation_class"},
    { 1, All,  u"nut_thread"},
    { 2, All,  u"locked_motor_timing"},
    { 3, All,  u"reverse_delay_time"},
    { 4, All,  u"external_gear_ratio"},
    { 6, All,  u"stroke_measured_during_setup"},
    { 8, All,  u"software_version"},
    {14, All,  u"manufacture_date"},
    {26, All,  u"actuator_number"},
};

inline constexpr CommandRow ActuatorCommands[] = {
    // no picked  request reply             codes
    {159, ToRead, NoData, ActuatorState,    ActuatorCodes},
    {160, ToRead, NoData, ActuatorSettings, ActuatorCodes},
    {161, ToRead, NoData, DataSheet,        ActuatorCodes},
};

// clang-format on

}  // namespace Commands
