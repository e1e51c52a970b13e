// The target of the message decoupler: its calls run on the decoupler window's thread, outside the call that
// asked.
#pragma once

#include <cstdint>

#include "platform/threads/Queue.h"

class IDecoupledMessages {
  public:
    virtual ~IDecoupledMessages() = default;
    virtual void OnMessage(uint32_t message, WPARAM wParam, LPARAM lParam) = 0;
    virtual void AsynchronousReleaseDTM() = 0;
};
