#include "foundation/SystemInfo.h"

#include <algorithm>
#include <cstring>
#include <iterator>

#include "platform/com/Classes.h"
#include "platform/files/Files.h"
#include "platform/text/Format.h"

namespace {

class CFileVersionReaderImpl final : public CFileVersionReader {
  public:
    explicit CFileVersionReaderImpl(const VersionResources& resources) : resources_(resources) {}

    bool ReadFromClassId(const GUID& classId) override {
        for (const char16_t* server : {u"InprocServer32", u"LocalServer32", u"InprocServer", u"LocalServer"})
            if (const auto path =
                    GetClassesRootValue(text::Format(u"CLSID\\%s\\%s", StringFromGUID(classId), server)))
                return ReadFromFile(*path);
        return ReadFromFile({});
    }

    bool ReadFromModule(const void* address) override { return ReadFromFile(files::ModulePath(address)); }

    bool ReadFromFile(std::u16string_view path) override {
        stringTable_.clear();
        const uint32_t size = resources_.GetSize(path);
        if (size == 0) return false;
        block_.resize(size);
        if (!resources_.Read(path, block_)) return false;

        const auto translations = resources_.Query(block_, u"\\VarFileInfo\\Translation");
        uint16_t first[2];  // language, code page
        if (!translations || translations->size() < sizeof first) return false;
        std::memcpy(first, translations->data(), sizeof first);
        stringTable_ = text::Format(u"\\StringFileInfo\\%04x%04x\\", first[0], first[1]);
        return true;
    }

    std::u16string GetFileVersion() const override { return Version(u"FileVersion"); }
    std::u16string GetProductVersion() const override { return Version(u"ProductVersion"); }
    std::u16string GetProductName() const override { return Value(u"ProductName"); }

  private:
    std::u16string Value(std::u16string_view name) const {
        if (stringTable_.empty()) return {};
        const auto bytes = resources_.Query(block_, stringTable_ + std::u16string(name));
        if (!bytes) return {};
        std::u16string value(bytes->size() / sizeof(char16_t), u'\0');
        std::memcpy(value.data(), bytes->data(), value.size() * sizeof(char16_t));
        return value.substr(0, value.find(u'\0'));
    }

    std::u16string Version(std::u16string_view name) const {
        std::u16string version = Value(name);
        std::ranges::replace(version, u',', u'.');
        return version;
    }

    const VersionResources& resources_;
    std::vector<uint8_t> block_;
    std::u16string stringTable_;  // the path of the first translation's texts; empty: nothing is loaded
};

constexpr char16_t kOtherSystem[] =
    u"Microsoft OS other than Windows 2000, XP, 2003 Server, 2008 Server, Vista, 7";

constexpr uint16_t kPersonalSuite = 0x0200;

// By the number that the system gives for its edition.
constexpr std::u16string_view kEditions[] = {
    u"An unknown NAME_PRODUCT",
    u"Ultimate Edition",
    u"Home Basic Edition",
    u"Home Premium Edition",
    u"Enterprise Edition",
    u"Home Basic Edition",
    u"Business Edition",
    u"Server Standard Edition (full installation)",
    u"Server Datacenter Edition (full installation)",
    u"Small Business Server",
    u"Server Enterprise Edition (full installation)",
    u"Starter Edition",
    u"Server Datacenter Edition (core installation)",
    u"Server Standard Edition (core installation)",
    u"Server Enterprise Edition (core installation)",
    u"Server Enterprise Edition for Itanium-based Systems",
    u"Business Edition",
    u"Web Server Edition (full installation)",
    u"Cluster Server Edition",
    u"Home Server Edition",
    u"Storage Server Express Edition",
    u"Storage Server Standard Edition",
    u"Storage Server Workgroup Edition",
    u"Storage Server Enterprise Edition",
    u"Server for Small Business Edition",
    u"Small Business Server Premium Edition",
};

}  // namespace

std::unique_ptr<CFileVersionReader> CFileVersionReader::Create(const VersionResources& resources) {
    return std::make_unique<CFileVersionReaderImpl>(resources);
}

std::u16string CWinOSInfo::GetOSName() const {
    if (!version_) return {};
    const OsVersion& os = *version_;
    if (!os.name.empty()) return os.name;
    if (os.platformId != 2 || os.majorVersion <= 4) return kOtherSystem;

    const bool isWorkstation = os.productType == 1;
    const char16_t* width = os.processorArchitecture == 9   ? u", 64-bit"
                            : os.processorArchitecture == 0 ? u", 32-bit"
                                                            : u"";
    std::u16string name = u"Microsoft ";
    if (os.majorVersion == 6) {
        if (os.minorVersion == 0)
            name += isWorkstation ? u"Windows Vista" : u"Windows Server 2008";
        else if (os.minorVersion == 1)
            name += u"Windows 7";
        else
            name = kOtherSystem;
        if (os.productInfo < std::size(kEditions)) name.append(u" ").append(kEditions[os.productInfo]);
        name += width;
    } else if (os.majorVersion == 5 && os.minorVersion == 2) {
        name += isWorkstation   ? u"Windows XP Professional"
                : os.isServerR2 ? u"Windows Server 2003 R2"
                                : u"Windows Server 2003";
        name += width;
    } else if (os.majorVersion == 5 && os.minorVersion == 1) {
        name += os.suiteMask & kPersonalSuite ? u"Windows XP Home Edition" : u"Windows XP Professional";
        name += width;
    } else if (os.majorVersion == 5 && os.minorVersion == 0) {
        name += isWorkstation ? u"Windows 2000 Professional" : u"Windows 2000 Server";
    }
    if (!os.servicePack.empty()) name += u"," + os.servicePack;
    return name;
}

std::u16string CWinOSInfo::GetOSVersion() const {
    if (!version_) return {};
    return text::Format(u"%d.%d.%d build %d", version_->majorVersion, version_->minorVersion,
                        version_->buildNumber, version_->buildNumber);
}
