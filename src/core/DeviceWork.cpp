/*
 * Does the work that needs the device: takes over transferred values, reads and writes single
 * parameters, writes the edits that the user applies, and prints. Whether the device may be used
 * hangs on identity_, which is Unknown, Accepted or Refused, and on acceptedConnection_, the
 * connection for which an acceptance holds. CheckDeviceIdentity sets both, and HasAcceptedDevice
 * drops an acceptance whose connection has gone, so it is asked again before work goes on. The
 * serial number in actuator_ outlives the connection; when it changes, pending edits and the
 * values of the former actuator are given up. Errors of single reads, writes and commands are held
 * here and don't reach the caller.
 */
#include "core/DeviceWork.h"

#include <algorithm>
#include <utility>

#include "DeviceModel/DeviceModel.h"
#include "DeviceModel/hart/Communication.h"
#include "DeviceModel/hart/ExchangeReport.h"
#include "DeviceModel/hart/TransferRemarks.h"
#include "DeviceModel/parameters/BinaryBuffer.h"
#include "DeviceModel/parameters/ParameterBase.h"
#include "DeviceModel/parameters/Parameters.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "DeviceModel/parameters/ValueWrapper.h"
#include "DeviceModel/services/IDocumentationService.h"
#include "DeviceModel/services/ITransferService.h"
#include "DeviceModel/services/IUIService.h"
#include "DeviceModel/services/OnlineConsistencyService.h"
#include "contracts/DtmServices.h"
#include "core/OnlineEdits.h"
#include "core/RequestQueue.h"
#include "fdt/HART/ConnectionScope.h"
#include "fdt/HART/HartAccessSynchron.h"
#include "fdt/dtm/DTMBaseImpl.h"
#include "fdt/dtm/UserDialog.h"
#include "foundation/Conversions.h"
#include "foundation/Guards.h"
#include "foundation/LanguageSupport.h"

IVirtualMemory& CDeviceWork::OnlineMemory() const {
    return *model_.GetParameters()->GetMemory(MemoryKind::Online);
}

// ---- transfers

bool CDeviceWork::CheckActuator() {
    // An acceptance that still holds costs no exchange. Otherwise the check runs without its
    // message box, so the caller has to tell the user about a refusal.
    return HasAcceptedDevice() || CheckDeviceIdentity(false);
}

// Until it has been read again, nobody knows which of them the device has.
void CDeviceWork::ForgetWhatWasSent() {
    // Only the time stamp goes. Value and validity stay as they are, unlike in
    // ForgetFormerActuator, which clears the validity too.
    const ValueScope scope(*model_.GetParameters());
    for (CPrimitiveParameter* const value : GetValues(OnlineMemory()))
        if (model_.GetDownloadService()->HasSent(value->GetId())) value->SetTimeStamp(0);
}

// Device and data set agree now, so the online values are known too. A download says nothing about those that
// it doesn't write.
void CDeviceWork::AlignOnlineValues(bool isWholeDataSet) {
    // Has to come before the values are taken over: if the actuator is another one, this
    // invalidates the online values of the former, and in the reverse order it would wipe out what
    // has just been transferred.
    const std::u16string givenUp = OnActuatorKnown(model_.GetIdentificationService()->GetSerialNumber());
    TakeTransferredValues(isWholeDataSet);
    IOnlineConsistencyService* const service = model_.GetOnlineConsistencyService();
    // A remark on the transfer may have been open for long.
    if (service && isWholeDataSet && HasAcceptedDevice()) service->SetConsistent();
    // Last, because the box stays open until somebody answers it, and by then values and
    // consistency are settled.
    TellGivenUp(givenUp);
}

// Copies raw value, time stamp and validity from the offline to the online memory, so that the
// online side shows what the transfer has left in the device without reading it again.
void CDeviceWork::TakeTransferredValues(bool isWholeDataSet) {
    const ValueScope scope(*model_.GetParameters());
    std::vector<CPrimitiveParameter*> transferred =
        GetValues(*model_.GetParameters()->GetMemory(MemoryKind::Offline));
    // Missing values are never taken over. After a partial transfer, only those that the download
    // service contains remain; with isWholeDataSet that question isn't asked.
    std::erase_if(transferred, [&](const CPrimitiveParameter* value) {
        return value->GetValueWrapper()->IsMissing() ||
               !(isWholeDataSet || model_.GetDownloadService()->ContainsItem(value->GetId()));
    });
    OnlineMemory().GetBufferAdministration()->ChangeBeneathEdits([&] {
        for (const CPrimitiveParameter* const value : transferred) {
            // Relies on each id in the list being known to the online memory as well.
            CPrimitiveParameter& online = *OnlineMemory().GetPrimitiveParameter(value->GetId());
            online.GetValueWrapper()->SetRawData(value->GetRawData());
            online.SetTimeStamp(value->GetTimeStamp());
            online.SetValid(value->IsValid());
        }
        // Runs once, after the last value is in, so that the updaters don't work on a mixture of
        // old and new values.
        OnlineMemory().RunUpdaters(false);
    });
}

