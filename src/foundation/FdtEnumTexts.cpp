#include "foundation/FdtEnumTexts.h"

namespace {

template <class Value>
struct Entry {
    Value value;
    std::u16string_view text;
};

template <class Value, size_t Size>
std::u16string ToText(const Entry<Value> (&table)[Size], Value value, std::u16string_view otherwise = {}) {
    for (const auto& entry : table)
        if (entry.value == value) return std::u16string(entry.text);
    return std::u16string(otherwise);
}

template <class Value, size_t Size>
Value ToValue(const Entry<Value> (&table)[Size], std::u16string_view text, Value otherwise = {}) {
    for (const auto& entry : table)
        if (entry.text == text) return entry.value;
    return otherwise;
}

constexpr Entry<int32_t> kCommunicationErrors[] = {
    {1, u"abort"},
    {2, u"noConnection"},
    {3, u"invalidCommunicationReference"},
    {4, u"notSupportedFeature"},
    {5, u"busy"},
    {6, u"noParallelServices"},
    {7, u"timeout"},
    {8, u"noPendingRequest"},
    {9, u"dtmSpecific"},
    {10, u"unknownError"},
    {11, u"sequenceTimeExpired"},
};

constexpr Entry<MessageType> kMessageTypes[] = {
    {MessageType::Exclamation, u"messageExclamation"},
    {MessageType::Information, u"messageInformation"},
    {MessageType::Question, u"messageQuestion"},
    {MessageType::Stop, u"messageStop"},
};

constexpr Entry<MessageButtons> kMessageButtonSets[] = {
    {MessageButtons::AbortRetryIgnore, u"buttonsAbortRetryIgnore"},
    {MessageButtons::Ok, u"buttonsOk"},
    {MessageButtons::OkCancel, u"buttonsOkCancel"},
    {MessageButtons::RetryCancel, u"buttonsRetryCancel"},
    {MessageButtons::YesNo, u"buttonsYesNo"},
    {MessageButtons::YesNoCancel, u"buttonsYesNoCancel"},
};

constexpr Entry<DefaultButton> kMessageButtons[] = {
    {DefaultButton::Abort, u"buttonAbort"},   {DefaultButton::Retry, u"buttonRetry"},
    {DefaultButton::Ignore, u"buttonIgnore"}, {DefaultButton::Ok, u"buttonOk"},
    {DefaultButton::Cancel, u"buttonCancel"}, {DefaultButton::Yes, u"buttonYes"},
    {DefaultButton::No, u"buttonNo"},
};

constexpr Entry<int32_t> kOperationPhases[] = {
    {1, u"engineering"},
    {2, u"commissioning"},
    {3, u"runtime"},
    {4, u"service"},
};

constexpr Entry<int32_t> kUserLevels[] = {
    {0, u"observer"},
    {1, u"operator"},
    {2, u"maintenance"},
    {3, u"planningEngineer"},
};

constexpr Entry<DataSetState> kDataSetStates[] = {
    {DataSetState::Default, u"default"},
    {DataSetState::ValidModified, u"validModified"},
    {DataSetState::InvalidModified, u"invalidModified"},
    {DataSetState::AllDataLoaded, u"allDataLoaded"},
};

constexpr Entry<int32_t> kFdtVersions[] = {{1, u"Fdt 1.2.1"}};

constexpr Entry<int32_t> kDeviceGraphicStates[] = {{0, u"device"}, {1, u"diagnosis"}, {2, u"oem"}};

constexpr Entry<int32_t> kDocumentClassifications[] = {
    {0, u"help"},
    {1, u"technicalDocumentation"},
    {2, u"orderingInformation"},
    {3, u"miscellaneous"},
};

constexpr Entry<int32_t> kCommunicationTypes[] = {{0, u"supported"}, {1, u"required"}};

constexpr Entry<int32_t> kLevelsOfSupport[] = {{0, u"full"}, {1, u"partial"}};

constexpr Entry<int32_t> kStatusFlags[] = {{1, u"ok"}, {2, u"warning"}, {3, u"error"}, {4, u"invalid"}};

constexpr Entry<int32_t> kApplicationIds[] = {
    {1, u"fdtAdjustSetValue"}, {2, u"fdtAssetManagement"},
    {3, u"fdtAuditTrail"},     {4, u"fdtConfiguration"},
    {5, u"fdtDiagnosis"},      {6, u"fdtForce"},
    {7, u"fdtManagement"},     {8, u"fdtObserve"},
    {9, u"fdtOfflineCompare"}, {10, u"fdtOfflineParameterize"},
    {11, u"fdtOnlineCompare"}, {12, u"fdtOnlineParameterize"},
    {13, u"fdtIdentify"},      {14, u"fdtCalibration"},
    {15, u"fdtMainOperation"}, {16, u"fdtNetworkManagement"},
};

constexpr Entry<int32_t> kDataTypes[] = {
    {1, u"byte"},       {2, u"float"},        {3, u"double"},        {4, u"int"},
    {5, u"unsigned"},   {6, u"enumerator"},   {7, u"bitEnumerator"}, {8, u"index"},
    {9, u"ascii"},      {10, u"packedAscii"}, {11, u"password"},     {12, u"bitString"},
    {13, u"hexString"}, {14, u"date"},        {15, u"time"},         {16, u"dateAndTime"},
    {17, u"duration"},  {18, u"binary"},      {19, u"structured"},   {20, u"dtmSpecific"},
};

constexpr Entry<LogLevel> kLogLevels[] = {
    {LogLevel::Error, u"LOG_LEVEL_ERROR"},
    {LogLevel::Warning, u"LOG_LEVEL_WARNING"},
    {LogLevel::Info, u"LOG_LEVEL_INFO"},
    {LogLevel::Trace, u"LOG_LEVEL_TRACE"},
    {LogLevel::LibraryTrace, u"LOG_LEVEL_LIBRARY_TRACE"},
};

}  // namespace

