#include "DeviceModel/methods/HARTBuiltInLibrary.h"

#include <algorithm>

#include "DeviceModel/BaseLibraryInterfaces.h"
#include "DeviceModel/hart/CommandAssembler.h"
#include "DeviceModel/hart/HARTCommunicationService.h"
#include "DeviceModel/methods/BuiltInPages.h"
#include "DeviceModel/methods/MethodEnvironment.h"
#include "DeviceModel/methods/MethodExceptions.h"
#include "DeviceModel/parameters/BitEnumParameter.h"
#include "DeviceModel/parameters/IParameters.h"
#include "DeviceModel/parameters/StandardHartParameters.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "DeviceModel/services/ITransferService.h"
#include "foundation/Conversions.h"
#include "foundation/DTMNotification.h"
#include "foundation/Guards.h"
#include "foundation/LanguageSupport.h"
#include "foundation/StringUtilities.h"
#include "platform/text/Format.h"

namespace {

using AbortCode = CBuiltInAbortException::Code;

constexpr uint32_t kRetryWait = 200;  // milliseconds
constexpr uint8_t kMoreStatusAvailable = 0x10;
const CCommandIdentifier kReadAdditionalStatus(48, 0);

// What a response code means where the command's own list doesn't have it: a refusal. Those without a command
// mean the same everywhere.
constexpr struct {
    int32_t command;
    uint8_t code;
    std::u16string_view text;
} kRefusals[] = {
    {36, 9, u"applied_value_too_high"},      {36, 10, u"applied_value_too_low"},
    {37, 9, u"applied_value_too_high"},      {37, 10, u"applied_value_too_low"},
    {43, 9, u"applied_value_too_high"},      {43, 10, u"applied_value_too_low"},
    {-1, 2, u"invalid_selection"},           {-1, 3, u"passed_parameter_too_large"},
    {-1, 4, u"passed_parameter_too_small"},  {-1, 5, u"too_few_data_bytes_recieved"},
    {-1, 6, u"xmtr_specific_command_error"}, {-1, 7, u"in_write_protect_mode"},
    {-1, 16, u"access_restricted"},          {-1, 32, u"busy"},
    {-1, 64, u"Command_not_implemented"},
};

std::u16string_view FindRefusal(int32_t command, uint8_t code) {  // its text; empty: it isn't a known one
    for (const auto& row : kRefusals)
        if (row.code == code && (row.command == command || row.command < 0)) return row.text;
    return {};
}

bool Meets(uint8_t mask, uint8_t byte) {
    return (mask & byte) != 0;
}

}  // namespace

// The device has been asked, or couldn't be. Whatever goes wrong ends the method in one way; the user has
// heard of it by then.
template <class Body>
void CHARTBuiltInLibrary::Communicate(const Location& here, Body&& body) {
    const CBaseException error = HoldErrors(here, [&] {
        for (uint32_t tries = 0; !body(); ++tries) {
            if (tries == CHARTBuiltInMasks::RetryLimit)
                Abort(here, text::Format(GetLanguageText(u"METHOD_RETRIES_EXCEEDED"),
                                         CHARTBuiltInMasks::RetryLimit));
            GetEnvironment().clock.Sleep(kRetryWait);
        }
    });
    if (error.IsSet()) throw CBuiltInAbortException{AbortCode::Failure, error.GetMessage()};
}

void CHARTBuiltInLibrary::Abort(const Location& here, std::u16string reason) const {
    if (IDTMNotification* const frame = GetEnvironment().interfaces.dtmBase) frame->SignalError(reason);
    throw CBaseException(here, std::move(reason), {});
}

void CHARTBuiltInLibrary::CheckDeviceStatus(int32_t reasonsToAbort, const Location& here) const {
    if (reasonsToAbort != 0)
        Abort(here, text::Format(GetLanguageText(u"METHOD_ENDED_BY_DEVICE_STATUS"),
                                 CStringUtilities::Trim(
                                     DescribeBits(StandardHartParameter::DeviceStatus, reasonsToAbort))));
}

void CHARTBuiltInLibrary::CheckAbortMasks(const CCommandIdentifier& command,
                                          const CDataExchangeStatus& status, const Location& here) const {
    CheckDeviceStatus(status.deviceStatus & masks_.deviceStatusAbort, here);
    if (status.isCommandResponse && Meets(masks_.responseCodeAbort, status.code))
        Abort(here, DescribeResponse(command.commandNumber, status.code));
    if (!status.isCommandResponse && Meets(masks_.communicationStatusAbort, status.code))
        Abort(here, GetLanguageText(u"HART_REQUEST_GARBLED"));
}

bool CHARTBuiltInLibrary::HasToBeRepeated(const CDataExchangeStatus& status) const {
    return Meets(masks_.deviceStatusRetry, status.deviceStatus) ||
           Meets(status.isCommandResponse ? masks_.responseCodeRetry : masks_.communicationStatusRetry,
                 status.code);
}

// Command 48, when the device says that there is more to know. False: the command has to be repeated.
bool CHARTBuiltInLibrary::ReadMoreStatus(const CDataExchangeStatus& status, const Location& here) const {
    CHARTCommunicationService& communication = GetEnvironment().communication;
    if (!Meets(kMoreStatusAvailable, status.deviceStatus) || !communication.IsCommand48Supported())
        return true;
    CDataExchangeStatus moreStatus;
    communication.ExecuteCommandUnchecked(kReadAdditionalStatus, moreStatus);
    return JudgeMoreStatus(moreStatus, here);
}

