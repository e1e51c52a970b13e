#include "foundation/RingLogger.h"

#include <iostream>

#include "foundation/Conversions.h"
#include "foundation/FdtEnumTexts.h"
#include "foundation/SystemInfo.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "platform/text/Format.h"
#include "platform/text/Text.h"
#include "platform/threads/Handles.h"

namespace {

uint32_t NumberOr(uint32_t otherwise, std::u16string_view text) {
    try {
        return CConversions::to_ulong(text, 10);
    } catch (const std::exception&) {
        return otherwise;
    }
}

// A name or a number from 1 to 5.
LogLevel ParseLevel(std::u16string_view text) {
    const uint32_t number = NumberOr(0, text);
    return number >= 1 && number <= 5 ? static_cast<LogLevel>(number) : LogLevelFromString(text);
}

}  // namespace

// The text that follows the time and the thread: one line, or for a leveled record four.
//   Level: 1, PV-101
//   location
//   text
//   detail
bool CRingLogger::Log(LogLevel level, std::u16string_view context, std::u16string_view location,
                      std::u16string_view text, std::u16string_view detail) try {
    if (!IsEnabled(level)) return false;
    const std::u16string levelText = CConversions::to_string(static_cast<int32_t>(level));
    const std::scoped_lock lock(lock_);
    return WriteRecord({u"Level: ", levelText, context.empty() ? u"" : u", ", context, u"\n", location, u"\n",
                        text, u"\n", detail});
} catch (...) {
    return false;
}

bool CRingLogger::WriteLine(std::u16string_view text) try {
    if (!isOn_) return false;
    const std::scoped_lock lock(lock_);
    return WriteRecord({text});
} catch (...) {
    return false;
}

bool CRingLogger::Configure(std::u16string_view configurationXml) try {
    if (isOn_) return true;
    // Read before the lock is taken: the XML loader logs while it holds its own.
    Settings settings = ReadSettings(configurationXml);
    const CWinOSInfo os;
    const std::u16string osName = os.GetOSName();
    const std::u16string osVersion = os.GetOSVersion();
    const std::u16string frame = files::ExecutablePath();
    const auto frameVersion = CFileVersionReader::Create();
    frameVersion->ReadFromFile(frame);

    const std::scoped_lock lock(lock_);
    if (isOn_) return true;
    settings_ = std::move(settings);
    if (!settings_.outFile.empty() && !OpenFirstFile()) return false;
    level_ = settings_.level;
    isOn_ = true;

    // The titles belong to the log's format, with their spelling.
    WriteRecord({u"OS Name:                  ", osName});
    WriteRecord({u"OS Version:               ", osVersion});
    if (!frame.empty()) {
        const std::u16string product = frameVersion->GetProductName();
        WriteRecord({u"FrameApplicaion:          ", product.empty() ? frame : product});
        WriteRecord({u"FrameApplicaion Version:  ", frameVersion->GetProductVersion()});
    }
    WriteRecord({configurationXml});
    return true;
} catch (...) {
    return isOn_;  // a configuration that can't be read leaves the log off
}

CRingLogger::Settings CRingLogger::ReadSettings(std::u16string_view configurationXml) {
    const IXMLDOMDocument2Ptr document = LoadXml(configurationXml);
    const auto read = [&](std::u16string_view xpath) {
        return CXMLUtilities::GetNodeValue(document, xpath, false);
    };
    Settings settings;
    settings.outFile = read(u"//Configuration/@outFile");
    settings.truncate = read(u"//@truncate") == u"1";
    settings.maximumSize = NumberOr(0, read(u"//@maxSizeInBytes"));
    settings.numberOfFiles = NumberOr(1, read(u"//@numberOfMaxLogFiles"));
    if (const IXMLDOMNodePtr level = document->selectSingleNode(u"//Configuration/@logLevel"))
        settings.level = ParseLevel(level->text());
    return settings;
}

// Goes on in the first file that has room, unless the log starts anew.
bool CRingLogger::OpenFirstFile() {
    position_ = 0;
    if (!settings_.truncate && settings_.maximumSize != 0) {
        const auto isFull = [&](uint32_t position) {
            return files::FileSize(FileName(position)).value_or(0) >= settings_.maximumSize;
        };
        while (position_ < settings_.numberOfFiles && isFull(position_))
            ++position_;
        if (position_ == settings_.numberOfFiles) position_ = 0;
    }
    return file_.Open(FileName(position_), settings_.truncate);
}

bool CRingLogger::Rotate() {
    if (settings_.numberOfFiles == 0) return false;
    position_ = (position_ + 1) % settings_.numberOfFiles;
    return file_.Open(FileName(position_), true);
}

// C:\Logs\dtm.log, C:\Logs\dtm_1.log, C:\Logs\dtm_2.log
std::u16string CRingLogger::FileName(uint32_t position) const {
    std::u16string name = settings_.outFile;
    if (position == 0) return name;
    const size_t lastName = name.find_last_of(u"\\/") + 1;  // npos + 1: the whole path
    const size_t dot = name.rfind(u'.');
    const size_t end = dot == name.npos || dot < lastName ? name.size() : dot;
    return name.insert(end, u"_" + CConversions::to_string(position));
}

bool CRingLogger::WriteRecord(std::initializer_list<std::u16string_view> parts) {
    const SYSTEMTIME now = clock_.GetLocalTime();
    std::u16string record =
        text::Format(u"[%04d-%02d-%02d %2d:%02d:%02d.%03d] [TID=%u] ", now.wYear, now.wMonth, now.wDay,
                     now.wHour, now.wMinute, now.wSecond, now.wMilliseconds, GetCurrentThreadId());
    for (const std::u16string_view part : parts)
        record += part;
    record += u'\n';

    const bool isFull = settings_.maximumSize != 0 && file_.Position() > settings_.maximumSize;
    if (file_.IsOpen() && (!isFull || Rotate())) return file_.Write(record);
    std::cerr << text::ToUtf8(record) << std::flush;
    return true;
}
