// The DTM's state and flags, as the parts that talk to the device see them.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace DTMState {
inline constexpr int32_t Up = 0;
inline constexpr int32_t NewCreated = 1;
inline constexpr int32_t NewEnabled = 2;
inline constexpr int32_t ExistingCreated = 3;
inline constexpr int32_t Running = 4;
inline constexpr int32_t Configured = 5;
inline constexpr int32_t GoingOffline = 6;
inline constexpr int32_t Online = 7;
inline constexpr int32_t GoingOnline = 8;
inline constexpr int32_t Destroyed = 9;
inline constexpr int32_t CommunicationSet = 10;
inline constexpr int32_t Zombie = 11;
}  // namespace DTMState

namespace DataSetState {
inline constexpr int32_t Default = 0;
inline constexpr int32_t ValidModified = 1;
inline constexpr int32_t InvalidModified = 2;
inline constexpr int32_t AllDataLoaded = 3;
}  // namespace DataSetState

class IDTMStatus {
  public:
    virtual ~IDTMStatus() = default;
    // Nothing happens when the DTM is in that state already. A move that the life cycle forbids raises
    // InvalidStateTransition.
    virtual void SetState(int32_t newState, bool skipCheck, std::u16string_view reason) = 0;
    virtual int32_t GetState() const = 0;
    // Answers true, or raises RejectedByStateMachine when the DTM's state forbids the call (a DTMCondition).
    virtual bool VerifyCondition(int32_t incomingCall) const = 0;
    virtual std::u16string GetDeviceTag() const = 0;
    virtual void SetDataSetState(int32_t state) = 0;
    virtual void SetIsModifiedInDevice(bool modified) = 0;
};
