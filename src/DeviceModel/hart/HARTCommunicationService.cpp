// Command numbers above 255 travel in command 31: request and reply then begin with the number, two bytes,
// most significant first.
#include "DeviceModel/hart/HARTCommunicationService.h"

#include "DeviceModel/BaseLibraryInterfaces.h"
#include "DeviceModel/hart/AutoHARTAccessRelease.h"
#include "DeviceModel/hart/BusyDevice.h"
#include "DeviceModel/hart/CommandData.h"
#include "DeviceModel/parameters/CommonServices.h"
#include "DeviceModel/parameters/IParameters.h"
#include "DeviceModel/parameters/NumericValueWrapper.h"
#include "DeviceModel/parameters/ParameterBase.h"
#include "DeviceModel/parameters/ParameterNames.h"
#include "DeviceModel/parameters/StandardHartParameters.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "fdt/HART/ConnectionScope.h"
#include "fdt/HART/ErrorCodes.h"
#include "fdt/HART/HartAccessSynchron.h"
#include "fdt/dtm/DTMStatus.h"
#include "foundation/ControlNotifications.h"
#include "foundation/Conversions.h"
#include "foundation/Guards.h"
#include "foundation/LanguageSupport.h"
#include "foundation/XmlBuilder.h"
#include "platform/text/Format.h"

namespace {

constexpr uint32_t kAccessWait = 10000;  // milliseconds, as all times here
constexpr uint32_t kUncheckedAccessWait = 5000;

constexpr int32_t kExtendedCommand = 31;
constexpr int32_t kReadAdditionalStatus = 48;
constexpr uint8_t kMoreStatusAvailable = 0x10;  // of the device status

// 255 is the last number that goes out as itself; 256 is sent as command 31 with 0100 ahead of the
// data.
bool IsExtended(const CCommandIdentifier& identifier) {
    return identifier.commandNumber > 0xFF;
}

std::u16string MakeResponseCodeInfo(const CCommandIdentifier& identifier, const CHARTResponseCode& code) {
    return CXmlBuilder(u"<ResponseCodeInfo/>",
                       {{u"commandNumber", identifier.commandNumber},
                        {u"commandTransaction", identifier.transactionNumber},
                        {u"responseCode", code.GetCode()},
                        {u"responseCodeType", static_cast<int32_t>(code.GetType())},
                        {u"responseCodeDescription", GetLanguageText(code.GetNameKey())},
                        {u"responseCodeHelp", u""}})
        .GetXML();
}

}  // namespace

// The controls show it for as long as a command is under way, however that ends.
class CHARTCommunicationService::CommunicatingScope {
  public:
    // The state is a flag and not a count: the end of an inner scope would clear it for the outer
    // one. ExecuteCommand closes its scope before the analysis may run a further command.
    explicit CommunicatingScope(CHARTCommunicationService& service) : service_(service) {
        service_.SetIsCommunicating(true);
    }
    ~CommunicatingScope() { service_.SetIsCommunicating(false); }

  private:
    CHARTCommunicationService& service_;
};

CHARTCommunicationService::CHARTCommunicationService(IParameters& parameters, ICommonServices& services,
                                                     IDTMNotification* notification,
                                                     IContainerServices* containerServices,
                                                     IControlNotifications* uiManager, const Clock& clock)
    : CCommunicationService(parameters, services, notification, containerServices, uiManager), clock_(clock) {
    // Needs the selector and the assembler, which the base class has built by now. The observer is
    // declared after them and so is destroyed first.
    SetObserver(std::make_unique<CCommunicationOptimizer>(selector_, assembler_, parameters_, this));
}

void CHARTCommunicationService::SetBaseLibraryInterfaces(const CBaseLibraryInterfaces& interfaces) {
    // Interfaces of another kind leave the former pointers in place. As long as hartAccess_ is
    // null, commands return a default status without any exchange.
    const auto* hart = dynamic_cast<const CHartBaseLibraryInterfaces*>(&interfaces);
    if (!hart) return;
    hartAccess_ = hart->hartAccess;
    dtmStatus_ = hart->dtmStatus;
}

