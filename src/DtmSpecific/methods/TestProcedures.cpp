/*
 * Runs the self-test and the master reset, two jobs that the actuator does alone once a command
 * has started them. Both go through Perform, which takes the command and the texts from an
 * OwnWork, sends the command and leaves it to AskHowItWent to poll for the result. The reset
 * differs in one thing: it first waits until the restarted actuator answers again. If the actuator
 * is still busy at the end, ReturnToNormal is taken off the abort methods before the last page.
 */
#include "DtmSpecific/methods/ActuatorMethod.h"
#include "DtmSpecific/methods/Procedures.h"
#include "foundation/LanguageSupport.h"

namespace {

// The actuator works by itself for a while, and is asked how it went.
struct OwnWork {
    int32_t command;
    std::u16string_view announcement;
    std::u16string_view progress;
    std::u16string_view stillBusy;
    std::u16string_view success;
    std::u16string_view malfunction;   // it is free again, and reports one
    std::u16string_view waiting = {};  // it restarts, and doesn't answer until it is back
};

constexpr OwnWork kSelfTest = {41,
                               u"about_to_perform_limited_selftest",
                               u"performing_selftest",
                               u"device_stuck_in_self_test",
                               u"self_test_ok",
                               u"self_test_malfunction"};
constexpr OwnWork kMasterReset = {42,
                                  u"about_to_perform_device_reset",
                                  u"device_reset_in_progress",
                                  u"device_stuck_in_device_reset",
                                  u"device_reset_ok",
                                  u"device_reset_malfunction",
                                  u"device_restarts"};

constexpr int32_t kMaxPolls = 10;

bool IsBusy(const StatusBytes& status) {
    constexpr uint8_t kBusy = 32;
    constexpr uint8_t kUpdateInProgress = 8;
    return status[0] == kBusy || status[0] == kUpdateInProgress;
}

bool ReportsMalfunction(const StatusBytes& status) {
    constexpr uint8_t kMalfunction = 0x80;
    return (status[2] & kMalfunction) != 0;
}

// The last page: it says what to do with the loop.
void TellStillBusy(CActuatorMethod& method, const OwnWork& work) {
    // Perform ends with Abort after this page, so the abort method has to be gone by then, or it
    // would run while the actuator is still busy.
    method.RemoveAbortMethod(Procedures::ReturnToNormal);
    method.Acknowledge(work.stillBusy);
}

void AskHowItWent(CActuatorMethod& method, const OwnWork& work) {
    method.GetMasks().SetMoreStatusPollingMask();
    StatusBytes status{};
    std::array<uint8_t, 9> found{};
    int32_t polls = 0;
    const auto isGarbled = [&status] { return status[1] != 0; };
    do {
        method.GetLibrary().GetMoreStatus(status, found);
        ++polls;
    } while ((IsBusy(status) || isGarbled()) && polls < kMaxPolls);

    // A garbled last answer counts as at work, too, as it can't tell that the actuator is free.
    method.SetAtWork(IsBusy(status) || isGarbled());
    // Busy has to be tested first: 32 and 8 aren't Done either, and would be shown as a refusal of
    // command 48.
    if (IsBusy(status)) {
        TellStillBusy(method, work);
    } else if (status[0] != CActuatorMethod::Done) {
        method.ShowResponse(48, status[0]);
        method.Wait(2, u"abort_last_error");
    } else if (isGarbled()) {  // the question, not what was asked for before
        method.Acknowledge(u"COMMUNICATION_SERVICE_ERROR_COMM_SYNC");
    } else if (found[0] != 0) {
        method.SetFaulty();
        // One call for each bit that is set: 0x05 gives 1 and 4. The counter is wider than a byte
        // so that it can reach 256 and end the loop.
        for (int32_t bit = 1; bit <= 128; bit *= 2)
            if (found[0] & bit)
                method.GetLibrary().DisplayXmtrStatus(CActuatorMethod::Parameter(u"device_specific_status_0"),
                                                      bit, GetLanguageText(u"known_to_the_maker"));
    } else if (ReportsMalfunction(status)) {
        method.SetFaulty();
        method.Acknowledge(work.malfunction);
    } else {
        method.Acknowledge(work.success);
    }
}

void Perform(CActuatorMethod& method, const OwnWork& work) {
    // Who reports a malfunction needs it most.
    method.GetMasks().IgnoreAllDeviceStatus();
    method.GetMasks().IgnoreAllMoreStatusDeviceStatus();
    method.Acknowledge(u"remove_loop_from_auto");
    method.AddAbort(Procedures::ReturnToNormal);
    method.Acknowledge(work.announcement);
    method.PutMessage(work.progress);
    // From now on the loop stays in manual until the actuator has told that it is free again.
    const uint8_t response = method.SendToWork(work.command);
    if (response != CActuatorMethod::Done) {
        method.ShowResponse(work.command, response);
        method.GiveUp();
    }
    // Only a work with a waiting text is a restart. When GoOnAfterRestart returns false, the
    // actuator counts as still busy.
    const bool isRestart = !work.waiting.empty();
    if (!isRestart)
        AskHowItWent(method, work);
    else if (!method.GoOnAfterRestart(work.waiting, [&] { AskHowItWent(method, work); }))
        TellStillBusy(method, work);
    method.Abort();
}

}  // namespace

void Procedures::device_self_test(CActuatorMethod& method) {
    Perform(method, kSelfTest);
}

void Procedures::device_master_reset(CActuatorMethod& method) {
    Perform(method, kMasterReset);
}
