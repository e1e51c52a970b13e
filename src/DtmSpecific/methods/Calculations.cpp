// Values that follow from others. They change the memory only; nothing is sent, and no page is shown.
#include "DeviceModel/parameters/NumericParameter.h"
#include "DeviceModel/parameters/NumericValueWrapper.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "DtmSpecific/methods/ActuatorMethod.h"
#include "DtmSpecific/methods/Procedures.h"
#include "foundation/LanguageSupport.h"

namespace {

using Parameter = CActuatorMethod::Parameter;

uint32_t Get(const CActuatorMethod& method, Parameter parameter) {
    return method.At(parameter).GetValueWrapper()->GetUInt();
}

// What follows from the user's edits is there already, and belongs to them. Anything new isn't an edit.
void Set(const CActuatorMethod& method, Parameter parameter, double value) {
    auto& result = dynamic_cast<CNumericValueWrapper&>(*method.At(parameter).GetValueWrapper());
    if (result.GetDouble() == value) return;
    result.SetNumber(value);
    result.CopyWorkingToMain();
}

}  // namespace

// The position in tenths of a percent: ten bits in two values.
void Procedures::calc_position(CActuatorMethod& method) {
    const ValueScope scope(method.GetValues());
    const uint32_t high = Get(method, u"actuator_position_01percent_of_opening") & 0x03;
    const uint32_t low = Get(method, u"actuator_position_01percent_of_opening2");
    Set(method, u"actuator_position_01percent_of_opening_float", (high << 8 | low) / 10.0);
}

void Procedures::calc_input_analog_signal(CActuatorMethod& method) {
    constexpr float kMilliamperesPerStep = 0.078F;
    const ValueScope scope(method.GetValues());
    Set(method, u"analog_signal_float", Get(method, u"analog_signal") * double{kMilliamperesPerStep});
}

// The counters behind these three are shown as they are: there is nothing to calculate.
void Procedures::calc_reverse_delay_time(CActuatorMethod&) {}
void Procedures::calc_running_time(CActuatorMethod&) {}
void Procedures::calc_partial_running_time(CActuatorMethod&) {}

void Procedures::force_digit_bit(CActuatorMethod& method) {
    enum : uint8_t { kAnalog, kDigitalPosition, kDigitalCommands };
    const ValueScope scope(method.GetValues());
    const uint32_t position = Get(method, u"force_digital_position_input");
    const uint32_t commands = Get(method, u"Force_Digital_command");
    if (position > 1 || commands > 1) return;
    Set(method, u"Hart_control_mode", commands ? kDigitalCommands : position ? kDigitalPosition : kAnalog);
}

void Procedures::no_limit(CActuatorMethod& method) {
    const ValueScope scope(method.GetValues());
    const bool isUnlimited =
        Get(method, u"open_breakout_torque_setting_var") == uint32_t{CUInt8Parameter::kNoLimit};
    std::u16string unused;
    method.At(u"no_limit_ascii")
        .SetFromEngineeringValue(GetLanguageText(isUnlimited ? u"no_limit_1" : u"no_limit_2"), unused);
}
