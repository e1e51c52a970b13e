#include <unistd.h>

#include <iostream>

#include "foundation/Paths.h"
#include "run/Program.h"

namespace {

constexpr char kHelp[] =
    R"(Reads a simulated valve actuator, changes a setting and stores the data set.

  --real-pace   keep the pace of a real HART line (1200 bit/s)
  --refuse      the actuator refuses the changed setting
  --help        show this text
)";

}  // namespace

int main(int count, char** arguments) {
    ProgramOptions options{.dataSetFile = CombinePath(GetDllFolder(), u"DataSet.xml")};
    for (int i = 1; i < count; ++i) {
        const std::string_view argument = arguments[i];
        if (argument == "--real-pace") {
            options.keepsPace = true;
        } else if (argument == "--refuse") {
            options.isRefusing = true;
        } else {
            const bool isAsked = argument == "--help";
            (isAsked ? std::cout : std::cerr) << kHelp;
            return isAsked ? 0 : 2;
        }
    }
    Console console(std::cout, isatty(STDOUT_FILENO));
    return RunProgram(options, console) ? 0 : 1;
}
