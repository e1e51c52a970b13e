#include "DtmSpecific/Updaters.h"

#include <utility>

#include "DeviceModel/layout/IMenuBuilder.h"
#include "DeviceModel/parameters/EnumParameter.h"
#include "DeviceModel/parameters/IVirtualMemory.h"
#include "DeviceModel/parameters/NumericParameter.h"
#include "DtmSpecific/ParameterCatalogue.h"

namespace {

using Catalogue::ParameterId;

constexpr ParameterId ForceDigitalPositionInput = u"force_digital_position_input";
constexpr ParameterId ForceDigitalCommand = u"Force_Digital_command";
constexpr ParameterId HartControlMode = u"Hart_control_mode";
constexpr ParameterId AuxiliaryFunction1 = u"set_up_for_auxiliary_command_1_var";
constexpr ParameterId AuxiliaryFunction2 = u"set_up_for_auxiliary_command_2_var";
constexpr ParameterId TimingControl = u"timing_control_var";
constexpr ParameterId BreakoutTorque = u"open_breakout_torque_setting_var";
constexpr ParameterId NoTorqueLimit = u"no_limit_ascii";
constexpr ParameterId Overtravel = u"overtravel";
constexpr ParameterId OpeningRotationFault = u"opening_direction_of_rotation_discrepant";
constexpr ParameterId ClosingRotationFault = u"closing_direction_of_rotation_discrepant";
constexpr ParameterId BatteryLow = u"battery_low";
constexpr ParameterId ActuatorOpening = u"actuator_opening";
constexpr ParameterId ActuatorClosing = u"actuator_closing";
constexpr ParameterId ActuatorType = u"actuator_type";
constexpr ParameterId ActuatorStopped = u"actuator_stopped";

enum MenuId : int32_t {
    AlarmMenu = 1005005,
    SilAlarmMenu = 1005012,
};

class CUpdater : public CUpdaterBase {
  public:
    CUpdater(IVirtualMemory& memory, IOperations* operations) : CUpdaterBase(memory, operations, nullptr) {}

  protected:
    template <class Parameter = CPrimitiveParameter>
    Parameter& At(int32_t id) const {
        return dynamic_cast<Parameter&>(*GetMemory().GetPrimitiveParameter(id));
    }
    uint32_t Get(int32_t id) const { return At(id).GetValueWrapper()->GetUInt(); }
    void Set(int32_t id, uint32_t value) const { At(id).GetValueWrapper()->SetUInt(value); }
};

// Stopped is what neither opens nor closes. Whoever doesn't know the one or the other doesn't know that
// either.
class CUpdater_actuator_opening final : public CUpdater {
  public:
    using CUpdater::CUpdater;
    void OnValueChanged() override { Update(); }
    void OnRawValueSet() override { Update(); }

  private:
    void Update() const {
        Set(ActuatorStopped, Get(ActuatorOpening) == 0 && Get(ActuatorClosing) == 0);
        const bool isKnown = At(ActuatorOpening).IsValid() && At(ActuatorClosing).IsValid();
        CPrimitiveParameter& stopped = At(ActuatorStopped);
        if (stopped.IsValid() == isKnown) return;
        stopped.SetValid(isKnown);
        GetMemory().Notify(ControlNotification::ReceivedFromDevice, ActuatorStopped);
    }
};
using CUpdater_actuator_closing = CUpdater_actuator_opening;

// Control over HART: 0 off, 1 by the position, 2 by commands.
class CUpdater_force_digit_bit final : public CUpdater {
  public:
    using CUpdater::CUpdater;
    void OnValueChanged() override {
        const uint32_t position = Get(ForceDigitalPositionInput);
        const uint32_t command = Get(ForceDigitalCommand);
        if (position <= 1 && command <= 1) Set(HartControlMode, command == 1 ? 2 : position);
        // No command reads them, and the actuator may do what others have told it.
        At(HartControlMode).SetVisible(position != 0 || command != 0);
    }
    void OnRawValueSet() override {}
};

// The breakout torque and its "no limit" tick box follow each other: the one's change runs the other's
// updater, which then finds itself running and leaves it at that.
class CTorqueLimitUpdater : public CUpdater {
  public:
    using CUpdater::CUpdater;

  protected:
    template <class Body>
    void RunOnce(Body&& body) {
        if (isRunning_) return;
        struct Run {
            explicit Run(bool& running) : isRunning(running) { isRunning = true; }
            ~Run() { isRunning = false; }
            bool& isRunning;
        } run(isRunning_);
        body();
    }

  private:
    bool isRunning_ = false;
};

class CUpdater_Open_Breakout_Setting final : public CTorqueLimitUpdater {
  public:
    using CTorqueLimitUpdater::CTorqueLimitUpdater;
    void OnValueChanged() override { Update(); }
    void OnRawValueSet() override {
        auto& torque = At<CUInt8Parameter>(BreakoutTorque);
        torque.SaveRestoreValue(torque.GetValue());
        Update();
    }