bool CHARTBuiltInLibrary::JudgeMoreStatus(const CDataExchangeStatus& status, const Location& here) const {
    CheckDeviceStatus(status.deviceStatus & masks_.moreStatusDeviceStatusAbort, here);
    return !Meets(masks_.moreStatusDeviceStatusRetry, status.deviceStatus);
}

void CHARTBuiltInLibrary::Send(const CCommandIdentifier& command, StatusBytes& status) {
    const Location here = u"CHARTBuiltInLibrary::Send";
    Communicate(here, [&] {
        const CDataExchangeStatus reply = GetEnvironment().communication.ExecuteCommand(command);
        status = {reply.code, reply.code, reply.deviceStatus};
        CheckAbortMasks(command, reply, here);
        if (HasToBeRepeated(reply)) return false;
        return ReadMoreStatus(reply, here);
    });
}

void CHARTBuiltInLibrary::SendCommand(const CCommandIdentifier& command) {
    StatusBytes unused;
    Send(command, unused);
}

uint32_t CHARTBuiltInLibrary::Identify() {
    IIdentificationService& identification = GetEnvironment().identification;
    if (identification.IsExpectedDeviceTypeConnected()) return identification.GetSerialNumber();
    GetEnvironment().communication.ForgetDeviceStatus();
    if (IDTMNotification* const frame = GetEnvironment().interfaces.dtmBase)
        frame->SignalError(identification.GetErrorText());
    throw CBuiltInAbortException{AbortCode::WrongDevice, u"Wrong device or no device available"};
}

void CHARTBuiltInLibrary::GetMoreStatus(StatusBytes& status, std::span<uint8_t> data) {
    const Location here = u"CHARTBuiltInLibrary::GetMoreStatus";
    const CMethodEnvironment& environment = GetEnvironment();
    Identify();
    Communicate(here, [&] {
        if (!environment.communication.IsCommand48Supported())
            Abort(here, GetLanguageText(u"METHOD_MORE_STATUS_NOT_SUPPORTED"));
        CDataExchangeStatus reply;
        const std::u16string bytes =
            environment.communication.ExecuteCommandUnchecked(kReadAdditionalStatus, reply);
        // Nobody may take that for a status without a fault.
        if (reply.Succeeded() && bytes.empty()) Abort(here, GetLanguageText(u"RESPONSE_WITHOUT_VALUES"));
        status = reply.isCommandResponse ? StatusBytes{reply.code, 0, reply.deviceStatus}
                                         : StatusBytes{0, reply.code, reply.deviceStatus};
        std::ranges::fill(data, uint8_t{0});
        const std::vector<uint8_t> received = CConversions::to_byte_array(bytes, false);
        std::copy_n(received.begin(), std::min(received.size(), data.size()), data.begin());
        return JudgeMoreStatus(reply, here);
    });
}

// What the device reported, in words

const CHARTResponseCode* CHARTBuiltInLibrary::FindResponseCode(int32_t commandNumber, uint8_t code) const {
    const auto* const command = dynamic_cast<const CHARTCommand*>(
        GetEnvironment().communication.GetCommandAssembler()->FindCommand(commandNumber));
    return command ? command->FindResponseCode(code) : nullptr;
}

bool CHARTBuiltInLibrary::IsRefusal(int32_t commandNumber, uint8_t code) const {
    const CHARTResponseCode* const known = FindResponseCode(commandNumber, code);
    return known ? ::IsRefusal(known->GetType()) : !FindRefusal(commandNumber, code).empty();
}

std::u16string CHARTBuiltInLibrary::DescribeResponse(int32_t commandNumber, uint8_t code) const {
    const CHARTResponseCode* const known = FindResponseCode(commandNumber, code);
    const std::u16string key = known ? known->GetNameKey() : std::u16string(FindRefusal(commandNumber, code));
    return GetLanguageText(u"DISPLAY_RESPONSE_STATUS") + u": " +
           (key.empty() ? text::Format(GetLanguageText(u"RESPONSE_CODE_NUMBER"), uint32_t{code})
                        : GetLanguageText(key));
}

std::u16string CHARTBuiltInLibrary::DescribeBits(int32_t parameterId, int32_t value) const {
    const ValueScope scope(GetEnvironment().parameters);
    const auto* const bits =
        dynamic_cast<const CBitEnumParameter*>(GetRun().workingMemory->GetPrimitiveParameter(parameterId));
    if (!bits) return GetLanguageText(u"DISPLAY_STATUS_NO_DESCRIPTION") + u"\r\n";
    std::u16string text;
    for (const CPossibleEnumValue& bit : bits->GetEntries())
        if (bit.value & static_cast<uint32_t>(value)) text += GetLanguageText(bit.descriptionKey) + u"\r\n";
    return text;
}

void CHARTBuiltInLibrary::DisplayResponseStatus(int32_t command, uint8_t responseCode) {
    DisplayStatus(DescribeResponse(command, responseCode));
}

void CHARTBuiltInLibrary::DisplayXmtrStatus(int32_t parameterId, int32_t value, std::u16string_view note) {
    DisplayStatus(DescribeBits(parameterId, value).append(note));
}

void CHARTBuiltInLibrary::DisplayStatus(const std::u16string& text) {
    CBuiltInDisplayStatus page(GetCaption(), text);
    try {
        ShowPageAndWait(page);
    } catch (const cancel_exception&) {
        // The control has gone, and nobody has seen the page.
        IDTMNotification* const frame = GetEnvironment().interfaces.dtmBase;
        if (frame && GetRun().isAbortMethod && IsCancelled()) frame->SignalError(text);
        throw;
    }
}
