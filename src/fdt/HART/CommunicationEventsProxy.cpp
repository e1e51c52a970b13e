#include "fdt/HART/CommunicationEventsProxy.h"

#include <list>

#include "foundation/Threading.h"
#include "platform/com/Apartment.h"
#include "platform/com/Classes.h"

namespace {

// A call that a target is serving.
struct Callback {
    Callback() { CoGetCurrentLogicalThreadId(&logicalThread); }

    GUID logicalThread;
    HANDLE ended = CreateEvent(true, false);
};

class CommunicationEventsProxy final : public ComObject<ICommunicationEventsProxy, IFdtCommunicationEvents,
                                                        IFdtCommunicationEvents2, IFreeThreaded> {
  public:
    HRESULT SetEventsTarget(_IFdtCommunicationEvents* target) override {
        const CAutoLock lock(lock_.GetCriticalSection());
        events_ = target;
        return S_OK;
    }
    HRESULT SetEvents2Target(_IFdtCommunicationEvents2* target) override {
        const CAutoLock lock(lock_.GetCriticalSection());
        events2_ = target;
        return S_OK;
    }
    HRESULT ReleaseTargets() override {
        std::vector<HANDLE> running;
        {
            const CAutoLock lock(lock_.GetCriticalSection());
            events_ = nullptr;
            events2_ = nullptr;
            for (const Callback& callback : callbacks_)
                if (!CoHoldsUpLogicalThread(callback.logicalThread)) running.push_back(callback.ended);
        }
        uint32_t index = 0;
        for (const HANDLE& ended : running)
            CoWaitForMultipleHandles(INFINITE, &ended, 1, &index);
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
    HRESULT Forward(Target* const& target, const Call& call) {
        CAutoLock lock(lock_.GetCriticalSection());
        Target* const receiver = target;
        if (!receiver) return S_OK;
        const auto callback = callbacks_.emplace(callbacks_.end());
        lock.Unlock();

        call(*receiver);

        const HANDLE ended = callback->ended;
        {
            const CAutoLock finalLock(lock_.GetCriticalSection());
            callbacks_.erase(callback);
        }
        SetEvent(ended);
        return S_OK;
    }

    Threading::CCriticalSection lock_;  // over the fields below; never held while a target is called
    _IFdtCommunicationEvents* events_ = nullptr;
    _IFdtCommunicationEvents2* events2_ = nullptr;
    std::list<Callback> callbacks_;
};

}  // namespace

void RegisterCommunicationEventsProxy() {
    RegisterClass(CLSID_CommunicationEventsProxy, [](const GUID& iid, void** object) {
        return MakeObject<CommunicationEventsProxy>()->QueryInterface(iid, object);
    });
}