// One command

CDataExchangeStatus CHARTCommunicationService::ExecuteCommand(const CCommandIdentifier& identifier) {
    CDataExchangeStatus status;
    {
        const CommunicatingScope communicating(*this);
        // The first attempt runs as the argument, the repeats in HandleBusy. An exception from the
        // first leaves at once, without the analysis below.
        status = HandleBusy(ExecuteOnce(identifier), identifier);
    }
    // A success without the expected values doesn't clear what was told: ExecuteReadCommand goes
    // on to tell of it, and a parameter that is read again and again would otherwise bring the
    // message each time.
    if (status.Succeeded() && !status.isDataMissing) report_.OnSuccess(identifier);
    AnalyseDataExchangeStatus(status, identifier);
    return status;
}

CDataExchangeStatus CHARTCommunicationService::ExecuteOnce(const CCommandIdentifier& identifier) {
    Log(Severity::Trace, u"Command execution started with Command number:",
        CConversions::to_string(identifier.commandNumber));
    Log(Severity::Trace, u"Command execution started with Transaction number:",
        CConversions::to_string(identifier.transactionNumber));

    CDataExchangeStatus status;
    const std::u16string request = BuildRequest(identifier);
    if (!hartAccess_) return status;
    // Covers the storing, too: a reply that is too short or can't be taken apart ends like a
    // failed exchange.
    const CBaseException error = HoldErrors(u"CHARTCommunicationService::ExecuteCommand", [&] {
        const std::u16string reply = Exchange(identifier, request, kAccessWait, status);
        CheckAndStoreReply(identifier, status, reply);
    });
    if (!error.IsSet()) return status;

    LogError(u"", error);
    ForgetWhatWasRead();
    SetIsCommunicating(false);  // before the controls hear that their values are not available
    SignalNothingReceived(identifier);
    ForgetDeviceStatus();
    // NotConnected means that the request never left. After another error a question can simply be
    // asked again, while a command that changes something has an unknown result; the text differs
    // accordingly.
    const bool wasSent = error.GetErrorCode() != CommunicationErrorCode::NotConnected;
    const std::u16string text =
        GetLanguageText(!wasSent                 ? u"DEVICE_COMMUNICATION_ERROR"
                        : IsQuestion(identifier) ? u"COMMUNICATION_SERVICE_ERROR_COMM_SYNC"
                                                 : u"COMMUNICATION_SERVICE_RESULT_UNKNOWN");
    report_.AddFailure(identifier, text, text, FindValues(identifier));
    // The user has been told, but the error still goes up: ExecuteWriteCommand reads its code to
    // decide whether the device may have been changed.
    throw error;
}

// Gives the raw reply and the status to the caller. It neither repeats when the device is busy,
// nor compares the length, nor tells what the response code means; only a failure to exchange or
// store raises.
std::u16string CHARTCommunicationService::ExecuteCommandUnchecked(const CCommandIdentifier& identifier,
                                                                  CDataExchangeStatus& status) {
    const CommunicatingScope communicating(*this);
    const std::u16string request = BuildRequest(identifier);
    if (!hartAccess_) return {};
    std::u16string reply;
    const CBaseException error = HoldErrors(u"CHARTCommunicationService::ExecuteCommandUnchecked", [&] {
        reply = Exchange(identifier, request, kUncheckedAccessWait, status);
        // Half a byte raises here, too, where the response code leaves nothing to store.
        static_cast<void>(CConversions::to_byte_array(reply, false));
        // With another code or an empty reply the memory stays as it is, apart from the device
        // status that Exchange may have stored.
        if (status.code == 0 && !reply.empty()) StoreReply(identifier, reply);
    });
    if (!error.IsSet()) return reply;
    Log(Severity::Error, u"Error reading from device.",
        text::Format(u"Error during execution of command %s; number %u transaction %u \n",
                     identifier.commandNumber, identifier.commandNumber, identifier.transactionNumber));
    SignalSyncronizerCommunicationError(error);
}

