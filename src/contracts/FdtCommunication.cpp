/*
 * Forwards calls on IFdtCommunication to the real channel through com::Proxy's Call. The lambdas
 * capture their arguments by reference, so the texts and result pointers have to stay valid until
 * Call returns. ConnectRequest is the one method that also hands over an object, and it carries
 * that in a com::PassedInterface.
 */
#include "contracts/FdtCommunication.h"

#include "platform/com/Apartment.h"

namespace {

struct CommunicationProxy final : com::Proxy<IFdtCommunication> {
    using Proxy::Proxy;

    HRESULT Abort(BSTR request) override {
        return Call([&](IFdtCommunication& channel) { return channel.Abort(request); });
    }
    HRESULT ConnectRequest(IFdtCommunicationEvents* events, BSTR invokeId, BSTR protocolId, BSTR request,
                           VARIANT_BOOL* result) override {
        com::PassedInterface passed;
        // Packed before Call and unpacked inside the lambda, so the channel gets the pointer that
        // Get returns and not the caller's own. If packing fails, the channel isn't asked.
        const HRESULT hr = passed.Put(events, IFdtCommunicationEvents::iid);
        if (FAILED(hr)) return hr;
        return Call([&](IFdtCommunication& channel) {
            com_ptr<IFdtCommunicationEvents> usable;
            const HRESULT fetched = passed.Get(IFdtCommunicationEvents::iid, usable.Receive());
            // usable drops its reference when the lambda ends. A channel that wants to send
            // answers later has to take its own.
            return FAILED(fetched)
                       ? fetched
                       : channel.ConnectRequest(usable.Get(), invokeId, protocolId, request, result);
        });
    }
    HRESULT DisconnectRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result) override {
        return Call(
            [&](IFdtCommunication& channel) { return channel.DisconnectRequest(invokeId, request, result); });
    }
    HRESULT TransactionRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result) override {
        return Call([&](IFdtCommunication& channel) {
            return channel.TransactionRequest(invokeId, request, result);
        });
    }
    HRESULT GetSupportedProtocols(BSTR* result) override {
        return Call([&](IFdtCommunication& channel) { return channel.GetSupportedProtocols(result); });
    }
    HRESULT SequenceBegin(BSTR sequence, VARIANT_BOOL* result) override {
        return Call([&](IFdtCommunication& channel) { return channel.SequenceBegin(sequence, result); });
    }
    HRESULT SequenceStart(BSTR sequence, VARIANT_BOOL* result) override {
        return Call([&](IFdtCommunication& channel) { return channel.SequenceStart(sequence, result); });
    }
    HRESULT SequenceEnd(BSTR sequence, VARIANT_BOOL* result) override {
        return Call([&](IFdtCommunication& channel) { return channel.SequenceEnd(sequence, result); });
    }
};

// Registers through its constructor during static initialization; nothing else refers to it.
const com::ProxyRegistration<CommunicationProxy> registration;

}  // namespace
