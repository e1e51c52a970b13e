/*
 * Checks the wrapper around a DtmDeviceType element: values are read from the element on request,
 * setters write to it, and a flag tells whether it was modified. Most tests start from the same
 * small valve element, add icons, documents, bus categories or data set formats, and read them
 * back through getters or the written XML. Others cover sharing one element between two objects,
 * and how missing or malformed values are treated.
 */
#include "fdt/documents/DeviceType.h"

#include <cstdlib>

#include "support/FrameSchemas.h"
#include "support/GlobalLog.h"
#include "support/SilentDTMStatus.h"
#include "support/TemporaryFolder.h"

namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

// The gaps matter to the tests: there is no version attribute and no dtmDevTypeID, and
// deviceTypeId is written in hexadecimal.
constexpr std::u16string_view kValve =
    u"<fdt:DtmDeviceType xmlns:fdt='x-schema:FDTDataTypesSchema.xml' manufacturerId='98' deviceTypeId='0x10'>"
    u"<fdt:VersionInformation name='Valve' vendor='Maker' date='2011-03-15'/></fdt:DtmDeviceType>";

std::string Text(CDeviceType& type) {
    return text::ToUtf8(type.WriteToXML());
}

TEST(DeviceType, TellsWhatItsElementSays) {
    // The element is found although it lies two levels deep in a document of another namespace.
    const CDeviceType type(u"<FDT xmlns='urn:other'><a>" + std::u16string(kValve) + u"</a></FDT>", nullptr);
    EXPECT_EQ(type.GetVerInfo_Name(), u"Valve");
    EXPECT_EQ(type.GetVerInfo_Vendor(), u"Maker");
    // A missing version reads as empty text, whereas the missing or unreadable numbers below
    // throw.
    EXPECT_EQ(type.GetVerInfo_Version(), u"");
    EXPECT_EQ(type.GetManufacturerId(), 98u);
    EXPECT_EQ(ErrorOf([&] { type.GetDeviceTypeId(); }), ErrorCode::StandardException) << "no decimal number";
    EXPECT_EQ(ErrorOf([&] { type.GetDtmDevTypeIDVersion(); }), ErrorCode::StandardException) << "missing";
    // The name is mandatory: without it, error 558 is raised with the path of the missing
    // attribute.
    EXPECT_EQ(Raised([] {
                  CDeviceType(u"<fdt:DtmDeviceType xmlns:fdt='x-schema:FDTDataTypesSchema.xml'/>", nullptr)
                      .GetVerInfo_Name();
              }),
              "558 fdt:VersionInformation/@name");
}

TEST(DeviceType, ShowsItsDateAsTheUserWritesDates) {
    // The C locale writes dates as month/day/year with two digits each, which fixes the expected
    // 03/15/11. The setting stays in force for the rest of the process.
    setenv("LC_ALL", "C", 1);
    CDeviceType type(kValve, nullptr);
    EXPECT_EQ(type.GetVerInfo_Date(false), u"2011-03-15");
    EXPECT_EQ(type.GetVerInfo_Date(true), u"03/15/11");
    // None of these is a date in the exact form yyyy-mm-dd: 2011 has no 29 February, one month
    // lacks its zero and the last has a trailing blank. Unformatted they come back unchanged, but
    // formatting them raises a type mismatch.
    for (const std::u16string_view other : {u"", u"15.3.2011", u"2011-02-29", u"2011-3-15", u"2011-03-15 "}) {
        type.SetVersionInfo(u"Valve", u"", u"", other);
        EXPECT_EQ(type.GetVerInfo_Date(false), other);
        EXPECT_EQ(Raised([&] { type.GetVerInfo_Date(true); }),
                  Raised([] { throw _com_error(DISP_E_TYPEMISMATCH); }));
    }
}

TEST(DeviceType, SharesItsElementAndCountsChanges) {
    CDeviceType type(kValve, nullptr);
    // A type constructed from text counts as modified, while ReadFromXML clears the flag.
    EXPECT_TRUE(type.IsModified());
    type.ReadFromXML(kValve);
    EXPECT_FALSE(type.IsModified());

    CDeviceType sharer;
    // A default-constructed type has no element, so writing it raises 528.
    EXPECT_EQ(Raised([&] { sharer.WriteToXML(); }), "528 ");
    // CopyTo shares the element and doesn't duplicate it, so the change made through sharer below
    // is visible in type.
    type.CopyTo(sharer);
    EXPECT_FALSE(sharer.IsModified());
    sharer.SetSubDeviceType(u"spring & return");
    EXPECT_TRUE(sharer.IsModified());
    EXPECT_EQ(type.GetSubDeviceType(), u"spring & return");
    EXPECT_FALSE(type.IsEqual(CDeviceType(kValve, nullptr)));

    // A failed read keeps the element that was there before, as the name shows.
    EXPECT_EQ(ErrorOf([&] { type.ReadFromXML(u"<FDT/>"); }), ErrorCode::InvalidXml);
    EXPECT_EQ(type.GetVerInfo_Name(), u"Valve");
    // Written to the shared element directly, past the setters. Reading its own text back then
    // leaves type equal to sharer and unmodified.
    type.GetNode().As<IXMLDOMElement>()->setAttribute(u"subDeviceType", u"a copy");
    type.ReadFromXML(type.WriteToXML());
    EXPECT_TRUE(type.IsEqual(sharer));
    EXPECT_FALSE(type.IsModified());
}

