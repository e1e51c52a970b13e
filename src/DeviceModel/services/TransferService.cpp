#include "DeviceModel/services/TransferService.h"

#include <algorithm>

#include "DeviceModel/hart/Communication.h"
#include "DeviceModel/hart/CommunicationOptimizer.h"
#include "DeviceModel/hart/ExchangeReport.h"
#include "DeviceModel/parameters/CommonServices.h"
#include "DeviceModel/parameters/IParameters.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "fdt/HART/ConnectionScope.h"
#include "fdt/documents/AuditTrailEvent.h"
#include "fdt/dtm/DTMStatus.h"
#include "fdt/dtm/DataSetPublisher.h"
#include "fdt/dtm/UserDialog.h"
#include "foundation/DTMNotification.h"
#include "foundation/Guards.h"
#include "foundation/LanguageSupport.h"
#include "platform/text/Format.h"

namespace {

constexpr uint32_t kWaitAfterIdentification = 20;  // milliseconds

// The data set is the current memory for its scope.
class DataSetSelection {
  public:
    explicit DataSetSelection(IParameters& parameters)
        : parameters_(parameters), before_(parameters.GetCurrentMemory()) {
        parameters_.SelectMemory(MemoryKind::Offline);
    }
    ~DataSetSelection() {
        if (before_) parameters_.SelectMemoryLike(*before_);
    }
    DataSetSelection(const DataSetSelection&) = delete;
    DataSetSelection& operator=(const DataSetSelection&) = delete;

  private:
    IParameters& parameters_;
    const IVirtualMemory* const before_;
};

}  // namespace

class CTransferService::Run {
  public:
    explicit Run(CTransferService& service)
        : service_(service),
          connection_(service.environment_.hartAccess),
          collecting_(service.environment_.communication.GetReport(), service.remarks_) {
        const ValueScope scope(service_.environment_.parameters);
        service_.Begin();
        service_.isAllAccepted_ = true;
        service_.remarks_ = {};
        service_.connection_ = &connection_;
    }
    ~Run() { service_.connection_ = nullptr; }
    Run(const Run&) = delete;
    Run& operator=(const Run&) = delete;

  private:
    CTransferService& service_;
    const CConnectionScope connection_;
    const CExchangeReport::Collecting collecting_;
};

CTransferService::CTransferService(const CUpDownLoadEnvironment& environment, const TransferTexts& texts,
                                   const Clock& clock)
    : environment_(environment), texts_(texts), clock_(clock) {}

void CTransferService::RemoveItem(int32_t parameterId) {
    const auto found = std::ranges::find(items_, parameterId);
    if (found != items_.end()) items_.erase(found);
}

bool CTransferService::ContainsItem(int32_t parameterId) const {
    return std::ranges::find(items_, parameterId) != items_.end();
}

bool CTransferService::HandleUnappliedData() {
    {
        const ValueScope scope(environment_.parameters);
        IVirtualMemory& dataSet = *environment_.parameters.GetMemory(MemoryKind::Offline);
        if (!dataSet.GetBufferAdministration()->CompareWorkingCopy()) return true;
    }
    const MessageResult answer =
        CUserDialog(environment_.containerServices)
            .ShowDialog(MessageType::Question, GetLanguageText(texts_.progress),
                        GetLanguageText(texts_.dropsEdits), MessageButtons::OkCancel, DefaultButton::Cancel);
    if (answer == MessageResult::NoButton)
        environment_.notification->SignalError(GetLanguageText(u"TRANSFER_UNAPPLIED_DATA_UNASKED"));
    return answer == MessageResult::Ok;
}

// The pass

bool CTransferService::PerformPass(const Location& here, const std::stop_token& stop,
                                   const std::function<void()>& phases) {
    stop_ = stop;
    const Result result = Perform(here, phases);
    const bool succeeded = result == Result::Succeeded;
    if (succeeded || result == Result::Failed) TellRemarks(succeeded);
    return succeeded;
}

CTransferService::Result CTransferService::Perform(const Location& here,
                                                   const std::function<void()>& phases) {
    const Run run(*this);
    ReportProgress(0);
    IAuditTrailSink* const audit = environment_.auditTrailSink;
    const bool isAudited = audit && audit->IsEnabled();
    if (isAudited) AddAuditEvent(texts_.started);

    IIdentificationService* const identification = environment_.identificationService;
    const bool isConnected = identification && identification->IsExpectedDeviceTypeConnected();
    Result result = Result::NotBegun;
    if (isConnected)
        result = Transfer(here, phases);
    else if (!stop_.stop_requested())
        ReportConnectedDeviceError();
    const bool aborted = result == Result::Aborted;
    if (result != Result::Succeeded) {
        ForgetPlannedReads();
        Undo(aborted);
    }
    if (isConnected) Publish(aborted);

    if (isAudited) {
        AddAuditEvent(aborted                       ? texts_.aborted
                      : result == Result::Succeeded ? texts_.finished
                                                    : texts_.failed);
        audit->EndTransaction();
    }
    return result;
}

