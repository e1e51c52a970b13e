#include "core/DeviceWork.h"

#include <algorithm>

#include "DeviceModel/DeviceModel.h"
#include "DeviceModel/hart/Communication.h"
#include "DeviceModel/hart/TransferRemarks.h"
#include "DeviceModel/parameters/BinaryBuffer.h"
#include "DeviceModel/parameters/ParameterBase.h"
#include "DeviceModel/parameters/ParameterNames.h"
#include "DeviceModel/parameters/Parameters.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "DeviceModel/parameters/ValueWrapper.h"
#include "DeviceModel/services/IDocumentationService.h"
#include "DeviceModel/services/ITransferService.h"
#include "DeviceModel/services/IUIService.h"
#include "DeviceModel/services/OnlineConsistencyService.h"
#include "contracts/DtmServices.h"
#include "core/RequestQueue.h"
#include "fdt/HART/ConnectionScope.h"
#include "fdt/HART/HartAccessSynchron.h"
#include "fdt/dtm/DTMBaseImpl.h"
#include "fdt/dtm/UserDialog.h"
#include "foundation/Conversions.h"
#include "foundation/Guards.h"
#include "foundation/LanguageSupport.h"
#include "platform/text/Format.h"

IVirtualMemory& CDeviceWork::OnlineMemory() const {
    return *model_.GetParameters()->GetMemory(MemoryKind::Online);
}

IVirtualMemory& CDeviceWork::DataSet() const {
    return *model_.GetParameters()->GetMemory(MemoryKind::Offline);
}

// ---- transfers

struct CDeviceWork::Transfer {
    ControlNotification ended;
    std::u16string_view failed;  // what the user interfaces are told
    std::u16string_view lockRefusedKey;
    std::u16string_view failedKey;
    std::u16string_view progressKey;

    static const Transfer upload;
    static const Transfer download;
};

constexpr CDeviceWork::Transfer CDeviceWork::Transfer::upload = {
    ControlNotification::UploadEnded, u"Failed", u"LOCKING_DATASET_FAILED_UPLOAD_PARAMETERS_NOT_PERFORMED",
    u"UPLOAD_SERVICE_FAILED", u"UPLOAD_SERVICE_PROGRESS"};
constexpr CDeviceWork::Transfer CDeviceWork::Transfer::download = {
    ControlNotification::DownloadEnded, u"Error", u"LOCKING_DATASET_FAILED_DOWNLOAD_PARAMETERS_NOT_PERFORMED",
    u"DOWNLOAD_SERVICE_FAILED", u"DOWNLOAD_SERVICE_PROGRESS"};

template <class Perform, class Finished>
void CDeviceWork::Run(const Transfer& transfer, std::u16string_view invokeId, const Perform& perform,
                      const Finished& finished) {
    const Location here = u"CDeviceWork::Run";
    const auto tellControls = [&](std::u16string_view result) {
        frame_.GetUIManager().NotifyAllControls(transfer.ended, result);
    };
    const CDataSetLock lock(frame_.GetPersistenceManager());
    bool aborted = false, succeeded = false, hasRun = true;
    if (lock)
        hasRun = LogErrors(frame_.GetDeviceTag(), here, [&] {
            succeeded = perform(aborted);
            if (succeeded) OnTransferred(transfer);
        });
    if (access_.GetConnectionId() != 0) ForgetRefusal();  // whatever has come of the transfer
    EndSettingAside(succeeded);
    const std::u16string title = GetLanguageText(transfer.progressKey);
    if (aborted) {  // whoever cancelled it waits for no end
        frame_.SignalProgress(title, 100, false);
        return tellControls(u"Canceled");
    }
    if (!lock) frame_.SignalError(GetLanguageText(transfer.lockRefusedKey));
    if (!hasRun && !succeeded) frame_.SignalError(GetLanguageText(transfer.failedKey));
    frame_.SignalProgress(title, 100, false);
    // A data set that couldn't be published is none that the frame has.
    if (succeeded && LogErrors(frame_.GetDeviceTag(), here, [&] { (frame_.*finished)(invokeId, true); }))
        return tellControls(u"Success");
    (frame_.*finished)(invokeId, false);
    tellControls(transfer.failed);
}

