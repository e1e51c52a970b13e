// What a device method can ask for while it runs: pages for the user, values, texts. One method owns one
// library.
//
// Every page goes to the control that started the method, or to all of them. The entry points return when the
// user has answered; a cancel raises cancel_exception. Texts may embed values: "%{0}" is the parameter whose
// id comes first in `variables`, "%{count}" the method's own variable of that name.
//
// A cancel from outside counts for the whole run: in the method itself every page ends with cancel_exception.
// In its abort methods countdowns run to their end, so that these can do their work, while a page that waits
// for an answer ends at once: nobody is there any more to give one.
#pragma once

#include <cstdint>
#include <mutex>
#include <string>
#include <string_view>

#include "DeviceModel/methods/MessageExpansion.h"
#include "foundation/ControlNotifications.h"
#include "foundation/Threading.h"

class CBuiltInUIBase;
class ILocalVariableAccess;
class IVirtualMemory;
struct CMethodEnvironment;

class CBuiltInLibraryBase {
  public:
    enum class Entry : int32_t { Accepted = 0, Refused = 3 };

    CBuiltInLibraryBase(std::u16string_view caption, const CMethodEnvironment& environment);
    virtual ~CBuiltInLibraryBase() = default;
    CBuiltInLibraryBase(const CBuiltInLibraryBase&) = delete;
    CBuiltInLibraryBase& operator=(const CBuiltInLibraryBase&) = delete;

    // Pages

    void Acknowledge(std::u16string_view prompt, VariableIds variables = {});
    void PutMessage(std::u16string_view prompt, VariableIds variables = {});
    void Delay(int32_t seconds, std::u16string_view prompt, VariableIds variables = {});
    // Options are separated by ";"; the result is the index of the chosen one.
    int32_t SelectFromList(std::u16string_view prompt, VariableIds variables, std::u16string_view options);
    // These two read the values from the device again and again while they are on show.
    void DisplayDynamics(std::u16string_view prompt, VariableIds variables);
    int32_t SelectFromListAndDisplayDynamics(std::u16string_view prompt, VariableIds variables,
                                             std::u16string_view options);
    // The user edits a value. A refused entry changes nothing.
    Entry GetDevVarValue(std::u16string_view prompt, VariableIds variables, int32_t parameterId);
    Entry GetLocalVarValue(std::u16string_view prompt, VariableIds variables, std::u16string_view name);

    bool AssignValue(int32_t parameterId, float value);  // false: the parameter isn't numeric

    bool IsCancelled() const;  // the run, from outside

    // What the method does with its library

    struct Run {
        std::u16string controlKey;                // empty: pages go to every control
        IVirtualMemory* workingMemory = nullptr;  // that the method reads and writes
        ILocalVariableAccess* localVariables = nullptr;
        bool isAbortMethod = false;
    };
    void BeginRun(Run run) { run_ = std::move(run); }
    void EndRun() { run_.localVariables = nullptr; }
    void SetCaption(std::u16string_view key) { caption_ = key; }
    // From any thread. Answers to former pages are dropped; what is no method page raises.
    void DeliverResponse(std::u16string_view answer);

  protected:
    void ShowPageAndWait(CBuiltInUIBase& page);

    const std::u16string& GetCaption() const { return caption_; }
    const CMethodEnvironment& GetEnvironment() const { return environment_; }
    const Run& GetRun() const { return run_; }

  private:
    class PageOnShow;

    void Post(ControlNotification kind, std::u16string_view page) const;
    void Refresh(CBuiltInUIBase& page);
    CBuiltInEmbedVarBase Embed(VariableIds variables) const;

    std::u16string caption_;
    const CMethodEnvironment& environment_;
    Run run_;

    std::mutex pageLock_;  // over the page that takes answers, its document included
    CBuiltInUIBase* page_ = nullptr;
    Threading::CEvent answered_{false, false};
};