std::u16string CHARTCommunicationService::BuildRequest(const CCommandIdentifier& identifier) {
    // One lock for preset and request: in between, another command could set the same parameter to
    // its own preset.
    const Threading::CScopedLock lock(&lock_);
    ApplyRequestParameterPreset(identifier);
    std::u16string request =
        assembler_.BuildRequestData(identifier.commandNumber, identifier.transactionNumber);
    // Four hex digits are two bytes: command 768 puts 0300 before the data, even if there is no
    // data.
    return IsExtended(identifier) ? text::Format(u"%04X", identifier.commandNumber) + request : request;
}

std::u16string CHARTCommunicationService::Exchange(const CCommandIdentifier& identifier,
                                                   std::u16string_view request, uint32_t accessWait,
                                                   CDataExchangeStatus& status) {
    const bool confidential = assembler_.IsConfidential(identifier);
    // Two hex digits make a byte, so ten confidential characters are logged as 5 bytes and the
    // content stays out of the log.
    const auto loggable = [&](std::u16string_view data) {
        return confidential ? text::Format(u"%u bytes", static_cast<uint32_t>(data.size() / 2))
                            : std::u16string(data);
    };
    if (request.empty())
        Log(Severity::Trace, u"No data sent to the device");
    else
        Log(Severity::Trace, u"Raw Data Sent to the device", loggable(request));

    // Connecting and exchanging happen with the access held. It's released before the logging and
    // storing, which nobody else who wants the access needs to wait for.
    CAutoHARTAccessRelease access(*hartAccess_, accessWait);
    if (!hartAccess_->IsConnected()) hartAccess_->Connect();
    const int32_t command = IsExtended(identifier) ? kExtendedCommand : identifier.commandNumber;
    std::u16string reply =
        hartAccess_->DataExchange(static_cast<uint8_t>(command), status, request, confidential);
    access.Release();

    Log(Severity::Trace, status.isCommandResponse ? u"Response Code:" : u"Communication Status:",
        CConversions::to_string(uint32_t{status.code}));
    Log(Severity::Trace, u"Device Status:", CConversions::to_string(uint32_t{status.deviceStatus}));
    Log(Severity::Trace, u"Raw data received from device", loggable(reply));
    if (status.isCommandResponse || status.code == 0)  // a garbled request is answered without it
        StoreDeviceStatus(status.deviceStatus);
    // Cuts off the repeated number, so 0300AB12 becomes AB12 and the length check sees only data.
    // A reply of fewer than four digits stays as it is.
    if (IsExtended(identifier) && reply.size() >= 4) reply.erase(0, 4);
    return reply;
}

// Whatever is being transferred, the online settings tell how the device is.
void CHARTCommunicationService::StoreDeviceStatus(uint8_t deviceStatus) {
    const auto store = [&](IVirtualMemory& memory) {
        memory.SetValueBytes(StandardHartParameter::DeviceStatus, {&deviceStatus, 1});
    };
    IVirtualMemory* const online = parameters_.GetMemory(MemoryKind::Online);
    if (online && online != &GetCurrentMemory()) store(*online);
    store(GetCurrentMemory());
}

void CHARTCommunicationService::CheckAndStoreReply(const CCommandIdentifier& identifier,
                                                   CDataExchangeStatus& status, std::u16string_view reply) {
    if (status.code != 0) return SignalNothingReceived(identifier);
    const uint32_t expected = assembler_.GetExpectedResponseLength(identifier);
    // An empty reply isn't raised here; the flag lets ExecuteReadCommand tell of it. For a command
    // that expects nothing it's normal.
    status.isDataMissing = reply.empty() && expected > 0;
    if (reply.empty()) return;
    const auto actual = static_cast<uint32_t>(reply.size() / 2);
    // With 5 bytes expected, 3 raise and end in the error handling of ExecuteOnce, while 7 are
    // logged and stored all the same, after the response parameters have been signalled as
    // received.
    if (actual != expected) {
        Log(Severity::Warning, u"Retrieved data length does not equal the expected data length:",
            text::Format(u"Expected data length:%d, actual data length: %d, response:%s", expected, actual,
                         assembler_.IsConfidential(identifier) ? u"***" : reply));
        if (actual < expected)
            throw CBaseException(
                u"CHARTCommunicationService::ExecuteCommand",
                u"Length of data received from device does not match the expected data length", {});
        SignalNothingReceived(identifier);
    }
    StoreReply(identifier, reply);
}

