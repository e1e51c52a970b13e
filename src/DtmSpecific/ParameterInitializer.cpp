#include "DtmSpecific/ParameterInitializer.h"

#include "DeviceModel/parameters/IVirtualMemory.h"
#include "DeviceModel/parameters/ParameterBase.h"
#include "DeviceModel/parameters/StandardHartParameters.h"
#include "DtmSpecific/ParameterCatalogue.h"
#include "DtmSpecific/ParameterInitializerSplitted.h"

void CParameterInitializer::Initialize() {
    CParameterInitializerSplitted(GetMemory(), GetCommonServices(), GetOperations()).Initialize();
    try {
        InitializeRelations();
    } catch (...) {
        // Fails only after the catalogue did, and that has been logged.
    }
}

void CParameterInitializer::InitializeRelations() {
    using Catalogue::ParameterId;
    constexpr ParameterId actuatorUnits = u"ActuatorUnits";
    constexpr ParameterId rangeValues[] = {u"upperRange_value", u"lowerRange_value"};
    constexpr ParameterId strokeUnit = u"stroke_unit";
    constexpr ParameterId measuredStroke = u"stroke_measured_during_setup";

    constexpr ParameterId breakoutTorque = u"open_breakout_torque_setting_var";
    constexpr ParameterId noTorqueLimit = u"no_limit_ascii";
    constexpr ParameterId opening = u"actuator_opening";
    constexpr ParameterId stopped = u"actuator_stopped";

    const auto at = [this](int32_t id) { return GetMemory().GetPrimitiveParameter(id); };
    for (const int32_t id : rangeValues) {
        at(id)->SetUnitParameter(at(actuatorUnits));
        at(actuatorUnits)->AddDependentParameter(at(id));
    }
    at(measuredStroke)->SetUnitParameter(at(strokeUnit));
    at(noTorqueLimit)->SetSource(at(breakoutTorque));
    at(stopped)->SetSource(at(opening));  // closing comes with it
}

void CHARTParameterInitializer::Initialize() {
    CStandardHartParameterInitializer(GetMemory(), GetCommonServices(), GetOperations()).Initialize();
    CParameterInitializerCustom(GetMemory(), GetCommonServices(), GetOperations()).Initialize();
}
