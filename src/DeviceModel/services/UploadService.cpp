#include "DeviceModel/services/UploadService.h"

#include "DeviceModel/hart/Communication.h"
#include "DeviceModel/hart/CommunicationOptimizer.h"
#include "DeviceModel/parameters/IParameters.h"
#include "DeviceModel/parameters/ParameterBase.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "DeviceModel/parameters/ValueWrapper.h"
#include "fdt/dtm/DataSetPublisher.h"
#include "foundation/Guards.h"
#include "foundation/LanguageSupport.h"

namespace {

constexpr TransferTexts kTexts = {
    .progress = u"UPLOAD_SERVICE_PROGRESS",
    .parameterFailed = u"UPLOAD_SERVICE_ERROR_READING_PARAM",
    .dropsEdits = u"UPLOAD_SERVICE_UNAPPLIED_DATA",
    .incomplete = u"UPLOAD_SERVICE_FAILED",
    .remarked = u"UPLOAD_SERVICE_REMARKED",
    .namedValues = 3,
    .error = u"Error during upload",
    .commandFailed =
        u"Error executing the read command '%s' with command number:\t%d, transaction number:\t%d.",
    .started = u"Upload started.",
    .finished = u"Upload finished.",
    .aborted = u"Upload aborted. Before image was applied.",
    .failed = u"Error during Upload. Before image was applied.",
};

}  // namespace

CUploadService::CUploadService(const CUpDownLoadEnvironment& environment, const ITransferService& download,
                               const Clock& clock)
    : CTransferService(environment, kTexts, clock), download_(download) {}

bool CUploadService::PerformUploadFromDevice(std::stop_token stop) {
    return PerformPass(u"CUploadService::PerformUploadFromDevice", stop,
                       [this] { ProcessParameterList(u"CUploadService::UploadParameters", GetItems()); });
}

// It goes on without values that only inform the user, as long as it can still succeed.
bool CUploadService::TransferParameter(int32_t parameterId) {
    const CBaseException error = HoldErrors(u"CUploadService::TransferParameter",
                                            [&] { environment_.communication.ReadParameter(parameterId); });
    const auto isNeeded = [this](int32_t id) { return download_.ContainsItem(id); };
    if (error.IsSet() && (HasLostDevice() || GetRemarks().IsEmpty() || GetRemarks().IsAbout(isNeeded)))
        throw error;
    return true;
}

// The data set before and after. Whatever touches its buffers does so in a scope, updaters included: they
// write values too.

void CUploadService::Begin() {
    IVirtualMemory& dataSet = DataSet();
    const std::vector<CPrimitiveParameter*> values = GetValues(dataSet);
    image_ = {*dataSet.GetBuffer(true), *dataSet.GetBuffer(false), {}};
    for (const CPrimitiveParameter* const value : values)
        if (!value->IsValid()) image_.invalid.insert(value->GetId());
    for (CPrimitiveParameter* const value : values)
        if (download_.ContainsItem(value->GetId())) value->SetValid(false);  // until it comes
}

// Otherwise the next download would write over the device's own settings what only this program knows.
void CUploadService::RequireDownloadedValues() {
    std::vector<CPrimitiveParameter*> missing = GetValues(DataSet());
    {
        const ValueScope scope(DataSet());
        std::erase_if(missing, [this](const CPrimitiveParameter* value) {
            return value->IsValid() || !download_.ContainsItem(value->GetId());
        });
    }
    if (missing.empty()) return;
    std::u16string all;
    for (const CPrimitiveParameter* const value : missing)
        all += value->GetName() + u" ";
    std::erase_if(missing, [this](const CPrimitiveParameter* value) {
        return GetRemarks().IsAbout([&](int32_t id) { return id == value->GetId(); });
    });
    if (!missing.empty())
        GetRemarks().Add(CTransferRemarks::Origin::Line, GetLanguageText(u"TRANSFER_ENDED_EARLY"), missing);
    throw CBaseException(u"CUploadService::RequireDownloadedValues", u"The device didn't send all settings",
                         all);
}

void CUploadService::Complete() {
    RequireDownloadedValues();
    DataSet().GetBufferAdministration()->UpdateBeneathEdits(false);
}

void CUploadService::Undo(bool aborted) {
    if (aborted) ReportProgress(100);
    const ValueScope scope(environment_.parameters);
    IVirtualMemory& dataSet = DataSet();
    dataSet.GetBuffer(true)->Assign(image_.edited);
    dataSet.GetBuffer(false)->Assign(image_.values);
    dataSet.RunUpdaters(true);
    for (CPrimitiveParameter* const value : GetValues(dataSet))
        value->SetValid(!image_.invalid.contains(value->GetId()));
}

void CUploadService::Publish(bool aborted) {
    if (aborted) return;
    environment_.persistenceManager->SetDirty();
    CTransferService::Publish(aborted);
}

IVirtualMemory& CUploadService::DataSet() const {
    return *environment_.parameters.GetMemory(MemoryKind::Offline);
}

// The HART upload

bool CHartUploadService::PerformUploadFromDevice(std::stop_token stop) {
    return PerformPass(u"CHartUploadService::PerformUploadFromDevice", stop, [this] {
        ProcessParameterList(u"CHartUploadService::ProcessParameterList",
                             PlanReads(environment_.communication, GetItems()), commands_.size());
        ProcessCommandList(u"CHartUploadService::ProcessCommandList", commands_,
                           [](ICommandBasedCommunication& communication, const CCommandIdentifier& command) {
                               communication.ExecuteReadCommand(command);
                               return true;
                           });
    });
}
