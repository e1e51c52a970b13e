/*
 * Carries out what the procedure bodies ask for: pages, commands, and the fixing and release of
 * the loop current. `Run` clears what a former run has left and hands control to the body. While
 * the body sends, the object notes which actuator it deals with and whether that may still be at
 * work. When the procedure ends, an abort method runs with it as parent and reads these notes to
 * decide what to release and what to tell. A note therefore has to be made before an exception can
 * end the body.
 */
#include "DtmSpecific/methods/ActuatorMethod.h"

#include <cmath>

#include "DeviceModel/BaseLibraryInterfaces.h"
#include "DeviceModel/hart/BusyDevice.h"
#include "DeviceModel/hart/HARTCommunicationService.h"
#include "DeviceModel/hart/TransferRemarks.h"
#include "DeviceModel/methods/MethodExceptions.h"
#include "DeviceModel/methods/MethodStore.h"
#include "DeviceModel/parameters/NumericValueWrapper.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "DeviceModel/services/ITransferService.h"
#include "DtmSpecific/methods/Procedures.h"
#include "fdt/HART/ConnectionScope.h"
#include "foundation/DTMNotification.h"
#include "foundation/Guards.h"
#include "foundation/LanguageSupport.h"

namespace {

constexpr CActuatorMethod::Parameter LoopCurrent = u"loopCurrent";
constexpr CActuatorMethod::Parameter FixedCurrentLevel = u"fixed_current_level";
constexpr auto Refused = CBuiltInLibraryBase::Entry::Refused;
constexpr int32_t ReadLoopCurrent = 2;
constexpr int32_t FixLoopCurrent = 40;  // at 0 mA it follows the valve again

// Looks at one bit of the device status and ignores the others: 0x48 gives true, 0x40 gives false.
bool TellsFixedCurrent(uint8_t deviceStatus) {
    constexpr uint8_t kLoopCurrentFixed = 0x08;
    return (deviceStatus & kLoopCurrentFixed) != 0;
}

}  // namespace

// An abort method takes over the actuator of the procedure that it follows, so that it releases
// that one and no other. Started by itself, or by another kind of method, it begins without one.
std::u16string CActuatorMethod::Run(std::u16string_view, IMethod* parent) {
    const auto* const begunBy = dynamic_cast<const CActuatorMethod*>(parent);
    actuator_ = begunBy ? begunBy->actuator_ : std::nullopt;
    // The members outlive the run, so a second run would otherwise report the work or the fault of
    // the first.
    isAtWork_ = isFaulty_ = false;
    remark_ = {};
    body_(*this);
    return {};
}

// Dereferences without a check: the parameter has to be one that the working memory holds.
CPrimitiveParameter& CActuatorMethod::At(Parameter parameter) const {
    return *GetWorkingMemory().GetPrimitiveParameter(parameter);
}

// Pages

void CActuatorMethod::Acknowledge(std::u16string_view text, Shown values) {
    GetLibrary().Acknowledge(GetLanguageText(text), values);
}

void CActuatorMethod::PutMessage(std::u16string_view text) {
    GetLibrary().PutMessage(GetLanguageText(text));
}

void CActuatorMethod::Wait(int32_t seconds, std::u16string_view text) {
    GetLibrary().Delay(seconds, GetLanguageText(text));
}

// Whatever becomes of the page, what it announces has to come.
void CActuatorMethod::Announce(int32_t seconds, std::u16string_view text) {
    // The result is dropped on purpose. An exception here would end `leave_fixed_current_mode`
    // before it has sent the release.
    static_cast<void>(HoldErrors(u"CActuatorMethod::Announce", [&] { Wait(seconds, text); }));
}

int32_t CActuatorMethod::Ask(std::u16string_view text, std::u16string_view options, Shown values) {
    return GetLibrary().SelectFromList(GetLanguageText(text), values, GetLanguageText(options));
}

void CActuatorMethod::Enter(std::u16string_view text, Parameter parameter) {
    // Leaves on whatever is not `Refused`; a cancelled page leaves by its exception.
    while (GetLibrary().GetDevVarValue(GetLanguageText(text), {}, parameter) == Refused) {
    }
}

