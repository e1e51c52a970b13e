#include "platform/files/System.h"

#include <sys/utsname.h>

#include <algorithm>

#include "platform/files/Files.h"
#include "platform/text/Numbers.h"
#include "platform/text/Text.h"

namespace {

// The line PRETTY_NAME="Debian GNU/Linux 12 (bookworm)", without quotes and their escapes. A system that
// keeps none goes by the name of its kernel.
std::u16string ReadOsName(const utsname& kernel) {
    constexpr std::u16string_view kLine = u"\nPRETTY_NAME=";
    const std::u16string facts = u"\n" + text::FromUtf8(files::ReadFile(u"/etc/os-release").bytes);
    const size_t found = facts.find(kLine);
    if (found == facts.npos) return text::FromUtf8(kernel.sysname);
    const size_t first = found + kLine.size();
    std::u16string name = facts.substr(first, facts.find(u'\n', first) - first);
    std::erase_if(name, [](char16_t unit) { return unit == u'"' || unit == u'\'' || unit == u'\\'; });
    return name;
}

class NoVersionResources final : public VersionResources {
  public:
    uint32_t GetSize(std::u16string_view) const override { return 0; }
    bool Read(std::u16string_view, std::vector<uint8_t>&) const override { return false; }
    std::optional<std::vector<uint8_t>> Query(const std::vector<uint8_t>&,
                                              std::u16string_view) const override {
        return std::nullopt;
    }
};

}  // namespace

std::optional<OsVersion> ReadOsVersion() {
    utsname kernel;
    if (uname(&kernel) != 0) return std::nullopt;

    OsVersion version;
    version.name = ReadOsName(kernel);
    const std::u16string release = text::FromUtf8(kernel.release);
    std::u16string_view rest = release;
    for (uint32_t* part : {&version.majorVersion, &version.minorVersion, &version.buildNumber}) {
        const auto number = text::ParseUInt32(rest, 10);
        *part = number.value;
        rest.remove_prefix(std::min(number.length + 1, rest.size()));
    }
    version.platformId = 2;
    version.productType = 1;
    const bool is64Bit = std::string_view(kernel.machine).find("64") != std::string_view::npos;
    version.processorArchitecture = is64Bit ? 9 : 0;
    return version;
}

const VersionResources& SystemVersionResources() {
    static const NoVersionResources resources;
    return resources;
}
