// All device methods of the actuator. The user interfaces know them by their names. To add a procedure:
//
//   1. Write its body beside those that it resembles, in the words of ActuatorMethod.h, and declare it in
//      Procedures.h. It first asks for the control loop to be set to manual and adds ReturnToNormal.
//   2. Whatever it begins in the actuator has to end with it, however that comes about: before the command
//      goes out, add an abort method that undoes it. LoopProcedures.cpp shows how.
//   3. Give it a row at the end of this table, with the next id, and write its texts into
//      data/NLS/Language.xml.
//   4. Commands that carry data need a row in commands/HartCommands.h, which also lists what the actuator may
//      answer. Teach the simulated actuator the same (src/frame/SimulatedActuator.cpp).
//   5. Let people start it: StartedOnline in menus/ActuatorMenus.h has the buttons of the page "Procedures",
//      src/run/Procedures.h the list of `./run --method`, and data/help tells what to have at hand.
//   6. Hold its conversation in tests/run/MethodsTest.cpp, which then also cancels it at every moment.
#pragma once

#include "DtmSpecific/methods/ActuatorMethod.h"
#include "DtmSpecific/methods/Procedures.h"

namespace Procedures {

struct MethodRow {
    int32_t id;
    const char16_t* name;
    CActuatorMethod::Body body;
    const char16_t* label;
    const char16_t* help = u"";
    bool showsStartScreen = true;
};

// clang-format off
inline constexpr MethodRow Methods[] = {
    {20000, u"force_digit_bit",            force_digit_bit,            u"force_digit_bit_Label",           u"force_digit_bit_Help", false},
    {20001, u"no_limit",                   no_limit,                   u"no_limit_Label",                  u"no_limit_Help"},
    {20002, u"calc_position",              calc_position,              u"calc_position_Label",             u"calc_position_Help"},
    {20003, u"calc_input_analog_signal",   calc_input_analog_signal,   u"calc_input_analog_signal_Label",  u"calc_input_analog_signal_Help"},
    {20004, u"calc_reverse_delay_time",    calc_reverse_delay_time,    u"calc_reverse_delay_time_Label",   u"calc_reverse_delay_time_Help"},
    {20005, u"calc_running_time",          calc_running_time,          u"calc_running_time_Label",         u"calc_running_time_Help"},
    {20006, u"calc_partial_running_time",  calc_partial_running_time,  u"calc_partial_running_time_Label", u"calc_partial_running_time_Help"},
    {20007, u"applied_rerange",            applied_rerange,            u"apply_values",                    u"applied_values_help"},
    {20008, u"zero_trim",                  zero_trim,                  u"zero_trim",                       u"zero_trim_help"},
    {20009, u"return_to_normal",           return_to_normal,           u"aborting_return_to_normal"},
    {20010, u"warning_message",            warning_message,            u"set_loop_to_manual",              u""},
    {20011, u"device_self_test",           device_self_test,           u"selftest",                        u"selftest_help"},
    {20012, u"device_master_reset",        device_master_reset,        u"device_reset",                    u"device_reset_help"},
    {20013, u"transmitter_loop_test",      transmitter_loop_test,      u"loop_test",                       u"loop_test_help"},
    {20014, u"leave_fixed_current_mode",   leave_fixed_current_mode,   u"leaving_fixed_current_mode",      u"leaving_fixed_current_mode_help_2"},
    {20015, u"transmitter_dac_trim",       transmitter_dac_trim,       u"DAC_trim",                        u"digital_to_analog_trim_help"},
    {20016, u"makeItSquawk",               makeItSquawk,               u"squawk",                          u"squawk_field_device_help"},
    {20017, u"device_variable_trim",       device_variable_trim,       u"device_variable_trim",            u"device_variable_trim_help"},
    {20018, u"trim_warning",               trim_warning,               u"trim_warning",                    u""},
    {20019, u"device_variable_trim_reset", device_variable_trim_reset, u"device_variable_trim_reset",      u"device_variable_trim_reset_help"},
};
// clang-format on

}  // namespace Procedures
