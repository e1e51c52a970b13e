#include "DtmSpecific/methods/ActuatorMethod.h"

#include "DeviceModel/methods/MethodStore.h"
#include "DeviceModel/parameters/NumericValueWrapper.h"
#include "DeviceModel/parameters/ValueScope.h"
#include "DtmSpecific/methods/Procedures.h"

namespace {

constexpr CActuatorMethod::Parameter LoopCurrent = u"loopCurrent";
constexpr CActuatorMethod::Parameter FixedCurrentLevel = u"fixed_current_level";
constexpr auto Refused = CBuiltInLibraryBase::Entry::Refused;

}  // namespace

std::u16string CActuatorMethod::Run(std::u16string_view, IMethod*) {
    body_(*this);
    return {};
}

std::u16string CActuatorMethod::GetText(std::u16string_view key) {
    std::string buffer(textLength_, '\0');
    GetLibrary().GetDictionaryString(key, buffer);
    std::u16string text;
    for (size_t at = 0; buffer[at] != '\0'; ++at)
        text += static_cast<unsigned char>(buffer[at]);
    return text;
}

CPrimitiveParameter& CActuatorMethod::At(Parameter parameter) const {
    return *GetWorkingMemory().GetPrimitiveParameter(parameter);
}

// Pages

void CActuatorMethod::Acknowledge(std::u16string_view text, Shown values) {
    GetLibrary().Acknowledge(GetText(text), values);
}

void CActuatorMethod::PutMessage(std::u16string_view text) {
    GetLibrary().PutMessage(GetText(text));
}

void CActuatorMethod::Wait(int32_t seconds, std::u16string_view text) {
    GetLibrary().Delay(seconds, GetText(text));
}

int32_t CActuatorMethod::Ask(std::u16string_view text, std::u16string_view options, Shown values) {
    return GetLibrary().SelectFromList(GetText(text), values, GetText(options));
}

void CActuatorMethod::Enter(std::u16string_view text, Parameter parameter) {
    while (GetLibrary().GetDevVarValue(GetText(text), {}, parameter) == Refused) {
    }
}

void CActuatorMethod::Enter(std::u16string_view text, const CParameterBase& localVariable) {
    while (GetLibrary().GetLocalVarValue(GetText(text), {}, localVariable.GetName()) == Refused) {
    }
}

// Commands

uint8_t CActuatorMethod::Send(int32_t command) {
    StatusBytes status{};
    GetLibrary().Send({command, 0}, status);
    return status[0];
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
    const bool isFirst = RemoveAbortMethod(Procedures::ReturnToNormal);
    if (isFirst) AddAbort(Procedures::LeaveFixedCurrentMode);
    const uint8_t response = SendCurrentLevel();
    if (isFirst && response != Done) {
        RemoveAbortMethod(Procedures::LeaveFixedCurrentMode);
        AddAbort(Procedures::ReturnToNormal);
    }
    return response;
}

uint8_t CActuatorMethod::ReleaseCurrent() {
    GetLibrary().AssignValue(LoopCurrent, 0);
    return SendCurrentLevel();
}

// People see and enter the loop current; the command carries a value of its own.
uint8_t CActuatorMethod::SendCurrentLevel() {
    float level = 0;
    {
        const ValueScope scope(GetValues());
        level = At(LoopCurrent).GetValueWrapper()->GetFloat();
    }
    GetLibrary().AssignValue(FixedCurrentLevel, level);
    return Send(40);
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

void CActuatorMethod::GiveUp() {
    Wait(2, u"abort_last_error");
    Abort();
}
