// The numbers that the system keeps for enumerated values of FDT documents, as the texts that stand there.
// A value or text that isn't known gives the default of its enumeration; nothing here fails.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

std::u16string CommunicationErrorToString(int32_t error);
std::u16string MessageTypeToString(int32_t type);
std::u16string MessageButtonsToString(int32_t buttons);     // the button set of a message
std::u16string MessageButtonToString(int32_t button);       // its default button
int32_t MessageResultFromString(std::u16string_view text);  // the button pressed: that button's number + 1
std::u16string OperationPhaseToString(int32_t phase);
int32_t OperationPhaseFromString(std::u16string_view text);
std::u16string UserLevelToString(int32_t level);
int32_t UserLevelFromString(std::u16string_view text);
std::u16string DataSetStateToString(int32_t state);
int32_t DataSetStateFromString(std::u16string_view text);
std::u16string FdtVersionToString(int32_t version);
std::u16string DeviceGraphicStateToString(int32_t state);
std::u16string DocumentClassificationToString(int32_t classification);
std::u16string CommunicationTypeToString(int32_t type);
std::u16string LevelOfSupportToString(int32_t level);
std::u16string StatusFlagToString(int32_t flag);
std::u16string ApplicationIdToString(int32_t id);
std::u16string DataTypeToString(int32_t type);

// Names such as "LOG_LEVEL_TRACE"; anything else, numbers included, is LogLevel::Error.
int32_t LogLevelFromString(std::u16string_view text);
