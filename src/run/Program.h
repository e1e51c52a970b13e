// What ./run shows: a frame application works with the DTM of a simulated actuator.
#pragma once

#include <string>

#include "platform/com/Apartment.h"
#include "run/Answers.h"
#include "run/Console.h"

inline constexpr char16_t kSystemTag[] = u"FV-101";
std::u16string GetSchemaFolder();

// Its thread can have a DTM.
struct Apartment {
    Apartment() { CoInitialize(); }
    ~Apartment() { CoUninitialize(); }
    Apartment(const Apartment&) = delete;
    Apartment& operator=(const Apartment&) = delete;
};

struct ProgramOptions {
    bool keepsPace = false;   // of a real line
    bool isRefusing = false;  // the actuator takes no settings
    std::u16string dataSetFile;
};

// The DTM and its data lie beside the program. Gives the path of the first thing that is missing; empty: it
// is all there.
std::u16string RegisterDtm();

// False: something didn't work out, and the console has told what.
bool RunProgram(const ProgramOptions& options, Console& console);
bool PrintMethods(Console& console);
bool RunMethod(std::u16string_view name, const ProgramOptions& options, Console& console, Answers& answers);
