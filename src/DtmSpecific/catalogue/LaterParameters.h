// What came after the first data sets had been stored. To add a parameter:
//
//   1. Give it a row at the end of this table, with an id of its own. Its place and its size are part of all
//      data sets stored from then on: neither changes any more. The test of that layout gets its id.
//   2. Write its texts into data/NLS/Language.xml.
//   3. Put it into the data of the command that carries it (commands/ActuatorCommands.h), and teach the
//      simulated actuator the same (src/frame/SimulatedActuator.cpp).
//   4. Let an upload read it and, if it is a setting, a download write it (TransferLists.h).
//   5. Show it in a menu (menus/ActuatorMenus.h).
//
// ./test names what is missing. Two things it can't know:
//
//   - A reply that is shorter than its command's data says is refused. So a value that makes a reply longer
//     shuts out the actuators with older firmware, with all other values of that command. Where there are
//     any, it needs a command of its own.
//   - The DTM works with one device revision. When the actuator's changes, so do Identity.h, the identity in
//     data/XML/DTMInfo.xml, by which frames find the DTM, and the one in src/frame/SimulatedActuator.cpp.
#pragma once

#include "DtmSpecific/catalogue/ParameterRow.h"

namespace Catalogue {

// The safety version's parameters show the texts of the actuator's type.
inline constexpr Values SafetyFunctions = {
    {{0, u"actuator_type_0_EnumDescr"}, {1, u"actuator_type_1_EnumDescr"}}};

inline constexpr ParameterRow LaterParameters[] = {
    // clang-format off
    //  id  name                type   access         values           initial unit
    { 301, u"actuator_type",    Enum8, LiveRead,      OffOn,           0},
    { 303, u"SIL_position",     Enum8, LiveRead,      SafetyFunctions, 0},
    { 302, u"SIL_relay",        Enum8, LiveRead,      SafetyFunctions, 0},
    { 300, u"dummy",            UInt8, LiveReadWrite, Any,             100},
    {1100, u"actuator_stopped", Enum8, LiveNoAccess,  OffOn,           0, None, {.isComputed = true}},
    // clang-format on
};

}  // namespace Catalogue
