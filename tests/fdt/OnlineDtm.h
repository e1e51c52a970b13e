// A DTM as the communication provider sees it, in the state in which the frame has given it a parent channel.
#pragma once

#include "fdt/HART/CommunicationProviderEx.h"
#include "fdt/HART/HartAccessSynchron.h"
#include "fdt/dtm/DTMStateMachine.h"
#include "fdt/dtm/FdtInterfaceAccess.h"
#include "foundation/Exceptions.h"
#include "foundation/GIT.h"
#include "support/ParentChannel.h"

class OnlineDtm : public IDTMStatus, public IFdtInterfaceAccess {
  public:
    OnlineDtm() { machine.SetState(DTMState::CommunicationSet, true, u""); }

    void SetState(DTMState newState, bool skipCheck, std::u16string_view reason) override {
        if (newState != machine.GetState()) machine.SetState(newState, skipCheck, reason);
    }
    DTMState GetState() const override { return machine.GetState(); }
    bool VerifyCondition(DTMCondition incomingCall) const override {
        if (machine.IsCallAllowed(incomingCall)) return true;
        throw CBaseException(u"OnlineDtm::VerifyCondition", ErrorCode::RejectedByStateMachine);
    }
    std::u16string GetDeviceTag() const override { return u"V-101"; }
    void SetDataSetState(DataSetState) override {}
    void SetIsModifiedInDevice(bool) override {}
    com_ptr<IFdtCommunication> GetCommunication() override {
        return channelCookie ? GetGIT()->GetInterface<IFdtCommunication>(channelCookie) : channel;
    }

    CDTMStateMachine machine;
    uint32_t channelCookie = 0;  // of a channel that lives on a thread of its own
    com_ptr<ParentChannel> channel = MakeObject<ParentChannel>();
};

// The whole way from a blocking HART call to the channel and back.
struct HartRoad {
    HartRoad() {
        provider.Initialize(&dtm, nullptr);
        hart.SetProvider(&provider);
        hart.SetConnectionParameters(u"V-101", 5, u"");
    }

    OnlineDtm dtm;
    CCommunicationProviderEx provider;
    CHartAccessSynchron hart;
};