  private:
    void Update() {
        RunOnce([this] { Set(NoTorqueLimit, At<CUInt8Parameter>(BreakoutTorque).HasNoLimit()); });
        const bool isKnown = At(BreakoutTorque).IsValid();
        if (std::exchange(wasKnown_, isKnown) != isKnown)
            GetMemory().Notify(ControlNotification::ReceivedFromDevice, NoTorqueLimit);
    }

    bool wasKnown_ = true;
};

class CUpdater_No_Limit_Checkbox final : public CTorqueLimitUpdater {
  public:
    using CTorqueLimitUpdater::CTorqueLimitUpdater;
    void OnValueChanged() override { ApplyCheckbox(true); }
    void OnRawValueSet() override { ApplyCheckbox(false); }

  private:
    void ApplyCheckbox(bool restore) {
        RunOnce([&] {
            auto& torque = At<CUInt8Parameter>(BreakoutTorque);
            if (Get(NoTorqueLimit) != 0) {
                torque.SaveRestoreValue(torque.GetValue());  // the user may have entered it
                torque.SetHandling(Handling::Read);
                Set(BreakoutTorque, CUInt8Parameter::kNoLimit);
                return;
            }
            torque.SetHandling(Handling::ReadWrite);
            // All updaters run again whenever a data set was loaded or restored. Only a box that was really
            // just cleared leaves the torque without a value of its own.
            if (!restore || !torque.HasNoLimit()) return;
            if (const uint8_t last = torque.GetRestoreValue())
                Set(BreakoutTorque, last);
            else
                torque.ApplyDefaultValue();
        });
    }
};

// An actuator with SIL functions reports other alarms in four places, has its own alarm menu and lacks the
// travel timer and some auxiliary functions.
class CUpdater_actuator_type final : public CUpdater {
  public:
    using CUpdater::CUpdater;
    void OnValueChanged() override { Update(); }
    void OnRawValueSet() override { Update(); }

  private:
    struct Alarm {
        ParameterId id;
        const char16_t* label;
        const char16_t* silLabel;
    };
    static constexpr Alarm Alarms[] = {
        {OpeningRotationFault, u"opening_direction_of_rotation_discrepant_Label",
         u"direction_of_rotation_discrepant_Label"},
        {Overtravel, u"overtravel_Label", u"SIL_4_20mA_output_signal_fault_Label"},
        {ClosingRotationFault, u"closing_direction_of_rotation_discrepant_Label",
         u"SIL_ESD_Command_fault_Label"},
        {BatteryLow, u"battery_low_Label", u"Emergency_supply_fault_Label"},
    };

    void Update() const {
        const uint32_t type = Get(ActuatorType);
        const bool isPlain = type == 0;
        if (type <= 1) {
            for (const Alarm& alarm : Alarms)
                At(alarm.id).SetLabel(isPlain ? alarm.label : alarm.silLabel);
            ShowMenu(AlarmMenu, isPlain);
            ShowMenu(SilAlarmMenu, !isPlain);
        }
        for (const int32_t id : {AuxiliaryFunction1, AuxiliaryFunction2})
            Offer(id, isPlain ? Catalogue::AuxiliaryFunctions : Catalogue::AuxiliaryFunctionsWithSil);
        At(TimingControl).SetVisible(isPlain);
    }

    // The data set may come from an actuator of the other type than the one whose alarms are shown.
    void ShowMenu(MenuId id, bool isVisible) const {
        if (!GetMenuBuilder() || !GetMemory().IsOnline()) return;
        if (IMenuItem* menu = GetMenuBuilder()->GetMenuItem(id)) menu->SetVisible(isVisible);
    }

    // A function that is selected stays selected, offered or not.
    void Offer(int32_t id, const Catalogue::Values& functions) const {
        auto& parameter = At<CEnumParameter>(id);
        if (std::ranges::equal(parameter.GetEntries(), functions.entries, {}, &CPossibleEnumValue::value,
                               &Catalogue::Entry::value))
            return;
        parameter.ClearEntries();
        AddEntries(parameter, functions);
    }
};

template <class Updater>
void Add(IVirtualMemory& memory, int32_t id, IOperations* operations) {
    memory.GetPrimitiveParameter(id)->AddAction(std::make_unique<Updater>(memory, operations));
}

}  // namespace

void AddUpdaters(IVirtualMemory& memory, IOperations* operations) {
    Add<CUpdater_force_digit_bit>(memory, ForceDigitalPositionInput, operations);
    Add<CUpdater_force_digit_bit>(memory, ForceDigitalCommand, operations);
    Add<CUpdater_Open_Breakout_Setting>(memory, BreakoutTorque, operations);
    Add<CUpdater_No_Limit_Checkbox>(memory, NoTorqueLimit, operations);
    Add<CUpdater_actuator_opening>(memory, ActuatorOpening, operations);
    Add<CUpdater_actuator_closing>(memory, ActuatorClosing, operations);
    Add<CUpdater_actuator_type>(memory, ActuatorType, operations);
}
