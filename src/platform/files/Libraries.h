// Libraries that are opened while the process runs. Once opened they stay until it ends.
#pragma once

#include <string_view>

#include "platform/files/Files.h"

namespace files {

// Null: there is no such library, it can't be used, or it doesn't export the name.
void* FindExport(std::u16string_view library, const char* name);

template <class Function>
Function* FindFunction(std::u16string_view library, const char* name) {
    return reinterpret_cast<Function*>(FindExport(library, name));
}

}  // namespace files
