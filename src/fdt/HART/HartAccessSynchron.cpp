/*
 * Turns connecting, disconnecting and data exchange into blocking round trips: a fresh invoke id,
 * an XML request handed to the provider, a wait for the answer to that id, and a check for errors
 * before anything is read from it. Some answers also steer later connections, because they update
 * the identity of the device, the stored short address and the unconfirmed move. Connect tries the
 * stored address first and falls back to the address of that move. SetProvider has to come before
 * all of this, since a missing provider raises NotInitialized.
 */
#include "fdt/HART/HartAccessSynchron.h"

#include "fdt/HART/ConnectionScope.h"
#include "fdt/HART/ErrorCodes.h"
#include "foundation/Conversions.h"
#include "foundation/Guards.h"
#include "foundation/XMLLoader.h"
#include "foundation/XMLUtilities.h"
#include "platform/threads/Handles.h"

namespace {

// Long scans are legal: only an answer, an abort or the provider's shutdown ends a wait.
constexpr uint32_t kNoTimeLimit = INFINITE;

constexpr uint8_t kIdentify = 0;
constexpr uint8_t kWritePollingAddress = 6;  // request and answer begin with it
constexpr uint8_t kReadPollingAddress = 7;   // likewise

// Reads the first two hexadecimal digits and ignores the rest: "0F01" gives 15. Callers make sure
// that two digits are there.
uint8_t GetPollingAddress(std::u16string_view data) {
    return CConversions::to_byte(data.substr(0, 2), 16);
}

// Type and serial number, in the answer to kIdentify.
std::u16string GetIdentity(std::u16string_view answer) {
    // Two digits make a byte, so the type is bytes 1 and 2 and the serial number bytes 9 to 11,
    // ten digits together. A shorter answer gives an empty identity, which ConnectToMovedDevice
    // takes as nothing to look for.
    constexpr size_t kType = 2, kSerialNumber = 18, kEnd = 24;  // in digits
    if (answer.size() < kEnd) return {};
    return std::u16string(answer.substr(kType, 4)) += answer.substr(kSerialNumber, kEnd - kSerialNumber);
}

}  // namespace

void CHartAccessSynchron::SetConnectionParameters(std::u16string_view tag, uint8_t shortAddress,
                                                  std::u16string_view systemTag,
                                                  const SchemaVersion& version) {
    tag_ = tag;
    // A different address from the caller overrides what was known about a move. The same address
    // keeps it, so connecting again with unchanged parameters can still find the moved device.
    if (std::exchange(shortAddress_, shortAddress) != shortAddress) unconfirmedMove_.reset();
    systemTag_ = systemTag;
    version_ = version;
}

void CHartAccessSynchron::Connect(std::u16string_view tag, uint8_t shortAddress,
                                  std::u16string_view systemTag, const SchemaVersion& version) {
    SetConnectionParameters(tag, shortAddress, systemTag, version);
    Connect();
}

void CHartAccessSynchron::Connect() {
    // The error is held back so that the second address gets its chance. If that fails too, the
    // caller sees this first error, the one about the address it knows.
    const CBaseException error =
        HoldErrors(u"CHartAccessSynchron::Connect", [&] { ConnectTo(shortAddress_); });
    if (error.IsSet() && !ConnectToMovedDevice()) throw error;
}

// False: it isn't there. Another device may have had that address before.
bool CHartAccessSynchron::ConnectToMovedDevice() {
    // Without an identity there is no way to tell the moved device from another one at that
    // address.
    if (!unconfirmedMove_ || unconfirmedMove_->device.empty()) return false;
    const Location here = u"CHartAccessSynchron::ConnectToMovedDevice";
    const Move move = *unconfirmedMove_;
    return LogErrors(u"", here, [&] {
        ConnectTo(move.address);
        CDataExchangeStatus status;
        // The exchange overwrites device_ with whoever answers, so the comparison needs the
        // identity saved in the move. A stranger is disconnected before the error is raised, and
        // the move stays recorded for the next attempt.
        if (GetIdentity(DataExchange(kIdentify, status, {})) != move.device) {
            Disconnect();
            throw CBaseException(here, CommunicationErrorCode::NotConnected);
        }
        OnDeviceMoved(move.address);
    });
}

