/*
 * Checks the library as a whole: how it is registered and may be unloaded, how it serves several
 * threads, and what it reads from the files beside it. Installation registers a copy in a
 * temporary folder, so a test can remove registrations or supply its own files without touching
 * the real library, which is registered again at the end. What a DTM is to find there has to be in
 * the folder before it starts. Since DTMs share what they have read, an earlier one should be gone
 * by then.
 */
#include <filesystem>
#include <thread>

#include "core/Bench.h"
#include "core/Dtm.h"
#include "platform/files/Libraries.h"
#include "support/TemporaryFolder.h"

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

namespace {

constexpr char16_t kLibrary[] = u"QX_Pravant_HART.so";

// A library of the test's own, with nothing beside it. While it exists, DTMs are made by it.
class Installation {
  public:
    // The folder has nothing but the copy in it, so exactly one server is to be registered. From
    // then on CreateInstance leads to the copy.
    Installation() {
        std::filesystem::copy_file(files::ToNative(GetLibraryFolder() + u"\\" + kLibrary),
                                   files::ToNative(folder.In(kLibrary)));
        EXPECT_EQ(RegisterServers(folder.Path()), 1u);
    }
    // Without this, later tests would look for a library in a folder that is gone. The body of a
    // destructor runs before the members are destroyed, so the folder still exists here.
    ~Installation() { RegisterServers(GetLibraryFolder()); }
    // It is a link and not a copy: whatever a test writes into such a folder lands in the real
    // one. A test with files of its own must not take that folder over.
    void TakeOver(std::u16string_view name) const {  // one of the folders that belong to the library
        std::filesystem::create_directory_symlink(
            files::ToNative(GetLibraryFolder() + u"\\" + std::u16string(name)),
            files::ToNative(folder.In(name)));
    }
    // Asks the copy, so DllCanUnloadNow speaks of the objects that this installation has made and
    // not of those of the real library.
    HRESULT Call(const char* function) const {
        return files::FindFunction<HRESULT()>(folder.In(kLibrary), function)();
    }

