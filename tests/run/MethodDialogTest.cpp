/*
 * Tests how a typed line becomes the answer to a method page, and runs the loop test of the device
 * through a dialog: once to its end with prepared lines, once with the session destroyed in the
 * middle. The person is asked on the dialog's thread while the method waits on another.
 */
#include "run/MethodDialog.h"

#include "DeviceModel/methods/Operations.h"
#include "platform/text/Text.h"
#include "run/ActuatorSession.h"

namespace {

using testing::HasSubstr;

TEST(MethodPage, UnderstandsWhatIsTyped) {
    const auto interpret = [](const MethodPage& page, std::u16string_view line) {
        const std::optional<MethodAnswer> answer = page.Interpret(line);
        return answer ? text::ToUtf8(answer->button + u" " + answer->value.value_or(u"-")) : "asks again";
    };
    const MethodPage message{.buttons = {u"ok", u"cancel"}};
    EXPECT_EQ(interpret(message, u""), "ok -");
    EXPECT_EQ(interpret(message, u"Cancel"), "cancel -");
    EXPECT_EQ(interpret(message, u"no"), "asks again");
    // Choices are typed by their place, counted from 1: "2" gives the second one's value, 1. "4"
    // is refused as there are two choices, although "4 mA" begins with it.
    const MethodPage list{
        .choices = {{u"4 mA", u"0"}, {u"End", u"1"}}, .value = u"0", .buttons = {u"ok", u"cancel"}};
    EXPECT_EQ(interpret(list, u""), "ok -");
    EXPECT_EQ(interpret(list, u"2"), "ok 1");
    EXPECT_EQ(interpret(list, u"4"), "asks again");
    // An empty line stands for OK, so it must not press a lone cancel.
    const MethodPage countdown{.buttons = {u"cancel"}};
    EXPECT_EQ(interpret(countdown, u""), "asks again");
}

class MethodDialogThreads : public ActuatorSession {};

TEST_F(MethodDialogThreads, AnswersAMethodPageByPage) {
    IOperations& operations = *session->GetModel().GetOperations();
    // One line for each page that isn't a countdown. The 12 is the current that a later page
    // reports as 12.000 mA.
    std::deque<std::u16string> lines = {u"", u"", u"3", u"12", u"", u"4", u""};
    std::vector<std::string> read;
    {
        MethodDialog dialog(frame, operations, [&](const MethodPage& page) -> std::optional<MethodAnswer> {
            read.push_back(text::ToUtf8(page.text));
            if (page.IsCountdown()) return std::nullopt;
            const std::u16string line = lines.front();
            lines.pop_front();
            return page.Interpret(line);
        });
        // The dialog's end right after this waits for its remaining pages, so both containers can
        // then be read without a lock.
        session->Do([&] { operations.ExecuteMethodByName(u"transmitter_loop_test", MethodDialog::Key); });
    }
    EXPECT_THAT(lines, testing::IsEmpty());
    EXPECT_THAT(read, testing::Contains(HasSubstr("holds the loop current at 12.000 mA")));
    EXPECT_THAT(read.back(), HasSubstr("automatic"));
}

TEST_F(MethodDialogThreads, TheActuatorGetsItsLoopCurrentBackWhenTheProgramEndsInTheMiddle) {
    IOperations& operations = *session->GetModel().GetOperations();
    Threading::CEvent isFixed(true, false);
    bool isThere = true;
    const MethodDialog dialog(frame, operations, [&](const MethodPage& page) -> std::optional<MethodAnswer> {
        // Once false it stays false, so no page after this one is answered, whatever it says.
        isThere = isThere && !page.text.starts_with(u"The actuator holds the loop current at 4");
        if (isThere) return MethodAnswer{u"ok"};
        isFixed.Set();
        return std::nullopt;
    });
    session->Start([&] { operations.ExecuteMethodByName(u"transmitter_loop_test", MethodDialog::Key); });
    WaitForSingleObject(isFixed.GetHandle(), INFINITE);
    // Drops what was sent so far. The 40 found below, HART's command for fixed current mode, must
    // then come from the session's end.
    actuator->TakeCommands();
    session.reset();
    EXPECT_THAT(actuator->TakeCommands(), testing::Contains(40));
}

}  // namespace
