/*
 * Carries calls to a user interface control into the apartment that it lives in, with one proxy
 * for each interface. The lambdas hold the arguments by reference, so they rely on Call returning
 * only after the control has answered.
 */
#include "contracts/DtmControl.h"

#include "platform/com/Apartment.h"

namespace {

struct ControlProxy final : com::Proxy<IDtmActiveXControl> {
    using Proxy::Proxy;

    HRESULT Init(BSTR invokeId, BSTR functionCall, IUnknown* dtm, VARIANT_BOOL* result) override {
        // A raw interface pointer can't simply be used in another apartment, so `dtm` is packed
        // here and unpacked inside the call. If either step fails, the control's Init isn't
        // reached.
        com::PassedInterface passed;
        const HRESULT hr = passed.Put(dtm, IUnknown::iid);
        if (FAILED(hr)) return hr;
        return Call([&](IDtmActiveXControl& control) {
            com_ptr<IUnknown> usable;
            const HRESULT fetched = passed.Get(IUnknown::iid, usable.Receive());
            return FAILED(fetched) ? fetched : control.Init(invokeId, functionCall, usable.Get(), result);
        });
    }
    HRESULT PrepareToRelease(VARIANT_BOOL* result) override {
        return Call([&](IDtmActiveXControl& control) { return control.PrepareToRelease(result); });
    }
};

struct UpdateUIProxy final : com::Proxy<IUpdateUI> {
    using Proxy::Proxy;

    HRESULT UpdateUI(int32_t kind, const _variant_t& payload) override {
        return Call([&](IUpdateUI& control) { return control.UpdateUI(kind, payload); });
    }
};

const com::ProxyRegistration<ControlProxy> control;
const com::ProxyRegistration<UpdateUIProxy> updateUI;

}  // namespace
