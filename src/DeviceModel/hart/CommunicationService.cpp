/*
 * Carries a parameter read or write from the request to the command layer and back. Both
 * directions first test whether the parameter may travel, then pick a command and hand it to the
 * derived class, which calls back into the pre and post actions here around the transfer. A
 * CQuietEnd from those actions ends the operation without an error; other exceptions are logged,
 * reported and rethrown as CBaseException, and the observer's knowledge is dropped. After a write
 * the dependents are read back through the same ReadParameter, with the reading of units switched
 * off by isReadingBackDependents_.
 */
#include "DeviceModel/hart/CommunicationService.h"

#include <set>

#include "DeviceModel/hart/CommandData.h"
#include "DeviceModel/methods/Operations.h"
#include "DeviceModel/parameters/CommonServices.h"
#include "DeviceModel/parameters/IParameters.h"
#include "DeviceModel/parameters/ParameterBase.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "foundation/AutoFlag.h"
#include "foundation/ControlNotifications.h"
#include "foundation/Guards.h"
#include "foundation/LanguageSupport.h"
#include "platform/text/Format.h"

namespace {

using ItemKind = CTransactionItem::Kind;

constexpr char16_t kActionFailed[] = u"Error executing action";

std::vector<int32_t> GetDependentsToReadBack(const CPrimitiveParameter& parameter) {
    const ValueScope scope(parameter.GetMemory());
    std::vector<int32_t> ids;
    for (const CParameterBase* dependent : parameter.GetDependentParameters()) {
        const auto* value = dynamic_cast<const CPrimitiveParameter*>(dependent);
        // The device's value would replace what the user entered.
        if (!value || value->GetValueOrigin() != ValueOrigin::User) ids.push_back(dependent->GetId());
    }
    return ids;
}

}  // namespace

// The assembler receives this object while observer_ and the other private members aren't
// initialised yet and the derived class doesn't exist, so its constructor must not call back.
CCommunicationService::CCommunicationService(IParameters& parameters, ICommonServices& services,
                                             IDTMNotification* notification,
                                             IContainerServices* containerServices,
                                             IControlNotifications* uiManager)
    : parameters_(parameters),
      services_(services),
      uiManager_(uiManager),
      report_(notification, containerServices),
      selector_(services),
      assembler_(parameters, services, *this) {}

IVirtualMemory& CCommunicationService::GetCurrentMemory() const {
    return *parameters_.GetCurrentMemory();
}

void CCommunicationService::Log(Severity severity, std::u16string_view message, std::u16string_view detail) {
    services_.GetLogger()->Log(severity, message, detail);
}

// Takes ownership and destroys the previous observer. Null is allowed: dependents are then read
// back without a selection.
void CCommunicationService::SetObserver(std::unique_ptr<ICommunicationOptimizer> observer) {
    observer_ = std::move(observer);
}

void CCommunicationService::ForgetWhatWasRead() {
    if (observer_) observer_->Clear();
}

// Virtual, as is the one for writing: ReadParameter and WriteParameter get the derived class's
// choice, which may also set values for the command.
CCommandIdentifier CCommunicationService::GetCommandIdentifierForParameterRead(int32_t parameterId) {
    return selector_.GetCommandIdentifierForParameter(parameterId, false);
}

CCommandIdentifier CCommunicationService::GetCommandIdentifierForParameterWrite(int32_t parameterId) {
    return selector_.GetCommandIdentifierForParameter(parameterId, true);
}

// Single parameters

void CCommunicationService::ReadParameter(int32_t parameterId) {
    const Location here = u"CCommunicationService::ReadParameter";
    // Declared outside the try block so that the report can name the command; if the selection
    // itself fails, it's still the default one.
    CCommandIdentifier identifier;
    try {
        if (IsRead(parameterId)) {
            identifier = GetCommandIdentifierForParameterRead(parameterId);
            // Marks the command so that the report tells the same failure text only once until the
            // command succeeds.
            identifier.isUnasked = true;
            ExecuteReadCommand(identifier);
        }
        // Also reached for a parameter that was passed over, but not after a quiet end.
        if (observer_) observer_->ForgetParameter(parameterId);
    } catch (const CQuietEnd&) {
    } catch (...) {
        // Takes the exception in flight, so it must stay inside the handler. The caller gets this
        // error, the user the text with the parameter's label.
        const CBaseException error = DescribeCurrentException(here).converted;
        const std::u16string text =
            DescribeFailure(parameterId, u"COMMUNICATION_SERVICE_ERROR_READING_PARAM");
        Log(Severity::Error, u"Error reading parameter", text);
        report_.AddResult(identifier, text);
        ForgetWhatWasRead();
        throw error;
    }
}

