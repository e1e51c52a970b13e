// Starts a thread that runs a member function of an object.
#pragma once

#include "foundation/Threading.h"

namespace Threading {

template <class Target>
class CThreadRunner {
  public:
    virtual ~CThreadRunner() = default;

    // The function's result is the thread's exit code. Not valid: the thread could not be started.
    ThreadInfo Start(Target* object, uint32_t (Target::*function)()) {
        uint32_t id = 0;
        const HANDLE handle = CreateThread([object, function] { return (object->*function)(); }, &id);
        return ThreadInfo(handle, id);
    }
};

}  // namespace Threading
