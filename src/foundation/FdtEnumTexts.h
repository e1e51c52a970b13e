// The enumerated values of FDT documents, and the texts that stand there for them.
// A value or text that isn't known gives the default of its enumeration; nothing here fails.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "foundation/Logger.h"
#include "platform/window/Question.h"

// Why a channel doesn't serve a request.
enum class CommunicationError {
    None,
    Abort,
    NoConnection,
    InvalidCommunicationReference,
    NotSupportedFeature,
    Busy,
    NoParallelServices,
    Timeout,
    NoPendingRequest,
    DtmSpecific,
    UnknownError,
    SequenceTimeExpired
};

enum class DataSetState { Default, ValidModified, InvalidModified, AllDataLoaded };

enum class FdtVersion { Fdt_1_2, Fdt_1_2_1 };

enum class UserLevel { Observer, Operator, Maintenance, PlanningEngineer };

enum class OperationPhase { None, Engineering, Commissioning, Runtime, Service };

enum class StatusFlag { None, Ok, Warning, Error, Invalid };

enum class DeviceGraphicState { Device, Diagnosis, Oem, None };

enum class DocumentClassification { Help, TechnicalDocumentation, OrderingInformation, Miscellaneous };

enum class LevelOfSupport { Full, Partial };

// What a function of the DTM is for.
enum class ApplicationId {
    None,
    AdjustSetValue,
    AssetManagement,
    AuditTrail,
    Configuration,
    Diagnosis,
    Force,
    Management,
    Observe,
    OfflineCompare,
    OfflineParameterize,
    OnlineCompare,
    OnlineParameterize,
    Identify,
    Calibration,
    MainOperation,
    NetworkManagement
};

std::u16string CommunicationErrorToString(CommunicationError error);
std::u16string MessageTypeToString(MessageType type);
std::u16string MessageButtonsToString(MessageButtons buttons);
std::u16string MessageButtonToString(DefaultButton button);
MessageResult MessageResultFromString(std::u16string_view text);
std::u16string OperationPhaseToString(OperationPhase phase);
OperationPhase OperationPhaseFromString(std::u16string_view text);
std::u16string UserLevelToString(UserLevel level);
UserLevel UserLevelFromString(std::u16string_view text);
std::u16string DataSetStateToString(DataSetState state);
DataSetState DataSetStateFromString(std::u16string_view text);
std::u16string FdtVersionToString(FdtVersion version);
std::u16string DeviceGraphicStateToString(DeviceGraphicState state);
std::u16string DocumentClassificationToString(DocumentClassification classification);
std::u16string LevelOfSupportToString(LevelOfSupport level);
std::u16string StatusFlagToString(StatusFlag flag);
std::u16string ApplicationIdToString(ApplicationId id);
std::u16string DataTypeToString(int32_t type);

// Names such as "LOG_LEVEL_TRACE"; anything else, numbers included, is LogLevel::Error.
LogLevel LogLevelFromString(std::u16string_view text);
