/*
 * Plays the master of a simulated valve actuator: each test sends command numbers with data bytes
 * through Execute and checks the bytes, response code and device status that come back. Time is
 * that of a manual clock, so the valve moves only as far as the test lets the clock sleep, and
 * hours pass at once. What a test writes, moves or breaks stays in the actuator until the test
 * ends, so within a test the order of calls matters. Expected positions follow from 30 seconds for
 * the whole way, that is 300 ms for each percent.
 */
#include "frame/SimulatedActuator.h"

#include <cmath>

#include "frame/ManualClock.h"

namespace {

using wire::Bytes;
using Arrival = SimulatedActuator::Reply::Arrival;

// The test framework builds a new one for each test, so each test starts with a closed valve, the
// address 5 and nothing written.
class Actuator : public testing::Test {
  protected:
    // Drops the response code and the status, so a refused command shows up only as empty bytes.
    // Tests that care for the code call Execute themselves.
    Bytes Read(uint8_t command) { return actuator_.Execute(command).data; }

    // Must stand before the actuator, which is given the clock when it is built: members are built
    // in the order of their declaration.
    ManualClock clock_;
    SimulatedActuator actuator_{5, clock_};
};

TEST_F(Actuator, AnswersEachCommandWithItsNumberOfBytes) {
    constexpr std::pair<uint8_t, size_t> kLengths[] = {
        {0, 22},   {11, 22},  {21, 22},  {1, 5},  {2, 8},  {3, 24},  {7, 2},  {8, 0},
        {12, 24},  {13, 21},  {14, 0},   {15, 0}, {16, 3}, {20, 32}, {38, 2}, {48, 9},
        {159, 32}, {160, 34}, {161, 42}, {37, 0}, {41, 0}, {42, 0},  {43, 0}, {72, 0}};
    for (const auto& [command, length] : kLengths) {
        const auto reply = actuator_.Execute(command);
        // As an int, because a uint8_t would be printed as a character.
        EXPECT_EQ(reply.data.size(), length) << int{command};
        EXPECT_EQ(reply.code, 0) << int{command};
        EXPECT_EQ(reply.command, command);
    }
    // Sent with data, to show that an unknown command is refused as such whatever comes with it.
    for (const uint8_t unknown : {4, 9, 80, 81, 82, 83, 132, 162, 255}) {
        const auto reply = actuator_.Execute(unknown, {1, 2});
        EXPECT_EQ(reply.code, ResponseCode::NotImplemented) << int{unknown};
        EXPECT_TRUE(reply.data.empty());
    }
}

TEST_F(Actuator, TellsWhoItIs) {
    const Bytes identity = Read(0);
    EXPECT_EQ(identity[0], 254);
    EXPECT_EQ(wire::GetNumber(identity, 1, 2), 0xFA01u);
    EXPECT_EQ(identity[5], 2);
    EXPECT_EQ(wire::GetNumber(identity, 17, 2), 250u);
    EXPECT_EQ(wire::GetNumber(identity, 19, 2), 250u);
}

TEST_F(Actuator, KeepsWhatIsWritten) {
    struct Case {
        // The command that writes; its data come next.
        uint8_t command;
        Bytes data;
        // The command that reads the setting back, and where in its answer the expected bytes
        // begin.
        uint8_t readBy;
        size_t at;
        Bytes expected;
    };
    const Bytes tag(21, 0x41);
    // The cases build on each other, so their order counts. 134 writes 10 into the low half of a
    // byte and gives 0x1A; 135 then writes 3 into the high half and finds the A still there: 0x3A.
    // Likewise 143 puts 2 into the lowest two bits for 0x0A, and 144 clears the two bits above
    // them, which leaves 0x02.
    const Case cases[] = {
        {6, {9, 0}, 7, 0, {9, 0}},
        {18, tag, 13, 0, tag},
        {134, {10}, 160, 1, {0x1A}},  // one byte, two settings
        {135, {3}, 160, 1, {0x3A}},
        {143, {2}, 160, 2, {0x0A}},
        {144, {0}, 160, 2, {0x02}},
        {142, {1}, 160, 0, {0x40}},
        {150, {0x12, 0x34}, 160, 8, {0x12, 0x34}},
        {152, {'a', 'b', 'c'}, 160, 14, {'a', 'b', 'c'}},
        {158, {100}, 160, 32, {100}},
    };
    for (const Case& c : cases) {
        const auto reply = actuator_.Execute(c.command, c.data);
        EXPECT_EQ(reply.code, 0) << int{c.command};
        // A write is answered with the data as they were sent.
        EXPECT_EQ(reply.data, c.data) << int{c.command};
        const Bytes read = Read(c.readBy);
        EXPECT_EQ(Bytes(read.begin() + static_cast<int>(c.at),
                        read.begin() + static_cast<int>(c.at + c.expected.size())),
                  c.expected)
            << int{c.command};
    }
    // The first case wrote this address with command 6.
    EXPECT_EQ(actuator_.GetPollingAddress(), 9);

    // A master that missed a change can't take the mark of it away.
    EXPECT_EQ(actuator_.Execute(0).deviceStatus, DeviceStatus::ConfigurationChanged);
    // A master clears the mark by sending the number of changes it knows of. The ten cases above
    // made ten changes, so 9 is out of date and leaves the mark, while 10 clears it.
    EXPECT_EQ(actuator_.Execute(38, {0, 9}).code, ResponseCode::WrongChangeCounter);
    EXPECT_EQ(actuator_.Execute(38, {0, 10}).data, Bytes({0, 10}));
    EXPECT_EQ(actuator_.Execute(0).deviceStatus, 0);
}

TEST_F(Actuator, RefusesWhatItCantStore) {
    struct Case {
        uint8_t command;
        Bytes data;
        uint8_t code;
    };
    // 145 is tried on both sides of its range, with 1 and 51. 150 takes two bytes and gets one; 40
    // gets none at all.
    const Case cases[] = {
        {6, {64, 1}, ResponseCode::InvalidSelection}, {143, {3}, ResponseCode::InvalidSelection},
        {145, {1}, ResponseCode::TooSmall},           {145, {51}, ResponseCode::TooLarge},
        {154, {102}, ResponseCode::TooLarge},         {150, {1}, ResponseCode::TooFewBytes},
        {40, {}, ResponseCode::TooFewBytes},
    };
    // Compared with a second reading at the end: a refused command must not have changed a part of
    // the settings.
    const Bytes before = Read(160);
    for (const Case& c : cases) {
        const auto reply = actuator_.Execute(c.command, c.data);
        EXPECT_EQ(reply.code, c.code) << int{c.command};
        EXPECT_TRUE(reply.data.empty()) << int{c.command};
    }
    EXPECT_EQ(Read(160), before);
}

TEST_F(Actuator, MovesTheValveInItsTime) {
    // The counters are compared with this first reading further down, so the test doesn't depend
    // on what they start with.
    const Bytes atFirst = Read(159);
    EXPECT_EQ(atFirst[0], 0);
    EXPECT_EQ(atFirst[1], 0xA2);  // power on, remote, closed

    actuator_.Open();
    clock_.Sleep(12'000);  // of 30 seconds
    const Bytes opening = Read(159);
    EXPECT_EQ(opening[0], 0x11);
    // The lowest two bits tell the end position: 2 is closed, as in 0xA2 above, 1 is open, as in
    // 0xA1 below, and 0 is on the way.
    EXPECT_EQ(opening[1], 0xA0);
    EXPECT_GT(opening[2], 0);  // torque
    // 12 of 30 seconds are 40 percent.
    EXPECT_EQ(opening[5], 40);
    // The position in tenths takes ten bits: the lowest two bits of this byte are the high part,
    // the next byte is the low part. 1 * 256 + 144 = 400.
    EXPECT_EQ(opening[28] & 0x03, 1);  // 400 in tenths of a percent
    EXPECT_EQ(opening[29], 400 - 256);
    EXPECT_FLOAT_EQ(wire::GetFloat(Read(1), 1), 40);
    // 0 to 100 percent are spread over 4 to 20 mA: 4 + 0.4 * 16 = 10.4.
    EXPECT_FLOAT_EQ(wire::GetFloat(Read(2), 0), 10.4f);  // mA

    actuator_.Stop();
    // Long enough to reach the end if the motor were still running.
    clock_.Sleep(60'000);
    EXPECT_EQ(Read(159)[0], 0);
    EXPECT_EQ(Read(159)[30], 0x10);  // stopped on the way
    EXPECT_DOUBLE_EQ(actuator_.GetPosition(), 40);

    actuator_.Open();
    // The remaining 60 percent take 18 seconds. The rest of the minute shows that the motor stops
    // by itself at the end.
    clock_.Sleep(60'000);
    const Bytes open = Read(159);
    EXPECT_EQ(open[0], 0);
    EXPECT_EQ(open[1], 0xA1);
    EXPECT_EQ(open[5], 100);
    actuator_.Open();  // is open already: no start
    // Two starts: the first Open and the one after Stop. These bytes were read before the third
    // Open; the fresh reading below shows that it added none.
    EXPECT_EQ(wire::GetNumber(open, 10, 2), 2u);
    EXPECT_EQ(wire::GetNumber(open, 12, 4), wire::GetNumber(atFirst, 12, 4) + 2);
    // The motor ran for 12 + 18 seconds, which makes 300 tenths. The time it stood still doesn't
    // count.
    EXPECT_EQ(wire::GetNumber(open, 16, 4), wire::GetNumber(atFirst, 16, 4) + 300);  // tenths of a second
    EXPECT_EQ(wire::GetNumber(Read(159), 10, 2), 2u);

    // Twelve hours without a start bring the two-byte count back to 0, so it covers recent starts
    // only.
    clock_.Sleep(12 * 3'600'000);
    EXPECT_EQ(wire::GetNumber(Read(159), 10, 2), 0u);
}

TEST_F(Actuator, ReportsAlarmsAndStandsStillWhileTheMotorCannotRun) {
    struct Case {
        Alarm alarm;
        size_t at;
        uint8_t bits;
        // A low battery is reported like the others but lets the motor run on.
        bool stopsMotor = true;
    };
    for (const Case& c : {Case{Alarm::MotorOverheated, 3, 0x04}, Case{Alarm::PhaseMissing, 3, 0x08},
                          Case{Alarm::BatteryLow, 3, 0x80, false}, Case{Alarm::ValveJammed, 4, 0x20}}) {
        // Puts the valve back to the middle, so no round depends on how far the one before has
        // moved it.
        actuator_.TurnTo(50);
        actuator_.Open();
        actuator_.SetAlarm(c.alarm, true);
        const Bytes reported = Read(159);
        // 0x20 marks the alarm. A motor that runs on adds the 0x11 of an opening valve, which
        // gives 0x31.
        EXPECT_EQ(reported[0], c.stopsMotor ? 0x20 : 0x31);
        EXPECT_EQ(reported[c.at], c.bits);
        EXPECT_EQ(actuator_.Execute(0).deviceStatus, DeviceStatus::MoreStatusAvailable);
        // The alarm came while the motor was running; this tries a new start while it lasts. A
        // second would move the valve by about 3.3 percent, so a position above 50 tells whether
        // it ran.
        actuator_.Open();
        clock_.Sleep(1000);
        EXPECT_EQ(actuator_.GetPosition() > 50, !c.stopsMotor);
        actuator_.SetAlarm(c.alarm, false);
        EXPECT_EQ(Read(159)[0] & 0x20, 0);
        EXPECT_EQ(Read(159)[c.at], 0);
        EXPECT_EQ(actuator_.Execute(0).deviceStatus, 0);
    }
}

TEST_F(Actuator, ShowsSteadyValuesUnlessToldOtherwise) {
    actuator_.Open();
    // Half of the 30 seconds, so the position at offset 5 is 50 percent.
    clock_.Sleep(15'000);
    actuator_.Stop();
    const Bytes steady = Read(3);
    clock_.Sleep(1'000);
    EXPECT_EQ(Read(3), steady);

    actuator_.LetValuesWander(true);
    EXPECT_NE(Read(3), steady);
    EXPECT_NEAR(wire::GetFloat(Read(3), 5), 50, 0.5);
}

TEST_F(Actuator, FixesTheLoopCurrent) {
    // 12.0 as a four-byte float, highest byte first.
    const Bytes twelve = {0x41, 0x40, 0, 0};
    EXPECT_EQ(actuator_.Execute(40, twelve).data, twelve);
    EXPECT_FLOAT_EQ(wire::GetFloat(Read(2), 0), 12);
    EXPECT_EQ(actuator_.Execute(2).deviceStatus, DeviceStatus::LoopCurrentFixed);
    // Zero doesn't fix the current at 0 mA but sets it free: it follows the valve again, which is
    // closed, hence 4 mA.
    actuator_.Execute(40, {0, 0, 0, 0});
    EXPECT_FLOAT_EQ(wire::GetFloat(Read(2), 0), 4);
    EXPECT_EQ(actuator_.Execute(2).deviceStatus, 0);
}

TEST_F(Actuator, TakesItsRangeAndItsZeroFromThePositionOfTheValve) {
    const auto moveTo = [this](double percent) {
        const double way = percent - actuator_.GetPosition();
        way > 0 ? actuator_.Open() : actuator_.Close();
        // Whole milliseconds only, so the valve may stop up to 1/300 percent short. That is why
        // the checks below allow a tolerance.
        clock_.Sleep(static_cast<uint32_t>(std::abs(way) * 300));  // 30 seconds from end to end
        actuator_.Stop();
    };
    const auto expectCurrent = [this](float current, float percentOfRange) {
        EXPECT_NEAR(wire::GetFloat(Read(2), 0), current, 0.01);
        EXPECT_NEAR(wire::GetFloat(Read(2), 4), percentOfRange, 0.1);
    };
    // 36 makes the present position the upper end of the range, 37 the lower end, and 43 makes it
    // the zero. Each refuses a position that doesn't fit.
    EXPECT_EQ(actuator_.Execute(36).code, ResponseCode::PositionTooLow);
    moveTo(80);
    EXPECT_EQ(actuator_.Execute(36).code, 0);
    EXPECT_EQ(actuator_.Execute(37).code, ResponseCode::PositionTooHigh);
    EXPECT_EQ(actuator_.Execute(43).code, ResponseCode::PositionTooHigh);
    expectCurrent(20, 100);
    moveTo(30);
    EXPECT_EQ(actuator_.Execute(37).code, 0);
    expectCurrent(4, 0);
    // With a range from 30 to 80 percent, 55 lies halfway: 50 percent of the range and 12 mA.
    moveTo(55);
    expectCurrent(12, 50);
    moveTo(3);
    // (3 - 30) / 50 is -54 percent. That would ask for less than 0 mA, so the current stops at
    // 3.8, but the percentage is not limited.
    expectCurrent(3.8f, -54);  // as low as it goes
    EXPECT_EQ(actuator_.Execute(43).code, 0);
    EXPECT_NEAR(wire::GetFloat(Read(1), 1), 0, 0.01);
    // Only the accepted 36, 37 and 43 count; the three refusals don't.
    EXPECT_EQ(Read(38), Bytes({0, 3}));  // changes
}

TEST_F(Actuator, TrimsItsLoopCurrentByWhatAMeterReads) {
    const auto send = [this](uint8_t command, double value) {
        Bytes data(4);
        wire::PutFloat(data, 0, static_cast<float>(value));
        return actuator_.Execute(command, data).code;
    };
    constexpr std::pair<uint8_t, double> kTrims[] = {{45, 4}, {46, 20}};
    for (const auto& [trim, level] : kTrims) {
        // In the second round the current is still fixed at 4 mA from the first. That doesn't do
        // for the trim at 20 mA.
        EXPECT_EQ(send(trim, level), ResponseCode::CurrentNotFixed);
        EXPECT_EQ(send(40, level), 0);
        const double reading = actuator_.ReadMeter();
        EXPECT_NEAR(reading, level, 0.2);
        // The output must start with an error that can be noticed, or the trim below would prove
        // nothing.
        EXPECT_GT(std::abs(reading - level), 0.02);
        EXPECT_EQ(actuator_.Execute(trim).code, ResponseCode::TooFewBytes);
        EXPECT_EQ(send(trim, level + 1.1), ResponseCode::TooLarge);
        EXPECT_EQ(send(trim, level - 1.1), ResponseCode::TooSmall);
        // NaN is neither above nor below any limit, so the range check has to catch it on purpose.
        EXPECT_EQ(send(trim, std::nan("")), ResponseCode::TooSmall);
        // The refused trims have left the output as it was.
        EXPECT_DOUBLE_EQ(actuator_.ReadMeter(), reading);
        EXPECT_EQ(send(trim, reading), 0);
        EXPECT_NEAR(actuator_.ReadMeter(), level, 1e-5);
        // The trim corrects what flows, not what is reported: command 2 gives the nominal current.
        EXPECT_FLOAT_EQ(wire::GetFloat(Read(2), 0), static_cast<float>(level));
    }
    // Between the two trimmed points the current is right as well, so both corrections work
    // together.
    EXPECT_EQ(send(40, 12), 0);
    EXPECT_NEAR(actuator_.ReadMeter(), 12, 1e-5);
}

TEST_F(Actuator, TellsWhatItsSelfTestFoundUntilItIsReset) {
    actuator_.Break(0x05);
    // The damage isn't known before command 41 runs the self-test.
    EXPECT_EQ(Read(48), Bytes(9));
    EXPECT_EQ(actuator_.Execute(41).deviceStatus, DeviceStatus::MoreStatusAvailable);
    EXPECT_EQ(Read(48)[0], 0x05);

    EXPECT_EQ(actuator_.Execute(42).deviceStatus, 0);
    // After the reset the first two readings are turned away; only the third is answered, and the
    // finding is gone.
    EXPECT_EQ(actuator_.Execute(48).code, ResponseCode::UpdateInProgress);
    EXPECT_EQ(actuator_.Execute(48).code, ResponseCode::UpdateInProgress);
    EXPECT_EQ(actuator_.Execute(48).code, 0);
    EXPECT_EQ(Read(48), Bytes(9));

    actuator_.Execute(72);
    EXPECT_EQ(actuator_.GetSquawkCount(), 1u);
}

TEST_F(Actuator, MisbehavesAsTold) {
    // The three rules for command 152 are used up in this order: two busy answers, one garbled
    // answer, one warning. A rule without a number of times lasts until Behave.
    actuator_.Misbehave({.command = 152, .times = 2, .responseCode = ResponseCode::Busy});
    actuator_.Misbehave({.command = 152, .times = 1, .communicationStatus = 0x88});
    actuator_.Misbehave({.command = 152, .times = 1, .responseCode = ResponseCode::UpdateFailure});
    actuator_.Misbehave({.command = 7, .answersAs = 8, .extraBytes = -1});
    actuator_.Misbehave({.command = 16,
                         .deviceStatus = DeviceStatus::MoreStatusAvailable,
                         .data = Bytes{7},
                         .extraBytes = 1});
    const Bytes password = {'x', 'y', 'z'};
    const Bytes before = Read(160);

    EXPECT_EQ(actuator_.Execute(152, password).code, ResponseCode::Busy);
    EXPECT_EQ(actuator_.Execute(152, password).code, ResponseCode::Busy);
    const auto garbled = actuator_.Execute(152, password);
    EXPECT_TRUE(garbled.isCommunicationStatus);
    EXPECT_EQ(garbled.code, 0x88);
    EXPECT_TRUE(garbled.data.empty());
    // Neither the busy answers nor the garbled one stored the password.
    EXPECT_EQ(Read(160), before);
    const auto warned = actuator_.Execute(152, password);
    EXPECT_EQ(warned.code, 8);
    EXPECT_EQ(warned.data, password);
    EXPECT_EQ(actuator_.Execute(152, password).code, 0);

    EXPECT_EQ(actuator_.Execute(7).command, 8);
    // The answer would be 5, 0; one byte less leaves 5.
    EXPECT_EQ(Read(7), Bytes({5}));
    // The given data replace the usual three bytes, and the extra byte is a 0 at their end.
    EXPECT_EQ(Read(16), Bytes({7, 0}));
    EXPECT_TRUE(actuator_.Execute(16).deviceStatus & DeviceStatus::MoreStatusAvailable);

    actuator_.Behave();
    EXPECT_EQ(Read(7).size(), 2u);
    // Names no command, so it also strikes command 0 below.
    actuator_.Misbehave({.losesConnection = true});
    // Empties the record of received commands, so the last check sees only what comes after this.
    // A command is recorded even if its connection is lost.
    actuator_.TakeCommands();
    EXPECT_EQ(actuator_.Execute(0).arrival, Arrival::ConnectionLost);
    EXPECT_EQ(actuator_.TakeCommands(), Bytes({0}));
}

}  // namespace
