#include "DeviceModel/DeviceModelBase.h"

#include <tuple>

#include "DeviceModel/layout/MenuBuilder.h"
#include "DeviceModel/services/DownloadService.h"
#include "DeviceModel/services/UploadService.h"
#include "foundation/DTMNotification.h"
#include "foundation/Guards.h"
#include "foundation/LanguageSupport.h"
#include "foundation/Paths.h"

CDeviceModelBase::CDeviceModelBase() = default;

CDeviceModelBase::~CDeviceModelBase() {
    LogInfo(u"Shutting down Device Model ...");
}

void CDeviceModelBase::RunStep(const Location& step, const std::function<void()>& body,
                               const ErrorHandler& onError) {
    CBaseException error = HoldErrors(step, body);
    if (!error.IsSet()) return;
    onError(error);
    error.Rethrow(step);
}

void CDeviceModelBase::CheckPrecondition(bool isMet, std::u16string_view missing) {
    if (isMet) return;
    const std::u16string isNull = std::u16string(missing) + u" is NULL";
    LogInfo(u"Device Model can not be initialized because " + isNull + u"!");
    throw CBaseException(u"CDeviceModelBase::Initialize", ErrorCode::NotSpecified, isNull);
}

void CDeviceModelBase::ReportFailure(const CBaseException& error, std::u16string_view logText,
                                     std::u16string_view messageKey) {
    services_.GetLogger()->Log(Severity::Error, logText, error.GetMessage());
    interfaces_->dtmBase->SignalError(GetLanguageText(messageKey));
}

void CDeviceModelBase::Initialize(std::unique_ptr<CBaseLibraryInterfaces> interfaces,
                                  const CUIProgIds& uiProgIds) {
    // The frame may try again after a failure. By then services and registry rely on what exists, and the
    // value buffers have begun to grow.
    if (online_)
        throw CBaseException(u"CDeviceModelBase::Initialize", ErrorCode::NotSpecified,
                             u"The device model has been initialized before");
    interfaces_ = std::move(interfaces);
    uiProgIds_ = uiProgIds;
    CheckPrecondition(interfaces_ != nullptr, u"m_pBaseLibraryInterfaces");
    CheckPrecondition(interfaces_->dtmBase != nullptr, u"pDTMBase");

    const auto initialize = [this] {
        LogInfo(u"Initializing Device Model!");
        RunStep(u"CDeviceModelBase::CreateCore", [this] { CreateCore(); });
        RunStep(u"CDeviceModelBase::CreateCommunicationService",
                [this] { communication_ = Callback_CreateCommunicationService(); });
        RunStep(u"CDeviceModelBase::CreateIdentificationService",
                [this] { identification_ = Callback_CreateIdentificationService(); });
        RunStep(u"CDeviceModelBase::CreateFDTServices", [this] { CreateFDTServices(); });
        RunStep(
            u"CDeviceModelBase::CreateOperations", [this] { operations_ = Callback_CreateOperations(); },
            [this](const CBaseException& error) {
                ReportFailure(error, u"Could not create operations", u"ERROR_CREATING_OPERATIONS");
            });
        RunStep(
            u"CDeviceModelBase::CreateExportService", [this] { export_ = Callback_CreateExportService(); },
            [this](const CBaseException& error) {
                ReportFailure(error, u"Could not create Export Service", u"ERROR_CREATING_EXPORT_SERVICE");
            });
        RunStep(
            u"CDeviceModelBase::CreateUIService", [this] { CreateUIService(); },
            [this](const CBaseException& error) {
                ReportFailure(error, u"Could not create UI Service", u"ERROR_CREATING_UI_SERVICE");
            });
        Callback_RunInitializers();

        IMenuBuilder* const menuBuilder = dynamic_cast<IMenuBuilder*>(GetUIService());
        offline_->SetMenuBuilderOnUpdaters(menuBuilder);
        online_->SetMenuBuilderOnUpdaters(menuBuilder);
        persistence_->KeepInitialValues();
        offline_->CreateWorkingCopy();
        online_->CreateWorkingCopy();
        RunStep(u"CDeviceModelBase::CreateOnlineConsistencyService", [this] {
            if (!communication_) return;
            onlineConsistency_ = std::make_unique<COnlineConsistencyService>(*communication_, *online_,
                                                                             *interfaces_, GetHartAccess());
        });
        LogInfo(u"Device Model is up and running!");
    };
    RunStep(u"CDeviceModelBase::Initialize", initialize, [this](const CBaseException& error) {
        ReportFailure(error, u"Could not create Device Model", u"ERROR_CREATING_DEVICE_MODEL");
    });
}

void CDeviceModelBase::CreateCore() {
    const auto create = [this](CBinaryBuffer& values, std::u16string_view name, bool online,
                               std::u16string_view uiProgId) {
        auto memory = std::make_unique<CVirtualMemory>(&values, services_, name, online);
        memory->SetNotificationSink(interfaces_->uiManager);
        memory->AddNotificationTarget(uiProgId);
        return memory;
    };
    online_ = create(onlineValues_, u"OnlineParameters", true, uiProgIds_.online);
    LogInfo(u"Diagnosis Parameters are up and running!");
    offline_ = create(offlineValues_, u"OfflineParameters", false, uiProgIds_.offline);
    LogInfo(u"Configuration Parameters are up and running!");

    parameters_.AddMemory(online_.get(), MemoryKind::Online);
    parameters_.AddMemory(offline_.get(), MemoryKind::Offline);
    parameters_.SelectMemory(MemoryKind::Online);
}

void CDeviceModelBase::CreateFDTServices() {
    if (communication_) {
        const CUpDownLoadEnvironment environment{
            .communication = *communication_,
            .parameters = parameters_,
            .commonServices = services_,
            .notification = interfaces_->dtmBase,
            .identificationService = identification_.get(),
            .dtmStatus = interfaces_->dtmStatus,
            .persistenceManager = interfaces_->persistenceManager,
            .auditTrailSink = GetAuditTrailSink(),
            .containerServices = interfaces_->containerServices,
            .hartAccess = GetHartAccess(),
        };
        std::tie(upload_, download_) = CreateUpDownloadServices(environment);
    }
    documentation_ =
        std::make_unique<CDocumentationService>(*interfaces_, services_, parameters_, communication_.get());
    observe_ = CreateObserveService({parameters_, interfaces_->uiManager});
    persistence_ = std::make_unique<CPersistenceService>(services_, parameters_, interfaces_->dtmBase);
    LogInfo(u"FDT Services are up and running!");
}

void CDeviceModelBase::CreateUIService() {
    if (layoutFile_.empty())
        ui_ = std::make_unique<CMenuBuilder>(parameters_, services_, operations_.get());
    else
        ui_ = std::make_unique<CUIService>(parameters_, services_, operations_.get(), interfaces_->dtmBase,
                                           CombinePath(GetDllFolder(), layoutFile_));
    documentation_->SetUIService(ui_.get());
    LogInfo(u"UI Service is up and running!");
}

CDeviceModelBase::UpDownloadServices CDeviceModelBase::CreateUpDownloadServices(
    const CUpDownLoadEnvironment& environment) {
    auto download = std::make_unique<CDownloadService>(environment);
    auto upload = std::make_unique<CUploadService>(environment, *download);
    return {std::move(upload), std::move(download)};
}

std::unique_ptr<IObserveService> CDeviceModelBase::CreateObserveService(
    const CObserveEnvironment& environment) {
    return std::make_unique<CObserveService>(environment);
}
