/*
 * Guides the user through setting the range, the zero and the output current of the actuator, and
 * through the trim of its variables. Each procedure that sends something first has the loop taken
 * out of automatic and adds ReturnToNormal, and then ends through Abort or GiveUp, even after
 * success. Remarks set on the way keep track of whether a change was taken, so their order
 * relative to the commands matters.
 */
#include <cmath>
#include <optional>

#include "DeviceModel/parameters/NumericValueWrapper.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "DtmSpecific/methods/ActuatorMethod.h"
#include "DtmSpecific/methods/Procedures.h"

namespace {

using Parameter = CActuatorMethod::Parameter;
constexpr uint8_t kDone = CActuatorMethod::Done;
// Ask returns the position of the chosen option, and yes comes first in "yes_no".
constexpr int32_t kYes = 0;

// Response codes
constexpr uint8_t kMeterReadingTooHigh = 3;
constexpr uint8_t kMeterReadingTooLow = 4;
constexpr uint8_t kAppliedValueTooHigh = 9;
constexpr uint8_t kAppliedValueTooLow = 10;
constexpr uint8_t kInvalidVariable = 17;
constexpr uint8_t kVariableWithoutTrim = 19;

// Sends nothing itself: the position is as old as the last reading, so SetRangeValue sends command
// 1 right before.
float ReadPosition(const CActuatorMethod& method) {
    const ValueScope scope(method.GetValues());
    return method.At(u"actuator_position_var").GetValueWrapper()->GetFloat();
}

// The last page tells that the actuator has taken it. What it refuses changes nothing about that.
uint8_t SendNewValue(CActuatorMethod& method, int32_t command, std::u16string_view taken) {
    // The remark from the callback stays unless the response is Done, which replaces it with the
    // text in `taken`.
    const uint8_t response = method.Send(command, [&] { method.SetRemark(u"change_not_confirmed"); });
    if (response == kDone) method.SetRemark(taken);
    return response;
}

// The present position becomes the end of the range that the command sets. The valve may have moved since the
// user has agreed to it.
void SetRangeValue(CActuatorMethod& method, std::u16string_view instruction, std::u16string_view options,
                   int32_t command) {
    // The order has to match that of the options in both texts that applied_rerange passes.
    enum { kSet, kReadAgain, kLeave };
    constexpr float kSamePosition = 1;  // percent, as measured values waver
    method.Acknowledge(instruction);
    // Agreeing doesn't send the command yet. It stores the position and goes round once more, so
    // that a fresh reading can be compared. Agreed at 50.0 and now at 50.6, the range is set; at
    // 52.0 the user is asked again, with the page that says the valve has moved.
    for (std::optional<float> agreed;;) {
        const uint8_t response = method.Send(1);
        if (response != kDone)
            return method.ShowResponse(1, response);  // the page would show an old position
        const float position = ReadPosition(method);
        if (agreed && std::abs(position - *agreed) < kSamePosition) break;
        const int32_t action =
            method.Ask(agreed ? u"valve_has_moved" : u"current_applied_process_val", options,
                       {Parameter(u"actuator_position_var"), Parameter(u"ActuatorUnits")});
        if (action == kLeave) return;
        // Reading again also forgets an earlier agreement, so the next page is the ordinary
        // question and the command can't go out without a new yes.
        agreed = action == kSet ? std::optional(position) : std::nullopt;
    }
    const uint8_t response = SendNewValue(method, command, u"range_set");
    if (response != kDone) method.ShowResponse(command, response);
    method.ReadSilently(15);
}

// Until the meter in the loop shows what the actuator believes to put out.
void TrimOutput(CActuatorMethod& method, std::u16string_view announcement, float level, int32_t command) {
    method.Acknowledge(announcement);
    const uint8_t response = method.FixCurrent(level);
    if (response != kDone) {
        method.ShowResponse(40, response);
        method.GiveUp();
    }
    for (bool isTrimmed = false; !isTrimmed;) {
        method.Enter(u"enter_meter_value", u"loopCurrent");
        const uint8_t trimmed = method.Send(command, [&] { method.SetRemark(u"trim_not_confirmed"); });
        // The user's reading was entered into the same parameter that the question shows. With
        // 4.02 entered at the 4 mA step, it has to be 4 again before the user compares it with the
        // meter.
        method.GetLibrary().AssignValue(Parameter(u"loopCurrent"), level);
        if (trimmed == kDone) {
            isTrimmed =
                method.Ask(u"fld_dev_otpt_equal_ref_meter", u"yes_no", {Parameter(u"loopCurrent")}) == kYes;
            continue;
        }
        method.ShowResponse(command, trimmed);
        // A reading that is too high or too low can be entered anew; other refusals end the
        // procedure.
        if (trimmed != kMeterReadingTooHigh && trimmed != kMeterReadingTooLow) method.GiveUp();
    }
    // The user has just confirmed the output at the meter, so a remark from an earlier round no
    // longer holds.
    method.SetRemark({});
}

}  // namespace

