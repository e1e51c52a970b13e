// A device method of the actuator, and the words in which its body is written. Every text is a key of the
// language table, every parameter is called by its name.
#pragma once

#include <functional>
#include <initializer_list>
#include <optional>

#include "DeviceModel/methods/MethodBase.h"
#include "DeviceModel/parameters/ParameterBase.h"
#include "DtmSpecific/ParameterCatalogue.h"

class CActuatorMethod final : public CHARTMethodBase {
  public:
    using Parameter = Catalogue::ParameterId;
    using Shown = std::initializer_list<int32_t>;  // whose values the text embeds: "%{0}" is the first
    using Body = void (*)(CActuatorMethod& method);

    CActuatorMethod(const CHARTMethodEnvironment& environment, int32_t id, std::u16string_view name,
                    Body body)
        : CHARTMethodBase(environment, id, name), body_(body) {}

    // Pages. Cancelling one ends the method.
    void Acknowledge(std::u16string_view text, Shown values = {});
    void PutMessage(std::u16string_view text);
    void Wait(int32_t seconds, std::u16string_view text);
    void Announce(int32_t seconds, std::u16string_view text);  // cancelling it only ends the waiting
    int32_t Ask(std::u16string_view text, std::u16string_view options, Shown values = {});
    // Both ask again until the entry is accepted.
    void Enter(std::u16string_view text, Parameter parameter);
    void Enter(std::u16string_view text, const CParameterBase& localVariable);

    // Commands. The body judges the response code.
    static constexpr uint8_t Done = 0;
    uint8_t Send(int32_t command);
    // However it ends: the call comes unless the actuator has certainly not done it.
    uint8_t Send(int32_t command, const std::function<void()>& onMaybeDone);
    void ReadSilently(int32_t command);  // what the user needn't hear of when it doesn't come
    void ShowResponse(int32_t command, uint8_t responseCode);
    // What the actuator then does by itself, and perhaps still does when the procedure ends.
    uint8_t SendToWork(int32_t command);
    void SetAtWork(bool isAtWork) { isAtWork_ = isAtWork; }
    void SetFaulty() { isFaulty_ = true; }  // the actuator reports a fault
    // A restart: nobody answers for a while, and the connection may end. Goes on once the same actuator is
    // back; false: it hasn't come back.
    bool GoOnAfterRestart(std::u16string_view waiting, const std::function<void()>& goOn);
    // The loop current at a level in mA, or at the one that `loopCurrent` holds. From then on an early end
    // lets it follow the valve again. What the actuator has done with a warning is done; the warning is
    // shown.
    uint8_t FixCurrent(float level);
    uint8_t FixEnteredCurrent();
    // Lets it follow the valve again, also over a new connection, but never that of another actuator. Returns
    // why that failed; empty: it isn't fixed any more.
    std::u16string ReleaseCurrent();
    void TellNotReleased(const std::u16string& reason);  // OK goes on, to try again
    // Asks the actuator, because others may have changed it meanwhile. None: nobody knows.
    std::optional<bool> HasFixedCurrent();

    // The end. Abort methods run in the order in which they were added, unless the body returns.
    void AddAbort(int32_t id);
    [[noreturn]] void Abort() { ProcessAbort(); }
    [[noreturn]] void GiveUp();  // after telling that the last response ended it
    // What the last page has to say besides, however the procedure ends; empty: nothing.
    void SetRemark(std::u16string_view text) { remark_ = text; }
    // In an abort method, about the procedure that has ended
    bool MayBeAtWork() const;
    bool HasFoundFault() const;
    void TellOutcome(std::u16string_view text);  // with its remark, and whether it has failed

    using CHARTMethodBase::GetLibrary;
    using CHARTMethodBase::GetMasks;
    using CMethodBase::GetLocalVariables;
    using CMethodBase::RemoveAbortMethod;
    void IgnoreAllStatus();

    CPrimitiveParameter& At(Parameter parameter) const;  // in a scope that holds the lock of the values
    IVirtualMemory& GetValues() const { return GetWorkingMemory(); }

  private:
    std::u16string Run(std::u16string_view, IMethod* parent) override;
    StatusBytes SendCurrentLevel();
    bool IsAtLevel();
    bool IsAnswering() const;  // one of its type, to the present connection or to a new one

    const CActuatorMethod* GetEndedProcedure() const;
    std::u16string GetEndedRemark() const;  // as a line

    const Body body_;
    bool isAtWork_ = false;
    bool isFaulty_ = false;
    std::u16string_view remark_;
    std::optional<uint32_t> actuator_;  // that the run has to do with, by its serial number
};
