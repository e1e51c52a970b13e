// The actuator's procedures, run as people run them: page by page, down to the wire.
#include <thread>

#include "DtmSpecific/methods/MethodTable.h"
#include "platform/text/Format.h"
#include "run/MethodSession.h"

namespace {

using testing::HasSubstr;
using testing::IsEmpty;

// A page that waits; what is typed then, and what happens before.
struct Turn {
    // Part of the page's text, which is looked for as a substring. A page that joins two messages
    // therefore needs both here, with the line break between them, if both are to be checked.
    std::string page;
    // Goes through the page's own Interpret, so it can be the number of a choice, a value or
    // "cancel". Input that doesn't fit, such as "thirty", is followed by a turn with the same
    // page, because the page is asked again.
    std::u16string typed = u"";
    // Runs once the text has been compared and before the answer is given. It can thus check what
    // the method has done so far, and prepare the fault that the method's next request will meet.
    std::function<void()> before = [] {};
};
// A method may have several of these. Each tells one course of events, and the courses follow one
// another on the same actuator.
struct Conversation {
    std::u16string method;
    std::vector<Turn> turns;
};

// Helpers such as Open, Refuse and MeterReads do nothing when they are called; they return a
// function for Turn::before. The table of conversations can therefore be built as a whole before
// the first method starts, and each action still happens at its own page.
class Methods : public MethodSession {
  protected:
    // All procedures, one after the other.
    std::vector<Conversation> GetConversations() {
        // The pages that most conversations share. A turn that needs an action of its own at such
        // a page is written out with the same text, as the first conversation does to open the
        // valve.
        const Turn start = {Say(u"METHOD_START_SCREEN_NOTE")};
        const Turn toManual = {Say(u"remove_loop_from_auto")};
        const Turn toAutomatic = {Say(u"loop_may_be_returned_to_auto")};
        // The current expected once the loop follows the valve again. Before the trim the meter
        // shows 4.06 for 4 mA and 19.91 for 20 mA, so a valve that is half open gives 4.06 + 15.85
        // / 2 = 11.985. After the trim the same valve gives 12.
        const auto toAutomaticAt = [&](double current) {
            return Turn{toAutomatic.page, u"", MeterReads(current)};
        };
        // The order matters, because valve, trim and range carry over. The valve is opened to 50
        // %. The first reranging moves it to 60, 40, 60 and at last 90 %, and leaves a range of 60
        // to 90 %, hence 20 mA at its end. The second one finds it at 90 %, where 4 mA would be
        // too high. Zero trims fail there until Close(87) brings it down to 3 %. A conversation
        // that is inserted or moved must leave the valve where the next one expects it.
        return {
            {u"transmitter_loop_test",
             {{start.page, u"", Open(50)},
              toManual,
              {Say(u"choose_analog_output_level"), u"1"},
              {Say(u"fld_dev_otpt_fixed", {u"4.000"}), u"", MeterReads(4.06)},
              {Say(u"choose_analog_output_level"), u"2"},
              {Say(u"fld_dev_otpt_fixed", {u"20.000"}), u"", MeterReads(19.91)},
              {Say(u"choose_analog_output_level"), u"3"},
              {Say(u"loop_output"), u"thirty"},
              {Say(u"loop_output"), u"0"},
              {Say(u"loop_output_zero"), u"", MeterReads(19.91)},
              {Say(u"loop_output"), u"30"},
              {Say(u"passed_parameter_too_large"), u"", MeterReads(19.91)},
              {Say(u"choose_analog_output_level"), u"4"},
              toAutomaticAt(11.985)}},
            {u"transmitter_dac_trim",
             {start,
              toManual,
              {Say(u"connect_reference_meter")},
              {Say(u"setting_fld_dev_4_ma")},
              {Say(u"enter_meter_value"), u"7", MeterReads(4.06)},
              {Say(u"passed_parameter_too_large")},
              {Say(u"enter_meter_value"), u"4.1"},
              {Say(u"fld_dev_otpt_equal_ref_meter", {u"4.000"}), u"2", MeterReads(3.96)},
              {Say(u"enter_meter_value"), u"3.96"},
              {Say(u"fld_dev_otpt_equal_ref_meter", {u"4.000"}), u"1", MeterReads(4)},
              {Say(u"setting_fld_dev_20_ma")},
              {Say(u"enter_meter_value"), u"19.91", MeterReads(19.91)},
              {Say(u"fld_dev_otpt_equal_ref_meter", {u"20.000"}), u"1", MeterReads(20)},
              toAutomaticAt(12)}},
            {u"applied_rerange",
             {start,
              toManual,
              {Say(u"set_the"), u"1"},
              {Say(u"apply_new_4ma_input"), u"", Refuse(1, 16)},
              {Say(u"access_restricted")},
              {Say(u"set_the"), u"1"},
              {Say(u"apply_new_4ma_input")},
              {Say(u"current_applied_process_val", {u"50.0", u"%"}), u"2", Open(10)},
              {Say(u"current_applied_process_val", {u"60.0", u"%"}), u"1", Close(20)},
              {Say(u"valve_has_moved", {u"40.0", u"%"}), u"1", Open(20)},
              {Say(u"valve_has_moved", {u"60.0", u"%"}), u"1", GarbleReadingTheRange()},
              {Say(u"set_the"), u"2"},
              {Say(u"apply_new_20ma_input")},
              {Say(u"current_applied_process_val", {u"60.0", u"%"}), u"1"},
              {Say(u"applied_value_too_low")},
              {Say(u"set_the"), u"2"},
              {Say(u"apply_new_20ma_input"), u"", Open(30)},
              {Say(u"current_applied_process_val", {u"90.0", u"%"}), u"1"},
              {Say(u"set_the"), u"3"},
              toAutomaticAt(20)}},
            {u"applied_rerange",
             {start,
              toManual,
              {Say(u"set_the"), u"2"},
              {Say(u"apply_new_20ma_input")},
              {Say(u"current_applied_process_val", {u"90.0", u"%"}), u"1"},
              {Say(u"set_the"), u"1"},
              {Say(u"apply_new_4ma_input")},
              {Say(u"current_applied_process_val", {u"90.0", u"%"}), u"1"},
              {Say(u"applied_value_too_high")},
              {Say(u"set_the"), u"3"},
              {Say(u"range_set") + "\n" + toAutomatic.page}}},
            {u"zero_trim",
             {start,
              toManual,
              {Say(u"this_will_affect_snsr_cal")},
              {Say(u"apply_0_input_to_snsr")},
              {Say(u"applied_value_too_high")},
              {Say(u"zero_the_input_and_try_again"), u"2"},
              {Say(u"zero_not_set") + "\n" + toAutomatic.page}}},
            {u"zero_trim",
             {start,
              toManual,
              {Say(u"this_will_affect_snsr_cal")},
              {Say(u"apply_0_input_to_snsr")},
              {Say(u"applied_value_too_high")},
              {Say(u"zero_the_input_and_try_again"), u"1"},
              {Say(u"apply_0_input_to_snsr"), u"", Close(87)},
              {Say(u"snsr_zero_succeeded") + "\n" + toAutomatic.page}}},
            {u"device_self_test",
             {start,
              toManual,
              {Say(u"about_to_perform_limited_selftest")},
              {Say(u"performing_selftest")},
              {Say(u"self_test_ok")},
              toAutomatic}},
            {u"device_self_test",
             {start,
              toManual,
              {Say(u"about_to_perform_limited_selftest")},
              {Say(u"performing_selftest"), u"", GarbleQuestionsHowItWent(1)},
              {Say(u"self_test_ok")},
              toAutomatic}},
            {u"device_self_test",
             {start,
              toManual,
              {Say(u"about_to_perform_limited_selftest")},
              {Say(u"performing_selftest"), u"", GarbleQuestionsHowItWent(100)},
              {Say(u"COMMUNICATION_SERVICE_ERROR_COMM_SYNC"), u"", [this] { actuator->Behave(); }},
              {Say(u"maybe_still_at_work")}}},
            {u"device_self_test",
             {start,
              toManual,
              {Say(u"about_to_perform_limited_selftest")},
              {Say(u"performing_selftest"), u"", [this] { actuator->Break(0x05); }},
              {Say(u"device_specific_status_0_1_BitEnumDescr")},
              {Say(u"device_specific_status_0_4_BitEnumDescr")},
              {Say(u"fault_before_auto")}}},
            {u"device_master_reset",
             {start,
              toManual,
              {Say(u"about_to_perform_device_reset")},
              {Say(u"device_reset_in_progress")},
              {Say(u"device_reset_ok")},
              toAutomatic}},
            {u"device_master_reset",
             {start,
              toManual,
              {Say(u"about_to_perform_device_reset")},
              {Say(u"device_reset_in_progress"), u"", FallSilent(4)},
              {Say(u"device_reset_ok")},
              toAutomatic}},
            {u"device_master_reset",
             {start,
              toManual,
              {Say(u"about_to_perform_device_reset")},
              {Say(u"device_reset_in_progress"), u"", FallSilent(100)},
              {Say(u"device_stuck_in_device_reset"), u"", [this] { actuator->Behave(); }}}},
            {u"makeItSquawk",
             {start,
              {Say(u"begin_squawk"), u"1"},
              {Say(u"change_number_of_squawks"), u"twice"},
              {Say(u"change_number_of_squawks"), u"2"},
              {Say(u"begin_squawk"), u"2", Refuse(72, ResponseCode::WriteProtected)},
              {Say(u"in_write_protect_mode")},
              {Say(u"begin_squawk"), u"2"},
              {Say(u"begin_squawk"), u"3", [this] { EXPECT_EQ(actuator->GetSquawkCount(), 2u); }}}},
            {u"device_variable_trim",
             {start,
              toManual,
              {Say(u"this_will_affect_snsr_cal")},
              {Say(u"connect_reference_meter_trim_dv")},
              {Say(u"select_fld_dev_var_snsr_trim"), u"2"},
              {Say(u"Command_not_implemented")},
              toAutomatic}},
            {u"device_variable_trim_reset",
             {start,
              toManual,
              {Say(u"this_will_affect_snsr_cal")},
              {Say(u"select_fld_dev_var_snsr_trim"), u"2"},
              {Say(u"Command_not_implemented")},
              toAutomatic}},
            {u"leave_fixed_current_mode", {start, toAutomatic}},
            {u"return_to_normal", {start, toAutomatic}},
            {u"warning_message", {start, {Say(u"remove_from_auto_befor_send")}}},
            {u"trim_warning", {start, {Say(u"trim_not_complete")}}},
            {u"no_limit", {start}},
            {u"calc_position", {start}},
            {u"calc_input_analog_signal", {start}},
            {u"calc_reverse_delay_time", {start}},
            {u"calc_running_time", {start}},
            {u"calc_partial_running_time", {start}},
            {u"force_digit_bit", {}},
            {u"transmitter_dac_trim",
             {start,
              toManual,
              {Say(u"connect_reference_meter")},
              {Say(u"setting_fld_dev_4_ma")},
              {Say(u"enter_meter_value"), u"4.1"},
              {Say(u"fld_dev_otpt_equal_ref_meter", {u"4.000"}), u"cancel"},
              {Say(u"trim_not_confirmed") + "\n" + toAutomatic.page}}},
            {u"device_master_reset",
             {start,
              toManual,
              {Say(u"about_to_perform_device_reset")},
              {Say(u"device_reset_in_progress"), u"", FallSilent(100)},
              {Say(u"device_stuck_in_device_reset"), u"cancel", [this] { actuator->Behave(); }}}},
        };
    }

