// What the actuator understands of the universal and common-practice commands of HART.
#pragma once

#include "DtmSpecific/commands/CommandRow.h"

namespace Commands {

using enum Catalogue::MemberId;

// clang-format off

inline constexpr Item DeviceIdentity[] = {
    // byte bits  value
    { 0, All,  Constant(254)},
    { 1, All,  u"device_type"},
    { 3, All,  u"request_preambles"},
    { 4, All,  u"universal_revision"},
    { 5, All,  u"transmitter_revision"},
    { 6, All,  u"software_revision"},
    { 7, 0xF8, u"hardware_revision"},
    { 7, 0x07, u"physical_signaling_code"},
    { 8, All,  u"device_flags"},
    { 9, All,  u"device_id"},
    {12, All,  u"response_preambles"},
    {13, All,  u"max_num_device_variables"},
    {14, All,  u"config_change_counter"},
    {16, All,  u"extended_fld_device_status"},
    {17, All,  u"manufacturer_id"},
    {19, All,  u"private_label_distributor"},
    {21, All,  u"device_profile"},
};

// The dynamic variables, by the names that HART has for their places.
enum { PV, SV, TV, QV };

inline constexpr Item PrimaryVariable[] = {
    { 0, All,  DynamicVariable(PV, Variable, Unit)},
    { 1, All,  DynamicVariable(PV, Variable, Value)},
};
inline constexpr Item LoopCurrent[] = {
    { 0, All,  DynamicVariable(PV, Analog, Current)},
    { 4, All,  DynamicVariable(PV, Scaling, Percentage)},
};
inline constexpr Item DynamicVariables[] = {
    { 0, All,  DynamicVariable(PV, Analog, Current)},
    { 4, All,  DynamicVariable(PV, Variable, Unit)},
    { 5, All,  DynamicVariable(PV, Variable, Value)},
    { 9, All,  DynamicVariable(SV, Variable, Unit)},
    {10, All,  DynamicVariable(SV, Variable, Value)},
    {14, All,  DynamicVariable(TV, Variable, Unit)},
    {15, All,  DynamicVariable(TV, Variable, Value)},
    {19, All,  DynamicVariable(QV, Variable, Unit)},
    {20, All,  DynamicVariable(QV, Variable, Value)},
};

// Members that the actuator's device variables don't have. What reaches nothing has no bytes, so a reply with
// them isn't understood; nobody asks for it.
enum { DataQuality = 12, LimitStatus, FamilyStatus, Classification };

inline constexpr Item DeviceVariables[] = {
    { 0, All,  u"extended_fld_device_status"},
    { 1, All,  u"device_variable_code_1"},
    { 2, All,  DeviceVariable(u"device_variable_code_1", Classification)},
    { 3, All,  DeviceVariable(u"device_variable_code_1", Unit)},
    { 4, All,  DeviceVariable(u"device_variable_code_1", Value)},
    { 8, 0xC0, DeviceVariable(u"device_variable_code_1", DataQuality)},
    { 8, 0x30, DeviceVariable(u"device_variable_code_1", LimitStatus)},
    { 8, 0x0F, DeviceVariable(u"device_variable_code_1", FamilyStatus)},
    { 9, All,  u"device_variable_code_2"},
    {10, All,  DeviceVariable(u"device_variable_code_2", Classification)},
    {11, All,  DeviceVariable(u"device_variable_code_2", Unit)},
    {12, All,  DeviceVariable(u"device_variable_code_2", Value)},
    {16, 0xC0, DeviceVariable(u"device_variable_code_2", DataQuality)},
    {16, 0x30, DeviceVariable(u"device_variable_code_2", LimitStatus)},
    {16, 0x0F, DeviceVariable(u"device_variable_code_2", FamilyStatus)},
    {17, All,  u"device_variable_code_3"},
    {18, All,  DeviceVariable(u"device_variable_code_3", Classification)},
    {19, All,  DeviceVariable(u"device_variable_code_3", Unit)},
    {20, All,  DeviceVariable(u"device_variable_code_3", Value)},
    {24, 0xC0, DeviceVariable(u"device_variable_code_3", DataQuality)},
    {24, 0x30, DeviceVariable(u"device_variable_code_3", LimitStatus)},
    {24, 0x0F, DeviceVariable(u"device_variable_code_3", FamilyStatus)},
};

inline constexpr Item LoopConfiguration[] = {
    { 0, All,  u"polling_address"},
    { 1, All,  u"loop_current_mode"},
};
inline constexpr Item ShortTag[] = {
    { 0, All,  u"tag"},
};
inline constexpr Item LongTag[] = {
    { 0, All,  u"longTag"},
};
inline constexpr Item Message[] = {
    { 0, All,  u"message"},
};
inline constexpr Item TagDescriptorDate[] = {
    { 0, All,  u"tag"},
    { 6, All,  u"descriptor"},
    {18, All,  u"date"},
};
inline constexpr Item FinalAssemblyNumber[] = {
    { 0, All,  u"final_assembly_number"},
};
inline constexpr Item ChangeCounter[] = {
    { 0, All,  u"config_change_counter"},
};
inline constexpr Item AdditionalStatus[] = {
    { 0, All,  u"device_specific_status_0"},
    { 1, All,  u"device_specific_status_1"},
    { 2, All,  u"device_specific_status_2"},
    { 3, All,  u"device_specific_status_3"},
    { 4, All,  u"device_specific_status_4"},
    { 5, All,  u"device_specific_status_5"},
    { 6, All,  Unasked(u"dummy")},
    { 7, All,  Unasked(u"dummy")},
    { 8, All,  Unasked(u"dummy")},
};
inline constexpr Layout KnownStatus = Layout(AdditionalStatus).first(6);
inline constexpr Item FixedCurrent[] = {
    { 0, All,  u"fixed_current_level"},
};
inline constexpr Item MeterReading[] = {
    { 0, All,  u"loopCurrent"},
};
inline constexpr Item TransducerNumber[] = {
    { 0, All,  u"transducer_serial_number_var"},
};

inline constexpr CommandRow HartCommands[] = {
    // no picked   request              reply                codes
    {  0, ToRead,  NoData,              DeviceIdentity,      {NoError}},
    { 11, Never,   ShortTag,            DeviceIdentity,      {NoError}},
    { 21, Never,   LongTag,             DeviceIdentity,      {NoError}},
    {  1, ToRead,  NoData,              PrimaryVariable,     VariableCodes},
    {  2, ToRead,  NoData,              LoopCurrent,         VariableCodes},
    {  3, ToRead,  NoData,              DynamicVariables,    VariableCodes},
    {  9, Never,   NoData,              DeviceVariables,     DeviceVariableCodes},
    {  6, ToWrite, LoopConfiguration,   LoopConfiguration,   LoopConfigurationCodes},
    {  7, ToRead,  NoData,              LoopConfiguration,   {NoError, AccessRestricted}},
    {  8, Never,   NoData,              NoData,              {NoError, AccessRestricted}},  // classes
    { 14, Never,   NoData,              NoData,              ReadCodes},  // transducer information
    { 15, Never,   NoData,              NoData,              ReadCodes},  // output information
    { 12, ToRead,  NoData,              Message,             ReadCodes},
    { 17, ToWrite, Message,             Message,             WriteCodes},
    { 13, ToRead,  NoData,              TagDescriptorDate,   ReadCodes},
    { 18, ToWrite, TagDescriptorDate,   TagDescriptorDate,   DateCodes},
    { 16, ToRead,  NoData,              FinalAssemblyNumber, ReadCodes},
    { 19, ToWrite, FinalAssemblyNumber, FinalAssemblyNumber, WriteCodes},
    { 20, ToRead,  NoData,              LongTag,             ReadCodes},
    { 22, ToWrite, LongTag,             LongTag,             LongTagCodes},
    { 38, Never,   NoData,              ChangeCounter,       ChangeCounterCodes,
                   ChangeCounter,       ChangeCounter},
    { 48, ToRead,  NoData,              AdditionalStatus,    StatusCodes,
                   KnownStatus,         AdditionalStatus},
    { 40, Never,   FixedCurrent,        FixedCurrent,        FixedCurrentCodes},
    { 42, Never,   NoData,              NoData,              ResetCodes},  // device reset
    { 49, ToWrite, TransducerNumber,    TransducerNumber,    WriteCodes},
    { 45, Never,   MeterReading,        MeterReading,        OutputTrimCodes},  // at 4 mA
    { 46, Never,   MeterReading,        MeterReading,        OutputTrimCodes},  // at 20 mA
};

// clang-format on

}  // namespace Commands
