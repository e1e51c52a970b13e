#include <sys/ioctl.h>
#include <unistd.h>

#include <iostream>

#include "foundation/Guards.h"
#include "foundation/Paths.h"
#include "run/Program.h"

namespace {

size_t GetTerminalColumns() {
    winsize size{};
    if (ioctl(STDOUT_FILENO, TIOCGWINSZ, &size) != 0) return Console::NoTerminal;
    return size.ws_col != 0 ? size.ws_col : 80;  // some terminals don't tell
}

}  // namespace

int main(int count, char** arguments) {
    ProgramOptions options;
    for (int i = 1; i < count; ++i) {
        const std::string_view argument = arguments[i];
        if (argument == "--real-pace") {
            options.keepsPace = true;
        } else if (argument == "--refuse") {
            options.isRefusing = true;
        } else {
            std::cerr << "Unknown option: " << argument << "\n./run --help tells the options.\n";
            return 2;
        }
    }
    options.dataSetFile = CombinePath(GetDllFolder(), u"DataSet.bin");

    Console console(std::cout, std::cerr, GetTerminalColumns());
    bool succeeded = false;
    const CBaseException error = HoldErrors(u"main", [&] {
        LoadTextsAndSchemas();
        succeeded = RunProgram(options, console);
    });
    if (error.IsSet()) console.PrintError(error.GetMessage() + u" " + error.GetDetail());
    if (!std::cout.flush()) {
        std::cerr << "Not all of the output could be written.\n";
        succeeded = false;
    }
    return succeeded ? 0 : 1;
}
