#include "frame/SimulatedActuator.h"

#include <algorithm>
#include <cmath>
#include <utility>

using namespace wire;

enum class Takes { Number, Choice };

// What a master can set: the command that writes it, and where it stands in the reply of the command that
// reads it back. What no command reads is kept under the number of the one that writes it.
struct SimulatedActuator::Setting {
    uint8_t writtenBy;
    uint8_t readBy;
    uint8_t at;
    uint8_t width;
    uint8_t bits;  // of a byte that several settings share
    Takes takes = Takes::Number;
    uint8_t least = 0, greatest = 0xFF;  // of the first byte
};

namespace {

constexpr uint8_t kPercent = 57;                     // the unit
constexpr double kEndZone = 5;                       // percent of travel in which the seat holds the valve
constexpr double kLeastRange = 10;                   // percent of travel
constexpr uint32_t kTwelveHours = 12 * 3600 * 1000;  // in milliseconds

// What the counters stood at when the last service began new partial ones.
constexpr uint32_t kStartsAtService = 1100;
constexpr uint32_t kRunningTimeAtService = 440'000;  // in tenths of a second

// Torque in percent of the rated one.
constexpr uint8_t kBreakoutTorque = 38;
constexpr uint8_t kOpeningTorque = 21;
constexpr uint8_t kClosingTorque = 24;
constexpr uint8_t kSeatingTorque = 41;

// Where command 159 reports them.
struct AlarmBit {
    Alarm alarm;
    uint8_t at;
    uint8_t bits;
    bool stopsMotor = true;
};
constexpr AlarmBit kAlarmBits[] = {
    {Alarm::MotorOverheated, 3, 0x04},
    {Alarm::PhaseMissing, 3, 0x08},
    {Alarm::BatteryLow, 3, 0x80, false},
    {Alarm::ValveJammed, 4, 0x20},
};

Bytes Identity(uint8_t pollingAddress) {
    Bytes data(22);
    data[0] = 254;
    PutNumber(data, 1, 2, 0xFA01);                      // device type
    data[3] = 5;                                        // preambles of a request
    data[4] = 7;                                        // HART revision
    data[5] = 2;                                        // device revision
    data[6] = 10;                                       // software revision
    PutBits(data, 7, 0xF8, 3);                          // hardware revision
    PutBits(data, 7, 0x07, 0);                          // modulated on the loop current
    PutNumber(data, 9, 3, 0x0A2B00u + pollingAddress);  // serial number
    data[12] = 5;                                       // preambles of a reply
    data[13] = 3;                                       // last device variable
    PutNumber(data, 17, 2, 250);                        // manufacturer
    PutNumber(data, 19, 2, 250);                        // private label
    data[21] = 1;                                       // process device
    return data;
}

Bytes Message() {
    Bytes data(24);
    PutPackedText(data, 0, "MAIN STEAM, LINE 2              ");
    return data;
}

Bytes TagDescriptorAndDate() {
    Bytes data(21);
    PutPackedText(data, 0, "FV-101  ");
    PutPackedText(data, 6, "ISOLATING VALVE ");
    data[18] = 5;  // day, month, year - 1900
    data[19] = 3;
    data[20] = 124;
    return data;
}

Bytes LongTag() {
    Bytes data(32);
    PutText(data, 0, "Main steam isolating valve");
    return data;
}

Bytes Configuration() {
    Bytes data(34);
    PutBits(data, 1, 0xF0, 1);  // auxiliary commands 2 and 1
    PutBits(data, 1, 0x0F, 3);
    PutBits(data, 2, 0x08, 1);  // partial stroke from the open position
    data[3] = 10;               // dead band
    data[4] = 80;               // slow closing from 80 to 20 % ...
    data[5] = 20;
    data[6] = 15;  // ... and slow opening from 15 to 85 %
    data[7] = 85;
    PutNumber(data, 8, 2, 90);  // in so many seconds
    PutNumber(data, 10, 2, 120);
    PutNumber(data, 12, 2, 30);  // opening time without them
    PutText(data, 14, "000");    // password
    PutText(data, 18, "MOV-101");
    data[26] = 90;  // torque limits: breakout, ...
    data[27] = 15;  // (travel of the partial stroke)
    data[28] = 60;  // ... close tight, opening, closing
    data[30] = 70;
    data[32] = 55;
    return data;
}

Bytes DataSheet() {
    Bytes data(42);
    PutBits(data, 0, 0x60, 1);  // the stroke is measured in degrees
    PutBits(data, 0, 0x18, 1);  // closes on torque
    PutBits(data, 0, 0x04, 0);  // three-phase
    PutBits(data, 0, 0x03, 1);  // for on-off duty
    data[1] = 6;                // nut thread
    data[2] = 10;               // seconds until a motor counts as locked
    data[3] = 4;                // pause before the direction changes, in 50 ms
    PutNumber(data, 4, 2, 1);   // gear ratio
    PutNumber(data, 6, 2, 90);  // stroke
    PutText(data, 8, "2.10");
    PutText(data, 14, "2024-03-05");
    PutText(data, 26, "PRV-2024-000101");
    return data;
}

// A command that is answered with a warning is carried out all the same.
bool IsWarning(uint8_t responseCode) {
    return responseCode == 0 || responseCode == 8 || responseCode == 14 || responseCode == 30;
}

}  // namespace