TEST(DeviceType, TakesItsInformationFromAFile) {
    const TemporaryFolder folder;
    const std::u16string path = folder.Write(u"valve.txt", "für Dampf");
    // The version can be changed during the test because it decides what is stored: the text of
    // the file or its path.
    struct : CSilentDTMStatus {
        FdtVersion GetFdtVersion() const override { return version; }
        FdtVersion version = FdtVersion::Fdt_1_2;
    } dtm;
    CDeviceType type(kValve, &dtm);
    // The constructor has set the flag. It must be cleared for the check below to prove that a
    // missing file changes nothing.
    type.ResetModified();
    EXPECT_THAT(LoggedBy([&] { type.SetDeviceTypeInformationFromFile(folder.In(u"missing")); }),
                HasSubstr("Missing File"));
    EXPECT_FALSE(type.IsModified());
    // Under FDT 1.2 the content of the file goes into the element and the path stays empty.
    type.SetDeviceTypeInformationFromFile(path);
    EXPECT_EQ(type.GetDeviceTypeInformation(), u"für Dampf");
    EXPECT_EQ(type.GetDeviceTypeInformationPath(), u"");

    // Under 1.2.1 the path is stored and the content isn't read into the element: the file is
    // empty, yet the earlier text remains.
    dtm.version = FdtVersion::Fdt_1_2_1;
    const std::u16string empty = folder.Write(u"empty.txt", "");
    type.SetDeviceTypeInformationFromFile(empty);
    EXPECT_EQ(type.GetDeviceTypeInformation(), u"für Dampf");
    EXPECT_EQ(type.GetDeviceTypeInformationPath(), empty);
}

TEST(DeviceType, TellsWhichProtocolsItSupportsAndRequires) {
    const FrameSchemas frame("1.2");
    CDeviceType type(kValve, nullptr);
    EXPECT_EQ(ErrorOf([&] { type.ExtractSupportedProtocols(); }), ErrorCode::NoProtocols);
    EXPECT_EQ(ErrorOf([&] { type.ExtractRequiredProtocols(); }), ErrorCode::NoProtocols);

    type.AddBusCategory(u"hart", u"HART", ProtocolUse::Required);
    type.AddBusCategory(u"both", u"", ProtocolUse::Both);
    type.AddBusCategory(u"pa", u"", ProtocolUse::Supported);
    // AddBusCategory demands a use, so a category that states none has to be taken from another
    // type's element and appended by hand.
    type.GetElement()
        ->selectSingleNode(u"//fdt:BusCategories")
        ->appendChild(CDeviceType(u"<fdt:DtmDeviceType xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
                                  u"<fdt:BusCategory busCategory='unsaid'/></fdt:DtmDeviceType>",
                                  nullptr)
                          .GetElement()
                          ->firstChild());
    type.ResetModified();

    // Supported are the categories added as Supported or Both, newest first: pa, then both. The
    // one that states no use isn't among them.
    const std::u16string supported = type.ExtractSupportedProtocols();
    EXPECT_EQ(frame.Refuse(supported), "");
    EXPECT_THAT(text::ToUtf8(supported), AllOf(testing::ContainsRegex("\"pa\".*\"both\""),
                                               Not(HasSubstr("hart")), Not(HasSubstr("unsaid"))));
    // A category that states no use counts as required. The second round shows that the result
    // stays the same once the element carries the entry for it.
    for (int i = 0; i < 2; ++i)
        EXPECT_THAT(text::ToUtf8(type.ExtractRequiredProtocols()),
                    AllOf(testing::ContainsRegex("\"both\".*\"hart\" busCategoryName=\"HART\".*\"unsaid\""),
                          Not(HasSubstr("\"pa\""))));
    EXPECT_THAT(Text(type),
                HasSubstr("\"unsaid\"><fdt:CommunicationTypeEntry communicationType=\"required\"/>"));
    // Adding the missing entry to the element isn't counted as a modification.
    EXPECT_FALSE(type.IsModified());
    // Case is ignored, but the whole name must match.
    EXPECT_TRUE(type.HasProtocol(u"PA"));
    EXPECT_FALSE(type.HasProtocol(u"p"));
}

