#include "DeviceModel/HARTDeviceModel.h"

#include "DeviceModel/hart/HARTCommunicationService.h"
#include "DeviceModel/layout/IMenuBuilder.h"
#include "DeviceModel/methods/MethodEnvironment.h"
#include "DeviceModel/parameters/StandardHartParameters.h"
#include "DeviceModel/services/DownloadService.h"
#include "DeviceModel/services/ExportService.h"
#include "DeviceModel/services/IdentificationService.h"
#include "DeviceModel/services/UploadService.h"

CHARTDeviceModel::CHARTDeviceModel(const Clock& clock) : clock_(clock) {}

CHARTDeviceModel::~CHARTDeviceModel() = default;

void CHARTDeviceModel::InitializeForDTM(std::unique_ptr<CBaseLibraryInterfaces> interfaces,
                                        const CUIProgIds& uiProgIds) {
    Initialize(std::move(interfaces), uiProgIds);
}

CHartAccessSynchron* CHARTDeviceModel::GetHartAccess() const {
    const auto* interfaces = dynamic_cast<const CHartBaseLibraryInterfaces*>(&GetBaseLibraryInterfaces());
    return interfaces ? interfaces->hartAccess : nullptr;
}

std::unique_ptr<ICommunication> CHARTDeviceModel::Callback_CreateCommunicationService() {
    const CBaseLibraryInterfaces& interfaces = GetBaseLibraryInterfaces();
    auto service = std::make_unique<CHARTCommunicationService>(
        *GetParameters(), *GetCommonServices(), interfaces.dtmBase, interfaces.containerServices,
        interfaces.uiManager, clock_);
    service->SetBaseLibraryInterfaces(interfaces);
    LogInfo(u"Communication is up and running!");
    return service;
}

std::unique_ptr<IIdentificationService> CHARTDeviceModel::Callback_CreateIdentificationService() {
    CHartAccessSynchron* const access = GetHartAccess();
    if (!access) return nullptr;
    auto service = std::make_unique<CHARTIdentificationService>(*access, clock_);
    LogInfo(u"Identification Service is up and running!");
    return service;
}

std::unique_ptr<IOperations> CHARTDeviceModel::Callback_CreateOperations() {
    if (!GetHartAccess()) return nullptr;
    auto& communication = dynamic_cast<CHARTCommunicationService&>(*GetCommunicationService());
    methodEnvironment_.reset(new CHARTMethodEnvironment{
        {.interfaces = dynamic_cast<const CHartBaseLibraryInterfaces&>(GetBaseLibraryInterfaces()),
         .parameters = *GetParameters(),
         .communication = communication,
         .commonServices = *GetCommonServices(),
         .identification = *GetIdentificationService(),
         .clock = clock_,
         .initializeParameters = [this](IVirtualMemory& memory) { InitializeParameters(memory, nullptr); }}});
    auto operations = std::make_unique<COperations>(*methodEnvironment_);
    InitializeMethods(*methodEnvironment_);
    communication.SetOperations(operations.get());
    LogInfo(u"Method Layer is up and ready!");
    return operations;
}

std::unique_ptr<IExportService> CHARTDeviceModel::Callback_CreateExportService() {
    return std::make_unique<CHARTExportService>(*GetParameters(), *GetCommonServices());
}

CDeviceModelBase::UpDownloadServices CHARTDeviceModel::CreateUpDownloadServices(
    const CUpDownLoadEnvironment& environment) {
    auto download = std::make_unique<CHARTDownloadService>(environment, clock_);
    auto upload = std::make_unique<CHartUploadService>(environment, *download, clock_);
    return {std::move(upload), std::move(download)};
}

void CHARTDeviceModel::Callback_RunInitializers() {
    RunStep(u"CHARTDeviceModel::Callback_RunInitializers", [this] {
        InitializeParameters(GetOnlineMemory(), GetCommonServices());
        InitializeParameters(GetOfflineMemory(), nullptr);
        auto& commands = dynamic_cast<ICommandBasedCommunication&>(*GetCommunicationService());
        InitializeCommands(*commands.GetCommandAssembler(), *commands.GetCommandSelector());
        InitializeTransfers(*GetUploadService(), *GetDownloadService());
        if (auto* const menuBuilder = dynamic_cast<IMenuBuilder*>(GetUIService()))
            InitializeMenus(*menuBuilder);
        InitializeServices();
    });
}

void CHARTDeviceModel::InitializeParameters(IVirtualMemory& memory, ICommonServices* services) {
    CStandardHartParameterInitializer(memory, services, GetOperations()).Initialize();
}
