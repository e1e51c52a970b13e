// The process's one object of a type, made on first use. It is never destroyed: other threads may still use
// it while the process ends.
#pragma once

#include <memory>

template <class Object>
Object& ProcessWide() {
    static Object& object = *std::make_unique<Object>().release();
    return object;
}
