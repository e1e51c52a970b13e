/*
 * Checks which calls a DTM accepts in which state, and who is told when the state changes. The
 * first test walks one machine through a whole life, asking for permission before each step, and
 * then tries transitions that must be refused. The second registers triggers at the machine's
 * state tracker and reads the order of notifications from a shared string, while observers throw,
 * remove triggers and change the state again.
 */
#include "fdt/dtm/DTMStateMachine.h"

#include "support/ErrorOf.h"
#include "support/GlobalLog.h"

namespace {

using enum DTMState;

TEST(DTMStateMachine, FollowsTheLifeCycle) {
    CDTMStateMachine machine;
    // The rows form one path and can't be reordered: each call is tested in the state that the row
    // before has set.
    const struct {
        DTMCondition call;  // it is allowed,
        DTMState state;     // and leads there
    } life[] = {
        {DTMCondition{0}, NewCreated},        // IPersistXXX::InitNew
        {DTMCondition{3}, NewEnabled},        // IDtm::Environment
        {DTMCondition{4}, Running},           // IDtm::InitNew
        {DTMCondition{5}, Configured},        // IDtm::Config
        {DTMCondition{6}, CommunicationSet},  // IDtm::SetCommunication
        {DTMCondition::ConnectRequest, GoingOnline},
        {DTMCondition::TransactionRequest, Online},
        {DTMCondition::DisconnectRequest, GoingOffline},
        {DTMCondition::Abort, CommunicationSet},
        {DTMCondition{7}, Configured},       // IDtm::ReleaseCommunication
        {DTMCondition{8}, Destroyed},        // IDtm::PreparedToDelete
        {DTMCondition{9}, Zombie},           // IDtm::PrepareToRelease
        {DTMCondition{1}, ExistingCreated},  // IPersistXXX::Load
        {DTMCondition{43}, Running},         // IDtm2::Environment2
    };
    for (const auto& [call, state] : life) {
        EXPECT_TRUE(machine.IsCallAllowed(call)) << static_cast<int32_t>(call);
        machine.SetState(state, false, u"");
        EXPECT_EQ(machine.GetState(), state);
        // Communication is available from SetCommunication until ReleaseCommunication, including
        // while going online or offline.
        EXPECT_EQ(machine.IsCommunicationAvailable(), state == CommunicationSet || state == GoingOnline ||
                                                          state == Online || state == GoingOffline);
    }
    EXPECT_FALSE(machine.IsCallAllowed(DTMCondition::ConnectRequest));
    // A refused transition raises 518 with both state names and leaves the state as it was.
    // Staying in the same state counts as refused too.
    EXPECT_EQ(Raised([&] { machine.SetState(Running, false, u""); }), "518 Running -> Running");
    EXPECT_EQ(Raised([&] { machine.SetState(Online, false, u""); }), "518 Running -> Online");
    EXPECT_EQ(machine.GetState(), Running);
    // With true as second argument a state can be set that the usual order of calls wouldn't reach
    // from here.
    machine.SetState(Zombie, true, u"");
    EXPECT_EQ(machine.GetState(), Zombie);

    // Numbers without a name give a fixed text and no error, so the result can go straight into
    // messages.
    EXPECT_EQ(CDTMStateMachine::GetStateText(DTMState{12}), u"?Unknown State?");
    EXPECT_EQ(CDTMStateMachine::GetConditionText(DTMCondition{8}), u"IDtm::PreparedToDelete");
    EXPECT_EQ(CDTMStateMachine::GetConditionText(DTMCondition{58}), u"? Unknown Condition ?");
}

// Appends its name and both state numbers to a string shared by the observers, then runs its
// reaction. The entry comes first, so a throwing observer still leaves its mark and changes made
// by the reaction are logged after it.
class Observer : public IStateObserver {
  public:
    Observer(std::string& calls, std::string name, std::function<void(DTMState)> reaction = nullptr)
        : calls_(calls), name_(std::move(name)), reaction_(std::move(reaction)) {}
    void OnStateChanged(DTMState oldState, DTMState newState, std::u16string_view) override {
        calls_ += name_ + std::to_string(static_cast<int32_t>(oldState)) + ">" +
                  std::to_string(static_cast<int32_t>(newState)) + " ";
        if (reaction_) reaction_(newState);
    }

  private:
    std::string& calls_;
    std::string name_;
    std::function<void(DTMState)> reaction_;
};

TEST(DTMStateMachine, TellsObserversInOrderWhateverTheyDo) {
    CDTMStateMachine machine;
    CStateTracker& tracker = *machine.GetStateTracker();
    std::string calls;
    machine.SetState(CommunicationSet, true, u"");

    Observer throwing(calls, "t", [](DTMState) { throw std::runtime_error("observer's own fault"); });
    Observer late(calls, "l");
    // Captured by reference because eager is built before the late trigger has a number. The value
    // is filled in below, before the state changes.
    uint32_t lateTrigger = 0;
    Observer eager(calls, "e", [&](DTMState) {  // falls back at once, and no longer wants the late one
        tracker.RemoveTrigger(lateTrigger);
        machine.SetState(CommunicationSet, false, u"");
    });
    tracker.AddTransitionTrigger(CommunicationSet, GoingOnline, &throwing);
    tracker.AddTransitionTrigger(CommunicationSet, Configured, &late);
    tracker.AddStateTrigger(GoingOnline, &eager);
    lateTrigger = tracker.AddStateTrigger(GoingOnline, &late);
    tracker.AddTransitionTrigger(GoingOnline, CommunicationSet, &late);

    // The exception ends up in the log. It neither reaches the caller of SetState nor keeps the
    // next observers from being told.
    EXPECT_THAT(LoggedBy([&] { machine.SetState(GoingOnline, false, u""); }),
                testing::HasSubstr("observer's own fault"));
    // Going from 10 to 8 tells t, then e. In its reaction e removes the late trigger, so "l10>8"
    // is missing although it was registered when the change began, and returns to 10, which late
    // sees as "l8>10" through its transition trigger.
    EXPECT_EQ(calls, "t10>8 e10>8 l8>10 ");
    calls.clear();
    // The fallback has left the machine in CommunicationSet, so this is the transition 10>5 that
    // late waits for.
    machine.SetState(Configured, false, u"");
    EXPECT_EQ(calls, "l10>5 ");
    calls.clear();
    // Setting the current state once more needs true, since false would be refused as in the test
    // above.
    machine.SetState(Configured, true, u"");
    tracker.RemoveAllTriggers();
    machine.SetState(CommunicationSet, false, u"");
    EXPECT_EQ(calls, "");
}

}  // namespace
