// The enumerated values of FDT documents, and the texts that stand there for them.
// A value or text that isn't known gives the default of its enumeration; nothing here fails.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/Logger.h"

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

enum class DataSetState { Default, ValidModified, InvalidModified, AllDataLoaded };

std::u16string CommunicationErrorToString(int32_t error);
std::u16string MessageTypeToString(MessageType type);
std::u16string MessageButtonsToString(MessageButtons buttons);
std::u16string MessageButtonToString(DefaultButton button);
MessageResult MessageResultFromString(std::u16string_view text);
std::u16string OperationPhaseToString(int32_t phase);
int32_t OperationPhaseFromString(std::u16string_view text);
std::u16string UserLevelToString(int32_t level);
int32_t UserLevelFromString(std::u16string_view text);
std::u16string DataSetStateToString(DataSetState state);
DataSetState DataSetStateFromString(std::u16string_view text);
std::u16string FdtVersionToString(int32_t version);
std::u16string DeviceGraphicStateToString(int32_t state);
std::u16string DocumentClassificationToString(int32_t classification);
std::u16string CommunicationTypeToString(int32_t type);
std::u16string LevelOfSupportToString(int32_t level);
std::u16string StatusFlagToString(int32_t flag);
std::u16string ApplicationIdToString(int32_t id);
std::u16string DataTypeToString(int32_t type);

// Names such as "LOG_LEVEL_TRACE"; anything else, numbers included, is LogLevel::Error.
LogLevel LogLevelFromString(std::u16string_view text);
