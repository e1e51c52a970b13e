/*
 * Forwards a DTM's calls to the interfaces of its frame, with one com::Proxy type for each
 * interface. A method wraps the same method of the real object in a lambda and lets Call run it.
 * GetDTMForSystemTag is the exception: it brings an object back, which takes a second step after
 * Call. The registrations at the end make the proxies known, so a proxy without one there would
 * stay unregistered.
 */
#include "contracts/FdtFrame.h"

#include "platform/com/Apartment.h"

namespace {

struct ContainerProxy final : com::Proxy<IFdtContainer> {
    using Proxy::Proxy;

    HRESULT GetXMLSchemaPath(BSTR* result) override {
        return Call([&](IFdtContainer& frame) { return frame.GetXMLSchemaPath(result); });
    }
    // Two answers come back: the HRESULT tells whether the call worked, the result whether the
    // frame agreed. A call can succeed and still bring VARIANT_FALSE, so callers need to look at
    // both. VARIANT_TRUE is -1, not 1.
    HRESULT LockDataSet(BSTR systemTag, VARIANT_BOOL* result) override {
        return Call([&](IFdtContainer& frame) { return frame.LockDataSet(systemTag, result); });
    }
    HRESULT UnlockDataSet(BSTR systemTag, VARIANT_BOOL* result) override {
        return Call([&](IFdtContainer& frame) { return frame.UnlockDataSet(systemTag, result); });
    }
    HRESULT SaveRequest(BSTR systemTag, VARIANT_BOOL* result) override {
        return Call([&](IFdtContainer& frame) { return frame.SaveRequest(systemTag, result); });
    }
};

// An event isn't sent and forgotten. The lambdas refer to the caller's arguments, so the texts
// must live until Call has returned, and a failure comes back as the HRESULT.
struct EventsProxy final : com::Proxy<IDtmEvents> {
    using Proxy::Proxy;

    HRESULT OnApplicationClosed(BSTR invokeId) override {
        return Call([&](IDtmEvents& frame) { return frame.OnApplicationClosed(invokeId); });
    }
    HRESULT OnDownloadFinished(BSTR invokeId, VARIANT_BOOL success) override {
        return Call([&](IDtmEvents& frame) { return frame.OnDownloadFinished(invokeId, success); });
    }
    HRESULT OnErrorMessage(BSTR systemTag, BSTR message) override {
        return Call([&](IDtmEvents& frame) { return frame.OnErrorMessage(systemTag, message); });
    }
    HRESULT OnFunctionChanged(BSTR systemTag) override {
        return Call([&](IDtmEvents& frame) { return frame.OnFunctionChanged(systemTag); });
    }
    HRESULT OnInvokedFunctionFinished(BSTR invokeId, VARIANT_BOOL success) override {
        return Call([&](IDtmEvents& frame) { return frame.OnInvokedFunctionFinished(invokeId, success); });
    }
    HRESULT OnOnlineStateChanged(BSTR systemTag, VARIANT_BOOL online) override {
        return Call([&](IDtmEvents& frame) { return frame.OnOnlineStateChanged(systemTag, online); });
    }
    HRESULT OnParameterChanged(BSTR systemTag, BSTR parameter) override {
        return Call([&](IDtmEvents& frame) { return frame.OnParameterChanged(systemTag, parameter); });
    }
    HRESULT OnPreparedToRelease(BSTR systemTag) override {
        return Call([&](IDtmEvents& frame) { return frame.OnPreparedToRelease(systemTag); });
    }
    HRESULT OnPreparedToReleaseCommunication(BSTR systemTag) override {
        return Call([&](IDtmEvents& frame) { return frame.OnPreparedToReleaseCommunication(systemTag); });
    }
    HRESULT OnPrint(BSTR systemTag, BSTR functionCall) override {
        return Call([&](IDtmEvents& frame) { return frame.OnPrint(systemTag, functionCall); });
    }
    HRESULT OnProgress(BSTR systemTag, BSTR title, int16_t percent, VARIANT_BOOL show) override {
        return Call([&](IDtmEvents& frame) { return frame.OnProgress(systemTag, title, percent, show); });
    }
    HRESULT OnScanResponse(BSTR invokeId, BSTR response) override {
        return Call([&](IDtmEvents& frame) { return frame.OnScanResponse(invokeId, response); });
    }
    HRESULT OnUploadFinished(BSTR invokeId, VARIANT_BOOL success) override {
        return Call([&](IDtmEvents& frame) { return frame.OnUploadFinished(invokeId, success); });
    }
};

// Apart from EventsProxy because IDtmEvents2 derives from IUnknown and not from IDtmEvents. It has
// its own iid and is asked for by itself, so a frame may offer one without the other.
struct Events2Proxy final : com::Proxy<IDtmEvents2> {
    using Proxy::Proxy;