// ---- is it the device that the settings are for?

void CDeviceWork::ForgetDevice() {
    // actuator_ stays, as OnActuatorKnown needs it to notice that another device answers on the
    // next connection.
    identity_ = Identity::Unknown;
    if (IOnlineConsistencyService* const service = model_.GetOnlineConsistencyService())
        service->SetInconsistent();
}

void CDeviceWork::OnConnectionEnded() {
    // A refusal outlives its connection, because CheckDeviceIdentity itself closes the connection
    // after refusing. If it became Unknown here, the next PrepareOnlineAccess would connect to the
    // same wrong device and check it again.
    if (identity_ != Identity::Refused) ForgetDevice();
}

// The end of the connection may not have been told yet.
bool CDeviceWork::HasAcceptedDevice() {
    // More than a query: if the device was accepted on connection 5 and the id is now 6 or 0, this
    // resets the identity and marks the online data as inconsistent.
    if (IsAccepted() && access_.GetConnectionId() != acceptedConnection_) ForgetDevice();
    return IsAccepted();
}

void CDeviceWork::ForgetRefusal() {
    // Exchanged in one step, so that an Accepted set by another thread in the meantime isn't
    // overwritten.
    Identity refused = Identity::Refused;
    identity_.compare_exchange_strong(refused, Identity::Unknown);
}

bool CDeviceWork::IsIdentityCheckNeeded() {
    // Asking has an effect: a former refusal is dropped, so the next PrepareOnlineAccess checks
    // the device again.
    ForgetRefusal();
    return !IsAccepted();
}

bool CDeviceWork::CheckDeviceIdentity(bool tellsUser) {
    CUIManager& controls = frame_.GetUIManager();
    controls.NotifyControl(ProgIds::OnlineUI, ControlNotification::IdentityCheckStarted, u"");
    IIdentificationService* const service = model_.GetIdentificationService();
    // The id is taken only after the type has been confirmed. An id of 0 means that there is no
    // connection, which counts as a refusal.
    if (service && service->IsExpectedDeviceTypeConnected() &&
        (acceptedConnection_ = access_.GetConnectionId()) != 0) {
        const std::u16string givenUp = OnActuatorKnown(service->GetSerialNumber());
        // Set after acceptedConnection_, since HasAcceptedDevice compares the connection as soon
        // as it sees Accepted.
        identity_ = Identity::Accepted;
        controls.NotifyControl(ProgIds::OnlineUI, ControlNotification::IdentityCheckEnded, u"1");
        // If the connection has changed while the box was open, the check starts over. actuator_
        // already holds the new serial number then, so the same actuator gives up nothing a second
        // time and the recursion ends.
        TellGivenUp(givenUp);
        // The box may have been open for long.
        return givenUp.empty() || HasAcceptedDevice() || CheckDeviceIdentity(tellsUser);
    }
    // Before the connection is closed, so that OnConnectionEnded finds the refusal and leaves it
    // in place.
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
    // Only Unknown leads to a check. After a refusal nothing is asked until ForgetRefusal has run,
    // otherwise each single read would connect anew and might open the message box again.
    if (!HasAcceptedDevice() && identity_ == Identity::Unknown) CheckDeviceIdentity();
    if (IUIService* const service = model_.GetUIService()) service->SetDescriptionOption(300);
    IOnlineConsistencyService* const service = model_.GetOnlineConsistencyService();
    // The complete reading is tried once per connection. If it fails on connection 7,
    // incompleteConnection_ becomes 7 and later calls return here, until there is another
    // connection or ReadAllOnline resets it.
    if (!service || !HasAcceptedDevice() || service->IsConsistent() ||
        incompleteConnection_ == acceptedConnection_)
        return;
    if (!service->CreateConsistentOnlineDataSet()) incompleteConnection_ = acceptedConnection_.load();
    CompareWithDataSet();
}

