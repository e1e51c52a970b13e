// One device method: a procedure of the actuator, such as a trim or a loop test, that talks with the user
// page by page. Texts are keys of the language table.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

class IMethod {
  public:
    virtual ~IMethod() = default;

    // Runs the method once, on the caller's thread, and its abort methods if it ends early. The control key
    // names the user-interface control that gets its pages; an abort method uses its parent's. Nothing that
    // the body throws gets out of a run without a parent. The result is empty when the body didn't finish.
    virtual std::u16string Execute(std::u16string_view arguments, std::u16string_view controlKey,
                                   IMethod* parent) = 0;
    // Both from any thread. A cancel counts for the whole run, its abort methods included. An answer goes to
    // the page that waits, in whatever method of the run that is; without one it is dropped.
    virtual void Cancel() = 0;
    virtual void OnResponse(std::u16string_view answer) = 0;

    virtual IMethod* GetParentMethod() const = 0;        // of the latest run; null: it was started on its own
    virtual IMethod* GetRunningAbortMethod() const = 0;  // null: none is being run for this method
    virtual std::u16string GetTitle() const = 0;         // the control key of the present run

    virtual int32_t GetId() const = 0;
    virtual std::u16string GetName() const = 0;
    virtual std::u16string GetLabel() const = 0;  // also the caption of its pages
    virtual void SetLabel(std::u16string_view key) = 0;
    virtual std::u16string GetHelp() const = 0;
    virtual void SetHelp(std::u16string_view key) = 0;

    // What undoes the work of the run if it ends early. 0: added; 3: the list is full. Null raises.
    virtual int32_t AddAbortMethod(IMethod* method) = 0;
    virtual bool HasAbortMethods() const = 0;
    virtual bool IsRunAsAbortMethod() const = 0;  // the next run is one
    virtual void SetRunAsAbortMethod(bool on) = 0;

    // How menus offer it, and whether it begins by telling what it does.
    virtual bool IsVisible() const = 0;
    virtual void SetVisible(bool visible) = 0;
    virtual bool HasIcon() const = 0;
    virtual std::u16string GetIcon() const = 0;
    virtual void SetIcon(std::u16string_view path) = 0;
    virtual void SetButtonText(std::u16string_view text) = 0;
    virtual std::u16string GetButtonText() const = 0;
    virtual bool HasButtonText() const = 0;
    virtual void SetShowStartScreen(bool show) = 0;
    virtual bool GetShowStartScreen() const = 0;
};