void CDeviceWork::Upload(std::u16string_view invokeId) {
    IUploadService* const service = model_.GetUploadService();
    Run(
        Transfer::upload, invokeId,
        [&](bool& aborted) { return service && service->PerformUploadFromDevice(invokeId, aborted); },
        &CDTMBaseImpl::SignalUploadFinished);
}

void CDeviceWork::Download(std::u16string_view invokeId) {
    IDownloadService* const service = model_.GetDownloadService();
    Run(
        Transfer::download, invokeId,
        [&](bool& aborted) {
            const bool isWhole = service && service->PerformDownloadToDevice(invokeId, aborted);
            if (service && !isWhole) ForgetWhatWasSent(*service);
            return isWhole;
        },
        &CDTMBaseImpl::SignalDownloadFinished);
}

template <class Finished>
void CDeviceWork::TellNeverRan(const Transfer& transfer, std::u16string_view invokeId, bool wasTaken,
                               const Finished& finished) {
    EndSettingAside(false);
    const bool isCancelled = [&] {
        const std::scoped_lock hold(transfersLock_);
        const auto found = transfers_.find(invokeId);
        return found != transfers_.end() && found->second;
    }();
    frame_.GetUIManager().NotifyAllControls(transfer.ended, isCancelled ? u"Canceled" : transfer.failed);
    if (wasTaken && !isCancelled) (frame_.*finished)(invokeId, false);
}

void CDeviceWork::TellUploadFailed(std::u16string_view invokeId, bool wasTaken) {
    TellNeverRan(Transfer::upload, invokeId, wasTaken, &CDTMBaseImpl::SignalUploadFinished);
}

void CDeviceWork::TellDownloadFailed(std::u16string_view invokeId, bool wasTaken) {
    TellNeverRan(Transfer::download, invokeId, wasTaken, &CDTMBaseImpl::SignalDownloadFinished);
}

void CDeviceWork::ExpectTransfer(std::u16string_view invokeId) {
    const std::scoped_lock hold(transfersLock_);
    transfers_.insert_or_assign(std::u16string(invokeId), false);
}

void CDeviceWork::CancelTransfer(std::u16string_view invokeId) {
    {
        const std::scoped_lock hold(transfersLock_);
        const auto found = transfers_.find(invokeId);
        if (found != transfers_.end()) found->second = true;
    }
    for (ITransferService* const service :
         std::initializer_list<ITransferService*>{model_.GetUploadService(), model_.GetDownloadService()})
        if (service) service->Abort(invokeId);  // each knows its own
}

void CDeviceWork::ForgetTransfer(std::u16string_view invokeId) {
    const std::scoped_lock hold(transfersLock_);
    const auto found = transfers_.find(invokeId);
    if (found != transfers_.end()) transfers_.erase(found);
}

bool CDeviceWork::IsTransferring() {
    const std::scoped_lock hold(transfersLock_);
    return !transfers_.empty();
}

void CDeviceWork::OnTransferred(const Transfer& transfer) {
    OnActuatorKnown(model_.GetIdentificationService()->GetSerialNumber());
    AlignOnlineMemory(&transfer == &Transfer::upload);
}

// Until it has been read again, nobody knows which of them the device has.
void CDeviceWork::ForgetWhatWasSent(const IDownloadService& download) {
    const ValueScope scope(*model_.GetParameters());
    for (CPrimitiveParameter* const value : GetValues(OnlineMemory()))
        if (download.HasSent(value->GetId())) value->SetTimeStamp(0);
}

