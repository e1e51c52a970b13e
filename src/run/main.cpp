#include <unistd.h>

#include <iostream>

#include "foundation/Guards.h"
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
    ProgramOptions options;
    for (int i = 1; i < count; ++i) {
        const std::string_view argument = arguments[i];
        if (argument == "--real-pace") {
            options.keepsPace = true;
        } else if (argument == "--refuse") {
            options.isRefusing = true;
        } else if (argument == "--help") {
            std::cout << kHelp;
            return 0;
        } else {
            std::cerr << "Unknown option: " << argument << "\n\n" << kHelp;
            return 2;
        }
    }
    options.dataSetFile = CombinePath(GetDllFolder(), u"DataSet.xml");

    Console console(std::cout, isatty(STDOUT_FILENO));
    bool succeeded = false;
    const CBaseException error = HoldErrors(u"main", [&] {
        LoadTextsAndSchemas();
        succeeded = RunProgram(options, console);
    });
    if (error.IsSet()) console.Print(error.GetMessage() + u" " + error.GetDetail());
    return succeeded ? 0 : 1;
}