// Somebody may have changed the device at the valve, or not have saved what was downloaded.
void CDeviceWork::CompareWithDataSet() {
    const bool isForDevice = frame_.GetDataSetState() != DataSetState::Default;
    // Sets the mark but never clears it: finding no difference leaves an earlier mark as it is.
    if (isForDevice && model_.GetDownloadService()->DoesDeviceDiffer()) frame_.SetIsModifiedInDevice(true);
}

// A transfer may have brought them since they were asked for.
void CDeviceWork::ReadAllOnline() {
    // Allows another attempt on the same connection. 0 matches no accepted connection, as
    // CheckDeviceIdentity doesn't accept a device without an id.
    incompleteConnection_ = 0;
    const IOnlineConsistencyService* const service = model_.GetOnlineConsistencyService();
    // PrepareOnlineAccess returns early when the data is consistent already, so the controls that
    // wait for the end have to be told here.
    if (service && HasAcceptedDevice() && service->IsConsistent())
        frame_.GetUIManager().NotifyAllControls(ControlNotification::ConsistencyEnded, u"success");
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
    // May connect and read the whole data set before the work itself begins. Without an accepted
    // device the work is left out, and the caller gets no sign of it.
    PrepareOnlineAccess();
    if (!HasAcceptedDevice() || !model_.GetCommunicationService()) return;
    const CConnectionScope device(&access_, acceptedConnection_);
    // Whoever has to know why it didn't work was told by the communication.
    static_cast<void>(HoldErrors(caller, [&] { work(*model_.GetCommunicationService()); }));
}

void CDeviceWork::ReadParameter(int32_t id) {
    DoOnline(u"CDeviceWork::ReadParameter", [&](ICommunication& communication) {
        communication.HandleCommunicationRequest({CCommunicationRequest::Kind::Read, id});
        // Skipped if the request throws, as DoOnline holds the error outside of this function.
        CompareWithDataSet();
    });
}

void CDeviceWork::ReadSilently(int32_t id) {
    // Doesn't make a connection for its own sake: without one, there is no identity check, and the
    // read is left out unless a device is still accepted.
    if (access_.IsConnected()) PrepareOnlineAccess();  // a procedure may have made the connection
    if (!HasAcceptedDevice()) return;
    const CConnectionScope device(&access_, acceptedConnection_);
    ICommunication& communication = *model_.GetCommunicationService();
    // Collects the remarks on this exchange and is then dropped, so that they reach nobody.
    CTransferRemarks unheard;
    const CExchangeReport::Collecting collecting(communication.GetReport(), unheard);
    static_cast<void>(HoldErrors(u"CDeviceWork::ReadSilently", [&] { communication.ReadParameter(id); }));
}

