// The bodies of the actuator's device methods, by the names that everybody calls them by.
#pragma once

#include <cstdint>

class CActuatorMethod;

namespace Procedures {

using Procedure = void(CActuatorMethod& method);

// Those that others run when they end early.
inline constexpr int32_t ReturnToNormal = 20009;
inline constexpr int32_t LeaveFixedCurrentMode = 20014;

// In LoopProcedures.cpp
Procedure transmitter_loop_test, leave_fixed_current_mode, return_to_normal, warning_message, makeItSquawk;
// In TrimProcedures.cpp
Procedure applied_rerange, zero_trim, transmitter_dac_trim, device_variable_trim, device_variable_trim_reset,
    trim_warning;
// In TestProcedures.cpp
Procedure device_self_test, device_master_reset;
// In Calculations.cpp
Procedure force_digit_bit, no_limit, calc_position, calc_input_analog_signal, calc_reverse_delay_time,
    calc_running_time, calc_partial_running_time;

}  // namespace Procedures
