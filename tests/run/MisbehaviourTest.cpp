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

    Misbehaviour DrawMisbehaviour() {
        constexpr uint8_t kCommands[] = {0, 160, 1, 3, 159, 161, 7, 13, 20, 12, 16, 48, 2, 134, 155, 147};
        Misbehaviour drawn{.command = kCommands[Draw(0, std::size(kCommands) - 1)], .times = Draw(1, 15)};
        switch (Draw(0, 9)) {
            case 0:
                drawn.responseCode = ResponseCode::Busy;
                break;
            case 1:
                drawn.responseCode = static_cast<uint8_t>(Draw(1, 127));
                break;
            case 2:
                drawn.communicationStatus = static_cast<uint8_t>(Draw(0x80, 0xFF));
                break;
            case 3:
                drawn.moreStatusAvailable = true;
                break;
            case 4:
                drawn.answersAs = static_cast<uint8_t>(Draw(0, 255));
                break;
            case 5:
                drawn.extraBytes = Draw(-30, 5);
                break;
            case 6:
                drawn.losesHalfByte = true;
                break;
            case 7:
                drawn.delay = static_cast<uint32_t>(Draw(1, 10));
                break;
            case 8:
                drawn.isSilent = true;
                break;
            case 9:
                drawn.losesConnection = true;
                break;
        }
        return drawn;
    }

    std::function<void()> DrawTransfer() {
        IDeviceModel& model = session->GetModel();
        switch (Draw(0, 2)) {
            case 0:
                return [&] {
                    bool aborted;
                    model.GetUploadService()->PerformUploadFromDevice(aborted);
                };
            case 1:
                return [&] {
                    bool aborted;
                    model.GetDownloadService()->PerformDownloadToDevice(aborted);
                };
            default:
                return [&] { model.GetCommunicationService()->ReadParameter(21); };
        }
    }

    static bool IsDone(const HANDLE& transfer, uint32_t milliseconds) {
        return WaitForSingleObjectPumpingMessages(transfer, milliseconds);
    }

  private:
    std::mt19937 random_{std::random_device()()};
};

TEST_F(ActuatorSessionThreads, EveryTransferEndsWhateverTheActuatorDoes) {
    constexpr Reaction kReactions[] = {Reaction::Answer,     Reaction::AnswerInsideCall,
                                       Reaction::KeepSilent, Reaction::Refuse,
                                       Reaction::Fail,       Reaction::Abort};
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(3);
    int rounds = 0;
    for (; std::chrono::steady_clock::now() < end; ++rounds) {
        actuator->Misbehave(DrawMisbehaviour());
        if (Draw(0, 3) == 0)
            channel->React(static_cast<ChannelCall>(Draw(0, 2)),
                           kReactions[Draw(0, std::size(kReactions) - 1)]);

        const HANDLE transfer = session->Start(DrawTransfer());
        if (Draw(0, 2) == 0 && !IsDone(transfer, static_cast<uint32_t>(Draw(0, 3)))) {
            session->GetModel().GetUploadService()->Abort(u"");
            session->GetModel().GetDownloadService()->Abort(u"");
        }
        // Silence goes on until somebody ends it.
        bool isShutDown = false;
        while (!IsDone(transfer, 50) && !isShutDown) {
            isShutDown = Draw(0, 1) == 0;
            if (isShutDown)
                session.reset();
            else
                session->GetAccess().Abort();
        }
        ASSERT_TRUE(IsDone(transfer, 0));
        actuator->Behave();
        channel->React(Reaction::Answer);
        if (isShutDown) session = std::make_unique<Session>(frame, 0, meter);
    }
    EXPECT_TRUE(session->Upload()) << "after " << rounds << " transfers";
}

}  // namespace
