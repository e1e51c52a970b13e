/*
 * Plays the frame for a DTM without windows. The constructor takes the state machine up to
 * CommunicationSet, and later calls are checked against its state. Errors, progress and messages
 * go to the console; a question is printed and answered at once, so nobody is waited for.
 */
#include "run/ConsoleFrame.h"

#include "fdt/dtm/UserDialog.h"
#include "foundation/Exceptions.h"
#include "foundation/FdtEnumTexts.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "platform/text/Format.h"

CConsoleFrame::CConsoleFrame(Console& console, com_ptr<IFdtCommunication> channel)
    : console_(console), channel_(std::move(channel)) {
    using enum DTMState;
    // With skipCheck false the order of the list matters: each state is entered from the one
    // before it.
    for (const DTMState state : {NewCreated, NewEnabled, Running, Configured, CommunicationSet})
        SetState(state, false, u"");
}

void CConsoleFrame::SetState(DTMState newState, bool skipCheck, std::u16string_view reason) {
    // Setting the present state again does nothing, and its reason is dropped.
    if (newState != machine_.GetState()) machine_.SetState(newState, skipCheck, reason);
}

// Never returns false: a call that the state forbids ends in an exception that names the call and
// the state.
bool CConsoleFrame::VerifyCondition(DTMCondition incomingCall) const {
    if (machine_.IsCallAllowed(incomingCall)) return true;
    throw CBaseException(u"CConsoleFrame::VerifyCondition", ErrorCode::RejectedByStateMachine,
                         text::Format(u"%s [State:%s]", CDTMStateMachine::GetConditionText(incomingCall),
                                      CDTMStateMachine::GetStateText(machine_.GetState())));
}

void CConsoleFrame::SignalError(std::u16string_view message) {
    console_.PrintError(message);
}

void CConsoleFrame::SignalProgress(std::u16string_view title, uint16_t percent, bool show) {
    if (show)
        console_.ShowProgress(title, percent);
    else
        console_.EndProgress();
}

std::u16string CConsoleFrame::UserDialog(std::u16string_view userMessage) {
    const IXMLDOMDocument2Ptr document = LoadXml(userMessage);
    const auto get = [&](std::u16string_view xpath) {
        return CXMLUtilities::GetNodeValue(document, xpath, false);
    };
    const std::u16string message = get(u"//@title") + u": " + get(u"//TextLine/@fdt:string");
    if (get(u"//@messageType") == MessageTypeToString(MessageType::Stop))
        console_.PrintError(message);
    else
        console_.Print(message);

    // Read once, because SetAnswer may change it from another thread between the test and the use.
    const std::optional<DefaultButton> told = answer_;
    const std::u16string answer = told ? MessageButtonToString(*told) : get(u"//@messageDefault");
    // With OK as the only button there was no choice to report. Otherwise the answer is shown
    // without its first six letters: buttonYes becomes Yes.
    if (get(u"//@messageButtons") != MessageButtonsToString(MessageButtons::Ok))
        console_.Print(u"> " + answer.substr(std::u16string_view(u"button").size()));
    return u"<FDT><FDTUserMessage resultMessage='" + answer + u"'/></FDT>";
}
