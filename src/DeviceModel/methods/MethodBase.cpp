/*
 * Carries one run of a device method from its set-up to its clean-up. Execute prepares memory,
 * local variables and the built-in library in BeginRun, calls the Run body of the derived class
 * and catches the exceptions that come out of it. A run that didn't finish then executes its
 * registered abort methods as children, through the same Execute. Answers from the user interface
 * arrive on another thread and go to the running abort method, or else to the library; abortLock_
 * guards what both threads share.
 */
#include "DeviceModel/methods/MethodBase.h"

#include <algorithm>

#include "DeviceModel/BaseLibraryInterfaces.h"
#include "DeviceModel/hart/HARTCommunicationService.h"
#include "DeviceModel/methods/MethodExceptions.h"
#include "DeviceModel/methods/MethodVariables.h"
#include "DeviceModel/parameters/IParameters.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "fdt/HART/ConnectionScope.h"
#include "fdt/HART/HartAccessSynchron.h"
#include "foundation/Guards.h"
#include "foundation/LanguageSupport.h"

namespace {

constexpr size_t kMaxAbortMethods = 20;
constexpr int32_t kAdded = 0;
constexpr int32_t kListIsFull = 3;

}  // namespace

CMethodBase::CMethodBase(const CMethodEnvironment& environment, CBuiltInLibraryBase& library, int32_t id,
                         std::u16string_view name, Memory memory)
    : environment_(environment), library_(library), id_(id), name_(name), memory_(memory) {}

CMethodBase::~CMethodBase() = default;

void CMethodBase::SetLabel(std::u16string_view key) {
    labelKey_ = key;
    library_.SetCaption(key);
}

// A run

std::u16string CMethodBase::Execute(std::u16string_view arguments, std::u16string_view controlKey,
                                    IMethod* parent) {
    // The mark counts for one run. It is cleared here, so the same method can later be started as
    // an ordinary one.
    const bool isAbortMethod = std::exchange(isRunAsAbortMethod_, false);
    parent_ = parent;
    // A child takes over its parent's title and ignores its own controlKey argument; this is why
    // RunAbortMethods can pass an empty one.
    controlKey_ = parent ? parent->GetTitle() : std::u16string(controlKey);

    std::u16string result;
    bool isFinished = false;
    bool endsAbortList = false;
    hasFailed_ = false;
    try {
        BeginRun(isAbortMethod);
        // The user has begun it for the device that is connected, and prepares that one while pages wait. Its
        // abort methods may connect anew: the actuator has to get its loop current back.
        const CHartAccessSynchron* const access = environment_.interfaces.hartAccess;
        const CConnectionScope connection(access, access ? access->GetConnectionId() : 0);
        if (showsStartScreen_ && !controlKey_.empty() && !isAbortMethod) ShowStartScreen();
        result = Run(arguments, parent);
        isFinished = true;
    } catch (const cancel_exception&) {
    } catch (const method_abort_exception&) {
    } catch (const CBuiltInAbortException& abort) {
        // EndAbortList has its special meaning only inside an abort method. There it skips the
        // method's own abort list and leads to the TextException below, which stops the loop in
        // the parent's RunAbortMethods. In an ordinary run the same code is a failure like the
        // others, and the abort methods do run.
        endsAbortList = isAbortMethod && abort.code == CBuiltInAbortException::Code::EndAbortList;
        // Only this way of ending sets the flag. A cancel or another exception leaves it false,
        // though the result is empty then too.
        hasFailed_ = true;
        environment_.commonServices.GetLogger()->Log(Severity::Warning, name_, abort.message);
    } catch (...) {
        LogCurrentException(name_, u"CMethodBase::Execute");
    }
    // The library was given a plain pointer to the local variables, so its run ends before they
    // are destroyed. This is reached after an exception in BeginRun as well.
    library_.EndRun();
    localVariables_.reset();

    if (!isFinished && !endsAbortList) RunAbortMethods();
    {
        // The list is emptied only after the abort methods have run, so HasAbortMethods, and with
        // it COperations::CanClose, still takes them into account meanwhile.
        const std::lock_guard lock(abortLock_);
        abortMethods_.clear();
        runningAbortMethod_ = nullptr;
    }
    if (endsAbortList)
        throw TextException("Abort method list processing is terminated by method_abort() builtin.");
    return result;
}

