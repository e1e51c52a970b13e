// Apartments: an object is called on the thread that made it.
//
// A thread that initialises COM as an apartment owns its objects. Another thread reaches them through the
// global interface table: it gets a proxy, the call travels through the owner's queue (threads/Queue.h) and
// runs while the owner dispatches, and the caller waits, serving calls that come in meanwhile. Objects that
// answer to IFreeThreaded are handed out as they are.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>

#include "platform/com/Unknown.h"
#include "platform/threads/Handles.h"

inline constexpr uint32_t COINIT_MULTITHREADED = 0;
inline constexpr uint32_t COINIT_APARTMENTTHREADED = 2;

HRESULT CoInitialize();  // the thread becomes an apartment; S_FALSE when it is one already
HRESULT CoInitializeEx(uint32_t mode);
// The last one ends the apartment: calls to its objects fail with RPC_E_DISCONNECTED from now on, and the
// references that other apartments held are released here. A thread that ends without it never releases them.
void CoUninitialize();

// What the calling thread does: its own work, or one call that it serves. The number is never used again.
uint64_t CoGetCurrentActivity();
// Can't that activity go on before the calling thread's present one has ended? Waiting for it would never
// end.
bool CoHoldsUpActivity(uint64_t activity);

// Waits for any of the handles while serving the calls of other apartments, but neither posted messages nor
// input. On success `index` tells the lowest signalled handle; when the time is over RPC_S_CALLPENDING comes
// back.
inline constexpr HRESULT RPC_S_CALLPENDING = Hresult(0x80010115);
HRESULT CoWaitForMultipleHandles(uint32_t milliseconds, const HANDLE* handles, uint32_t count,
                                 uint32_t* index);

struct IGlobalInterfaceTable : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{00000146-0000-0000-C000-000000000046}"_guid;

    // Fails for an interface that has no proxy and isn't free-threaded. Cookies are never 0.
    virtual HRESULT RegisterInterfaceInGlobal(IUnknown* object, const GUID& interfaceId,
                                              uint32_t* cookie) = 0;
    virtual HRESULT GetInterfaceFromGlobal(uint32_t cookie, const GUID& interfaceId, void** object) = 0;
    virtual HRESULT RevokeInterfaceFromGlobal(uint32_t cookie) = 0;
};
inline constexpr GUID CLSID_StdGlobalInterfaceTable = "{00000323-0000-0000-C000-000000000046}"_guid;

namespace com {

// One object of another apartment, as its proxies share it. The last release travels to the owner without
// waiting.
class RemoteObject;

// Runs the work on the owner's thread and waits for it; RPC_E_DISCONNECTED when the apartment is or becomes
// gone.
HRESULT CallOwner(RemoteObject& remote, const std::function<HRESULT(IUnknown& object)>& work);

// What a query on a proxy does: it gives another proxy, or the object itself when that is free-threaded.
HRESULT QueryRemote(RemoteObject& remote, const GUID& id, void** object);

// An interface that goes with a call, as an argument or a result: put in by the thread that may use it,
// fetched by the thread that wants to. Null goes through as null.
//
//     HRESULT Advise(IEvents* sink) override {
//         com::PassedInterface passed;
//         const HRESULT hr = passed.Put(sink, IEvents::iid);
//         if (FAILED(hr)) return hr;
//         return Call([&](IChannel& target) {
//             com_ptr<IEvents> usable;
//             const HRESULT fetched = passed.Get(IEvents::iid, usable.Receive());
//             return FAILED(fetched) ? fetched : target.Advise(usable.Get());
//         });
//     }
class PassedInterface {
  public:
    HRESULT Put(IUnknown* object, const GUID& id);  // fails as RegisterInterfaceInGlobal does
    HRESULT Get(const GUID& id, void** object) const;
    // Runs the work where the object may be used, and waits for it. It fails when the object is gone, and
    // then nothing has run.
    HRESULT Call(const std::function<HRESULT(IUnknown& object)>& work) const;

  private:
    com_ptr<IUnknown> direct_;  // usable on any thread
    std::shared_ptr<RemoteObject> remote_;
};

// The base of a plain proxy, written beside its interface:
//
//     struct DtmInformationProxy final : com::Proxy<IDtmInformation> {
//         using Proxy::Proxy;
//         HRESULT GetInformation(BSTR* result) override {
//             return Call([&](IDtmInformation& target) { return target.GetInformation(result); });
//         }
//     };
//     const com::ProxyRegistration<DtmInformationProxy> registration;   // in the .cpp
template <class Interface>
class Proxy : public Interface {
  public:
    using ProxiedInterface = Interface;
    explicit Proxy(std::shared_ptr<RemoteObject> remote) : remote_(std::move(remote)) {}

    HRESULT QueryInterface(const GUID& id, void** object) final { return QueryRemote(*remote_, id, object); }
    uint32_t AddRef() final { return ++references_; }
    uint32_t Release() final {
        const uint32_t left = --references_;
        if (left == 0) delete this;
        return left;
    }

  protected:
    virtual ~Proxy() = default;

    template <class Work>
    HRESULT Call(const Work& work) {
        return CallOwner(*remote_, [&](IUnknown& object) -> HRESULT {
            com_ptr<Interface> target;
            const HRESULT hr = object.QueryInterface(Interface::iid, target.Receive());
            return FAILED(hr) ? hr : work(*target);
        });
    }

  private:
    std::shared_ptr<RemoteObject> remote_;
    std::atomic<uint32_t> references_{0};
};

using ProxyFactory = IUnknown* (*)(std::shared_ptr<RemoteObject> remote);
void RegisterProxy(const GUID& interfaceId, ProxyFactory factory);

template <class ProxyClass>
struct ProxyRegistration {
    ProxyRegistration() {
        RegisterProxy(ProxyClass::ProxiedInterface::iid,
                      [](std::shared_ptr<RemoteObject> remote) -> IUnknown* {
                          return new ProxyClass(std::move(remote));
                      });
    }
};

}  // namespace com