    const TemporaryFolder folder;
};

TEST(DtmLibrary, IsFoundWhileItIsRegistered) {
    const Bench bench;
    const Installation installation;
    // A DTM needs texts and device types to start. With neither folder, InitNew refuses the device
    // type, as the bare DTM further down shows.
    installation.TakeOver(u"XML");
    installation.TakeOver(u"NLS");
    const GUID classId = CLSIDFromProgID(u"QX_Pravant_HART.DTMCore.1").value();
    EXPECT_EQ(classId, CLSID_DTMCore);
    EXPECT_EQ(ProgIDFromCLSID(classId), u"QX_Pravant_HART.DTMCore.1");
    const std::u16string key = u"CLSID\\" + StringFromGUID(classId);
    EXPECT_TRUE(
        GetClassesRootValue(key + u"\\Implemented Categories\\{036D1490-387B-11D4-86E1-00E0987270B9}"));

    // S_OK while no object exists. The same question is asked again with one DTM left, and once
    // more after the last.
    EXPECT_EQ(installation.Call("DllCanUnloadNow"), S_OK);
    const auto site = bench.MakeSite(), other = bench.MakeSite(u"FV-102");
    ASSERT_TRUE(site->StartNew() && other->StartNew());
    // This takes away the entries in the registry and nothing else: no new DTM can be found, while
    // the two that run keep their code.
    EXPECT_EQ(installation.Call("DllUnregisterServer"), S_OK);
    EXPECT_FALSE(CLSIDFromProgID(ProgIds::Dtm));
    EXPECT_FALSE(GetClassesRootValue(key, u"AppID"));
    EXPECT_FALSE(CreateInstance<IDtm>(classId));

    EXPECT_TRUE(site->ReleaseDtm());
    // One of two DTMs is gone, and the other alone has to hold the library.
    EXPECT_EQ(installation.Call("DllCanUnloadNow"), S_FALSE);
    EXPECT_NE(Dtm(other->GetDtm()).Parameters(), "") << "what exists goes on";
    EXPECT_TRUE(other->ReleaseDtm());
    EXPECT_EQ(installation.Call("DllCanUnloadNow"), S_OK);
    // Puts all entries back, so that the key deleted next is the only thing missing.
    EXPECT_EQ(installation.Call("DllRegisterServer"), S_OK);

    // It needs another class of the library. One that can't start leaves nothing behind.
    DeleteClassesRootKey(u"CLSID\\" + StringFromGUID(CLSID_ChannelDictionary));
    // The DTM's own class is still found by its name, so it is the making that fails. The failed
    // attempt must not count as an object, or the library could never be unloaded.
    EXPECT_FALSE(CreateInstance<IDtm>(CLSIDFromProgID(ProgIds::Dtm).value()));
    EXPECT_EQ(installation.Call("DllCanUnloadNow"), S_OK);
    EXPECT_EQ(installation.Call("DllRegisterServer"), S_OK);
}

// All DTMs share texts and schemas, which go with the last one.
TEST(DtmLibraryThreads, ServesSeveralFramesAtOnce) {
    const Bench bench;
    // A jthread joins when it is destroyed, and the vector goes before the outer Bench, so no
    // thread outlives it.
    std::vector<std::jthread> frames;
    for (int i = 0; i < 4; ++i)
        frames.emplace_back([] {
            const Bench own;
            // The lives of four threads overlap by chance. What the DTMs share may be dropped by
            // one thread just when another needs it again.
            for (int life = 0; life < 5; ++life) {
                const auto site = own.MakeSite();
                // An ASSERT in here leaves only the lambda, so it ends this thread and not the
                // others.
                ASSERT_TRUE(site->StartNew());
                const Dtm dtm(site->GetDtm());
                EXPECT_EQ(dtm.Item(u"DeviceCategory"), u"Electric valve actuator");
                EXPECT_NE(dtm.Functions(), "");
                ASSERT_TRUE(site->ReleaseDtm());
            }
        });
}

// Each %s takes the document of one device type. "Other" comes first, so StartNew() picks it, and
// it has an icon but no picture. "O'Hara" has two identifications whose protocolId differs only in
// the case of its letters, and the test expects the last of them.
constexpr char16_t kBranding[] =
    uR"(<DTMBrandingData>
  <DTMInformationXML>
    <FDT xmlns="x-schema:DTMInformationSchema.xml" xmlns:fdt="x-schema:FDTDataTypesSchema.xml"><DtmInfo>
      <FDTVersion major="1" minor="2"/>
      <fdt:VersionInformation name="Valves" vendor="O'Hara" version="7" date="2020-01-01"/>
    </DtmInfo></FDT>
  </DTMInformationXML>
  <CompanyLogo path="Images\logo.png" homePage="https://valves.example"/>
  <SupportedDeviceTypes>
    <DeviceType name="Other"><DeviceTypeInfoXML>%s</DeviceTypeInfoXML><DeviceIcon path="C:\other.ico"/></DeviceType>
    <DeviceType name="O'Hara"><DeviceTypeInfoXML>%s</DeviceTypeInfoXML>
      <DTMDeviceIdentInfoXML protocolId="036d1498-387b-11d4-86e1-00e0987270b9"><FDT first=""/></DTMDeviceIdentInfoXML>
      <DTMDeviceIdentInfoXML protocolId="036D1498-387B-11D4-86E1-00E0987270B9"><FDT last=""/></DTMDeviceIdentInfoXML>
      <DevicePicture path="C:\valve.png"/><DeviceIcon path="valve.ico"/>
    </DeviceType>
  </SupportedDeviceTypes>
</DTMBrandingData>)";