void CMethodBase::BeginRun(bool isAbortMethod) {
    IVirtualMemory& current = *environment_.parameters.GetCurrentMemory();
    workingMemory_ = &current;
    if (memory_ == Memory::WorkingCopy) {
        workingCopy_ = std::make_unique<CVirtualMemory>(nullptr, environment_.commonServices, u"WorkingVM",
                                                        current.IsOnline());
        environment_.initializeParameters(*workingCopy_);
        const ValueScope scope(environment_.parameters);
        current.GetBufferAdministration()->CopyOut(*workingCopy_->GetBuffer(false));
        workingCopy_->RunUpdaters(true);
        workingCopy_->AddNotificationTarget(controlKey_);
        workingCopy_->SetNotificationSink(environment_.interfaces.uiManager);
        workingMemory_ = workingCopy_.get();
    }
    localVariables_ =
        std::make_unique<CMethodVariableVM>(environment_.commonServices, u"MethodLocalVariables");
    library_.BeginRun({.controlKey = controlKey_,
                       .workingMemory = workingMemory_,
                       .localVariables = localVariables_.get(),
                       .isAbortMethod = isAbortMethod});
}

void CMethodBase::ShowStartScreen() {
    const std::u16string help =
        GetLanguageText(helpKey_.empty() ? u"METHOD_START_NO_HELP_AVAILABLE" : std::u16string_view(helpKey_));
    library_.Acknowledge(help + u"\n\n" + GetLanguageText(u"METHOD_START_SCREEN_NOTE"));
}

void CMethodBase::ProcessAbort() const {
    throw method_abort_exception();
}

// Abort methods

int32_t CMethodBase::AddAbortMethod(IMethod* method) {
    // Nothing may begin that nobody would undo.
    if (!method) throw TextException("There is no such abort method.");
    const std::lock_guard lock(abortLock_);
    // With 20 entries the call returns 3 and leaves the list as it was. A method that is added
    // twice is also run twice.
    if (abortMethods_.size() == kMaxAbortMethods) return kListIsFull;
    abortMethods_.push_back(method);
    return kAdded;
}

bool CMethodBase::RemoveAbortMethod(int32_t id) {
    const std::lock_guard lock(abortLock_);
    const auto found = std::ranges::find(abortMethods_, id, &IMethod::GetId);
    if (found == abortMethods_.end()) return false;
    abortMethods_.erase(found);
    return true;
}

bool CMethodBase::HasAbortMethods() const {
    const std::lock_guard lock(abortLock_);
    return !abortMethods_.empty();
}

IMethod* CMethodBase::GetRunningAbortMethod() const {
    const std::lock_guard lock(abortLock_);
    return runningAbortMethod_;
}

void CMethodBase::RunAbortMethods() {
    std::vector<IMethod*> methods;
    {
        const std::lock_guard lock(abortLock_);
        // The loop works on a copy, because the lock can't be held while a method runs: OnResponse
        // needs it on the other thread to find the running abort method.
        methods = abortMethods_;
    }
    const CBaseException error = HoldErrors(u"CMethodBase::RunAbortMethods", [&] {
        for (IMethod* method : methods) {
            {
                const std::lock_guard lock(abortLock_);
                runningAbortMethod_ = method;
            }
            method->SetRunAsAbortMethod(true);
            // A failure inside an abort method is caught in its own Execute, so the next one still
            // gets its turn.
            method->Execute(u"", u"", this);
        }
    });
    if (error.IsSet())
        environment_.commonServices.GetLogger()->Log(
            Severity::Error, u"There is an exception while processing abort method list.",
            error.GetMessage());
}

// Other threads

void CMethodBase::Cancel() {
    // The event stays set while the abort methods run, since COperations resets it after Execute
    // has returned.
    SetEvent(environment_.cancelled);
}

void CMethodBase::OnResponse(std::u16string_view answer) {
    if (IMethod* const abortMethod = GetRunningAbortMethod())
        abortMethod->OnResponse(answer);
    else
        library_.DeliverResponse(answer);
}

// HART

CHARTMethodBase::CHARTMethodBase(const CHARTMethodEnvironment& environment, int32_t id,
                                 std::u16string_view name, Memory memory)
    : CMethodBase(environment, library_, id, name, memory), library_(u"", environment) {}

std::u16string CHARTMethodBase::Execute(std::u16string_view arguments, std::u16string_view controlKey,
                                        IMethod* parent) {
    struct OwnResponseCodes {
        explicit OwnResponseCodes(IHARTCommunication& service) : communication(service) {
            communication.SetResponseCodeHandlingSuppressed(true);
        }
        ~OwnResponseCodes() { communication.SetResponseCodeHandlingSuppressed(false); }
        IHARTCommunication& communication;
    };
    // The guard also restores the handling when the base class raises at the end of an abort list.
    const OwnResponseCodes own(GetEnvironment().communication);
    return CMethodBase::Execute(arguments, controlKey, parent);
}
