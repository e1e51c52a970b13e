#include "platform/com/Apartment.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <new>
#include <vector>

#include "platform/com/Classes.h"
#include "platform/threads/ProcessWide.h"
#include "platform/threads/Thread.h"

using threads::stateLock;
using threads::Thread;

namespace com {

// The objects of an apartment that others hold proxies for. Only its own thread touches them.
struct Apartment {
    struct Export {
        com_ptr<IUnknown> object;  // one reference for all proxies together
        std::weak_ptr<RemoteObject> remote;
    };

    explicit Apartment(std::shared_ptr<Thread> owner) : thread(std::move(owner)) {}

    // CoUninitialize has released the objects on their thread. When a thread ended without it, nobody is left
    // who might call them, not even for the last release: they are given up.
    ~Apartment() {
        for (auto& [identity, entry] : exports)
            entry.object.Detach();
    }

    bool IsCurrent() const { return threads::CurrentThread().apartment.get() == this; }
    bool HasEnded() const {
        const std::lock_guard lock(stateLock);
        return thread->apartment.get() != this;
    }

    // Drops the call, and so answers it, when the apartment has ended.
    void Post(std::unique_ptr<threads::QueuedCall> call) const {
        const std::lock_guard lock(stateLock);
        if (thread->apartment.get() != this) return;
        thread->calls.push_back({thread->arrivals++, std::move(call)});
        threads::SettleWaits();
    }

    const std::shared_ptr<Thread> thread;
    std::map<IUnknown*, Export> exports;
};

namespace {

// Done on the owner's thread, unless the object was handed out anew meanwhile.
class LastRelease final : public threads::QueuedCall {
  public:
    explicit LastRelease(IUnknown* identity) : QueuedCall(nullptr), identity_(identity) {}

  private:
    void Run() override {
        auto& exports = threads::CurrentThread().apartment->exports;
        const auto found = exports.find(identity_);
        if (found != exports.end() && found->second.remote.expired()) {
            const auto released = exports.extract(found);  // out of the map before its destructor runs
        }
    }

    IUnknown* const identity_;
};

}  // namespace

// Is at the same time the proxy for IUnknown, which tells for all proxies whether they mean the same object.
class RemoteObject final : public IUnknown, public std::enable_shared_from_this<RemoteObject> {
  public:
    using Base = IUnknown;
    static constexpr GUID iid = "{0D0F5C35-8B0C-4C0E-9A55-3D2C61B7E0F4}"_guid;  // proxies alone answer to it

    RemoteObject(std::shared_ptr<Apartment> apartment, IUnknown* identity)
        : owner(std::move(apartment)), object(identity) {}
    ~RemoteObject() { owner->Post(std::make_unique<LastRelease>(object)); }

    HRESULT QueryInterface(const GUID& id, void** result) override { return QueryRemote(*this, id, result); }
    uint32_t AddRef() override {
        const std::lock_guard lock(lock_);
        if (references_ == 0) self_ = shared_from_this();
        return ++references_;
    }
    uint32_t Release() override {
        std::shared_ptr<RemoteObject> last;  // goes after the lock is released
        const std::lock_guard lock(lock_);
        if (--references_ == 0) last.swap(self_);
        return references_;
    }

    // What is known to be there needs no call to the owner.
    bool IsKnownToOffer(const GUID& id) {
        const std::lock_guard lock(lock_);
        return std::ranges::count(known_, id) > 0;
    }
    void RememberOffer(const GUID& id) {
        const std::lock_guard lock(lock_);
        if (std::ranges::count(known_, id) == 0) known_.push_back(id);
    }

    const std::shared_ptr<Apartment> owner;
    IUnknown* const object;  // for the owner's thread; alive as long as this and the apartment are

  private:
    std::mutex lock_;
    std::vector<GUID> known_;
    uint32_t references_ = 0;
    std::shared_ptr<RemoteObject> self_;  // while there are references
};

namespace {

using Work = std::function<HRESULT(IUnknown& object)>;

// Whatever leaves the work is the caller's failure, not the end of the thread that does it.
HRESULT RunGuarded(const Work& work, IUnknown* target) {
    const com_ptr<IUnknown> object(target);  // the apartment may end during the call
    try {
        return work(*object);
    } catch (const _com_error& error) {
        if (!error.Description().empty())
            SetErrorInfo(ErrorInfo{GUID{}, error.Source(), error.Description()});
        return FAILED(error.Error()) ? error.Error() : E_UNEXPECTED;
    } catch (const std::bad_alloc&) {
        return E_OUTOFMEMORY;
    } catch (...) {
        return E_UNEXPECTED;
    }
}

// Lives on the stack of the caller, who waits until it is answered.
struct PendingCall {
    const Work& work;
    const RemoteObject& remote;
    const HANDLE answered = CreateEvent(true, false);
    HRESULT result = RPC_E_DISCONNECTED;  // the answer to a call that nobody served
    std::optional<ErrorInfo> errorInfo{};
};

class IncomingCall final : public threads::QueuedCall {
  public:
    explicit IncomingCall(PendingCall& call) : QueuedCall(threads::CurrentThread().activity), call_(call) {}
    ~IncomingCall() override {
        const HANDLE answered = call_.answered;  // the caller goes on, and its stack with it, at once
        SetEvent(answered);
    }

