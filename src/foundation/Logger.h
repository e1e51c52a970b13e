// The one logger of the library. Any thread may write at any time; writers never see an exception from it.
#pragma once

#include <cstdint>
#include <string_view>

namespace LogLevel {
inline constexpr int32_t Error = 1;
inline constexpr int32_t Warning = 2;
inline constexpr int32_t Info = 3;
inline constexpr int32_t Trace = 4;
inline constexpr int32_t LibraryTrace = 5;
}  // namespace LogLevel

class CLogger {
  public:
    // One record without a level test. False: logging is off or the record could not be written.
    virtual bool WriteLine(std::u16string_view text) = 0;
    // The context names the caller's object (the device tag, as a rule) and may be empty.
    virtual bool Log(int32_t level, std::u16string_view context, std::u16string_view location,
                     std::u16string_view text, std::u16string_view detail) = 0;
    // Takes a `Configuration` element; the first successful call holds for the life of the process.
    virtual bool Configure(std::u16string_view configurationXml) = 0;
    // Whether a record of this level would be written: ask before building an expensive one.
    virtual bool IsEnabled(int32_t level) const = 0;
    virtual ~CLogger() = default;
};

CLogger* GetLogger();
