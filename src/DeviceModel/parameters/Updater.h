// Keeps parameters that depend on others up to date. The parameter that holds an updater owns and calls it.
#pragma once

class IMenuBuilder;
class IOperations;
class IVirtualMemory;

class CUpdaterBase {
  public:
    CUpdaterBase(IVirtualMemory& memory, IOperations* operations, IMenuBuilder* menuBuilder)
        : memory_(memory), operations_(operations), menuBuilder_(menuBuilder) {}
    virtual ~CUpdaterBase() = default;
    virtual void OnValueChanged() = 0;
    virtual void OnRawValueSet() = 0;

    void SetMenuBuilder(IMenuBuilder* menuBuilder) { menuBuilder_ = menuBuilder; }

  protected:
    IVirtualMemory& GetMemory() const { return memory_; }
    IOperations* GetOperations() const { return operations_; }
    IMenuBuilder* GetMenuBuilder() const { return menuBuilder_; }  // null until there are menus

  private:
    IVirtualMemory& memory_;
    IOperations* operations_;
    IMenuBuilder* menuBuilder_;
};