  private:
    void Run() override {
        std::optional<ErrorInfo> errorInfo = GetErrorInfo();

        call_.result = RunGuarded(call_.work, call_.remote.object);
        call_.errorInfo = GetErrorInfo();

        SetErrorInfo(std::move(errorInfo));
    }

    PendingCall& call_;
};

struct ProxyFactories {
    std::mutex lock;
    std::map<GUID, ProxyFactory> byInterface;
};

ProxyFactory FindProxy(const GUID& interfaceId) {
    ProxyFactories& proxies = ProcessWide<ProxyFactories>();
    const std::lock_guard lock(proxies.lock);
    const auto found = proxies.byInterface.find(interfaceId);
    return found == proxies.byInterface.end() ? nullptr : found->second;
}

// On the thread of the apartment.
std::shared_ptr<RemoteObject> ExportObject(const std::shared_ptr<Apartment>& apartment, IUnknown& object) {
    com_ptr<IUnknown> identity;
    if (FAILED(object.QueryInterface(IUnknown::iid, identity.Receive()))) return nullptr;
    Apartment::Export& entry = apartment->exports[identity.Get()];
    std::shared_ptr<RemoteObject> remote = entry.remote.lock();
    if (!remote) {
        remote = std::make_shared<RemoteObject>(apartment, identity.Get());
        entry = {identity, remote};
    }
    return remote;
}

}  // namespace

void RegisterProxy(const GUID& interfaceId, ProxyFactory factory) {
    ProxyFactories& proxies = ProcessWide<ProxyFactories>();
    const std::lock_guard lock(proxies.lock);
    proxies.byInterface[interfaceId] = factory;
}

HRESULT CallOwner(RemoteObject& remote, const Work& work) {
    const std::shared_ptr<RemoteObject> held = remote.shared_from_this();  // a callback may drop the proxy
    if (remote.owner->IsCurrent()) return RunGuarded(work, remote.object);

    PendingCall call{work, remote};
    remote.owner->Post(std::make_unique<IncomingCall>(call));
    threads::WaitServingCalls({&call.answered, 1}, std::nullopt);
    if (FAILED(call.result)) SetErrorInfo(std::move(call.errorInfo));
    return call.result;
}

HRESULT QueryRemote(RemoteObject& remote, const GUID& id, void** object) {
    if (!object) return E_POINTER;
    *object = FindInterface(&remote, id);
    if (*object) {
        remote.AddRef();
        return S_OK;
    }

    const ProxyFactory makeProxy = FindProxy(id);
    if (remote.IsKnownToOffer(id)) {
        if (remote.owner->HasEnded()) return RPC_E_DISCONNECTED;
    } else {
        com_ptr<IUnknown> direct;
        const HRESULT hr = CallOwner(remote, [&](IUnknown& target) {
            com_ptr<IUnknown> found;
            const HRESULT queried = target.QueryInterface(id, found.Receive());
            if (found.As<IFreeThreaded>()) direct = std::move(found);
            return queried;
        });
        if (FAILED(hr)) return hr;
        if (direct) {
            *object = direct.Detach();
            return S_OK;
        }
        if (!makeProxy) return E_NOINTERFACE;
        remote.RememberOffer(id);
    }
    *object = com_ptr<IUnknown>(makeProxy(remote.shared_from_this())).Detach();
    return S_OK;
}

HRESULT PassedInterface::Put(IUnknown* object, const GUID& id) {
    *this = {};
    if (!object) return S_OK;
    com_ptr<IUnknown> offered;
    const HRESULT hr = object->QueryInterface(id, offered.Receive());
    if (FAILED(hr)) return hr;

    if (const auto remote = offered.As<RemoteObject>()) {
        remote_ = remote->shared_from_this();
        return S_OK;
    }
    // Who makes objects in the multithreaded apartment has them called by all of its threads anyway.
    const Thread& thread = threads::CurrentThread();
    if (thread.multithreaded || offered.As<IFreeThreaded>()) {
        direct_ = std::move(offered);
        return S_OK;
    }
    if (!thread.apartment) return CO_E_NOTINITIALIZED;
    if (id != IUnknown::iid && !FindProxy(id)) return E_NOINTERFACE;
    remote_ = ExportObject(thread.apartment, *offered);
    if (!remote_) return E_NOINTERFACE;
    remote_->RememberOffer(id);
    return S_OK;
}

HRESULT PassedInterface::Get(const GUID& id, void** object) const {
    if (!object) return E_POINTER;
    *object = nullptr;
    if (direct_) return direct_->QueryInterface(id, object);
    if (!remote_) return S_OK;
    if (remote_->owner->IsCurrent()) return remote_->object->QueryInterface(id, object);
    return QueryRemote(*remote_, id, object);
}

HRESULT PassedInterface::Call(const Work& work) const {
    if (direct_) return RunGuarded(work, direct_.Get());
    return remote_ ? CallOwner(*remote_, work) : E_POINTER;
}

}  // namespace com