    HRESULT OnStateTransition(BSTR systemTag, BSTR transition) override {
        return Call([&](IDtmEvents2& frame) { return frame.OnStateTransition(systemTag, transition); });
    }
};

// Its method has the name and signature of the one in EventsProxy, but it belongs to another
// interface. Each proxy has to forward to its own, since a frame may have just one of them.
struct ScanEventsProxy final : com::Proxy<IDtmScanEvents> {
    using Proxy::Proxy;

    HRESULT OnScanResponse(BSTR invokeId, BSTR response) override {
        return Call([&](IDtmScanEvents& frame) { return frame.OnScanResponse(invokeId, response); });
    }
};

struct AuditTrailEventsProxy final : com::Proxy<IDtmAuditTrailEvents> {
    using Proxy::Proxy;

    // The start and the end of a transaction can be declined through the result; the events
    // between them bring back an HRESULT alone.
    HRESULT OnStartTransaction(BSTR systemTag, VARIANT_BOOL* result) override {
        return Call([&](IDtmAuditTrailEvents& frame) { return frame.OnStartTransaction(systemTag, result); });
    }
    HRESULT OnAuditTrailEvent(BSTR systemTag, BSTR event) override {
        return Call([&](IDtmAuditTrailEvents& frame) { return frame.OnAuditTrailEvent(systemTag, event); });
    }
    HRESULT OnEndTransaction(BSTR systemTag, VARIANT_BOOL* result) override {
        return Call([&](IDtmAuditTrailEvents& frame) { return frame.OnEndTransaction(systemTag, result); });
    }
};

struct ActiveXProxy final : com::Proxy<IFdtActiveX> {
    using Proxy::Proxy;

    HRESULT OpenActiveXControlRequest(BSTR systemTag, BSTR functionCall, VARIANT_BOOL* result) override {
        return Call([&](IFdtActiveX& frame) {
            return frame.OpenActiveXControlRequest(systemTag, functionCall, result);
        });
    }
    // Closing goes by invoke id, while opening goes by system tag and function call.
    HRESULT CloseActiveXControlRequest(BSTR invokeId, VARIANT_BOOL* result) override {
        return Call([&](IFdtActiveX& frame) { return frame.CloseActiveXControlRequest(invokeId, result); });
    }
};

struct DialogProxy final : com::Proxy<IFdtDialog> {
    using Proxy::Proxy;

    // Lasts as long as the user takes to answer, so the calling thread is held up until then. By
    // the COM rules for returned texts, the caller frees the answer with SysFreeString.
    HRESULT UserDialog(BSTR systemTag, BSTR userMessage, BSTR* answer) override {
        return Call([&](IFdtDialog& frame) { return frame.UserDialog(systemTag, userMessage, answer); });
    }
};

struct TopologyProxy final : com::Proxy<IFdtTopology> {
    using Proxy::Proxy;

