// The functions that a host calls by name. Each library includes this once, below its GetLibrary.
#pragma once

#include "foundation/ComLibrary.h"

#define EXPORTED extern "C" __attribute__((visibility("default")))

EXPORTED HRESULT DllCanUnloadNow() {
    return CComLibrary::CanUnloadNow();
}

EXPORTED HRESULT DllGetClassObject(const GUID& classId, const GUID& iid, void** object) {
    return GetLibrary().GetClassObject(classId, iid, object);
}

EXPORTED HRESULT DllRegisterServer() {
    return GetLibrary().Register();
}

EXPORTED HRESULT DllUnregisterServer() {
    return GetLibrary().Unregister();
}
