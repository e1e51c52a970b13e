// The actuator has no methods that run as actions of their own; device methods do everything.
#pragma once

#include "DeviceModel/parameters/Initializers.h"

class CActionMethodInitializer : public CMethodInitializerBase {
  public:
    using CMethodInitializerBase::CMethodInitializerBase;
    void Initialize() override {}
};