    HRESULT GetChildNodes(BSTR systemTag, BSTR channelPath, BSTR* result) override {
        return Call([&](IFdtTopology& frame) { return frame.GetChildNodes(systemTag, channelPath, result); });
    }
    // Here the system tag is what the frame gives back, the one for the new child. In the other
    // methods of this proxy it goes in.
    HRESULT CreateChild(BSTR description, BSTR channelPath, BSTR* systemTag) override {
        return Call(
            [&](IFdtTopology& frame) { return frame.CreateChild(description, channelPath, systemTag); });
    }
    HRESULT DeleteChild(BSTR systemTag, BSTR channelPath, VARIANT_BOOL* result) override {
        return Call([&](IFdtTopology& frame) { return frame.DeleteChild(systemTag, channelPath, result); });
    }
    HRESULT GetDTMForSystemTag(BSTR systemTag, IUnknown** dtm) override {
        // The pointer is cleared before anything can fail, so the caller finds null after an error
        // and not an old value.
        if (!dtm) return E_POINTER;
        *dtm = nullptr;
        // Lives outside the lambda because it links both halves: it is filled while the frame is
        // being called and emptied after Call has returned.
        com::PassedInterface passed;
        const HRESULT hr = Call([&](IFdtTopology& frame) {
            // Holds the frame's reference until Put is done, then releases it as the lambda ends.
            com_ptr<IUnknown> found;
            const HRESULT asked = frame.GetDTMForSystemTag(systemTag, found.Receive());
            // A failure of the frame goes back as it is. A success code is replaced by the result
            // of Put, so an S_FALSE from the frame doesn't reach the caller.
            return FAILED(asked) ? asked : passed.Put(found.Get(), IUnknown::iid);
        });
        // Unpacked out here on the caller's side, the reverse of an interface that goes in as an
        // argument, which is packed outside and unpacked in the lambda. The iid has to fit the
        // type behind the cast, here IUnknown for both.
        return FAILED(hr) ? hr : passed.Get(IUnknown::iid, reinterpret_cast<void**>(dtm));
    }
    // Takes the system tag, not the pointer. A reference that the caller holds from
    // GetDTMForSystemTag still needs its own Release.
    HRESULT ReleaseDTMForSystemTag(BSTR systemTag, VARIANT_BOOL* result) override {
        return Call([&](IFdtTopology& frame) { return frame.ReleaseDTMForSystemTag(systemTag, result); });
    }
};

// The four methods have the same signature, so a body that forwards to the wrong number would
// compile without a word. Both texts pass through in their order, unread.
struct ExplorerProxy final : com::Proxy<IExplorerViewServices> {
    using Proxy::Proxy;

    HRESULT Method1(BSTR first, BSTR second) override {
        return Call([&](IExplorerViewServices& frame) { return frame.Method1(first, second); });
    }
    HRESULT Method2(BSTR first, BSTR second) override {
        return Call([&](IExplorerViewServices& frame) { return frame.Method2(first, second); });
    }
    HRESULT Method3(BSTR first, BSTR second) override {
        return Call([&](IExplorerViewServices& frame) { return frame.Method3(first, second); });
    }
    HRESULT Method4(BSTR first, BSTR second) override {
        return Call([&](IExplorerViewServices& frame) { return frame.Method4(first, second); });
    }
};

// Each object registers its proxy type in its constructor, during static initialization and from
// top to bottom. Their names are local to this file. A new proxy needs a line of its own here.
const com::ProxyRegistration<ContainerProxy> container;
const com::ProxyRegistration<EventsProxy> events;
const com::ProxyRegistration<Events2Proxy> events2;
const com::ProxyRegistration<ScanEventsProxy> scanEvents;
const com::ProxyRegistration<AuditTrailEventsProxy> auditTrailEvents;
const com::ProxyRegistration<ActiveXProxy> activeX;
const com::ProxyRegistration<DialogProxy> dialog;
const com::ProxyRegistration<TopologyProxy> topology;
const com::ProxyRegistration<ExplorerProxy> explorer;

}  // namespace
