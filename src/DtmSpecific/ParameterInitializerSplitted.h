// Creates every parameter of the actuator in a memory, from the tables of the catalogue. Run it once a
// memory, after the standard HART parameters.
#pragma once

#include "DeviceModel/parameters/Initializers.h"

class CParameterInitializerSplitted : public CParameterInitializerBase {
  public:
    using CParameterInitializerBase::CParameterInitializerBase;
    void Initialize() override;  // an error ends it and is logged
};