constexpr SimulatedActuator::Setting SimulatedActuator::kSettings[] = {
    // written by, read by, byte, width, bits, takes, least, greatest
    {6, 7, 0, 2, 0xFF, Takes::Choice, 0, 63},       // polling address, then the loop-current mode
    {17, 12, 0, 24, 0xFF},                          // message
    {18, 13, 0, 21, 0xFF},                          // tag, descriptor, date
    {19, 16, 0, 3, 0xFF},                           // final assembly number
    {22, 20, 0, 32, 0xFF},                          // long tag
    {49, 49, 0, 3, 0xFF},                           // serial number of the position sensor
    {133, 133, 0, 1, 0xFF},                         // relays
    {134, 160, 1, 1, 0x0F, Takes::Choice, 0, 11},   // auxiliary command 1
    {135, 160, 1, 1, 0xF0, Takes::Choice, 0, 11},   // auxiliary command 2
    {136, 160, 0, 1, 0x01, Takes::Choice, 0, 1},    // local stop inhibited
    {137, 160, 0, 1, 0x02, Takes::Choice, 0, 1},    // timing control
    {138, 160, 0, 1, 0x04, Takes::Choice, 0, 1},    // local stop in remote mode
    {139, 160, 0, 1, 0x08, Takes::Choice, 0, 1},    // opening has priority
    {140, 160, 0, 1, 0x10, Takes::Choice, 0, 1},    // closing has priority
    {141, 160, 0, 1, 0x20, Takes::Choice, 0, 1},    // torque limit in an emergency
    {142, 160, 0, 1, 0x40, Takes::Choice, 0, 1},    // thermal protection in an emergency
    {143, 160, 2, 1, 0x07, Takes::Choice, 0, 2},    // fail-safe position
    {144, 160, 2, 1, 0x08, Takes::Choice, 0, 1},    // start of the partial stroke
    {145, 160, 3, 1, 0xFF, Takes::Number, 2, 50},   // dead band
    {146, 160, 4, 1, 0xFF, Takes::Number, 0, 100},  // slow closing: from, to
    {147, 160, 5, 1, 0xFF, Takes::Number, 0, 100},
    {148, 160, 6, 1, 0xFF, Takes::Number, 0, 100},  // slow opening: from, to
    {149, 160, 7, 1, 0xFF, Takes::Number, 0, 100},
    {150, 160, 8, 2, 0xFF},                           // time for slow opening
    {151, 160, 10, 2, 0xFF},                          // time for slow closing
    {152, 160, 14, 3, 0xFF},                          // password
    {153, 160, 18, 8, 0xFF},                          // tag of the valve
    {154, 160, 26, 1, 0xFF, Takes::Number, 40, 101},  // breakout torque; 101: no limit
    {155, 160, 27, 1, 0xFF, Takes::Number, 0, 100},   // travel of the partial stroke
    {156, 160, 28, 1, 0xFF, Takes::Number, 40, 100},  // close-tight torque
    {157, 160, 30, 1, 0xFF, Takes::Number, 40, 100},  // opening torque
    {158, 160, 32, 1, 0xFF, Takes::Number, 40, 100},  // closing torque
};