void CActuatorMethod::Enter(std::u16string_view text, const CParameterBase& localVariable) {
    while (GetLibrary().GetLocalVarValue(GetLanguageText(text), {}, localVariable.GetName()) == Refused) {
    }
}

// Commands

uint8_t CActuatorMethod::Send(int32_t command) {
    return Send(command, [] {});
}

uint8_t CActuatorMethod::Send(int32_t command, const std::function<void()>& onMaybeDone) {
    constexpr uint8_t kGarbledRequest = 0x80;
    // Asked before sending, because the exchange itself may cut the connection, and then a command
    // that did go out would count as never sent.
    const CHartAccessSynchron* const access = GetEnvironment().interfaces.hartAccess;
    const bool canBeSent = access && !CConnectionScope::IsCutOff(*access);
    // Starts as zeros, so when `Send` throws without having written a status, the garbled bit is
    // clear and a lost answer can count as perhaps done. A code such as 0x82 has the bit set, and
    // `onMaybeDone` isn't called.
    StatusBytes status{};
    const auto judge = [&] {
        if (canBeSent && !(status[0] & kGarbledRequest) && !GetLibrary().IsRefusal(command, status[0]))
            onMaybeDone();
    };
    try {
        GetLibrary().Send({command, 0}, status);
    } catch (const CBuiltInAbortException&) {
        // Has to come before the rethrow: the abort methods run afterwards and rely on what
        // `onMaybeDone` has noted.
        judge();
        throw;
    }
    judge();
    return status[0];
}

void CActuatorMethod::ReadSilently(int32_t command) {
    CHARTCommunicationService& communication = GetEnvironment().communication;
    // Declared ahead of `collecting`, which refers to it, and so destroyed after it.
    CTransferRemarks unheard;
    const CExchangeReport::Collecting collecting(communication.GetReport(), unheard);
    static_cast<void>(HoldErrors(u"CActuatorMethod::ReadSilently", [&] {
        communication.ExecuteCommand({command, 0});
    }));
}

uint8_t CActuatorMethod::SendToWork(int32_t command) {
    // Identified before the command goes out, because `GoOnAfterRestart` compares with this serial
    // number once the actuator is back.
    actuator_ = GetLibrary().Identify();
    const uint8_t response = Send(command, [this] { isAtWork_ = true; });
    if (response == kBusyResponseCode) isAtWork_ = true;  // perhaps with this very work
    return response;
}

// Needs `actuator_`, which it dereferences unchecked, so `SendToWork` or a fixed current must come
// first. It waits 3 seconds before each of 10 tries, so false comes after 30 seconds at the
// earliest. `goOn` is called at most once, while the new connection is still open.
bool CActuatorMethod::GoOnAfterRestart(std::u16string_view waiting, const std::function<void()>& goOn) {
    constexpr int kTries = 10;
    constexpr int32_t kBetweenTries = 3;  // seconds
    for (int tries = 0; tries < kTries; ++tries) {
        Wait(kBetweenTries, waiting);
        const CConnectionScope connection(GetEnvironment().interfaces.hartAccess, CConnectionScope::Anew);
        if (!IsAnswering() || GetEnvironment().identification.GetSerialNumber() != *actuator_) continue;
        goOn();
        return true;
    }
    return false;
}

void CActuatorMethod::ShowResponse(int32_t command, uint8_t responseCode) {
    GetLibrary().DisplayResponseStatus(command, responseCode);
}

uint8_t CActuatorMethod::FixCurrent(float level) {
    GetLibrary().AssignValue(LoopCurrent, level);
    return FixEnteredCurrent();
}

