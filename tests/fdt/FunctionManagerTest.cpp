/*
 * Checks the functions that a DTM registers: how they are listed for the frame, when they may run,
 * which control belongs to them, and how a call document names them. The fixture is the manager's
 * surroundings in one object: it takes the notifications, answers for the controls and executes
 * the functions, with members and invoke ids that steer each outcome. The manager remembers what
 * it has offered, so the order of calls matters: ExecuteFunction, and a checked GetFunctionCall,
 * succeed only after GetXML has listed the function.
 */
#include "fdt/documents/FunctionManager.h"

#include "fdt/dtm/FunctionControls.h"
#include "foundation/LanguageSupport.h"
#include "platform/com/Classes.h"
#include "support/FrameSchemas.h"
#include "support/SilentDTMBaseCallback.h"
#include "support/SilentDTMNotification.h"
#include "support/SilentDTMStatus.h"

namespace {

using testing::AllOf;
using testing::HasSubstr;

constexpr std::u16string_view kRuntime =
    u"<FDT xmlns='x-schema:FDTOperationPhaseSchema.xml' operationPhase='runtime'/>";

// Wraps the attributes in a function call document. They need the func prefix, as in
// "func:functionId='3'", and may be empty for a call that names no function.
std::u16string Call(std::u16string_view attributes) {
    return u"<FDT xmlns='x-schema:DTMFunctionCallSchema.xml' xmlns:func='x-schema:DTMFunctionsSchema.xml'>"
           u"<FDTFunctionCall " +
           std::u16string(attributes) + u"/></FDT>";
}

// A DTM with the functions that it registers, and the frame's side of them.
class Functions : public testing::Test,
                  protected CSilentDTMNotification,
                  protected IFunctionControls,
                  protected CSilentDTMBaseCallback {
  protected:
    // Running is not online, so function 3 starts out disabled while 2 and 10 are enabled. The
    // last argument says whether a function can be printed: 2 and 3 can, 10 can't.
    Functions() {
        manager.Initialize(&dtm, this, this, this);
        dtm.SetState(DTMState::Running, true, u"");
        manager.AddStandardFunction(2, ApplicationId::OfflineParameterize, u"Offline.Control",
                                    Availability::Always, true);
        manager.AddStandardFunction(3, ApplicationId::OnlineParameterize, u"Online.Control",
                                    Availability::Online, true);
        manager.AddActiveXFunction(10, u"ABOUT_LABEL", u"About.Control", Availability::Always, false);
    }

    // More than a getter: it also marks the functions as offered, which some tests need before
    // they execute or name one.
    std::string GetXML() { return text::ToUtf8(manager.GetXML(kRuntime)); }

    void SignalFunctionFinished(std::u16string_view invokeId, bool success) override {
        finished.push_back(text::ToUtf8(invokeId) + (success ? " succeeded" : " failed"));
    }
    // Tells that a control is open for the function in openFunction, provided that it has a
    // ProgID. The manager then lists that function as disabled.
    bool IsControlRegistered(std::u16string_view progId, int32_t functionId) const override {
        return functionId == openFunction && !progId.empty();
    }
    bool OpenActiveXRequest(const IFunction& function) override { return function.GetId() == 2; }

    // The invoke id picks the outcome. "throw" raises an error, "later" says that the end will be
    // signalled separately, and with anything else the return value decides: function 20 succeeds,
    // others fail.
    bool OnExecuteFunction(int32_t functionId, std::u16string_view invokeId, bool& handled) override {
        if (invokeId == u"throw") throw CBaseException(u"test", 999);
        handled = invokeId == u"later";
        return functionId == 20;
    }
    void AdaptFunctionsDocument(const IXMLDOMDocument2Ptr&, OperationPhase phase) override {
        adaptedTo = phase;
    }

    CSilentDTMStatus dtm;
    CFunctionManagerImpl manager;
    // No function here has the id 0, so at first no control counts as open.
    int32_t openFunction = 0;
    OperationPhase adaptedTo = OperationPhase::None;
    std::vector<std::string> finished;
};

TEST_F(Functions, AreOfferedAsTheDtmStands) {
    const FrameSchemas frame("1.2.1");
    // The function's name is its id here, so one argument fills both places.
    const auto standard = [](const char* id, const char* enabled, const char* purpose) {
        return std::string("<StandardFunction fdt:name=\"") + id +
               "\" help=\"\" printableStandardFunction=\"1\" functionId=\"" + id +
               "\"><Status toggle=\"0\" checked=\"0\" hidden=\"0\" enabled=\"" + enabled +
               "\" separator=\"0\"/><appId:ApplicationId applicationId=\"" + purpose +
               "\"/></StandardFunction>";
    };
    const auto about = [](const char* label, const char* enabled) {
        return std::string("<Function fdt:name=\"10\" help=\"\" printable=\"0\" label=\"") + label +
               "\" hasGUI=\"1\" resizable=\"1\" functionId=\"10\"><Status toggle=\"0\" checked=\"0\" "
               "hidden=\"0\" enabled=\"" +
               enabled + "\"";
    };
    EXPECT_THAT(GetXML(), HasSubstr("<Functions label=\"{dtmFunctions}\" fdt:name=\"\" help=\"\">" +
                                    standard("2", "1", "fdtOfflineParameterize") +
                                    standard("3", "0", "fdtOnlineParameterize") + about("ABOUT_LABEL", "1")));
    EXPECT_EQ(adaptedTo, OperationPhase::Runtime);
    EXPECT_EQ(frame.Refuse(manager.GetXML(kRuntime)), "");

    // Three changes show up in the next list: being online enables function 3, the text added for
    // ABOUT_LABEL replaces the bare key, and the open control disables function 10.
    dtm.SetState(DTMState::Online, true, u"");
    GetLanguageSupport()->AddText(u"ABOUT_LABEL", u"About");
    openFunction = 10;
    EXPECT_THAT(GetXML(), AllOf(HasSubstr(standard("3", "1", "fdtOnlineParameterize")),
                                HasSubstr(about("About", "0"))));
    // The phase is given, but without the schema's namespace the document isn't accepted.
    EXPECT_EQ(ErrorOf([&] { manager.GetXML(u"<FDT operationPhase='runtime'/>"); }), ErrorCode::InvalidXml);
}

TEST_F(Functions, RunOnlyWhenTheyAreOffered) {
    const FrameSchemas frame("1.2.1");
    const auto execute = [&](std::u16string_view invokeId, std::u16string_view id) {
        return Raised([&] {
            manager.ExecuteFunction(invokeId, Call(u"func:functionId='" + std::u16string(id) + u"'"));
        });
    };
    // Neither has a ProgID, so they are run by OnExecuteFunction instead of opening a control. 21
    // is there for the case of a function that runs and fails.
    manager.AddFunction(20, u"", Availability::Always, false);
    manager.AddFunction(21, u"", Availability::Offline, false);
    EXPECT_EQ(execute(u"a", u"20"), "530 20") << "the frame has asked for no functions yet";
    GetXML();
    EXPECT_EQ(execute(u"a", u"20"), "");
    EXPECT_EQ(execute(u"later", u"20"), "");
    EXPECT_EQ(execute(u"b", u"21"), "");
    EXPECT_EQ(execute(u"throw", u"20"), "999 ");
    // The run as "later" is missing, since its end wasn't due yet. An error that is raised reaches
    // the caller and is reported as a failed end too.
    EXPECT_THAT(finished, testing::ElementsAre("a succeeded", "b failed", "throw failed"));

    // Function 2 is available but belongs to a control, so it can't be executed, and the error
    // says so. Function 3 has a control as well, but it isn't available offline, which is found
    // first.
    EXPECT_EQ(execute(u"c", u"2"), "530 2 (is user interface!)");
    EXPECT_EQ(execute(u"c", u"3"), "530 3");
    EXPECT_EQ(execute(u"c", u"99"), "530 99");
    EXPECT_EQ(execute(u"c", u"two").substr(0, 3), "526");
    // A call without an id is read as function 0, which doesn't exist.
    EXPECT_EQ(Raised([&] { manager.ExecuteFunction(u"c", Call(u"")); }), "530 0");
}

TEST_F(Functions, LeadToTheirControls) {
    // The registry holds the class id in braces, but the manager returns it without them.
    // Offline.Control gets no such entry, so looking up its class fails.
    SetClassesRootValue(u"Online.Control\\CLSID", u"{400AF225-9223-4455-B749-9D3C87DE4A00}");
    EXPECT_EQ(manager.FindActiveXProgId(Call(u"func:functionId='3'")), u"Online.Control");
    EXPECT_EQ(manager.FindActiveXClassId(Call(u"func:functionId='3'")),
              u"400AF225-9223-4455-B749-9D3C87DE4A00");
    EXPECT_EQ(Raised([&] { manager.FindActiveXClassId(Call(u"func:functionId='2'")); }),
              "535 Offline.Control");
    EXPECT_EQ(ErrorOf([&] { manager.FindActiveXProgId(Call(u"func:functionId='4'")); }),
              ErrorCode::FunctionNotFound);

    // Executing a function with a control means asking for that control to be opened.
    // OpenActiveXRequest agrees for id 2, and this is reported as success.
    CFunctionActiveX function(2, u"Offline.Control", this);
    function.Execute(u"a", this);
    EXPECT_THAT(finished, testing::ElementsAre("a succeeded"));
}

TEST_F(Functions, HaveIdsOfTheirOwn) {
    // Function 2 is already registered as a standard function. Ids are shared by all kinds of
    // functions, so the second one is refused.
    EXPECT_EQ(ErrorOf([&] { manager.AddFunction(2, u"", Availability::Always, true); }),
              ErrorCode::InvalidKey);
    manager.SetDefaultFunctionId(3);
    EXPECT_THAT(GetXML(), HasSubstr(" defaultFunctionId=\"3\">"));
}

TEST_F(Functions, AreNamedInCallsThatTheDtmMakes) {
    const FrameSchemas frame("1.2");
    // With no phase given the document says "notSupported", and with no application the
    // ApplicationId element is left out. Printing is possible before the frame has asked for the
    // functions.
    const std::u16string print =
        manager.GetPrintFunctionCall(2, true, OperationPhase::None, ApplicationId::None);
    EXPECT_EQ(frame.Refuse(print), "");
    EXPECT_THAT(text::ToUtf8(print),
                HasSubstr("<FDTFunctionCall func:functionId=\"2\" ops:operationPhase=\"notSupported\"/>"));
    // The second argument asks for a check that the function is on offer. It is false here, so
    // even id 5, which isn't registered, gets its document.
    const std::u16string open =
        manager.GetFunctionCall(5, false, OperationPhase::Engineering, ApplicationId::Configuration);
    EXPECT_EQ(frame.Refuse(open), "");
    EXPECT_THAT(
        text::ToUtf8(open),
        HasSubstr(
            "ops:operationPhase=\"engineering\"><appId:ApplicationId applicationId=\"fdtConfiguration\"/>"));
    EXPECT_EQ(manager.GetFunctionId(open), 5);

    // Names the function with the check switched on and returns the error, or an empty text if
    // there was none.
    const auto check = [&](int32_t id, bool printing) {
        return Raised([&] {
            printing ? manager.GetPrintFunctionCall(id, true, OperationPhase::None, ApplicationId::None)
                     : manager.GetFunctionCall(id, true, OperationPhase::None, ApplicationId::None);
        });
    };
    EXPECT_EQ(check(10, true), "530 10") << "not printable";
    EXPECT_EQ(check(2, false), "530 2") << "not offered yet";
    // Once the list has been fetched, the call that has just been refused for function 2 is
    // allowed.
    GetXML();
    EXPECT_EQ(check(2, false), "");
}

}  // namespace
