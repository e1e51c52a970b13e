// Runs device methods, one at a time, on the caller's thread.
#pragma once

#include <cstdint>
#include <functional>
#include <mutex>
#include <string_view>

#include "DeviceModel/methods/MethodStore.h"
#include "foundation/Logger.h"

struct CHARTMethodEnvironment;

class IOperations {
  public:
    virtual ~IOperations() = default;
    // Returns when the method has ended. Always true: a method's outcome doesn't come back here, so to its
    // callers a method has failed only when it raises. The control key names the user-interface control that
    // gets the method's pages; empty: all of them.
    virtual bool ExecuteMethod(int32_t methodId, std::u16string_view controlKey) = 0;
    virtual bool ExecuteMethodByName(std::u16string_view name, std::u16string_view controlKey) = 0;
    virtual bool CancelMethod() = 0;  // false: none runs
    // That control has gone. Methods that others have started go on.
    virtual void CancelMethodOf(std::u16string_view controlKey) = 0;
    // False: a method has begun what it has to undo. A cancelled one does that by itself.
    virtual bool CanClose() const = 0;
    virtual bool OnResponse(std::u16string_view answer) = 0;
    virtual IMethod* GetMethod(int32_t methodId) const = 0;
    virtual IMethod* GetMethodByName(std::u16string_view name) const = 0;
    virtual bool IsMethodRunning() const = 0;
};

class COperations final : public IOperations {
  public:
    explicit COperations(CHARTMethodEnvironment& environment);  // which gets the method store from here

    bool ExecuteMethod(int32_t methodId, std::u16string_view controlKey) override;
    bool ExecuteMethodByName(std::u16string_view name, std::u16string_view controlKey) override;
    bool CancelMethod() override;
    void CancelMethodOf(std::u16string_view controlKey) override;
    bool CanClose() const override;
    bool OnResponse(std::u16string_view answer) override;
    IMethod* GetMethod(int32_t methodId) const override { return store_.GetMethod(methodId); }
    IMethod* GetMethodByName(std::u16string_view name) const override;
    bool IsMethodRunning() const override { return GetRunningMethod() != nullptr; }

  private:
    class Run;

    IMethod* GetRunningMethod() const;
    void Log(LogLevel level, std::u16string_view message, std::u16string_view detail) const;

    CHARTMethodEnvironment& environment_;
    CMethodStore store_;

    // Over the running method and its cancel: one that comes too late doesn't meet the next run. Nobody is
    // called while it is held.
    mutable std::mutex runLock_;
    IMethod* running_ = nullptr;
    std::u16string runningFor_;  // the key of the control that started it
};
