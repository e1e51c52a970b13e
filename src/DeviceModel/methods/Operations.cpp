/*
 * Starts methods from the store and keeps track of the one that is running. ExecuteMethod claims
 * the single place with a Run object, executes the method on the calling thread and gives the
 * place back when the object goes out of scope, also after an exception. Cancels and responses
 * that come in meanwhile find the method through running_, which runLock_ guards.
 */
#include "DeviceModel/methods/Operations.h"

#include "DeviceModel/BaseLibraryInterfaces.h"
#include "DeviceModel/methods/MethodEnvironment.h"
#include "DeviceModel/parameters/CommonServices.h"
#include "foundation/ControlNotifications.h"

// The method is the running one for its scope. Then the control that started it hears of the end, and may
// start the next one at once.
class COperations::Run {
  public:
    Run(COperations& operations, IMethod* method, std::u16string_view controlKey)
        : operations_(operations), controlKey_(controlKey) {
        const std::lock_guard lock(operations_.runLock_);
        // method_ stays null for a refused call, so its destructor neither frees the place of the
        // method that is running nor resets its cancel.
        if (operations_.running_) return;
        operations_.running_ = method_ = method;
        operations_.runningFor_ = controlKey_;
    }
    ~Run() {
        if (!method_) return;
        {
            const std::lock_guard lock(operations_.runLock_);
            operations_.running_ = nullptr;
            // Reset under the same lock as the clearing of running_: CancelMethod either sets the
            // event before this, for the run that ends here, or finds no running method and sets
            // nothing.
            ResetEvent(operations_.environment_.cancelled);
        }
        IControlNotifications* const controls = operations_.environment_.interfaces.uiManager;
        if (controls && !controlKey_.empty())
            controls->NotifyControl(controlKey_, ControlNotification::MethodEnded, u"");
    }
    Run(const Run&) = delete;
    Run& operator=(const Run&) = delete;

    bool IsRefused() const { return !method_; }

  private:
    COperations& operations_;
    std::u16string controlKey_;
    IMethod* method_ = nullptr;
};

COperations::COperations(CHARTMethodEnvironment& environment)
    : environment_(environment), store_(&environment.commonServices) {
    environment_.methodStore = &store_;
}

void COperations::Log(LogLevel level, std::u16string_view message, std::u16string_view detail) const {
    environment_.commonServices.GetLogger()->Log(level, message, detail);
}

IMethod* COperations::GetRunningMethod() const {
    const std::lock_guard lock(runLock_);
    return running_;
}

bool COperations::ExecuteMethod(int32_t methodId, std::u16string_view controlKey) {
    IMethod* const method = store_.GetMethod(methodId);
    // The store has logged the miss already.
    if (!method) return true;
    const Run run(*this, method, controlKey);
    if (!run.IsRefused())
        method->Execute(u"", controlKey, nullptr);
    else if (controlKey.empty())
        Log(LogLevel::Warning, u"Possible endless recursion in Method Layer. The Method is not executed!",
            u"There is a method call while another method is running. This is probably an Action which is "
            u"calling another action");
    else
        Log(LogLevel::Error, u"Possible Corruption in Method Layer.",
            u"There is a method call while another method is running. The Method is not executed!");
    return true;
}

bool COperations::ExecuteMethodByName(std::u16string_view name, std::u16string_view controlKey) {
    return ExecuteMethod(environment_.commonServices.GetLookup()->GetIDForName(name), controlKey);
}

IMethod* COperations::GetMethodByName(std::u16string_view name) const {
    return store_.GetMethod(environment_.commonServices.GetLookup()->GetIDForName(name));
}

bool COperations::CancelMethod() {
    {
        const std::lock_guard lock(runLock_);
        if (running_) {
            running_->Cancel();  // only sets an event
            return true;
        }
    }
    Log(LogLevel::Warning, u"Corruption in Method Layer", u"There is a cancel but no method is running.");
    return false;
}

void COperations::CancelMethodOf(std::u16string_view controlKey) {
    const std::lock_guard lock(runLock_);
    if (running_ && runningFor_ == controlKey) running_->Cancel();
}

bool COperations::CanClose() const {
    const IMethod* const method = GetRunningMethod();
    // A wait of 0 milliseconds only looks at the event. With an abort method registered the result
    // is false until the run is cancelled; without one, or with no run, it is true.
    return !method || !method->HasAbortMethods() ||
           WaitForSingleObject(environment_.cancelled, 0) == WAIT_OBJECT_0;
}

bool COperations::OnResponse(std::u16string_view answer) {
    // The lock is released before the call. The pointer stays valid even if the run ends in
    // between, since the store keeps its methods, replaced ones included.
    if (IMethod* const method = GetRunningMethod()) {
        method->OnResponse(answer);
        return true;
    }
    Log(LogLevel::Error, u"There was a response for a method which is not running", answer);
    return false;
}
