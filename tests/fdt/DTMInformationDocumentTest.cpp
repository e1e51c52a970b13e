/*
 * Checks the document in which a DTM presents itself to its frame. A template is loaded from a
 * file or from text, and version information, schema paths and device types are then filled in.
 * GetXML gives the result, which is compared as text and run past the frame schemas. The second
 * test feeds the same template to documents with different IDTMStatus objects to see how the FDT
 * version limits what is read and written.
 */
#include "fdt/documents/DTMInformationDocument.h"

#include "fdt/documents/DeviceType.h"
#include "foundation/LanguageSupport.h"
#include "support/FrameSchemas.h"
#include "support/SilentDTMStatus.h"
#include "support/TemporaryFolder.h"

namespace {

using testing::HasSubstr;
using Version = CDTMInformationDocumentImpl::Version;

std::u16string Valve(std::u16string_view name, std::u16string_view id) {
    return u"<fdt:DtmDeviceType dtmDevTypeID='" + std::u16string(id) + u"'><fdt:VersionInformation name='" +
           std::u16string(name) + u"'/></fdt:DtmDeviceType>";
}

// The name is a placeholder that a registered language text has to replace, while the lone brace
// in the date is no placeholder and must come through untouched.
std::u16string Template() {
    return u"<FDT xmlns='x-schema:DTMInformationSchema.xml' "
           u"xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><DtmInfo>"
           u"<FDTVersion major='1' minor='2' release='1' build='0'/>"
           u"<fdt:VersionInformation name='{ERROR_TEXT_526}' vendor='' version='' date='{'/>"
           u"<DtmDeviceTypes>" +
           Valve(u"Small", u"1") + Valve(u"Large", u"2") + u"</DtmDeviceTypes></DtmInfo></FDT>";
}

struct Dtm : CSilentDTMStatus {
    explicit Dtm(FdtVersion running) : version(running) {}
    FdtVersion GetFdtVersion() const override { return version; }
    const FdtVersion version;
};

TEST(DTMInformationDocument, TellsTheFrameWhatTheDtmIs) {
    const FrameSchemas frame("1.2.1");
    GetLanguageSupport()->AddText(u"ERROR_TEXT_526", u"Valve DTM");
    CDTMInformationDocumentImpl document;
    EXPECT_EQ(ErrorOf([&] { document.GetXML(); }), ErrorCode::NotInitialized);
    const TemporaryFolder folder;
    document.LoadTemplateFromFile(folder.Write(u"DTMInfo.xml", Template()));
    EXPECT_THAT(text::ToUtf8(document.GetXML()),
                HasSubstr("name=\"Valve DTM\" vendor=\"\" version=\"\" date=\"{\""));

    document.SetVersionInformation(u"Valves", u"Maker", u"2.0", u"2024-05-31");
    // Schema paths come out with the newest first: hart is added before pa, but the XML lists pa
    // before hart.
    document.AddSchemaPath(u"hart", u"C:\\first");
    document.AddSchemaPath(u"pa", u"C:\\second");
    const CDeviceType another(
        u"<x xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>" + Valve(u"Other", u"3") + u"</x>", nullptr);
    EXPECT_FALSE(document.ContainsDeviceType(another));
    document.AddDeviceType(&another);
    // A null pointer is ignored: the two types of the template and the one called Other make the
    // count of 3.
    document.AddDeviceType(nullptr);
    EXPECT_TRUE(document.ContainsDeviceType(another));
    EXPECT_EQ(document.GetDeviceTypeCount(), 3);

    CDeviceType type;
    // Indexes start at 0, so 1 is the type called Large and 3 lies just past the end.
    ASSERT_TRUE(document.GetDeviceType(1, type));
    EXPECT_FALSE(document.GetDeviceType(3, type));
    // The type obtained from the document shares its element, so the icon shows up in the
    // document's XML without being handed back.
    type.AddDeviceIcon(DeviceGraphicState::None, u"large.png");
    const std::string xml = text::ToUtf8(document.GetXML());
    EXPECT_THAT(
        xml, HasSubstr("<fdt:VersionInformation name=\"Valves\" vendor=\"Maker\" version=\"2.0\" "
                       "date=\"2024-05-31\"/><DtmSchemaPaths>"
                       "<DtmSchemaPath fdt:busCategory=\"pa\" fdt:path=\"C:\\second\"/>"
                       "<DtmSchemaPath fdt:busCategory=\"hart\" fdt:path=\"C:\\first\"/></DtmSchemaPaths>"));
    EXPECT_THAT(xml,
                HasSubstr("<fdt:VersionInformation name=\"Large\"/><fdt:DeviceIcon path=\"large.png\"/>"));
    EXPECT_EQ(frame.Refuse(document.GetXML()), "");

    // A failed load doesn't keep the earlier content: the document is empty afterwards.
    EXPECT_EQ(ErrorOf([&] { document.LoadTemplate(u"<FDT>"); }), ErrorCode::InvalidXml);
    EXPECT_FALSE(document.GetDocument());
}

TEST(DTMInformationDocument, NamesAReleaseAndABuildSinceFdt121Only) {
    const Dtm old(FdtVersion::Fdt_1_2), current(FdtVersion::Fdt_1_2_1);
    const struct {
        const IDTMStatus* status;
        Version read;
        const char* written;
    } cases[] = {
        {nullptr, {1, 2, 0, 0}, "major=\"5\" minor=\"6\" release=\"1\" build=\"0\""},
        {&old, {1, 2, 0, 0}, "major=\"5\" minor=\"6\" release=\"1\" build=\"0\""},
        {&current, {1, 2, 1, 0}, "major=\"5\" minor=\"6\" release=\"7\" build=\"8\""},
    };
    for (const auto& [status, read, written] : cases) {
        CDTMInformationDocumentImpl document;
        document.SetDTMStatus(status);
        document.LoadTemplate(Template());
        EXPECT_EQ(document.GetFdtVersion(), read);
        document.SetFdtVersion({5, 6, 7, 8});
        EXPECT_THAT(text::ToUtf8(document.GetXML()), HasSubstr(written));
    }
}

}  // namespace
