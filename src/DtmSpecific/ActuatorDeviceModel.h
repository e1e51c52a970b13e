// The device model filled with the description of this actuator.
#pragma once

#include "DeviceModel/HARTDeviceModel.h"

class CActuatorDeviceModel final : public CHARTDeviceModel {
  public:
    using CHARTDeviceModel::CHARTDeviceModel;

  private:
    void InitializeParameters(IVirtualMemory& memory, ICommonServices* services) override;
    void InitializeCommands(CCommandAssembler& assembler, CCommandSelector& selector) override;
    void InitializeTransfers(IUploadService& upload, IDownloadService& download) override;
    void InitializeMenus(IMenuBuilder& menuBuilder) override;
    void InitializeServices() override;
    void InitializeMethods(CHARTMethodEnvironment& environment) override;
};
