// The process-wide registry of classes: what can be created by id, and what hosts read about it.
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
HRESULT CoCreateInstance(const GUID& classId, const GUID& iid, void** object);

template <class Interface>
com_ptr<Interface> CreateInstance(const GUID& classId) {  // empty when any step fails
    com_ptr<Interface> object;
    return SUCCEEDED(CoCreateInstance(classId, Interface::iid, object.Receive())) ? object : nullptr;
}

// The classes root that installed components describe themselves in: keys such as
// "CLSID\{...}\InprocServer32", each with a default value.
void SetClassesRootValue(std::u16string_view key, std::u16string_view value);
std::optional<std::u16string> GetClassesRootValue(std::u16string_view key);  // keys ignore case
std::optional<std::u16string> ProgIDFromCLSID(const GUID& classId);          // "CLSID\{...}\ProgID"
std::optional<GUID> CLSIDFromProgID(std::u16string_view progId);             // "ProgID\CLSID"
