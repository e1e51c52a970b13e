// Plain facts about the machine and about program files.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct OsVersion {
    std::u16string name;      // as the system calls itself; empty when it doesn't say
    uint32_t platformId = 0;  // 2: the family that the numbers below belong to
    uint32_t majorVersion = 0;
    uint32_t minorVersion = 0;
    uint32_t buildNumber = 0;
    std::u16string servicePack;
    uint16_t suiteMask = 0;
    uint8_t productType = 0;             // 1: workstation
    uint16_t processorArchitecture = 0;  // 0: 32-bit, 9: 64-bit
    uint32_t productInfo = 0;            // the edition
    bool isServerR2 = false;
};

std::optional<OsVersion> ReadOsVersion();

// The version block that program files may carry. Native programs have none: the size is 0 then.
class VersionResources {
  public:
    virtual ~VersionResources() = default;
    virtual uint32_t GetSize(std::u16string_view file) const = 0;
    virtual bool Read(std::u16string_view file, std::vector<uint8_t>& block) const = 0;
    // The value under a path such as "\StringFileInfo\040904b0\ProductName"; empty pointer: there is none.
    virtual std::optional<std::vector<uint8_t>> Query(const std::vector<uint8_t>& block,
                                                      std::u16string_view path) const = 0;
};

const VersionResources& SystemVersionResources();
