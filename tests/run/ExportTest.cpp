/*
 * Tests how values of the data set get into the frame's parameter document and back. The fixture
 * keeps one document: Load replaces it, with or without variables, Write lets the export service
 * fill it and checks it against the schema. The first test uploads from the simulated actuator,
 * registers ids and looks at the XML written. The second goes the other way, with variables
 * written by hand, and checks the data set after good and refused ones.
 */
#include "DeviceModel/services/IExportService.h"
#include "fdt/documents/DTMParameterDocument.h"
#include "foundation/Guards.h"
#include "foundation/XMLLoader.h"
#include "platform/text/Text.h"
#include "run/ActuatorSession.h"

namespace {

using testing::ContainsRegex;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

constexpr int32_t kPassword = 40;
constexpr int32_t kValveTag = 41;
constexpr int32_t kBreakoutTorque = 42;
constexpr int32_t kFullBreakout = 43;
constexpr int32_t kTag = 2;
constexpr int32_t kTimer = 26;
constexpr int32_t kDate = 207;
constexpr int32_t kPosition = 22;
constexpr int32_t kUnknown = 9999;
constexpr int32_t kSelectedVariable = 196;  // an index: such types aren't exported

class ExportedVariables : public ActuatorSession {
  protected:
    ExportedVariables() { Load(u""); }

    // The frame's document with these variables in it.
    void Load(std::u16string_view variables) {
        std::u16string exported;
        // Without variables the whole ExportedVariables element is left out, so the first test can
        // tell that none is written before an id is added.
        if (!variables.empty())
            exported = u"<ExportedVariables><fdt:DtmVariables name=''>" + std::u16string(variables) +
                       u"</fdt:DtmVariables></ExportedVariables>";
        document.Initialize(
            nullptr,
            u"<FDT xmlns='x-schema:DTMParameterSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'"
            u" fdt:storageState='persistent' fdt:dataSetState='default'><fdt:DtmDeviceType>"
            u"<fdt:VersionInformation name='Valve'/></fdt:DtmDeviceType><DtmDevice fdt:tag=''>" +
                exported + u"</DtmDevice></FDT>");
    }

    IExportService& Service() { return *session->GetModel().GetExportService(); }
    std::string Write() {
        Service().WriteExportedVariables(document);
        LoadValidXml(document.GetXML());  // raises when the frame wouldn't take it
        return text::ToUtf8(document.GetXML());
    }

