#include "DtmSpecific/ActuatorDeviceModel.h"

#include "DtmSpecific/CommunicationInitializers.h"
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

void CActuatorDeviceModel::InitializeServices() {
    CDeviceModelServicesInitializer(*this).Initialize();
}