    // Hides the Run of the base class and adds that the loop current must be free afterwards.
    // Tests in which the current is meant to stay fixed call MethodSession::Run by its full name,
    // since this check would fail there.
    void Run(std::u16string_view method, const MethodDialog::Person& person) {
        MethodSession::Run(Operations(), method, person);
        EXPECT_FALSE(IsCurrentFixed());
    }

    IOperations& Operations() { return *session->GetModel().GetOperations(); }
    // Asks the simulated actuator itself and not the session's memory, which may hold an older
    // status or none.
    bool IsCurrentFixed() { return actuator->Execute(0).deviceStatus & DeviceStatus::LoopCurrentFixed; }

    std::function<void()> MeterReads(double current) {
        // The value is captured by copy, as the function is called long after MeterReads has
        // returned. The tolerance of 0.001 mA is fine enough to tell the steps of the trim apart,
        // such as 4.06, 3.96 and 4.
        return [=, this] { EXPECT_NEAR(actuator->ReadMeter(), current, 0.001); };
    }
    std::function<void()> Open(uint32_t percent) { return Move(&SimulatedActuator::Open, percent); }
    std::function<void()> Refuse(uint8_t command, uint8_t responseCode) {
        return [=, this] {
            // Refuses a single time, so the conversation can go the same way again and succeed.
            // With command 72, for instance, the first squawk ends in the page about write
            // protection and the next one gets through.
            actuator->Misbehave({.command = command, .times = 1, .responseCode = responseCode});
        };
    }
    // After the next restart. Each unanswered request ends the connection.
    std::function<void()> FallSilent(int times) {
        // The first entry names no fault and takes up one command 0, so the silence begins only
        // with the second entry. Four lost connections are bridged and the reset ends well; a
        // hundred are more than the method waits for, and it reports a device that is stuck.
        return [=, this] {
            actuator->Misbehave({.command = 0, .times = 1});
            actuator->Misbehave({.command = 0, .times = times, .losesConnection = true});
        };
    }
    std::function<void()> GarbleReadingTheRange() {  // when it has been set
        // A single garbled answer must not be noticed by the user: the conversation goes straight
        // on to the next choice, without a page about an error.
        return [this] { actuator->Misbehave({.command = 15, .times = 1, .communicationStatus = 0x88}); };
    }
    std::function<void()> GarbleQuestionsHowItWent(int times) {
        // One garbled answer is made up for by another question, and the test ends with its
        // result. With 100 of them the method gives up, reports the communication error and says
        // that the actuator may still be at work.
        return
            [=, this] { actuator->Misbehave({.command = 48, .times = times, .communicationStatus = 0x88}); };
    }
    std::function<void()> Close(uint32_t percent) { return Move(&SimulatedActuator::Close, percent); }

