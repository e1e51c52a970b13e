// The life cycle of a DTM: which state may follow which, which incoming call runs in which state, and who is
// told about a change.
#pragma once

#include <atomic>
#include <cstdint>
#include <map>
#include <string>
#include <string_view>

#include "fdt/dtm/DTMStatus.h"
#include "foundation/Threading.h"

// Incoming calls that the code names, by their row in the permission table. The table has the others too.
namespace DTMCondition {
inline constexpr int32_t Abort = 34;
inline constexpr int32_t ConnectRequest = 35;
inline constexpr int32_t DisconnectRequest = 36;
inline constexpr int32_t TransactionRequest = 37;
inline constexpr int32_t GetSupportedProtocols = 38;
inline constexpr int32_t SequenceBegin = 39;
inline constexpr int32_t SequenceStart = 40;
inline constexpr int32_t SequenceEnd = 41;
}  // namespace DTMCondition

class IStateObserver {
  public:
    virtual ~IStateObserver() = default;
    // On the thread that changed the state; it may change the state again. What it throws is logged.
    virtual void OnStateChanged(int32_t oldState, int32_t newState, std::u16string_view reason) = 0;
};

// Triggers fire in the order of their registration. Observers are borrowed: remove the trigger first.
class CStateTracker {
  public:
    explicit CStateTracker(int32_t state) : lastState_(state) {}
    virtual ~CStateTracker() = default;

    uint32_t AddTransitionTrigger(int32_t source, int32_t target, IStateObserver* observer);
    uint32_t AddStateTrigger(int32_t target, IStateObserver* observer);  // from whatever state
    void RemoveTrigger(uint32_t id);                                     // an unknown one is ignored
    void RemoveAllTriggers();
    void Notify(int32_t newState, std::u16string_view reason);

  private:
    static constexpr int32_t kAnyState = -1;
    struct CTrigger {
        int32_t source;
        int32_t target;
        IStateObserver* observer;
    };

    // The next one behind `id` that the change fires, and its id; null when there is none left.
    IStateObserver* FindNext(int32_t oldState, int32_t newState, uint32_t& id) const;

    Threading::CCriticalSection lock_;  // over the fields below; never held while an observer is called
    int32_t lastState_;
    std::map<uint32_t, CTrigger> triggers_;
};

class CDTMStateMachine {
  public:
    virtual ~CDTMStateMachine() = default;

    int32_t GetState() const { return state_; }
    // A forbidden move, also one to the present state, raises InvalidStateTransition and changes nothing,
    // unless the check is skipped.
    void SetState(int32_t newState, bool skipCheck, std::u16string_view reason);

    bool IsTransitionAllowed(int32_t target) const;
    bool IsCallAllowed(int32_t condition) const;
    bool IsCommunicationAvailable() const { return IsCommunicationState(state_); }
    static bool IsCommunicationState(int32_t state);
    static std::u16string GetStateText(int32_t state);
    static std::u16string GetConditionText(int32_t condition);

    CStateTracker* GetStateTracker() { return &tracker_; }

  private:
    Threading::CCriticalSection lock_;  // over the check and the change together
    std::atomic<int32_t> state_ = DTMState::Up;
    CStateTracker tracker_{DTMState::Up};
};
