// The root of the device model: creates its memories and services in one fixed order, wires them into each
// other, and deletes them again. What kind of services they are is the derived class's choice.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <utility>

#include "DeviceModel/BaseLibraryInterfaces.h"
#include "DeviceModel/DeviceModel.h"
#include "DeviceModel/hart/Communication.h"
#include "DeviceModel/methods/Operations.h"
#include "DeviceModel/parameters/BinaryBuffer.h"
#include "DeviceModel/parameters/CommonServices.h"
#include "DeviceModel/parameters/Parameters.h"
#include "DeviceModel/parameters/VirtualMemory.h"
#include "DeviceModel/services/DocumentationService.h"
#include "DeviceModel/services/IExportService.h"
#include "DeviceModel/services/ITransferService.h"
#include "DeviceModel/services/IUIService.h"
#include "DeviceModel/services/ObserveService.h"
#include "DeviceModel/services/OnlineConsistencyService.h"
#include "DeviceModel/services/PersistenceService.h"
#include "DeviceModel/services/TransferEnvironment.h"
#include "foundation/Exceptions.h"

// The user-interface controls that hear of changes: each memory tells its own.
struct CUIProgIds {
    std::u16string offline;
    std::u16string online;
};

class CDeviceModelBase : public IDeviceModel {
  public:
    CDeviceModelBase();
    ~CDeviceModelBase() override;
    CDeviceModelBase(const CDeviceModelBase&) = delete;
    CDeviceModelBase& operator=(const CDeviceModelBase&) = delete;

    // Once. A failure is logged, told to the frame and raised; what exists by then stays until the
    // destructor, and a second try is refused.
    void Initialize(std::unique_ptr<CBaseLibraryInterfaces> interfaces, const CUIProgIds& uiProgIds);
    // Before that. Without a layout file, menus describe the user interfaces.
    void SetLayoutFile(std::u16string_view name) { layoutFile_ = name; }

    const std::u16string& GetOnlineUIProgId() const { return uiProgIds_.online; }
    const std::u16string& GetOfflineUIProgId() const { return uiProgIds_.offline; }

    CParameters* GetParameters() override { return &parameters_; }
    ICommunication* GetCommunicationService() override { return communication_.get(); }
    IUIService* GetUIService() override { return ui_.get(); }
    IUploadService* GetUploadService() override { return upload_.get(); }
    IObserveService* GetObserveService() override { return observe_.get(); }
    IDownloadService* GetDownloadService() override { return download_.get(); }
    IDocumentationService* GetDocumentationService() override { return documentation_.get(); }
    IAuditTrailSink* GetAuditTrailSink() override { return nullptr; }
    IIdentificationService* GetIdentificationService() override { return identification_.get(); }
    IPersistenceService* GetPersistenceService() override { return persistence_.get(); }
    IExportService* GetExportService() override { return export_.get(); }
    IOperations* GetOperations() override { return operations_.get(); }
    IOnlineConsistencyService* GetOnlineConsistencyService() override { return onlineConsistency_.get(); }
    ICommonServices* GetCommonServices() override { return &services_; }

  protected:
    const CBaseLibraryInterfaces& GetBaseLibraryInterfaces() const { return *interfaces_; }
    virtual CHartAccessSynchron* GetHartAccess() const { return nullptr; }
    IVirtualMemory& GetOnlineMemory() { return *online_; }
    IVirtualMemory& GetOfflineMemory() { return *offline_; }
    void LogInfo(std::u16string_view message) { services_.GetLogger()->LogInfo(message, u""); }

    // What derived classes create, in this order. A service that stays null doesn't exist.
    virtual std::unique_ptr<ICommunication> Callback_CreateCommunicationService() = 0;
    virtual std::unique_ptr<IIdentificationService> Callback_CreateIdentificationService() = 0;
    using UpDownloadServices = std::pair<std::unique_ptr<IUploadService>, std::unique_ptr<IDownloadService>>;
    virtual UpDownloadServices CreateUpDownloadServices(const CUpDownLoadEnvironment& environment);
    virtual std::unique_ptr<IObserveService> CreateObserveService(const CObserveEnvironment& environment);
    virtual std::unique_ptr<IOperations> Callback_CreateOperations() { return nullptr; }
    virtual std::unique_ptr<IExportService> Callback_CreateExportService() { return nullptr; }
    virtual void Callback_RunInitializers() {}  // fills memories, commands and lists

    using ErrorHandler = std::function<void(const CBaseException& error)>;

    // One creation step: an error gets the step's location, is handled, and goes on.
    static void RunStep(
        const Location& step, const std::function<void()>& body,
        const ErrorHandler& onError = [](const CBaseException&) {});

  private:
    void CheckPrecondition(bool isMet, std::u16string_view missing);
    void ReportFailure(const CBaseException& error, std::u16string_view logText,
                       std::u16string_view messageKey);

    void CreateCore();
    void CreateUIService();
    void CreateFDTServices();

    // In this order, so that whatever is used outlives its users.
    CCommonServices services_;
    CBinaryBuffer offlineValues_;
    CBinaryBuffer onlineValues_;
    CParameters parameters_;
    CUIProgIds uiProgIds_;
    std::unique_ptr<CBaseLibraryInterfaces> interfaces_;
    std::unique_ptr<IOperations> operations_;
    std::unique_ptr<ICommunication> communication_;
    std::unique_ptr<CVirtualMemory> online_;
    std::unique_ptr<CVirtualMemory> offline_;
    std::unique_ptr<IObserveService> observe_;
    std::unique_ptr<IOnlineConsistencyService> onlineConsistency_;
    std::unique_ptr<IExportService> export_;
    std::unique_ptr<CPersistenceService> persistence_;
    std::unique_ptr<IIdentificationService> identification_;
    std::unique_ptr<IDownloadService> download_;
    std::unique_ptr<IUploadService> upload_;
    std::unique_ptr<CDocumentationService> documentation_;
    std::u16string layoutFile_;
    std::unique_ptr<IUIService> ui_;
};
