/*
 * Runs the program and its methods within the test process and checks the text they write. Show
 * makes a whole run for a given terminal width, and RunWith plays a person who types one answer
 * per line. Both write to the same two streams, so output adds up within a test until it is
 * cleared. Registration happens once, before the first test, while each test has a temporary
 * folder of its own for the data set file.
 */
#include "run/Program.h"

#include <sstream>

#include "platform/text/Text.h"
#include "support/TemporaryFolder.h"

namespace {

using testing::HasSubstr;
using testing::Not;

class Program : public testing::Test {
  protected:
    static void SetUpTestSuite() { EXPECT_EQ(text::ToUtf8(RegisterDtm()), ""); }

    bool Show(size_t columns, bool isRefusing = false) {
        Console console(output_, errors_, columns);
        return RunProgram({.isRefusing = isRefusing, .dataSetFile = folder_.In(u"FV-101.bin")}, console);
    }

    void RunWith(const std::string& answers, std::u16string_view method) {
        std::istringstream lines(answers);
        Console console(output_, errors_, 40);
        Answers typed(lines);
        EXPECT_TRUE(RunMethod(method, {}, console, typed));
    }

    const TemporaryFolder folder_;
    std::ostringstream output_, errors_;
};

TEST_F(Program, ShowsAnActuatorBeingReadChangedAndStored) {
    EXPECT_TRUE(Show(Console::NoTerminal));
    EXPECT_THAT(output_.str(), HasSubstr("from 15 % to 20 %"));
    EXPECT_THAT(output_.str(), HasSubstr("nothing changed"));
    EXPECT_THAT(output_.str(), HasSubstr("45 exchanges"));
    EXPECT_THAT(output_.str(), Not(HasSubstr("##")));
    EXPECT_EQ(errors_.str(), "");
}

TEST_F(Program, ShowsTheMenusOfTheActuator) {
    EXPECT_TRUE(Show(80));
    EXPECT_THAT(output_.str(), HasSubstr("\n\nOperating data\n"
                                         "  Total starts                      1289\n"
                                         "  Total running time                14 h\n"));
    EXPECT_THAT(output_.str(), HasSubstr("Local password (3 characters)     ***\n"));
    EXPECT_THAT(output_.str(), HasSubstr("\n  No    Actuator fault; Control signal missing; "));
    EXPECT_THAT(output_.str(), Not(HasSubstr("\n\nActuator\n")));  // has nothing but other menus
}

TEST_F(Program, FitsTheTerminal) {
    constexpr std::string_view kErased = "\r\x1b[K";  // a progress line, which leaves nothing behind
    for (const size_t columns : {size_t{40}, size_t{80}}) {
        output_.str("");
        EXPECT_TRUE(Show(columns));
        Console console(output_, errors_, columns);
        PrintMethods(console);
        std::string output = output_.str();
        // The text before and after an erasure shares one line of the stream but never one line of
        // the screen. A line break in its place lets each part be measured by itself.
        for (size_t at; (at = output.find(kErased)) != output.npos;)
            output.replace(at, kErased.size(), "\n");
        std::istringstream lines(output);
        for (std::string line; std::getline(lines, line);) {
            const bool isPath = line.starts_with("/");  // stays whole
            // Measured after conversion from UTF-8, where "°" would count as two bytes though it
            // takes one column.
            EXPECT_TRUE(isPath || text::FromUtf8(line).size() <= columns) << line;
        }
    }
}

TEST_F(Program, RunsAMethodForWhoeverAnswersItsPages) {
    // Each line answers one prompt, and an empty one accepts what the prompt offers. The 9 is no
    // choice of its page, so the page asks for a number again and the 3 after it is the real
    // answer.
    RunWith("\n\n2\nvalve 90\n\n\n9\n3\n\n", u"applied_rerange");
    EXPECT_THAT(output_.str(), HasSubstr("The valve stands at 90.0 %."));
    EXPECT_THAT(output_.str(), HasSubstr("90 % open, meter 19.91 mA [1] > 9\nType the number"));
    EXPECT_THAT(output_.str(), HasSubstr("[OK] > \nThe procedure has ended.\n"));
    EXPECT_EQ(errors_.str(), "");
}

TEST_F(Program, TellsInWhichUnitAValueIsEntered) {
    RunWith("\n\n3\n12\n", u"transmitter_loop_test");
    EXPECT_THAT(output_.str(), HasSubstr("[0.000] mA > 12\n"));
}

TEST_F(Program, CancelsAMethodWhenTheAnswersEnd) {
    // Two answers are too few: the prompt that finds the input at its end has to take this as a
    // cancel and still lead back to normal operation.
    RunWith("\n\n", u"applied_rerange");
    EXPECT_THAT(output_.str(), HasSubstr("[1] > cancel\n\nBack to normal operation\n"));
    EXPECT_THAT(output_.str(), HasSubstr("The procedure has ended.\n"));
}

TEST_F(Program, SaysWhyASettingWasNotTaken) {
    EXPECT_FALSE(Show(Console::NoTerminal, true));
    EXPECT_THAT(errors_.str(), HasSubstr("The actuator is write-protected"));
    EXPECT_THAT(output_.str(), HasSubstr("The actuator now has 15 %"));
}

TEST_F(Program, SaysWhichFileCouldNotBeWritten) {
    folder_.Write(u"FV-101.bin\\inside", "");  // a folder has the name already
    EXPECT_FALSE(Show(Console::NoTerminal));
    EXPECT_THAT(errors_.str(), HasSubstr("FV-101.bin: The data set could not be saved."));
}

}  // namespace