SimulatedActuator::SimulatedActuator(uint8_t pollingAddress, const Clock& clock)
    : clock_(clock), lastTick_(clock.GetTickCount()) {
    memory_ = {
        {0, Identity(pollingAddress)},
        {7, {pollingAddress, 1}},
        {12, Message()},
        {13, TagDescriptorAndDate()},
        {16, {0, 0x30, 0x39}},
        {20, LongTag()},
        {38, Bytes(2)},  // how often the configuration was changed
        {48, Bytes(9)},  // nothing to report
        {49, {0, 0x10, 0x92}},
        {133, {0}},
        {160, Configuration()},
        {161, DataSheet()},
    };
}

// ---- commands

SimulatedActuator::Reply SimulatedActuator::Execute(uint8_t command, const Bytes& data) {
    const std::lock_guard lock(lock_);
    Advance();
    commands_.push_back(command);
    const Misbehaviour wrong = TakeMisbehaviour(command);
    if (wrong.losesConnection) return {.arrival = Reply::Arrival::ConnectionLost, .delay = wrong.delay};
    if (wrong.isSilent) return {.arrival = Reply::Arrival::Never};

    Reply reply;
    if (wrong.communicationStatus) {
        reply.isCommunicationStatus = true;
        reply.code = *wrong.communicationStatus;
    } else {
        if (IsWarning(wrong.responseCode.value_or(0))) reply = CarryOut(command, data);
        if (wrong.responseCode) reply.code = *wrong.responseCode;
        reply.deviceStatus = deviceStatus_;
        if (!alarms_.empty() || std::ranges::any_of(memory_.at(48), std::identity()))
            reply.deviceStatus |= DeviceStatus::MoreStatusAvailable;
    }
    reply.deviceStatus |= wrong.deviceStatus;
    if (wrong.data) reply.data = *wrong.data;
    reply.data.resize(
        static_cast<size_t>(std::max(0, static_cast<int>(reply.data.size()) + wrong.extraBytes)));
    if (wrong.losesHalfByte) reply.arrival = Reply::Arrival::WithoutLastHalfByte;
    reply.command = wrong.answersAs.value_or(command);
    reply.delay = wrong.delay;
    return reply;
}

SimulatedActuator::Reply SimulatedActuator::CarryOut(uint8_t command, const Bytes& data) {
    const auto setting = std::ranges::find(kSettings, command, &Setting::writtenBy);
    if (setting != std::end(kSettings)) return Write(*setting, data);
    switch (command) {
        case 1:
            return {.data = ReadPrimaryVariable()};
        case 2:
            return {.data = ReadLoopCurrent()};
        case 3:
            return {.data = ReadDynamicVariables()};
        case 8:   // classes of the dynamic variables
        case 14:  // limits of the sensor
        case 15:  // limits of the output
            return {};
        case 11:  // identify by tag
        case 21:  // and by long tag
            return {.data = memory_.at(0)};
        case 36:
            return SetRange(lowerRange_, MeasuredPosition(), ResponseCode::PositionTooLow);
        case 37:
            return SetRange(MeasuredPosition(), upperRange_, ResponseCode::PositionTooHigh);
        case 38:
            return ResetConfigurationChanged(data);
        case 40:
            return FixLoopCurrent(data);
        case 41:  // self test
            memory_.at(48)[0] = faults_;
            return {};
        case 42:  // restart
            fixedCurrent_ = 0;
            deviceStatus_ &= ~DeviceStatus::LoopCurrentFixed;
            memory_.at(48).assign(9, 0);
            statusUpdates_ = 2;
            return {};
        case 43:
            return SetZero();
        case 45:
            return TrimLoopCurrent(4, flowingAt4_, data);
        case 46:
            return TrimLoopCurrent(20, flowingAt20_, data);
        case 48:
            return ReadStatus();
        case 72:
            ++squawks_;
            return {};
        case 159:
            return {.data = ReadActuatorStatus()};
    }
    const auto read = memory_.find(command);
    if (read == memory_.end()) return {.code = ResponseCode::NotImplemented};
    return {.data = read->second};
}

