// Describes the actuator's menus to the menu builder. An error ends it and is logged; the menus before it
// stay.
#pragma once

#include "DeviceModel/parameters/Initializers.h"

class CMenuInitializer : public CMenuInitializerBase {
  public:
    using CMenuInitializerBase::CMenuInitializerBase;
    void Initialize() override;
};
