// A device model whose services talk HART. The description of one device derives from it and fills it, step
// by step.
#pragma once

#include "DeviceModel/DeviceModelBase.h"
#include "platform/threads/Clock.h"

class CCommandAssembler;
class CCommandSelector;
class IMenuBuilder;
struct CHARTMethodEnvironment;
class CHartAccessSynchron;

class CHARTDeviceModel : public CDeviceModelBase {
  public:
    explicit CHARTDeviceModel(const Clock& clock = SystemClock());
    ~CHARTDeviceModel() override;

    void InitializeForDTM(std::unique_ptr<CBaseLibraryInterfaces> interfaces, const CUIProgIds& uiProgIds);

  protected:
    std::unique_ptr<ICommunication> Callback_CreateCommunicationService() override;
    // Only with a bundle that brings the access to the device.
    std::unique_ptr<IIdentificationService> Callback_CreateIdentificationService() override;
    UpDownloadServices CreateUpDownloadServices(const CUpDownLoadEnvironment& environment) override;

    // Device methods need the access to the device, too.
    std::unique_ptr<IOperations> Callback_CreateOperations() override;
    std::unique_ptr<IExportService> Callback_CreateExportService() override;

    // Runs the steps below in their order. All services exist by then.
    void Callback_RunInitializers() override;
    // For the online memory, then for the offline one. Both get the same parameters, so only the first call
    // brings the common services, which register the names. Here: what every HART device has.
    virtual void InitializeParameters(IVirtualMemory& memory, ICommonServices* services);
    virtual void InitializeCommands(CCommandAssembler& /*assembler*/, CCommandSelector& /*selector*/) {}
    virtual void InitializeTransfers(IUploadService& /*upload*/, IDownloadService& /*download*/) {}
    virtual void InitializeMenus(IMenuBuilder& /*menuBuilder*/) {}
    virtual void InitializeServices() {}  // the expected identity, for one

    // Earlier than the others: parameters may refer to methods.
    virtual void InitializeMethods(CHARTMethodEnvironment& /*environment*/) {}

  private:
    CHartAccessSynchron* GetHartAccess() const override;  // null when the bundle brings none

    const Clock& clock_;
    std::unique_ptr<CHARTMethodEnvironment> methodEnvironment_;
};