SimulatedActuator::Reply SimulatedActuator::Write(const Setting& setting, const Bytes& data) {
    if (data.size() < setting.width) return {.code = ResponseCode::TooFewBytes};
    if (data[0] < setting.least) return {.code = ResponseCode::TooSmall};
    if (data[0] > setting.greatest)
        return {.code =
                    setting.takes == Takes::Choice ? ResponseCode::InvalidSelection : ResponseCode::TooLarge};

    Bytes& memory = memory_.at(setting.readBy);
    if (setting.bits != 0xFF)
        PutBits(memory, setting.at, setting.bits, data[0]);
    else
        std::copy_n(data.begin(), setting.width, memory.begin() + setting.at);

    NoteChange();
    return {.data = Bytes(data.begin(), data.begin() + setting.width)};
}

void SimulatedActuator::NoteChange() {
    const uint32_t changes = GetNumber(memory_.at(38), 0, 2) + 1;
    PutNumber(memory_.at(38), 0, 2, changes);
    PutNumber(memory_.at(0), 14, 2, changes);
    deviceStatus_ |= DeviceStatus::ConfigurationChanged;
}

// A master that sends the counter resets the mark only if it knows of every change.
SimulatedActuator::Reply SimulatedActuator::ResetConfigurationChanged(const Bytes& data) {
    const Bytes& counter = memory_.at(38);
    if (data.size() >= 2 && !std::equal(counter.begin(), counter.end(), data.begin()))
        return {.code = ResponseCode::WrongChangeCounter};
    deviceStatus_ &= ~DeviceStatus::ConfigurationChanged;
    return {.data = counter};
}

// A level of 0 lets the current follow the position again.
SimulatedActuator::Reply SimulatedActuator::FixLoopCurrent(const Bytes& data) {
    if (data.size() < 4) return {.code = ResponseCode::TooFewBytes};
    const float level = GetFloat(data, 0);
    if (level != 0 && !(level >= 3.5f)) return {.code = ResponseCode::TooSmall};
    if (level > 22.5f) return {.code = ResponseCode::TooLarge};
    fixedCurrent_ = level;
    deviceStatus_ &= ~DeviceStatus::LoopCurrentFixed;
    if (level != 0) deviceStatus_ |= DeviceStatus::LoopCurrentFixed;
    return {.data = Bytes(data.begin(), data.begin() + 4)};
}

// The master tells what its meter reads while the current is fixed at the level.
SimulatedActuator::Reply SimulatedActuator::TrimLoopCurrent(double level, double& flowing,
                                                            const Bytes& data) {
    constexpr double kReach = 1;  // mA
    if (data.size() < 4) return {.code = ResponseCode::TooFewBytes};
    if (fixedCurrent_ != level) return {.code = ResponseCode::CurrentNotFixed};
    const double reading = GetFloat(data, 0);
    if (reading > level + kReach) return {.code = ResponseCode::TooLarge};
    if (!(reading >= level - kReach)) return {.code = ResponseCode::TooSmall};
    flowing += level - reading;
    NoteChange();
    return {.data = Bytes(data.begin(), data.begin() + 4)};
}

SimulatedActuator::Reply SimulatedActuator::SetRange(double lower, double upper, uint8_t refusal) {
    if (upper - lower < kLeastRange) return {.code = refusal};
    lowerRange_ = lower;
    upperRange_ = upper;
    NoteChange();
    return {};
}

SimulatedActuator::Reply SimulatedActuator::SetZero() {
    if (position_ >= kEndZone) return {.code = ResponseCode::PositionTooHigh};
    zero_ = position_;
    NoteChange();
    return {};
}

SimulatedActuator::Reply SimulatedActuator::ReadStatus() {
    const bool isUpToDate = statusUpdates_ == 0;
    if (!isUpToDate) --statusUpdates_;
    return {.code = isUpToDate ? uint8_t{0} : ResponseCode::UpdateInProgress, .data = memory_.at(48)};
}

Bytes SimulatedActuator::ReadPrimaryVariable() const {
    Bytes data(5);
    data[0] = kPercent;
    PutFloat(data, 1, static_cast<float>(MeasuredPosition()));
    return data;
}

Bytes SimulatedActuator::ReadLoopCurrent() const {
    Bytes data(8);
    PutFloat(data, 0, static_cast<float>(LoopCurrent()));
    PutFloat(data, 4, static_cast<float>(PercentOfRange()));
    return data;
}

