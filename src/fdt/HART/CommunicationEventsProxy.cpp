/*
 * Hands the callbacks of the parent channel to two plain C++ targets, through a gate that can be
 * closed. The targets are set first; from then on the callbacks run through Forward, which calls
 * the target inside calls_. Once ReleaseTargets has closed the gate, the object may live on
 * without reaching them.
 */
#include "fdt/HART/CommunicationEventsProxy.h"

#include "platform/com/CallGate.h"
#include "platform/com/Classes.h"

namespace {

class CommunicationEventsProxy final : public ComObject<ICommunicationEventsProxy, IFdtCommunicationEvents,
                                                        IFdtCommunicationEvents2, IFreeThreaded> {
  public:
    HRESULT SetEventsTarget(_IFdtCommunicationEvents* target) override {
        // A bare pointer that keeps nothing alive: the target has to call ReleaseTargets before it
        // goes.
        events_ = target;
        return S_OK;
    }
    HRESULT SetEvents2Target(_IFdtCommunicationEvents2* target) override {
        events2_ = target;
        return S_OK;
    }
    HRESULT ReleaseTargets() override {
        // The pointers stay as they are, since a callback on another thread may be reading them;
        // the closed gate alone stops the calls.
        calls_.Close();
        return S_OK;
    }

    HRESULT OnAbort(BSTR communicationReference) override {
        return Forward(events_, [&](auto& events) { events.OnAbort(communicationReference); });
    }
    HRESULT OnConnectResponse(BSTR invokeId, BSTR response) override {
        return Forward(events_, [&](auto& events) { events.OnConnectResponse(invokeId, response); });
    }
    HRESULT OnDisconnectResponse(BSTR invokeId, BSTR response) override {
        return Forward(events_, [&](auto& events) { events.OnDisconnectResponse(invokeId, response); });
    }
    HRESULT OnTransactionResponse(BSTR invokeId, BSTR response) override {
        return Forward(events_, [&](auto& events) { events.OnTransactionResponse(invokeId, response); });
    }
    HRESULT OnConnectResponse2(BSTR invokeId, BSTR parentVersion, BSTR response) override {
        return Forward(events2_,
                       [&](auto& events) { events.OnConnectResponse2(invokeId, parentVersion, response); });
    }

  private:
    template <class Target, class Call>
    HRESULT Forward(Target* target, const Call& call) {
        // A target that was never set is skipped. The channel gets S_OK either way and can't tell
        // the difference.
        if (target) calls_.Pass([&] { call(*target); });
        return S_OK;
    }

    com::CallGate calls_;
    _IFdtCommunicationEvents* events_ = nullptr;
    _IFdtCommunicationEvents2* events2_ = nullptr;
};

}  // namespace

void RegisterCommunicationEventsProxy() {
    RegisterClass(CLSID_CommunicationEventsProxy, [](const GUID& iid, void** object) {
        return MakeObject<CommunicationEventsProxy>()->QueryInterface(iid, object);
    });
}