void CHARTCommunicationService::StoreReply(const CCommandIdentifier& identifier, std::u16string_view reply) {
    // The lock wasn't held during the exchange, so the preset may have been changed by then. It's
    // set again because the reply belongs to the value that was sent.
    const Threading::CScopedLock lock(&lock_);
    ApplyRequestParameterPreset(identifier);
    assembler_.DisassembleResponse(identifier, reply);
}

void CHARTCommunicationService::SignalNothingReceived(const CCommandIdentifier& identifier) {
    // Signals the response parameters as received although they have no new value, so a read that
    // brings nothing still comes to an end for them.
    assembler_.SignalResponseParametersReceived(identifier);
    GetCurrentMemory().GetBufferAdministration()->UpdateBeneathEdits(true);
}

// A device that doesn't answer may be in any state.
void CHARTCommunicationService::ForgetDeviceStatus() {
    // Only the online memory is touched, whichever is current; without it or without the parameter
    // there is nothing to invalidate.
    IVirtualMemory* const online = parameters_.GetMemory(MemoryKind::Online);
    if (!online) return;
    auto* const status =
        dynamic_cast<CPrimitiveParameter*>(online->LookupParameter(StandardHartParameter::DeviceStatus));
    if (!status) return;
    const ValueScope scope(parameters_);
    status->SetValid(false);
    online->Notify(ControlNotification::ReceivedFromDevice, StandardHartParameter::DeviceStatus);
}

// What the status says

CDataExchangeStatus CHARTCommunicationService::HandleBusy(CDataExchangeStatus status,
                                                          const CCommandIdentifier& identifier) {
    const auto logWarning = [&](std::u16string_view format) {
        Log(Severity::Warning, text::Format(format, identifier.commandNumber, identifier.transactionNumber));
    };
    // Each repeat is a whole ExecuteOnce, with the request built anew. If the device wasn't busy,
    // there are no retries and neither branch below applies.
    const uint32_t retries = RepeatWhileBusy(status, clock_, [&] {
        logWarning(
            u"HART Command %d, Transaction %d failed because the device is busy. Retry to communicate.");
        return ExecuteOnce(identifier);
    });
    // A device that stays busy is told of but not raised here. RequireAnswer raises for reads and
    // writes, and a command request returns false.
    if (IsBusy(status)) {
        const std::u16string text = DescribeBusy(identifier);
        report_.AddFailure(identifier, GetLanguageText(u"DEVICE_STILL_BUSY"), text, FindValues(identifier));
        Log(Severity::Error, text);
    } else if (retries > 0 && status.Succeeded()) {
        logWarning(u"HART Command %d, Transaction %d: Retry of communication successful.");
    }
    return status;
}

// The exchange itself is over: no failure in here makes it undone.
void CHARTCommunicationService::AnalyseDataExchangeStatus(const CDataExchangeStatus& status,
                                                          const CCommandIdentifier& identifier) {
    LogErrors(u"", u"CHARTCommunicationService::AnalyseDataExchangeStatus", [&] {
        // Without the first test command 48 would call itself for as long as its own reply has the
        // bit set. The mask picks that bit: 0x50 asks for more, 0x40 doesn't.
        if (identifier.commandNumber != kReadAdditionalStatus &&
            (status.deviceStatus & kMoreStatusAvailable) && isCommand48Supported_ &&
            assembler_.FindCommand(kReadAdditionalStatus)) {
            CCommandIdentifier additionalStatus(kReadAdditionalStatus, 0);
            additionalStatus.isUnasked = true;
            ExecuteCommand(additionalStatus);
        }
        // Here the code is a communication status and not an answer to the command, so it goes to
        // the controls as a number, without a look at the command's table.
        if (!status.isCommandResponse && status.code != 0 && uiManager_)
            uiManager_->NotifyAllControls(ControlNotification::CommunicationError,
                                          CConversions::to_string(uint32_t{status.code}));
        if (status.isCommandResponse && !isResponseCodeHandlingSuppressed_)
            AnalyseResponseCode(status.code, identifier);
    });
}

