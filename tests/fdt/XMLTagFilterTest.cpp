/*
 * Tests how documents of FDT 1.2.1 are cut down to what a frame of FDT 1.2 takes, and which calls
 * to the frame are allowed in which state. Each example pairs a document with the text expected
 * after filtering, and a loop runs it through the filters of both versions. The 1.2.1 filter must
 * leave it alone; the 1.2 filter must turn a document that the 1.2 schemas refuse into one they
 * accept. Further tests cover the choice of icon, the log, and input that can't be filtered.
 */
#include "fdt/documents/XMLTagFilter.h"

#include "fdt/documents/FdtVersionExtender.h"
#include "support/FrameSchemas.h"
#include "support/GlobalLog.h"
#include "support/SilentDTMStatus.h"

namespace {

using testing::HasSubstr;

// Shared by the information and parameter examples. It carries what an older frame doesn't know: a
// classification "motor", several icons, bitmaps, a physical layer and further lists.
constexpr std::u16string_view kDeviceType =
    u"<fdt:DtmDeviceType classificationId='motor' deviceTypeInformationPath='a' dtmDevTypeID='b'"
    u" dtmDevTypeIDVersion='1' manufacturerId='98'><fdt:VersionInformation name='Valve'/>"
    u"<fdt:BusCategories><fdt:BusCategory "
    u"busCategory='hart'><fdt:PhysicalLayer/></fdt:BusCategory></fdt:BusCategories>"
    u"<fdt:DeviceIcon path='1' deviceGraphicState='oem'/><fdt:DeviceIcon path='2'/><fdt:DeviceIcon path='3'/>"
    u"<fdt:DtmDocuments/><fdt:DeviceBitmap path='4'/><fdt:DeviceBitmap path='5'/><fdt:ClassificationIds/>"
    u"<fdt:DataSetFormats/><fdt:DeviceTypeVariants/></fdt:DtmDeviceType>";
// Of the three icons, number 2 stays: 1 is bound to a graphic state, and 2 is the first without
// one. The manufacturer, the version information and the bare bus category are the rest of what
// survives.
constexpr const char* kOldDeviceType =
    "<fdt:DtmDeviceType manufacturerId=\"98\"><fdt:VersionInformation name=\"Valve\"/>"
    "<fdt:BusCategories><fdt:BusCategory busCategory=\"hart\"/></fdt:BusCategories>"
    "<fdt:DeviceIcon path=\"2\"/></fdt:DtmDeviceType>";

struct Case {
    // A pointer to a member, so that one loop can run each filter on the object of either version.
    void (CXMLTagFilterBase::*filter)(std::u16string&) const;
    std::u16string schema;
    // Starts inside the root's start tag, which the test leaves open: kInformation begins with
    // ">", while the other two add attributes of the root first.
    std::u16string document;
    std::string rewritten;
};

// The version keeps major and minor but loses release and build, and the schema paths go with all
// they contain. The device type inside is rewritten as in kOldDeviceType.
const Case kInformation = {&CXMLTagFilterBase::FilterInformationDocument, u"DTMInformationSchema",
                           u"><DtmInfo><FDTVersion major='1' minor='2' release='1' "
                           u"build='0'/><fdt:VersionInformation name='Valves'/>"
                           u"<DtmSchemaPaths><DtmSchemaPath fdt:busCategory='hart' "
                           u"fdt:path='C:\\'/></DtmSchemaPaths><DtmDeviceTypes>" +
                               std::u16string(kDeviceType) + u"</DtmDeviceTypes></DtmInfo>",
                           "><DtmInfo><FDTVersion major=\"1\" minor=\"2\"/><fdt:VersionInformation "
                           "name=\"Valves\"/><DtmDeviceTypes>" +
                               std::string(kOldDeviceType) + "</DtmDeviceTypes></DtmInfo>"};

// One BusInformation remains of two. The first loses its category, redundancy and master-slave
// part and keeps slave address 1; the second goes with its address 3. String and time data
// disappear from the range limits, which stay as empty elements, while the number in the value is
// kept. The raw limit, the semantic information, the channel information and modifiedInDevice are
// dropped.
const Case kParameters = {
    &CXMLTagFilterBase::FilterParameterDocument, u"DTMParameterSchema",
    u" fdt:storageState='persistent' fdt:dataSetState='default' fdt:modifiedInDevice='1'>" +
        std::u16string(kDeviceType) +
        u"<DtmDevice fdt:tag='V'><fdt:ChannelReferences><fdt:ChannelReference "
        u"idref='1'><fdt:ChannelInformation>"
        u"<fdt:ChannelModes/></fdt:ChannelInformation></fdt:ChannelReference></fdt:ChannelReferences>"
        u"<BusInformation fdt:busCategory='hart'><fdt:BusRedundancy/><SlaveAddress slaveAddress='1'/>"
        u"<MasterSlaveBus busAddress='2' busMasterConfigurationPart=''/></BusInformation>"
        u"<BusInformation><SlaveAddress slaveAddress='3'/></BusInformation>"
        u"<ExportedVariables><fdt:DtmVariables name='all'><fdt:DtmVariable name='x'>"
        u"<fdt:Value><fdt:Variant><fdt:NumberData number='1'/></fdt:Variant></fdt:Value>"
        u"<fdt:Ranges><fdt:Range><fdt:LowerRange><fdt:StringData string='a'/></fdt:LowerRange>"
        u"<fdt:UpperRange><fdt:TimeData "
        u"time='b'/></fdt:UpperRange><fdt:LowerRawValue/></fdt:Range></fdt:Ranges>"
        u"<fdt:SemanticInformation/></fdt:DtmVariable></fdt:DtmVariables></ExportedVariables></DtmDevice>",
    " fdt:storageState=\"persistent\" fdt:dataSetState=\"default\">" + std::string(kOldDeviceType) +
        "<DtmDevice fdt:tag=\"V\"><fdt:ChannelReferences><fdt:ChannelReference "
        "idref=\"1\"/></fdt:ChannelReferences>"
        "<BusInformation><SlaveAddress slaveAddress=\"1\"/></BusInformation>"
        "<ExportedVariables><fdt:DtmVariables name=\"all\"><fdt:DtmVariable name=\"x\">"
        "<fdt:Value><fdt:Variant><fdt:NumberData number=\"1\"/></fdt:Variant></fdt:Value>"
        "<fdt:Ranges><fdt:Range><fdt:LowerRange/><fdt:UpperRange/></fdt:Range></fdt:Ranges>"
        "</fdt:DtmVariable></fdt:DtmVariables></ExportedVariables></DtmDevice>"};

// Application ids decide what happens. The group with fdtIdentify becomes a Functions element
// labelled with that id. Function 2 with fdtCalibration turns from a standard function into a
// plain one: the id becomes its label, and printableStandardFunction and resizableStandardFunction
// become printable and resizable. Function 3 with fdtDiagnosis stays as it is. Function 4 loses
// fdtIdentify from its list but keeps fdtForce. The default function and the module ids are
// dropped.
const Case kFunctions = {
    &CXMLTagFilterBase::FilterFunctionsDocument, u"DTMFunctionsSchema",
    u" xmlns:appId='x-schema:FDTApplicationIdSchema.xml' defaultFunctionId='2'><Functions label='all' "
    u"moduleId='m'>"
    u"<StandardFunctions moduleId='m'><appId:ApplicationId applicationId='fdtIdentify'/>"
    u"<StandardFunction functionId='1'><Status/></StandardFunction></StandardFunctions>"
    u"<StandardFunction functionId='2' printableStandardFunction='1' resizableStandardFunction='0'>"
    u"<Status enabled='1'/><appId:ApplicationId "
    u"applicationId='fdtCalibration'/></StandardFunction>"
    u"<StandardFunction functionId='3' printableStandardFunction='1'>"
    u"<Status/><appId:ApplicationId applicationId='fdtDiagnosis'/></StandardFunction>"
    u"<Function functionId='4' label='x'><Status/><appId:FDTApplicationIds>"
    u"<appId:ApplicationId applicationId='fdtIdentify'/><appId:ApplicationId applicationId='fdtForce'/>"
    u"</appId:FDTApplicationIds></Function></Functions>",
    " xmlns:appId=\"x-schema:FDTApplicationIdSchema.xml\"><Functions label=\"all\">"
    "<Functions label=\"fdtIdentify\"><StandardFunction "
    "functionId=\"1\"><Status/></StandardFunction></Functions>"
    "<Function functionId=\"2\" label=\"fdtCalibration\" printable=\"1\" resizable=\"0\">"
    "<Status enabled=\"1\"/></Function>"
    "<StandardFunction functionId=\"3\" printableStandardFunction=\"1\">"
    "<Status/><appId:ApplicationId applicationId=\"fdtDiagnosis\"/></StandardFunction>"
    "<Function functionId=\"4\" label=\"x\"><Status/><appId:FDTApplicationIds>"
    "<appId:ApplicationId applicationId=\"fdtForce\"/></appId:FDTApplicationIds></Function></Functions>"};

class XMLTagFilter : public testing::Test {
  protected:
    // Declared before the extenders, which are constructed with it.
    const CSilentDTMStatus dtm;
    const CFdtVersionExtender_1_2 old{dtm};
    const CFdtVersionExtender_1_2_1 current{dtm};
};

TEST_F(XMLTagFilter, MakesDocumentsThatAFrameOfFdt12Takes) {
    for (const Case* example : {&kInformation, &kParameters, &kFunctions}) {
        std::u16string document = u"<FDT xmlns='x-schema:" + example->schema +
                                  u".xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'" + example->document +
                                  u"</FDT>";
        // The copy shows that the filter of the current version doesn't touch the text, not even
        // its single quotes.
        const std::u16string built = document;
        (current.GetTagFilter().*example->filter)(document);
        EXPECT_EQ(document, built);
        // These schemas are a temporary that ends with this statement, before those of 1.2 are set
        // up below.
        EXPECT_EQ(FrameSchemas("1.2.1").Refuse(document), "");

        const FrameSchemas frame("1.2");
        // Makes sure that the 1.2 schemas do refuse the unfiltered document. Without this, their
        // acceptance afterwards would prove nothing about the filter.
        EXPECT_NE(frame.Refuse(document), "");
        (old.GetTagFilter().*example->filter)(document);
        EXPECT_EQ(frame.Refuse(document), "");
        // Rewriting writes the whole document anew, so the single quotes of the input come out as
        // double quotes.
        EXPECT_EQ(text::ToUtf8(document), "<FDT xmlns=\"x-schema:" + text::ToUtf8(example->schema) +
                                              ".xml\" xmlns:fdt=\"x-schema:FDTDataTypesSchema.xml\"" +
                                              example->rewritten + "</FDT>");
    }
}

TEST_F(XMLTagFilter, KeepsOneIconForAllStates) {
    // Both icons are bound to a state, so none can be preferred for having none. The first stays
    // and loses its state, which makes it serve for all of them. The classification "valve" is
    // kept, unlike "motor" in kDeviceType.
    std::u16string document =
        u"<FDT xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><fdt:DtmDeviceType classificationId='valve'>"
        u"<fdt:DeviceIcon path='1' deviceGraphicState='oem'/><fdt:DeviceIcon path='2' "
        u"deviceGraphicState='device'/>"
        u"</fdt:DtmDeviceType></FDT>";
    old.GetTagFilter().FilterParameterDocument(document);
    EXPECT_THAT(text::ToUtf8(document),
                HasSubstr("<fdt:DtmDeviceType classificationId=\"valve\"><fdt:DeviceIcon "
                          "path=\"1\"/></fdt:DtmDeviceType>"));
}

TEST_F(XMLTagFilter, LogsWhatItChangesAndWhatItCannot) {
    std::u16string document = u"<FDT><FDTVersion release='1'/><DtmSchemaPaths/></FDT>";
    const std::string log = LoggedBy([&] { old.GetTagFilter().FilterInformationDocument(document); });
    // An entry names the element or attribute and the kind of document, and for an attribute also
    // the node it was taken from.
    EXPECT_THAT(log, HasSubstr("Removed element \"DtmSchemaPaths\" from InformationDocument"));
    EXPECT_THAT(log,
                HasSubstr("Removed attribute \"release\" from node \"FDTVersion\" in InformationDocument"));

    // Has no FDTVersion this time. What can't be done is logged at level 1, and the removal of the
    // schema paths goes ahead regardless.
    document = u"<FDT><DtmSchemaPaths/></FDT>";
    EXPECT_THAT(LoggedBy([&] { old.GetTagFilter().FilterInformationDocument(document); }),
                HasSubstr("Level: 1"));
    EXPECT_EQ(document, u"<FDT/>") << "the other changes are made";

    // Text that can't be parsed comes back unchanged, with the failure in the log, so the caller
    // still holds what it passed in.
    document = u"no document";
    EXPECT_THAT(LoggedBy([&] { old.GetTagFilter().FilterFunctionsDocument(document); }),
                HasSubstr("Level: 1"));
    EXPECT_EQ(document, u"no document");
}

TEST(FdtVersionExtender, AllowsCallsToTheFrameByState) {
    // Not const, unlike in the fixture, because the loop changes its state. Both extenders were
    // made with this object, and current must answer by the state it has at the moment of the
    // call.
    CSilentDTMStatus dtm;
    const CFdtVersionExtender_1_2 old(dtm);
    const CFdtVersionExtender_1_2_1 current(dtm);
    EXPECT_EQ(old.GetFdtVersion(), FdtVersion::Fdt_1_2);
    EXPECT_EQ(current.GetFdtVersion(), FdtVersion::Fdt_1_2_1);

    // One letter a state, from Up to Zombie.
    const struct {
        OutgoingCall call;
        const char* name;
        // The position of a letter is the number of the state. "----xxxxx-x-" allows a call in
        // states 4 to 8 and in state 10; OnPreparedToRelease is allowed in state 11 alone.
        std::string_view allowed;
    } cases[] = {
        {OutgoingCall{0}, "IFdtContainer::GetXMLSchemaPath", "--xxxxxxx-x-"},
        {OutgoingCall::LockDataSet, "IFdtContainer::LockDataSet", "----xxxxx-x-"},
        {OutgoingCall::UnlockDataSet, "IFdtContainer::UnlockDataSet", "----xxxxx-x-"},
        {OutgoingCall{11}, "IDtmEvents::OnOnlineStateChanged", "------xxx-x-"},
        {OutgoingCall{13}, "IDtmEvents::OnPreparedToRelease", "-----------x"},
        {OutgoingCall{18}, "IDtmEvents::OnUploadFinished", "-------x----"},
        {OutgoingCall::ActiveX, "IFdtActiveX", "----xxxxx-x-"},
        {OutgoingCall{22}, "IFdtBulkData", "--x-xxxxx-x-"},
        {OutgoingCall::Dialog, "IFdtDialog", "----xxxxx-x-"},
        {OutgoingCall::Topology, "IFdtTopology", "-----xxxx-x-"},
        {OutgoingCall{28}, "IDtmSingleDeviceDataAccessEvents::OnWriteResponse", "-------xx-x-"},
        {OutgoingCall{30}, "? Unknown Condition ?", "------------"},
    };
    for (const auto& [call, name, allowed] : cases) {
        EXPECT_EQ(text::ToUtf8(CFdtVersionExtenderBase::GetOutgoingConditionName(call)), name);
        for (size_t state = 0; state < allowed.size(); ++state) {
            // The index is cast to a state, so the letters must follow the order of the
            // enumerators, counted from 0.
            dtm.SetState(static_cast<DTMState>(state), true, u"");
            EXPECT_EQ(current.IsOutgoingCallAllowed(call), allowed[state] == 'x') << name << " " << state;
            // The 1.2 extender doesn't restrict by state: it allows each call of the table in each
            // state, even number 30, which has no name and which current refuses throughout.
            EXPECT_TRUE(old.IsOutgoingCallAllowed(call));
        }
    }
}

}  // namespace
