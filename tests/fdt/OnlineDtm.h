// A DTM as the communication provider sees it, in the state in which the frame has given it a parent channel.
#pragma once

#include "fdt/HART/CommunicationProviderEx.h"
#include "fdt/HART/HartAccessSynchron.h"
#include "fdt/dtm/FdtInterfaceAccess.h"
#include "fdt/dtm/SilentDTMStatus.h"
#include "foundation/GIT.h"
#include "support/ParentChannel.h"

class OnlineDtm : public CSilentDTMStatus, public IFdtInterfaceAccess {
  public:
    OnlineDtm() { SetState(DTMState::CommunicationSet, true, u""); }

    std::u16string GetDeviceTag() const override { return u"V-101"; }
    com_ptr<IFdtCommunication> GetCommunication() override {
        return channelCookie ? GetGIT()->GetInterface<IFdtCommunication>(channelCookie) : channel;
    }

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
