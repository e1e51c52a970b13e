#include <fcntl.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <csignal>
#include <iostream>

#include "frame/window/FrameWindow.h"
#include "platform/files/Files.h"
#include "platform/text/Text.h"
#include "run/Program.h"
#include "screen/QtScreen.h"

namespace {

// Whoever can't write hears of it, whatever the shell has handed over. The number of a closed output would
// otherwise go to the next file that is opened, and a closed pipe would end the program in the middle of a
// procedure.
void PrepareOutputs() {
    for (const int output : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO})
        if (fcntl(output, F_GETFD) == -1) open("/dev/null", O_RDONLY);  // takes the lowest free number
    std::signal(SIGPIPE, SIG_IGN);
}

size_t GetTerminalColumns() {
    winsize size{};
    if (ioctl(STDOUT_FILENO, TIOCGWINSZ, &size) != 0) return Console::NoTerminal;
    return size.ws_col != 0 ? size.ws_col : 80;  // some terminals don't tell
}

// Until the user closes it. False: nobody could see one.
bool RunWindow() {
    screen::QtScreen screen;
    if (!screen.IsSeen()) return false;
    const Apartment apartment;
    const auto actuator = std::make_shared<SimulatedActuator>();
    const auto channel = MakeObject<SimulatedChannel>(SimulatedLine{actuator});
    FrameWindow({files::AppDataFolder() + u"\\Pravant", kSystemTag}, GetSchemaFolder(), actuator, channel)
        .Run();
    return true;
}

}  // namespace

int main(int count, char** arguments) {
    PrepareOutputs();
    ProgramOptions options;
    const bool isInTerminal = count > 1;   // every option asks for something that happens there
    std::optional<std::u16string> method;  // without a name: which there are
    for (int i = 1; i < count; ++i) {
        const std::string_view argument = arguments[i];
        if (argument == "--text") continue;
        if (argument == "--real-pace") {
            options.keepsPace = true;
        } else if (argument == "--refuse") {
            options.isRefusing = true;
        } else if (argument == "--method") {
            const bool hasName = i + 1 < count && arguments[i + 1][0] != '-';
            method = hasName ? text::FromUtf8(arguments[++i]) : u"";
        } else {
            std::cerr << "Unknown option: " << argument << "\n./run --help tells the options.\n";
            return 2;
        }
    }
    const std::u16string program = files::ExecutablePath();
    options.dataSetFile = program.substr(0, program.rfind(u'\\') + 1) + u"DataSet.bin";

    Console console(std::cout, std::cerr, GetTerminalColumns());
    Answers answers(std::cin, isatty(STDIN_FILENO) ? STDIN_FILENO : Answers::NoTerminal);
    bool succeeded = false;
    if (const std::u16string missing = RegisterDtm(); !missing.empty())
        console.PrintError(u"This is missing: " + missing);
    else if (!isInTerminal && RunWindow())
        return 0;
    else if (!method)
        succeeded = RunProgram(options, console);
    else if (method->empty())
        succeeded = PrintMethods(console);
    else
        succeeded = RunMethod(*method, options, console, answers);
    if (!std::cout.flush() || !std::cerr) {
        std::cerr << "Not all of the output could be written.\n";
        succeeded = false;
    }
    return succeeded ? 0 : 1;
}
