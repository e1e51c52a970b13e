/*
 * Turns what the DTM tells its frame into console text and answers its questions at once, from the
 * preset button or else from the default that the question names. Notifications for controls are
 * passed on to the one registered control, under the lock that registering takes too.
 */
#include "run/ConsoleFrame.h"

#include "foundation/FdtEnumTexts.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "foundation/XmlBuilder.h"

CConsoleFrame::CConsoleFrame(Console& console, com_ptr<IFdtCommunication> channel)
    : console_(console), channel_(std::move(channel)) {
    using enum DTMState;
    for (const DTMState state : {NewCreated, NewEnabled, Running, Configured, CommunicationSet})
        SetState(state, false, u"");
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

    // Read once, so that the test and the use see the same choice even if another thread sets a
    // new one meanwhile.
    const std::optional<DefaultButton> told = answer_;
    const std::u16string answer = told ? MessageButtonToString(*told) : get(u"//@messageDefault");
    // A lone OK leaves no choice, so nothing is echoed. Otherwise the first six characters go:
    // buttonYes shows as "> Yes". substr throws on a shorter answer, so such a question needs a
    // default unless a button was set.
    if (get(u"//@messageButtons") != MessageButtonsToString(MessageButtons::Ok))
        console_.Print(u"> " + answer.substr(std::u16string_view(u"button").size()));
    return CXmlBuilder(u"<FDT/>").AddElement(u"FDTUserMessage", {{u"resultMessage", answer}}).GetXML();
}

void CConsoleFrame::SetControl(IControlNotifications* control) {
    // Waits for a notification under way, as that holds the same lock. The mutex isn't recursive,
    // so a control mustn't register or unregister from within its notification.
    const std::lock_guard lock(controlLock_);
    control_ = control;
}

void CConsoleFrame::NotifyControl(std::u16string_view key, ControlNotification kind,
                                  std::u16string_view payload) {
    const std::lock_guard lock(controlLock_);
    if (control_) control_->NotifyControl(key, kind, payload);
}

void CConsoleFrame::NotifyAllControls(ControlNotification kind, std::u16string_view payload) {
    const std::lock_guard lock(controlLock_);
    if (control_) control_->NotifyAllControls(kind, payload);
}