// Device and data set agree now, so the online values are known too. A download says nothing about those that
// it doesn't write.
void CDeviceWork::AlignOnlineMemory(bool isWholeDataSet) {
    const ValueScope scope(*model_.GetParameters());
    std::vector<CPrimitiveParameter*> transferred = GetValues(DataSet());
    std::erase_if(transferred, [&](const CPrimitiveParameter* value) {
        return value->GetValueWrapper()->IsMissing() ||
               !(isWholeDataSet || model_.GetDownloadService()->ContainsItem(value->GetId()));
    });
    OnlineMemory().GetBufferAdministration()->ChangeBeneathEdits([&] {
        for (const CPrimitiveParameter* const value : transferred) {
            CPrimitiveParameter& online = *OnlineMemory().GetPrimitiveParameter(value->GetId());
            online.GetValueWrapper()->SetRawData(value->GetRawData());
            online.SetTimeStamp(value->GetTimeStamp());
            online.SetValid(value->IsValid());
        }
        OnlineMemory().RunUpdaters(false);
    });
    IOnlineConsistencyService* const service = model_.GetOnlineConsistencyService();
    if (service && isWholeDataSet) service->SetConsistent();
}

// ---- edits of the data set that a transfer replaces

bool CDeviceWork::SetEditsAside(ITransferService& transfer) {
    CBinaryBuffer values;
    std::vector<int32_t> edits;
    {
        const ValueScope scope(*model_.GetParameters());
        values = *DataSet().GetBuffer(true);
        edits = DataSet().GetModifiedParameterIds();
    }
    if (!transfer.HandleUnappliedData()) return false;
    if (edits.empty()) return true;
    const ValueScope scope(*model_.GetParameters());
    setAside_ = std::move(edits);
    setAsideValues_ = values;
    wereEditsReplaced_ = true;
    return true;
}

bool CDeviceWork::WereEditsReplaced() {
    const ValueScope scope(*model_.GetParameters());
    return std::exchange(wereEditsReplaced_, false);
}

void CDeviceWork::EndSettingAside(bool areDropped) {
    if (!areDropped) {
        const std::scoped_lock hold(transfersLock_);
        if (transfers_.size() > 1) return;  // another one may still replace them
    }
    const ValueScope scope(*model_.GetParameters());
    const std::vector<int32_t> edits = std::exchange(setAside_, {});
    if (areDropped || edits.empty()) return;
    DataSet().GetBufferAdministration()->RestoreEdits(edits, setAsideValues_);
    wereEditsReplaced_ = false;
}

// ---- is it the device that the settings are for?

void CDeviceWork::ForgetDevice() {
    identity_ = Identity::Unknown;
    if (IOnlineConsistencyService* const service = model_.GetOnlineConsistencyService())
        service->SetInconsistent();
}

void CDeviceWork::OnConnectionEnded() {
    if (identity_ != Identity::Refused) ForgetDevice();
}

// The end of the connection may not have been told yet.
bool CDeviceWork::HasAcceptedDevice() {
    if (IsAccepted() && access_.GetConnectionId() != acceptedConnection_) ForgetDevice();
    return IsAccepted();
}

void CDeviceWork::ForgetRefusal() {
    Identity refused = Identity::Refused;
    identity_.compare_exchange_strong(refused, Identity::Unknown);
}

bool CDeviceWork::IsIdentityCheckNeeded() {
    ForgetRefusal();
    return !IsAccepted();
}

bool CDeviceWork::CheckDeviceIdentity(bool tellsUser) {
    CUIManager& controls = frame_.GetUIManager();
    controls.NotifyControl(ProgIds::OnlineUI, ControlNotification::IdentityCheckStarted, u"");
    IIdentificationService* const service = model_.GetIdentificationService();
    if (service && service->IsExpectedDeviceTypeConnected() &&
        (acceptedConnection_ = access_.GetConnectionId()) != 0) {
        OnActuatorKnown(service->GetSerialNumber());
        identity_ = Identity::Accepted;
        controls.NotifyControl(ProgIds::OnlineUI, ControlNotification::IdentityCheckEnded, u"1");
        return true;
    }
    identity_ = Identity::Refused;
    controls.NotifyControl(ProgIds::OnlineUI, ControlNotification::IdentityCheckEnded, u"2");
    CloseConnection();
    if (service && tellsUser && !queue_.IsShut())
        CUserDialog(&frame_).ShowDialog(MessageType::Stop,
                                        GetLanguageText(u"DTMCOREIMPL_DEVICE_IDENTITY_DLG_TITLE"),
                                        service->GetErrorText());
    return false;
}

