/*
 * Checks the XML that a session's model makes of its parameters: menus, views with their data,
 * navigation states and printouts. Most tests fill a memory by an upload or an online read, change
 * the actuator or a parameter, and fetch documents again. Read and ReadPrint bring screen and
 * paper into lines of the same form, so that the two can be compared directly. Further tests take
 * the menus from a layout file or from a builder of their own, and one lets two threads read while
 * the test's thread writes.
 */
#include <atomic>
#include <thread>

#include "DeviceModel/SilentOperations.h"
#include "DeviceModel/hart/CommunicationOptimizer.h"
#include "DeviceModel/layout/MenuBuilder.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "DeviceModel/services/DocumentationService.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "platform/text/Text.h"
#include "run/ActuatorSession.h"
#include "support/GlobalLog.h"
#include "support/TemporaryFolder.h"

namespace {

using testing::AllOf;
using testing::Contains;
using testing::ContainsRegex;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::IsSupersetOf;
using testing::Not;
using testing::SizeIs;
using testing::StartsWith;
using testing::UnorderedElementsAre;

constexpr int32_t kDeviceStatus = 0;
constexpr int32_t kBreakoutTorque = 42;
constexpr int32_t kValveTag = 41;
// View ids, as the layout's entries carry them in assignedApplicationViewId. Those that begin with
// 1005 are used with kOnline and those with 1010 with kOffline. The breakout torque is therefore
// found under kTorqueMenu offline, but under 1005008 in the queries for the online layout.
constexpr uint32_t kStatusMenu = 1005004;
constexpr uint32_t kAlarmMenu = 1005005;
constexpr uint32_t kSilAlarmMenu = 1005012;
constexpr uint32_t kTorqueMenu = 1010008;
constexpr uint32_t kDataSheetMenu = 1010009;

struct UserInterface {
    const char16_t* progId;
    MemoryKind memory;
};
constexpr UserInterface kOnline = {Session::OnlineUI, MemoryKind::Online};
constexpr UserInterface kOffline = {Session::OfflineUI, MemoryKind::Offline};

std::string Get(const IXMLDOMNodePtr& node, std::u16string_view attribute) {
    return text::ToUtf8(CXMLUtilities::GetAttributeValue(node, u"", attribute, false));
}

// The loop ends at the null that nextNode gives after the last match. Without a match the vector
// is empty, and the callers' at(0) throws, which fails the test instead of reading past the end.
std::vector<IXMLDOMNodePtr> Select(std::u16string_view xml, std::u16string_view query) {
    const IXMLDOMNodeListPtr found = LoadXml(xml)->selectNodes(query);
    std::vector<IXMLDOMNodePtr> nodes;
    while (const IXMLDOMNodePtr node = found->nextNode())
        nodes.push_back(node);
    return nodes;
}

// What the user interfaces get, and what a person makes of it.
class Screens : public ActuatorSession {
  protected:
    // A cast to a reference throws when the service is of another type, so no caller has to check
    // for null.
    CMenuBuilder& Menus() { return dynamic_cast<CMenuBuilder&>(*session->GetModel().GetUIService()); }

    void ReadOnlineValues() {
        IOnlineConsistencyService& service = *session->GetModel().GetOnlineConsistencyService();
        service.SetMode(IOnlineConsistencyService::Mode::ReadableParameters);
        session->Do([&] { EXPECT_TRUE(service.CreateConsistentOnlineDataSet()); });
    }

    // Starts from the actuator's own answer, so that all but one byte stay plausible. 0xE0 sets
    // the upper three bits of byte 28, counted from 0, and keeps the lower five: 0x01 would become
    // 0xE1. The menus learn of it by the next read of the status.
    void HaveSilFunctions() {
        constexpr uint8_t kReadStatus = 159;
        wire::Bytes status = actuator->Execute(kReadStatus).data;
        status.at(28) |= 0xE0;  // and its relay is active
        actuator->Misbehave({.command = kReadStatus, .data = status});
    }

    std::u16string Layout(const UserInterface& ui) {
        return Menus().GetLayoutDescription(session->GetUser(), ui.progId, ui.memory);
    }
    std::u16string View(const UserInterface& ui, uint32_t id) {
        return Menus().GetLayoutDescriptionForView(session->GetUser(), ui.progId, ui.memory, id);
    }
    std::u16string Data(const UserInterface& ui, uint32_t id) {
        return Menus().GetViewData(session->GetUser(), ui.progId, ui.memory, id);
    }

    // "Opening torque: 70 %", a line for each value of the view.
    std::vector<std::string> Read(const UserInterface& ui, uint32_t view) {
        std::vector<std::string> lines;
        for (const IXMLDOMNodePtr& data : Select(Data(ui, view), u"/ViewData/ControlData")) {
            std::string value = Get(data, u"value");
            // The value of a choice is the tag of one of its Choice nodes. The caption takes its
            // place, which gives "Closes on: Torque". A plain number has no such node and stays as
            // it is.
            const IXMLDOMNodePtr choice =
                data->selectSingleNode(u".//Choice[@tag='" + text::FromUtf8(value) + u"']");
            if (choice) value = Get(choice, u"caption");
            const std::string unit = Get(data, u"unit");
            lines.push_back(Get(data, u"label") + ": " + value + (unit.empty() ? "" : " " + unit));
        }
        return lines;
    }

