#include "foundation/InvokeDecoupler.h"

#include "foundation/Guards.h"
#include "platform/com/Apartment.h"
#include "platform/threads/Handles.h"

bool CInvokeDecoupler::Invoke(std::unique_ptr<IDecoupledFunctionObject> work) {
    if (!work) return false;
    // Shared only because a thread's body must be copyable. The thread holds the one reference, so the work
    // is never destroyed on the caller's thread.
    return CreateThread([own = std::shared_ptr<IDecoupledFunctionObject>(std::move(work))] {
               CoInitialize();
               LogErrors(u"", u"", [&] { own->Invoke(); });
               CoUninitialize();
               return 0u;
           }) != nullptr;
}
