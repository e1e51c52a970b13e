#include "platform/com/Classes.h"

#include <map>
#include <mutex>
#include <utility>

#include "platform/files/Libraries.h"
#include "platform/text/Text.h"
#include "platform/threads/ProcessWide.h"

namespace {

using Values =
    std::map<std::u16string, std::u16string>;  // by their names in lower case; the default has none

// Classes register themselves while the libraries load, in any order.
struct Registry {
    std::mutex mutex;
    std::map<GUID, ClassFactory> factories;
    std::map<std::u16string, Values> keys;  // in lower case
};

using GetClassObjectFunction = HRESULT(const GUID& classId, const GUID& iid, void** object);
using RegisterFunction = HRESULT();

HRESULT CreateFromLibrary(const GUID& classId, const GUID& iid, void** object) {
    const auto path = GetClassesRootValue(u"CLSID\\" + StringFromGUID(classId) + u"\\InprocServer32");
    auto* const getClassObject =
        path ? files::FindFunction<GetClassObjectFunction>(*path, "DllGetClassObject") : nullptr;
    if (!getClassObject) return REGDB_E_CLASSNOTREG;
    com_ptr<IClassFactory> factory;
    const HRESULT hr = getClassObject(classId, IClassFactory::iid, factory.Receive());
    return FAILED(hr) ? hr : factory->CreateInstance(nullptr, iid, object);
}

}  // namespace

void RegisterClass(const GUID& classId, ClassFactory factory) {
    // What stood there before is destroyed with the parameter, when the lock is free again.
    Registry& registry = ProcessWide<Registry>();
    const std::scoped_lock lock(registry.mutex);
    if (factory) {
        std::swap(registry.factories[classId], factory);
    } else if (const auto found = registry.factories.find(classId); found != registry.factories.end()) {
        std::swap(found->second, factory);
        registry.factories.erase(found);
    }
}

HRESULT CoCreateInstance(const GUID& classId, const GUID& iid, void** object) {
    if (!object) return E_POINTER;
    *object = nullptr;
    ClassFactory factory = [&](const GUID& id, void** made) { return CreateFromLibrary(classId, id, made); };
    {
        Registry& registry = ProcessWide<Registry>();
        const std::scoped_lock lock(registry.mutex);
        const auto found = registry.factories.find(classId);
        if (found != registry.factories.end()) factory = found->second;
    }
    return factory(iid, object);
}

uint32_t RegisterServers(std::u16string_view folder) {
    uint32_t count = 0;
    for (const files::FolderEntry& entry : files::ListFolder(folder)) {
        if (entry.isFolder || !entry.name.ends_with(u".so")) continue;
        const std::u16string path = std::u16string(folder) + u"\\" + entry.name;
        auto* const registerServer = files::FindFunction<RegisterFunction>(path, "DllRegisterServer");
        if (registerServer && SUCCEEDED(registerServer())) ++count;
    }
    return count;
}

void SetClassesRootValue(std::u16string_view key, std::u16string_view value, std::u16string_view name) {
    Registry& registry = ProcessWide<Registry>();
    const std::scoped_lock lock(registry.mutex);
    registry.keys[text::ToLower(key)][text::ToLower(name)] = value;
}

std::optional<std::u16string> GetClassesRootValue(std::u16string_view key, std::u16string_view name) {
    Registry& registry = ProcessWide<Registry>();
    const std::scoped_lock lock(registry.mutex);
    const auto values = registry.keys.find(text::ToLower(key));
    if (values == registry.keys.end()) return std::nullopt;
    const auto found = values->second.find(text::ToLower(name));
    return found == values->second.end() ? std::nullopt : std::optional(found->second);
}

void DeleteClassesRootKey(std::u16string_view key) {
    const std::u16string deleted = text::ToLower(key);
    Registry& registry = ProcessWide<Registry>();
    const std::scoped_lock lock(registry.mutex);
    std::erase_if(registry.keys, [&](const auto& entry) {
        return entry.first == deleted || entry.first.starts_with(deleted + u"\\");
    });
}

std::optional<std::u16string> ProgIDFromCLSID(const GUID& classId) {
    return GetClassesRootValue(u"CLSID\\" + StringFromGUID(classId) + u"\\ProgID");
}

std::optional<GUID> CLSIDFromProgID(std::u16string_view progId) {
    const auto value = GetClassesRootValue(std::u16string(progId) + u"\\CLSID");
    GUID classId;
    return value && GUIDFromString(*value, classId) ? std::optional(classId) : std::nullopt;
}
