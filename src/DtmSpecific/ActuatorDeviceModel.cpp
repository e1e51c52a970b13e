#include "DtmSpecific/ActuatorDeviceModel.h"

#include "DtmSpecific/CommunicationInitializers.h"
#include "DtmSpecific/MenuInitializer.h"
#include "DtmSpecific/MethodInitializer.h"
#include "DtmSpecific/ParameterInitializer.h"

void CActuatorDeviceModel::InitializeParameters(IVirtualMemory& memory, ICommonServices* services) {
    CHARTParameterInitializer(memory, services, GetOperations()).Initialize();
}

void CActuatorDeviceModel::InitializeCommands(CCommandAssembler& assembler, CCommandSelector& selector) {
    CCommandInitializerCustom(assembler, selector).Initialize();
}

void CActuatorDeviceModel::InitializeTransfers(IUploadService& upload, IDownloadService& download) {
    CCommunicationServiceInitializer(upload, download).Initialize();
}

void CActuatorDeviceModel::InitializeMenus(IMenuBuilder& menuBuilder) {
    CMenuInitializer(menuBuilder).Initialize();
}

void CActuatorDeviceModel::InitializeMethods(CHARTMethodEnvironment& environment) {
    CMethodInitializer(environment).Initialize();
}

void CActuatorDeviceModel::InitializeServices() {
    CDeviceModelServicesInitializer(*this).Initialize();
}
