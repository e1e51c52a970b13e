// The DTM's state and flags, as the parts that talk to the device see them.
#pragma once

#include <string>
#include <string_view>

#include "foundation/FdtEnumTexts.h"

enum class DTMState {
    Up,
    NewCreated,
    NewEnabled,
    ExistingCreated,
    Running,
    Configured,
    GoingOffline,
    Online,
    GoingOnline,
    Destroyed,
    CommunicationSet,
    Zombie
};

// Incoming calls that the code names, by their row in the permission table. The table has the others too.
enum class DTMCondition {
    PersistInitNew = 0,
    PersistLoad,
    PersistSave,
    Environment,
    InitNew,
    Config,
    SetCommunication,
    ReleaseCommunication,
    PrepareToDelete,
    PrepareToRelease,
    SetLanguage,
    InvokeFunctionRequest,
    PrepareToReleaseCommunication,
    PrivateDialogEnabled,
    GetFunctions,
    ActiveXInformation,
    GetChannels = 17,
    Documentation = 18,
    Information = 20,
    OnlineParameter = 23,
    Parameter = 24,
    Channel = 27,
    AddChild = 29,
    RemoveChild = 30,
    ScanSubTopology = 31,
    ValidateAddChild = 32,
    ValidateRemoveChild = 33,
    Abort = 34,
    ConnectRequest = 35,
    DisconnectRequest = 36,
    TransactionRequest = 37,
    GetSupportedProtocols = 38,
    SequenceBegin = 39,
    SequenceStart = 40,
    SequenceEnd = 41,
    FunctionBlockData = 42,
    Information2 = 45,
    SetChildrenAddresses = 48,
    ScanRequest = 49,
    CancelScan = 50
};

class IDTMStatus {
  public:
    virtual ~IDTMStatus() = default;
    // Nothing happens when the DTM is in that state already. A move that the life cycle forbids raises
    // InvalidStateTransition.
    virtual void SetState(DTMState newState, bool skipCheck, std::u16string_view reason) = 0;
    virtual DTMState GetState() const = 0;
    // Answers true, or raises RejectedByStateMachine when the DTM's state forbids the call.
    virtual bool VerifyCondition(DTMCondition incomingCall) const = 0;
    virtual std::u16string GetDeviceTag() const = 0;
    virtual std::u16string GetSystemTag() const = 0;  // what the frame calls the DTM
    virtual FdtVersion GetFdtVersion() const = 0;
    virtual DataSetState GetDataSetState() const = 0;
    virtual void SetDataSetState(DataSetState state) = 0;
    virtual bool IsModifiedInDevice() const = 0;
    virtual void SetIsModifiedInDevice(bool modified) = 0;
};
