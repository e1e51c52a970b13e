// Writes the log into a ring of files: when one is full, the next is emptied and takes over. Without a file
// it writes to the standard error output.
#pragma once

#include <atomic>
#include <initializer_list>
#include <mutex>
#include <string>

#include "foundation/Logger.h"
#include "platform/files/Files.h"
#include "platform/threads/Clock.h"

class CRingLogger : public CLogger {
  public:
    explicit CRingLogger(const Clock& clock = SystemClock()) : clock_(clock) {}

    bool WriteLine(std::u16string_view text) override;
    bool Log(LogLevel level, std::u16string_view context, std::u16string_view location,
             std::u16string_view text, std::u16string_view detail) override;
    bool Configure(std::u16string_view configurationXml) override;
    bool IsEnabled(LogLevel level) const override { return isOn_ && level <= level_; }

  private:
    struct Settings {
        std::u16string outFile;  // empty: no file
        bool truncate = false;
        uint32_t maximumSize = 0;  // bytes that make a file full; 0: no limit
        uint32_t numberOfFiles = 1;
        LogLevel level = LogLevel::Warning;
    };
    static Settings ReadSettings(std::u16string_view configurationXml);

    bool OpenFirstFile();
    bool Rotate();
    std::u16string FileName(uint32_t position) const;
    bool WriteRecord(std::initializer_list<std::u16string_view> parts);

    const Clock& clock_;
    std::atomic<bool> isOn_ = false;
    std::atomic<LogLevel> level_ = LogLevel::Warning;

    std::mutex lock_;  // over what follows
    Settings settings_;
    files::TextFile file_;
    uint32_t position_ = 0;  // of the file in the ring
};
