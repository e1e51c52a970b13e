// A valve actuator as it looks from the HART line: command number and data bytes in, reply out, with a state
// of its own that settings, time and whoever turns the valve change. Any thread may use it.
//
//     SimulatedActuator actuator;
//     actuator.Execute(152, {'1', '2', '3'});   // sets the password; command 160 reads it back from now on
//     actuator.Open();                          // no command moves the valve; time does it, by the clock
//     actuator.SetAlarm(Alarm::ValveJammed, true);   // command 159 reports it from now on
//     actuator.Misbehave({.command = 160, .times = 2, .responseCode = ResponseCode::Busy});
//     actuator.Misbehave({.losesConnection = true});   // as soon as the first one is used up
//     actuator.Behave();
#pragma once

#include <deque>
#include <limits>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <vector>

#include "frame/SimulatedDevice.h"
#include "platform/threads/Clock.h"

namespace ResponseCode {
inline constexpr uint8_t InvalidSelection = 2;
inline constexpr uint8_t TooLarge = 3;
inline constexpr uint8_t TooSmall = 4;
inline constexpr uint8_t TooFewBytes = 5;
inline constexpr uint8_t WriteProtected = 7;
inline constexpr uint8_t UpdateFailure = 8;     // a warning
inline constexpr uint8_t UpdateInProgress = 8;  // of command 48, a warning too
inline constexpr uint8_t WrongChangeCounter = 9;
inline constexpr uint8_t PositionTooHigh = 9;  // for what it should become
inline constexpr uint8_t PositionTooLow = 10;
inline constexpr uint8_t CurrentNotFixed = 9;  // at the level that is trimmed
inline constexpr uint8_t Busy = 32;
inline constexpr uint8_t NotImplemented = 64;
}  // namespace ResponseCode

namespace DeviceStatus {
inline constexpr uint8_t Malfunction = 0x80;
inline constexpr uint8_t ConfigurationChanged = 0x40;
inline constexpr uint8_t MoreStatusAvailable = 0x10;
inline constexpr uint8_t LoopCurrentFixed = 0x08;
}  // namespace DeviceStatus

// What goes wrong with an exchange. Whatever isn't named stays as it should be.
struct Misbehaviour {
    static constexpr int kAlways = std::numeric_limits<int>::max();

    std::optional<uint8_t> command = {};  // none: all of them
    int times = kAlways;

    std::optional<uint8_t> responseCode = {};  // an error means that the command isn't carried out either
    std::optional<uint8_t> communicationStatus = {};  // the request arrived garbled
    uint8_t deviceStatus = 0;                         // bits that are set besides
    std::optional<uint8_t> answersAs = {};            // another command's number

    std::optional<wire::Bytes> data = {};  // in place of the reply's own
    int extraBytes = 0;                    // below zero: the last ones are missing
    bool losesHalfByte = false;            // of the last one

    uint32_t delay = 0;  // in milliseconds
    bool isSilent = false;
    bool losesConnection = false;
};

enum class Alarm { MotorOverheated, ValveJammed, PhaseMissing, BatteryLow };

class SimulatedActuator final : public SimulatedDevice {
  public:
    explicit SimulatedActuator(uint8_t pollingAddress = 0, const Clock& clock = SystemClock());

    Reply Execute(uint8_t command, const wire::Bytes& data = {}) override;
    std::vector<uint8_t> TakeCommands();  // the numbers of all that have come since the last time
    uint8_t GetPollingAddress() const override;

    void Open() { Move(Direction::Opening); }
    void Close() { Move(Direction::Closing); }
    void Stop() { Move(Direction::None); }
    void TurnTo(double position);             // by the handwheel: at once
    void SetPollingAddress(uint8_t address);  // at its own panel
    double GetPosition();                     // in percent of opening
    void SetAlarm(Alarm alarm, bool on);      // all but a low battery keep the motor off
    void LetValuesWander(bool on);            // measured values then waver a little, as real ones do

    // A meter in the loop: the current that flows, in mA. The replies tell what the actuator believes in,
    // which is a little off until it has been trimmed.
    double ReadMeter();
    uint32_t GetSquawkCount() const;
    void Break(uint8_t faults);  // a self test finds them: bits of the first byte that command 48 reads

    // Several wait in a row: for each command the first one counts that isn't used up.
    void Misbehave(const Misbehaviour& misbehaviour);
    void Behave();

  private:
    enum class Direction { None, Opening, Closing };
    struct Setting;
    static const Setting kSettings[];

    void Move(Direction direction);
    void Advance();
    void Travel(uint32_t milliseconds);
    bool CanRun() const;
    Misbehaviour TakeMisbehaviour(uint8_t command);

    Reply CarryOut(uint8_t command, const wire::Bytes& data);
    Reply Write(const Setting& setting, const wire::Bytes& data);
    void NoteChange();
    Reply ResetConfigurationChanged(const wire::Bytes& data);
    Reply FixLoopCurrent(const wire::Bytes& data);
    Reply TrimLoopCurrent(double level, double& flowing, const wire::Bytes& data);
    Reply SetRange(double lower, double upper, uint8_t refusal);
    Reply SetZero();
    Reply ReadStatus();
    wire::Bytes ReadPrimaryVariable() const;
    wire::Bytes ReadLoopCurrent() const;
    wire::Bytes ReadDynamicVariables() const;
    wire::Bytes ReadActuatorStatus() const;

    double MeasuredPosition() const;
    double MeasuredTorque() const;
    double PercentOfRange() const;
    double PositionAsCurrent() const;  // in mA
    double LoopCurrent() const;
    double Waver(double swing) const;

    const Clock& clock_;
    mutable std::mutex lock_;  // over everything below

    std::map<uint8_t, wire::Bytes> memory_;  // by the command that reads it: the data of its reply
    uint8_t deviceStatus_ = 0;
    float fixedCurrent_ = 0;                          // 0: the current follows the position
    double flowingAt4_ = 4.06, flowingAt20_ = 19.91;  // while the actuator believes in 4 and 20 mA
    double zero_ = 0;                                 // the position that is measured as closed
    double lowerRange_ = 0, upperRange_ = 100;        // the positions at 4 and 20 mA
    uint8_t faults_ = 0;
    int statusUpdates_ = 0;  // replies until the status is up to date again
    uint32_t squawks_ = 0;

    uint32_t lastTick_;
    uint64_t now_ = 0;  // milliseconds since the actuator was switched on
    Direction direction_ = Direction::None;
    double position_ = 0;
    std::deque<uint64_t> recentStarts_;
    uint32_t starts_ = 1289;
    uint64_t runningTime_ = 51'840'000;  // in milliseconds
    struct {
        uint8_t closeTight = 0, openBreakout = 0, closing = 0, opening = 0;
    } highestTorque_;
    bool valuesWander_ = false;
    std::set<Alarm> alarms_;

    std::vector<uint8_t> commands_;
    std::vector<Misbehaviour> misbehaviours_;
};
