#include "run/Session.h"

#include "foundation/Guards.h"

namespace {

constexpr std::u16string_view kDeviceType =
    u"<fdt:DtmDeviceType xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
    u"<fdt:VersionInformation name='Pravant HART'/></fdt:DtmDeviceType>";
constexpr std::u16string_view kUser =
    u"<FDT xmlns='x-schema:FDTUserInformationSchema.xml'><FDTUserInformation userLevel='planningEngineer' "
    u"administrator='0' oemService='0'/></FDT>";
constexpr int32_t kMaxValueAge = 10;          // seconds
constexpr uint32_t kMaxEndOfMethod = 10'000;  // milliseconds; a silent actuator would take for ever

}  // namespace

Session::Session(CConsoleFrame& frame, uint8_t pollingAddress, const Clock& clock,
                 const com_ptr<IStream>& saved)
    : model_(clock) {
    provider_.Initialize(&frame, &frame);
    access_.SetProvider(&provider_);
    adapter_.Initialize(&frame, &deviceType_);
    dataSet_.Initialize(&frame, &frame, &frame, this, &adapter_);

    auto interfaces = std::make_unique<CHartBaseLibraryInterfaces>();
    interfaces->dtmBase = &frame;
    interfaces->uiManager = &frame;
    interfaces->containerServices = &frame;
    interfaces->dtmStatus = &frame;
    interfaces->persistenceManager = &dataSet_;
    interfaces->deviceType = &deviceType_;
    interfaces->functionManager = &functions_;
    interfaces->userInfo = &user_;
    interfaces->hartAccess = &access_;
    model_.InitializeForDTM(std::move(interfaces), {OfflineUI, OnlineUI});
    user_.LoadFromXML(kUser);
    functions_.Initialize(&frame, &frame, &frame, this);
    AddUserInterfaces();

    if (saved) {
        dataSet_.Load(saved);
    } else {
        tag_.SetValue(frame.GetDeviceTag());
        address_.SetSlaveAddress(pollingAddress);
        deviceType_ = CDeviceType(kDeviceType, &frame);
        OnInitNew(deviceType_);
        dataSet_.Publish(false, true);
    }
    access_.SetConnectionParameters(tag_.WriteToXML(), address_.GetSlaveAddress(), u"");
    worker_.Start(this, &Session::Handle);
}

void Session::OnInitNew(CDeviceType&) {
    for (IPersistence* part : {static_cast<IPersistence*>(&tag_), static_cast<IPersistence*>(&address_),
                               model_.GetPersistenceService()->GetPersistence()})
        dataSet_.RegisterPersistentObject(*part);
}

void Session::AddUserInterfaces() {
    functions_.AddStandardFunction(OfflineFunction, ApplicationId::OfflineParameterize, OfflineUI,
                                   Availability::Always, true);
    functions_.AddStandardFunction(OnlineFunction, ApplicationId::OnlineParameterize, OnlineUI,
                                   Availability::Online, true);
    IDocumentationService& documentation = *model_.GetDocumentationService();
    documentation.AddDocumentation(OfflineFunction, MemoryKind::Offline, u"Offline UI", u"offline section");
    documentation.AddDocumentation(OnlineFunction, MemoryKind::Online, u"Online UI", u"online section");
    model_.GetUIService()->SetDescriptionOption(kMaxValueAge);
}

Session::~Session() {
    IOperations& operations = *model_.GetOperations();
    if (operations.IsMethodRunning()) {
        operations.CancelMethod();
        // What undoes its work still needs the actuator.
        WaitForSingleObjectPumpingMessages(Start([] {}), kMaxEndOfMethod);
    }
    provider_.Uninitialize();
    worker_.Stop(true);
}

// The data set is nobody else's meanwhile.
bool Session::Transfer(const std::function<bool()>& work) {
    bool succeeded = false;
    Do([&] {
        const CDataSetLock lock(dataSet_);
        succeeded = lock && work();
    });
    return succeeded;
}

bool Session::Upload() {
    return Transfer([this] { return model_.GetUploadService()->PerformUploadFromDevice({}); });
}

bool Session::Download() {
    IDownloadService& download = *model_.GetDownloadService();
    if (!download.HandleUnappliedData()) return false;
    model_.GetParameters()->GetMemory(MemoryKind::Offline)->GetBufferAdministration()->DiscardWorkingCopy();
    return Transfer([&] { return download.PerformDownloadToDevice({}); });
}

void Session::Disconnect() {
    Do([this] {
        if (!access_.IsConnected()) return;
        if (!LogErrors(u"", u"Session::Disconnect", [this] { access_.Disconnect(); })) access_.Abort();
    });
}

HANDLE Session::Start(std::function<void()> work) {
    const HANDLE done = CreateEvent(true, false);
    worker_.PushBack(std::make_unique<Job>(std::move(work), done));
    return done;
}

void Session::Do(std::function<void()> work) {
    WaitForSingleObjectPumpingMessages(Start(std::move(work)), INFINITE);
}

void Session::Handle(Job* job) {
    const auto start = std::chrono::steady_clock::now();
    LogErrors(u"", u"Session::Handle", job->work);
    workingTime_ = workingTime_.load() + (std::chrono::steady_clock::now() - start);
    SetEvent(job->done);
}
