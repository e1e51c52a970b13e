#include "DtmSpecific/ParameterInitializer.h"

#include "DeviceModel/parameters/IVirtualMemory.h"
#include "DeviceModel/parameters/ParameterBase.h"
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
    const auto at = [this](int32_t id) { return GetMemory().GetPrimitiveParameter(id); };
    CPrimitiveParameter* const actuatorUnits = at(25);
    for (const int32_t rangeValue : {219, 220}) {
        at(rangeValue)->SetUnitParameter(actuatorUnits);
        actuatorUnits->AddDependentParameter(at(rangeValue));
    }
    at(123)->SetUnitParameter(at(118));  // the measured stroke has a unit of its own
}

void CHARTParameterInitializer::Initialize() {
    CStandardHartParameterInitializer(GetMemory(), GetCommonServices(), GetOperations()).Initialize();
    CParameterInitializerCustom(GetMemory(), GetCommonServices(), GetOperations()).Initialize();
}
