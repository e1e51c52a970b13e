#include "fdt/dtm/DTMStateMachine.h"

#include <iterator>

#include "fdt/dtm/DTMStateSets.h"
#include "foundation/Guards.h"
#include "foundation/IdGenerator.h"

namespace {

using namespace DTMStateSets;
using enum DTMState;

struct StateRow {
    const char16_t* text;
    uint16_t mayBecome;
};

// By DTMState.
constexpr StateRow kStates[] = {
    {u"Up", Set(NewCreated, ExistingCreated)},
    {u"NewCreated", Set(NewEnabled)},
    {u"NewEnabled", Set(Running, Zombie)},
    {u"ExistingCreated", Set(Running)},
    {u"Running", Set(Configured)},
    {u"Configured", Set(Destroyed, CommunicationSet, Zombie)},
    {u"GoingOffline", Set(Online, CommunicationSet)},
    {u"Online", Set(GoingOffline, CommunicationSet)},
    {u"GoingOnline", Set(Online, CommunicationSet)},
    {u"Destroyed", Set(Zombie)},
    {u"CommunicationSet", Set(Configured, GoingOnline)},
    {u"Zombie", Set(NewCreated, ExistingCreated)},
};

struct ConditionRow {
    const char16_t* text;
    uint16_t allowedIn;
};

// By DTMCondition.
constexpr ConditionRow kConditions[] = {
    {u"IPersistXXX::InitNew", Set(Up, Zombie)},
    {u"IPersistXXX::Load", Set(Up, Zombie)},
    {u"IPersistXXX::Save", kFromConfigured},
    {u"IDtm::Environment", Set(NewCreated, ExistingCreated)},
    {u"IDtm::InitNew", Set(NewEnabled)},
    {u"IDtm::Config", Set(Running)},
    {u"IDtm::SetCommunication", Set(Configured)},
    {u"IDtm::ReleaseCommunication", Set(CommunicationSet)},
    {u"IDtm::PreparedToDelete", Set(Configured)},
    {u"IDtm::PrepareToRelease", Set(NewEnabled, Configured, Destroyed)},
    {u"IDtm::SetLanguage", Set(NewEnabled, Running, Configured, CommunicationSet)},
    {u"IDtm::InvokeFunctionRequest", kFromConfigured},
    {u"IDtm::PrepareToReleaseCommunication", kCommunication},
    {u"IDtm::PrivateDialogEnabled", kFromConfigured},
    {u"IDtm::GetFunctions", kFromRunning},
    {u"IDtmActiveXInformation", kFromRunning},
    {u"IDtmApplication", kFromConfigured},
    {u"IDtmChannel", kFromRunning},
    {u"IDtmDocumentation", kFromConfigured},
    {u"IDtmDiagnosis", kFromConfigured},
    {u"IDtmInformation", kFromEnabled},
    {u"IDtmImportExport", Set(Configured)},
    {u"IDtmOnlineDiagnosis", kNotLeaving},
    {u"IDtmOnlineParameter", kNotLeaving},
    {u"IDtmParameter", kFromConfigured},
    {u"IFdtCommunicationEvents", kCommunication},
    {u"IFdtEvents", kFromRunning},
    {u"IFdtChannel", kFromRunning},
    {u"IFdtChannelActiveXInformation", kFromRunning},
    {u"IFdtChannelSubTopology::OnAddChild", kFromRunning},
    {u"IFdtChannelSubTopology::OnRemoveChild", kFromRunning},
    {u"IFdtChannelSubTopology::ScanRequest", kNotLeaving},
    {u"IFdtChannelSubTopology::ValidateAddChild", kFromRunning},
    {u"IFdtChannelSubTopology::ValidateRemoveChild", kFromRunning},
    {u"IFdtCommunication::Abort", kCommunication},
    {u"IFdtCommunication::ConnectRequest", kCommunication},
    {u"IFdtCommunication::DisconnectRequest", kCommunication},
    {u"IFdtCommunication::TransactionRequest", kCommunication},
    {u"IFdtCommunication::GetSupportedProtocols", kFromConfigured},
    {u"IFdtCommunication::SequenceBegin", kCommunication},
    {u"IFdtCommunication::SequenceStart", kCommunication},
    {u"IFdtCommunication::SequenceEnd", kCommunication},
    {u"IFdtFunctionBlockData", kFromConfigured},
    {u"IDtm2::Environment2", Set(NewCreated, ExistingCreated)},
    {u"IDtm2::SetSystemGuiLabel", kFromEnabled},
    {u"IDtmInformation2", kFromEnabled},
    {u"IDtmHardwareIdentification", kCommunication},
    {u"IFdtCommunicationEvents2", kCommunication},
    {u"IFdtChannelSubTopology2::SetChildrenAddresses", kFromRunning},
    {u"IFdtChannelScan::ScanRequest", kNotLeaving},
    {u"IFdtChannelScan::CancelAction", kNotLeaving},
    {u"IDtmSingleInstanceDataAccess::GetItemList", kFromConfigured},
    {u"IDtmSingleInstanceDataAccess::Read", kFromConfigured},
    {u"IDtmSingleInstanceDataAccess::Write", kFromConfigured},
    {u"IDtmSingleDeviceDataAccess::CancelRequest", kCommunication},
    {u"IDtmSingleDeviceDataAccess::ItemListRequest", kFromConfigured},
    {u"IDtmSingleDeviceDataAccess::ReadRequest", kNotLeaving},
    {u"IDtmSingleDeviceDataAccess::WriteRequest", kNotLeaving},
};
static_assert(std::size(kStates) == 12 && std::size(kConditions) == 58);

template <class Row, size_t Size, class Value>
constexpr const Row* Find(const Row (&rows)[Size], Value value) {
    const auto place = static_cast<size_t>(value);
    return place < Size ? &rows[place] : nullptr;
}
static_assert(Find(kConditions, DTMCondition::Abort)->text ==
              std::u16string_view(u"IFdtCommunication::Abort"));

}  // namespace