std::u16string CommunicationErrorToString(int32_t error) {
    return ToText(kCommunicationErrors, error);
}

std::u16string MessageTypeToString(MessageType type) {
    return ToText(kMessageTypes, type, u"messageInformation");
}

std::u16string MessageButtonsToString(MessageButtons buttons) {
    return ToText(kMessageButtonSets, buttons, u"buttonsOk");
}

std::u16string MessageButtonToString(DefaultButton button) {
    return ToText(kMessageButtons, button);
}

MessageResult MessageResultFromString(std::u16string_view text) {
    for (const auto& [button, buttonText] : kMessageButtons)
        if (buttonText == text) return static_cast<MessageResult>(static_cast<int32_t>(button) + 1);
    return MessageResult::NoButton;
}

std::u16string OperationPhaseToString(int32_t phase) {
    return ToText(kOperationPhases, phase, u"notSupported");
}

int32_t OperationPhaseFromString(std::u16string_view text) {
    return ToValue(kOperationPhases, text);
}

std::u16string UserLevelToString(int32_t level) {
    return ToText(kUserLevels, level, u"observer");
}

int32_t UserLevelFromString(std::u16string_view text) {
    return ToValue(kUserLevels, text);
}

std::u16string DataSetStateToString(DataSetState state) {
    return ToText(kDataSetStates, state, u"default");
}

DataSetState DataSetStateFromString(std::u16string_view text) {
    return ToValue(kDataSetStates, text);
}

std::u16string FdtVersionToString(int32_t version) {
    return ToText(kFdtVersions, version, u"Fdt 1.2");
}

std::u16string DeviceGraphicStateToString(int32_t state) {
    return ToText(kDeviceGraphicStates, state);
}

std::u16string DocumentClassificationToString(int32_t classification) {
    return ToText(kDocumentClassifications, classification);
}

std::u16string CommunicationTypeToString(int32_t type) {
    return ToText(kCommunicationTypes, type);
}

std::u16string LevelOfSupportToString(int32_t level) {
    return ToText(kLevelsOfSupport, level);
}

std::u16string StatusFlagToString(int32_t flag) {
    return ToText(kStatusFlags, flag);
}

std::u16string ApplicationIdToString(int32_t id) {
    return ToText(kApplicationIds, id);
}

std::u16string DataTypeToString(int32_t type) {
    return ToText(kDataTypes, type);
}

LogLevel LogLevelFromString(std::u16string_view text) {
    return ToValue(kLogLevels, text, LogLevel::Error);
}
