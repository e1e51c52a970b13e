// The one implementation of a device method: gives the body fresh local variables and a memory to work on,
// turns every way in which it can end into an orderly end, and then runs the abort methods that it has added.
#pragma once

#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "DeviceModel/methods/HARTBuiltInLibrary.h"
#include "DeviceModel/methods/Method.h"
#include "DeviceModel/methods/MethodEnvironment.h"

class CMethodVariableVM;
class CVirtualMemory;

class CMethodBase : public IMethod {
  public:
    enum class Memory { Current, WorkingCopy };  // what a run works on; a copy is taken anew for each

    // The library belongs to the derived class, which may still be constructing it.
    CMethodBase(const CMethodEnvironment& environment, CBuiltInLibraryBase& library, int32_t id,
                std::u16string_view name, Memory memory);
    ~CMethodBase() override;

    std::u16string Execute(std::u16string_view arguments, std::u16string_view controlKey,
                           IMethod* parent) override;
    void Cancel() override;
    void OnResponse(std::u16string_view answer) override;
    IMethod* GetParentMethod() const override { return parent_; }
    IMethod* GetRunningAbortMethod() const override;
    std::u16string GetTitle() const override { return controlKey_; }
    int32_t GetId() const override { return id_; }
    std::u16string GetName() const override { return name_; }
    std::u16string GetLabel() const override { return labelKey_; }
    void SetLabel(std::u16string_view key) override;
    std::u16string GetHelp() const override { return helpKey_; }
    void SetHelp(std::u16string_view key) override { helpKey_ = key; }
    int32_t AddAbortMethod(IMethod* method) override;
    bool HasAbortMethods() const override;
    bool IsRunAsAbortMethod() const override { return isRunAsAbortMethod_; }
    void SetRunAsAbortMethod(bool on) override { isRunAsAbortMethod_ = on; }
    bool IsVisible() const override { return isVisible_; }
    void SetVisible(bool visible) override { isVisible_ = visible; }
    bool HasIcon() const override { return !icon_.empty(); }
    std::u16string GetIcon() const override { return icon_; }
    void SetIcon(std::u16string_view path) override { icon_ = path; }
    void SetButtonText(std::u16string_view text) override { buttonText_ = text; }
    std::u16string GetButtonText() const override { return buttonText_; }
    bool HasButtonText() const override { return !buttonText_.empty(); }
    void SetShowStartScreen(bool show) override { showsStartScreen_ = show; }
    bool GetShowStartScreen() const override { return showsStartScreen_; }

  protected:
    // The body. It may rely on everything below, and leaves by returning or by any exception.
    virtual std::u16string Run(std::u16string_view arguments, IMethod* parent) = 0;

    const CMethodEnvironment& GetEnvironment() const { return environment_; }
    IVirtualMemory& GetWorkingMemory() const { return *workingMemory_; }
    CMethodVariableVM& GetLocalVariables() const { return *localVariables_; }
    bool RemoveAbortMethod(int32_t id);            // the first of them; false: there is none
    bool HasFailed() const { return hasFailed_; }  // and the user has been told why
    [[noreturn]] void ProcessAbort() const;

  private:
    void BeginRun(bool isAbortMethod);
    void ShowStartScreen();
    void RunAbortMethods();

    const CMethodEnvironment& environment_;
    CBuiltInLibraryBase& library_;
    const int32_t id_;
    const std::u16string name_;
    const Memory memory_;
    std::u16string labelKey_;
    std::u16string helpKey_;
    std::u16string icon_;
    std::u16string buttonText_;
    bool isVisible_ = true;
    bool showsStartScreen_ = true;
    bool isRunAsAbortMethod_ = false;

    // Of the present run
    IMethod* parent_ = nullptr;
    std::u16string controlKey_;
    bool hasFailed_ = false;
    std::unique_ptr<CVirtualMemory> workingCopy_;
    IVirtualMemory* workingMemory_ = nullptr;
    std::unique_ptr<CMethodVariableVM> localVariables_;

    mutable std::mutex abortLock_;  // over what follows; nobody is called while it is held
    std::vector<IMethod*> abortMethods_;
    IMethod* runningAbortMethod_ = nullptr;
};

// With the commands of a HART device. While it runs, its body judges the response codes, not the
// communication service.
class CHARTMethodBase : public CMethodBase {
  public:
    CHARTMethodBase(const CHARTMethodEnvironment& environment, int32_t id, std::u16string_view name,
                    Memory memory = Memory::Current);

    std::u16string Execute(std::u16string_view arguments, std::u16string_view controlKey,
                           IMethod* parent) override;

  protected:
    CHARTBuiltInLibrary& GetLibrary() { return library_; }
    CHARTBuiltInMasks& GetMasks() { return library_.GetMasks(); }

  private:
    CHARTBuiltInLibrary library_;
};
