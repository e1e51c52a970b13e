/*
 * Writes parameters of the data set to the actuator and keeps account of what arrived. Both
 * PerformDownloadToDevice methods hand their work to PerformPass: one goes through the parameters,
 * the other also through a list of write commands. Begin clears the account and notes which values
 * are valid, TransferParameter fills it, Complete reads device data back into the data set, and
 * Undo restores the noted validity and names what the actuator lacks. Complete does nothing unless
 * SetDeviceData has given it ids.
 */
#include "DeviceModel/services/DownloadService.h"

#include "DeviceModel/hart/Communication.h"
#include "DeviceModel/hart/CommunicationOptimizer.h"
#include "DeviceModel/hart/ExchangeReport.h"
#include "DeviceModel/parameters/IParameters.h"
#include "DeviceModel/parameters/ParameterBase.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "DeviceModel/parameters/ValueWrapper.h"
#include "fdt/dtm/DataSetPublisher.h"
#include "foundation/Guards.h"
#include "foundation/LanguageSupport.h"
#include "foundation/Location.h"

namespace {

constexpr TransferTexts kTexts = {
    .progress = u"DOWNLOAD_SERVICE_PROGRESS",
    .parameterFailed = u"DOWNLOAD_SERVICE_ERROR_WRITING_PARAM",
    .dropsEdits = u"DOWNLOAD_SERVICE_UNAPPLIED_DATA",
    .incomplete = u"DOWNLOAD_SERVICE_FAILED",
    .remarked = u"DOWNLOAD_SERVICE_REMARKED",
    .namedValues = UINT32_MAX,
    .error = u"Error during download",
    .commandFailed =
        u"Error executing the write command '%s' with command number:\t%d, transaction number:\t%d.",
    .started = u"Download started.",
    .finished = u"Download finished.",
    .aborted = u"Download aborted.",
    .failed = u"Download finished with error.",
};

}  // namespace

CDownloadService::CDownloadService(const CUpDownLoadEnvironment& environment, const Clock& clock)
    : CTransferService(environment, kTexts, clock) {}

bool CDownloadService::PerformDownloadToDevice(std::stop_token stop) {
    return PerformPass(u"CDownloadService::PerformDownloadToDevice", stop,
                       [this] { ProcessParameterList(u"CDownloadService::DownloadParameters", GetItems()); });
}

bool CDownloadService::TransferParameter(int32_t parameterId) {
    // Noted before the writing, so a parameter counts as sent even if WriteParameter fails;
    // written_ takes it on success alone.
    sent_.insert(parameterId);
    const bool isWritten = environment_.communication.WriteParameter(parameterId, true);
    if (isWritten) written_.insert(parameterId);
    return isWritten;
}

// In a new data set they aren't known.
void CDownloadService::SetDeviceData(const std::vector<int32_t>& parameterIds) {
    // The serial number has to be the last id, because Complete compares the value of back() with
    // that of the connected device.
    deviceData_ = parameterIds;
    const IVirtualMemory& dataSet = *environment_.parameters.GetMemory(MemoryKind::Offline);
    for (const int32_t id : deviceData_)
        dataSet.GetPrimitiveParameter(id)->SetValid(false);
}

bool CDownloadService::DoesDeviceDiffer() const {
    return DoesDeviceDifferIn(GetItems()) || DoesDeviceDifferIn(deviceData_);
}

bool CDownloadService::DoesDeviceDifferIn(const std::vector<int32_t>& parameterIds) const {
    const ValueScope scope(environment_.parameters);
    const IVirtualMemory& dataSet = *environment_.parameters.GetMemory(MemoryKind::Offline);
    const IVirtualMemory& online = *environment_.parameters.GetMemory(MemoryKind::Online);
    return std::ranges::any_of(parameterIds, [&](int32_t id) {
        const CPrimitiveParameter& told = *online.GetPrimitiveParameter(id);
        // A value that never came from the actuator can't prove a difference. Example: the data
        // set has 5 and online there is 6; with time stamp 0 that counts as no difference, and
        // once 6 was really read, it does.
        return told.IsValid() && told.GetTimeStamp() != 0 &&
               !told.GetValueWrapper()->IsEqual(*dataSet.GetPrimitiveParameter(id)->GetValueWrapper());
    });
}

void CDownloadService::Begin() {
    sent_.clear();
    written_.clear();
    known_ = GetValues(*environment_.parameters.GetMemory(MemoryKind::Offline));
    // Values that are invalid at this point are dropped, so that Undo doesn't make them valid.
    std::erase_if(known_, [](const CPrimitiveParameter* value) { return !value->IsValid(); });
}