// An installation has its own files beside the library.
TEST(DtmLibrary, ShowsWhatItsInstallationSays) {
    const Bench bench;
    const Installation installation;
    const TemporaryFolder& folder = installation.folder;
    const auto site = bench.MakeSite();
    {
        // Has a block of its own, for the shared texts go with the last DTM. If this one were
        // still there, the next might not read the files written below.
        const Dtm bare = Create();
        EXPECT_EQ(bare.Stored()->InitNew(), S_OK);
        EXPECT_TRUE(bare.Environment(site));
        EXPECT_EQ(bare.Information(), "");
        EXPECT_FALSE(bare.InitNew(u"Pravant HART"));
        EXPECT_EQ(bare.Item(u"CompanyLogoPath"), u"");
        // This value holds when there are no settings. The 2500 expected later comes from the
        // file.
        EXPECT_EQ(bare.Item(u"CyclicTimeInterval"), u"10000");
    }
    // XML reads the entity as an apostrophe, so this is the O'Hara of the branding.
    const std::u16string ohara = text::Format(kDeviceType, u"O&apos;Hara");
    folder.Write(u"XML\\DTMInfo.xml", text::Format(kBranding, text::Format(kDeviceType, u"Other"), ohara));
    folder.Write(u"XML\\DTMSettings.xml",
                 "<any><add key='Logger' LogFilename='logs\\valves.log' AppBaseRelativePath='Valves'/>"
                 "<add key='CyclicParameterReading' TimeInterval='2500'/>"
                 "<add key='DispatchMessageOnWaitForResponse' TurnedOn='perhaps'/></any>");
    folder.Write(
        u"NLS\\Language.xml",
        "<texts><languages><language lcid='1033' code='en'/><language lcid='7' code='de'/></languages>"
        "<text key='VALVE'><locale code='en'>Valve</locale><locale code='de'>Armatur</locale></text>"
        "<text key='CLOSE'><locale code='en'>Close</locale></text></texts>");
    // The log goes below this folder, into the AppBaseRelativePath of the settings. Of
    // "logs\valves.log" only the file name is used, so the file is Valves\valves.log.
    setenv("XDG_DATA_HOME", files::ToNative(folder.Path()).c_str(), 1);
    ASSERT_TRUE(site->StartNew());  // with the first device type
    const Dtm dtm(site->GetDtm());
    EXPECT_EQ(dtm.Item(u"CyclicTimeInterval"), u"2500");
    EXPECT_EQ(dtm.Item(u"DTMVersion"), u"7");
    // The branding has a relative path, which is completed with the folder of the library.
    EXPECT_EQ(dtm.Item(u"CompanyLogoPath"), folder.In(u"Images\\logo.png"));
    EXPECT_EQ(dtm.Item(u"CompanyHomePageURL"), u"https://valves.example");
    EXPECT_EQ(dtm.Item(u"DeviceImagePath"), u"") << "this one has none";
    EXPECT_THAT(dtm.Information(), AllOf(HasSubstr("C:\\other.ico"), HasSubstr("valve.ico")));
    // The DTM has its data set already, so this fails, and the attempt is what the log is searched
    // for next.
    EXPECT_EQ(dtm.Load(""), E_FAIL);
    EXPECT_THAT(files::ReadFile(folder.In(u"Valves\\valves.log")).bytes,
                AllOf(HasSubstr("IPersistXXX::Load [State:Configured]"), Not(HasSubstr("XPath"))));

    const auto translate = [&](std::u16string_view key) {
        return dtm.Text(&IDTMBaseServices::GetText, _bstr_t(key).GetBSTR());
    };
    EXPECT_EQ(translate(u"VALVE"), "Valve");
    // The file lists only 7, the language without a country. 1031 is 1024 + 7, so it is found by
    // its language, and LanguageCode then gives the 7 of the list.
    EXPECT_TRUE(dtm.Agrees(&IDtm::SetLanguage, 1031)) << "as in every country that speaks it";
    EXPECT_TRUE(site->HasEvent("OnFunctionChanged"));
    EXPECT_EQ(dtm.Item(u"LanguageCode"), u"7");
    EXPECT_EQ(translate(u"VALVE"), "Armatur");
    EXPECT_EQ(translate(u"CLOSE"), "Close") << "nobody has translated it";
    // A refused language leaves the last one in use, so the text is still the German one.
    EXPECT_FALSE(dtm.Agrees(&IDtm::SetLanguage, 1036));
    EXPECT_EQ(translate(u"VALVE"), "Armatur");

    const auto identify = [&](std::u16string_view deviceType, std::u16string_view protocol) {
        // Cleared first, so an error message that is found afterwards belongs to this request.
        site->events.clear();
        return dtm.Text(&IDtmInformation2::GetDeviceIdentificationInformation, _bstr_t(deviceType).GetBSTR(),
                        _bstr_t(protocol).GetBSTR());
    };
    EXPECT_THAT(identify(ohara, kHart), HasSubstr("last")) << "quotes are part of a name";
    EXPECT_TRUE(site->HasEvent("OnErrorMessage")) << "the frame has no schema for it";
    EXPECT_EQ(identify(ohara, u"Profibus"), "");
    EXPECT_TRUE(site->HasEvent("OnErrorMessage"));
    // Read as XML, the name is x' or '1'='1. It has to be looked for as one whole name, quotes
    // included, and nothing is called that.
    EXPECT_EQ(identify(text::Format(kDeviceType, u"x&apos; or &apos;1&apos;=&apos;1"), kHart), "");
    EXPECT_TRUE(site->HasEvent("OnErrorMessage"));
    EXPECT_TRUE(site->ReleaseDtm());
}

}  // namespace