void CHartAccessSynchron::ConnectTo(uint8_t shortAddress) {
    const Location here = u"CHartAccessSynchron::ConnectTo";
    RethrowErrors(here, [&] {
        CCommunicationProviderBase& provider = Provider(here);
        CConnectionScope::Enter(*this, 0);
        provider.FlushResponses();
        // This must precede CreateConnectRequest, because the builder decides by version whether
        // the system tag goes in. The parent's version is only asked for after connecting, so it
        // affects later requests.
        LowerVersion(GetInstalledSchemaVersion());

        const std::u16string invokeId = ids_.CreateGuid();
        provider.ConnectRequest(invokeId, HartProtocolId,
                                builder_.CreateConnectRequest(tag_, shortAddress, systemTag_));
        WaitForAnswer(provider, invokeId, here);
        // An answer without an error is not enough: later requests carry the communication
        // reference, so an empty one counts as not connected.
        if (provider.GetCommunicationReference().empty() ||
            provider.GetConnectionState() != ConnectionState::Connected)
            throw CBaseException(here, CommunicationErrorCode::NotConnected);
        LowerVersion(provider.GetParentFdtVersion());
    });
}

// Requests are built for the oldest version that anybody on the way knows.
void CHartAccessSynchron::LowerVersion(const SchemaVersion& known) {
    // The version only goes down here; SetConnectionParameters is what sets it anew. As that one
    // does not tell the builder, the version is passed on even when nothing was lowered.
    if (known.Compare(version_) < 0) version_ = known;
    builder_.SetVersion(version_);
}

void CHartAccessSynchron::Disconnect() {
    const Location here = u"CHartAccessSynchron::Disconnect";
    RethrowErrors(here, [&] {
        CCommunicationProviderBase& provider = Provider(here);
        const std::u16string invokeId = ids_.CreateGuid();
        provider.DisconnectRequest(invokeId,
                                   builder_.CreateDisconnectRequest(provider.GetCommunicationReference()));
        // Returning normally means that an answer came without a communication error; anything
        // else is raised.
        WaitForAnswer(provider, invokeId, here);
    });
}

std::u16string CHartAccessSynchron::DataExchange(uint8_t command, CDataExchangeStatus& status,
                                                 std::u16string_view data, bool confidential) {
    const Location here = u"CHartAccessSynchron::DataExchange";
    std::u16string answerData;
    const CBaseException error = HoldErrors(here, [&] {
        CCommunicationProviderBase& provider = Provider(here);
        CConnectionScope::Enter(*this, provider.GetConnectionId());
        const std::u16string request =
            builder_.CreateDataExchangeRequest(command, provider.GetCommunicationReference(), data);
        const std::u16string invokeId = ids_.CreateGuid();
        // Recorded before sending, because the device may move although its answer gets lost. With
        // data "05" for a device at 0 and no answer, the next Connect tries 0 and then 5.
        if (command == kWritePollingAddress && data.size() >= 2)
            unconfirmedMove_ = {device_, GetPollingAddress(data), true};
        provider.TransactionRequest(invokeId, request, false, confidential);

        const CHartXMLExtractor answer = WaitForAnswer(provider, invokeId, here);
        // Checked before the status is stored, so a mismatched answer leaves the caller's status
        // untouched.
        if (answer.GetCommandNumber() != command)
            throw CBaseException(here, CommunicationErrorCode::InvalidData,
                                 u"Mismatch of request and response command number.");
        status = answer.GetStatus();
        answerData = answer.GetByteArray();
        // An answer that reports failure changes neither identity nor address, and a requested
        // move stays unconfirmed.
        if (status.Succeeded()) OnAnswer(command, answerData);
    });
    if (!error.IsSet()) return answerData;
    // The detail may quote the answer, and whoever catches the error writes it to the log.
    throw confidential ? CBaseException(here, error.GetErrorCode()) : error;
}

void CHartAccessSynchron::OnAnswer(uint8_t command, std::u16string_view answer) {
    if (command == kIdentify) device_ = GetIdentity(answer);
    const bool tellsAddress = command == kWritePollingAddress || command == kReadPollingAddress;
    if (!tellsAddress || answer.size() < 2) return;
    const uint8_t address = GetPollingAddress(answer);
    // After an unanswered write, a read settles the matter: if it tells 5, address 5 is taken
    // over; if it still tells the old address, the move is dropped and nobody is notified.
    if (command == kWritePollingAddress || (unconfirmedMove_ && unconfirmedMove_->isRequested))
        return OnDeviceMoved(address);
    // Somebody else has moved it, or the channel has addresses of its own: only the next connection tells.
    unconfirmedMove_.reset();
    // Only remembered: shortAddress_ stays as it is until ConnectToMovedDevice has found the same
    // device there.
    if (address != shortAddress_) unconfirmedMove_ = {device_, address, false};
}

