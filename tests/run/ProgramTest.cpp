#include "run/Program.h"

#include <sstream>

#include "platform/text/Text.h"
#include "support/TemporaryFolder.h"

namespace {

using testing::HasSubstr;
using testing::Not;

std::string Show(const TemporaryFolder& folder, bool isRefusing, bool& succeeded) {
    LoadTextsAndSchemas();
    std::ostringstream output;
    Console console(output, false);
    succeeded = RunProgram({.isRefusing = isRefusing, .dataSetFile = folder.In(u"V-101.xml")}, console);
    return output.str();
}

TEST(Program, ShowsAnActuatorBeingReadChangedAndStored) {
    const TemporaryFolder folder;
    bool succeeded = false;
    const std::string output = Show(folder, false, succeeded);
    EXPECT_TRUE(succeeded);
    EXPECT_THAT(output, HasSubstr("from 15 % to 20 %"));
    EXPECT_THAT(output, HasSubstr("nothing changed"));
    EXPECT_THAT(output, HasSubstr("39 exchanges"));
    EXPECT_THAT(output, Not(HasSubstr("##")));
    std::istringstream lines(output);
    for (std::string line; std::getline(lines, line);)
        EXPECT_LE(text::FromUtf8(line).size(), Console::Width) << line;
}

TEST(Program, SaysWhyASettingWasNotTaken) {
    const TemporaryFolder folder;
    bool succeeded = true;
    const std::string output = Show(folder, true, succeeded);
    EXPECT_FALSE(succeeded);
    EXPECT_THAT(output, HasSubstr("The device is write-protected"));
    EXPECT_THAT(output, HasSubstr("The actuator now has 15 %"));
}

TEST(Program, SaysWhichFileCouldNotBeWritten) {
    const TemporaryFolder folder;
    folder.Write(u"V-101.xml\\inside", "");  // a folder has the name already
    bool succeeded = true;
    const std::string output = Show(folder, false, succeeded);
    EXPECT_FALSE(succeeded);
    EXPECT_THAT(output, HasSubstr("V-101.xml: The data could not be saved."));
}

}  // namespace
