// A DTM as the communication provider sees it, in the state in which the frame has given it a parent channel.
#pragma once

#include "fdt/HART/CommunicationProviderEx.h"
#include "fdt/HART/HartAccessSynchron.h"
#include "fdt/dtm/FdtInterfaceAccess.h"
#include "foundation/GIT.h"
#include "frame/SimulatedChannel.h"
#include "support/ScriptedChannel.h"
#include "support/ScriptedDevice.h"
#include "support/SilentDTMStatus.h"

class OnlineDtm : public CSilentDTMStatus, public IFdtInterfaceAccess {
  public:
    OnlineDtm() {
        SetState(DTMState::CommunicationSet, true, u"");
        channel->React(Reaction::AnswerInsideCall);
    }

    std::u16string GetDeviceTag() const override { return u"V-101"; }
    com_ptr<IFdtCommunication> GetCommunication() override {
        return parentCookie ? GetGIT()->GetInterface<IFdtCommunication>(parentCookie) : parent;
    }

    com_ptr<ScriptedChannel> UseScript() {
        auto script = MakeObject<ScriptedChannel>();
        parent = script;
        return script;
    }

    const std::shared_ptr<ScriptedDevice> device = std::make_shared<ScriptedDevice>();
    const com_ptr<SimulatedChannel> channel = MakeObject<SimulatedChannel>(SimulatedLine{device});
    com_ptr<IFdtCommunication> parent = channel;  // what the frame gives
    uint32_t parentCookie = 0;                    // in place of it, when it lives on a thread of its own
};

// The whole way from a blocking HART call to the channel and back.
struct HartRoad {
    HartRoad() {
        provider.Initialize(&dtm, nullptr);
        hart.SetProvider(&provider);
    }

    OnlineDtm dtm;
    CCommunicationProviderEx provider;
    CHartAccessSynchron hart;
};