// The settings have been written. If this fails, the user hears of it, what didn't come isn't known any more,
// and the next download tries again.
void CDownloadService::Complete() {
    if (deviceData_.empty() || !AreAllAccepted()) return;
    IVirtualMemory& dataSet = *environment_.parameters.GetMemory(MemoryKind::Offline);
    {
        const ValueScope scope(dataSet);
        const bool isWhole = std::ranges::all_of(
            deviceData_, [&](int32_t id) { return dataSet.GetPrimitiveParameter(id)->IsValid(); });
        const uint32_t known =
            dataSet.GetPrimitiveParameter(deviceData_.back())->GetValueWrapper()->GetUInt();
        const bool isSameDevice = known == environment_.identificationService->GetSerialNumber();
        // The reading is spared if all three hold. A data set with serial number 100 on a device
        // with 200 goes on, and so does one in which a single device value is invalid.
        if (isWhole && isSameDevice && !DoesDeviceDifferIn(deviceData_)) return;
    }
    // The texts are copied before the reading, since the replies can overwrite the values. They
    // concern settings among the device data and invisible items.
    std::vector<std::pair<CPrimitiveParameter*, std::u16string>> settings;  // as they were
    {
        const ValueScope scope(dataSet);
        std::vector<int32_t> unwritten = deviceData_;
        for (const int32_t id : GetItems())  // the actuator that the data set is from may lack some
            if (!dataSet.GetPrimitiveParameter(id)->IsVisible()) unwritten.push_back(id);
        for (const int32_t id : unwritten) {
            CPrimitiveParameter& value = *dataSet.GetPrimitiveParameter(id);
            if (value.IsSetting() && value.IsValid()) settings.emplace_back(&value, value.GetDisplayValue());
        }
    }
    const std::vector<int32_t> reads = PlanReads(environment_.communication, deviceData_);
    // The replies have settings, too, which were written: the user needn't hear of these.
    CTransferRemarks remarks;
    {
        // Stops collecting at the end of this block, before the remarks are sorted out.
        const CExchangeReport::Collecting collecting(environment_.communication.GetReport(), remarks);
        // Each reading holds its own error, so one that fails doesn't keep the others from being
        // tried.
        for (const int32_t id : reads)
            static_cast<void>(HoldErrors(u"CDownloadService::Complete",
                                         [&] { environment_.communication.ReadParameter(id); }));
    }
    // Passes on just the remarks about device data. If one reply brings device value 12 and
    // setting 40, a remark on 40 is dropped.
    GetRemarks().Add(remarks, [this](int32_t id) { return std::ranges::count(deviceData_, id) > 0; });
    {
        const ValueScope scope(dataSet);
        // This is right because Complete goes on only if AreAllAccepted is true.
        for (const int32_t id : GetItems())  // a reply that got lost may have had them, too
            dataSet.GetPrimitiveParameter(id)->SetValid(true);
        // A setting that was "10" and is read as "12" is reported and stays at 12 in the data set;
        // an equal text gives no remark.
        for (const auto& [value, before] : settings)
            if (!value->IsValid())
                value->SetValid(true);  // still to be compared the next time
            else if (value->GetDisplayValue() != before)
                GetRemarks().Add(CTransferRemarks::Origin::Device, GetLanguageText(u"DOWNLOAD_SERVICE_KEPT"),
                                 {value});
    }
    // Comes after the last change to the data set, so that the buffers take in all of them.
    dataSet.GetBufferAdministration()->UpdateBeneathEdits(false);
    environment_.persistenceManager->SetDirty();
}

// Nothing is taken back: also what the actuator refuses stays in the data set. But whoever goes on with the
// actuator has to know what it lacks.
void CDownloadService::Undo(bool) {
    const IVirtualMemory& dataSet = *environment_.parameters.GetMemory(MemoryKind::Offline);
    std::vector<CPrimitiveParameter*> missing;
    {
        const ValueScope scope(environment_.parameters);
        for (CPrimitiveParameter* const value : known_)
            value->SetValid(true);
        for (const int32_t id : GetItems()) {
            auto* const value = dynamic_cast<CPrimitiveParameter*>(dataSet.LookupParameter(id));
            const auto isValue = [id](int32_t noted) { return noted == id; };
            // Leaves out what was written and what a remark already names, so nothing is reported
            // twice. Of the visible items 1, 2 and 3, with 1 written and 2 remarked on, 3 is
            // missing.
            if (value && value->IsVisible() && !written_.contains(id) && !GetRemarks().IsAbout(isValue))
                missing.push_back(value);
        }
    }
    if (missing.empty()) return;
    GetRemarks().Add(CTransferRemarks::Origin::Line, GetLanguageText(u"TRANSFER_ENDED_EARLY"), missing);
}

bool CHARTDownloadService::PerformDownloadToDevice(std::stop_token stop) {
    return PerformPass(u"CHARTDownloadService::PerformDownloadToDevice", stop, [this] {
        ForgetPlannedReads();
        // The parameters go first; the number of commands is passed along, since these follow in
        // the same pass.
        ProcessParameterList(u"CHARTDownloadService::ProcessParameterList", GetItems(), commands_.size());
        ProcessCommandList(u"CHARTDownloadService::ProcessCommandList", commands_,
                           [](ICommandBasedCommunication& communication, const CCommandIdentifier& command) {
                               return communication.ExecuteWriteCommand(command);
                           });
    });
}