TEST(DeviceType, FindsThePictureForAState) {
    using enum DeviceGraphicState;
    CDeviceType type(kValve, nullptr);
    EXPECT_EQ(type.GetDeviceIcon(Oem), u"");
    type.AddDeviceIcon(None, u"old.png");
    type.AddDeviceIcon(None, u"all.png");
    EXPECT_EQ(type.GetDeviceIcon(Oem), u"all.png") << "the only one serves every state";
    type.AddDeviceIcon(Oem, u"oem.png");
    // With a second icon present, the one for None no longer serves every state: Oem finds its own
    // and Device finds nothing.
    EXPECT_EQ(type.GetDeviceIcon(Oem), u"oem.png");
    EXPECT_EQ(type.GetDeviceIcon(Device), u"");

    type.AddDeviceBitmap(Diagnosis, u"first.bmp");
    type.AddDeviceBitmap(Diagnosis, u"second.bmp");
    // The later bitmap for a state wins, and a state without one gets an empty path.
    EXPECT_EQ(type.GetDeviceBitmap(Diagnosis), u"second.bmp");
    EXPECT_EQ(type.GetDeviceBitmap(Oem), u"");
}

TEST(DeviceType, FindsADocumentInTheUsersLanguage) {
    using enum DocumentClassification;
    CDeviceType type(kValve, nullptr);
    DtmDocument found;
    EXPECT_FALSE(type.GetDtmDocument(Help, 0, found));
    type.AddDtmDocument(Help, 1031, {DtmDocument::Kind::Program, u"Hilfe", u"help.exe", u"/de"});
    type.AddDtmDocument(Help, 1033, {DtmDocument::Kind::Url, u"Help", u"https://example.org", u""});
    EXPECT_TRUE(type.GetDtmDocument(Help, 1031, found));
    EXPECT_EQ(found.kind, DtmDocument::Kind::Program);
    EXPECT_EQ(found.label + u" " + found.location + found.parameters, u"Hilfe help.exe/de");
    // Language 0 asks for no particular one and gives the document for 1033 here, although the one
    // for 1031 was added first.
    EXPECT_TRUE(type.GetDtmDocument(Help, 0, found));
    EXPECT_EQ(found.location, u"https://example.org");
    // There is no fallback to another language as long as the documents name theirs.
    EXPECT_FALSE(type.GetDtmDocument(Help, 1036, found));
    EXPECT_FALSE(type.GetDtmDocument(OrderingInformation, 0, found));

    // Once the language is removed from each document, the language asked for no longer rules any
    // out.
    const IXMLDOMNodeListPtr documents = type.GetElement()->selectNodes(u"//fdt:DtmDocument");
    while (const IXMLDOMNodePtr document = documents->nextNode())
        document.As<IXMLDOMElement>()->removeAttribute(u"documentLanguageId");
    EXPECT_TRUE(type.GetDtmDocument(Help, 1036, found)) << "no document names its language";
}

TEST(DeviceType, KnowsItsDataSetFormats) {
    CDeviceType type(kValve, nullptr);
    type.ResetModified();
    // Without a current format the call only logs a hint. It doesn't throw and leaves the element
    // unmodified.
    EXPECT_THAT(LoggedBy([&] { type.AddSupportedDataSetFormat(u"1", LevelOfSupport::Full, u""); }),
                HasSubstr("You should call CDeviceType::AddCurrentDataSetFormat first."));
    EXPECT_FALSE(type.IsModified());
    EXPECT_EQ(type.GetCurrentDataSetFormat(), u"");

    type.AddCurrentDataSetFormat(u"4", u"");
    type.AddSupportedDataSetFormat(u"1", LevelOfSupport::Partial, u"");
    type.AddSupportedDataSetFormat(u"3", LevelOfSupport::Full, u"old");
    EXPECT_THAT(Text(type),
                HasSubstr("<fdt:DataSetFormats><fdt:Current dataSetID=\"4\"/>"
                          "<fdt:Supported dataSetID=\"1\" levelOfSupport=\"partial\" description=\"\"/>"
                          "<fdt:Supported dataSetID=\"3\" levelOfSupport=\"full\" description=\"old\"/>"));
    // A new current format takes the first place of the list from the old one, ahead of the
    // supported formats. This time the empty description is written, whereas for "4" it was left
    // out.
    type.AddCurrentDataSetFormat(u"5", u"");
    EXPECT_THAT(Text(type), HasSubstr("<fdt:DataSetFormats><fdt:Current dataSetID=\"5\" description=\"\"/>"));
    EXPECT_EQ(type.GetCurrentDataSetFormat(), u"5");
}

}  // namespace