void Procedures::applied_rerange(CActuatorMethod& method) {
    method.IgnoreAllStatus();
    method.Acknowledge(u"remove_loop_from_auto");
    method.AddAbort(ReturnToNormal);
    // Both ends can be set in any order and repeatedly, also after a refusal. Abort is the only
    // way out of this loop.
    for (;;) {
        switch (method.Ask(u"set_the", u"choice_4_20_exit")) {
            case 0:
                SetRangeValue(method, u"apply_new_4ma_input", u"set_4ma_read_new_leave", 37);
                break;
            case 1:
                SetRangeValue(method, u"apply_new_20ma_input", u"set_20ma_read_new_leave", 36);
                break;
            default:
                method.Abort();
        }
    }
}

void Procedures::zero_trim(CActuatorMethod& method) {
    method.GetMasks().IgnoreAllResponseCodes();
    method.Acknowledge(u"remove_loop_from_auto");
    method.AddAbort(ReturnToNormal);
    // Set before the first page that can be cancelled from here on, so that an early end tells
    // that the zero is unchanged. SendNewValue replaces it on success.
    method.SetRemark(u"zero_not_set");
    method.Acknowledge(u"this_will_affect_snsr_cal");
    do {
        method.Acknowledge(u"apply_0_input_to_snsr");
        method.Wait(3, u"snsr_input_stabilizing");
        const uint8_t response = SendNewValue(method, 43, u"snsr_zero_succeeded");
        if (response == kDone) {
            method.Wait(3, u"snsr_zero_succeeded");
            // Abort must not come back here, or the success would be shown as a refusal below.
            method.Abort();
        }
        method.ShowResponse(43, response);
        if (response != kAppliedValueTooHigh && response != kAppliedValueTooLow) method.GiveUp();
    } while (method.Ask(u"zero_the_input_and_try_again", u"yes_no") == kYes);
    method.Abort();
}

void Procedures::transmitter_dac_trim(CActuatorMethod& method) {
    method.IgnoreAllStatus();
    method.Acknowledge(u"remove_loop_from_auto");
    method.AddAbort(ReturnToNormal);
    method.Acknowledge(u"connect_reference_meter");
    TrimOutput(method, u"setting_fld_dev_4_ma", 4, 45);
    TrimOutput(method, u"setting_fld_dev_20_ma", 20, 46);
    method.Abort();
}

// The variables of this actuator can't be trimmed: it refuses, and says so.
void Procedures::device_variable_trim(CActuatorMethod& method) {
    method.IgnoreAllStatus();
    method.Acknowledge(u"remove_loop_from_auto");
    method.AddAbort(ReturnToNormal);
    method.Acknowledge(u"this_will_affect_snsr_cal");
    method.Acknowledge(u"connect_reference_meter_trim_dv");
    uint8_t response = 0;
    do {
        method.Enter(u"select_fld_dev_var_snsr_trim", u"device_variable_trim_code");
        response = method.Send(81);
        if (response != kDone) method.ShowResponse(81, response);
    } while (response == kInvalidVariable || response == kVariableWithoutTrim);
    method.GiveUp();
}

void Procedures::device_variable_trim_reset(CActuatorMethod& method) {
    method.IgnoreAllStatus();
    method.Acknowledge(u"remove_loop_from_auto");
    method.AddAbort(ReturnToNormal);
    method.Acknowledge(u"this_will_affect_snsr_cal");
    method.Enter(u"select_fld_dev_var_snsr_trim", u"device_variable_trim_code");
    const uint8_t response = method.Send(80);
    if (response != kDone) method.ShowResponse(80, response);
    method.GiveUp();
}

void Procedures::trim_warning(CActuatorMethod& method) {
    method.Acknowledge(u"trim_not_complete");
}