void CDeviceWork::PrepareOnlineAccess() {
    if (!frame_.GetStateMachine().IsCommunicationAvailable()) return;
    if (!HasAcceptedDevice() && identity_ == Identity::Unknown) CheckDeviceIdentity();
    if (IUIService* const service = model_.GetUIService()) service->SetDescriptionOption(300);
    IOnlineConsistencyService* const service = model_.GetOnlineConsistencyService();
    if (!service || !IsAccepted() || service->IsConsistent() || incompleteConnection_ == acceptedConnection_)
        return;
    if (!service->CreateConsistentOnlineDataSet()) incompleteConnection_ = acceptedConnection_.load();
    CompareWithDataSet();
}

// Somebody may have changed the device at the valve, or not have saved what was downloaded.
void CDeviceWork::CompareWithDataSet() {
    const bool isForDevice = frame_.GetDataSetState() != DataSetState::Default;
    if (isForDevice && model_.GetDownloadService()->DoesDeviceDiffer()) frame_.SetIsModifiedInDevice(true);
}

void CDeviceWork::ReadAllOnline() {
    incompleteConnection_ = 0;
    PrepareOnlineAccess();
}

void CDeviceWork::CloseConnection() {
    const CBaseException error = HoldErrors(u"CDeviceWork::CloseConnection", [&] {
        if (access_.IsConnected()) access_.Disconnect();
    });
    // Without a connection it would end the connect of another DTM on the same channel.
    if (error.IsSet() && access_.GetConnectionId() != 0) access_.Abort();
}

// ---- single values and commands

template <class Work>
void CDeviceWork::DoOnline(const Location& caller, const Work& work) {
    PrepareOnlineAccess();
    if (!HasAcceptedDevice() || !model_.GetCommunicationService()) return;
    const CConnectionScope device(&access_, acceptedConnection_);
    // Whoever has to know why it didn't work was told by the communication.
    static_cast<void>(HoldErrors(caller, [&] { work(*model_.GetCommunicationService()); }));
}

void CDeviceWork::ReadParameter(int32_t id) {
    DoOnline(u"CDeviceWork::ReadParameter", [&](ICommunication& communication) {
        communication.HandleCommunicationRequest({CCommunicationRequest::Kind::Read, id});
        CompareWithDataSet();
    });
}

void CDeviceWork::ReadSilently(int32_t id) {
    if (access_.IsConnected()) PrepareOnlineAccess();  // a procedure may have made the connection
    if (!HasAcceptedDevice()) return;
    const CConnectionScope device(&access_, acceptedConnection_);
    ICommunication& communication = *model_.GetCommunicationService();
    CTransferRemarks unheard;
    communication.SetRemarks(&unheard);
    static_cast<void>(HoldErrors(u"CDeviceWork::ReadSilently", [&] { communication.ReadParameter(id); }));
    communication.SetRemarks(nullptr);
}

void CDeviceWork::WriteParameter(int32_t id) {
    DoOnline(u"CDeviceWork::WriteParameter", [&](ICommunication& communication) {
        if (communication.HandleCommunicationRequest({CCommunicationRequest::Kind::Write, id}))
            frame_.SetDataSetState(DataSetState::ValidModified);
    });
}

void CDeviceWork::ExecuteCommand(std::u16string_view command) {
    DoOnline(u"CDeviceWork::ExecuteCommand", [&](ICommunication& communication) {
        communication.HandleCommunicationRequest(
            {CCommunicationRequest::Kind::Command, std::u16string(command)});
    });
}

// ---- device methods that belong to an edit