void CHARTCommunicationService::AnalyseResponseCode(uint8_t code, const CCommandIdentifier& identifier) {
    if (!assembler_.FindTransaction(identifier)) return;
    const CHARTResponseCode* known = FindResponseCode(identifier, code);
    if (!known) {
        Log(Severity::Warning, u"Unknown response code received",
            text::Format(u"No response code defined for Command %d Transaction %d. Command response was: %d",
                         identifier.commandNumber, identifier.transactionNumber, uint32_t{code}));
        return;
    }
    // The controls hear of code 0 as well, provided the table has it; what follows is for other
    // codes.
    if (uiManager_)
        uiManager_->NotifyAllControls(ControlNotification::ResponseCode,
                                      MakeResponseCodeInfo(identifier, *known));
    if (code == 0) return;

    // That it is busy was told after the last retry.
    TellAnswer(identifier, code == kBusyResponseCode ? ResponseType::Success : known->GetType(),
               GetLanguageText(known->GetNameKey()));
}

void CHARTCommunicationService::TellAnswer(const CCommandIdentifier& identifier, ResponseType type,
                                           std::u16string_view answer) {
    // Tested again because IsCarriedOut and ExecuteReadCommand come here without the analysis.
    if (isResponseCodeHandlingSuppressed_) return;
    const std::u16string message =
        text::Format(GetLanguageText(u"HART_COMMUNICATION_SERVICE_RESPONSE_CODE_MESSAGE"),
                     DescribeValues(identifier), answer);
    const bool refused = IsRefusal(type);
    Log(refused ? Severity::Error : Severity::Trace, message);
    // The status that is asked for by itself comes again with the next reply.
    const bool isPassing = identifier.isUnasked && identifier.commandNumber == kReadAdditionalStatus;
    // A refusal is passed on as a stop message, a MiscWarning as information; other types end in
    // the trace.
    if (!refused && (type != ResponseType::MiscWarning || isPassing)) return;
    report_.AddAnswer(identifier, refused ? MessageType::Stop : MessageType::Information, answer, message,
                      FindValues(identifier));
}

std::vector<CPrimitiveParameter*> CHARTCommunicationService::FindValues(
    const CCommandIdentifier& identifier) const {
    const CTransaction* const transaction = assembler_.FindTransaction(identifier);
    if (!transaction) return {};
    // For a command that sends something, the values sent are the subject: one that sends 10 and
    // returns 10 and 11 yields only 10.
    const bool isRead = transaction->GetRequestItems().empty();
    return FindCarriedParameters(GetCurrentMemory(),
                                 isRead ? transaction->GetResponseItems() : transaction->GetRequestItems());
}

// Whoever asks for values changes nothing. Anything else may have been done although its answer got lost.
bool CHARTCommunicationService::IsQuestion(const CCommandIdentifier& identifier) const {
    const CTransaction* const transaction = assembler_.FindTransaction(identifier);
    // A command that carries nothing in either direction may start something in the device, so it
    // isn't a question.
    return transaction && transaction->GetRequestItems().empty() && !transaction->GetResponseItems().empty();
}

// People know settings, not commands. Only those that carry none go by their number.
std::u16string CHARTCommunicationService::DescribeValues(const CCommandIdentifier& identifier) const {
    const std::u16string names = NameParameters(FindValues(identifier));
    return names.empty() ? text::Format(GetLanguageText(u"HART_COMMAND"), identifier.commandNumber) : names;
}

std::u16string CHARTCommunicationService::DescribeBusy(const CCommandIdentifier& identifier) const {
    return text::Format(GetLanguageText(u"COMMUNICATION_HART_RETRIES_EXCEEDED"), DescribeValues(identifier));
}

