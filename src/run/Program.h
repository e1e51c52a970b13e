// What ./run shows: an actuator is read, changed and stored, the way the DTM will do it.
#pragma once

#include <string>

#include "run/Answers.h"
#include "run/Console.h"

struct ProgramOptions {
    bool keepsPace = false;   // of a real line
    bool isRefusing = false;  // the actuator takes no settings
    std::u16string dataSetFile;
};

void LoadTextsAndSchemas();                                        // that lie beside the program
bool RunProgram(const ProgramOptions& options, Console& console);  // false: something didn't work out
void PrintMethods(Console& console);
bool RunMethod(std::u16string_view name, const ProgramOptions& options, Console& console, Answers& answers);