bool CCommunicationService::WriteParameter(int32_t parameterId, bool readBackDependents) {
    const Location here = u"CCommunicationService::WriteParameter";
    try {
        if (!IsWritten(parameterId)) return true;
        const CCommandIdentifier identifier = GetCommandIdentifierForParameterWrite(parameterId);
        PrepareWrite(parameterId, identifier);
        const bool accepted = ExecuteWriteCommand(identifier);
        // A refused write is followed by the read back as well. A parameter that only the command
        // knows has no dependents to look up, hence the Exists test.
        if (readBackDependents && GetCurrentMemory().Exists(parameterId))
            ReadDependentParameters(parameterId);
        return accepted;
    } catch (const CQuietEnd& end) {
        // False when a pre-write method failed, as nothing was sent; true when a post-write method
        // failed, as the device has the value. Either way the dependents aren't read back.
        return end.IsTransferred();
    } catch (...) {
        const CBaseException error = DescribeCurrentException(here).converted;
        const std::u16string text = DescribeFailure(parameterId, u"ERROR_WRITING_PARAM");
        Log(Severity::Error, text);
        report_.AddResult({}, text);
        ForgetWhatWasRead();
        throw error;
    }
}

// A command may carry values that the memory doesn't know: those are transferred whenever they are asked for.
bool CCommunicationService::IsRead(int32_t parameterId) const {
    const IVirtualMemory& memory = GetCurrentMemory();
    const bool hasCommand = selector_.HasCommandIdentifier(parameterId, false);
    if (hasCommand && !memory.Exists(parameterId)) return true;
    const ValueScope scope(parameters_);  // updaters change what may travel
    const CPrimitiveParameter& parameter = *memory.GetPrimitiveParameter(parameterId);
    const Handling handling = parameter.GetHandling();
    return hasCommand && parameter.IsVisible() &&
           (handling == Handling::Read || handling == Handling::ReadWrite);
}

// Unlike a read, a write without a command isn't passed over: the user's change would be lost silently.
bool CCommunicationService::IsWritten(int32_t parameterId) const {
    const IVirtualMemory& memory = GetCurrentMemory();
    if (selector_.HasCommandIdentifier(parameterId, true) && !memory.Exists(parameterId)) return true;
    const ValueScope scope(parameters_);
    const CPrimitiveParameter& parameter = *memory.GetPrimitiveParameter(parameterId);
    const Handling handling = parameter.GetHandling();
    // An open breakout setting is written whatever its handling, for example with Handling::Read,
    // but not while it's invisible.
    return parameter.IsVisible() && (handling == Handling::Write || handling == Handling::ReadWrite ||
                                     parameter.IsOpenBreakoutSetting());
}

std::u16string CCommunicationService::DescribeFailure(int32_t parameterId, std::u16string_view key) const {
    // Runs while another error is being handled, so an id unknown to the memory gets a text of its
    // own instead of a second exception.
    const CParameterBase* parameter = GetCurrentMemory().LookupParameter(parameterId);
    if (!parameter)
        return text::Format(GetLanguageText(u"COMMUNICATION_SERVICE_PARAM_NOT_EXIST"),
                            static_cast<uint32_t>(parameterId));
    const ValueScope scope(parameters_);  // updaters change labels
    return text::Format(GetLanguageText(key), GetLanguageText(parameter->GetLabel()));
}

bool CCommunicationService::HandleCommunicationRequest(const CCommunicationRequest& request) {
    switch (request.kind) {
        case CCommunicationRequest::Kind::Read:
            // True says only that the read didn't raise; a quiet end or a parameter passed over
            // gives true as well.
            ReadParameter(request.parameterId);
            return true;
        case CCommunicationRequest::Kind::Write:
            return WriteParameter(request.parameterId, true);
        default:
            Log(Severity::Error, u"Unknown request", u"CCommunicationService::HandleCommunicationRequest");
            return false;
    }
}

// What is read along

void CCommunicationService::ReadUnitParameters(const Items& items) {
    // A set, so that a unit shared by several values is read once. If the reply carries 10, 11 and
    // 12 and the units of 10 and 11 are 12 and 13, then 12 is erased again and only 13 is read.
    std::set<int32_t> units;
    for (const CTransactionItem& item : items) {
        if (item.kind != ItemKind::Parameter) continue;
        const CPrimitiveParameter* unit =
            GetCurrentMemory().GetPrimitiveParameter(item.parameterId)->GetUnitParameter();
        if (unit) units.insert(unit->GetId());
    }
    for (const CTransactionItem& item : items)
        if (item.kind == ItemKind::Parameter) units.erase(item.parameterId);  // the same reply brings it

    for (const int32_t unit : units) {
        if (observer_ && observer_->IsReadNeeded(unit)) observer_->MarkParameterRead(unit);
        ReadParameter(unit);
    }
}

void CCommunicationService::ReadDependentParameters(int32_t parameterId) {
    // Keeps ExecutePossiblePreReadActions from reading the units along with each dependent.
    const CAutoFlag readingBack(isReadingBackDependents_);
    const std::vector<int32_t> dependents =
        GetDependentsToReadBack(*GetCurrentMemory().GetPrimitiveParameter(parameterId));
    if (!observer_) {
        for (const int32_t id : dependents)
            ReadParameter(id);
        return;
    }
    const std::vector<int32_t> needed = SelectNeededReads(*observer_, dependents);
    // The set removes duplicates and sorts: 7, 3, 7 becomes reads of 3 and 7.
    for (const int32_t id : std::set<int32_t>(needed.begin(), needed.end()))
        ReadParameter(id);
}