    // The same on paper.
    std::u16string Print(int32_t function, bool online) {
        std::u16string document;
        // The lambda fills the string by reference, so Do must have run it before the document is
        // validated below.
        session->Do([&] {
            document = session->GetModel().GetDocumentationService()->GetDocumentation(function, online);
        });
        LoadValidXml(document);  // raises when the frame wouldn't take it
        return document;
    }
    // Gives lines like those of Read, with a unit only where the document has one. The menu is the
    // section's name, which in the model's own printouts is the label of the menu's entry.
    static std::vector<std::string> ReadPrint(std::u16string_view document, std::u16string_view menu) {
        std::vector<std::string> lines;
        for (const IXMLDOMNodePtr& value :
             Select(document,
                    u"//DocumentVariables[@fdt:name='" + std::u16string(menu) + u"']/DocumentVariable")) {
            const IXMLDOMNodePtr unit = value->selectSingleNode(u"./fdt:Unit//@name");
            lines.push_back(Get(value, u"name") + ": " + Get(value, u"display") +
                            (unit ? " " + text::ToUtf8(unit->text()) : ""));
        }
        return lines;
    }
};

TEST_F(Screens, ShowEveryMenuWithReadableLabelsValuesAndUnits) {
    ASSERT_TRUE(session->Upload());
    ReadOnlineValues();
    size_t shown = 0;
    for (const UserInterface& ui : {kOnline, kOffline}) {
        const std::u16string layout = Layout(ui);
        for (const IXMLDOMNodePtr& entry : Select(layout, u"//Entry")) {
            const auto id = static_cast<uint32_t>(std::stoul(Get(entry, u"assignedApplicationViewId")));
            SCOPED_TRACE(id);
            const std::u16string view = View(ui, id), data = Data(ui, id);
            for (const std::u16string& document : {layout, view, data}) {
                // "##" marks a text that is missing, and a brace would be left of a placeholder
                // such as {torque_setting_Label} that nobody has replaced. This holds only because
                // none of the actuator's own values has a brace in it.
                EXPECT_EQ(document.find(u"##"), document.npos) << text::ToUtf8(document);
                EXPECT_EQ(document.find(u'{'), document.npos) << text::ToUtf8(document);
            }
            EXPECT_EQ(Get(Select(view, u"//GenericView[@label]").at(0), u"label"), Get(entry, u"label"));

            const auto controls = Select(view, u"//GenericView/*[@tag]");
            const auto values = Select(data, u"/ViewData/*");
            // Controls and values are paired by their index below, so different sizes have to end
            // the test here. Both lists must have the same order, too, which the comparison of the
            // tags shows.
            ASSERT_EQ(values.size(), controls.size());
            shown += values.size();
            for (size_t i = 0; i < values.size(); ++i) {
                EXPECT_EQ(Get(values[i], u"tag"), Get(controls[i], u"tag"));
                EXPECT_NE(Get(values[i], u"label"), "");
                if (Get(values[i], u"onlineMethod") == "1") continue;  // a button
                EXPECT_EQ(Get(values[i], u"available"), "1");
                EXPECT_NE(Get(values[i], u"value"), "") << Get(values[i], u"label");
                EXPECT_NE(Get(values[i], u"valueType"), "EUnknownValueType");
            }
        }
    }
    // Without a minimum the test would pass with empty menus, as the loops would have nothing to
    // check.
    EXPECT_GT(shown, 120u);
    EXPECT_THAT(Read(kOffline, kTorqueMenu),
                ElementsAre("Opening torque: 70 %", "Closing torque: 55 %", "Close-tight torque: 60 %",
                            "Breakout torque: 90 %", "Full breakout torque: 0", "Closes on: Torque"));
}

TEST_F(Screens, AnActuatorWithSilFunctionsShowsItsOwnAlarms) {
    // Asks for the layout anew on each call, because the entries depend on the status that was
    // read last.
    const auto alarmMenus = [this] {
        std::vector<std::string> ids;
        for (const IXMLDOMNodePtr& entry : Select(Layout(kOnline), u"//Entry[@label='Alarms']"))
            ids.push_back(Get(entry, u"assignedApplicationViewId"));
        return ids;
    };
    ReadOnlineValues();
    EXPECT_THAT(alarmMenus(), ElementsAre(std::to_string(kAlarmMenu)));
    EXPECT_THAT(Read(kOnline, kAlarmMenu), Contains("Battery low: No"));

    HaveSilFunctions();
    ReadOnlineValues();
    EXPECT_THAT(alarmMenus(), ElementsAre(std::to_string(kSilAlarmMenu)));
    EXPECT_THAT(Read(kOnline, kSilAlarmMenu), AllOf(SizeIs(22u), Contains("Emergency supply failed: No"),
                                                    Contains("SIL relay state: Active")));
}

TEST_F(Screens, TellTheWorstStateOfAMenusValues) {
    ASSERT_TRUE(session->Upload());
    ReadOnlineValues();
    CPrimitiveParameter& torque =
        *session->GetMemory(MemoryKind::Online).GetPrimitiveParameter(kBreakoutTorque);
    CPrimitiveParameter& valveJammed = *session->GetMemory(MemoryKind::Online).GetPrimitiveParameter(60);
    // Returns the reason for a refusal, or nothing when the value was taken.
    const auto enter = [&](const char16_t* value) {
        return text::ToUtf8(Menus().SetEngineeringValue(MemoryKind::Online, kBreakoutTorque, value));
    };
    // The text names the lower limit, 40. It is kept because the cases below expect the same words
    // as the menu's error.
    const std::string tooLow = enter(u"20");
    EXPECT_THAT(tooLow, HasSubstr("40"));

    // The cases build on each other and must keep their order. The refused 20 leaves the 50
    // waiting, so the state stays "3", not applied. A value set past the check gives "7" while it
    // waits and "4" once it is applied. "5" stands for a value that is too old or not valid: an
    // age of 12 is too much at first and no longer matters after the description option is set to
    // 60.
    const struct {
        const char* what;
        std::function<void()> happens;
        const char* status;
        std::string error;
    } cases[] = {
        {"an entry that isn't applied", [&] { enter(u"50"); }, "3", ""},
        {"a refused one", [&] { enter(u"20"); }, "3", ""},
        {"a method's value that is too low", [&] { torque.GetValueWrapper()->SetUInt(20); }, "7", tooLow},
        {"applied all the same", [&] { torque.GetValueWrapper()->CopyWorkingToMain(); }, "4", tooLow},
        {"a good value", [&] { enter(u"50"), torque.GetValueWrapper()->CopyWorkingToMain(); }, "0", ""},
        {"old", [&] { torque.SetTimeStamp(CParameterBase::CurrentTimeStamp() - 12); }, "5", ""},
        {"shown for longer", [&] { Menus().SetDescriptionOption(60); }, "0", ""},
        {"no longer valid", [&] { torque.SetValid(false); }, "5", ""},
        {"entered anew", [&] { enter(u"60"); }, "3", ""},
        {"while another page lacks a value", [&] { valveJammed.SetValid(false); }, "3", ""},
    };
    for (const auto& [what, happens, status, error] : cases) {
        SCOPED_TRACE(what);
        happens();
        const IXMLDOMNodePtr entry =
            Select(Layout(kOnline), u"//Entry[@assignedApplicationViewId='1005008']").at(0);
        EXPECT_EQ(Get(entry, u"dataStatus"), status);
        EXPECT_EQ(Get(entry, u"semanticError"), error);

        const auto updates = Select(Menus().GetNavigationDescription(MemoryKind::Online, Session::OnlineUI),
                                    u"/UILayoutDescription/NavigationArea/ApplicationView");
        ASSERT_EQ(updates.size(), 12u);
        EXPECT_EQ(Get(updates[6], u"viewID"), "1005008");
        EXPECT_EQ(Get(updates[6], u"state"), status);
        EXPECT_EQ(Get(updates[6], u"semanticError"), error);
        EXPECT_EQ(Get(updates.back(), u"viewID"), "1005000");
        // The last update belongs to the root and sums up its menus. In the last case one menu
        // lacks a value, "5", and the torque menu has an entry that isn't applied, "3". The root
        // shows "3", so the worst state isn't the highest number. An error text stays with its own
        // menu.
        EXPECT_EQ(Get(updates.back(), u"state"), status) << "the whole tree's";
        EXPECT_EQ(Get(updates.back(), u"semanticError"), "");
    }
}

TEST_F(Screens, WhatAnOlderDataSetLacksIsShownWithoutAValue) {
    IVirtualMemory& memory = session->GetMemory(MemoryKind::Online);
    constexpr size_t kLaterValues = 5;  // "SIL function" is the first one
    const std::u16string all = memory.GetBuffer(false)->ToHexString();
    // The later values lie at the end of the buffer with one byte each, and a byte has two
    // hexadecimal digits, so 2 * 5 = 10 characters are cut off. Main and working buffer are
    // shortened alike, as they would be after loading such a data set.
    for (const bool working : {false, true})
        memory.GetBuffer(working)->FromHexString(all.substr(0, all.size() - 2 * kLaterValues));

    EXPECT_THAT(Read(kOnline, kStatusMenu), AllOf(SizeIs(20u), Contains("SIL function: ")));
    const std::u16string menu = u"//Entry[@assignedApplicationViewId='1005004']";
    EXPECT_EQ(Get(Select(Layout(kOnline), menu).at(0), u"dataStatus"), "5");
}

TEST_F(Screens, APrintoutHasWhatTheScreenShowsExceptThePassword) {
    const std::string remark = text::ToUtf8(GetLanguageText(u"PRINTED_DEFAULTS"));
    const std::vector<CPrimitiveParameter*> values = GetValues(session->GetMemory(MemoryKind::Offline));
    EXPECT_THAT(text::ToUtf8(Print(Session::OfflineFunction, true)),
                AllOf(HasSubstr("\"Closes on\" fdt:display=\"Unknown\""), HasSubstr(remark)));
    // The value goes into the working copy first, and only the commit makes it one that a printout
    // shows.
    const auto applyBreakoutTorque = [&](std::u16string_view value) {
        std::u16string error;
        IVirtualMemory& dataSet = session->GetMemory(MemoryKind::Offline);
        dataSet.GetPrimitiveParameter(kBreakoutTorque)->SetFromEngineeringValue(value, error);
        dataSet.GetBufferAdministration()->CommitWorkingCopy();
    };
    applyBreakoutTorque(u"101");  // no limit
    EXPECT_THAT(text::ToUtf8(Print(Session::OfflineFunction, true)), HasSubstr(remark));
    applyBreakoutTorque(u"40");
    // Even with each value marked as valid the remark has to stay, because no transfer has taken
    // place yet. Only the download below, or an upload, shows that data set and actuator agree.
    std::ranges::for_each(values, [](CPrimitiveParameter* value) { value->SetValid(true); });
    EXPECT_THAT(text::ToUtf8(Print(Session::OfflineFunction, true)), HasSubstr(remark))
        << "as in a data set that a former version has saved";
    EXPECT_TRUE(session->Download());
    EXPECT_THAT(text::ToUtf8(Print(Session::OfflineFunction, true)), Not(HasSubstr(remark)));
    ASSERT_TRUE(session->Upload());
    // Empties the record of commands, so that the check after the printing sees only what the
    // printing itself has sent.
    actuator->TakeCommands();
    const std::u16string document = Print(Session::OfflineFunction, true);
    EXPECT_THAT(text::ToUtf8(document), Not(HasSubstr(remark)));
    EXPECT_THAT(actuator->TakeCommands(), IsEmpty()) << "the data set is printed as it is";
    for (const IXMLDOMNodePtr& entry : Select(Layout(kOffline), u"//Entry")) {
        const auto id = static_cast<uint32_t>(std::stoul(Get(entry, u"assignedApplicationViewId")));
        std::vector<std::string> shown = Read(kOffline, id);
        // Screen and paper may differ in just these two lines. The screen's data has the password
        // as it is and leaves the hiding to the control, which the last check looks at, while the
        // paper gets asterisks. A tick box is 0 on the screen and "No" on paper.
        std::ranges::replace(shown, "Local password (3 characters): 000",
                             "Local password (3 characters): ***");
        std::ranges::replace(shown, "Full breakout torque: 0", "Full breakout torque: No");
        EXPECT_EQ(ReadPrint(document, text::FromUtf8(Get(entry, u"label"))), shown);
    }
    EXPECT_THAT(text::ToUtf8(View(kOffline, kDataSheetMenu)),
                ContainsRegex("FdtTextControl tag=\"40\" [^>]*isPassword=\"1\""));
}

// What somebody has typed is on his screen only, and stays there.
TEST_F(Screens, APrintoutHasNothingThatIsNotApplied) {
    ASSERT_TRUE(session->Upload());
    for (const auto& [function, memory] : {std::pair(Session::OfflineFunction, MemoryKind::Offline),
                                           {Session::OnlineFunction, MemoryKind::Online}}) {
        const std::u16string document = Print(function, true);
        CPrimitiveParameter& torque = *session->GetMemory(memory).GetPrimitiveParameter(kBreakoutTorque);
        std::u16string error;
        // Its updater ticks "Full breakout torque".
        ASSERT_TRUE(torque.SetFromEngineeringValue(u"101", error)) << text::ToUtf8(error);
        // The first printout is the reference, so the entry must not change a single character.
        // For the online memory the entry also has to survive the second printing, which may read
        // the actuator again.
        EXPECT_EQ(Print(function, true), document);
        EXPECT_EQ(torque.GetDisplayValue(), u"101");
    }
}

TEST_F(Screens, APrintoutSaysThatATorqueHasNoLimit) {
    // Writes to the actuator directly, past the session, so the value arrives with the upload. 101
    // is one more than the highest percentage and means that there is no limit, which the paper
    // has to say in words.
    actuator->Execute(154, {101});
    ASSERT_TRUE(session->Upload());
    EXPECT_THAT(ReadPrint(Print(Session::OfflineFunction, false), u"Torque"),
                IsSupersetOf({"Breakout torque: No limit", "Full breakout torque: No limit"}));
}

// It may have been another actuator that sent it before.
TEST_F(Screens, WhatTheLastUploadDidNotBringIsUnknown) {
    constexpr uint8_t kReadDataSheet = 161;
    // The third round is the important one: the second has brought a serial number, and when the
    // command is refused again, that number must not remain. The upload as a whole succeeds all
    // the same, as only one command fails.
    for (const bool isSent : {false, true, false}) {
        SCOPED_TRACE(isSent);
        actuator->Behave();
        if (!isSent) actuator->Misbehave({.command = kReadDataSheet, .responseCode = 16});
        ASSERT_TRUE(session->Upload());
        const std::u16string document = Print(Session::OfflineFunction, false);
        EXPECT_EQ(document.find(GetLanguageText(u"PRINTED_DEFAULTS")), document.npos)
            << "no default is printed, and the rest is the actuator's";
        const std::vector<std::string> printed = ReadPrint(document, u"Data sheet");
        EXPECT_EQ(std::ranges::count(printed, "Actuator serial number: Unknown"), isSent ? 0 : 1);
        const IXMLDOMNodePtr number =
            Select(Data(kOffline, kDataSheetMenu), u"//ControlData[@name='actuator_number']").at(0);
        EXPECT_EQ(Get(number, u"available"), isSent ? "1" : "0");
    }
}

TEST_F(Screens, WhatTheActuatorRefusesIsStillInTheDataSet) {
    ASSERT_TRUE(session->Upload());
    actuator->Misbehave({.command = 155, .responseCode = ResponseCode::WriteProtected});
    EXPECT_FALSE(session->Download());
    EXPECT_THAT(ReadPrint(Print(Session::OfflineFunction, false), u"Command settings"),
                Contains("Partial stroke travel: 15 %"));
}

TEST_F(Screens, AnOnlinePrintoutReadsTheActuatorFirstAndDoesWithoutWhenThatFails) {
    EXPECT_THAT(ReadPrint(Print(Session::OnlineFunction, true), u"Torque"), Contains("Opening torque: 70 %"));
    // No upload came before, so the values on the paper can only stem from these commands. Each
    // was sent once, in whatever order.
    EXPECT_THAT(actuator->TakeCommands(), UnorderedElementsAre(0, 3, 7, 12, 13, 20, 159, 160, 161));

    HaveSilFunctions();  // which only the actuator tells, and then there are other alarms to print
    const std::u16string document = Print(Session::OnlineFunction, true);
    EXPECT_THAT(ReadPrint(document, u"Alarms"), Contains("SIL relay state: Active"));

    // Another reader's request comes too late for the paper.
    ICommunicationOptimizer& reads = *session->GetModel().GetCommunicationService()->GetObserver();
    reads.IsReadNeeded(kBreakoutTorque);
    // Changes the actuator without the session's knowledge. The next printout must read the torque
    // again and not repeat the value it has from the printouts before.
    actuator->Execute(154, {80});
    EXPECT_THAT(ReadPrint(Print(Session::OnlineFunction, true), u"Torque"),
                Contains("Breakout torque: 80 %"));

    actuator->TakeCommands();
    actuator->Misbehave({.losesConnection = true});
    // Without a connection both printouts fall back on the values read last, so their alarms equal
    // those of the earlier document. Only the online one tries to reach the actuator. The message
    // is expected each time, hence the output is emptied at the start of a round.
    for (const bool isOnline : {false, true}) {
        TakeOutput();
        const std::u16string printed = Print(Session::OnlineFunction, isOnline);
        EXPECT_EQ(actuator->TakeCommands().empty(), !isOnline);
        EXPECT_EQ(ReadPrint(printed, u"Alarms"), ReadPrint(document, u"Alarms"));
        // On the paper, too.
        for (const std::string& told : {TakeOutput(), text::ToUtf8(printed)})
            EXPECT_THAT(told, HasSubstr("Not all values could be read"));
    }
}

TEST_F(Screens, OtherPrintoutsHaveSectionsOrAreGivenWhole) {
    ASSERT_TRUE(session->Upload());
    IDocumentationService& service = *session->GetModel().GetDocumentationService();
    constexpr int32_t kFunction = 10;
    EXPECT_TRUE(service.AddDocumentation(kFunction, u"", u"Settings"));
    EXPECT_FALSE(service.AddDocumentation(kFunction, MemoryKind::Online, u"", u"")) << "there is one";
    // An unknown id such as 9999 is accepted here and simply left out when printing, while an id
    // that is added twice is printed twice.
    for (const int32_t id : {kBreakoutTorque, 9999, kValveTag, kValveTag})
        EXPECT_TRUE(service.AddParameterToSection(id, kFunction, 0));
    std::u16string document = Print(kFunction, false);
    EXPECT_EQ(Get(Select(document, u"/FDT").at(0), u"title"), "Pravant HART ");
    EXPECT_THAT(ReadPrint(document, u"Settings"),
                ElementsAre("Breakout torque: 90 %", "Valve tag: MOV-101", "Valve tag: MOV-101"));
    EXPECT_THAT(text::ToUtf8(document), HasSubstr("<fdt:UpperRange><fdt:NumberData number=\"101\"/>"));

    // One call removes both entries of the valve tag, as the printout below shows. A section's id
    // can be given only once within a function, and a default section with an empty name is
    // printed as "General".
    EXPECT_TRUE(service.RemoveParameterFromSection(kValveTag, kFunction, 0));
    EXPECT_TRUE(service.AddSection(5, u"Type", kFunction));
    EXPECT_FALSE(service.AddSection(5, u"Again", kFunction));
    EXPECT_TRUE(service.AddParameterToSection(kValveTag, kFunction, 5));
    service.SetDefaultSectionName(u"", kFunction);
    document = Print(kFunction, false);
    EXPECT_THAT(ReadPrint(document, u"General"), ElementsAre("Breakout torque: 90 %"));
    EXPECT_THAT(ReadPrint(document, u"Type"), ElementsAre("Valve tag: MOV-101"));

    // A document that is registered as a whole takes precedence over the sections, and the first
    // one stays. A function without any documentation gives an empty text, and a request to print
    // it is only logged.
    EXPECT_TRUE(service.RegisterFunctionDocumentation(kFunction, u"<given/>"));
    EXPECT_FALSE(service.RegisterFunctionDocumentation(kFunction, u"<other/>"));
    EXPECT_EQ(Print(kFunction, false), u"<given/>");
    EXPECT_EQ(service.GetDocumentation(11, false), u"");
    EXPECT_EQ(service.GetDocumentationForFunctionCall(u"no function call", false), u"");
    EXPECT_THAT(LoggedBy([&] { service.RequestPrinting(11); }), HasSubstr("Error requesting printing."));
    EXPECT_THAT(LoggedBy([&] { service.RequestPrinting(Session::OnlineFunction); }),
                Not(HasSubstr("Error requesting printing.")));
}

// Notes which methods are asked for and reports success without running them, so a test can tell
// what was started and in which order.
struct RecordedMethods final : SilentOperations {
    bool ExecuteMethod(int32_t methodId, std::u16string_view) override {
        methods.push_back(methodId);
        return true;
    }
    std::vector<int32_t> methods;
};

TEST_F(Screens, AListOfControlsGetsItsDataInItsOrder) {
    ASSERT_TRUE(session->Upload());
    Enter(kValveTag, u"{A1}");
    // The icon attribute decides where a value comes from: '0' takes the online memory, where the
    // torque is still 40, and '1' the uploaded data set with its 90. Therefore the same tag can
    // occur twice. The control without a tag gets no data. The braces in the valve tag were typed
    // by a person and must not be taken for a placeholder.
    constexpr std::u16string_view kList =
        u"<ListOfControls id='1'><Control tag='42' showInstanceDatasetIcon='0'/><Control tag='zero_trim'/>"
        u"<Control tag='42' showInstanceDatasetIcon='1'/><Control/>"
        u"<Control tag='41' showInstanceDatasetIcon='1'/></ListOfControls>";
    const auto getData = [&] {
        std::string data;
        // The query finds the root as well, and it comes first. It has only a flag, hence the
        // leading "0; ", which turns into "1; " as soon as one of the listed parameters has an
        // action.
        for (const IXMLDOMNodePtr& node : Select(Menus().GetViewData(MemoryKind::Online, kList), u"/*|/*/*"))
            data += Get(node, u"preEditActionFlag") + Get(node, u"label") + Get(node, u"value") + "; ";
        return data;
    };
    EXPECT_EQ(getData(), "0; Breakout torque40; Zero trim; Breakout torque90; Valve tag{A1}; ");

    RecordedMethods operations;
    session->GetMemory(MemoryKind::Online).GetPrimitiveParameter(kValveTag)->SetPreEditAction(7, &operations);
    EXPECT_THAT(getData(), StartsWith("1; "));
    Menus().ExecutePreEditActions(MemoryKind::Online, kList);
    EXPECT_THAT(operations.methods, ElementsAre(7));
    // A whole view will do in place of a list, together with its id. The memory in the call
    // decides whose actions run, so the action set online is found although the view is the
    // offline one.
    Menus().ExecutePreEditActions(MemoryKind::Online, View(kOffline, kDataSheetMenu), kDataSheetMenu);
    EXPECT_THAT(operations.methods, ElementsAre(7, 7));
}

TEST_F(Screens, AnEntryThatCanNotBeStoredIsExplained) {
    const auto enter = [this](int32_t id, std::u16string_view value,
                              MemoryKind memory = MemoryKind::Offline) {
        return text::ToUtf8(Menus().SetEngineeringValue(memory, id, value));
    };
    EXPECT_EQ(enter(kBreakoutTorque, u"50"), "");
    EXPECT_EQ(Value(kBreakoutTorque), u"50");
    EXPECT_THAT(enter(kBreakoutTorque, u"much"), HasSubstr("number"));
    EXPECT_THAT(enter(9999, u"1"), HasSubstr("has no such value"));
    EXPECT_THAT(enter(kBreakoutTorque, u"50", MemoryKind::Unregistered),
                HasSubstr("The log tells the reason"));
}

// In place of menus, a file can describe the user interfaces.
TEST_F(Screens, CanComeFromALayoutFile) {
    const TemporaryFolder folder;
    const auto open = [&](const std::u16string& file) {
        IDeviceModel& model = session->GetModel();
        return std::make_unique<CUIService>(*model.GetParameters(), *model.GetCommonServices(),
                                            model.GetOperations(), &frame, file);
    };
    const auto getLayout = [&](IUIService& service, std::u16string_view progId) {
        return text::ToUtf8(service.GetLayoutDescription(session->GetUser(), progId, MemoryKind::Offline));
    };
    // The first layout is for one progId only, and the second, which has none, serves all others.
    // An id with an apostrophe is tried because it could break a query that puts it between
    // quotes.
    const auto service = open(folder.Write(
        u"Layout.xml",
        std::u16string_view(
            u"<Layouts><UILayoutDescription progId='Other'/><UILayoutDescription><NavigationArea>"
            u"<Entry label='{torque_setting_Label}' assignedApplicationViewId='5'/></NavigationArea>"
            u"<ApplicationArea><GenericView viewId='5'><FdtNumericControl tag='42'/></GenericView>"
            u"</ApplicationArea></UILayoutDescription></Layouts>")));
    EXPECT_EQ(getLayout(*service, u"Other"), "<UILayoutDescription progId=\"Other\"/>");
    EXPECT_THAT(getLayout(*service, u"it's another"), HasSubstr("<Entry label=\"Torque\""));

    auto& documentation =
        dynamic_cast<CDocumentationService&>(*session->GetModel().GetDocumentationService());
    // The documentation keeps a plain pointer, and this service ends with the test while the
    // session lives on. The session's own menus therefore have to be set again below.
    documentation.SetUIService(service.get());
    EXPECT_THAT(ReadPrint(Print(Session::OfflineFunction, false), u"Torque"),
                ElementsAre("Breakout torque: 40 %"));
    documentation.SetUIService(&Menus());

    TakeOutput();
    // A missing file doesn't keep the service from being built. It reports the error and then
    // answers each request with an empty layout.
    const auto empty = open(folder.In(u"missing.xml"));
    EXPECT_THAT(TakeOutput(), HasSubstr("Error Loading UI Description!"));
    EXPECT_EQ(getLayout(*empty, u"Other"), "<UILayoutDescription />");
}

// Adds nothing but a name, by which a test filter can pick the tests with several threads.
class ScreensThreads : public Screens {};

TEST_F(ScreensThreads, NoDocumentMixesTwoStatesOfTheDataSet) {
    constexpr int kTimes = 40;
    constexpr int32_t kOpeningTorque = 46;
    constexpr int32_t kClosingTorque = 47;
    std::atomic<bool> isDone = false;
    std::atomic<int> mixed = 0;
    // Counts a view as mixed when its first two lines differ after the colon: ": 60 %" against ":
    // 50 %". The size is compared first, so that neither index can be out of range. The test
    // starts without an upload, since that would bring 70 % and 55 %, which would count as mixed
    // before anything is written.
    const auto ask = [&](const UserInterface& ui, uint32_t menu) {
        while (!isDone) {
            const auto values = Read(ui, menu);
            mixed += values.size() != 6 ||
                     values[0].substr(values[0].find(':')) != values[1].substr(values[1].find(':'));
            Layout(kOnline);
            Menus().GetNavigationDescription(ui.memory, ui.progId);
        }
    };
    std::thread first([&] { ask(kOffline, kTorqueMenu); });
    std::thread second([&] { ask(kOffline, kTorqueMenu); });
    for (int i = 0; i < kTimes; ++i) {
        const std::u16string value = i % 2 ? u"50" : u"60";
        // Spans both entries, so that no reader sees the first without the second. It ends with
        // each pass, which lets the readers in between two writes.
        const ValueScope scope(DataSet());
        Enter(kOpeningTorque, value);
        Enter(kClosingTorque, value);
    }
    Print(Session::OnlineFunction, true);
    // Has to be set before the joins, as the readers loop until they see it, and after the
    // printing, which is meant to run beside them.
    isDone = true;
    first.join();
    second.join();
    EXPECT_EQ(mixed, 0);
}

// What the actuator's own menus don't use.
class OtherMenus : public Screens {
  protected:
    // Hides the helper of the base class and asks this fixture's own builder. It returns only what
    // follows the first view, which is empty and ends with the text in kStart, up to the end of
    // the application area. The expected texts can thus leave out the frame around the views.
    std::string View(uint32_t id) {
        const std::string xml = text::ToUtf8(
            menus.GetLayoutDescriptionForView(session->GetUser(), u"Test.Control", MemoryKind::Offline, id));
        constexpr std::string_view kStart = "layoutManager=\"SingleColumnLayout\"/>";  // of the first view
        const size_t begin = xml.find(kStart) + kStart.size();
        return xml.substr(begin, xml.find("</ApplicationArea>") - begin);
    }

