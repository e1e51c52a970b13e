#include "platform/files/Libraries.h"

#include <dlfcn.h>

void* files::FindExport(std::u16string_view library, const char* name) {
    // Its objects may have threads that still run when the last of them has gone: it is never closed.
    void* const handle = dlopen(ToNative(library).c_str(), RTLD_NOW | RTLD_LOCAL | RTLD_NODELETE);
    return handle ? dlsym(handle, name) : nullptr;
}
