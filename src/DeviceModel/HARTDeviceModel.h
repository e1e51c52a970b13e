// A device model whose services talk HART. The description of one device derives from it and fills it.
#pragma once

#include "DeviceModel/DeviceModelBase.h"
#include "platform/threads/Clock.h"

class CHARTDeviceModel : public CDeviceModelBase {
  public:
    explicit CHARTDeviceModel(const Clock& clock = SystemClock()) : clock_(clock) {}

    void InitializeForDTM(std::unique_ptr<CBaseLibraryInterfaces> interfaces, const CUIProgIds& uiProgIds);

  protected:
    std::unique_ptr<ICommunication> Callback_CreateCommunicationService() override;
    // Only with a bundle that brings the access to the device.
    std::unique_ptr<IIdentificationService> Callback_CreateIdentificationService() override;
    std::unique_ptr<IUploadService> Callback_CreateUploadService(
        const CUpDownLoadEnvironment& environment) override;
    std::unique_ptr<IDownloadService> Callback_CreateDownloadService(
        const CUpDownLoadEnvironment& environment) override;

  private:
    const Clock& clock_;
};