void CDeviceWork::WriteParameter(int32_t id) {
    DoOnline(u"CDeviceWork::WriteParameter", [&](ICommunication& communication) {
        // The data set counts as modified only if the request reports success.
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
    // Asks for the device type directly instead of relying on HasAcceptedDevice, and leaves
    // identity_ as it is.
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

std::u16string CDeviceWork::OnActuatorKnown(uint32_t serialNumber) {
    // The first serial number has no former one, so nothing is lost. With 1001, 1001 and then
    // 1002, the first two calls return an empty text, and the third gives up the edits and forgets
    // the values of 1001. The text is returned rather than shown, so that callers can bring their
    // own state in order before a box opens.
    const std::optional<uint32_t> former = std::exchange(actuator_, serialNumber);
    if (!former || former == serialNumber) return {};
    std::u16string givenUp = edits_.GiveUp();
    ForgetFormerActuator();
    return givenUp;
}

void CDeviceWork::TellGivenUp(const std::u16string& edits) {
    if (edits.empty()) return;
    const std::u16string text = GetLanguageText(u"EDITS_FOR_ANOTHER_ACTUATOR") + u"\n" + edits;
    const MessageResult answer = CUserDialog(&frame_).ShowDialog(
        MessageType::Stop, GetLanguageText(u"DTMCOREIMPL_DEVICE_IDENTITY_DLG_TITLE"), text,
        MessageButtons::Ok, DefaultButton::Ok);
    if (answer == MessageResult::NoButton) frame_.SignalError(text);  // nobody has seen it
}

// What it has told says nothing about the one that is there now.
void CDeviceWork::ForgetFormerActuator() {
    const ValueScope scope(*model_.GetParameters());
    for (CPrimitiveParameter* const value : GetValues(OnlineMemory())) {
        // Values that don't come from the device, and computed ones, aren't touched in this loop.
        if (!value->IsCommunicated() || value->IsComputed()) continue;
        value->SetTimeStamp(0);
        value->SetValid(false);
    }
    OnlineMemory().GetBufferAdministration()->UpdateBeneathEdits(false);
}

void CDeviceWork::ApplyModifedOnlineParameters() {
    // If the user has left, neither this message nor the check below is used: WriteAppliedEdits
    // then checks the device itself and puts the reason for a failure into its remarks. If the
    // check below gives up the edits because of another actuator, WriteAppliedEdits finds an empty
    // list and only tells that 0 values are to be written.
    if (!HasUserLeft() && !frame_.GetStateMachine().IsCommunicationAvailable())
        CUserDialog(&frame_).ShowDialog(MessageType::Information, GetLanguageText(u"ONLINEUI_MSGBOX_TITLE"),
                                        GetLanguageText(u"CHANGES_NEED_CONNECTION"));
    else if (HasUserLeft() || HasAcceptedDevice() || CheckDeviceIdentity())
        WriteAppliedEdits();
}

// One that the device doesn't take is passed over. When another device answers, all are given up: what is
// left there are the former one's values.
void CDeviceWork::WriteAppliedEdits() {
    CUIManager& controls = frame_.GetUIManager();
    const auto tell = [&](ControlNotification kind, size_t number) {
        controls.NotifyAllControls(kind, CConversions::to_string(static_cast<uint32_t>(number)));
    };
    // A list of its own, as edits_ may be emptied while the loop runs.
    const std::vector<CPrimitiveParameter*> edits = edits_.Get();
    tell(ControlNotification::WritingStarted, edits.size());
    CTransferRemarks remarks;
    bool areAllWritten = true;
    for (size_t i = 0; i < edits.size(); ++i) {
        // Asked before each edit, because the connection may have gone during the one before.
        if (!HasAcceptedDevice() && !CheckDeviceIdentity(!HasUserLeft())) {
            areAllWritten = false;
            // Names the current edit and those after it: if the check fails at i = 2 of five
            // edits, the last three are listed.
            if (HasUserLeft())  // else the check has told why
                remarks.Add(CTransferRemarks::Origin::Line, model_.GetIdentificationService()->GetErrorText(),
                            {edits.begin() + static_cast<ptrdiff_t>(i), edits.end()});
            break;
        }
        // The check above may have met another actuator and given up the edits. The pointers in
        // the list must not be written then, as they stand for values of the former one.
        if (edits_.Get().empty()) break;
        // The number told is the position in the list, not a count of successes. If the second of
        // three edits is refused, the controls hear 1 and 3.
        if (WriteAppliedEdit(*edits[i], remarks))
            tell(ControlNotification::ParameterWritten, i + 1);
        else
            areAllWritten = false;
    }
    TellRemarks(remarks, areAllWritten);
}

// Whoever applies and leaves at once sees neither marks nor messages any more.
bool CDeviceWork::HasUserLeft() const {
    constexpr int32_t kAnyFunction = -1;
    return queue_.IsShut() || !frame_.GetUIManager().IsControlRegistered(ProgIds::OnlineUI, kAnyFunction);
}

void CDeviceWork::TellRemarks(const CTransferRemarks& remarks, bool areAllWritten) {
    // Can be empty although not everything was written, namely when the identity check has already
    // told the user why.
    if (remarks.IsEmpty()) return;
    const bool hasLeft = HasUserLeft();
    const bool areMarked = !hasLeft && !edits_.Get().empty();
    std::u16string text = remarks.GetText(UINT32_MAX);
    if (!areAllWritten)
        text += u"\n" + GetLanguageText(areMarked ? u"CHANGES_STILL_MARKED" : u"CHANGES_MAYBE_LOST");
    // Without an answer from the device, the text goes to the frame as an error. A box is used if
    // the device has answered, or if the user interface has gone.
    if (!remarks.HasAnswer() && !hasLeft) return frame_.SignalError(text);
    CUserDialog(&frame_).ShowDialog(
        areAllWritten ? MessageType::Information : MessageType::Stop,
        GetLanguageText(remarks.HasAnswer() ? u"RESPONSE_CODE" : u"ONLINEUI_MSGBOX_TITLE"), text);
}

// It is the online value while it is being written.
bool CDeviceWork::WriteAppliedEdit(CPrimitiveParameter& edit, CTransferRemarks& remarks) {
    const CConnectionScope device(&access_, acceptedConnection_);
    // Narrowed down below to those valid before the write, so that StayKnown revives just these
    // and none that was unknown anyway.
    std::vector<CPrimitiveParameter*> known = GetValues(OnlineMemory());
    CValueWrapper& value = *edit.GetValueWrapper();
    CBinaryBuffer former, entered;
    ValueOrigin formerOrigin{};
    {
        const ValueScope scope(*model_.GetParameters());
        std::erase_if(known, [](const CPrimitiveParameter* one) { return !one->IsValid(); });
        // Both buffers are kept before the entered value moves into the main one. If the online
        // value is 20 and the user entered 25, the main value is 25 during the write; after a
        // failure it is 20 again, while 25 stays in the working buffer as a pending edit. The
        // scope ends before the exchange, so it isn't held while the device is waited for.
        former = *OnlineMemory().GetBuffer(false);
        entered = *OnlineMemory().GetBuffer(true);
        formerOrigin = edit.GetValueOrigin();
        value.CopyWorkingToMain();
    }
    bool isWritten = false;
    ICommunication& communication = *model_.GetCommunicationService();
    CTransferRemarks own;  // also on what else the exchange carries
    const CBaseException error = HoldErrors(u"CDeviceWork::WriteAppliedEdit", [&] {
        const CExchangeReport::Collecting collecting(communication.GetReport(), own);
        isWritten = communication.WriteParameter(edit.GetId(), false);
    });
    const auto isMeant = [&edit](int32_t id) { return id == edit.GetId(); };
    // After a success, only remarks on this edit are of interest. After a failure the others stay
    // too, as they may explain it.
    if (isWritten) own.KeepAbout(isMeant);
    remarks.Add(own, isMeant);
    if (isWritten) return true;
    // Makes sure that a failed edit is named in the remarks, even if the exchange itself said
    // nothing about it.
    if (!own.IsAbout(isMeant))
        remarks.Add(CTransferRemarks::Origin::Line, GetLanguageText(u"CHANGE_NOT_WRITTEN"), {&edit});
    const ValueScope scope(*model_.GetParameters());
    value.CopyToMain(former);
    value.CopyToWorking(entered);
    // If the connection ended during the write, the former origin can't be vouched for any more.
    edit.SetValueOrigin(device.HasEnded() ? ValueOrigin::Unknown : formerOrigin);
    if (error.IsSet())
        edit.SetTimeStamp(0);  // only the answer may have been lost: nobody knows what it has
    else
        StayKnown(known);  // a refusal has changed nothing that goes along
    OnlineMemory().Notify(ControlNotification::AttributeChanged, edit.GetId());
    return false;
}

void CDeviceWork::StayKnown(const std::vector<CPrimitiveParameter*>& values) {
    // Called inside the ValueScope of WriteAppliedEdit. Only values that have lost their validity
    // since the list was made are set and notified.
    for (CPrimitiveParameter* const value : values) {
        if (value->IsValid()) continue;
        value->SetValid(true);
        OnlineMemory().Notify(ControlNotification::AttributeChanged, value->GetId());
    }
}

// ---- printing

std::u16string CDeviceWork::Print(std::u16string_view functionCall) {
    IDocumentationService* const service = model_.GetDocumentationService();
    // An empty text is a regular result here, not an error.
    if (!service) return {};
    const bool isOnline = frame_.GetFunctionManager().GetFunctionId(functionCall) == 3;
    if (isOnline) {
        ForgetRefusal();  // the line may be back, or the right actuator
        PrepareOnlineAccess();
    }
    // If the device is refused or unreachable, the printout is still made, but the service is told
    // that there is no device to rely on.
    std::u16string documentation =
        service->GetDocumentationForFunctionCall(functionCall, isOnline && HasAcceptedDevice());
    // PrepareOnlineAccess compares only after an attempt to read the whole data set, and it skips
    // that if the data was consistent already, so the comparison is made here in any case.
    if (isOnline) CompareWithDataSet();
    return documentation;
}