CTransferService::Result CTransferService::Transfer(const Location& here,
                                                    const std::function<void()>& phases) {
    clock_.Sleep(kWaitAfterIdentification);
    const DataSetSelection selection(environment_.parameters);
    const CBaseException phaseError = HoldErrors(here, phases);
    if (phaseError.IsSet()) {
        LogFailure(phaseError);
        return stop_.stop_requested() ? Result::Aborted : Result::Failed;
    }
    if (stop_.stop_requested()) return Result::Aborted;
    // A device method or the status after the last command may have failed without an error.
    if (HasLostDevice()) {
        remarks_.Add(CTransferRemarks::Origin::Line, GetLanguageText(u"DEVICE_COMMUNICATION_ERROR"), {});
        return Result::Failed;
    }
    const bool isCompleted = LogErrors(u"", here, [&] {
        Complete();
        ReportProgress(100);
        if (isAllAccepted_) environment_.dtmStatus->SetDataSetState(DataSetState::AllDataLoaded);
    });
    return isCompleted && isAllAccepted_ ? Result::Succeeded : Result::Failed;
}

bool CTransferService::HasLostDevice() const {
    return connection_ && connection_->HasEnded();
}

// What the device says for itself is told in a box, as ever.
void CTransferService::TellRemarks(bool succeeded) const {
    if (succeeded && remarks_.IsEmpty()) return;
    std::u16string text = GetLanguageText(succeeded ? texts_.remarked : texts_.incomplete);
    if (!remarks_.IsEmpty()) text += u"\n" + remarks_.GetText(texts_.namedValues);
    if (remarks_.HasAnswer())
        CUserDialog(environment_.containerServices)
            .ShowDialog(succeeded ? MessageType::Information : MessageType::Stop,
                        GetLanguageText(texts_.progress), text, MessageButtons::Ok, DefaultButton::Ok);
    else
        environment_.notification->SignalError(text);
}

void CTransferService::ForgetPlannedReads() const {
    if (ICommunicationOptimizer* const optimizer = environment_.communication.GetObserver())
        optimizer->Clear();
}

void CTransferService::LogFailure(const CBaseException& error) const {
    LogError(u"", error);
}

void CTransferService::Publish(bool) {
    environment_.persistenceManager->Publish(true, false);
}

// Its phases

void CTransferService::ProcessParameterList(const Location& here, const std::vector<int32_t>& ids,
                                            size_t commandCount) {
    if (ids.empty()) return ReportProgress(50);
    ProcessEach(
        here, {ids.size(), 0, ids.size() + commandCount},
        [&](size_t index) { return TransferParameter(ids[index]); },
        [&](size_t index) {
            return text::Format(GetLanguageText(texts_.parameterFailed),
                                environment_.commonServices.GetLookup()->GetName(ids[index]), ids[index]);
        });
}

void CTransferService::ProcessCommandList(const Location& here,
                                          const std::vector<CCommandIdentifier>& commands,
                                          const CommandExecution& execute) {
    if (commands.empty()) return ReportProgress(99);
    auto& communication = dynamic_cast<ICommandBasedCommunication&>(environment_.communication);
    ProcessEach(
        here, {commands.size(), items_.size(), items_.size() + commands.size()},
        [&](size_t index) { return execute(communication, commands[index]); },
        [&](size_t index) {
            const CCommandIdentifier& command = commands[index];
            return text::Format(texts_.commandFailed, command.commandNumber, command.commandNumber,
                                command.transactionNumber);
        });
}

void CTransferService::ProcessEach(const Location& here, const Phase& phase,
                                   const std::function<bool(size_t)>& transfer,
                                   const std::function<std::u16string(size_t)>& describeFailure) {
    for (size_t index = 0; index < phase.count && !stop_.stop_requested(); ++index) {
        bool isAccepted = false;
        const CBaseException error = HoldErrors(here, [&] { isAccepted = transfer(index); });
        isAllAccepted_ &= isAccepted;
        if (error.IsSet()) {
            environment_.commonServices.GetLogger()->Log(Severity::Error, texts_.error,
                                                         describeFailure(index));
            throw error;
        }
        const double share = static_cast<double>(phase.done + index) / static_cast<double>(phase.total);
        ReportProgress(static_cast<uint16_t>(share * 100));
    }
}

// What the frame hears

void CTransferService::ReportProgress(uint16_t percent) const {
    environment_.notification->SignalProgress(GetLanguageText(texts_.progress), percent, percent != 100);
}

void CTransferService::ReportConnectedDeviceError() const {
    ReportProgress(100);
    const IIdentificationService* const identification = environment_.identificationService;
    environment_.notification->SignalError(
        GetLanguageText(u"ERROR_CONNECTED_DEVICE") +
        (identification ? u" " + identification->GetErrorText() : std::u16string()));
}

void CTransferService::AddAuditEvent(std::u16string_view text) const {
    CAuditTrailEvent event;
    event.InitFunctionEvent(text);
    environment_.auditTrailSink->AddEvent(event.GetXML(), false);
}