  private:
    // Takes the direction as a pointer to a member function, so that Open and Close share the
    // timing and the stop.
    std::function<void()> Move(void (SimulatedActuator::*direction)(), uint32_t percent) {
        return [=, this] {
            (*actuator.*direction)();
            // The valve travels one per cent in 300 units of this sleep: Open(10) sleeps for 3000
            // and turns 50.0 % into 60.0 %. Stop has to follow, or the valve would go on moving
            // while the next pages are shown.
            pauses.Sleep(300 * percent);
            actuator->Stop();
        };
    }
};

// Plays the conversations in turn and holds each page against the next expected one. Missing
// pages, additional pages and pages in another order all fail.
TEST_F(Methods, AllDoTheirWorkAndSayWhatTheActuatorRefuses) {
    // Collects the names without duplicates, since several conversations may belong to one method.
    std::set<std::u16string> methods;
    for (const auto& [method, turns] : GetConversations()) {
        SCOPED_TRACE(text::ToUtf8(method));
        methods.insert(method);
        auto turn = turns.begin();
        Run(method, [&](const MethodPage& page) -> std::optional<MethodAnswer> {
            // No answer lets the countdown run its course. Countdowns are no turns, so they don't
            // appear in the conversations.
            if (page.IsCountdown()) return std::nullopt;
            const std::string text = text::ToUtf8(page.text);
            // Past the last turn there is nothing to compare or to type. Cancelling ends the
            // method, so that the test fails with the unexpected text instead of waiting for an
            // answer.
            if (turn == turns.end()) {
                ADD_FAILURE() << "Nobody expects \"" << text << '"';
                return MethodAnswer{u"cancel"};
            }
            EXPECT_THAT(text, HasSubstr(turn->page));
            turn->before();
            // Moves on to the next turn while still using the text of this one. The iterator must
            // be advanced for each page that is answered, or the comparison would stay on the same
            // turn.
            return page.Interpret((turn++)->typed);
        });
        // The message is evaluated only if the comparison fails, and then the iterator points to
        // the first page that didn't come. It is not dereferenced at the end of the list.
        EXPECT_EQ(turn, turns.end()) << turn->page;
    }
    // A procedure that is added to the table without a conversation makes this fail.
    EXPECT_EQ(methods.size(), std::size(Procedures::Methods));
    // With a control to show the pages, nothing may be left for the frame to say.
    EXPECT_EQ(TakeOutput(), "");
}

// Whatever happens to the actuator's answers, it gets its loop current back, or the user hears that it
// didn't.
TEST_F(Methods, AFixedCurrentIsReleasedWhateverWentWrong) {
    // The same command fixes the current and releases it, so the lists of expected commands count
    // both.
    constexpr uint8_t kFixCurrent = 40;
    const struct {
        const char* what;
        // Applied before the method starts, so it meets the first attempt to fix the current.
        std::function<void()> atStart;
        // Applied when 20 mA has been set and confirmed, so it meets the next level or the
        // release.
        std::function<void()> whileFixed;
        std::string told;
        // An undisturbed run sends three: 20 mA, 4 mA and the release. A refusal leaves nothing to
        // release, hence one. A lost answer leaves the outcome open, hence a second one for the
        // release. Busy 30 times makes 1 + 30 + 1 = 32: the only one accepted after the busy
        // answers is the release, so 4 mA was never set. Three lost releases make 1 + 3 + 1 = 5.
        std::vector<uint8_t> commands;
        // Whether the user cuts the waiting short. The release has to be sent all the same.
        bool cancelsCountdowns = false;
    } cases[] = {
        {"the answer is lost",
         [&] { actuator->Misbehave({.command = kFixCurrent, .times = 1, .answersAs = 2}); },
         [] {},
         Say(u"COMMUNICATION_SERVICE_RESULT_UNKNOWN"),
         {kFixCurrent, kFixCurrent}},
        {"the request is lost",
         [&] { actuator->Misbehave({.command = kFixCurrent, .times = 1, .losesConnection = true}); },
         [] {},
         Say(u"COMMUNICATION_SERVICE_RESULT_UNKNOWN"),
         {kFixCurrent, kFixCurrent}},
        {"the request is refused",
         [&] {
             actuator->Misbehave(
                 {.command = kFixCurrent, .times = 1, .responseCode = ResponseCode::WriteProtected});
         },
         [] {},
         Say(u"in_write_protect_mode"),
         {kFixCurrent}},
        {"another actuator may have taken its place",
         [] {},
         [&] { channel->EndConnections(); },
         Say(u"DEVICE_COMMUNICATION_ERROR"),
         {kFixCurrent, kFixCurrent}},
        {"the actuator is busy for a while", [] {},
         [&] {
             // Thirty is more than the method spends on setting the next level, so the busy
             // answers reach into the release, which has to outlast them.
             actuator->Misbehave({.command = kFixCurrent, .times = 30, .responseCode = ResponseCode::Busy});
         },
         Say(u"busy"), std::vector<uint8_t>(32, kFixCurrent)},
        {"the user doesn't wait", [] {}, [] {}, Say(u"loop_may_be_returned_to_auto"),
         std::vector<uint8_t>(3, kFixCurrent), true},
        {"the answers to the release are lost, too", [] {},
         [&] { actuator->Misbehave({.command = kFixCurrent, .times = 3, .answersAs = 2}); },
         Say(u"loop_may_be_returned_to_auto"), std::vector<uint8_t>(5, kFixCurrent)},
        {"and so are the connections", [] {},
         [&] { actuator->Misbehave({.command = kFixCurrent, .times = 3, .losesConnection = true}); },
         Say(u"loop_may_be_returned_to_auto"), std::vector<uint8_t>(5, kFixCurrent)},
        {"there is a warning each time",
         [&] { actuator->Misbehave({.command = kFixCurrent, .responseCode = ResponseCode::UpdateFailure}); },
         [] {}, Say(u"fld_dev_otpt_fixed", {u"20.000"}), std::vector<uint8_t>(3, kFixCurrent)},
        {"only the next level is refused, and nobody knows why", [] {},
         [&] { actuator->Misbehave({.command = kFixCurrent, .times = 1, .responseCode = 77}); },
         text::ToUtf8(text::Format(GetLanguageText(u"RESPONSE_CODE_NUMBER"), 77u)) +
             Say(u"loop_may_be_returned_to_auto"),
         std::vector<uint8_t>(3, kFixCurrent)},
        {"its answers are always too short",
         [&] { actuator->Misbehave({.command = kFixCurrent, .extraBytes = -2}); }, [] {},
         Say(u"loop_may_be_returned_to_auto"), std::vector<uint8_t>(4, kFixCurrent)},
        {"the malfunction of something else",
         [&] { actuator->Misbehave({.deviceStatus = DeviceStatus::Malfunction}); }, [] {},
         Say(u"loop_may_be_returned_to_auto"), std::vector<uint8_t>(3, kFixCurrent)},
    };
    // All cases use the same actuator, so each one must begin with a free current and no fault
    // left over.
    for (const auto& test : cases) {
        SCOPED_TRACE(test.what);
        test.atStart();
        // Throws away what was recorded before, so that the list at the end holds this method's
        // commands and those of the checks after it.
        actuator->TakeCommands();
        std::string heard;
        // The answers to the menu of levels: first 20 mA, then 4 mA, then the end. Pages without
        // choices are just confirmed and use up none of them.
        std::deque<std::u16string> choices = {u"2", u"1", u"4"};
        pauses.SetRealWait(test.cancelsCountdowns ? 50 : 0);  // for the user to catch them
        Run(u"transmitter_loop_test", [&](const MethodPage& page) -> std::optional<MethodAnswer> {
            if (page.IsCountdown()) return page.Interpret(test.cancelsCountdowns ? u"cancel" : u"");
            heard += text::ToUtf8(page.text);
            // The newest text stands at the end, so this matches only while the page for 20 mA is
            // on show. The fault is then in place before the next command is sent.
            if (heard.ends_with(Say(u"fld_dev_otpt_fixed", {u"20.000"}))) test.whileFixed();
            if (heard.size() > 5000) return page.Interpret(u"cancel");  // it would go on for ever
            if (page.choices.empty()) return page.Interpret(u"");
            const std::u16string choice = choices.front();
            choices.pop_front();
            return page.Interpret(choice);
        });
        // What the frame was told apart from the pages. The reason may appear in either place, so
        // both are searched together.
        const std::string told = TakeOutput();
        EXPECT_THAT(heard + told, HasSubstr(test.told));
        // Once for what the user has sent, and once for all that was tried to release it.
        const std::string lost = Say(u"COMMUNICATION_SERVICE_RESULT_UNKNOWN") + " ";
        EXPECT_THAT(told, testing::Not(HasSubstr(lost + lost + lost)));
        std::vector<uint8_t> commands = actuator->TakeCommands();
        // The method also sends other commands, for instance to read the status. Their number is
        // not what this test is about.
        std::erase_if(commands, [](uint8_t command) { return command != kFixCurrent; });
        EXPECT_EQ(commands, test.commands);
        // Faults without a number of times would otherwise last into the next case.
        actuator->Behave();
    }
}

// Lets the release fail in three ways, and each time ends the method once by the user's answer and
// once from outside. The message must reach whoever can still show it.
TEST_F(Methods, WhatCannotBeReleasedIsToldByThePageOrWithoutAControlByTheFrame) {
    wire::Bytes otherActuator = actuator->Execute(0).data;
    ++otherActuator.at(11);  // the last byte of its serial number
    const struct {
        const char* what;
        std::function<void()> goWrong;
        std::string reason;
        // How many times the release is sent. Without an answer, or with another actuator at the
        // other end, it must be 0: the command may go only to the actuator whose current was
        // fixed.
        size_t releases;
    } cases[] = {
        {"it refuses",
         [&] { actuator->Misbehave({.command = 40, .responseCode = ResponseCode::WriteProtected}); },
         Say(u"in_write_protect_mode"), 1},
        {"no answer comes", [&] { actuator->Misbehave({.losesConnection = true}); },
         Say(u"CANNOT_CONNECT_TO_DEVICE"), 0},
        {"another actuator answers", [&] { actuator->Misbehave({.command = 0, .data = otherActuator}); },
         Say(u"another_actuator_answers"), 0},
    };
    for (const auto& test : cases) {
        // With the control open, the last page has to tell the reason. With the control closed no
        // page can, so the frame's output must.
        for (const bool isControlClosed : {false, true}) {
            SCOPED_TRACE(test.what + std::string(isControlClosed ? " any more" : ""));
            std::string heard;
            // The base class's Run, because the current is still fixed when the method ends.
            MethodSession::Run(
                Operations(), u"transmitter_loop_test",
                [&](const MethodPage& page) -> std::optional<MethodAnswer> {
                    if (page.IsCountdown()) return std::nullopt;
                    heard = text::ToUtf8(page.text);
                    // Pages before the 4 mA page are confirmed. A page that says that the current
                    // is still fixed is answered with "cancel", since confirming it could ask for
                    // another attempt.
                    if (heard != Say(u"fld_dev_otpt_fixed", {u"4.000"}))
                        return page.Interpret(
                            heard.find(Say(u"loop_current_still_fixed")) == heard.npos ? u"" : u"cancel");
                    // Forgets the command that has just fixed the current at 4 mA, so that the
                    // count below holds nothing but attempts to release it.
                    actuator->TakeCommands();
                    test.goWrong();
                    // Makes the release need a new connection. On that one the actuator is
                    // identified again with command 0, which is where the changed serial number is
                    // noticed.
                    channel->EndConnections();
                    if (!isControlClosed) return page.Interpret(u"cancel");
                    // Ends the method from outside while its page is on show; the page itself gets
                    // no answer.
                    Operations().CancelMethod();
                    return std::nullopt;
                });
            EXPECT_THAT(isControlClosed ? TakeOutput() : heard,
                        testing::AllOf(HasSubstr(test.reason), HasSubstr(Say(u"loop_current_still_fixed"))));
            EXPECT_EQ(std::ranges::count(actuator->TakeCommands(), 40), test.releases);
            // Must come before the release below, which would otherwise meet the same fault.
            actuator->Behave();
            EXPECT_TRUE(IsCurrentFixed());
            TakeOutput();
            // Frees the current for the next round, and Run checks that it is free.
            Run(u"leave_fixed_current_mode", [](const MethodPage& page) { return page.Interpret(u""); });
        }
    }
}

// The last page of a method may send the loop back to automatic only if the current is known to be
// free. If it is fixed, the page asks for its release first; if nobody can tell, it asks for a
// check.
TEST_F(Methods, SendNoLoopBackToAutomaticWhoseCurrentIsFixed) {
    std::string heard;
    // Confirms every page and keeps the latest text, so that the last page is left for comparison.
    const auto listen = [&](const MethodPage& page) {
        heard = text::ToUtf8(page.text);
        return page.Interpret(u"");
    };
    // The bytes 41 20 00 00 are 10.0 as a big-endian IEEE 754 number. They go to the actuator
    // directly, so the methods below find a fixed current that they haven't set and don't have to
    // release.
    actuator->Execute(40, {0x41, 0x20, 0, 0});  // 10 mA, left over from an earlier test
    MethodSession::Run(Operations(), u"device_self_test", listen);
    EXPECT_EQ(heard, Say(u"release_before_auto"));
    const std::string unconfirmed = Say(u"procedure_failed") + "\n" + Say(u"change_not_confirmed") + "\n";
    // The connection is lost once, at the trim itself. Whether the zero was set remains unknown,
    // but the status can be read again afterwards, so the page can still name the fixed current.
    actuator->Misbehave({.command = 43, .times = 1, .losesConnection = true});
    MethodSession::Run(Operations(), u"zero_trim", listen);
    EXPECT_EQ(heard, unconfirmed + Say(u"release_before_auto"));
    // Now no request is answered at all. The state of the current can't be read, and the advice
    // changes from releasing it to checking it.
    actuator->Misbehave({.losesConnection = true});
    MethodSession::Run(Operations(), u"zero_trim", listen);
    EXPECT_EQ(heard, unconfirmed + Say(u"check_before_auto"));
    actuator->Behave();
    Run(u"leave_fixed_current_mode", listen);
    Run(u"device_self_test", listen);
    EXPECT_EQ(heard, Say(u"loop_may_be_returned_to_auto"));

    int pages = 0;
    MethodSession::Run(Operations(), u"zero_trim", [&](const MethodPage& page) {
        listen(page);
        // The fourth page asks for zero input, after the start, the change to manual and the
        // warning about the calibration. Cancelling there leaves the zero as it was.
        if (++pages != 4) return page.Interpret(u"");
        actuator->Execute(40, {0x41, 0x20, 0, 0});  // somebody else does it while the page waits
        return page.Interpret(u"cancel");
    });
    // The current was free when the method began. The advice is right only if the status is read
    // at the end and not remembered from the start.
    EXPECT_EQ(heard, Say(u"zero_not_set") + "\n" + Say(u"release_before_auto"));
    Run(u"leave_fixed_current_mode", listen);
}

TEST_F(Methods, ClaimNothingAboutAnActuatorThatDoesntAnswer) {
    // One and the same parameter is watched through all the runs; its validity shows whether the
    // session still believes in an old status.
    const auto& deviceStatus =
        *session->GetMemory(MemoryKind::Online).GetPrimitiveParameter(StandardHartParameter::DeviceStatus);
    for (const std::u16string_view method : {u"leave_fixed_current_mode", u"transmitter_loop_test"}) {
        SCOPED_TRACE(text::ToUtf8(method));
        // A successful run first, so that there is a valid status that the silence can make
        // invalid.
        Run(u"leave_fixed_current_mode", [](const MethodPage& page) { return page.Interpret(u""); });
        EXPECT_TRUE(deviceStatus.IsValid());
        actuator->Misbehave({.losesConnection = true});
        std::string heard;
        Run(method, [&](const MethodPage& page) -> std::optional<MethodAnswer> {
            if (page.IsCountdown()) return std::nullopt;
            heard += text::ToUtf8(page.text);
            // The page that offers another try would come back as long as nothing answers, so it
            // is cancelled.
            return page.Interpret(heard.ends_with(Say(u"loop_current_try_again")) ? u"cancel" : u"");
        });
        // The actuator was silent from the start, so the method has fixed nothing, and saying that
        // the current is still fixed would be made up.
        EXPECT_THAT(heard, testing::Not(HasSubstr(Say(u"loop_current_still_fixed"))));
        // An old status must not be shown as the present one.
        EXPECT_FALSE(deviceStatus.IsValid());
        actuator->Behave();
    }
}

TEST_F(Methods, GiveNoAllClearWhileTheActuatorMayStillTestItself) {
    // Three ways to leave the end of the self-test open: the question about it gets busy answers
    // without end, its connection is lost, or the connection is lost at the start command, which
    // may have arrived.
    for (const Misbehaviour& wrong : {Misbehaviour{.command = 48, .responseCode = ResponseCode::Busy},
                                      Misbehaviour{.command = 48, .times = 1, .losesConnection = true},
                                      Misbehaviour{.command = 41, .times = 1, .losesConnection = true}}) {
        std::string heard;
        MethodSession::Run(Operations(), u"device_self_test",
                           [&](const MethodPage& page) -> std::optional<MethodAnswer> {
                               if (page.IsCountdown()) return std::nullopt;
                               heard = text::ToUtf8(page.text);
                               // The page comes before the start command, so the fault is in place
                               // for command 41 as well as for the questions with command 48.
                               if (heard == Say(u"performing_selftest")) actuator->Misbehave(wrong);
                               const bool isStuck = heard == Say(u"device_stuck_in_self_test");
                               return page.Interpret(isStuck ? u"cancel" : u"");
                           });
        // Only the last page counts. It must express the doubt, whether the user gave up waiting
        // or the method failed by itself.
        EXPECT_THAT(heard, testing::AnyOf(Say(u"device_stuck_in_self_test"),
                                          Say(u"procedure_failed") + "\n" + Say(u"maybe_still_at_work")))
            << int{*wrong.command};
        actuator->Behave();
        TakeOutput();
    }
}

TEST_F(Methods, WarnOfAnUnconfirmedTrimAlsoWhenTheCurrentCantBeReleased) {
    std::string heard;
    Run(u"transmitter_dac_trim", [&](const MethodPage& page) -> std::optional<MethodAnswer> {
        if (page.IsCountdown()) return std::nullopt;
        heard = text::ToUtf8(page.text);
        // The actuator stays silent, so trying again would lead back to this page.
        if (heard.ends_with(Say(u"loop_current_try_again"))) return page.Interpret(u"cancel");
        if (heard != Say(u"enter_meter_value")) return page.Interpret(u"");
        // From here on neither the trim nor the release gets an answer. Both go wrong at once, and
        // the warning about one must not push out the other.
        actuator->Misbehave({.losesConnection = true});
        return page.Interpret(u"4.1");
    });
    // Compares with the last page, which is the one that stays with the user.
    EXPECT_THAT(heard, HasSubstr(Say(u"trim_not_confirmed")));
    actuator->Behave();
    Run(u"leave_fixed_current_mode", [](const MethodPage& page) { return page.Interpret(u""); });
}

// The counterpart of the tests about doubtful outcomes: here the command was refused, arrived
// garbled or was never sent. The actuator has certainly not acted, and a warning would be a false
// alarm.
TEST_F(Methods, FearNothingThatTheActuatorHasNeverDone) {
    const auto behave = [this](const Misbehaviour& wrong) {
        // Copies the fault although it comes in by reference. The callers pass a temporary, which
        // is gone by the time the function runs.
        return [=, this] { actuator->Misbehave(wrong); };
    };
    const struct {
        std::u16string_view method, page;
        std::function<void()> before;
    } cases[] = {
        {u"device_self_test", u"about_to_perform_limited_selftest",
         behave({.command = 41, .communicationStatus = 0x88})},
        {u"device_self_test", u"about_to_perform_limited_selftest",
         behave({.command = 41, .responseCode = 16})},
        {u"device_self_test", u"about_to_perform_limited_selftest", [this] { channel->EndConnections(); }},
        {u"transmitter_dac_trim", u"enter_meter_value", behave({.command = 45, .communicationStatus = 0x88})},
        {u"transmitter_dac_trim", u"enter_meter_value", [this] { channel->EndConnections(); }},
    };
    for (const auto& [method, last, before] : cases) {
        SCOPED_TRACE(text::ToUtf8(method));
        std::string heard;
        Run(method, [&](const MethodPage& page) -> std::optional<MethodAnswer> {
            if (page.IsCountdown()) return std::nullopt;
            heard = text::ToUtf8(page.text);
            // The fault begins at the page named by the case, directly before its answer sets off
            // the command concerned.
            if (heard != Say(last)) return page.Interpret(u"");
            before();
            return page.Interpret(last == u"enter_meter_value" ? u"4.1" : u"");
        });
        // The whole text is compared, not a part of it, so an added line such as the one about an
        // unconfirmed change would fail.
        EXPECT_EQ(heard, Say(u"procedure_failed") + "\n" + Say(u"loop_may_be_returned_to_auto"));
        actuator->Behave();
        TakeOutput();
    }
}

// It needs them most.
TEST_F(Methods, ShowWhatAnActuatorWithAMalfunctionHasFound) {
    const std::string bit = Say(u"device_specific_status_0_1_BitEnumDescr");
    const struct {
        std::u16string_view method;
        // Each bit stands for one fault with a text of its own. In the conversations above 0x05 =
        // 0x01 + 0x04 gives two pages, one for bit 1 and one for bit 4. With 0 the malfunction is
        // reported without a known cause.
        uint8_t faults;
        std::string result;
    } cases[] = {
        {u"device_self_test", 0x00, Say(u"self_test_malfunction")},
        {u"device_self_test", 0x01, bit + "\r\n" + Say(u"known_to_the_maker")},
        {u"device_master_reset", 0x00, Say(u"device_reset_malfunction")},
    };
    for (const auto& [method, faults, result] : cases) {
        SCOPED_TRACE(result);
        actuator->Break(faults);
        // Names no command and no number of times, so the status goes with all answers until
        // Behave. The methods must go on to the result in spite of it.
        actuator->Misbehave({.deviceStatus = DeviceStatus::Malfunction | DeviceStatus::MoreStatusAvailable});
        std::vector<std::string> heard;
        Run(method, [&](const MethodPage& page) -> std::optional<MethodAnswer> {
            if (page.IsCountdown()) return std::nullopt;
            heard.push_back(text::ToUtf8(page.text));
            return page.Interpret(u"");
        });
        // Start, change to manual, announcement, progress, result and final advice make six. This
        // has to be an ASSERT, since the lines below read the fifth and the sixth element.
        ASSERT_EQ(heard.size(), 6u);
        EXPECT_EQ(heard[4], result);
        EXPECT_EQ(heard[5], Say(u"fault_before_auto"));
        actuator->Behave();
        EXPECT_EQ(TakeOutput(), "");
    }
}

// Its alarms are no part of what the restart asks for.
TEST_F(Methods, ARestartClaimsNothingAboutAlarms) {
    // The alarm is active throughout, so a page that claimed that there was no fault would be
    // wrong.
    actuator->SetAlarm(Alarm::MotorOverheated, true);
    std::string heard;
    Run(u"device_master_reset", [&](const MethodPage& page) -> std::optional<MethodAnswer> {
        if (page.IsCountdown()) return std::nullopt;
        heard += text::ToUtf8(page.text);
        return page.Interpret(u"");
    });
    EXPECT_THAT(heard, HasSubstr(Say(u"device_reset_ok")));
    EXPECT_THAT(heard, testing::Not(HasSubstr("no fault")));
}

// The user has closed the valve of one actuator; another one may answer on the next connection.
TEST_F(Methods, WorkOnTheActuatorForWhichTheyWereBegun) {
    for (const std::u16string_view method :
         {u"zero_trim", u"applied_rerange", u"device_self_test", u"device_master_reset"}) {
        SCOPED_TRACE(text::ToUtf8(method));
        // The round before has ended with a lost connection, so the session gets up to date first.
        // Its commands are then thrown away, as only those of the method are to be judged.
        EXPECT_TRUE(session->Upload());
        actuator->TakeCommands();
        TakeOutput();
        bool isLost = false;
        MethodSession::Run(Operations(), method, [&](const MethodPage& page) -> std::optional<MethodAnswer> {
            if (page.IsCountdown()) return std::nullopt;
            // Ends the connections at the first page that waits, and not again. The method has
            // begun with one connection and finds itself on another.
            if (!std::exchange(isLost, true)) channel->EndConnections();
            // The first choice where there is one, so that a method that wrongly goes on would
            // really send its command and be caught.
            return page.Interpret(page.choices.empty() ? u"" : u"1");
        });
        // Identifying the actuator again is allowed, but nothing that tests, resets or changes it.
        // It holds although the same actuator would answer: the user hears of the interruption
        // instead.
        EXPECT_THAT(actuator->TakeCommands(), testing::Each(0)) << "only who it is";
        EXPECT_THAT(TakeOutput(), HasSubstr(Say(u"DEVICE_COMMUNICATION_ERROR")));  // it would answer
    }
}

// A second language, for one.
TEST_F(Methods, TextsAreShownAsTheyAre) {
    constexpr char16_t kKey[] = u"trim_not_complete";
    const std::u16string english = GetLanguageText(kKey);
    // Long and outside ASCII, so that a text that is cut or converted with losses on its way to
    // the page would differ.
    const std::u16string greek(300, u'Ω');
    GetLanguageSupport()->AddText(kKey, greek);
    std::u16string shown;
    Run(u"trim_warning", [&](const MethodPage& page) {
        shown = page.text;
        return page.Interpret(u"");
    });
    // Puts the text back before the comparison, since the language support is shared with the
    // other tests.
    GetLanguageSupport()->AddText(kKey, english);
    EXPECT_EQ(shown, greek);
}

TEST_F(Methods, CalculationsFollowTheDeviceAndAreNoEdits) {
    IVirtualMemory& online = session->GetMemory(MemoryKind::Online);
    const auto at = [&](Catalogue::ParameterId id) { return online.GetPrimitiveParameter(id); };
    // Raw bytes as the device would send them, so that the calculation starts from the device's
    // values and not from something typed.
    struct Given {
        Catalogue::ParameterId id;
        std::vector<uint8_t> bytes;
    };
    // For the position, 03 00 and E8 make 0x03E8 = 1000 tenths of a per cent, which is 100 %. For
    // the analog signal, 255 steps give about 19.89, or 0.078 for each step. For no_limit the
    // border lies above 100: 101 gives 1 and 100 gives 0.
    const struct {
        std::u16string method;
        std::vector<Given> given;
        Catalogue::ParameterId result;
        double expected;
    } cases[] = {
        {u"calc_position",
         {{u"actuator_position_01percent_of_opening", {3, 0}},
          {u"actuator_position_01percent_of_opening2", {0xE8}}},
         u"actuator_position_01percent_of_opening_float",
         100},
        {u"calc_input_analog_signal", {{u"analog_signal", {255}}}, u"analog_signal_float", 19.89000129699707},
        {u"calc_input_analog_signal", {{u"analog_signal", {0}}}, u"analog_signal_float", 0},
        {u"force_digit_bit",
         {{u"force_digital_position_input", {1}}, {u"Force_Digital_command", {0}}},
         u"Hart_control_mode",
         1},
        {u"force_digit_bit", {{u"Force_Digital_command", {1}}}, u"Hart_control_mode", 2},
        {u"no_limit", {{u"open_breakout_torque_setting_var", {101}}}, u"no_limit_ascii", 1},
        {u"no_limit", {{u"open_breakout_torque_setting_var", {100}}}, u"no_limit_ascii", 0},
    };
    for (const auto& test : cases) {
        for (const auto& [id, bytes] : test.given)
            online.SetValueBytes(id, bytes);
        online.GetBufferAdministration()->UpdateBeneathEdits(false);
        Run(test.method, [](const MethodPage& page) { return page.Interpret(u""); });
        // Compared exactly, so the last digits of 19.89000129699707 belong to the expected result.
        EXPECT_EQ(at(test.result)->GetValueWrapper()->GetDouble(), test.expected);
        // The method writes its result into the online memory. If that counted as an edit, the
        // value would appear among those the user has changed.
        EXPECT_THAT(online.GetModifiedParameterIds(), IsEmpty());
    }
}

// Cancels methods at chosen moments instead of following their conversations to the end.
class MethodsThreads : public Methods {
  protected:
    // The user presses cancel on a page; the method is cancelled from outside while a page is on
    // show; or it is cancelled in the middle of an exchange with the actuator.
    enum class Moment { PageByPerson, PageFromOutside, Exchange };

