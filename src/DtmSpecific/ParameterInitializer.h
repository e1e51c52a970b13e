// Fills a parameter memory with what the actuator has. Both memories of the device model get the same
// parameters; an error leaves out what would have come after it, and the set-up goes on.
#pragma once

#include "DeviceModel/parameters/Initializers.h"

// The catalogue alone, and the few parameters that hang together.
class CParameterInitializer : public CParameterInitializerBase {
  public:
    using CParameterInitializerBase::CParameterInitializerBase;
    void Initialize() override;

  protected:
    virtual void InitializeRelations();
};
using CParameterInitializerCustom = CParameterInitializer;

// The standard HART parameters and the catalogue.
class CHARTParameterInitializer : public CParameterInitializerBase {
  public:
    using CParameterInitializerBase::CParameterInitializerBase;
    void Initialize() override;
};
