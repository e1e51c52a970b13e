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

constexpr Entry<CommunicationError> kCommunicationErrors[] = {
    {CommunicationError::Abort, u"abort"},
    {CommunicationError::NoConnection, u"noConnection"},
    {CommunicationError::InvalidCommunicationReference, u"invalidCommunicationReference"},
    {CommunicationError::NotSupportedFeature, u"notSupportedFeature"},
    {CommunicationError::Busy, u"busy"},
    {CommunicationError::NoParallelServices, u"noParallelServices"},
    {CommunicationError::Timeout, u"timeout"},
    {CommunicationError::NoPendingRequest, u"noPendingRequest"},
    {CommunicationError::DtmSpecific, u"dtmSpecific"},
    {CommunicationError::UnknownError, u"unknownError"},
    {CommunicationError::SequenceTimeExpired, u"sequenceTimeExpired"},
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

constexpr Entry<OperationPhase> kOperationPhases[] = {
    {OperationPhase::Engineering, u"engineering"},
    {OperationPhase::Commissioning, u"commissioning"},
    {OperationPhase::Runtime, u"runtime"},
    {OperationPhase::Service, u"service"},
};

constexpr Entry<UserLevel> kUserLevels[] = {
    {UserLevel::Observer, u"observer"},
    {UserLevel::Operator, u"operator"},
    {UserLevel::Maintenance, u"maintenance"},
    {UserLevel::PlanningEngineer, u"planningEngineer"},
};

constexpr Entry<DataSetState> kDataSetStates[] = {
    {DataSetState::Default, u"default"},
    {DataSetState::ValidModified, u"validModified"},
    {DataSetState::InvalidModified, u"invalidModified"},
    {DataSetState::AllDataLoaded, u"allDataLoaded"},
};

constexpr Entry<FdtVersion> kFdtVersions[] = {
    {FdtVersion::Fdt_1_2_1, u"Fdt 1.2.1"},
};

constexpr Entry<DeviceGraphicState> kDeviceGraphicStates[] = {
    {DeviceGraphicState::Device, u"device"},
    {DeviceGraphicState::Diagnosis, u"diagnosis"},
    {DeviceGraphicState::Oem, u"oem"},
};

constexpr Entry<DocumentClassification> kDocumentClassifications[] = {
    {DocumentClassification::Help, u"help"},
    {DocumentClassification::TechnicalDocumentation, u"technicalDocumentation"},
    {DocumentClassification::OrderingInformation, u"orderingInformation"},
    {DocumentClassification::Miscellaneous, u"miscellaneous"},
};

constexpr Entry<LevelOfSupport> kLevelsOfSupport[] = {
    {LevelOfSupport::Full, u"full"},
    {LevelOfSupport::Partial, u"partial"},
};

constexpr Entry<StatusFlag> kStatusFlags[] = {
    {StatusFlag::Ok, u"ok"},
    {StatusFlag::Warning, u"warning"},
    {StatusFlag::Error, u"error"},
    {StatusFlag::Invalid, u"invalid"},
};

constexpr Entry<ApplicationId> kApplicationIds[] = {
    {ApplicationId::AdjustSetValue, u"fdtAdjustSetValue"},
    {ApplicationId::AssetManagement, u"fdtAssetManagement"},
    {ApplicationId::AuditTrail, u"fdtAuditTrail"},
    {ApplicationId::Configuration, u"fdtConfiguration"},
    {ApplicationId::Diagnosis, u"fdtDiagnosis"},
    {ApplicationId::Force, u"fdtForce"},
    {ApplicationId::Management, u"fdtManagement"},
    {ApplicationId::Observe, u"fdtObserve"},
    {ApplicationId::OfflineCompare, u"fdtOfflineCompare"},
    {ApplicationId::OfflineParameterize, u"fdtOfflineParameterize"},
    {ApplicationId::OnlineCompare, u"fdtOnlineCompare"},
    {ApplicationId::OnlineParameterize, u"fdtOnlineParameterize"},
    {ApplicationId::Identify, u"fdtIdentify"},
    {ApplicationId::Calibration, u"fdtCalibration"},
    {ApplicationId::MainOperation, u"fdtMainOperation"},
    {ApplicationId::NetworkManagement, u"fdtNetworkManagement"},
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

std::u16string CommunicationErrorToString(CommunicationError error) {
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

std::u16string OperationPhaseToString(OperationPhase phase) {
    return ToText(kOperationPhases, phase, u"notSupported");
}

OperationPhase OperationPhaseFromString(std::u16string_view text) {
    return ToValue(kOperationPhases, text);
}

std::u16string UserLevelToString(UserLevel level) {
    return ToText(kUserLevels, level, u"observer");
}

UserLevel UserLevelFromString(std::u16string_view text) {
    return ToValue(kUserLevels, text);
}

std::u16string DataSetStateToString(DataSetState state) {
    return ToText(kDataSetStates, state, u"default");
}

DataSetState DataSetStateFromString(std::u16string_view text) {
    return ToValue(kDataSetStates, text);
}

std::u16string FdtVersionToString(FdtVersion version) {
    return ToText(kFdtVersions, version, u"Fdt 1.2");
}

std::u16string DeviceGraphicStateToString(DeviceGraphicState state) {
    return ToText(kDeviceGraphicStates, state);
}

std::u16string DocumentClassificationToString(DocumentClassification classification) {
    return ToText(kDocumentClassifications, classification);
}

std::u16string LevelOfSupportToString(LevelOfSupport level) {
    return ToText(kLevelsOfSupport, level);
}

std::u16string StatusFlagToString(StatusFlag flag) {
    return ToText(kStatusFlags, flag);
}

std::u16string ApplicationIdToString(ApplicationId id) {
    return ToText(kApplicationIds, id);
}

std::u16string DataTypeToString(int32_t type) {
    return ToText(kDataTypes, type);
}

LogLevel LogLevelFromString(std::u16string_view text) {
    return ToValue(kLogLevels, text, LogLevel::Error);
}