const CHARTResponseCode* CHARTCommunicationService::FindResponseCode(const CCommandIdentifier& identifier,
                                                                     uint8_t code) const {
    const auto* transaction = dynamic_cast<const CHARTTransaction*>(assembler_.FindTransaction(identifier));
    // A transaction can give a code a meaning of its own, which goes before that of the command.
    // Null means that neither knows the code.
    const CHARTResponseCode* own = transaction ? transaction->FindResponseCode(code) : nullptr;
    if (own) return own;
    const auto* command = dynamic_cast<const CHARTCommand*>(assembler_.FindCommand(identifier.commandNumber));
    return command ? command->FindResponseCode(code) : nullptr;
}

// The commands of parameters

void CHARTCommunicationService::ExecuteReadCommand(const CCommandIdentifier& identifier) {
    const Location here = u"CHARTCommunicationService::ExecuteReadCommand";
    const CTransaction& transaction = GetTransaction(identifier, here);
    try {
        ExecutePossiblePreReadActions(transaction);
    } catch (...) {
        SignalNothingReceived(identifier);
        // A pre-read method may also end the read quietly; the bare rethrow keeps that type, which
        // ReadParameter needs to tell it from an error.
        throw;
    }
    const CDataExchangeStatus status = ExecuteCommand(identifier);
    RequireAnswer(status, identifier, here);
    // IsCarriedOut has to stay first: it also tells the user of an unknown code, and that mustn't
    // depend on whether data is missing.
    if (IsCarriedOut(status, identifier) && status.isDataMissing) {
        SignalNothingReceived(identifier);
        TellAnswer(identifier, ResponseType::MiscError, GetLanguageText(u"RESPONSE_WITHOUT_VALUES"));
    }
    ExecutePossiblePostReadActions(transaction);
}

bool CHARTCommunicationService::ExecuteWriteCommand(const CCommandIdentifier& identifier) {
    const Location here = u"CHARTCommunicationService::ExecuteWriteCommand";
    const CTransaction& transaction = GetTransaction(identifier, here);
    // A failing method leaves from here with CQuietEnd, before anything was sent or marked as
    // changed.
    ExecutePossiblePreWriteActions(transaction);
    // Called when the device has accepted the value and also when it may have: after an error
    // other than NotConnected.
    const auto noteChange = [this] {
        if (dtmStatus_) dtmStatus_->SetIsModifiedInDevice(true);
    };
    CDataExchangeStatus status;
    try {
        status = ExecuteCommand(identifier);
    } catch (const CBaseException& error) {
        // Only the answer may have been lost.
        if (error.GetErrorCode() != CommunicationErrorCode::NotConnected) noteChange();
        throw;
    }
    RequireAnswer(status, identifier, here);
    if (!IsCarriedOut(status, identifier)) return false;
    noteChange();
    // A code with the type of a warning can pass the test above without being a success. The value
    // then counts as written, but the post-write methods don't run.
    if (status.Succeeded()) ExecutePossiblePostWriteActions(transaction);
    return true;
}

// What is read for the write and the write itself go to the same device.
bool CHARTCommunicationService::WriteParameter(int32_t parameterId, bool readBackDependents) {
    const CConnectionScope connection(hartAccess_);
    return CCommunicationService::WriteParameter(parameterId, readBackDependents);
}

