// What the online and the offline user interface show, menu by menu.
#pragma once

#include "DtmSpecific/menus/MenuRow.h"

namespace Menus {

// clang-format off

inline constexpr Element DeviceInformation[] = {
    Shown(u"actuator_position_mA_var"),
    Shown(u"actuator_position_var"),
    Shown(u"actuator_present_position_var"),
    Shown(u"present_torque_var"),
};

// A bare string becomes an `Element` of kind `Parameter` through the consteval constructor, which
// turns the name into its catalogue id while compiling. The table therefore holds ids, and `text`
// stays empty. A name has to be spelled as the catalogue spells it, however odd it looks.
inline constexpr Element Identification[] = {
    u"polling_address",
    u"tag",
    u"longTag",
    u"message",
    u"descriptor",
    u"date",
    u"universal_revision",
    u"transmitter_revision",
    u"software_revision",
    u"hardware_revision",
};

// Written without `Shown`, these counters get the kind `Parameter`, unlike the rows of
// `DeviceInformation`, which are `ReadOnlyParameter`.
inline constexpr Element Activity[] = {
    u"total_number_of_starts",
    u"total_running_time",
    u"partial_number_of_starts",
    u"partial_running_time",
    u"starts_last_12_hours",
};

// The kind belongs to the row and not to the parameter: `present_torque_var` is a bar here and a
// read-only value in `DeviceInformation`. The four torque maxima come again in `TorqueOnline`, so
// renaming one means changing both tables.
inline constexpr Element Status[] = {
    Bar(u"actuator_position_in_percent_of_opening"),
    Bar(u"present_torque_var"),
    u"valve_open",
    u"valve_closed",
    u"selector_in_local_position",
    u"selector_in_remote_position",
    u"selector_in_off_position",
    u"actuator_opening",
    u"actuator_closing",
    u"actuator_receive_emmegency_command",
    u"torque_limiter_action_in_open_dir",
    u"torque_limiter_action_in_closing_dir",
    u"opening_max_torque",
    u"closing_max_torque",
    u"close_tight_max_torque_during_last_elec_actuation",
    u"open_breakout_max_torque",
    u"partial_stroke_in_progress",
    u"Hart_control_mode",
    u"actuator_type",
    u"handwheel_action",
    Shown(u"actuator_stopped"),
};

// An actuator shows one of the two, as its type is.
inline constexpr Element Alarms[] = {
    u"actuator_fault_signaling",
    u"lost_signal",
    u"position_sensor_fault",
    u"torque_sensor_fault",
    u"motor_locked_in_opening_dir",
    u"motor_locked_in_closing_dir",
    u"motor_thermal_relay_tripped",
    u"lost_phase",
    u"opening_direction_of_rotation_discrepant",
    u"closing_direction_of_rotation_discrepant",
    u"battery_low",
    u"valve_jammed",
    u"twentyfourVolt_aux_lost",
    u"too_many_starts",
    u"actuator_hunting",
    u"configuration_memory_fault",
    u"base_memory_fault",
    u"partial_stroke_fault",
    u"activity_memory_fault",
};
// Holds the 19 entries of `Alarms` and three more: `overtravel`, `SIL_position` and `SIL_relay`.
// The order differs too, as `closing_direction_of_rotation_discrepant` and `battery_low` come
// after `overtravel` here. An alarm that both types have must be entered in both tables.
inline constexpr Element SilAlarms[] = {
    u"actuator_fault_signaling",
    u"lost_signal",
    u"position_sensor_fault",
    u"torque_sensor_fault",
    u"motor_locked_in_opening_dir",
    u"motor_locked_in_closing_dir",
    u"motor_thermal_relay_tripped",
    u"lost_phase",
    u"opening_direction_of_rotation_discrepant",
    u"valve_jammed",
    u"twentyfourVolt_aux_lost",
    u"too_many_starts",
    u"actuator_hunting",
    u"configuration_memory_fault",
    u"base_memory_fault",
    u"partial_stroke_fault",
    u"activity_memory_fault",
    u"overtravel",
    u"closing_direction_of_rotation_discrepant",
    u"battery_low",
    u"SIL_position",
    u"SIL_relay",
};

// The same eight parameters as in `CommandsOffline`, but with `local_stop_in_remote_mode_var`
// ahead of `local_stop_inhibition_var`.
inline constexpr Element CommandsOnline[] = {
    u"set_up_for_auxiliary_command_1_var",
    u"set_up_for_auxiliary_command_2_var",
    u"local_stop_in_remote_mode_var",
    u"local_stop_inhibition_var",
    u"open_priority_var",
    u"close_priority_var",
    u"partial_stroke_travel_var",
    u"partial_stroke_start_position_var",
};
// Not interchangeable with `CommandsOnline`: the two local stop rows are in the opposite order, so
// sharing one table would move them in one of the trees.
inline constexpr Element CommandsOffline[] = {
    u"set_up_for_auxiliary_command_1_var",
    u"set_up_for_auxiliary_command_2_var",
    u"local_stop_inhibition_var",
    u"local_stop_in_remote_mode_var",
    u"open_priority_var",
    u"close_priority_var",
    u"partial_stroke_travel_var",
    u"partial_stroke_start_position_var",
};

// The first six rows are the settings, the same as offline. The caption then opens a block of four
// measured maxima. Its text is a language key and its `parameterId` stays 0, so code that walks
// the rows has to look at `kind` before it uses the id.
inline constexpr Element TorqueOnline[] = {
    u"opening_torque_setting_var",
    u"closing_torque_setting_var",
    u"close_tight_torque_setting_var",
    u"open_breakout_torque_setting_var",
    u"no_limit_ascii",
    u"closing_mode",
    Caption(u"measuredTorque_Label"),
    u"close_tight_max_torque_during_last_elec_actuation",
    u"open_breakout_max_torque",
    u"closing_max_torque",
    u"opening_max_torque",
};
// Ends where the online table begins its measured values, so it needs no caption either.
inline constexpr Element TorqueOffline[] = {
    u"opening_torque_setting_var",
    u"closing_torque_setting_var",
    u"close_tight_torque_setting_var",
    u"open_breakout_torque_setting_var",
    u"no_limit_ascii",
    u"closing_mode",
};

// Ten rows; the offline table has the same ones in the same order and `stroke_unit` besides.
inline constexpr Element DataSheetOnline[] = {
    u"valve_tag_number_var",
    u"actuator_number",
    u"user_password_var",
    u"operation_class",
    u"manufacture_date",
    u"motor_supply_type",
    u"external_gear_ratio",
    u"nut_thread",
    u"stroke_measured_during_setup",
    u"software_version",
};
// `stroke_unit` stands directly below the stroke it belongs to, ahead of `software_version`. A row
// added to one data sheet doesn't appear in the other by itself.
inline constexpr Element DataSheetOffline[] = {
    u"valve_tag_number_var",
    u"actuator_number",
    u"user_password_var",
    u"operation_class",
    u"manufacture_date",
    u"motor_supply_type",
    u"external_gear_ratio",
    u"nut_thread",
    u"stroke_measured_during_setup",
    u"stroke_unit",
    u"software_version",
};

// Both trees point to this one table, so a change here shows online and offline alike.
inline constexpr Element Positioner[] = {
    u"Dead_Band",
    u"fail_safe_position_in_case_of_loss_of_communication_var",
};

// Each caption heads the three rows below it, one block for opening and one for closing. Nothing
// but the order ties a row to its caption, so a row that is moved changes its block.
inline constexpr Element TimerOnline[] = {
    u"timing_control_var",
    u"opening_time_without_timer",
    Caption(u"timer_opening_direction_Label"),
    u"timer_open_direction_expected_var",
    u"start_of_opening_temporized_zone_var",
    u"end_of_opening_temporized_zone_var",
    Caption(u"timer_closing_direction_Label"),
    u"timer_close_direction_expected_var",
    u"start_of_closing_temporized_zone_var",
    u"end_of_closing_temporized_zone_var",
};
// Differs from `TimerOnline` in one row: `opening_time_without_timer` is wrapped in `Shown`, so it
// can't be entered offline, while online it is a plain parameter.
inline constexpr Element TimerOffline[] = {
    u"timing_control_var",
    Shown(u"opening_time_without_timer"),
    Caption(u"timer_opening_direction_Label"),
    u"timer_open_direction_expected_var",
    u"start_of_opening_temporized_zone_var",
    u"end_of_opening_temporized_zone_var",
    Caption(u"timer_closing_direction_Label"),
    u"timer_close_direction_expected_var",
    u"start_of_closing_temporized_zone_var",
    u"end_of_closing_temporized_zone_var",
};

// What acts on the actuator. What only calculates stays out, and so do the trims of device variables: this
// actuator refuses them.
inline constexpr Element StartedOnline[] = {
    Start(u"device_self_test"),
    Start(u"transmitter_loop_test"),
    Start(u"leave_fixed_current_mode"),
    Start(u"transmitter_dac_trim"),
    Start(u"zero_trim"),
    Start(u"applied_rerange"),
    Start(u"makeItSquawk"),
    Start(u"device_master_reset"),
};

// The parent of a row follows from order and depth: `identification` has depth 2 and so belongs to
// `device_info` right above it. Put behind `activity`, it would become a child of that. Ids
// needn't ascend: 1005012 stands between 1005005 and 1005006, to keep the two alarm menus
// together. Those two share a label, so `name` and `id` are what tells them apart. The root has no
// elements and takes the empty default.
inline constexpr Menu Online[] = {
    {1005000, 0, u"root_menu",                u"online_root_menu_Label"},
    {1005001, 1, u"device_info",              u"device_info_Label",              DeviceInformation},
    {1005002, 2, u"identification",           u"identification_Label",           Identification},
    {1005003, 1, u"activity",                 u"activity_Label",                 Activity},
    {1005004, 1, u"status",                   u"status_Label",                   Status},
    {1005005, 1, u"alarms",                   u"alarms_Label",                   Alarms},
    {1005012, 1, u"SIL alarms",               u"alarms_Label",                   SilAlarms},
    {1005006, 1, u"commands_configuration",   u"commands_configuration_Label",   CommandsOnline},
    {1005008, 1, u"torque_setting",           u"torque_setting_Label",           TorqueOnline},
    {1005009, 1, u"data_sheet",               u"data_sheet_Label",               DataSheetOnline},
    {1005010, 1, u"positioner_configuration", u"positioner_configuration_Label", Positioner},
    {1005011, 1, u"timer_configuration",      u"timer_configuration_Label",      TimerOnline},
    {1005013, 1, u"procedures",               u"procedures_Label",               StartedOnline},
};

// A menu that exists in both trees has the same `name` in each, and its id here is higher by 5000:
// `torque_setting` is 1005008 online and 1010008 offline. A new common menu should keep to that.
inline constexpr Menu Offline[] = {
    {1010000, 0, u"root_menu",                u"offline_root_menu_Label"},
    {1010006, 1, u"commands_configuration",   u"commands_configuration_Label",   CommandsOffline},
    {1010008, 1, u"torque_setting",           u"torque_setting_Label",           TorqueOffline},
    {1010009, 1, u"data_sheet",               u"data_sheet_Label",               DataSheetOffline},
    {1010010, 1, u"positioner_configuration", u"positioner_configuration_Label", Positioner},
    {1010011, 1, u"timer_configuration",      u"timer_configuration_Label",      TimerOffline},
};

// The second text goes in front of the menu names in look-ups, with its colon and blank: "Online
// menu: torque_setting" and "Offline menu: torque_setting" stay distinct though the rows are named
// alike. The spans own nothing; they refer to the constant arrays above, which last as long as the
// program.
inline constexpr Tree Trees[] = {
    {u"QX_Pravant_HART_OnlineUI.UICtrl",  u"Online menu: ",  Online},
    {u"QX_Pravant_HART_OfflineUI.UICtrl", u"Offline menu: ", Offline},
};

// clang-format on

}  // namespace Menus
