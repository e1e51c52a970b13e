// The registry of the device model's memories, and the one lock over the values of all of them.
#pragma once

#include <cstdint>

#include "DeviceModel/parameters/IVirtualMemory.h"

class IParameters {
  public:
    virtual ~IParameters() = default;
    virtual bool AddMemory(IVirtualMemory* memory, MemoryKind kind) = 0;  // false: there is one of that kind
    // An unknown kind or memory raises a standard exception, here and below.
    virtual void SelectMemory(MemoryKind kind) = 0;
    virtual void SelectMemoryLike(const IVirtualMemory& memory) = 0;
    virtual IVirtualMemory* GetMemory(MemoryKind kind) const = 0;
    virtual IVirtualMemory* GetCurrentMemory() const = 0;
    virtual MemoryKind GetCurrentKind() const = 0;
    virtual ValueLock& GetLock() const = 0;  // for a ValueScope
    virtual bool IsModified(MemoryKind kind) const = 0;
};