template <class Action>
void CDeviceWork::ExecuteEditAction(const Action& action, std::u16string_view disconnectedKey) {
    if (!frame_.GetStateMachine().IsCommunicationAvailable()) return;
    if (model_.GetIdentificationService()->IsExpectedDeviceTypeConnected())
        action(*model_.GetUIService());
    else
        frame_.SignalError(GetLanguageText(disconnectedKey));
}

void CDeviceWork::ExecutePreEditAction(MemoryKind memoryKind, std::u16string_view listOfControls) {
    ExecuteEditAction([&](IUIService& service) { service.ExecutePreEditActions(memoryKind, listOfControls); },
                      u"PREEDIT_ACTION_DEVICE_DISCONNECT");
}

void CDeviceWork::ExecutePostEditAction(MemoryKind memoryKind, int32_t parameterId) {
    ExecuteEditAction([&](IUIService& service) { service.ExecutePostEditAction(memoryKind, parameterId); },
                      u"POSTEDIT_ACTION_DEVICE_DISCONNECT");
}

// ---- what the user has changed online

void CDeviceWork::OnActuatorKnown(uint32_t serialNumber) {
    const ValueScope scope(*model_.GetParameters());
    if (actuator_ && actuator_ != serialNumber) ForgetFormerActuator();
    actuator_ = serialNumber;
    for (auto* const edits : {&enteredFor_, &appliedFor_})
        for (auto& [id, actuator] : *edits)
            if (!actuator) actuator = serialNumber;
}

// What it has told says nothing about the one that is there now.
void CDeviceWork::ForgetFormerActuator() {
    for (CPrimitiveParameter* const value : GetValues(OnlineMemory())) {
        if (!value->IsCommunicated() || value->IsComputed()) continue;
        value->SetTimeStamp(0);
        value->SetValid(false);
    }
    OnlineMemory().GetBufferAdministration()->UpdateBeneathEdits(false);
}

std::u16string CDeviceWork::EnterOnline(int32_t parameterId, std::u16string_view value) {
    const ValueScope scope(*model_.GetParameters());
    std::erase_if(enteredFor_, [this](const auto& entry) {
        return OnlineMemory().GetPrimitiveParameter(entry.first)->GetValueWrapper()->EqualsWorkingCopy();
    });
    const CBinaryBuffer before = *OnlineMemory().GetBuffer(true);
    const std::u16string error =
        model_.GetUIService()->SetEngineeringValue(MemoryKind::Online, parameterId, value);
    if (!error.empty()) return error;
    KeepEntryOverUnknownValue(*OnlineMemory().GetPrimitiveParameter(parameterId), before);
    enteredFor_[parameterId] = actuator_;
    for (const int32_t id : OnlineMemory().GetModifiedParameterIds())
        enteredFor_.try_emplace(id, actuator_);  // what updaters have made of the entry
    return {};
}

// The answer to a change got lost, and the user types what the actuator had before. It may have the change by
// now, so that one takes the place of the value, and the entry still differs from it.
void CDeviceWork::KeepEntryOverUnknownValue(const CPrimitiveParameter& parameter,
                                            const CBinaryBuffer& before) {
    CValueWrapper& value = *parameter.GetValueWrapper();
    if (parameter.IsValid() || !value.EqualsWorkingCopy()) return;
    const CBinaryBuffer entered = *OnlineMemory().GetBuffer(true);
    value.CopyToWorking(before);
    value.CopyWorkingToMain();
    value.CopyToWorking(entered);
}

void CDeviceWork::DiscardOnlineEdits() {
    const ValueScope scope(*model_.GetParameters());
    OnlineMemory().GetBufferAdministration()->DiscardWorkingCopy();
    std::vector<int32_t> applied;
    for (const auto& [id, actuator] : appliedFor_)
        applied.push_back(id);
    OnlineMemory().GetBufferAdministration()->RestoreEdits(applied, appliedValues_);
}

