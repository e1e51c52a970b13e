// The status of a DTM without the DTM: it keeps the life cycle and the state of the data set, and tells
// nobody of them.
#pragma once

#include "fdt/dtm/DTMStateMachine.h"
#include "foundation/Exceptions.h"

// Hands the life cycle to a real state machine, so its rules apply as they stand, and keeps the
// data set's state and the device flag beside it as plain values.
class CSilentDTMStatus : public IDTMStatus {
  public:
    void SetState(DTMState newState, bool skipCheck, std::u16string_view reason) override {
        // Setting the present state again is a no-op here, so the machine isn't asked whether it
        // may go from a state to itself.
        if (newState != GetState()) machine_.SetState(newState, skipCheck, reason);
    }
    DTMState GetState() const override { return machine_.GetState(); }
    // Never returns false: a call that the machine doesn't allow ends in an exception, whose text
    // names the condition and the state.
    bool VerifyCondition(DTMCondition incomingCall) const override {
        if (machine_.IsCallAllowed(incomingCall)) return true;
        throw CBaseException(u"CSilentDTMStatus::VerifyCondition", ErrorCode::RejectedByStateMachine,
                             CDTMStateMachine::GetConditionText(incomingCall) + u" [State:" +
                                 CDTMStateMachine::GetStateText(GetState()) + u"]");
    }
    std::u16string GetDeviceTag() const override { return {}; }
    std::u16string GetSystemTag() const override { return {}; }
    FdtVersion GetFdtVersion() const override { return FdtVersion::Fdt_1_2; }
    DataSetState GetDataSetState() const override { return dataSetState_; }
    void SetDataSetState(DataSetState state) override { dataSetState_ = state; }
    bool IsModifiedInDevice() const override { return modifiedInDevice_; }
    void SetIsModifiedInDevice(bool modified) override { modifiedInDevice_ = modified; }

    CStateTracker& GetStateTracker() { return *machine_.GetStateTracker(); }

  private:
    CDTMStateMachine machine_;
    // Atomic one by one, not as a pair: a reader on another thread may see one changed before the
    // other.
    std::atomic<DataSetState> dataSetState_ = DataSetState::Default;
    std::atomic<bool> modifiedInDevice_ = false;
};
