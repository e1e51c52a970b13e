// Reference-counted interfaces, the smart pointer that holds them, and the base of the objects behind them.
//
// An interface names its id and the interface it extends:
//     struct IDtmInformation : IUnknown {
//         using Base = IUnknown;
//         static constexpr GUID iid = "{...}"_guid;
//         virtual HRESULT GetInformation(BSTR* result) = 0;
//     };
#pragma once

#include <atomic>
#include <concepts>
#include <cstdint>
#include <utility>

#include "platform/com/Error.h"
#include "platform/com/Types.h"

struct IUnknown {
    static constexpr GUID iid = "{00000000-0000-0000-C000-000000000046}"_guid;

    virtual HRESULT QueryInterface(const GUID& id, void** object) = 0;
    virtual uint32_t AddRef() = 0;
    virtual uint32_t Release() = 0;

  protected:
    ~IUnknown() = default;
};

// Holds one reference. Using an empty pointer raises _com_error(E_POINTER); it never crashes.
template <class Interface>
class com_ptr {
  public:
    com_ptr() = default;
    com_ptr(std::nullptr_t) {}
    com_ptr(Interface* object) : object_(object) {
        if (object_) object_->AddRef();
    }
    com_ptr(const com_ptr& other) : com_ptr(other.object_) {}
    com_ptr(com_ptr&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
    template <class Derived>
    requires std::convertible_to<Derived*, Interface*> com_ptr(const com_ptr<Derived>& other)
        : com_ptr(other.Get()) {}
    com_ptr& operator=(com_ptr other) noexcept {
        std::swap(object_, other.object_);
        return *this;
    }
    ~com_ptr() {
        if (object_) object_->Release();
    }

    Interface* Detach() { return std::exchange(object_, nullptr); }

    Interface* Get() const { return object_; }
    Interface* operator->() const {
        if (!object_) throw _com_error(E_POINTER);
        return object_;
    }
    Interface& operator*() const { return *operator->(); }
    explicit operator bool() const { return object_ != nullptr; }

    struct Place {
        Interface** object;
        operator Interface**() const { return object; }
        operator void**() const { return reinterpret_cast<void**>(object); }
    };
    Place Receive() {  // for "out" arguments; drops what was held
        *this = nullptr;
        return {&object_};
    }

    // The same object's other interface; empty when it has none (or when this is empty).
    template <class Other>
    com_ptr<Other> As() const {
        com_ptr<Other> other;
        if (object_) object_->QueryInterface(Other::iid, other.Receive());
        return other;
    }

    friend bool operator==(const com_ptr& a, const com_ptr& b) { return a.object_ == b.object_; }

  private:
    Interface* object_ = nullptr;
};

// An object that answers to this can be called from any thread: it is handed to other apartments as it is.
struct IFreeThreaded : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{6E1C1F0A-52C4-4F2B-9F53-7C1B3E0D9A11}"_guid;
};

namespace com {

template <class Interface>
void* FindInterface(Interface* object, const GUID& id) {
    if (id == Interface::iid) return object;
    if constexpr (requires { typename Interface::Base; })
        return FindInterface(static_cast<typename Interface::Base*>(object), id);
    else
        return nullptr;
}

}  // namespace com

// Implements IUnknown for a class with these interfaces. Create such objects with MakeObject.
//
// FinalRelease runs when the last reference has gone, before the destructors. References that are taken and
// dropped meanwhile don't count.
template <class First, class... Others>
class ComObject : public First, public Others... {
  public:
    HRESULT QueryInterface(const GUID& id, void** object) override {
        if (!object) return E_POINTER;
        *object = com::FindInterface<First>(this, id);
        if (!*object) static_cast<void>(((*object = com::FindInterface<Others>(this, id)) || ...));
        if (!*object) return E_NOINTERFACE;
        AddRef();
        return S_OK;
    }
    uint32_t AddRef() override { return references_.fetch_add(1, std::memory_order_relaxed) + 1; }
    uint32_t Release() override {
        const uint32_t left = references_.fetch_sub(1, std::memory_order_acq_rel) - 1;
        if (left == 0) {
            references_ = kEnding;
            FinalRelease();
            delete this;
        }
        return left;
    }

  protected:
    ComObject() = default;
    virtual void FinalRelease() {}
    ComObject(const ComObject&) = delete;
    ComObject& operator=(const ComObject&) = delete;
    virtual ~ComObject() = default;

  private:
    static constexpr uint32_t kEnding = 0xC0000000;  // far from 0 both ways

    std::atomic<uint32_t> references_{0};
};

// Adds interfaces to a class that is such an object already.
template <class Object, class... Interfaces>
class ExtendedObject : public Object, public Interfaces... {
  public:
    HRESULT QueryInterface(const GUID& id, void** object) override {
        if (!object) return E_POINTER;
        *object = nullptr;
        if (id != IUnknown::iid)  // which has to be the same one always
            static_cast<void>(((*object = com::FindInterface<Interfaces>(this, id)) || ...));
        if (!*object) return Object::QueryInterface(id, object);
        AddRef();
        return S_OK;
    }
    uint32_t AddRef() override { return Object::AddRef(); }
    uint32_t Release() override { return Object::Release(); }

  protected:
    using Object::Object;
};

template <class Object, class... Arguments>
com_ptr<Object> MakeObject(Arguments&&... arguments) {
    return com_ptr<Object>(new Object(std::forward<Arguments>(arguments)...));
}
