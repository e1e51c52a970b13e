// The smallest parent channel: it does with each request what a test has told it, and answers for the device,
// which echoes the data of every command unless told otherwise.
#pragma once

#include <functional>
#include <mutex>
#include <string>
#include <vector>

#include "contracts/FdtCommunication.h"
#include "foundation/Conversions.h"
#include "platform/text/Numbers.h"
#include "platform/threads/Handles.h"

// Plays a communication channel: it records requests, lets a test choose the reaction to them and
// sends built responses to the sink that came with ConnectRequest. Connects, disconnects,
// transactions and sequences end in Serve, which records first, then asks reaction, then answers
// within the call, from a new thread or not at all. Answer writes the response document, for a
// transaction from what device returns. One mutex guards the recorded requests, the threads and
// the sink, and it is free while events or the test's functions run, so these may call back into
// the channel.
class ParentChannel final : public ComObject<IFdtCommunication, IFreeThreaded> {
  public:
    // Refuse and Fail differ for the caller: Refuse returns S_OK with VARIANT_FALSE as the result,
    // Fail returns E_FAIL. KeepSilent looks like an accepted request whose response never comes.
    enum class Reaction { Answer, AnswerFromOtherThread, KeepSilent, Refuse, Fail, AbortFromOtherThread };
    struct Request {
        std::u16string call, invokeId, document;
    };
    struct DeviceAnswer {
        std::u16string data;  // hexadecimal, as in the request
        int code = 8;
        int deviceStatus = 64;
        std::u16string kind = u"CommandResponse";  // or CommunicationStatus: the bus lost the exchange
    };

    // The threads work on this object, so they must end before its members go.
    ~ParentChannel() override { WaitForThreads(); }

    // False: it is called on the thread that made it, as a channel inside the frame is.
    bool isFreeThreaded = true;
    // All set before the requests; read by whichever thread sends or answers them.
    std::function<Reaction(const Request&)> reaction = [](const Request&) { return Reaction::Answer; };
    // Runs on the thread that answers, so under AnswerFromOtherThread it may run beside the test's
    // own code.
    std::function<DeviceAnswer(int command, const std::u16string& data)> device =
        [](int, const std::u16string& data) { return DeviceAnswer{data}; };
    std::u16string reference = u"the connection";
    std::u16string version = u"major='1' minor='2' release='1' build='0'";  // empty: a channel that has none
    std::u16string disconnectAnswer = u"<FDT><DisconnectResponse/></FDT>";

    std::vector<Request> Requests() const {
        const std::lock_guard lock(lock_);
        return requests_;
    }
    // Hands out a counted pointer, so the sink stays alive for the caller even if another
    // ConnectRequest replaces it meanwhile.
    com_ptr<IFdtCommunicationEvents> Events() const {
        const std::lock_guard lock(lock_);
        return events_;
    }
    // Returns once the late answers and aborts have been delivered, so a test can also call it
    // before it looks at the outcome.
    void WaitForThreads() {
        for (;;) {
            std::vector<HANDLE> threads;
            {
                const std::lock_guard lock(lock_);
                // Taken out under the lock but waited for without it: a thread may need the lock
                // itself to finish, as Events does. An answer may also lead to new requests that
                // start more threads, so the loop goes on until it finds none.
                threads.swap(threads_);
            }
            if (threads.empty()) return;
            for (const HANDLE& thread : threads)
                WaitForSingleObject(thread, INFINITE);
        }
    }

    // Public so that a test can keep a request silent first and answer it later, with the request
    // that it got from Requests or reaction.
    void Answer(const Request& request) {
        const com_ptr<IFdtCommunicationEvents> events = Events();
        const _bstr_t id(request.invokeId);
        if (request.call == u"Disconnect") {
            events->OnDisconnectResponse(id.GetBSTR(), _bstr_t(disconnectAnswer).GetBSTR());
        } else if (request.call == u"Transaction") {
            // The quote is part of the name that Value looks for, so requests must put these
            // attributes in double quotes.
            const std::u16string command = Value(request.document, u"commandNumber=\"");
            const DeviceAnswer reply =
                device(text::ParseInt32(command, 10).value, Value(request.document, u"byteArray=\""));
            // With the default device, a request with commandNumber="3" and byteArray="0A" gets
            // command 3 and data 0A back, deviceStatus 64 and a CommandResponse of 8.
            const _bstr_t answer(
                u"<FDT xmlns='x-schema:FDTHARTCommunicationSchema.xml'"
                u" xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><DataExchangeResponse commandNumber='" +
                command + u"'><fdt:CommunicationData byteArray='" + reply.data +
                u"'/><Status deviceStatus='" + CConversions::to_string(reply.deviceStatus) + u"'><" +
                reply.kind + u" value='" + CConversions::to_string(reply.code) +
                u"'/></Status></DataExchangeResponse></FDT>");
            events->OnTransactionResponse(id.GetBSTR(), answer.GetBSTR());
        } else {
            const _bstr_t answer(
                u"<FDT xmlns='x-schema:FDTHARTCommunicationSchema.xml'>"
                u"<ConnectResponse communicationReference='" +
                reference + u"'/></FDT>");
            if (version.empty()) {
                events->OnConnectResponse(id.GetBSTR(), answer.GetBSTR());
            } else {
                const _bstr_t versionDocument(
                    u"<FDT xmlns:dtmInfo='x-schema:DTMInformationSchema.xml'><dtmInfo:FDTVersion " + version +
                    u"/></FDT>");
                // A channel with a version reports it through the second events interface, which
                // the sink must then have.
                events.As<IFdtCommunicationEvents2>()->OnConnectResponse2(
                    id.GetBSTR(), versionDocument.GetBSTR(), answer.GetBSTR());
            }
        }
    }

