// What an installation may set in XML\DTMSettings.xml beside the library.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

struct DtmSettings {
    // Of the log, as its configuration takes them. Without a file name, or with level 0, nothing is logged.
    std::u16string logLevel;
    std::u16string logFilename;
    std::u16string truncate;
    std::u16string logFolder = u"Valdren Controls\\DTMlogging";  // below the user's application data
    std::u16string maxLogFileSize;
    std::u16string maxLogFiles;

    uint32_t cyclicTimeInterval = 10'000;  // milliseconds between two readings of what the user sees
    bool dispatchMessagesOnWait = false;   // also while the device is asked
};

// Never raises: what is missing keeps its default. A number or truth value that can't be read ends the
// reading.
DtmSettings ReadSettings(std::u16string_view moduleFolder);
void ConfigureLogger(const DtmSettings& settings);
