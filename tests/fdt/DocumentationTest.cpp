/*
 * Checks the builder of a documentation page. Initialize creates the page with one unnamed outer
 * list. Variables go into the list opened last, and units and ranges go to the variable added
 * last, so the order of calls decides where each piece lands. The first test builds nested lists
 * and compares the XML, and the second makes calls whose target doesn't exist.
 */
#include "fdt/documents/Documentation.h"

#include "support/FrameSchemas.h"

namespace {

using testing::HasSubstr;

// The text expected for a range. An empty bound still gives its element, with an empty number.
std::string Range(const std::string& lower, const std::string& upper) {
    return "<fdt:Ranges><fdt:Range><fdt:LowerRange><fdt:NumberData number=\"" + lower +
           "\"/></fdt:LowerRange><fdt:UpperRange><fdt:NumberData number=\"" + upper +
           "\"/></fdt:UpperRange></fdt:Range></fdt:Ranges>";
}

std::string Unit(const std::string& name) {
    return "<fdt:Unit><fdt:EnumeratorVariable><fdt:Variable><fdt:EnumeratorEntry index=\"1\" name=\"" + name +
           "\"/></fdt:Variable></fdt:EnumeratorVariable></fdt:Unit>";
}

TEST(Documentation, PrintsValuesWithUnitsAndLimitsInNestedLists) {
    CDocumentation page;
    EXPECT_EQ(page.GetXML(), u"");
    page.Initialize(u"Diagnosis", u"Valve", u"Maker", u"1.0", u"2024-05-31", u"");
    EXPECT_THAT(text::ToUtf8(page.GetXML()),
                testing::AllOf(HasSubstr(" title=\"Diagnosis\"><fdt:VersionInformation name=\"Valve\" "
                                         "vendor=\"Maker\" version=\"1.0\" date=\"2024-05-31\"/>"),
                               HasSubstr("<DocumentVariables fdt:name=\"\"/>")));

    page.AddDocumentVariable(u"Torque", u"40", StatusFlag::Ok);
    // The range is added before the unit, yet the XML must hold the unit first.
    page.AddRange(u"", u"90");
    page.AddUnit(u"%");
    // If this removed the outer list, the lists and variables that follow would have no parent.
    page.PopVariableList();  // the outermost list stays
    page.PushVariableList(u"Motor");
    page.AddDocumentVariable(u"Starts", u"7", StatusFlag::None);
    // An empty unit and a range with both bounds empty write nothing, so Starts has no children.
    // One given bound is enough for a range, as with Torque.
    page.AddUnit(u"");
    page.AddRange(u"", u"");
    page.PopVariableList();
    page.PushVariableList(u"Limits");
    page.PopVariableList();
    page.AddDocumentVariable(u"Tag", u"<V & 1>", StatusFlag::Invalid);
    // Within a list, nested lists come before variables whatever the order of calls: Torque was
    // added first but follows Motor and Limits.
    EXPECT_THAT(text::ToUtf8(page.GetXML()),
                HasSubstr("<DocumentVariables fdt:name=\"\">"
                          "<DocumentVariables fdt:name=\"Motor\">"
                          "<DocumentVariable fdt:name=\"Starts\" fdt:display=\"7\"/></DocumentVariables>"
                          "<DocumentVariables fdt:name=\"Limits\"/>"
                          "<DocumentVariable fdt:name=\"Torque\" fdt:display=\"40\" fdt:statusFlag=\"ok\">" +
                          Unit("%") + Range("", "90") +
                          "</DocumentVariable>"
                          "<DocumentVariable fdt:name=\"Tag\" fdt:display=\"&lt;V &amp; 1&gt;\" "
                          "fdt:statusFlag=\"invalid\"/></DocumentVariables></FDT>"));
    for (const char* version : {"1.2", "1.2.1"})
        EXPECT_EQ(FrameSchemas(version).Refuse(page.GetXML()), "") << version;
}

TEST(Documentation, AStepWithoutWhatItDescribesIsRefused) {
    CDocumentation page;
    // Closing a list before Initialize does nothing, while opening one or adding a variable is an
    // error.
    page.PopVariableList();
    EXPECT_EQ(ErrorOf([&] { page.PushVariableList(u"Motor"); }), ErrorCode::NotInitialized);
    EXPECT_EQ(ErrorOf([&] { page.AddDocumentVariable(u"Starts", u"7", StatusFlag::None); }),
              ErrorCode::NotInitialized);
    page.Initialize(u"", u"", u"", u"", u"", u"");
    page.AddDocumentVariable(u"Starts", u"7", StatusFlag::None);
    // Opening a list ends the work on Starts, so no variable is left to take a unit or a range.
    // Even an empty unit, otherwise ignored, is refused then.
    page.PushVariableList(u"Motor");
    EXPECT_EQ(ErrorOf([&] { page.AddUnit(u""); }), ErrorCode::NotInitialized);
    EXPECT_EQ(ErrorOf([&] { page.AddRange(u"1", u"2"); }), ErrorCode::NotInitialized);
}

}  // namespace
