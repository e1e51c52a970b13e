/*
 * Tests the XML that a user dialog hands to the frame, how the frame's answer becomes a button,
 * and the XML of audit trail events. Container plays the frame: it keeps the message it was shown
 * and returns the answer a test has put in. Expected messages are compared by their end, so the
 * head of the document is left open.
 */
#include "fdt/dtm/UserDialog.h"

#include "fdt/documents/AuditTrailEvent.h"
#include "support/FrameSchemas.h"
#include "support/GlobalLog.h"
#include "support/SilentFrame.h"

namespace {

struct Container : CSilentContainerServices {
    std::u16string UserDialog(std::u16string_view userMessage) override {
        shown = text::ToUtf8(userMessage);
        return answer;
    }
    std::string shown;
    std::u16string answer;
};

// Puts both texts in as they are, so callers must pass them already escaped and with the
// attributes in the order the dialog writes them.
std::string Message(const std::string& attributes, const std::string& text) {
    return "<FDTUserMessage " + attributes + "><TextLine fdt:string=\"" + text +
           "\"/></FDTUserMessage></FDT>";
}

TEST(UserDialog, AMessageReachesTheFrameIntact) {
    const FrameSchemas frame("1.2");
    Container container;
    // No buttons are given, so the message must offer Ok and have it as default. Quotes, "<" and
    // "&" have to arrive as entities, or the frame would get broken XML.
    CUserDialog(&container).ShowDialog(MessageType::Stop, u"\"V\"", u"a < b & c");
    EXPECT_THAT(container.shown,
                testing::EndsWith(Message("messageType=\"messageStop\" messageButtons=\"buttonsOk\" "
                                          "messageDefault=\"buttonOk\" title=\"&quot;V&quot;\"",
                                          "a &lt; b &amp; c")));
}

TEST(UserDialog, AQuestionAnswersTheButtonOrNone) {
    Container container;
    CUserDialog dialog(&container);
    const auto ask = [&](std::u16string_view answer) {
        container.answer = answer;
        // Type 9 is written as messageInformation, as the check of the shown text expects.
        return dialog.ShowDialog(MessageType{9}, u"Title", u"Go on?", MessageButtons::YesNo,
                                 DefaultButton::No);
    };
    // The attribute is found on a nested element, whatever that element is called, as well as on
    // the root below.
    EXPECT_EQ(ask(u"<FDT><X resultMessage='buttonNo'/></FDT>"), MessageResult::No);
    EXPECT_THAT(container.shown, testing::EndsWith(Message(
                                     "messageType=\"messageInformation\" messageButtons=\"buttonsYesNo\" "
                                     "messageDefault=\"buttonNo\" title=\"Title\"",
                                     "Go on?")));
    EXPECT_EQ(ask(u"<FDT resultMessage='buttonYes'/>"), MessageResult::Yes);
    // The value is compared with its case: "ButtonYes" counts as no button, just like a missing
    // attribute.
    EXPECT_EQ(ask(u"<FDT resultMessage='ButtonYes'/>"), MessageResult::NoButton);
    EXPECT_EQ(ask(u"<FDT/>"), MessageResult::NoButton);
    // Empty text is no XML document. The caller still gets NoButton, and the failure goes to the
    // log.
    EXPECT_THAT(LoggedBy([&] { EXPECT_EQ(ask(u""), MessageResult::NoButton); }),
                testing::HasSubstr("Level: 1"));
}

TEST(AuditTrailEvent, TellsWhatWasDoneOrWhatChanged) {
    const FrameSchemas frame("1.2");
    CAuditTrailEvent event;
    // Without an event there is nothing to write, so GetXML raises an error.
    EXPECT_EQ(Raised([&] { event.GetXML(); }), "528 ");
    event.InitFunctionEvent(u"Upload & go");
    EXPECT_THAT(text::ToUtf8(event.GetXML()),
                testing::HasSubstr("<AuditTrailFunctionEvent fdt:display=\"Upload &amp; go\"/>"));
    // Replaces the function event set before: the expected end holds the variable event alone. An
    // empty new value still gets its ChangedTo element, with an empty display text.
    event.InitVariableEvent(u"Damping", u"1 s", u"");
    EXPECT_THAT(text::ToUtf8(event.GetXML()),
                testing::EndsWith("<AuditTrailEvent><AuditTrailVariableEvent fdt:name=\"Damping\">"
                                  "<ChangedFrom><AuditTrailVariable fdt:display=\"1 s\"/></ChangedFrom>"
                                  "<ChangedTo><AuditTrailVariable fdt:display=\"\"/></ChangedTo>"
                                  "</AuditTrailVariableEvent></AuditTrailEvent></FDT>"));
}

}  // namespace
