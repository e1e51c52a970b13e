// A parent channel that says word for word what a test wants, whenever it wants: for answers that no channel
// should give. What channels do with a device is SimulatedChannel's.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "contracts/FdtCommunication.h"

// Hands each request to onRequest, which by default sends the prepared texts to the sink from the
// last ConnectRequest. Serve records the request, then calls onRequest within the caller's call. A
// test can replace onRequest to hold requests back, and later call Answer or EndConnection itself.
// Nothing is locked, so requests and events must not be used by two threads at once.
class ScriptedChannel final : public ComObject<IFdtCommunication> {
  public:
    struct Request {
        std::u16string call, invokeId, document;
    };

    std::u16string reference = u"the connection";
    std::u16string version = u"major='1' minor='2' release='1' build='0'";  // empty: a channel that has none
    std::u16string disconnectResponse = u"<FDT/>";
    std::u16string transactionResponse =  // to command 0
        u"<FDT><DataExchangeResponse commandNumber='0'><Status deviceStatus='0'><CommandResponse value='0'/>"
        u"</Status></DataExchangeResponse></FDT>";

    // In order of arrival; they stay here until the test removes them.
    std::vector<Request> requests;
    // Null until the first ConnectRequest, so Answer and EndConnection need one before them.
    com_ptr<IFdtCommunicationEvents> events;
    std::function<void(const Request&)> onRequest = [this](const Request& request) { Answer(request); };

    // Sends the texts as they stand at this moment, so a test can change them between two
    // requests. The transaction response doesn't depend on the request's command or data.
    void Answer(const Request& request) const {
        const _bstr_t id(request.invokeId);
        if (request.call == u"Disconnect")
            events->OnDisconnectResponse(id.GetBSTR(), _bstr_t(disconnectResponse).GetBSTR());
        if (request.call == u"Transaction")
            events->OnTransactionResponse(id.GetBSTR(), _bstr_t(transactionResponse).GetBSTR());
        // Aborts and sequences have no response and end here.
        if (request.call != u"Connect") return;
        const _bstr_t response(u"<FDT><ConnectResponse communicationReference='" + reference + u"'/></FDT>");
        if (version.empty()) {
            events->OnConnectResponse(id.GetBSTR(), response.GetBSTR());
        } else {
            const _bstr_t parent(
                u"<FDT xmlns:dtmInfo='x-schema:DTMInformationSchema.xml'><dtmInfo:FDTVersion " + version +
                u"/></FDT>");
            // With a version set, the sink must also offer the second events interface.
            events.As<IFdtCommunicationEvents2>()->OnConnectResponse2(id.GetBSTR(), parent.GetBSTR(),
                                                                      response.GetBSTR());
        }
    }
    void EndConnection() const { events->OnAbort(_bstr_t(reference).GetBSTR()); }

    HRESULT Abort(BSTR request) override { return Serve(u"Abort", nullptr, request, nullptr); }
    HRESULT ConnectRequest(IFdtCommunicationEvents* sink, BSTR invokeId, BSTR, BSTR request,
                           VARIANT_BOOL* result) override {
        // Set before Serve, since the default onRequest answers at once through this sink.
        events = sink;
        return Serve(u"Connect", invokeId, request, result);
    }
    HRESULT DisconnectRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result) override {
        return Serve(u"Disconnect", invokeId, request, result);
    }
    HRESULT TransactionRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result) override {
        return Serve(u"Transaction", invokeId, request, result);
    }
    HRESULT GetSupportedProtocols(BSTR*) override { return E_NOTIMPL; }
    HRESULT SequenceBegin(BSTR sequence, VARIANT_BOOL* result) override {
        return Serve(u"SequenceBegin", nullptr, sequence, result);
    }
    HRESULT SequenceStart(BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT SequenceEnd(BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }

  private:
    HRESULT Serve(const char16_t* call, BSTR invokeId, BSTR document, VARIANT_BOOL* result) {
        // Abort has no result to fill and passes null. The others report acceptance whatever
        // onRequest does.
        if (result) *result = VARIANT_TRUE;
        requests.push_back({call, std::u16string(TextOf(invokeId)), std::u16string(TextOf(document))});
        // A copy, because an answer may lead to another request within onRequest, and the vector
        // may then move its elements.
        const Request request = requests.back();
        onRequest(request);
        return S_OK;
    }
};
