// Every parameter of the actuator. The order of the tables and of their rows is the layout of every stored
// data set: new parameters go to the end.
#pragma once

#include <algorithm>
#include <iterator>

#include "DtmSpecific/catalogue/ActuatorSettings.h"
#include "DtmSpecific/catalogue/ActuatorStatus.h"
#include "DtmSpecific/catalogue/HartCodeTables.h"
#include "DtmSpecific/catalogue/HartVariables.h"
#include "DtmSpecific/catalogue/ParameterTexts.h"
#include "DtmSpecific/catalogue/VariableGroups.h"

namespace Catalogue {

// Calls it with each table in the order of definition.
template <class Visit>
constexpr void ForEachTable(Visit&& visit) {
    visit(ActuatorSettings);
    visit(ActuatorStatus);
    visit(CodeTables);
    visit(HartVariables);
}

// Whether there is a parameter with this id, for the tables that name parameters.
constexpr bool HasParameter(int32_t id) {
    bool found = id >= 0 && id <= 2;  // those that every HART device has
    ForEachTable([&](const auto& table) {
        found |= std::ranges::find(table, id, [](const auto& row) { return row.id; }) != std::end(table);
    });
    return found;
}

}  // namespace Catalogue
