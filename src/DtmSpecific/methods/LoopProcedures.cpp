/*
 * Bodies of the procedures around the loop current, and of the one that makes the actuator squawk.
 * The loop test repeats until it is ended, and then one of two abort methods follows:
 * `leave_fixed_current_mode` if a current may be fixed, else `return_to_normal`. The bodies keep
 * no state between runs; what the endings need to know they ask of `CActuatorMethod`.
 */
#include "DeviceModel/methods/MethodVariables.h"
#include "DeviceModel/parameters/NumericValueWrapper.h"
#include "DeviceModel/parameters/ParameterFactory.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "DtmSpecific/methods/ActuatorMethod.h"
#include "DtmSpecific/methods/Procedures.h"

namespace {

// The command that fixes the current takes 0 mA for its release, and the user would look for it at the meter.
void EnterLevel(CActuatorMethod& method) {
    // The scope ends with the lambda, so no lock is held while a page waits for the user.
    const auto isZero = [&] {
        const ValueScope scope(method.GetValues());
        return method.At(u"loopCurrent").GetValueWrapper()->GetFloat() == 0;
    };
    for (;;) {
        method.Enter(u"loop_output", u"loopCurrent");
        if (!isZero()) return;
        method.Acknowledge(u"loop_output_zero");
    }
}

// Nobody shall look for an actuator that refuses.
void Squawk(CActuatorMethod& method, int16_t times) {
    // With 5 it sends five times, a second apart; with 0 or less it sends nothing.
    for (int16_t done = 0; done < times; ++done) {
        const uint8_t response = method.Send(72);
        if (response != CActuatorMethod::Done) return method.ShowResponse(72, response);
        method.Wait(1, u"squawk_in_process");
    }
}

}  // namespace

// Drives the loop current to levels that a meter can check.
void Procedures::transmitter_loop_test(CActuatorMethod& method) {
    constexpr uint8_t kTooHigh = 3;
    constexpr uint8_t kTooLow = 4;
    method.IgnoreAllStatus();
    method.Acknowledge(u"remove_loop_from_auto");
    // Stands in until a level is fixed; `FixEnteredCurrent` then exchanges it for the release.
    // Cancelling the page above ends the test without either.
    method.AddAbort(ReturnToNormal);

    for (;;) {
        uint8_t response = 0;
        switch (method.Ask(u"choose_analog_output_level", u"choices_4_20_other_end")) {
            case 0:
                response = method.FixCurrent(4);
                break;
            case 1:
                response = method.FixCurrent(20);
                break;
            case 2:
                EnterLevel(method);
                response = method.FixEnteredCurrent();
                break;
            default:
                // Doesn't return, so below the switch `response` comes from an actual attempt.
                method.Abort();
        }
        if (response == CActuatorMethod::Done) {
            method.Acknowledge(u"fld_dev_otpt_fixed", {CActuatorMethod::Parameter(u"loopCurrent")});
        } else {
            method.ShowResponse(40, response);
            // A level out of range leads back to the choice; after another code the test ends.
            if (response != kTooHigh && response != kTooLow) method.GiveUp();
        }
    }
}

void Procedures::leave_fixed_current_mode(CActuatorMethod& method) {
    method.IgnoreAllStatus();
    for (;;) {
        // Ends when the release succeeds, or when the user cancels the page of `TellNotReleased`,
        // which throws.
        method.Announce(3, u"return_fld_dev_to_orig_otpt");
        const std::u16string reason = method.ReleaseCurrent();
        if (reason.empty()) break;
        method.TellNotReleased(reason);
    }
    method.TellOutcome(u"loop_may_be_returned_to_auto");
}

// Its own run has fixed no loop current. An earlier one may have, which was interrupted, or somebody else.
void Procedures::return_to_normal(CActuatorMethod& method) {
    // Comes first, so an actuator that may still be working isn't asked about its current.
    if (method.MayBeAtWork()) return method.TellOutcome(u"maybe_still_at_work");
    const std::optional<bool> isFixed = method.HasFixedCurrent();
    // The order matters: not knowing outranks a fixed current, and that outranks a fault. The loop
    // is declared ready for automatic control when none of them applies.
    method.TellOutcome(!isFixed                 ? u"check_before_auto"
                       : *isFixed               ? u"release_before_auto"
                       : method.HasFoundFault() ? u"fault_before_auto"
                                                : u"loop_may_be_returned_to_auto");
}

void Procedures::warning_message(CActuatorMethod& method) {
    method.Acknowledge(u"remove_from_auto_befor_send");
}

// Makes the actuator draw attention to itself.
void Procedures::makeItSquawk(CActuatorMethod& method) {
    // Created among the local variables because `Enter` passes on its name, not the object.
    auto& count = dynamic_cast<CInt16Parameter&>(*CParameterFactory(method.GetLocalVariables(), nullptr)
                                                      .CreateNumericParameter(0, u"count", DataType::Int16));
    // Set once, outside the loop: a count changed to 8 holds for later rounds too.
    count.SetValue(5);
    for (;;) {
        switch (method.Ask(u"begin_squawk", u"choices_number_squawk_exit")) {
            case 0:
                method.Enter(u"change_number_of_squawks", count);
                break;
            case 1:
                Squawk(method, count.GetValue());
                break;
            case 2:
                return;
        }
    }
}
