// The variables of the HART commands that every device knows.
#pragma once

#include "DtmSpecific/Identity.h"
#include "DtmSpecific/catalogue/HartCodeTables.h"
#include "DtmSpecific/catalogue/ParameterRow.h"
#include "DtmSpecific/catalogue/VariableGroups.h"

namespace Catalogue {

// Its value selects one of the device variables.
inline constexpr Type VariableIndex = {DataType::Index8, 1, DeviceVariables};

// Fewer codes than WriteProtectCodes, which also has 250, 252 and 253 and writes help keys for yes
// and no. The two lists are independent, so a change of a text has to be made in both.
inline constexpr Values WriteProtection = {{{0, u"no"}, {1, u"yes"}, {251, u"none"}}};
// The same six codes as in PhysicalSignalingCodes, which in addition gives help to the codes 3 and
// 4. Here 4 is a bare number without a written text.
inline constexpr Values PhysicalSignaling = {
    {{0, u"bell_202_current"}, {1, u"bell_202_voltage"}, {2, u"rs_485"}, {3, u"rs_232"}, 4, {6, u"special"}}};
// The variable is a BitEnum8, so each number is a mask and several can be set at once: a value of
// 5 is 4 + 1, a protocol bridge device with the flag Multisens_Dev. A new entry therefore has to
// be a power of two that isn't in use yet, up to 128.
inline constexpr Values DeviceFlags = {{{1, u"Multisens_Dev"},
                                        {2, u"EEPROM_Ctrl"},
                                        {4, u"protocol_bridge_device"},
                                        8,
                                        {64, u"psk_capable_device"},
                                        {128, u"psk_loop_current_disabled"}}};
// A reply has exactly one of these codes, so the variable is an Enum8 and the numbers are plain
// codes: 3 is a meaning of its own, not 1 and 2 together. Numbers that are missing, such as 1 or
// 8, have no entry and thus no text.
inline constexpr Values ResponseCodes = {{{0, u"success"},
                                          {2, u"invalid_selection"},
                                          {3, u"passed_parameter_too_large"},
                                          {4, u"passed_parameter_too_small"},
                                          {5, u"too_few_data_bytes_recieved"},
                                          {6, u"xmtr_specific_command_error"},
                                          {7, u"in_write_protect_mode"},
                                          {16, u"access_restricted"},
                                          {32, u"busy"},
                                          {33, u"delayed_response_initiated"},
                                          {34, u"delayed_response_running"},
                                          {35, u"delayed_response_dead"},
                                          {36, u"delayed_response_conflict"},
                                          {64, u"Command_not_implemented"}}};
// Unlike the response codes these are masks for a BitEnum8, as one transfer can fail in several
// ways: 24 is 16 + 8, a framing error together with a longitudinal parity error. The bits 1, 4 and
// 128 have no entry.
inline constexpr Values CommunicationErrors = {{{2, u"buffer_overflow"},
                                                {8, u"longitudinal_parity_error"},
                                                {16, u"framing_error"},
                                                {32, u"overrun_error"},
                                                {64, u"vertical_parity_error"}}};
// Four of the seven codes in AlarmSelectionCodes, with the same descriptions but without help
// keys. The code 239 needs no entries before it, since the number is given and not counted.
inline constexpr Values AlarmCurrents = {
    {{0, u"high"}, {1, u"low"}, {239, u"hold_last_output_value"}, {251, u"none"}}};
// The first two of the codes in TransferFunctionCodes. The variable that uses them is read from
// the device and can't be written.
inline constexpr Values TransferFunctions = {{{0, u"linear"}, {1, u"square_root"}}};

// ISO 3166 letters, the first one in the high byte.
constexpr uint32_t Country(const char (&letters)[3]) {
    // "US" becomes 0x5553, which is 21843: 'U' is 0x55 and moves up eight bits, 'S' is 0x53 and
    // fills the low byte. The result fits the Enum16 of both country variables. The array of three
    // is two letters and the closing zero, so a literal of another length doesn't compile. Use
    // plain ASCII letters: where char is signed, a character above 0x7F would be negative and fill
    // the upper bits when converted.
    return static_cast<uint32_t>(letters[0]) << 8 | static_cast<uint32_t>(letters[1]);
}
// A bare list of entries and not Values, so that two rows can use it with different help:
// country_code_codes adds ByName, country_code takes it as it is. For "US" the former gets the
// help key "country_code_codes_21843_EnumHelp", with the code in decimal.
inline constexpr std::initializer_list<Entry> Countries = {
    Country("US"), Country("JP"), Country("DE"), Country("FR"), Country("ES"), Country("RU"), Country("CN")};

// The ids go on from CodeTables and run from 162 to 226 without a gap. The first three rows accept
// a single value each, taken from Identity.h, which ties the table to one device type. The limits
// of the plain integers mostly follow from their width, such as 16777215 = 2^24 - 1 for UInt24;
// universal_revision and response_preambles are narrower. Rows of the type VariableIndex leave the
// values out, as the type brings DeviceVariables along. Where a row has a unit but no initial
// value, None fills the column between them, as with loopCurrent.
inline constexpr ParameterRow HartVariables[] = {
    // clang-format off
    //  id  name                         type              access         values          initial unit
    { 162, u"manufacturer_id",           Enum16,           Read,          {{Identity::Manufacturer}}},
    { 163, u"private_label_distributor", Enum16,           Read,          {{Identity::PrivateLabel}}},
    { 164, u"device_type",               Enum16,           Read,          {{Identity::DeviceType}}},
    { 165, u"write_protect",             Enum8,            Read,          WriteProtection},
    { 166, u"physical_signaling_code",   Enum8,            Read,          PhysicalSignaling},
    { 167, u"operatingMode",             Enum8,            Read,          {{{0, u"reserved"}}}},
    { 168, u"loop_current_mode",         Enum8,            ReadWrite,     LoopCurrentModes},
    { 169, u"device_flags",              BitEnum8,         Read,          DeviceFlags},
    { 170, u"device_profile",            Enum8,            Read,          DeviceProfiles},
    { 171, u"country_code_codes",        Enum16,           NoAccess,      {Countries, ByName}},
    { 172, u"master_mode_code",          Enum8,            NoAccess,      {{0, 1}, ByName}},
    { 173, u"extended_fld_device_status", BitEnum8,        LiveRead,      ExtendedStatus},
    { 174, u"standardized_status_0",     BitEnum8,         LiveRead,      {{1, 2, 4, 8, 16, 32, 64}}},
    { 175, u"standardized_status_1",     BitEnum8,         LiveRead,      {{{1, u"reserved"}}}},
    { 176, u"standardized_status_2",     BitEnum8,         LiveRead,      {{1, 2}}},
    { 177, u"standardized_status_3",     BitEnum8,         LiveRead,      {{1, 4, 8}}},
    { 178, u"analog_channel_saturated1", BitEnum8,         LiveRead,      {{1, 2, 4, 8}}},
    { 179, u"analog_channel_fixed1",     BitEnum8,         LiveRead,      {{1, 2, 4, 8}}},
    { 180, u"time_set",                  Enum8,            Write,         OffOn},
    { 181, u"real_time_clock_flag",      BitEnum8,         LiveRead,      {{1, 2}}},
    { 182, u"country_code",              Enum16,           ReadWrite,     Countries},
    { 183, u"si_control",                Enum8,            ReadWrite,     OffOn},
    { 184, u"response_code",             Enum8,            Read,          ResponseCodes},
    { 185, u"comm_status",               BitEnum8,         LiveRead,      CommunicationErrors},
    { 186, u"request_preambles",         UInt8,            Read,          Range(0, 255)},
    { 187, u"universal_revision",        UInt8,            Read,          Range(7, 255),   7},
    { 188, u"transmitter_revision",      UInt8,            Read,          Range(0, 255)},
    { 189, u"software_revision",         UInt8,            Read,          Range(0, 255)},
    { 190, u"hardware_revision",         UInt8,            Read,          Range(0, 255)},
    { 191, u"device_id",                 UInt24,           Read,          Range(0, 16777215)},
    { 192, u"response_preambles",        UInt8,            Read,          Range(5, 20)},
    { 193, u"max_num_device_variables",  UInt8,            Read,          Range(0, 255)},
    { 194, u"config_change_counter",     UInt16,           LiveRead,      Range(0, 65535)},
    { 195, u"longTag",                   Ascii(32),        ReadWrite},
    { 196, u"device_variable_code_1",    VariableIndex,    NoAccess},
    { 197, u"device_variable_code_2",    VariableIndex,    NoAccess},
    { 198, u"device_variable_code_3",    VariableIndex,    NoAccess},
    { 199, u"device_variable_code_4",    VariableIndex,    NoAccess},
    { 200, u"device_variable_code_5",    VariableIndex,    NoAccess},
    { 201, u"device_variable_code_6",    VariableIndex,    NoAccess},
    { 202, u"device_variable_code_7",    VariableIndex,    NoAccess},
    { 203, u"device_variable_code_8",    VariableIndex,    NoAccess},
    { 204, u"time_stamp",                UInt32,           LiveRead,      Range(0, 4294967295)},
    { 205, u"message",                   PackedAscii(32),  ReadWrite},
    { 206, u"descriptor",                PackedAscii(16),  ReadWrite},
    { 207, u"date",                      Date,             ReadWrite},
    { 208, u"final_assembly_number",     UInt24,           ReadWrite,     Range(0, 16777215)},
    { 209, u"device_specific_status_0",  BitEnum8,         LiveRead,      EachBit},
    { 210, u"device_specific_status_1",  BitEnum8,         LiveRead,      EachBit},
    { 211, u"device_specific_status_2",  BitEnum8,         LiveRead,      EachBit},
    { 212, u"device_specific_status_3",  BitEnum8,         LiveRead,      EachBit},
    { 213, u"device_specific_status_4",  BitEnum8,         LiveRead,      EachBit},
    { 214, u"device_specific_status_5",  BitEnum8,         LiveRead,      EachBit},
    { 215, u"loopCurrent",               FloatAs(u"%.3f"), LiveRead,      AnyFloat, None, u"mA"},
    { 216, u"loop_alarm_code",           Enum8,            Read,          AlarmCurrents},
    { 217, u"percentRange",              FloatAs(u"%.3f"), LiveRead,      AnyFloat, None, u"Percent"},
    { 218, u"transfer_function",         Enum8,            Read,          TransferFunctions},
    { 219, u"upperRange_value",          FloatAs(u"%.3f"), ReadWrite,     AnyFloat},
    { 220, u"lowerRange_value",          FloatAs(u"%.3f"), ReadWrite,     AnyFloat},
    { 221, u"device_variable_code",      VariableIndex,    NoAccess},
    { 222, u"device_variable_trim_code", VariableIndex,    NoAccess},
    { 223, u"primary_variable_code",     VariableIndex,    ReadWrite},
    { 224, u"secondary_variable_code",   VariableIndex,    ReadWrite},
    { 225, u"tertiary_variable_code",    VariableIndex,    ReadWrite},
    { 226, u"quaternary_variable_code",  VariableIndex,    ReadWrite},
    // clang-format on
};

}  // namespace Catalogue
