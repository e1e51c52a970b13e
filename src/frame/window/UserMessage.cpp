/*
 * Translates between a DTM's message document and the values with which the frame asks its user.
 * ReadUserMessage looks up type, buttons and default in tables of names, where the position of a
 * name gives the value of its enumeration, and GetButtonName goes the other way for the answer.
 * Reordering a table therefore changes what is shown or answered.
 */
#include "frame/window/UserMessage.h"

#include <algorithm>
#include <iterator>

#include "frame/Documents.h"

namespace {

// In the order of their enumerations.
constexpr std::u16string_view kTypes[] = {u"messageExclamation", u"messageInformation", u"messageQuestion",
                                          u"messageStop"};
constexpr std::u16string_view kButtonSets[] = {
    u"buttonsAbortRetryIgnore", u"buttonsOk",    u"buttonsOkCancel",
    u"buttonsRetryCancel",      u"buttonsYesNo", u"buttonsYesNoCancel"};
constexpr std::u16string_view kButtons[] = {u"buttonAbort",  u"buttonRetry", u"buttonIgnore", u"buttonOk",
                                            u"buttonCancel", u"buttonYes",   u"buttonNo"};

// A name that isn't in the table leaves the value as Question had it. "messageQuestion" is found
// at index 2 and becomes the enumerator with the value 2.
template <size_t count, class Value>
void Read(const std::u16string_view (&names)[count], std::u16string_view name, Value& value) {
    const auto found = std::ranges::find(names, name);
    if (found != std::end(names)) value = static_cast<Value>(found - names);
}

}  // namespace

Question ReadUserMessage(std::u16string_view userMessage) {
    const IXMLDOMDocument2Ptr document = LoadDocument(userMessage);
    Question question;
    Read(kTypes, FindText(document, u"//@messageType"), question.type);
    Read(kButtonSets, FindText(document, u"//@messageButtons"), question.buttons);
    Read(kButtons, FindText(document, u"//@messageDefault"), question.defaultButton);
    question.title = FindText(document, u"//@title");
    const IXMLDOMNodeListPtr lines = document->selectNodes(u"//TextLine/@fdt:string");
    // The break goes in front of a line, and just when there is text already, so none stands at
    // the end.
    while (const IXMLDOMNodePtr line = lines->nextNode())
        question.text += (question.text.empty() ? u"" : u"\n") + line->text();
    return question;
}

std::u16string GetButtonName(MessageResult answer) {
    // MessageResult numbers its buttons from 1, the table from 0: the value 1 gives "buttonAbort".
    return answer == MessageResult::NoButton ? std::u16string()
                                             : std::u16string(kButtons[static_cast<size_t>(answer) - 1]);
}
