// The code tables of HART that the device description carries along: the parameters are never read, written
// or shown, and so have no texts of their own.
#pragma once

#include <utility>

#include "DtmSpecific/catalogue/ParameterRow.h"

namespace Catalogue {

// One row of CodeTables, filled there by position, so the order of the members has to match the
// order of the columns. The rows of HartVariables are ParameterRows instead, which also state an
// access and can state an initial value and a unit.
struct CodeTableRow {
    // The ids run without a gap from 127 to 161 and HartVariables goes on with 162, so a further
    // code table can't simply take the next number.
    int32_t id;
    // Keys that are built by name start with the parameter's name, as in
    // "actuator_type_0_EnumDescr". Renaming a parameter therefore also changes which of its texts
    // are found.
    const char16_t* name;
    // The type has to be wide enough for the largest code in the values: the units end at 253 and
    // fit Enum8, while the manufacturers go up to 0x6039 and need Enum16.
    Type type;
    // Either one of the lists above, possibly shared with a row of HartVariables, or a short list
    // written directly into the row.
    Values values;
};

// The codes 0 to 224, 249 to 253 and 0x6000 to 0x6039.
constexpr uint32_t ManufacturerCode(size_t place) {
    // Closes the gaps between the three ranges. Places 0 to 224 are their own code, the next five
    // are shifted to 249 to 253, and the rest count up from 0x6000. So 225 gives 249, 229 gives
    // 253, 230 gives 0x6000 and 287 gives 0x6039. The order of the tests matters: each subtraction
    // is reached only when the place is at least as large as what is subtracted, so the unsigned
    // value can't wrap around.
    return static_cast<uint32_t>(place < 225   ? place
                                 : place < 230 ? place - 225 + 249
                                               : place - 230 + 0x6000);
}
// The general template exists so that the specialization below can unpack the numbers of an index
// sequence. Any other type as argument compiles as well, but gives an empty list.
template <class Places>
inline constexpr Values ManufacturerList = {};
// Expands to one entry per place, in rising order: {{ManufacturerCode(0), ManufacturerCode(1),
// ...}}. The entries are bare numbers without a written text, and the whole list is worked out at
// compile time.
template <size_t... places>
inline constexpr Values ManufacturerList<std::index_sequence<places...>> = {{ManufacturerCode(places)...}};
// The count is the sum of the three ranges: 225 + 5 + 58 = 288, with 0x6039 at the last place,
// 287. It has to change together with the limits in ManufacturerCode: a larger count alone just
// adds codes after 0x6039, and a smaller one drops codes from the end.
inline constexpr Values Manufacturers = ManufacturerList<std::make_index_sequence<288>>;

// clang-format off
// Grouped by quantity: the place in this list is the index of the choice.
inline constexpr Values Units = {{
    // temperature
    {32, u"degC", u"degrees_celsius_help"}, {33, u"degF"}, {34, u"degR"},
    {35, u"Kelvin", u"degrees_kelvin_help"},
    // pressure
    {1, u"InH2O", u"inches_of_water_68_degrees_F_help"}, {2, u"InHg"}, {3, u"FtH2O"}, {4, u"mmH2O"},
    {5, u"mmHg"}, {6, u"psi"}, {7, u"bar"}, {8, u"mbar"}, {9, u"g_SqCm"}, {10, u"kg_SqCm"},
    {11, u"PA", u"pascals_help"}, {12, u"kPA"}, {13, u"torr"}, {14, u"ATM"}, {145, u"in_H2O_60_degrees_F"},
    {237, u"mega_pascals", u"megapascals_help"},
    {238, u"in_H2O_4_degrees_C", u"inches_of_water_4_degrees_C_help"}, {239, u"mm_H2O_4_degrees_C"},
    // volumetric flow
    {15, u"CuFt_min"}, {16, u"gal_min"}, {17, u"l_min"}, {18, u"ImpGal_min"},
    {19, u"CuMtr_hr", u"cubic_meter_per_hour_help"}, {22, u"gal_s"}, {23, u"MillionGal_day"}, {24, u"l_s"},
    {25, u"MilL_day"}, {26, u"CuFt_s"}, {27, u"CuFt_day"}, {28, u"CuMtr_s"}, {29, u"CuMtr_day"},
    {30, u"ImpGal_hr"}, {31, u"ImpGal_day"}, {121, u"normal_cubic_meter_per_hour"},
    {122, u"normal_liter_per_hour"}, {123, u"standard_cubic_feet_per_minute"}, {130, u"CuFt_hr"},
    {131, u"CuMtr_min"}, {132, u"bbl_s"}, {133, u"bbl_min"}, {134, u"bbl_hr"}, {135, u"bbl_day"},
    {136, u"gal_hr"}, {137, u"ImpGal_s"}, {138, u"l_hr"}, {235, u"gallons_per_day"},
    // velocity
    {20, u"ft_s"}, {21, u"mtr_s"}, {114, u"in_s"}, {115, u"in_min"}, {116, u"ft_min"}, {120, u"mtr_hr"},
    // volume
    {40, u"gal"}, {41, u"liter", u"liters_help"}, {42, u"ImpGal"}, {43, u"CuMtr"}, {46, u"bbl"},
    {110, u"bush"}, {111, u"CuYd"}, {112, u"CuFt"}, {113, u"CuIn"}, {124, u"bbl_liq"},
    {166, u"normal_cubic_meter"}, {167, u"normal_liter"}, {168, u"standard_cubic_feet"},
    {236, u"hecto_liter", u"hectoliters_help"},
    // length
    {44, u"ft"}, {45, u"meter"}, {47, u"in"}, {48, u"cm"}, {49, u"mm"},
    // time
    {50, u"min"}, {51, u"sec"}, {52, u"hr"}, {53, u"day"},
    // mass
    {60, u"gram"}, {61, u"kg"}, {62, u"MetTon"}, {63, u"lb"}, {64, u"ShTon"}, {65, u"LTon"}, {125, u"ounce"},
    // mass flow
    {70, u"g_s"}, {71, u"g_min"}, {72, u"g_hr"}, {73, u"kg_s"}, {74, u"kg_min"}, {75, u"kg_hr"},
    {76, u"kg_day"}, {77, u"MetTon_min"}, {78, u"MetTon_hr"}, {79, u"MetTon_day"}, {80, u"lb_s"},
    {81, u"lb_min"}, {82, u"lb_hr"}, {83, u"lb_day"}, {84, u"ShTon_min"}, {85, u"ShTon_hr"},
    {86, u"ShTon_day"}, {87, u"LTon_hr"}, {88, u"LTon_day"},
    // mass per volume
    {90, u"SGU"}, {91, u"g_CuCm"}, {92, u"kg_CuMtr"}, {93, u"lb_gal"}, {94, u"lb_CuFt"}, {95, u"g_ml"},
    {96, u"kg_l"}, {97, u"g_l"}, {98, u"lb_CuIn"}, {99, u"ShTon_CuYd"}, {100, u"degTwad"},
    {102, u"degBaum_hv"}, {103, u"degBaum_lt"}, {104, u"degAPI", u"degrees_API_help"}, {146, u"ug_l"},
    {147, u"ug_m3"},
    // viscosity
    {54, u"centi_stokes"}, {55, u"cpoise"},
    // electromotive force
    {36, u"mV"}, {58, u"v", u"volts_help"},
    // current
    {39, u"mA"},
    // resistance
    {37, u"Ohm"}, {163, u"kOhm"},
    // energy
    {69, u"newton_meter"}, {89, u"deka_therm"}, {126, u"foot_pound_force"}, {128, u"kilo_watt_hour"},
    {162, u"mega_calorie"}, {164, u"mega_joule"}, {165, u"british_thermal_unit"},
    // power
    {127, u"kilo_watt"}, {129, u"horsepower"}, {140, u"mega_calorie_per_hour"}, {141, u"mega_joule_per_hour"},
    {142, u"british_thermal_unit_per_hour"},
    // angular velocity
    {117, u"deg_s"}, {118, u"rev_s"}, {119, u"rpm"},
    // other quantities
    {38, u"Hz"}, {56, u"uMho", u"microsiemens_help"}, {57, u"Percent"}, {59, u"pH"}, {66, u"mSiemen_cm"},
    {67, u"uSiemen_cm"}, {68, u"newton"}, {101, u"degBrix"}, {105, u"Percent_sol_wt"},
    {106, u"Percent_sol_vol"}, {107, u"degBall"}, {108, u"proof_vol"}, {109, u"proof_mass"},
    {139, u"parts_per_million"}, {143, u"degrees"}, {144, u"radian"}, {148, u"percent_consistency"},
    {149, u"volume_percent"}, {150, u"percent_StmQual"}, {151, u"Ftin16", None}, {152, u"CuFt_lb"},
    {153, u"pico_farads"}, {154, u"ml_l"}, {155, u"ul_l"}, {160, u"Percent_plato"}, {161, u"percent_lel"},
    {169, u"ppb"},
    // special codes
    {250, u"not_used", None}, {251, u"none", None}, {252, u"unknown", None}, {253, u"special", None},
}, PlusHelp};

// The codes have gaps, for example at 29 and from 39 to 233, so a code is not its place in the
// list: 30 stands at place 29. PlusHelp at the end is the help for entries that name none
// themselves, and makes "monel_help" out of "monel". A third item replaces it where the help key
// doesn't follow that pattern, as with "platinum_iridium_help", and None keeps the last four codes
// from getting a help key by that rule.
inline constexpr Values Materials = {{
    {0, u"carbon_steel"}, {1, u"stainless_steel_304"}, {2, u"stainless_steel_316"}, {3, u"hastelloy_c"},
    {4, u"monel"}, {5, u"tantalum"}, {6, u"titanium"}, {7, u"pt_ir", u"platinum_iridium_help"},
    {8, u"alloy_20"}, {9, u"co_cr_ni", u"cobalt_chromium_nickel_help"}, {10, u"ptfe", u"ptfe_teflon_help"},
    {11, u"vito", u"viton_help"}, {12, u"buna_n"}, {13, u"ethyl_prop"}, {14, u"urethane"},
    {15, u"gold_monel"}, {16, u"tefzel"}, {17, u"ryton"}, {18, u"ceramic"},
    {19, u"stainless_steel_316l_sup", u"stainless_steel_316l_help"}, {20, u"pvc"}, {21, u"nitrile_rubber"},
    {22, u"kalrez"}, {23, u"inconel"}, {24, u"kynar"}, {25, u"aluminium", u"aluminum_help"}, {26, u"nickel"},
    {27, u"fep"}, {28, u"stainless_steel_316_ti"}, {30, u"hastelloy_c276", u"hastelloy_c_276_help"},
    {31, u"klinger_c4401"}, {32, u"thermotork"}, {33, u"grafoil"}, {34, u"ptfe_coated_316l_sst"},
    {35, u"gold_plated_hastelloy_c276"}, {36, u"ptfe_glass"}, {37, u"ptfe_graphite"}, {38, u"aflas"},
    {234, u"PTFE_hastelloy"}, {235, u"stainless_steel_CF_8M"}, {236, u"hastelloy_sst"},
    {237, u"gold_plated_sst"}, {239, u"monel_400"}, {250, u"not_used", None}, {251, u"none", None},
    {252, u"unknown", None}, {253, u"special", None},
}, PlusHelp};

// Bare numbers, with no text written for them. The list serves the code table as well as the
// variable device_profile, so a profile added here appears in both.
inline constexpr Values DeviceProfiles = {{1, 2, 3, 4, 129, 130, 131, 132, 140, 141, 142, 144}};
// The pattern of the help keys is set for the whole list, as with the materials. The entries for
// the third and fifth power write theirs out because their description ends in "_sup" or is
// shortened in the help key. The variable transfer_function doesn't use this list but the two
// codes in TransferFunctions.
inline constexpr Values TransferFunctionCodes = {{
    {0, u"linear"}, {1, u"square_root"},
    {2, u"square_root_to_the_third_power_sup", u"square_root_third_power_help"},
    {3, u"square_root_to_the_fifth_power_sup", u"square_root_fifth_power_help"}, {4, u"special_curve"},
    {5, u"square"}, {230, u"discrete_switch"}, {231, u"square_root_plus_special_curve"},
    {232, u"square_root_to_the_third_power_plus_special_curve",
     u"square_root_third_power_plus_special_curve_help"},
    {233, u"square_root_to_the_fifth_power_plus_special_curve",
     u"square_root_fifth_power_plus_special_curve_help"},
    {250, u"not_used", None}, {251, u"none", None}, {252, u"unknown", None}, {253, u"special", None},
}, PlusHelp};
// Here PlusHelp stands at single entries instead of at the end of the list, so it holds for the
// first three codes and not for 250 to 253. The first one, for example, gets "high_help".
inline constexpr Values AlarmSelectionCodes = {{
    {0, u"high", PlusHelp}, {1, u"low", PlusHelp}, {239, u"hold_last_output_value", PlusHelp},
    {250, u"not_used"}, {251, u"none"}, {252, u"unknown"}, {253, u"special"},
}};
// The third item is the key of the help itself and is taken as written: code 1 is described by
// "yes" and helped by "write_protected", with no "_help" added.
inline constexpr Values WriteProtectCodes = {{
    {0, u"no", u"not_write_protected"}, {1, u"yes", u"write_protected"}, {250, u"not_used"}, {251, u"none"},
    {252, u"unknown"}, {253, u"special"},
}};
// Shows three ways to give a help key: none, PlusHelp, which makes "rs_232_help" for code 3, and
// ByName. Code 4 takes both of its keys from the name of the parameter, here
// "physical_signaling_codes_4_EnumDescr" and the same with "Help" at the end. Code 5 isn't in the
// list.
inline constexpr Values PhysicalSignalingCodes = {{
    {0, u"bell_202_current"}, {1, u"bell_202_voltage"}, {2, u"rs_485"}, {3, u"rs_232", PlusHelp},
    {4, ByName, ByName}, {6, u"special"},
}};
// The codes are single bits, but the code table is an Enum8, which offers each of them as a choice
// of its own. The bare 8 has no text written for it, and 16 and 32 are left out. DeviceFlags lists
// the same bits for the variable that is read from the device.
inline constexpr Values FlagAssignments = {{
    {1, u"Multisens_Dev", u"multi_sensor_fld_dev"}, {2, u"EEPROM_Ctrl"}, {4, u"protocol_bridge_device"}, 8,
    {64, u"psk_capable_device"}, {128, u"psk_loop_current_disabled"},
}};
// Several codes may share one text, as the written key doesn't depend on the code. The variable
// operatingMode has a list of its own with just the code 0.
inline constexpr Values OperatingModes = {{
    {0, u"reserved"}, {250, u"reserved"}, {251, u"reserved"}, {252, u"reserved"}, {253, u"reserved"},
}};
// Used by the code table and by the variable loop_current_mode, which can be written: a code added
// here also becomes a choice there.
inline constexpr Values LoopCurrentModes = {{
    {0, u"disabled_loop_current_mode"}, {1, u"enabled_loop_current_mode"},
}};
// Shared by an Enum8 in CodeTables and a BitEnum8 in HartVariables, so the codes have to stay
// single bits. Keys built by name differ between the two, as one contains "_Enum" and the other
// "_BitEnum".
inline constexpr Values ExtendedStatus = {{{1, u"maintenance_required"}, {2, u"device_variable_alert"}, 4}};
// These are states that exclude each other, not bits: 3 is a code of its own and not 1 and 2
// together.
inline constexpr Values LockDeviceCodes = {{
    {0, u"unlock"}, {1, u"temporary_lock"}, {2, u"permanent_lock"}, 3,
}};
// The codes start at 4, so place and code differ: 4 stands at place 0 and 250 at place 11.
inline constexpr Values VariableFamilies = {{
    {4, u"temperature_family"}, {5, u"pressure_family"}, {6, u"actuator_family"}, {7, u"simple_pid_family"},
    {8, u"ph_family"}, {9, u"conductivity_family"}, {10, u"totalizer_family"}, {11, u"level_family"},
    {12, u"vortex_flow_family"}, {13, u"mag_flow_family"}, {14, u"coriolis_flow_family"}, {250, u"not_used"},
}};
// After 0 the codes run from 64 to 96 without a gap, which puts code 64 at place 1 and code 96 at
// place 33. Keep them in rising order when adding one, or this relation is lost.
inline constexpr Values VariableClassifications = {{
    {0, u"device_variable_not_classified"}, {64, u"temperature_classification"},
    {65, u"pressure_classification"}, {66, u"volumetric_flow_classification"},
    {67, u"velocity_classification"}, {68, u"volume_classification"}, {69, u"length_classification"},
    {70, u"time_classification"}, {71, u"mass_classification"}, {72, u"mass_flow_classification"},
    {73, u"mass_per_volume_classification"}, {74, u"viscosity_classification"},
    {75, u"angular_velocity_classification"}, {76, u"area_classification"},
    {77, u"energy_work_classification"}, {78, u"force_classification"}, {79, u"power_classification"},
    {80, u"frequency_classification"}, {81, u"analytical_classification"},
    {82, u"capacitance_classification"}, {83, u"emf_classification"}, {84, u"current_classification"},
    {85, u"resistance_classification"}, {86, u"angle_classification"}, {87, u"conductance_classification"},
    {88, u"volume_per_volume_classification"}, {89, u"volume_per_mass_classification"},
    {90, u"concentration_classification"}, {91, u"valve_actuator_classification"},
    {92, u"level_classification"}, {93, u"vortex_flow_classification"}, {94, u"mag_flow_classification"},
    {95, u"coriolis_flow_classification"}, {96, u"acceleration_classification"},
}};
// Code 3 covers the lower and the upper point together. It needs an entry of its own because the
// parameter is an Enum8, which doesn't put a value together from the entries 1 and 2.
inline constexpr Values TrimPoints = {{
    0, {1, u"lower_trim_point_supported"}, {2, u"upper_trim_point_supported"},
    {3, u"lower_and_upper_trim_point_supported"},
}};
inline constexpr Values CaptureModes = {{
    {0, u"disabled_capture"}, {1, u"enabled_capture_from_specified_field_device"},
    {2, u"enabled_capture_from_back_messages"},
}};
// Single bits again, of which 8 and 16 have no written text. LockDeviceCodes, in contrast, numbers
// its choices from 0 to 3.
inline constexpr Values LockDeviceStatus = {{
    {1, u"device_is_locked"}, {2, u"lock_is_permanent"}, {4, u"locked_by_primary_master"}, 8, 16,
}};
inline constexpr Values ProcessDataStatus = {{
    {0, u"bad"}, {1, u"poor_accuracy"}, {2, u"manual_fixed"}, {3, u"good"},
}};
inline constexpr Values LimitStatus = {{
    {0, u"not_limited"}, {1, u"low_limited"}, {2, u"high_limited"}, {3, u"constant"},
}};
// Used for write_device_variable_codes, whose name differs from that of the list.
inline constexpr Values VariableModes = {{{0, u"normal_device_variable"}, {1, u"fix_value"}}};
inline constexpr Values PhysicalLayers = {{{0, u"asynchronous_fsk"}, {1, u"synchronous_psk"}}};

// The last column is read from the outside in: the outer braces are the Values, the next ones its
// entries, and a further pair is one entry with a text. So {{1, 2}} holds two bare codes, and
// {{{1, u"reserved"}}} holds one code with its description. What follows the entries is the help
// for the whole list: with {{0, 1, 2, 3, 4}, ByName}, code 2 of analog_output_numbers_code gets
// the help key "analog_output_numbers_code_2_EnumHelp". Only one row is wider than a byte, the one
// with the manufacturers.
inline constexpr CodeTableRow CodeTables[] = {
    {127, u"units_code",                           Enum8,  Units},
    {128, u"transfer_function_code",               Enum8,  TransferFunctionCodes},
    {129, u"material_code",                        Enum8,  Materials},
    {130, u"alarm_selection_code",                 Enum8,  AlarmSelectionCodes},
    {131, u"write_protect_code",                   Enum8,  WriteProtectCodes},
    {132, u"company_identification_code",          Enum16, Manufacturers},
    {133, u"physical_signaling_codes",             Enum8,  PhysicalSignalingCodes},
    {134, u"flag_assignment",                      Enum8,  FlagAssignments},
    {135, u"operating_mode_code",                  Enum8,  OperatingModes},
    {136, u"analog_output_numbers_code",           Enum8,  {{0, 1, 2, 3, 4}, ByName}},
    {137, u"loop_current_mode_codes",              Enum8,  LoopCurrentModes},
    {138, u"extended_device_status_codes",         Enum8,  ExtendedStatus},
    {139, u"lock_device_codes",                    Enum8,  LockDeviceCodes},
    {140, u"write_device_variable_codes",          Enum8,  VariableModes},
    {141, u"device_variable_family_codes",         Enum8,  VariableFamilies},
    {142, u"device_variable_classification_codes", Enum8,  VariableClassifications},
    {143, u"trim_point_codes",                     Enum8,  TrimPoints},
    {144, u"capture_mode_codes",                   Enum8,  CaptureModes},
    {145, u"physical_layer_type_codes",            Enum8,  PhysicalLayers},
    {146, u"lock_device_status_codes",             Enum8,  LockDeviceStatus},
    {147, u"analog_channel_flags",                 Enum8,  OffOn},
    {148, u"analog_channel_saturated_codes",       Enum8,  {{1, 2, 4, 8}}},
    {149, u"analog_channel_fixed_codes",           Enum8,  {{1, 2, 4, 8}}},
    {150, u"standardized_status_0_codes",          Enum8,  {{1, 2, 4, 8, 16, 32, 64}, ByName}},
    {151, u"standardized_status_1_codes",          Enum8,  {{{1, u"reserved"}}}},
    {152, u"standardized_status_2_codes",          Enum8,  {{1, 2}}},
    {153, u"standardized_status_3_codes",          Enum8,  {{{1, ByName, ByName}, 4, 8}}},
    {154, u"device_variable_code_codes",           Enum8,  {{243, 244, 245, 246, 247, 248, 249}}},
    {155, u"time_set_codes",                       Enum8,  OffOn},
    {156, u"real_time_clock_flag_codes",           Enum8,  {{1, 2}, ByName}},
    {157, u"si_control_codes",                     Enum8,  {{0, 1}, ByName}},
    {158, u"device_profile_codes",                 Enum8,  DeviceProfiles},
    {159, u"process_data_status",                  Enum8,  ProcessDataStatus},
    {160, u"limit_status",                         Enum8,  LimitStatus},
    {161, u"device_family_status",                 Enum8,  {{{8, u"more_device_family_status_available"}}}},
};
// clang-format on

}  // namespace Catalogue
