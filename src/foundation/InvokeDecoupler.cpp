#include "foundation/InvokeDecoupler.h"

#include "foundation/Guards.h"
#include "platform/com/Apartment.h"
#include "platform/threads/Handles.h"

bool CInvokeDecoupler::Invoke(std::unique_ptr<IDecoupledFunctionObject>&& work) {
    if (!work) return false;
    // Shared only because a thread's body must be copyable: the thread takes the work out and destroys it.
    const auto handedOver = std::make_shared<std::unique_ptr<IDecoupledFunctionObject>>(std::move(work));
    const HANDLE thread = CreateThread([handedOver] {
        const std::unique_ptr<IDecoupledFunctionObject> own = std::move(*handedOver);
        CoInitialize();
        LogErrors(u"", u"", [&] { own->Invoke(); });
        CoUninitialize();
        return 0u;
    });
    if (!thread) work = std::move(*handedOver);
    return thread != nullptr;
}
