/*
 * Starts transfers against an actuator whose faults are drawn at random, for about three seconds,
 * and demands that each one ends. A round gives the actuator, and now and then the channel, a
 * fault, starts an upload, a download or a read, and then stops it, aborts it or destroys the
 * session until the transfer's handle is signalled. Actuator and channel are set right again
 * before the next round, since a last upload has to succeed.
 */
#include <random>

#include "DeviceModel/hart/Communication.h"
#include "run/ActuatorSession.h"

namespace {

// For the thread sanitizer too.
class ActuatorSessionThreads : public ActuatorSession {
  protected:
    int32_t Draw(int32_t first, int32_t last) {
        return std::uniform_int_distribution<int32_t>(first, last)(random_);
    }
    template <class Choice, size_t Count>
    Choice DrawFrom(const Choice (&choices)[Count]) {
        return choices[Draw(0, Count - 1)];
    }
    uint8_t DrawByte(int32_t first = 0) { return static_cast<uint8_t>(Draw(first, 255)); }

    // The table is filled anew on each call before one row is taken. The ranges matter: & 0x7F
    // keeps a response code within 0 to 127, DrawByte(0x80) gives 128 to 255, and a delay is at
    // most 255 / 20 = 12.
    Misbehaviour DrawMisbehaviour() {
        const Misbehaviour all[] = {
            {.responseCode = ResponseCode::Busy},
            {.responseCode = DrawByte() & 0x7F},
            {.communicationStatus = DrawByte(0x80)},
            {.deviceStatus = DeviceStatus::MoreStatusAvailable},
            {.answersAs = DrawByte()},
            {.extraBytes = Draw(-30, 5)},
            {.losesHalfByte = true},
            {.delay = DrawByte() / 20u},
            {.isSilent = true},
            {.losesConnection = true},
        };
        const uint8_t commands[] = {0, 160, 1, 3, 159, 161, 7, 13, 20, 12, 16, 48, 2, 134, 155, 147};
        Misbehaviour drawn = DrawFrom(all);
        drawn.command = DrawFrom(commands);
        drawn.times = Draw(1, 15);
        return drawn;
    }

    static void Transfer(IDeviceModel& model, int32_t kind, const std::stop_token& stop) {
        if (kind == 0)
            model.GetUploadService()->PerformUploadFromDevice(stop);
        else if (kind == 1)
            model.GetDownloadService()->PerformDownloadToDevice(stop);
        else
            model.GetCommunicationService()->ReadParameter(21);
    }

    static bool IsDone(const HANDLE& transfer, uint32_t milliseconds) {
        return WaitForSingleObjectPumpingMessages(transfer, milliseconds);
    }

    const uint32_t seed_ = std::random_device()();  // names a failure's draws

  private:
    // Members are initialised in the order of their declaration, so seed_ has to stay above.
    std::mt19937 random_{seed_};
};

TEST_F(ActuatorSessionThreads, EveryTransferEndsWhateverTheActuatorDoes) {
    SCOPED_TRACE(testing::Message() << "seed " << seed_);
    constexpr ChannelCall kCalls[] = {ChannelCall::Connect, ChannelCall::Disconnect,
                                      ChannelCall::Transaction};
    constexpr Reaction kReactions[] = {Reaction::Answer,     Reaction::AnswerInsideCall,
                                       Reaction::KeepSilent, Reaction::Refuse,
                                       Reaction::Fail,       Reaction::Abort};
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(3);
    int rounds = 0;
    for (; std::chrono::steady_clock::now() < end; ++rounds) {
        actuator->Misbehave(DrawMisbehaviour());
        if (Draw(0, 3) == 0) channel->React(DrawFrom(kCalls), DrawFrom(kReactions));

        std::stop_source stop;
        // The kind is drawn here and captured by value, so the transfer never touches random_.
        const HANDLE transfer = session->Start([&model = session->GetModel(), kind = Draw(0, 2),
                                                token = stop.get_token()] { Transfer(model, kind, token); });
        if (Draw(0, 2) == 0 && !IsDone(transfer, static_cast<uint32_t>(Draw(0, 3)))) stop.request_stop();
        // Silence goes on until somebody ends it.
        bool isShutDown = false;
        // After a shutdown session is null, so the loop must end before the next Abort.
        while (!IsDone(transfer, 50) && !isShutDown) {
            isShutDown = Draw(0, 1) == 0;
            if (isShutDown)
                session.reset();
            else
                session->GetAccess().Abort();
        }
        // Nothing is left to wait for: even a shutdown has to have ended the transfer when reset
        // returns.
        ASSERT_TRUE(IsDone(transfer, 0));
        actuator->Behave();
        channel->React(Reaction::Answer);
        if (isShutDown) session = std::make_unique<Session>(frame, 0, meter);
    }
    EXPECT_TRUE(session->Upload()) << "after " << rounds << " transfers";
}

}  // namespace