// Loop current, then unit and value of position, present position, torque and position as current. This
// actuator gives percent as the unit of all four.
Bytes SimulatedActuator::ReadDynamicVariables() const {
    const double variables[] = {MeasuredPosition(), MeasuredPosition(), MeasuredTorque(),
                                PositionAsCurrent()};
    Bytes data(24);
    PutFloat(data, 0, static_cast<float>(LoopCurrent()));
    size_t at = 4;
    for (const double variable : variables) {
        data[at] = kPercent;
        PutFloat(data, at + 1, static_cast<float>(variable));
        at += 5;
    }
    return data;
}

Bytes SimulatedActuator::ReadActuatorStatus() const {
    const bool isRunning = direction_ != Direction::None;
    const bool isOpen = position_ >= 100;
    const bool isClosed = position_ <= 0;
    const uint32_t tenths = static_cast<uint32_t>(std::lround(MeasuredPosition() * 10));
    const uint32_t runningTime = static_cast<uint32_t>(runningTime_ / 100);

    Bytes data(32);
    PutBits(data, 0, 0x20, !alarms_.empty());
    PutBits(data, 0, 0x10, isRunning);
    PutBits(data, 0, 0x02, direction_ == Direction::Closing);
    PutBits(data, 0, 0x01, direction_ == Direction::Opening);
    PutBits(data, 1, 0x80, 1);  // power on
    PutBits(data, 1, 0x20, 1);  // selector in remote position
    PutBits(data, 1, 0x02, isClosed);
    PutBits(data, 1, 0x01, isOpen);
    data[2] = static_cast<uint8_t>(std::lround(MeasuredTorque()));
    for (const AlarmBit& bit : kAlarmBits)
        PutBits(data, bit.at, bit.bits, alarms_.contains(bit.alarm));
    data[5] = static_cast<uint8_t>(tenths / 10);
    data[6] = highestTorque_.closeTight;
    data[7] = highestTorque_.openBreakout;
    data[8] = highestTorque_.closing;
    data[9] = highestTorque_.opening;
    PutNumber(data, 10, 2, static_cast<uint32_t>(recentStarts_.size()));
    PutNumber(data, 12, 4, starts_);
    PutNumber(data, 16, 4, runningTime);
    PutNumber(data, 20, 4, starts_ - kStartsAtService);
    PutNumber(data, 24, 4, runningTime - kRunningTimeAtService);
    PutBits(data, 28, 0x10, 1);  // wired for control over HART
    PutBits(data, 28, 0x03, static_cast<uint8_t>(tenths >> 8));
    data[29] = static_cast<uint8_t>(tenths);
    PutBits(data, 30, 0x10, !isRunning && !isOpen && !isClosed);                    // stopped on the way
    data[31] = static_cast<uint8_t>(std::min(255.0, PositionAsCurrent() / 0.078));  // steps of 0.078 mA
    return data;
}

std::vector<uint8_t> SimulatedActuator::TakeCommands() {
    const std::lock_guard lock(lock_);
    return std::exchange(commands_, {});
}

uint32_t SimulatedActuator::GetSquawkCount() const {
    const std::lock_guard lock(lock_);
    return squawks_;
}

uint8_t SimulatedActuator::GetPollingAddress() const {
    const std::lock_guard lock(lock_);
    return memory_.at(7)[0];
}

void SimulatedActuator::SetPollingAddress(uint8_t address) {
    const std::lock_guard lock(lock_);
    memory_.at(7)[0] = address;
}

// ---- the valve

void SimulatedActuator::Move(Direction direction) {
    const std::lock_guard lock(lock_);
    Advance();
    const bool isThere = direction == Direction::Opening ? position_ >= 100 : position_ <= 0;
    if (direction == direction_ || (direction != Direction::None && (isThere || !CanRun()))) return;
    direction_ = direction;
    if (direction == Direction::None) return;
    ++starts_;
    recentStarts_.push_back(now_);
}

void SimulatedActuator::TurnTo(double position) {
    Stop();
    const std::lock_guard lock(lock_);
    position_ = std::clamp(position, 0.0, 100.0);
}

double SimulatedActuator::GetPosition() {
    const std::lock_guard lock(lock_);
    Advance();
    return position_;
}

void SimulatedActuator::SetAlarm(Alarm alarm, bool on) {
    const std::lock_guard lock(lock_);
    Advance();
    if (on)
        alarms_.insert(alarm);
    else
        alarms_.erase(alarm);
    if (!CanRun()) direction_ = Direction::None;
}