// The answer may get lost after the actuator has done it, so only a refusal leaves the abort methods as they
// were.
uint8_t CActuatorMethod::FixEnteredCurrent() {
    // True when an earlier level of this run has been fixed already. Taking the method out before
    // adding it again also keeps it from being listed twice.
    const bool isFixed = RemoveAbortMethod(Procedures::LeaveFixedCurrentMode);
    if (!isFixed) actuator_ = GetLibrary().Identify();
    // Exchanged before sending: if the answer gets lost and the send throws, the release is
    // already in place.
    AddAbort(Procedures::LeaveFixedCurrentMode);
    RemoveAbortMethod(Procedures::ReturnToNormal);

    const StatusBytes status = SendCurrentLevel();
    const uint8_t response = status[0];
    if (response == Done) return Done;
    // A code other than `Done` may be a mere warning. It counts as done if it is no refusal, the
    // status tells of a fixed current, and `IsAtLevel` finds the level reached.
    const bool hasFixedCurrent =
        !GetLibrary().IsRefusal(FixLoopCurrent, response) && TellsFixedCurrent(status[2]);
    if (hasFixedCurrent && IsAtLevel()) {
        ShowResponse(FixLoopCurrent, response);
        return Done;
    }
    // Goes back to the harmless ending when neither this level nor an earlier one is fixed. If 4
    // mA was fixed and 20 mA is then refused, `isFixed` is true and the release stays.
    if (!isFixed && !hasFixedCurrent) {
        RemoveAbortMethod(Procedures::LeaveFixedCurrentMode);
        AddAbort(Procedures::ReturnToNormal);
    }
    return response;
}

// It may still be fixed at a former level. An actuator that doesn't tell is believed.
bool CActuatorMethod::IsAtLevel() {
    // With 20 mA asked for, 19.95 read back passes, while an actuator still at 4 mA is 16 off and
    // fails.
    constexpr float kTolerance = 0.1f;  // mA
    // Sent before the scope opens, so the lock of the values isn't held during the exchange.
    Send(ReadLoopCurrent);
    const ValueScope scope(GetValues());
    const auto valueOf = [&](Parameter parameter) { return At(parameter).GetValueWrapper()->GetFloat(); };
    return std::abs(valueOf(LoopCurrent) - valueOf(FixedCurrentLevel)) < kTolerance;
}

std::optional<bool> CActuatorMethod::HasFixedCurrent() {
    if (GetLibrary().IsCancelled()) return std::nullopt;  // nobody wants to know
    const IIdentificationService& identification = GetEnvironment().identification;
    const CConnectionScope connection(GetEnvironment().interfaces.hartAccess, CConnectionScope::Anew);
    // Without a noted actuator, whichever one of the expected type answers is asked.
    if (!IsAnswering() || (actuator_ && *actuator_ != identification.GetSerialNumber())) return std::nullopt;
    return TellsFixedCurrent(identification.GetDeviceStatus());
}

bool CActuatorMethod::IsAnswering() const {
    if (GetEnvironment().identification.IsExpectedDeviceTypeConnected()) return true;
    GetEnvironment().communication.ForgetDeviceStatus();
    return false;
}

// Makes four passes, 200 ms apart. The first three send 0 mA; the fourth sends nothing and merely
// reads the status, in case an earlier release worked though its answer was lost. A refusal ends
// it at once, and only missing answers lead to another pass.
std::u16string CActuatorMethod::ReleaseCurrent() {
    constexpr int kTries = 3;
    constexpr uint32_t kPause = 200;  // milliseconds
    const CMethodEnvironment& environment = GetEnvironment();
    IIdentificationService& identification = environment.identification;
    GetLibrary().AssignValue(LoopCurrent, 0);

    std::u16string reason;
    for (int tries = 0; tries <= kTries; ++tries) {
        if (tries > 0) environment.clock.Sleep(kPause);
        const CConnectionScope connection(environment.interfaces.hartAccess, CConnectionScope::Anew);
        if (!IsAnswering()) {
            reason = identification.GetErrorText();
            continue;
        }
        // Adopts the first actuator that answers when none is noted. From then on a different
        // serial number ends the attempt before anything is sent to it.
        if (!actuator_) actuator_ = identification.GetSerialNumber();
        if (*actuator_ != identification.GetSerialNumber())
            return GetLanguageText(u"another_actuator_answers");
        // Its answers can't be used, but it may have done it.
        if (tries == kTries) return TellsFixedCurrent(identification.GetDeviceStatus()) ? reason : u"";
        try {
            const StatusBytes status = SendCurrentLevel();
            // An actuator that no longer reports a fixed current counts as released, whatever its
            // response code.
            if (status[0] == Done || !TellsFixedCurrent(status[2])) return {};
            return GetLibrary().DescribeResponse(FixLoopCurrent, status[0]);
        } catch (const CBuiltInAbortException&) {
            reason = GetLanguageText(u"COMMUNICATION_SERVICE_ERROR_COMM_SYNC");
        }
    }
    // Reached when nobody answered in the last pass either.
    return reason;
}

