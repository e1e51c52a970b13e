// What the head of a log file tells about the machine and the program that loaded us. Nothing here fails:
// what can't be found out is an empty text.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "platform/com/Types.h"
#include "platform/files/System.h"

// Reads the version block of a program file; false: it has none.
class CFileVersionReader {
  public:
    virtual bool ReadFromClassId(const GUID& classId) = 0;  // the file of a COM class's server
    virtual bool ReadFromModule(const void* address) = 0;   // the file that holds this code
    virtual bool ReadFromFile(std::u16string_view path) = 0;
    virtual std::u16string GetFileVersion() const = 0;
    virtual std::u16string GetProductVersion() const = 0;
    virtual std::u16string GetProductName() const = 0;
    virtual ~CFileVersionReader() = default;

    static std::unique_ptr<CFileVersionReader> Create(
        const VersionResources& resources = SystemVersionResources());
};

// The running operating system, in words.
class CWinOSInfo {
  public:
    explicit CWinOSInfo(std::optional<OsVersion> version = ReadOsVersion()) : version_(std::move(version)) {}
    virtual ~CWinOSInfo() = default;
    std::u16string GetOSName() const;
    std::u16string GetOSVersion() const;

  private:
    std::optional<OsVersion> version_;
};
