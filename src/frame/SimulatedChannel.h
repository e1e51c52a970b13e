// The parent channel of a HART DTM: an IFdtCommunication like any other, with simulated devices at the far
// end.
//
//     const auto actuator = std::make_shared<SimulatedActuator>();              // polling address 0
//     const auto channel = MakeObject<SimulatedChannel>(SimulatedLine{actuator});
//     ... hand the channel to the DTM, or to IFdtInterfaceAccess::GetCommunication of a test ...
//     actuator->Misbehave({.command = 48, .isSilent = true});                   // the device goes wrong
//     channel->React(ChannelCall::Connect, Reaction::Refuse);                   // the channel itself does
//     channel->EndConnections();                                                // somebody pulls the plug
//
// One exchange runs at a time, answers come in the order of the requests. No callback of a connection runs or
// comes after Abort has returned, and none of the channel at all after its last reference has gone. Callbacks
// may call the channel.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "contracts/FdtCommunication.h"
#include "frame/SimulatedDevice.h"
#include "platform/threads/Clock.h"

using SimulatedLine = std::vector<std::shared_ptr<SimulatedDevice>>;

enum class ChannelCall { Connect, Disconnect, Transaction };

enum class Reaction {
    Answer,            // from a thread of the channel's own
    AnswerInsideCall,  // before the request call returns, on its thread
    KeepSilent,
    Refuse,  // says that it doesn't take the request
    Fail,    // with a failure code
    Abort,   // takes the request, and then ends the connection
};

class SimulatedChannel final : public ComObject<IFdtCommunication, IFreeThreaded> {
  public:
    explicit SimulatedChannel(SimulatedLine devices, const Clock& clock = SystemClock());

    void React(Reaction reaction);  // to every call from now on
    void React(ChannelCall call, Reaction reaction);
    // Asked at every call, on the caller's thread.
    void React(std::function<Reaction(ChannelCall)> decide);
    void EndConnections();   // and tells the DTM before it returns
    void KeepPace(bool on);  // of a real line: 1200 bit/s
    // Then it says that a device hasn't answered. 0: it goes on waiting for ever.
    void GiveUpAfter(uint32_t milliseconds);

    HRESULT Abort(BSTR request) override;
    HRESULT ConnectRequest(IFdtCommunicationEvents* events, BSTR invokeId, BSTR protocolId, BSTR request,
                           VARIANT_BOOL* result) override;
    HRESULT DisconnectRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result) override;
    HRESULT TransactionRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result) override;
    HRESULT GetSupportedProtocols(BSTR* result) override;
    HRESULT SequenceBegin(BSTR sequence, VARIANT_BOOL* result) override;
    HRESULT SequenceStart(BSTR sequence, VARIANT_BOOL* result) override;
    HRESULT SequenceEnd(BSTR sequence, VARIANT_BOOL* result) override;

  private:
    class Bus;

    ~SimulatedChannel() override;

    const std::shared_ptr<Bus> bus_;  // a callback that releases the channel still needs it
};