    // Built together with the fixture, so the base class must have made the session by then. The
    // session's own menus stay as they are.
    CMenuBuilder menus{*session->GetModel().GetParameters(), *session->GetModel().GetCommonServices(),
                       session->GetModel().GetOperations()};
};

TEST_F(OtherMenus, PlaceTheirControlsInTwoColumns) {
    menus.AddUIControl(u"Test.Control", true);
    menus.BeginMenu(10, u"columns", u"Columns", true, 7);
    menus.SetVerticalDivider(false);
    menus.AddParameter(kValveTag, true, true, true, 5, 90, true);
    // A column break leads to column 1 of the same row, "0" and "1", and a row break back to
    // column 0 of a new one, "1" and "0". Controls without a break before them get "0" and "0".
    // The -1 values leave out the help id and the width that the valve tag has with 5 and 90. The
    // button added with false and the hidden parameter don't appear in the view at all.
    menus.AddColumnBreak();
    // The mask picks a single bit of the status, 0x80 or 128, so only the text for "Malfunction"
    // is listed.
    menus.AddParameter(kDeviceStatus, 0x80, true, false, false, -1, -1, false);
    menus.AddRowBreak();
    menus.AddMethodButton(u"zero_trim", true);
    menus.AddMethodButton(u"return_to_normal", false);
    menus.AddHiddenParameter(kBreakoutTorque, true, false, false, -1, -1, false);
    menus.AddStaticText(u"Text", true);
    menus.AddImage(u"valve.png");
    menus.AddCustomDialog(3);
    menus.EndMenu();

    const auto place = [](const char* newRow, const char* column) {
        return std::string("<Location newRow=\"") + newRow + "\" column=\"" + column + "\"/>";
    };
    EXPECT_EQ(
        View(10),
        "<GenericView viewId=\"10\" label=\"Columns\" layoutManager=\"DoubleColumnLayout\" "
        "verticalDivider=\"0\" helpContextId=\"7\">"
        "<FdtTextControl tag=\"41\" helpContextID=\"5\" autoSize=\"1\" stringLength=\"8\" enabled=\"0\" "
        "showInstanceDatasetIcon=\"1\"><OverwriteSize controlWidth=\"90\"/>" +
            place("1", "0") +
            "</FdtTextControl><FdtBitControl bitMask=\"128\" tag=\"0\" showInstanceDatasetIcon=\"0\">"
            "<BitEnumeratorList><BitEnumerator label=\"Malfunction\" value=\"128\" status=\"ok\"/>"
            "</BitEnumeratorList>" +
            place("0", "1") + "</FdtBitControl><FdtButtonControl tag=\"zero_trim\" actionId=\"20008\">" +
            place("1", "0") + "</FdtButtonControl><FdtStaticTextControl label=\"Text\" staticText=\"Text\">" +
            place("0", "0") + "</FdtStaticTextControl><FdtImageControl tag=\"\" imagePath=\"valve.png\">" +
            place("0", "0") + "</FdtImageControl><FdtCustomDialogControl tag=\"3\"/></GenericView>");
}

TEST_F(OtherMenus, ShowEachUserWhatIsMeantForHim) {
    constexpr int32_t kOperator = 2, kAdministrator = 32;
    menus.AddUIControl(u"Test.Control", false);
    // EndMenu closes whatever was opened last, be it a menu, a tab or a container, so each Begin
    // needs one. The two calls in a row below close the container 12 and then the menu 10.
    menus.BeginMenu(10, u"", u"all", true, -1);
    menus.BeginMenu(11, u"", u"hidden", false, -1);
    menus.EndMenu();
    menus.BeginTabContainer(12, u"", u"tabs", true, -1);
    menus.BeginTab(13, u"", u"tab", true, -1);
    menus.AddCaption(u"In the tab", true);
    menus.EndMenu();
    menus.BeginTab(14, u"", u"hidden tab", false, -1);
    menus.EndMenu();
    menus.EndMenu();
    menus.EndMenu();
    menus.BeginMenu(20, u"", u"operator", true, -1);
    // Applies to the menu that is open, so it has to stand between its Begin and End. A menu
    // without such bits is there for everybody.
    menus.AddAccessBits(kOperator);
    menus.EndMenu();
    menus.BeginMenu(30, u"", u"administrator", true, -1);
    menus.AddAccessBits(kAdministrator);
    menus.EndMenu();

    EXPECT_EQ(View(12),
              "<TabbedContainer viewId=\"12\"><GenericView viewId=\"13\" label=\"tab\" "
              "layoutManager=\"SingleColumnLayout\"><FdtCaptionControl label=\"In the tab\"/></GenericView>"
              "</TabbedContainer>");
    // With empty rights the user stays as constructed. The labels tell which entries he gets: the
    // container is among them, but neither its tabs nor anything hidden.
    const auto shown = [this](std::u16string_view rights) {
        CUserInfo user;
        if (!rights.empty())
            user.LoadFromXML(u"<FDT xmlns='x-schema:FDTUserInformationSchema.xml'><FDTUserInformation " +
                             std::u16string(rights) + u"/></FDT>");
        std::string labels;
        for (const IXMLDOMNodePtr& entry :
             Select(menus.GetLayoutDescription(user, u"Test.Control", MemoryKind::Offline), u"//Entry"))
            labels += Get(entry, u"label") + " ";
        return labels;
    };
    EXPECT_EQ(shown(u""), "all tabs ");
    EXPECT_EQ(shown(u"userLevel='operator' administrator='0' oemService='0'"), "all tabs operator ");
    // The rights are separate bits and not ranks: an observer who is also administrator gets the
    // administrator's menu but not the operator's.
    EXPECT_EQ(shown(u"userLevel='observer' administrator='1' oemService='0'"), "all tabs administrator ");
}

}  // namespace
