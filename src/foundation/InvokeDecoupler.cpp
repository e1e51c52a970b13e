#include "foundation/InvokeDecoupler.h"

#include "foundation/Guards.h"
#include "platform/com/Apartment.h"
#include "platform/threads/Handles.h"

bool CInvokeDecoupler::Invoke(std::unique_ptr<IDecoupledFunctionObject> work) {
    if (!work) return false;
    // Shared, because a thread's body is copied; the last copy goes with the thread.
    const std::shared_ptr<IDecoupledFunctionObject> shared = std::move(work);
    return CreateThread([shared] {
               CoInitialize();
               LogErrors(u"", u"", [&] { shared->Invoke(); });
               CoUninitialize();
               return 0u;
           }) != nullptr;
}