    HRESULT QueryInterface(const GUID& id, void** object) override {
        // Hiding the interface is all that isFreeThreaded does; the locks work the same either
        // way.
        if (id == IFreeThreaded::iid && !isFreeThreaded) return E_NOINTERFACE;
        return ComObject::QueryInterface(id, object);
    }
    // Recorded only: reaction isn't asked and no event follows.
    HRESULT Abort(BSTR request) override {
        Record({u"Abort", u"", std::u16string(TextOf(request))});
        return S_OK;
    }
    HRESULT ConnectRequest(IFdtCommunicationEvents* events, BSTR invokeId, BSTR, BSTR request,
                           VARIANT_BOOL* result) override {
        {
            const std::lock_guard lock(lock_);
            // The sink must be stored before Serve, which may answer before this call returns.
            events_ = events;
        }
        return Serve(u"Connect", invokeId, request, result);
    }
    HRESULT DisconnectRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result) override {
        return Serve(u"Disconnect", invokeId, request, result);
    }
    HRESULT TransactionRequest(BSTR invokeId, BSTR request, VARIANT_BOOL* result) override {
        return Serve(u"Transaction", invokeId, request, result);
    }
    HRESULT GetSupportedProtocols(BSTR* result) override {
        *result = _bstr_t(u"<FDT/>").Detach();
        return S_OK;
    }
    HRESULT SequenceBegin(BSTR sequence, VARIANT_BOOL* result) override {
        return Serve(u"SequenceBegin", nullptr, sequence, result);
    }
    HRESULT SequenceStart(BSTR sequence, VARIANT_BOOL* result) override {
        return Serve(u"SequenceStart", nullptr, sequence, result);
    }
    HRESULT SequenceEnd(BSTR sequence, VARIANT_BOOL* result) override {
        return Serve(u"SequenceEnd", nullptr, sequence, result);
    }

  private:
    // The text between the end of name and the next quote. If byteArray=" (11 characters) is found
    // at 20 and the closing quote at 35, the value starts at 31 and has 35 - 20 - 11 = 4
    // characters. Without the name it is empty.
    static std::u16string Value(const std::u16string& document, std::u16string_view name) {
        const size_t start = document.find(name);
        if (start == std::u16string::npos) return {};
        const size_t end = document.find(u'"', start + name.size());
        return document.substr(start + name.size(), end - start - name.size());
    }

    void Record(const Request& request) {
        const std::lock_guard lock(lock_);
        requests_.push_back(request);
    }

    // The thread takes over the work, which must outlive this call, and its handle is kept for
    // WaitForThreads.
    void FromOtherThread(std::function<void()> work) {
        const HANDLE thread = CreateThread([work = std::move(work)] {
            work();
            return 0u;
        });
        const std::lock_guard lock(lock_);
        threads_.push_back(thread);
    }

    HRESULT Serve(const char16_t* call, BSTR invokeId, BSTR document, VARIANT_BOOL* result) {
        const Request request{call, std::u16string(TextOf(invokeId)), std::u16string(TextOf(document))};
        // Recorded before reaction runs, so Requests already includes this one when the reaction
        // asks for it.
        Record(request);
        *result = VARIANT_TRUE;
        switch (reaction(request)) {
            case Reaction::Answer:
                Answer(request);
                break;
            case Reaction::AnswerFromOtherThread:
                // The request is captured by value, because Serve may have returned before the
                // thread answers.
                FromOtherThread([this, request] { Answer(request); });
                break;
            case Reaction::AbortFromOtherThread:
                // Names the connection by the same reference that the connect response gave out.
                FromOtherThread([this] { Events()->OnAbort(_bstr_t(reference).GetBSTR()); });
                break;
            case Reaction::KeepSilent:
                break;
            case Reaction::Refuse:
                *result = VARIANT_FALSE;
                break;
            case Reaction::Fail:
                return E_FAIL;
        }
        return S_OK;
    }

    // Mutable, because the const readers lock it too.
    mutable std::mutex lock_;
    std::vector<Request> requests_;
    std::vector<HANDLE> threads_;
    com_ptr<IFdtCommunicationEvents> events_;
};