// Whoever only wants to make sure that it is released may have nothing to fear.
void CActuatorMethod::TellNotReleased(const std::u16string& reason) {
    const std::u16string text =
        GetEndedRemark() + reason + u"\n" +
        GetLanguageText(GetParentMethod() ? u"loop_current_still_fixed" : u"loop_current_maybe_fixed");
    try {
        GetLibrary().Acknowledge(text + u"\n" + GetLanguageText(u"loop_current_try_again"));
    } catch (const cancel_exception&) {
        // The control has gone, and perhaps nobody has read it.
        IDTMNotification* const frame = GetEnvironment().interfaces.dtmBase;
        // The frame gets the text without the line about trying again, since there is no page left
        // on which to do so. The rethrow ends the caller's loop.
        if (frame && GetLibrary().IsCancelled()) frame->SignalError(text);
        throw;
    }
}

// People see and enter the loop current; the command carries a value of its own.
StatusBytes CActuatorMethod::SendCurrentLevel() {
    float level = 0;
    {
        // The inner block gives the lock back before the value is assigned and the command sent.
        const ValueScope scope(GetValues());
        level = At(LoopCurrent).GetValueWrapper()->GetFloat();
    }
    GetLibrary().AssignValue(FixedCurrentLevel, level);
    CCommandIdentifier command(FixLoopCurrent, 0);
    command.isUnasked = level == 0;  // a release is tried again by itself
    StatusBytes status{};
    GetLibrary().Send(command, status);
    return status;
}

void CActuatorMethod::IgnoreAllStatus() {
    GetMasks().IgnoreAllResponseCodes();
    GetMasks().IgnoreAllDeviceStatus();
    GetMasks().IgnoreAllMoreStatusResponseCodes();
    GetMasks().IgnoreAllMoreStatusDeviceStatus();
}

// The end

void CActuatorMethod::AddAbort(int32_t id) {
    CMethodBase::AddAbortMethod(GetEnvironment().GetMethodStore().GetMethod(id));
}

// Never returns: either the wait is cancelled and throws, or `Abort` ends the method.
void CActuatorMethod::GiveUp() {
    Wait(2, u"abort_last_error");
    Abort();
}

// Null when the method was started by itself. The queries below then answer false or empty, as if
// nothing had happened before.
const CActuatorMethod* CActuatorMethod::GetEndedProcedure() const {
    return dynamic_cast<const CActuatorMethod*>(GetParentMethod());
}

bool CActuatorMethod::MayBeAtWork() const {
    const CActuatorMethod* const procedure = GetEndedProcedure();
    return procedure && procedure->isAtWork_;
}

bool CActuatorMethod::HasFoundFault() const {
    const CActuatorMethod* const procedure = GetEndedProcedure();
    return procedure && procedure->isFaulty_;
}

// `remark_` is a view, so the key given to `SetRemark` must outlive the procedure, as a literal
// does.
std::u16string CActuatorMethod::GetEndedRemark() const {
    const CActuatorMethod* const procedure = GetEndedProcedure();
    return procedure && !procedure->remark_.empty() ? GetLanguageText(procedure->remark_) + u"\n" : u"";
}

// Puts the failure first, then the remark, then the outcome, each on its own line; the first two
// are left out when they don't apply.
void CActuatorMethod::TellOutcome(std::u16string_view text) {
    const CActuatorMethod* const procedure = GetEndedProcedure();
    const bool hasFailed = procedure && procedure->HasFailed();
    GetLibrary().Acknowledge((hasFailed ? GetLanguageText(u"procedure_failed") + u"\n" : u"") +
                             GetEndedRemark() + GetLanguageText(text));
}
