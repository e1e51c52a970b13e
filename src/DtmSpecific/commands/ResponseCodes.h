// What the actuator may answer to a command, and the text that tells the user.
#pragma once

#include <cstdint>
#include <initializer_list>

#include "DeviceModel/hart/Command.h"

namespace Commands {

struct CodeRow {
    uint8_t code;
    ResponseType type;
    const char16_t* text;
};
using Codes = std::initializer_list<CodeRow>;
using enum ResponseType;

// clang-format off
inline constexpr CodeRow
    NoError               = { 0, Success,        u"no_command_specific_errors"},
    InvalidSelection      = { 2, DataEntryError, u"invalid_selection"},
    InvalidPollingAddress = { 2, DataEntryError, u"invalid_poll_address_selection"},
    TooLarge              = { 3, DataEntryError, u"passed_parameter_too_large"},
    TooSmall              = { 4, DataEntryError, u"passed_parameter_too_small"},
    TooFewBytes           = { 5, DataEntryError, u"too_few_data_bytes_recieved"},
    SettingRefused        = { 6, DataEntryError, u"xmtr_specific_command_error"},
    DeviceError           = { 6, MiscError,      u"xmtr_specific_command_error"},
    WriteProtected        = { 7, ModeError,      u"in_write_protect_mode"},
    UpdateFailure         = { 8, MiscWarning,    u"update_failure"},
    UpdateInProgress      = { 8, MiscWarning,    u"update_in_progress"},
    NotFixedAtLevel       = { 9, ModeError,      u"loop_current_not_fixed"},
    InvalidDate           = { 9, DataEntryError, u"invalid_date_code_detected"},
    ChangedAgain          = { 9, MiscError,      u"CMD_38_9_Descr"},
    InMultidrop           = {11, ModeError,      u"in_multidrop_mode"},
    InvalidMode           = {12, ModeError,      u"invalid_mode_selection"},
    MainVariablesSent     = {14, MiscWarning,    u"CMD_9_14_Descr"},
    StatusChanged         = {14, MiscWarning,    u"CMD_48_14_Descr"},
    AccessRestricted      = {16, ModeError,      u"access_restricted"},
    ReplyTruncated        = {30, MiscWarning,    u"CMD_9_30_Descr"},
    Busy                  = {32, ModeError,      u"busy"},
    ResponseInitiated     = {33, ModeError,      u"delayed_response_initiated"},
    ResponseRunning       = {34, ModeError,      u"delayed_response_running"},
    ResponseDead          = {35, ModeError,      u"delayed_response_dead"},
    ResponseConflict      = {36, ModeError,      u"delayed_response_conflict"};

inline constexpr Codes
    ActuatorCodes          = {NoError, InvalidSelection, TooLarge, TooSmall, TooFewBytes, SettingRefused,
                              WriteProtected, AccessRestricted, Busy},
    ReadCodes              = {NoError, AccessRestricted, Busy},
    WriteCodes             = {NoError, TooFewBytes, DeviceError, WriteProtected, AccessRestricted, Busy},
    VariableCodes          = {NoError, DeviceError, UpdateFailure, AccessRestricted},
    DeviceVariableCodes    = {NoError, InvalidSelection, TooFewBytes, DeviceError, UpdateFailure,
                              MainVariablesSent, AccessRestricted, ReplyTruncated},
    LoopConfigurationCodes = {NoError, InvalidPollingAddress, TooFewBytes, DeviceError, WriteProtected,
                              InvalidMode, AccessRestricted, Busy},
    DateCodes              = {NoError, TooFewBytes, DeviceError, WriteProtected, InvalidDate,
                              AccessRestricted, Busy},
    LongTagCodes           = {NoError, TooFewBytes, DeviceError, WriteProtected, AccessRestricted, Busy,
                              ResponseInitiated, ResponseRunning, ResponseDead, ResponseConflict},
    ChangeCounterCodes     = {NoError, TooFewBytes, DeviceError, WriteProtected, ChangedAgain,
                              AccessRestricted},
    StatusCodes            = {NoError, TooFewBytes, DeviceError, UpdateInProgress, StatusChanged,
                              AccessRestricted},
    FixedCurrentCodes      = {NoError, TooLarge, TooSmall, TooFewBytes, DeviceError, WriteProtected,
                              InMultidrop, AccessRestricted, Busy},
    OutputTrimCodes        = {NoError, TooLarge, TooSmall, TooFewBytes, DeviceError, WriteProtected,
                              NotFixedAtLevel, InMultidrop, AccessRestricted, Busy},
    ResetCodes             = {NoError, DeviceError, AccessRestricted, Busy};
// clang-format on

}  // namespace Commands
