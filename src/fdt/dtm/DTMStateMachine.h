// The life cycle of a DTM: which state may follow which, which incoming call runs in which state, and who is
// told about a change.
#pragma once

#include <atomic>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "fdt/dtm/DTMStatus.h"
#include "foundation/Threading.h"

class IStateObserver {
  public:
    virtual ~IStateObserver() = default;
    // On the thread that changed the state; it may change the state again. What it throws is logged.
    virtual void OnStateChanged(DTMState oldState, DTMState newState, std::u16string_view reason) = 0;
};

// Triggers fire in the order of their registration. Observers are borrowed: remove the trigger first.
class CStateTracker {
  public:
    explicit CStateTracker(DTMState state) : lastState_(state) {}
    virtual ~CStateTracker() = default;

    uint32_t AddTransitionTrigger(std::optional<DTMState> source, DTMState target, IStateObserver* observer);
    uint32_t AddStateTrigger(DTMState target, IStateObserver* observer);  // from whatever state
    void RemoveTrigger(uint32_t id);                                      // an unknown one is ignored
    void RemoveAllTriggers();
    void Notify(DTMState newState, std::u16string_view reason);

  private:
    struct CTrigger {
        std::optional<DTMState> source;  // any, without one
        DTMState target;
        IStateObserver* observer;
    };

    // The next one behind `id` that the change fires, and its id; null when there is none left.
    IStateObserver* FindNext(DTMState oldState, DTMState newState, uint32_t& id) const;

    Threading::CCriticalSection lock_;  // over the fields below; never held while an observer is called
    DTMState lastState_;
    std::map<uint32_t, CTrigger> triggers_;
};

class CDTMStateMachine {
  public:
    virtual ~CDTMStateMachine() = default;

    DTMState GetState() const { return state_; }
    // A forbidden move, also one to the present state, raises InvalidStateTransition and changes nothing,
    // unless the check is skipped.
    void SetState(DTMState newState, bool skipCheck, std::u16string_view reason);

    bool IsTransitionAllowed(DTMState target) const;
    bool IsCallAllowed(DTMCondition condition) const;
    bool IsCommunicationAvailable() const { return IsCommunicationState(state_); }
    static bool IsCommunicationState(DTMState state);
    static std::u16string GetStateText(DTMState state);
    static std::u16string GetConditionText(DTMCondition condition);

    CStateTracker* GetStateTracker() { return &tracker_; }

  private:
    Threading::CCriticalSection lock_;  // over the check and the change together
    std::atomic<DTMState> state_ = DTMState::Up;
    CStateTracker tracker_{DTMState::Up};
};