bool SimulatedActuator::CanRun() const {
    return std::ranges::none_of(
        kAlarmBits, [&](const AlarmBit& bit) { return bit.stopsMotor && alarms_.contains(bit.alarm); });
}

void SimulatedActuator::LetValuesWander(bool on) {
    const std::lock_guard lock(lock_);
    valuesWander_ = on;
}

double SimulatedActuator::ReadMeter() {
    const std::lock_guard lock(lock_);
    Advance();
    return flowingAt4_ + (LoopCurrent() - 4) / 16 * (flowingAt20_ - flowingAt4_);
}

// Brings the state up to the present time.
void SimulatedActuator::Advance() {
    const uint32_t tick = clock_.GetTickCount();
    const uint32_t elapsed = tick - std::exchange(lastTick_, tick);
    now_ += elapsed;
    if (direction_ != Direction::None) Travel(elapsed);
    while (!recentStarts_.empty() && now_ - recentStarts_.front() > kTwelveHours)
        recentStarts_.pop_front();
}

void SimulatedActuator::Travel(uint32_t milliseconds) {
    const uint32_t openingSeconds = GetNumber(memory_.at(160), 12, 2);
    const double percentPerMillisecond = 100.0 / (1000.0 * openingSeconds);
    const bool opens = direction_ == Direction::Opening;
    const double left = (opens ? 100 - position_ : position_) / percentPerMillisecond;
    const double time = std::min<double>(milliseconds, left);
    const double from = position_;
    position_ += (opens ? time : -time) * percentPerMillisecond;
    runningTime_ += static_cast<uint64_t>(time);
    if (time == left) {
        position_ = opens ? 100 : 0;
        direction_ = Direction::None;
    }
    if (opens && from < kEndZone) highestTorque_.openBreakout = kBreakoutTorque;
    if (opens && position_ > kEndZone) highestTorque_.opening = kOpeningTorque;
    if (!opens && from > kEndZone) highestTorque_.closing = kClosingTorque;
    if (!opens && position_ < kEndZone) highestTorque_.closeTight = kSeatingTorque;
}

double SimulatedActuator::MeasuredPosition() const {
    return std::clamp(position_ - zero_ + Waver(0.4), 0.0, 100.0);
}

double SimulatedActuator::MeasuredTorque() const {
    const bool isSeated = position_ < kEndZone;
    const double torque = direction_ == Direction::Opening   ? (isSeated ? kBreakoutTorque : kOpeningTorque)
                          : direction_ == Direction::Closing ? (isSeated ? kSeatingTorque : kClosingTorque)
                                                             : 0;
    return std::max(0.0, torque + Waver(2));
}

double SimulatedActuator::PercentOfRange() const {
    return 100 * (MeasuredPosition() - lowerRange_) / (upperRange_ - lowerRange_);
}

double SimulatedActuator::PositionAsCurrent() const {
    return std::clamp(4 + 16 * PercentOfRange() / 100, 3.8, 20.5);
}

double SimulatedActuator::LoopCurrent() const {
    return fixedCurrent_ != 0 ? fixedCurrent_ : PositionAsCurrent();
}

double SimulatedActuator::Waver(double swing) const {
    return valuesWander_ ? swing * std::sin(static_cast<double>(now_) / 900) : 0;
}

// ---- faults

void SimulatedActuator::Break(uint8_t faults) {
    const std::lock_guard lock(lock_);
    faults_ = faults;
}

void SimulatedActuator::Misbehave(const Misbehaviour& misbehaviour) {
    const std::lock_guard lock(lock_);
    misbehaviours_.push_back(misbehaviour);
}

void SimulatedActuator::Behave() {
    const std::lock_guard lock(lock_);
    misbehaviours_.clear();
}

Misbehaviour SimulatedActuator::TakeMisbehaviour(uint8_t command) {
    const auto found = std::ranges::find_if(misbehaviours_, [&](const Misbehaviour& misbehaviour) {
        return misbehaviour.command.value_or(command) == command;
    });
    if (found == misbehaviours_.end()) return {};
    const Misbehaviour taken = *found;
    if (found->times != Misbehaviour::kAlways && --found->times <= 0) misbehaviours_.erase(found);
    return taken;
}
