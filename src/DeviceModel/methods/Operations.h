// Runs device methods, one at a time, on the caller's thread.
#pragma once

#include <cstdint>
#include <string_view>

class IMethod;

class IOperations {
  public:
    virtual ~IOperations() = default;
    // Returns when the method has ended. Always true: a method's outcome doesn't come back here, so to its
    // callers a method has failed only when it raises. The control key names the user-interface control that
    // gets the method's pages; empty: all of them.
    virtual bool ExecuteMethod(int32_t methodId, std::u16string_view controlKey) = 0;
    virtual bool ExecuteMethodByName(std::u16string_view name, std::u16string_view controlKey) = 0;
    virtual bool CancelMethod() = 0;  // false: none runs
    virtual bool CanClose() const = 0;
    virtual bool OnResponse(std::u16string_view answer) = 0;
    virtual IMethod* GetMethod(int32_t methodId) const = 0;
    virtual IMethod* GetMethodByName(std::u16string_view name) const = 0;
    virtual bool IsMethodRunning() const = 0;
};