uint32_t CStateTracker::AddTransitionTrigger(std::optional<DTMState> source, DTMState target,
                                             IStateObserver* observer) {
    const uint32_t id = CIdGenerator().GetId();
    const CAutoLock lock(lock_.GetCriticalSection());
    triggers_[id] = {source, target, observer};
    return id;
}

uint32_t CStateTracker::AddStateTrigger(DTMState target, IStateObserver* observer) {
    return AddTransitionTrigger({}, target, observer);
}

void CStateTracker::RemoveTrigger(uint32_t id) {
    const CAutoLock lock(lock_.GetCriticalSection());
    triggers_.erase(id);
}

void CStateTracker::RemoveAllTriggers() {
    const CAutoLock lock(lock_.GetCriticalSection());
    triggers_.clear();
}

void CStateTracker::Notify(DTMState newState, std::u16string_view reason) {
    DTMState oldState;
    {
        // Before the walk: an observer that changes the state again starts from here.
        const CAutoLock lock(lock_.GetCriticalSection());
        oldState = std::exchange(lastState_, newState);
    }
    uint32_t id = 0;
    while (IStateObserver* const observer = FindNext(oldState, newState, id))
        LogErrors(u"", u"", [&] { observer->OnStateChanged(oldState, newState, reason); });
}

IStateObserver* CStateTracker::FindNext(DTMState oldState, DTMState newState, uint32_t& id) const {
    const CAutoLock lock(lock_.GetCriticalSection());
    for (auto found = triggers_.upper_bound(id); found != triggers_.end(); ++found) {
        const CTrigger& trigger = found->second;
        if (trigger.target == newState && trigger.observer && trigger.source.value_or(oldState) == oldState) {
            id = found->first;
            return trigger.observer;
        }
    }
    return nullptr;
}

void CDTMStateMachine::SetState(DTMState newState, bool skipCheck, std::u16string_view reason) {
    {
        const CAutoLock lock(lock_.GetCriticalSection());
        if (!skipCheck && !IsTransitionAllowed(newState))
            throw CBaseException(u"CDTMBase::SetState", ErrorCode::InvalidStateTransition,
                                 GetStateText(state_) + u" -> " + GetStateText(newState));
        if (state_ == newState) return;
        state_ = newState;
    }
    tracker_.Notify(newState, reason);
}

bool CDTMStateMachine::IsTransitionAllowed(DTMState target) const {
    const StateRow* const row = Find(kStates, GetState());
    return row && Contains(row->mayBecome, target);
}

bool CDTMStateMachine::IsCallAllowed(DTMCondition condition) const {
    const ConditionRow* const row = Find(kConditions, condition);
    return row && Contains(row->allowedIn, state_);
}

bool CDTMStateMachine::IsCommunicationState(DTMState state) {
    return Contains(kCommunication, state);
}

std::u16string CDTMStateMachine::GetStateText(DTMState state) {
    const StateRow* const row = Find(kStates, state);
    return row ? row->text : u"?Unknown State?";
}

std::u16string CDTMStateMachine::GetConditionText(DTMCondition condition) {
    const ConditionRow* const row = Find(kConditions, condition);
    return row ? row->text : u"? Unknown Condition ?";
}