// Those that the user doesn't see follow from others. They aren't written.
void CDeviceWork::TakeOnlineEdits() {
    const ValueScope scope(*model_.GetParameters());
    ++appliesThatWait_;
    appliedValues_ = *OnlineMemory().GetBuffer(true);
    for (const int32_t id : OnlineMemory().GetModifiedParameterIds()) {
        const CPrimitiveParameter* const value = OnlineMemory().GetPrimitiveParameter(id);
        if (value->IsVisible())
            appliedFor_.insert_or_assign(id, enteredFor_.contains(id) ? enteredFor_.at(id) : actuator_);
        else
            value->GetValueWrapper()->CopyWorkingToMain();
    }
}

void CDeviceWork::LeaveOnlineEdits() {
    const ValueScope scope(*model_.GetParameters());
    if (--appliesThatWait_ == 0) appliedFor_.clear();
}

void CDeviceWork::ApplyModifedOnlineParameters() {
    if (!HasUserLeft() && !frame_.GetStateMachine().IsCommunicationAvailable())
        CUserDialog(&frame_).ShowDialog(MessageType::Information, GetLanguageText(u"ONLINEUI_MSGBOX_TITLE"),
                                        GetLanguageText(u"CHANGES_NEED_CONNECTION"));
    else if (HasUserLeft() || HasAcceptedDevice() || CheckDeviceIdentity())
        WriteAppliedEdits();
    LeaveOnlineEdits();
}

// One that the device doesn't take is passed over.
void CDeviceWork::WriteAppliedEdits() {
    CUIManager& controls = frame_.GetUIManager();
    const auto tell = [&](ControlNotification kind, size_t number) {
        controls.NotifyAllControls(kind, CConversions::to_string(static_cast<uint32_t>(number)));
    };
    const std::vector<CPrimitiveParameter*> edits = GetAppliedEdits();
    tell(ControlNotification::WritingStarted, edits.size());
    std::vector<CPrimitiveParameter*> othersEdits;
    CTransferRemarks remarks;
    bool areAllWritten = true;
    for (size_t i = 0; i < edits.size(); ++i) {
        if (!HasAcceptedDevice() && !CheckDeviceIdentity(!HasUserLeft())) {
            areAllWritten = false;
            if (HasUserLeft())  // else the check has told why
                remarks.Add(CTransferRemarks::Origin::Line, model_.GetIdentificationService()->GetErrorText(),
                            {edits.begin() + static_cast<ptrdiff_t>(i), edits.end()});
            break;
        }
        if (IsForAnotherActuator(*edits[i]))
            othersEdits.push_back(edits[i]);
        else if (WriteAppliedEdit(*edits[i], remarks))
            tell(ControlNotification::ParameterWritten, i + 1);
        else
            areAllWritten = false;
    }
    TellRemarks(remarks, areAllWritten);
    if (!othersEdits.empty())
        CUserDialog(&frame_).ShowDialog(
            MessageType::Stop, GetLanguageText(u"DTMCOREIMPL_DEVICE_IDENTITY_DLG_TITLE"),
            text::Format(GetLanguageText(u"EDITS_FOR_ANOTHER_ACTUATOR"), NameParameters(othersEdits)));
}

// Whoever applies and leaves at once sees neither marks nor messages any more.
bool CDeviceWork::HasUserLeft() const {
    constexpr int32_t kAnyFunction = -1;
    return queue_.IsShut() || !frame_.GetUIManager().IsControlRegistered(ProgIds::OnlineUI, kAnyFunction);
}

void CDeviceWork::TellRemarks(const CTransferRemarks& remarks, bool areAllWritten) {
    if (remarks.IsEmpty()) return;
    const bool hasLeft = HasUserLeft();
    std::u16string text = remarks.GetText(UINT32_MAX);
    if (!areAllWritten)
        text += u"\n" + GetLanguageText(hasLeft ? u"CHANGES_MAYBE_LOST" : u"CHANGES_STILL_MARKED");
    if (!remarks.HasAnswer() && !hasLeft) return frame_.SignalError(text);
    CUserDialog(&frame_).ShowDialog(
        areAllWritten ? MessageType::Information : MessageType::Stop,
        GetLanguageText(remarks.HasAnswer() ? u"RESPONSE_CODE" : u"ONLINEUI_MSGBOX_TITLE"), text);
}

