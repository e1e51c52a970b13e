#include "foundation/SystemInfo.h"

#include "platform/com/Classes.h"

namespace {

TEST(OsInfo, NamesEveryMemberOfTheFamily) {
    const auto os = [](uint32_t major, uint32_t minor, uint8_t productType, uint16_t architecture) {
        OsVersion version;
        version.platformId = 2;
        version.majorVersion = major;
        version.minorVersion = minor;
        version.buildNumber = 7601;
        version.productType = productType;
        version.processorArchitecture = architecture;
        return version;
    };
    // Works on a copy and sets one member through a pointer to member, so calls nest: the inner
    // one may set productInfo and the outer one servicePack.
    const auto with = [](OsVersion version, auto member, auto value) {
        version.*member = value;
        return version;
    };
    constexpr char16_t kOther[] =
        u"Microsoft OS other than Windows 2000, XP, 2003 Server, 2008 Server, Vista, 7";
    const std::u16string other = kOther;

    // A name is put together from product, edition, architecture and service pack. Architecture 9
    // adds ", 64-bit" and 0 adds ", 32-bit", while 6 adds nothing. Version 5.2 is XP for product
    // type 1 but Server 2003 for 3. A name that is already given, as in the last case, wins over
    // all numbers.
    const std::pair<OsVersion, std::u16string> cases[] = {
        {with(with(os(6, 1, 1, 9), &OsVersion::productInfo, 1u), &OsVersion::servicePack, u"Service Pack 1"),
         u"Microsoft Windows 7 Ultimate Edition, 64-bit,Service Pack 1"},
        {with(os(6, 0, 3, 0), &OsVersion::productInfo, 25u),
         u"Microsoft Windows Server 2008 Small Business Server Premium Edition, 32-bit"},
        {with(os(6, 0, 1, 6), &OsVersion::productInfo, 26u), u"Microsoft Windows Vista"},
        {with(os(6, 2, 1, 9), &OsVersion::productInfo, 48u), other + u", 64-bit"},
        {os(5, 2, 1, 9), u"Microsoft Windows XP Professional, 64-bit"},
        {os(5, 2, 3, 0), u"Microsoft Windows Server 2003, 32-bit"},
        {with(os(5, 2, 3, 0), &OsVersion::isServerR2, true), u"Microsoft Windows Server 2003 R2, 32-bit"},
        {with(os(5, 1, 1, 0), &OsVersion::suiteMask, 0x0300), u"Microsoft Windows XP Home Edition, 32-bit"},
        {with(os(5, 1, 1, 0), &OsVersion::servicePack, u"Service Pack 3"),
         u"Microsoft Windows XP Professional, 32-bit,Service Pack 3"},
        {os(5, 0, 3, 0), u"Microsoft Windows 2000 Server"},
        {os(7, 0, 1, 9), u"Microsoft "},
        {with(os(4, 0, 1, 0), &OsVersion::servicePack, u"Service Pack 6"), other},
        {with(os(6, 1, 1, 9), &OsVersion::platformId, 1u), other},
        {with(os(6, 1, 1, 9), &OsVersion::name, u"Debian GNU/Linux 12 (bookworm)"),
         u"Debian GNU/Linux 12 (bookworm)"},
    };
    for (const auto& [version, name] : cases)
        EXPECT_EQ(CWinOSInfo(version).GetOSName(), name);

    EXPECT_EQ(CWinOSInfo(os(6, 1, 1, 9)).GetOSVersion(), u"6.1.7601 build 7601");
    // Without version data both texts are empty, not the text for other systems.
    EXPECT_EQ(CWinOSInfo(std::nullopt).GetOSName(), u"");
    EXPECT_EQ(CWinOSInfo(std::nullopt).GetOSVersion(), u"");
}

// Files with version blocks; a block is the file's name.
class Resources final : public VersionResources {
  public:
    // Zero means that the file has no version block. The empty path gets it because it doesn't
    // start with C:\.
    uint32_t GetSize(std::u16string_view file) const override {
        return file.starts_with(u"C:\\") ? static_cast<uint32_t>(file.size()) : 0;
    }
    // The block is filled even when reading fails, so a reader has to go by the result and not by
    // the contents.
    bool Read(std::u16string_view file, std::vector<uint8_t>& block) const override {
        block.assign(file.begin(), file.end());
        return file != u"C:\\unreadable.exe";
    }
    std::optional<std::vector<uint8_t>> Query(const std::vector<uint8_t>& block,
                                              std::u16string_view path) const override {
        if (std::string(block.begin(), block.end()) != "C:\\frame.exe") return std::nullopt;
        // Two translations of four bytes each. Only the first, spelled 040904b0 in the paths
        // below, has texts.
        if (path == u"\\VarFileInfo\\Translation")
            return std::vector<uint8_t>{0x09, 0x04, 0xB0, 0x04, 0x07, 0x04, 0, 0};
        const std::map<std::u16string_view, std::u16string> texts = {
            {u"\\StringFileInfo\\040904b0\\ProductName", u"Frame, the"},
            {u"\\StringFileInfo\\040904b0\\ProductVersion", u"1, 2, 0, 3"},
        };
        const auto found = texts.find(path);
        if (found == texts.end()) return std::nullopt;
        const auto* bytes = reinterpret_cast<const uint8_t*>(found->second.c_str());
        // Counts bytes and includes the terminating null: "Frame, the" has 10 characters and gives
        // 2 * 11 = 22 bytes.
        return std::vector<uint8_t>(bytes, bytes + 2 * (found->second.size() + 1));
    }
};

TEST(FileVersion, IsReadFromTheFirstTranslation) {
    const Resources resources;
    const auto reader = CFileVersionReader::Create(resources);
    EXPECT_EQ(reader->GetProductName(), u"");
    ASSERT_TRUE(reader->ReadFromFile(u"C:\\frame.exe"));
    EXPECT_EQ(reader->GetProductName(), u"Frame, the");
    // Commas become dots in versions only; the product name above keeps its comma.
    EXPECT_EQ(reader->GetProductVersion(), u"1. 2. 0. 3");
    // The block has no FileVersion text, which leaves this one empty without making the whole read
    // fail.
    EXPECT_EQ(reader->GetFileVersion(), u"");

    // These fail at one stage each: no block size, a failed read, no translation. The good read
    // before each one makes sure that a failure clears the old product name.
    for (const char16_t* without : {u"", u"C:\\unreadable.exe", u"C:\\untranslated.exe"}) {
        ASSERT_TRUE(reader->ReadFromFile(u"C:\\frame.exe"));
        EXPECT_FALSE(reader->ReadFromFile(without));
        EXPECT_EQ(reader->GetProductName(), u"");
    }
}

TEST(FileVersion, FindsTheServerOfAClass) {
    const Resources resources;
    const auto reader = CFileVersionReader::Create(resources);
    const GUID classId = "{7A0E5B4C-30A1-4F0E-9C11-6B1D5A0C2E03}"_guid;
    EXPECT_FALSE(reader->ReadFromClassId(classId));
    const std::u16string server = u"CLSID\\" + StringFromGUID(classId) + u"\\LocalServer32";
    SetClassesRootValue(server, u"C:\\frame.exe");
    EXPECT_TRUE(reader->ReadFromClassId(classId));
    // An empty server path counts as no server, just like the missing key before.
    SetClassesRootValue(server, u"");
    EXPECT_FALSE(reader->ReadFromClassId(classId));
}

}  // namespace
