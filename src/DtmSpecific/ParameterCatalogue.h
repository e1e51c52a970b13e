// Every parameter of the actuator. The order of the tables and of their rows is the layout of every stored
// data set. A new parameter belongs into catalogue/LaterParameters.h, which says what else it needs.
#pragma once

#include <algorithm>
#include <array>
#include <iterator>
#include <string_view>

#include "DeviceModel/parameters/StandardHartParameters.h"
#include "DtmSpecific/catalogue/ActuatorSettings.h"
#include "DtmSpecific/catalogue/ActuatorStatus.h"
#include "DtmSpecific/catalogue/HartCodeTables.h"
#include "DtmSpecific/catalogue/HartVariables.h"
#include "DtmSpecific/catalogue/LaterParameters.h"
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
    visit(LaterParameters);
}

struct NamedParameter {
    std::u16string_view name;
    int32_t id;
};

// All of them, with those that every HART device has.
inline constexpr auto NamedParameters = [] {
    constexpr NamedParameter standard[] = {{u"polling_address", StandardHartParameter::PollingAddress},
                                           {u"tag", StandardHartParameter::Tag},
                                           {u"device_status", StandardHartParameter::DeviceStatus}};
    constexpr size_t count = [] {
        size_t rows = 0;
        ForEachTable([&rows](const auto& table) { rows += std::size(table); });
        return rows;
    }();
    std::array<NamedParameter, std::size(standard) + count> all;
    auto next = std::ranges::copy(standard, all.begin()).out;
    ForEachTable([&next](const auto& table) {
        for (const auto& row : table)
            *next++ = {row.name, row.id};
    });
    return all;
}();

constexpr bool HasParameter(int32_t id) {
    return std::ranges::find(NamedParameters, id, &NamedParameter::id) != NamedParameters.end();
}

// A parameter written by its name. A name that no parameter has doesn't compile.
class ParameterId {
  public:
    consteval ParameterId(const char16_t* name) : id_(Find(name)) {}
    constexpr operator int32_t() const { return id_; }

  private:
    static consteval int32_t Find(std::u16string_view name) {
        for (const NamedParameter& parameter : NamedParameters)
            if (parameter.name == name) return parameter.id;
        throw "No parameter has this name";
    }

    int32_t id_;
};

}  // namespace Catalogue
