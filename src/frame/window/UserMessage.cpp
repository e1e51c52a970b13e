#include "frame/window/UserMessage.h"

#include <algorithm>
#include <iterator>

#include "frame/Documents.h"

namespace {

// In the order of the numbers that a Question has for them.
constexpr std::u16string_view kKinds[] = {u"messageExclamation", u"messageInformation", u"messageQuestion",
                                          u"messageStop"};
constexpr std::u16string_view kButtonSets[] = {
    u"buttonsAbortRetryIgnore", u"buttonsOk",    u"buttonsOkCancel",
    u"buttonsRetryCancel",      u"buttonsYesNo", u"buttonsYesNoCancel"};
constexpr std::u16string_view kButtons[] = {u"buttonAbort",  u"buttonRetry", u"buttonIgnore", u"buttonOk",
                                            u"buttonCancel", u"buttonYes",   u"buttonNo"};

template <size_t count>
int32_t FindNumber(const std::u16string_view (&names)[count], std::u16string_view name, int32_t otherwise) {
    const auto found = std::ranges::find(names, name);
    return found == std::end(names) ? otherwise : static_cast<int32_t>(found - names);
}

}  // namespace

Question ReadUserMessage(std::u16string_view userMessage) {
    const IXMLDOMDocument2Ptr document = LoadDocument(userMessage);
    Question question;
    question.kind = FindNumber(kKinds, FindText(document, u"//@messageType"), question.kind);
    question.buttons = FindNumber(kButtonSets, FindText(document, u"//@messageButtons"), question.buttons);
    question.defaultButton =
        FindNumber(kButtons, FindText(document, u"//@messageDefault"), question.defaultButton);
    question.title = FindText(document, u"//@title");
    const IXMLDOMNodeListPtr lines = document->selectNodes(u"//TextLine/@fdt:string");
    while (const IXMLDOMNodePtr line = lines->nextNode())
        question.text += (question.text.empty() ? u"" : u"\n") + line->text();
    return question;
}

std::u16string GetButtonName(int32_t answer) {
    return answer < 1 || answer > std::ssize(kButtons) ? std::u16string()
                                                       : std::u16string(kButtons[answer - 1]);
}