    CDTMParameterDocumentImpl document;
};

TEST_F(ExportedVariables, AreWrittenFromTheDataSetWithoutSecrets) {
    ASSERT_TRUE(session->Upload());
    EXPECT_THAT(Write(), Not(HasSubstr("ExportedVariables")));

    // Adding tells nothing about whether an id can be exported: the password, the unknown id and
    // the index are accepted here as well and are missing only from what is written. False means
    // that the id is there already, as the next check shows.
    for (const int32_t id : {kPassword, kBreakoutTorque, kUnknown, kSelectedVariable, kFullBreakout, kTimer,
                             kTag, kValveTag, kDate, kPosition})
        EXPECT_TRUE(Service().AddExportedParameter(id));
    EXPECT_FALSE(Service().AddExportedParameter(kBreakoutTorque));
    const std::string variables = Write();
    EXPECT_EQ(Write(), variables) << "in place of those before";

    std::vector<std::string> names;
    const IXMLDOMNodeListPtr found = document.GetDocument()->selectNodes(u"//fdt:DtmVariable/@name");
    while (const IXMLDOMNodePtr name = found->nextNode())
        names.push_back(text::ToUtf8(name->text()));
    // Seven of the ten ids are left, in the order in which they were added and not sorted by id:
    // 42, 43, 26, 2, 41, 207, 22.
    EXPECT_THAT(names, ElementsAre("open_breakout_torque_setting_var", "no_limit_ascii", "timing_control_var",
                                   "tag", "valve_tag_number_var", "date", "actuator_present_position_var"));
    // One fragment for each kind of value, as type, length and value element must fit together.
    // Texts come without padding: the packed one has 6 bytes on the wire and reads FV-101.
    for (const char* value : {
             "dataType=\"int\" byteLength=\"1\"><fdt:NumberData number=\"90\"/>",
             "<fdt:UpperRange><fdt:NumberData number=\"101\"/></fdt:UpperRange>",
             "dataType=\"bitEnumerator\" byteLength=\"1\"><fdt:BitEnumeratorVariable><fdt:BitVariable>"
             "<fdt:EnumeratorEntry index=\"0\" name=\"UNKNOWN_VALUE\"/>",
             "dataType=\"enumerator\" byteLength=\"1\"><fdt:EnumeratorVariable><fdt:Variable>"
             "<fdt:EnumeratorEntry index=\"0\" name=\"timing_control_var_0_EnumDescr\"/>",
             "dataType=\"packedAscii\" byteLength=\"6\"><fdt:StringData string=\"FV-101\"/>",
             "dataType=\"ascii\" byteLength=\"8\"><fdt:StringData string=\"MOV-101\"/>",
             "dataType=\"date\" byteLength=\"3\"><fdt:TimeData time=\"2024-03-05\"/>",
             "dataType=\"float\" byteLength=\"4\"><fdt:NumberData number=\"0.00\"/>",
         })
        EXPECT_THAT(variables, HasSubstr(value));

    // Set directly in the value, past the check that a user's entry goes through. The variable is
    // still written, but flagged as invalid and with 0 in place of the 20.
    DataSet().GetPrimitiveParameter(kBreakoutTorque)->GetValueWrapper()->SetUInt(20);
    EXPECT_THAT(Write(), ContainsRegex("statusFlag=\"invalid\"><fdt:Value><fdt:Variant [^>]*>"
                                       "<fdt:NumberData number=\"0\"/>"));
}

TEST_F(ExportedVariables, AreTakenOverUntilOneCanNotBe) {
    ASSERT_TRUE(session->Upload());
    // The status comes after the value within the variable; left out, the variable has no word on
    // write access.
    const auto variable = [](const char16_t* name, const char16_t* value, const char16_t* access = u"") {
        return u"<fdt:DtmVariable name='" + std::u16string(name) + u"'><fdt:Value><fdt:Variant>" + value +
               u"</fdt:Variant></fdt:Value>" + access + u"</fdt:DtmVariable>";
    };
    constexpr char16_t kProtected[] = u"<fdt:StatusInformation writeAccess='0'/>";
    const std::u16string good =
        variable(u"open_breakout_torque_setting_var", u"<fdt:NumberData number='55'/>");
    const auto read = [this] { Service().ReadExportedParameters(document); };

    // Two of the six are passed over without an error: the valve tag, because its writeAccess is
    // 0, and the position, which is only measured. The others must arrive although these stand
    // between them.
    Load(good + variable(u"tag", u"<fdt:StringData string='V-7'/>") +
         variable(u"valve_tag_number_var", u"<fdt:StringData string='V-8'/>", kProtected) +
         variable(u"actuator_present_position_var", u"<fdt:NumberData number='7'/>") +
         variable(u"date", u"<fdt:TimeData time='2025-01-02'/>") +
         variable(u"timing_control_var",
                  u"<fdt:EnumeratorVariable><fdt:Variable><fdt:EnumeratorEntry index='1' name=''/>"
                  u"</fdt:Variable></fdt:EnumeratorVariable>"));
    // Makes sure that the document written by hand is one that a frame could send; reading it
    // proves little otherwise.
    LoadValidXml(document.GetXML());
    read();
    EXPECT_EQ(Value(kBreakoutTorque), u"55");
    EXPECT_EQ(Value(kTag), u"V-7");
    EXPECT_EQ(Value(kValveTag), u"MOV-101");
    EXPECT_EQ(Value(kPosition), u"0.00") << "nobody could enter it";
    EXPECT_EQ(Value(kDate), u"2025-01-02");
    EXPECT_EQ(Value(kTimer), u"1");
    // The user has nothing to apply afterwards: the working copy doesn't differ from the data set,
    // although four values have changed.
    EXPECT_FALSE(DataSet().GetBufferAdministration()->CompareWorkingCopy()) << "they are no edits";

    // Each error is only a part of the message. The 20 is refused with a message that names 40,
    // and index 9 is none of the timer's choices, whereas index 1 was taken above.
    const struct {
        std::u16string variable;
        const char* error;
    } cases[] = {
        {variable(u"unknown", u"<fdt:NumberData number='1'/>"), "There is no value of this name: unknown"},
        {variable(u"tag", u"<fdt:NumberData number='1'/>"), "A value could not be taken over:"},
        {variable(u"tag", u"<fdt:StringData string='V'/>", u"<fdt:StatusInformation writeAccess='yes'/>"),
         "The log tells the reason."},
        {variable(u"close_tight_torque_setting_var", u"<fdt:NumberData number='20'/>"), "40"},
        {variable(u"close_tight_torque_setting_var", u"<fdt:NumberData number='much'/>"), "number"},
        {variable(u"timing_control_var",
                  u"<fdt:EnumeratorVariable><fdt:Variable><fdt:EnumeratorEntry index='9' name=''/>"
                  u"</fdt:Variable></fdt:EnumeratorVariable>"),
         "The value is not one of the choices."},
    };
    for (const auto& [refused, error] : cases) {
        SCOPED_TRACE(text::ToUtf8(refused));
        const std::u16string before = Bytes(true);
        // The refused variable stands between a good one and a later one. The good one is 55,
        // which the data set has had since the first part, so taking it over again changes no
        // byte. Any difference would come from the refused variable or from LATER, which must not
        // be reached.
        Load(good + refused + variable(u"tag", u"<fdt:StringData string='LATER'/>"));
        EXPECT_THAT(text::ToUtf8(HoldErrors(u"", read).GetMessage()), HasSubstr(error));
        EXPECT_EQ(Bytes(true), before);
    }
}

}  // namespace