    // Cancels at the method's n-th page or exchange, which is the first one for 0. False: there are fewer.
    bool RunAndCancel(const Conversation& conversation, Moment moment, int n) {
        const auto& [method, turns] = conversation;
        bool isCancelled = false;
        // Atomic because it can be set during an exchange and is read where the pages are
        // answered, which need not be the same thread.
        std::atomic<bool> isControlClosed = false;
        const auto closeControl = [&] {
            // Both are set before CancelMethod, so that a page that appears meanwhile finds nobody
            // to answer it. The waiting time goes back to 0, as there is no countdown left for a
            // person to catch.
            isCancelled = isControlClosed = true;
            pauses.SetRealWait(0);
            EXPECT_TRUE(Operations().CancelMethod());
        };
        int exchanges = 0;
        channel->React([&](ChannelCall call) {
            // The conditions are evaluated from left to right, so only transactions are counted,
            // and only when exchanges matter. Being equal to n happens once, so the method is
            // cancelled once. With n = 2 it is the third transaction.
            if (moment == Moment::Exchange && call == ChannelCall::Transaction && exchanges++ == n)
                closeControl();
            // The exchange is completed as usual, so the method has to notice the cancel by itself
            // and not by a communication error.
            return Reaction::Answer;
        });
        pauses.SetRealWait(moment == Moment::Exchange ? 0 : 2);  // for the person to catch a countdown
        int pages = 0;
        auto turn = turns.begin();
        Run(method, [&](const MethodPage& page) -> std::optional<MethodAnswer> {
            // Stays true after the n-th page, because that page may have no cancel button; the
            // next page that has one is taken then. The count includes countdowns.
            const bool isNow = moment != Moment::Exchange && pages++ >= n;
            if (isNow && moment == Moment::PageFromOutside && !isControlClosed) closeControl();
            // Once the control is closed, the method must end without another answer.
            if (isControlClosed) return std::nullopt;
            const MethodAnswer ok{u"ok"};
            if (isNow && page.Has(u"cancel")) {
                isCancelled = true;
                return page.Interpret(u"cancel");
            }
            if (page.IsCountdown()) return std::nullopt;
            // What is typed need not fit: the actuator remembers what former runs have done to it.
            return page.Interpret(turn == turns.end() ? u"cancel" : (turn++)->typed).value_or(ok);
        });
        // False means that the method ended before the chosen moment, which tells the caller to
        // stop counting.
        return isCancelled;
    }
};

// Each time the method ends, the loop current follows the valve again, and the next method starts as usual.
TEST_F(MethodsThreads, AllCanBeCancelledAtAnyMoment) {
    int cancelled = 0;
    for (const Conversation& conversation : GetConversations()) {
        for (const Moment moment : {Moment::PageByPerson, Moment::PageFromOutside, Moment::Exchange}) {
            // Goes from the first page or exchange to the last without knowing their number
            // beforehand.
            for (int n = 0; RunAndCancel(conversation, moment, n); ++n) {
                ++cancelled;
                int pages = 0;
                // A short method that needs no actuator work shows that nothing of the cancelled
                // one is left. Its two pages are the start and the warning; a cancel that lingered
                // would cut them short.
                Run(u"warning_message", [&](const MethodPage& page) {
                    ++pages;
                    return page.Interpret(u"");
                });
                EXPECT_EQ(pages, 2) << text::ToUtf8(conversation.method) << ", " << static_cast<int>(moment)
                                    << ", " << n;
            }
        }
    }
    // Without this the test would also pass if no cancel ever took place and each inner loop ended
    // at once.
    EXPECT_GT(cancelled, 200);
}

// No dialog answers the pages here, so the method can end in time only if the cancel is heeded.
// Fifty rounds let the cancel fall on slightly different moments of the start.
TEST_F(MethodsThreads, ACancelRightAfterTheStartCounts) {
    for (int i = 0; i < 50; ++i) {
        const HANDLE ended = session->Start(
            [&] { Operations().ExecuteMethodByName(u"transmitter_loop_test", MethodDialog::Key); });
        // Before the method runs there would be nothing to cancel, so the test waits for the
        // earliest moment at which CancelMethod can succeed.
        while (!Operations().IsMethodRunning())
            std::this_thread::yield();
        EXPECT_TRUE(Operations().CancelMethod());
        // Keeps handling window messages while it waits, so that a method that needs this thread
        // isn't blocked by it. A cancel that got lost shows after ten seconds as a failure instead
        // of a hang.
        EXPECT_TRUE(WaitForSingleObjectPumpingMessages(ended, 10'000));
    }
}

}  // namespace
