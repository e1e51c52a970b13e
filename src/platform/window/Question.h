// What the user is asked or told in a box. The numbers are those of an FDT user message.
#pragma once

#include <string>

enum class MessageType { Exclamation, Information, Question, Stop };

enum class MessageButtons { AbortRetryIgnore, Ok, OkCancel, RetryCancel, YesNo, YesNoCancel };

enum class DefaultButton { Abort, Retry, Ignore, Ok, Cancel, Yes, No };

enum class MessageResult {
    NoButton,  // also when nobody could be asked
    Abort,
    Retry,
    Ignore,
    Ok,
    Cancel,
    Yes,
    No
};

struct Question {
    MessageType type = MessageType::Information;
    std::u16string title;
    std::u16string text;
    MessageButtons buttons = MessageButtons::Ok;
    DefaultButton defaultButton = DefaultButton::Ok;
};
