// The one logger of the library. Any thread may write at any time; writers never see an exception from it.
#pragma once

#include <cstdint>
#include <string_view>

enum class LogLevel { Error = 1, Warning, Info, Trace, LibraryTrace };

class CLogger {
  public:
    // One record without a level test. False: logging is off or the record could not be written.
    virtual bool WriteLine(std::u16string_view text) = 0;
    // The context names the caller's object (the device tag, as a rule) and may be empty.
    virtual bool Log(LogLevel level, std::u16string_view context, std::u16string_view location,
                     std::u16string_view text, std::u16string_view detail) = 0;
    // Takes a `Configuration` element; the first successful call holds for the life of the process.
    virtual bool Configure(std::u16string_view configurationXml) = 0;
    // Whether a record of this level would be written: ask before building an expensive one.
    virtual bool IsEnabled(LogLevel level) const = 0;
    virtual ~CLogger() = default;
};

CLogger* GetLogger();