// Device methods around a transfer

void CCommunicationService::ExecutePossiblePreReadActions(const CTransaction& transaction) {
    const Items& items = transaction.GetResponseItems();
    for (const CTransactionItem& item : items) {
        // The methods of all response items run before a unit is read. The first failure stops the
        // rest, quietly for an item that isn't a plain parameter, as an error for one that is.
        if (ExecuteItemAction(item, &IParameterAction::GetPreReadAction)) continue;
        if (item.kind != ItemKind::Parameter) throw CQuietEnd(false);
        throw CBaseException(u"CCommunicationService::ExecutePossiblePreReadActions", kActionFailed, {});
    }
    if (!isReadingBackDependents_) ReadUnitParameters(items);
}

void CCommunicationService::ExecutePossiblePostReadActions(const CTransaction& transaction) {
    ExecuteActions(transaction.GetResponseItems(), &IParameterAction::GetPostReadAction, true);
}

void CCommunicationService::ExecutePossiblePreWriteActions(const CTransaction& transaction) {
    // Nothing has been sent yet: a failing method makes WriteParameter return false.
    ExecuteActions(transaction.GetRequestItems(), &IParameterAction::GetPreWriteAction, false);
}

void CCommunicationService::ExecutePossiblePostWriteActions(const CTransaction& transaction) {
    ExecuteActions(transaction.GetRequestItems(), &IParameterAction::GetPostWriteAction, true);
}

void CCommunicationService::ExecuteActions(const Items& items, Action action, bool transferred) {
    for (const CTransactionItem& item : items)
        if (!ExecuteItemAction(item, action)) throw CQuietEnd(transferred);
}

bool CCommunicationService::ExecuteItemAction(const CTransactionItem& item, Action action) {
    if (item.kind == ItemKind::Parameter) return ExecuteAction(item.parameterId, action);
    const CPrimitiveParameter* element = FindCarriedParameter(GetCurrentMemory(), item);
    // An item without a parameter in the memory has no method to run and counts as done.
    return !element || ExecuteAction(element->GetId(), action);
}

// False: the method failed, and the log says so.
bool CCommunicationService::ExecuteAction(int32_t parameterId, Action action) {
    if (!operations_) return true;
    const Location here = u"CCommunicationService::ExecuteAction";
    const CParameterBase* parameter = GetCurrentMemory().GetParameter(parameterId);
    if (!parameter)
        throw CBaseException(here, text::Format(GetLanguageText(u"PARAMETER_ID_NOT_FOUND"), parameterId), {});
    const auto* actions = dynamic_cast<const IParameterAction*>(parameter);
    // Zero stands for no method, whether the parameter has no actions at all or just none for this
    // moment.
    const int32_t method = actions ? (actions->*action)() : 0;
    if (method == 0) return true;

    // Stays false if the method raises. This flag decides the result and not the error, since a
    // CQuietEnd from within the method leaves the error unset.
    bool succeeded = false;
    const CBaseException error =
        HoldErrors(here, [&] { succeeded = operations_->ExecuteMethod(method, u""); });
    if (!succeeded) Log(Severity::Error, kActionFailed, error.GetMessage());
    return succeeded;
}

// State and errors

void CCommunicationService::SetIsCommunicating(bool communicating) {
    try {
        // The exchange gives the old value, so true, true, false sends two notifications. It comes
        // first in the condition, so the state is kept even without a manager.
        if (isCommunicating_.exchange(communicating) == communicating || !uiManager_) return;
        uiManager_->NotifyAllControls(ControlNotification::DTMInfo, communicating
                                                                        ? u"<DTMInfo isCommunicating='1' />"
                                                                        : u"<DTMInfo isCommunicating='0' />");
    } catch (...) {
        // Must not let anything out: a destructor calls this, and an exception leaving one ends
        // the program.
        Log(Severity::Error, u"Unknown Error", u"CCommunicationService::SetIsCommunicating");
    }
}

// SignalError reaches the frame even while remarks are being collected. The caller gets a fixed
// message; the cause goes only to the log.
void CCommunicationService::SignalSyncronizerCommunicationError(const CBaseException& failure) {
    constexpr char16_t kMessage[] = u"Error during communication with synchronizer!";
    Log(Severity::Error, kMessage, failure.Format(u"%s %m %d"));
    report_.SignalError(GetLanguageText(u"DEVICE_COMMUNICATION_ERROR"));
    ForgetWhatWasRead();
    SetIsCommunicating(false);
    throw CBaseException(u"CCommunicationService::SignalSyncronizerCommunicationError", kMessage, {});
}
