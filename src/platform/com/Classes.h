// The process-wide registry of classes: what can be created by id, and what hosts read about it.
//
// It is empty when a process starts. A host that wants the components of a folder registers them:
//
//     RegisterServers(u"C:\\plant\\dtms");
//     const auto dtm = CreateInstance<IDtm>(*CLSIDFromProgID(u"QX_Pravant_HART.DTMCore"));
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "platform/com/Unknown.h"

// Makes an object and asks it for the interface.
using ClassFactory = std::function<HRESULT(const GUID& iid, void** object)>;

// Classes that the process itself offers. A second registration of an id replaces the first; a null factory
// removes it.
void RegisterClass(const GUID& classId, ClassFactory factory);
// Such a class, or that of the library under "CLSID\{...}\InprocServer32".
HRESULT CoCreateInstance(const GUID& classId, const GUID& iid, void** object);

template <class Interface>
com_ptr<Interface> CreateInstance(const GUID& classId) {  // empty when any step fails
    com_ptr<Interface> object;
    return SUCCEEDED(CoCreateInstance(classId, Interface::iid, object.Receive())) ? object : nullptr;
}

// What a library's DllGetClassObject gives out.
struct IClassFactory : IUnknown {
    using Base = IUnknown;
    static constexpr GUID iid = "{00000001-0000-0000-C000-000000000046}"_guid;

    virtual HRESULT CreateInstance(IUnknown* outer, const GUID& interfaceId, void** object) = 0;
    virtual HRESULT LockServer(int32_t lock) = 0;
};

// Calls the DllRegisterServer of every library in the folder that has one. Those that fail are left out; the
// result tells how many didn't.
uint32_t RegisterServers(std::u16string_view folder);

// The classes root that installed components describe themselves in: keys such as
// "CLSID\{...}\InprocServer32", each with a default value and named ones. Keys and names ignore case.
void SetClassesRootValue(std::u16string_view key, std::u16string_view value, std::u16string_view name = {});
std::optional<std::u16string> GetClassesRootValue(std::u16string_view key, std::u16string_view name = {});
void DeleteClassesRootKey(std::u16string_view key);                  // with all that is below it
std::optional<std::u16string> ProgIDFromCLSID(const GUID& classId);  // "CLSID\{...}\ProgID"
std::optional<GUID> CLSIDFromProgID(std::u16string_view progId);     // "ProgID\CLSID"
