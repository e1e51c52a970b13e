// Device methods that nobody runs.
#pragma once

#include "DeviceModel/methods/Operations.h"

// Every function has an answer, so a test can derive from this class and override just the one it
// needs, as FakeOperations does with ExecuteMethod. Execution reports success without doing
// anything, and lookups return nullptr.
class SilentOperations : public IOperations {
  public:
    bool ExecuteMethod(int32_t, std::u16string_view) override { return true; }
    bool ExecuteMethodByName(std::u16string_view, std::u16string_view) override { return true; }
    bool CancelMethod() override { return false; }
    void CancelMethodOf(std::u16string_view) override {}
    bool CanClose() const override { return true; }
    bool OnResponse(std::u16string_view) override { return false; }
    IMethod* GetMethod(int32_t) const override { return nullptr; }
    IMethod* GetMethodByName(std::u16string_view) const override { return nullptr; }
    bool IsMethodRunning() const override { return false; }
};
