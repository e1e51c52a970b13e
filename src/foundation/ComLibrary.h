// The side of a library that hosts see: the classes that it offers, and how it registers them.
//
//   <progId> and <progId>.1                          the class, by name
//   CLSID\{...}\InprocServer32                       this library, one key for each class
//   AppID\{...}, AppID\<library>.DLL
#pragma once

#include <atomic>
#include <string>
#include <string_view>
#include <vector>

#include "platform/com/Classes.h"

struct LibraryClass {
    GUID classId;
    std::u16string_view progId;  // without the version; empty: hosts know the id
    std::u16string_view description;
    HRESULT (*create)(const GUID& iid, void** object);
    std::vector<std::u16string> keys = {};  // further ones below the class's own, "name" or "name=value"
};

class CComLibrary {
  public:
    CComLibrary(std::u16string_view name, std::u16string_view appId, std::vector<LibraryClass> classes)
        : name_(name), appId_(appId), classes_(std::move(classes)) {}

    // What DllCanUnloadNow and its sisters do.
    static HRESULT CanUnloadNow() { return uses > 0 ? S_FALSE : S_OK; }
    HRESULT GetClassObject(const GUID& classId, const GUID& iid, void** object) const;
    HRESULT Register() const;
    HRESULT Unregister() const;

    static std::atomic<int32_t> uses;  // objects that are alive, and the locks of hosts

  private:
    const std::u16string name_;
    const std::u16string appId_;
    const std::vector<LibraryClass> classes_;
};

// An object that a host gets keeps the library in use until its last destructor has run.
struct LibraryUse {
    LibraryUse() { ++CComLibrary::uses; }
    ~LibraryUse() { --CComLibrary::uses; }
    LibraryUse(const LibraryUse&) = delete;
    LibraryUse& operator=(const LibraryUse&) = delete;
};
template <class Object>
class Shared final : LibraryUse, public Object {
  public:
    using Object::Object;
};