HRESULT CoInitialize() {
    return CoInitializeEx(COINIT_APARTMENTTHREADED);
}

HRESULT CoInitializeEx(uint32_t mode) {
    Thread& thread = threads::CurrentThread();
    const bool multithreaded = !(mode & COINIT_APARTMENTTHREADED);
    if (thread.initialised > 0 && thread.multithreaded != multithreaded) return RPC_E_CHANGED_MODE;
    if (thread.initialised++ > 0) return S_FALSE;

    thread.multithreaded = multithreaded;
    if (!multithreaded) {
        auto apartment = std::make_shared<com::Apartment>(thread.self);
        const std::lock_guard lock(stateLock);
        thread.apartment = std::move(apartment);
    }
    return S_OK;
}

void CoUninitialize() {
    Thread& thread = threads::CurrentThread();
    if (thread.initialised == 0 || --thread.initialised > 0) return;
    thread.multithreaded = false;

    std::shared_ptr<com::Apartment> ended;
    decltype(thread.calls) unserved;
    {
        const std::lock_guard lock(stateLock);
        ended.swap(thread.apartment);
        unserved.swap(thread.calls);
    }
    unserved.clear();  // answers the callers
    if (ended) std::exchange(ended->exports, {}).clear();
}

uint64_t CoGetCurrentActivity() {
    return threads::CurrentThread().activity->GetNumber();
}

bool CoHoldsUpActivity(uint64_t activity) {
    return threads::CurrentThread().activity->HoldsUp(activity);
}

HRESULT CoWaitForMultipleHandles(uint32_t milliseconds, const HANDLE* handles, uint32_t count,
                                 uint32_t* index) {
    if (!index || count == 0) return E_INVALIDARG;
    const uint32_t result = threads::WaitServingCalls({handles, count}, threads::DeadlineIn(milliseconds));
    if (result == WAIT_FAILED) return E_INVALIDARG;
    if (result == WAIT_TIMEOUT) return RPC_S_CALLPENDING;
    *index = result >= WAIT_ABANDONED_0 ? result - WAIT_ABANDONED_0 : result;
    return S_OK;
}

namespace {

class GlobalInterfaceTable final : public ComObject<IGlobalInterfaceTable, IFreeThreaded> {
  public:
    HRESULT RegisterInterfaceInGlobal(IUnknown* object, const GUID& interfaceId, uint32_t* cookie) override {
        if (!object || !cookie) return E_INVALIDARG;
        *cookie = 0;
        com::PassedInterface passed;
        const HRESULT hr = passed.Put(object, interfaceId);
        if (FAILED(hr)) return hr;

        const std::lock_guard lock(lock_);
        do
            ++lastCookie_;
        while (lastCookie_ == 0 || registered_.contains(lastCookie_));
        registered_.emplace(lastCookie_, std::move(passed));
        *cookie = lastCookie_;
        return S_OK;
    }

    HRESULT GetInterfaceFromGlobal(uint32_t cookie, const GUID& interfaceId, void** object) override {
        if (!object) return E_POINTER;
        *object = nullptr;
        com::PassedInterface passed;
        {
            const std::lock_guard lock(lock_);
            const auto found = registered_.find(cookie);
            if (found == registered_.end()) return E_INVALIDARG;
            passed = found->second;
        }
        return passed.Get(interfaceId, object);
    }

    HRESULT RevokeInterfaceFromGlobal(uint32_t cookie) override {
        decltype(registered_)::node_type revoked;  // goes after the lock is released
        const std::lock_guard lock(lock_);
        revoked = registered_.extract(cookie);
        return revoked ? S_OK : E_INVALIDARG;
    }

  private:
    std::mutex lock_;
    std::map<uint32_t, com::PassedInterface> registered_;
    uint32_t lastCookie_ = 0;
};

HRESULT GetTable(const GUID& iid, void** object) {
    static GlobalInterfaceTable& table = *MakeObject<GlobalInterfaceTable>().Detach();
    return table.QueryInterface(iid, object);
}

[[maybe_unused]] const bool tableRegistered = (RegisterClass(CLSID_StdGlobalInterfaceTable, GetTable), true);

}  // namespace
