#include "platform/com/Classes.h"

#include <map>
#include <mutex>
#include <utility>

#include "platform/text/Text.h"
#include "platform/threads/ProcessWide.h"

namespace {

// Classes register themselves while the libraries load, in any order.
struct Registry {
    std::mutex mutex;
    std::map<GUID, ClassFactory> factories;
    std::map<std::u16string, std::u16string> values;  // keys in lower case
};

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
    ClassFactory factory;
    {
        Registry& registry = ProcessWide<Registry>();
        const std::scoped_lock lock(registry.mutex);
        const auto found = registry.factories.find(classId);
        if (found == registry.factories.end()) return REGDB_E_CLASSNOTREG;
        factory = found->second;
    }
    return factory(iid, object);
}

void SetClassesRootValue(std::u16string_view key, std::u16string_view value) {
    Registry& registry = ProcessWide<Registry>();
    const std::scoped_lock lock(registry.mutex);
    registry.values[text::ToLower(key)] = value;
}

std::optional<std::u16string> GetClassesRootValue(std::u16string_view key) {
    Registry& registry = ProcessWide<Registry>();
    const std::scoped_lock lock(registry.mutex);
    const auto found = registry.values.find(text::ToLower(key));
    return found == registry.values.end() ? std::nullopt : std::optional(found->second);
}

std::optional<std::u16string> ProgIDFromCLSID(const GUID& classId) {
    return GetClassesRootValue(u"CLSID\\" + StringFromGUID(classId) + u"\\ProgID");
}

std::optional<GUID> CLSIDFromProgID(std::u16string_view progId) {
    const auto value = GetClassesRootValue(std::u16string(progId) + u"\\CLSID");
    GUID classId;
    return value && GUIDFromString(*value, classId) ? std::optional(classId) : std::nullopt;
}