// A command can carry more than the one value that was changed. The others must be what the device has now,
// whoever has changed it since they were read, or what the user has entered as well. A download sends the
// data set as it is.
void CHARTCommunicationService::PrepareWrite(int32_t parameterId, const CCommandIdentifier& identifier) {
    const Location here = u"CHARTCommunicationService::PrepareWrite";
    const IVirtualMemory& memory = GetCurrentMemory();
    if (!memory.IsOnline() || !hartAccess_) return;
    const std::vector<CPrimitiveParameter*> carried =
        FindCarriedParameters(memory, GetTransaction(identifier, here).GetRequestItems());
    {
        const ValueScope scope(parameters_);
        // The changed value is marked first, or the loop below would turn an origin of Device into
        // Unknown and have the entry overwritten by a read. Say the command carries A, just
        // changed, B from the device and C entered by the user: A and C stay and only B is read.
        if (auto* const changed = dynamic_cast<CPrimitiveParameter*>(memory.LookupParameter(parameterId)))
            changed->SetValueOrigin(ValueOrigin::User);
        for (CPrimitiveParameter* const value : carried)
            if (value->GetValueOrigin() == ValueOrigin::Device) value->SetValueOrigin(ValueOrigin::Unknown);
    }
    // The scope is opened for each question alone, so this one isn't held while ExecuteReadCommand
    // runs.
    const auto isKnown = [this](const CPrimitiveParameter& value) {
        const ValueScope scope(parameters_);
        return value.GetValueOrigin() != ValueOrigin::Unknown;
    };
    for (const CPrimitiveParameter* const value : carried) {
        // Asked anew for each value, as one read can bring several. A value without a read command
        // can't be refreshed and goes along as it is.
        if (isKnown(*value) || !selector_.HasCommandIdentifier(value->GetId(), false)) continue;
        CCommandIdentifier read = GetCommandIdentifierForParameterRead(value->GetId());
        read.keepsEntries = true;
        ExecuteReadCommand(read);
        // A refused read doesn't raise, so this is where the write stops before an outdated value
        // goes out.
        if (!isKnown(*value))
            throw CBaseException(here, text::Format(u"%s goes along and isn't known", value->GetName()), {});
    }
}

// Without its layout a command would go out without its data.
const CTransaction& CHARTCommunicationService::GetTransaction(const CCommandIdentifier& identifier,
                                                              const Location& caller) const {
    if (const CTransaction* transaction = assembler_.FindTransaction(identifier)) return *transaction;
    throw CBaseException(caller, ErrorCode::InvalidArgument,
                         text::Format(u"There is no command %d with transaction %d.",
                                      identifier.commandNumber, identifier.transactionNumber));
}

// More than a question: for a garbled request it also drops the device status, logs and reports,
// so call it once for each exchange. A busy device was reported by HandleBusy.
bool CHARTCommunicationService::IsAnswered(const CDataExchangeStatus& status,
                                           const CCommandIdentifier& identifier) {
    if (IsBusy(status)) return false;
    if (status.isCommandResponse || status.code == 0) return true;
    ForgetDeviceStatus();
    const std::u16string text = GetLanguageText(u"HART_REQUEST_GARBLED");
    Log(Severity::Error, text, DescribeValues(identifier));
    report_.AddFailure(identifier, text, text, FindValues(identifier));
    return false;
}

// The analysis has told what the command table knows about a code.
bool CHARTCommunicationService::IsCarriedOut(const CDataExchangeStatus& status,
                                             const CCommandIdentifier& identifier) {
    if (status.Succeeded()) return true;
    // A known code decides by its type, so a warning can count as carried out. An unknown one
    // counts as refused and is told here, as the analysis only logs it.
    if (const CHARTResponseCode* known = FindResponseCode(identifier, status.code))
        return !IsRefusal(known->GetType());
    TellAnswer(identifier, ResponseType::MiscError,
               text::Format(GetLanguageText(u"UNKNOWN_RESPONSE_CODE"), uint32_t{status.code}));
    return false;
}

// A transfer that the bus lost or that the device never got round to isn't one.
void CHARTCommunicationService::RequireAnswer(const CDataExchangeStatus& status,
                                              const CCommandIdentifier& identifier, const Location& caller) {
    if (IsAnswered(status, identifier)) return;
    // By now the user has been told; the exception stops the caller, so no post action runs and no
    // change is noted.
    if (IsBusy(status)) throw CBaseException(caller, DescribeBusy(identifier), {});
    throw CBaseException(caller, CommunicationErrorCode::CommunicationError,
                         text::Format(u"Communication status %u", uint32_t{status.code}));
}

