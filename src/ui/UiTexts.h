// The texts that the user interfaces show without the DTM's help. Its language file may hold better ones,
// with the key "UI_TEXT_" and the number.
#pragma once

#include <cstdint>
#include <string_view>

struct UiText {
    uint32_t number;
    std::u16string_view english;
};

namespace UiTexts {

// How the DTM is connected
inline constexpr UiText Connected{0, u"Connected"};
inline constexpr UiText Disconnected{1, u"Disconnected"};
inline constexpr UiText Connecting{41, u"Connecting"};
inline constexpr UiText Disconnecting{42, u"Disconnecting"};
inline constexpr UiText StandBy{43, u"Stand by"};
inline constexpr UiText Disturbed{44, u"Disturbed"};
inline constexpr UiText Communicating{7, u"Communication with device is in progress"};

// The state of the data set
inline constexpr UiText DataSetValidModified{3, u"ValidModified"};
inline constexpr UiText DataSetInvalidModified{4, u"InvalidModified"};
inline constexpr UiText DataSetAllLoaded{5, u"AllDataLoaded"};
inline constexpr UiText DataSetDefault{6, u"Default"};

// What is being edited
inline constexpr UiText DataSet{8, u"Data set"};
inline constexpr UiText DataSetLocked{9, u"Data set locked"};
inline constexpr UiText Device{10, u"Device"};
inline constexpr UiText DeviceLocked{11, u"Device locked"};
inline constexpr UiText DeviceAndDataSet{33, u"Device/Data set"};
inline constexpr UiText DeviceAndDataSetLocked{34, u"Device/Data set locked"};

// What the device says of itself
inline constexpr UiText Failure{13, u"Failure"};
inline constexpr UiText FunctionalCheck{14, u"Functional check"};
inline constexpr UiText OffSpecification{15, u"Off specification"};
inline constexpr UiText MaintenanceRequired{16, u"Maintenance required"};
inline constexpr UiText DeviceOk{17, u"OK"};
inline constexpr UiText DiagnosisDeactivated{18, u"Diagnosis deactivated"};

// Why an entry is refused
inline constexpr UiText UnknownValidationError{19, u"Unknown validation error"};
inline constexpr UiText NumberOutOfRange{20, u"Numeric value must be within {min} and {max}"};
inline constexpr UiText LengthOutOfRange{21, u"String length must be within {min} and {max}"};
inline constexpr UiText NoWholeNumber{22, u"Input is not a valid whole number"};
inline constexpr UiText NoFloatingNumber{23, u"Input is not a valid floating number"};
inline constexpr UiText NotDivisible{24, u"Input value must be divisible by {step}"};

// Marks, of the whole window and of single values
inline constexpr UiText ModifiedInDevice{25, u"Data modified in device"};
inline constexpr UiText DirectMode{26, u"Direct mode"};
inline constexpr UiText InvalidModified{35, u"Invalid modified"};
inline constexpr UiText InsecureValue{37, u"Insecure value"};
inline constexpr UiText CyclicRefresh{38, u"Cyclic refresh"};
inline constexpr UiText Modified{39, u"Modified"};
inline constexpr UiText DataSetDiffers{40, u"Instance data set not equal device data set"};
inline constexpr UiText ValueNotAvailable{28, u"Value is not available!"};
inline constexpr UiText NotAvailable{51, u"Not available"};  // in place of the value
inline constexpr UiText ValueRefreshing{29, u"This value is read from device periodically!"};
inline constexpr UiText ValueModified{30, u"This value is modified!"};
inline constexpr UiText ValueOfDataSet{36, u"Data set value"};

// Buttons and menus
inline constexpr UiText ButtonDisabled{27, u"This button is currently disabled!"};
inline constexpr UiText Collapse{31, u"Collapse"};
inline constexpr UiText Expand{32, u"Expand"};

// User levels
inline constexpr UiText Observer{45, u"Observer"};
inline constexpr UiText Operator{46, u"Operator"};
inline constexpr UiText MaintenancePersonnel{47, u"Maintenance personnel"};
inline constexpr UiText PlanningEngineer{48, u"Planning Engineer"};
inline constexpr UiText Administrator{49, u"Administrator"};
inline constexpr UiText OemService{50, u"OEM Service"};

}  // namespace UiTexts
