/*
 * Measures how long the DTM waits for its device by wrapping both directions of the talk. Channel
 * starts the time before it passes a request on, and Events, put in place of the DTM's own
 * callback by ConnectRequest, stops it when the response comes. Pauses made through Sleep are
 * added to the same sum. Requests, responses and readers may be on different threads, so the
 * figures are kept under lock_.
 */
#include "run/LineMeter.h"

class LineMeter::Events final
    : public ComObject<IFdtCommunicationEvents, IFdtCommunicationEvents2, IFreeThreaded> {
  public:
    Events(LineMeter& meter, com_ptr<IFdtCommunicationEvents> events)
        : meter_(meter), events_(std::move(events)) {}

    // Here and in the responses the time stops before the call is passed on, so what the DTM does
    // with it isn't counted as waiting.
    HRESULT OnAbort(BSTR reference) override {
        meter_.EndWaiting();
        return events_->OnAbort(reference);
    }
    HRESULT OnConnectResponse(BSTR invokeId, BSTR response) override {
        meter_.EndWaiting();
        return events_->OnConnectResponse(invokeId, response);
    }
    HRESULT OnConnectResponse2(BSTR invokeId, BSTR parentVersion, BSTR response) override {
        meter_.EndWaiting();
        // This object offers the second interface whether or not the DTM's does. Where the DTM
        // lacks it, the response goes to the older method, without the parent version.
        const auto events2 = events_.As<IFdtCommunicationEvents2>();
        return events2 ? events2->OnConnectResponse2(invokeId, parentVersion, response)
                       : events_->OnConnectResponse(invokeId, response);
    }
    HRESULT OnDisconnectResponse(BSTR invokeId, BSTR response) override {
        meter_.EndWaiting();
        return events_->OnDisconnectResponse(invokeId, response);
    }
    HRESULT OnTransactionResponse(BSTR invokeId, BSTR response) override {
        meter_.EndWaiting();
        return events_->OnTransactionResponse(invokeId, response);
    }

  private:
    // A bare reference: the meter must also outlive a callback that the channel still holds.
    LineMeter& meter_;
    const com_ptr<IFdtCommunicationEvents> events_;
};

class LineMeter::Channel final : public ComObject<IFdtCommunication, IFreeThreaded> {
  public:
    Channel(LineMeter& meter, com_ptr<IFdtCommunication> channel)
        : meter_(meter), channel_(std::move(channel)) {}

    HRESULT Abort(BSTR request) override {
        meter_.EndWaiting();
        return channel_->Abort(request);
    }
    HRESULT ConnectRequest(IFdtCommunicationEvents* events, BSTR invokeId, BSTR protocolId, BSTR request,
                           VARIANT_BOOL* result) override {
        // Let go of at the end of this call; a channel that answers later must hold a reference of
        // its own.
        const auto watched = MakeObject<Events>(meter_, com_ptr(events));
        // Must come before the request is passed on: the response may arrive before that call
        // returns, and its EndWaiting would then find nothing to stop.
        meter_.BeginWaiting();
        return channel_->ConnectRequest(watched.Get(), invokeId, protocolId, request, result);
    }
    HRESULT DisconnectRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result) override {
        meter_.BeginWaiting();
        return channel_->DisconnectRequest(invokeId, request, result);
    }
    HRESULT TransactionRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result) override {
        // Only transactions count as exchanges, and they count when asked for, whatever the
        // channel returns.
        meter_.BeginWaiting(true);
        return channel_->TransactionRequest(invokeId, request, result);
    }
    HRESULT GetSupportedProtocols(BSTR* result) override { return channel_->GetSupportedProtocols(result); }
    HRESULT SequenceBegin(BSTR sequence, VARIANT_BOOL* result) override {
        return channel_->SequenceBegin(sequence, result);
    }
    HRESULT SequenceStart(BSTR sequence, VARIANT_BOOL* result) override {
        return channel_->SequenceStart(sequence, result);
    }
    HRESULT SequenceEnd(BSTR sequence, VARIANT_BOOL* result) override {
        return channel_->SequenceEnd(sequence, result);
    }

  private:
    LineMeter& meter_;
    const com_ptr<IFdtCommunication> channel_;
};

com_ptr<IFdtCommunication> LineMeter::Watch(com_ptr<IFdtCommunication> channel) {
    return MakeObject<Channel>(*this, std::move(channel));
}

// A wait that is still running isn't included; EndWaiting adds it.
LineMeter::Duration LineMeter::GetWaitingTime() const {
    const std::lock_guard lock(lock_);
    return waited_;
}

uint32_t LineMeter::GetExchangeCount() const {
    const std::lock_guard lock(lock_);
    return exchanges_;
}

void LineMeter::Sleep(uint32_t milliseconds) const {
    const Moment start = std::chrono::steady_clock::now();
    // Sleeps without the lock, so that other threads can go on. What is added is the time that
    // really passed, not the milliseconds asked for.
    clock_.Sleep(milliseconds);
    const std::lock_guard lock(lock_);
    waited_ += std::chrono::steady_clock::now() - start;
}

void LineMeter::BeginWaiting(bool isExchange) {
    const std::lock_guard lock(lock_);
    if (isExchange) ++exchanges_;
    // Replaces a start that was never answered, so that one adds nothing to the sum.
    since_ = std::chrono::steady_clock::now();
}

void LineMeter::EndWaiting() {
    const std::lock_guard lock(lock_);
    // Without a start, as on an abort while nothing is pending, nothing is added. The reset keeps
    // a second end from counting the same wait twice.
    if (since_) waited_ += std::chrono::steady_clock::now() - *since_;
    since_.reset();
}