void CHartAccessSynchron::OnDeviceMoved(uint8_t address) {
    unconfirmedMove_.reset();
    // The new address is stored before the callback runs, and an unchanged one is not reported.
    if (std::exchange(shortAddress_, address) != address && moved_) moved_(address);
}

void CHartAccessSynchron::Abort() {
    const Location here = u"CHartAccessSynchron::Abort";
    LogErrors(u"", here, [&] {
        CCommunicationProviderBase& provider = Provider(here);
        provider.Abort(builder_.CreateAbort(provider.GetCommunicationReference()));
    });
}

bool CHartAccessSynchron::IsConnected() const {
    return Provider(u"CHartAccessSynchron::IsConnected").IsConnected();
}

uint32_t CHartAccessSynchron::GetConnectionId() const {
    return Provider(u"CHartAccessSynchron::GetConnectionId").GetConnectionId();
}

uint32_t CHartAccessSynchron::GetSilence() const {
    // One copy serves both the test and the subtraction, since another thread may end the wait in
    // between. The unsigned difference survives a wrap of the tick count: from 0xFFFFFFF0 to 0x10
    // is 32.
    const std::optional<uint32_t> askedAt = askedAt_;
    return askedAt ? clock_.GetTickCount() - *askedAt : 0;
}

bool CHartAccessSynchron::ObtainOwnership(uint32_t milliseconds) {
    return Provider(u"CHartAccessSynchron::ObtainOwnership").ObtainOwnership(milliseconds);
}

void CHartAccessSynchron::ReleaseOwnership() {
    Provider(u"CHartAccessSynchron::ReleaseOwnership").ReleaseOwnership();
}

CCommunicationProviderBase& CHartAccessSynchron::Provider(const Location& caller) const {
    if (!provider_) throw CBaseException(caller, ErrorCode::NotInitialized);
    return *provider_;
}

CHartXMLExtractor CHartAccessSynchron::WaitForAnswer(CCommunicationProviderBase& provider,
                                                     std::u16string_view invokeId, const Location& caller) {
    RequestItem answer;
    askedAt_ = clock_.GetTickCount();
    const WaitResult result = provider.Wait(invokeId, answer, kNoTimeLimit);
    askedAt_ = std::nullopt;
    ++answers_;
    // Answered alone does not prove a response: an aborted request reaches the waiter as an answer
    // too, with empty text. The detail of the error is the number of the wait result.
    if (result != WaitResult::Answered || answer.IsAborted())
        throw CBaseException(caller, CommunicationErrorCode::NoResponse,
                             CConversions::to_string(static_cast<int32_t>(result)));
    return ValidateResponseXML(answer.GetResponse());
}

CHartXMLExtractor CHartAccessSynchron::ValidateResponseXML(std::u16string_view response) {
    const Location here = u"CHartAccessSynchron::ValidateResponseXML";
    return RethrowErrors(here, [&] {
        // Tested first, so that an error document is reported as such and not as a missing
        // attribute later.
        if (ContainsCommunicationError(response))
            throw CBaseException(here, CommunicationErrorCode::CommunicationError, std::u16string(response));
        CHartXMLExtractor extractor;
        extractor.LoadXML(response);
        return extractor;
    });
}

// The schema tells its version as the default of an attribute, which a validating load fills in.
SchemaVersion CHartAccessSynchron::GetInstalledSchemaVersion() const {
    SchemaVersion version;
    // Without a schema, or with an odd one, the oldest version is assumed.
    static_cast<void>(HoldErrors(u"CHartAccessSynchron::GetInstalledSchemaVersion", [&] {
        // The values are mere fillers; the document is loaded only to read the version from its
        // FDT element.
        const IXMLDOMDocument2Ptr document =
            LoadValidXml(builder_.CreateConnectRequest(u"tag", 1, u"systag"));
        version.Parse(CXMLUtilities::GetAttributeValue(document, u"//FDT", u"schemaVersion", false));
    }));
    return version;
}
