// Makes the actuator's device methods. An error ends it and is logged; the methods before it stay.
#pragma once

#include "DeviceModel/parameters/Initializers.h"

class CMethodInitializer : public CMethodInitializerBase {
  public:
    using CMethodInitializerBase::CMethodInitializerBase;
    void Initialize() override;
};