std::vector<CPrimitiveParameter*> CDeviceWork::GetAppliedEdits() const {
    const ValueScope scope(*model_.GetParameters());
    std::vector<CPrimitiveParameter*> edits;
    for (const auto& [id, actuator] : appliedFor_)
        edits.push_back(OnlineMemory().GetPrimitiveParameter(id));
    return edits;
}

bool CDeviceWork::IsForAnotherActuator(const CPrimitiveParameter& edit) const {
    const ValueScope scope(*model_.GetParameters());
    const auto entry = appliedFor_.find(edit.GetId());
    return entry != appliedFor_.end() && entry->second && entry->second != actuator_;
}

// It is the online value while it is being written. What has been entered since it was applied stays over it.
bool CDeviceWork::WriteAppliedEdit(CPrimitiveParameter& edit, CTransferRemarks& remarks) {
    const CConnectionScope device(&access_, acceptedConnection_);
    CValueWrapper& value = *edit.GetValueWrapper();
    std::vector<uint8_t> before;
    ValueOrigin originBefore{};
    std::vector<CPrimitiveParameter*> known = GetValues(OnlineMemory());
    {
        const ValueScope scope(*model_.GetParameters());
        before.assign(value.GetRawData().begin(), value.GetRawData().end());
        originBefore = edit.GetValueOrigin();
        std::erase_if(known, [](const CPrimitiveParameter* one) { return !one->IsValid(); });
        const CBinaryBuffer entered = *OnlineMemory().GetBuffer(true);
        value.CopyToWorking(appliedValues_);
        value.CopyWorkingToMain();
        value.CopyToWorking(entered);
        appliedFor_.erase(edit.GetId());
    }
    bool isWritten = false;
    ICommunication& communication = *model_.GetCommunicationService();
    CTransferRemarks own;  // also on what else the exchange carries
    communication.SetRemarks(&own);
    const CBaseException error = HoldErrors(u"CDeviceWork::WriteAppliedEdit", [&] {
        isWritten = communication.WriteParameter(edit.GetId(), false);
    });
    communication.SetRemarks(nullptr);
    const auto isMeant = [&edit](int32_t id) { return id == edit.GetId(); };
    remarks.Add(own, isMeant);
    if (isWritten) return true;
    if (!own.IsAbout(isMeant))
        remarks.Add(CTransferRemarks::Origin::Line, GetLanguageText(u"CHANGE_NOT_WRITTEN"), {&edit});
    const ValueScope scope(*model_.GetParameters());
    const CBinaryBuffer entered = *OnlineMemory().GetBuffer(true);
    value.SetRawData(before);
    value.CopyToWorking(entered);
    edit.SetValueOrigin(device.HasEnded() ? ValueOrigin::Unknown : originBefore);
    if (error.IsSet())
        edit.SetTimeStamp(0);  // only the answer may have been lost: nobody knows what it has
    else
        StayKnown(known);  // a refusal has changed nothing that goes along
    OnlineMemory().Notify(ControlNotification::AttributeChanged, edit.GetId());
    return false;
}

void CDeviceWork::StayKnown(const std::vector<CPrimitiveParameter*>& values) {
    for (CPrimitiveParameter* const value : values) {
        if (value->IsValid()) continue;
        value->SetValid(true);
        OnlineMemory().Notify(ControlNotification::AttributeChanged, value->GetId());
    }
}

// ---- printing

std::u16string CDeviceWork::Print(std::u16string_view functionCall) {
    IDocumentationService* const service = model_.GetDocumentationService();
    if (!service) return {};
    const bool isOnline = frame_.GetFunctionManager().GetFunctionId(functionCall) == 3;
    if (isOnline) {
        ForgetRefusal();  // the line may be back, or the right actuator
        PrepareOnlineAccess();
    }
    std::u16string documentation =
        service->GetDocumentationForFunctionCall(functionCall, isOnline && IsAccepted());
    if (isOnline) CompareWithDataSet();
    return documentation;
}