bool CHARTCommunicationService::HandleCommunicationRequest(const CCommunicationRequest& request) {
    // The base class comes back through the virtual ReadParameter and WriteParameter, so a write
    // gets its connection scope.
    if (request.kind != CCommunicationRequest::Kind::Command)
        return CCommunicationService::HandleCommunicationRequest(request);
    const Location here = u"CHARTCommunicationService::HandleCommunicationRequest";
    CCommandIdentifierHelper command;
    if (!command.Parse(request.command)) {
        Log(Severity::Error, u"The request names no command", here.Text());
        return false;
    }
    const CCommandIdentifier identifier(command.GetCommandNumber(), command.GetTransactionNumber());
    // Called for its exception alone: an unknown command is stopped before anything is sent.
    GetTransaction(identifier, here);
    const CDataExchangeStatus status = ExecuteCommand(identifier);
    // The order matters: the code of a garbled request is no response code and must not be looked
    // up as one.
    return IsAnswered(status, identifier) && IsCarriedOut(status, identifier);
}

CCommandIdentifier CHARTCommunicationService::GetCommandIdentifierForParameterRead(int32_t parameterId) {
    return SelectCommand(parameterId, false,
                         u"CHARTCommunicationService::GetCommandIdentifierForParameterRead");
}

CCommandIdentifier CHARTCommunicationService::GetCommandIdentifierForParameterWrite(int32_t parameterId) {
    return SelectCommand(parameterId, true,
                         u"CHARTCommunicationService::GetCommandIdentifierForParameterWrite");
}

CCommandIdentifier CHARTCommunicationService::SelectCommand(int32_t parameterId, bool write,
                                                            const Location& caller) {
    CCommandIdentifier identifier;
    CBaseException error = HoldErrors(caller, [&] {
        identifier = selector_.GetCommandIdentifierForParameter(parameterId, write);
        // The command's presets go into the memory as part of the choice, so selecting a command
        // isn't free of effects. BuildRequest and StoreReply set the request preset again.
        ApplyRequestParameterPreset(identifier);
        const auto& presets = write ? identifier.writePresets : identifier.readPresets;
        for (const CCommandIdentifier::Preset& preset : presets)
            SetParameterValue(preset);
        // Leaves the lambda only. The working copy is committed just for a write that has set
        // presets; a read doesn't commit it.
        if (!write || presets.empty()) return;
        GetCurrentMemory().GetBufferAdministration()->CommitWorkingCopy();
    });
    if (!error.IsSet()) return identifier;
    error.SetDetail(error.GetDetail() +
                    text::Format(write ? u"\nCan't find an identifier to write parameter: %s."
                                       : u"\nCan't find an identifier to read parameter: %s",
                                 services_.GetLookup()->GetName(parameterId)));
    LogError(u"", error);
    throw error;
}

void CHARTCommunicationService::ApplyRequestParameterPreset(const CCommandIdentifier& identifier) {
    const CCommandIdentifier::Preset& preset = identifier.requestPreset;
    // An id of 0 means that there is no preset. Otherwise it's set only if this transaction sends
    // the parameter; if not, the memory stays untouched.
    const CTransaction* transaction = preset.parameterId ? assembler_.FindTransaction(identifier) : nullptr;
    if (!transaction) return;
    for (const CTransactionItem& item : transaction->GetRequestItems())
        if (item.parameterId == preset.parameterId) return SetParameterValue(preset);
}

void CHARTCommunicationService::SetParameterValue(const CCommandIdentifier::Preset& preset) {
    const ValueScope scope(parameters_);
    CValueWrapper* value = GetCurrentMemory().GetPrimitiveParameter(preset.parameterId)->GetValueWrapper();
    // Checked before anything is written: for an unsigned byte 255 passes and 256 raises, as does
    // a parameter that isn't numeric.
    auto* number = dynamic_cast<CNumericValueWrapper*>(value);
    if (!number || !number->GetNumericType().Holds(preset.value))
        throw CBaseException(u"CHARTCommunicationService::SetParameterValue", ErrorCode::InvalidArgument,
                             CConversions::to_string(preset.value));
    number->SetNumber(preset.value);
    // The number was set in the working value; the copy makes it the main value at once.
    number->CopyWorkingToMain();
}
