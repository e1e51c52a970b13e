// What the device description says about the communication: the commands of the actuator, the parameters that
// travel in an upload and a download, and the identity that is expected at the other end. An error ends only
// the step that it happens in; it is logged, and the set-up goes on.
#pragma once

#include "DeviceModel/parameters/Initializers.h"

class IDeviceModel;

class CCommandInitializer : public CCommandInitializerBase {
  public:
    using CCommandInitializerBase::CCommandInitializerBase;
    void Initialize() override;
};
using CCommandInitializerCustom = CCommandInitializer;

class CCommunicationServiceInitializer : public CCommunicationServiceInitializerBase {
  public:
    using CCommunicationServiceInitializerBase::CCommunicationServiceInitializerBase;
    void Initialize() override;
};

class CDeviceModelServicesInitializer : public IInitializer {
  public:
    explicit CDeviceModelServicesInitializer(IDeviceModel& deviceModel) : deviceModel_(deviceModel) {}
    void Initialize() override;

  private:
    IDeviceModel& deviceModel_;
};
