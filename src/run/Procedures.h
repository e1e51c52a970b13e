// The actuator's procedures that somebody may start, and the keys of what the DTM says about them.
#pragma once

// Lists the procedures that can be started by name and the keys of their texts. RunMethod accepts
// only a name that equals one in kProcedures, including its case, and passes it on unchanged to
// start the method. PrintMethods prints the rows in their order and looks up label and help
// through Program::GetText, so these two hold keys and not the words a reader sees. The keys can't
// be derived from the name: "makeItSquawk" has "squawk" and "squawk_field_device_help". A further
// procedure needs a row with all three.
struct ProcedureRow {
    const char16_t* name;
    const char16_t* label;
    const char16_t* help;
};

// clang-format off
inline constexpr ProcedureRow kProcedures[] = {
    {u"force_digit_bit",            u"force_digit_bit_Label",           u"force_digit_bit_Help"},
    {u"no_limit",                   u"no_limit_Label",                  u"no_limit_Help"},
    {u"calc_position",              u"calc_position_Label",             u"calc_position_Help"},
    {u"calc_input_analog_signal",   u"calc_input_analog_signal_Label",  u"calc_input_analog_signal_Help"},
    {u"calc_reverse_delay_time",    u"calc_reverse_delay_time_Label",   u"calc_reverse_delay_time_Help"},
    {u"calc_running_time",          u"calc_running_time_Label",         u"calc_running_time_Help"},
    {u"calc_partial_running_time",  u"calc_partial_running_time_Label", u"calc_partial_running_time_Help"},
    {u"applied_rerange",            u"apply_values",                    u"applied_values_help"},
    {u"zero_trim",                  u"zero_trim",                       u"zero_trim_help"},
    {u"device_self_test",           u"selftest",                        u"selftest_help"},
    {u"device_master_reset",        u"device_reset",                    u"device_reset_help"},
    {u"transmitter_loop_test",      u"loop_test",                       u"loop_test_help"},
    {u"leave_fixed_current_mode",   u"leaving_fixed_current_mode",      u"leaving_fixed_current_mode_help_2"},
    {u"transmitter_dac_trim",       u"DAC_trim",                        u"digital_to_analog_trim_help"},
    {u"makeItSquawk",               u"squawk",                          u"squawk_field_device_help"},
    {u"device_variable_trim",       u"device_variable_trim",            u"device_variable_trim_help"},
    {u"device_variable_trim_reset", u"device_variable_trim_reset",      u"device_variable_trim_reset_help"},
};
// clang-format on
