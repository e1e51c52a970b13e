// Questions, closing, releasing, lost connections and notifications hit each other in random order.
#include <chrono>
#include <random>

#include "ui/Engineer.h"

namespace {

using namespace std::chrono_literals;

// Adds nothing to Engineer; it only gives the test below a suite name of its own.
class EngineerThreads : public Engineer {};

TEST_F(EngineerThreads, MayDoAnythingAtAnyMoment) {
    // A new seed in each run; the trace adds it to the message of a failed expectation. It repeats
    // the rolls but not the timing, as the loop ends by the clock.
    const uint32_t seed = std::random_device()();
    SCOPED_TRACE(seed);
    std::mt19937 random(seed);
    // Gives 0 to sides - 1, so sides must be at least 1.
    const auto roll = [&](int32_t sides) { return std::uniform_int_distribution(0, sides - 1)(random); };
    const auto breathe = [&] {
        // The condition never holds, so only the limit of 0 to 29 ends the wait.
        DtmSite::WaitUntil([] { return false; }, static_cast<uint32_t>(roll(30)));
        user.Run();
    };
    // The call that asked hasn't returned yet while this one runs, so other work comes in between
    // question and answer.
    site->onUserDialog = [&](std::u16string_view) {
        breathe();  // meanwhile the DTM and its actuator go on
        // Yes comes half the time, No and Cancel a quarter each, because the second roll is only
        // made when the first isn't 0.
        return std::u16string(roll(2) == 0 ? u"buttonYes" : roll(2) == 0 ? u"buttonNo" : u"buttonCancel");
    };
    constexpr std::u16string_view kFields[] = {u"Closing torque",        u"Opening torque",
                                               u"Partial stroke travel", u"HART tag",
                                               u"Polling address",       u"Date"};
    const auto end = std::chrono::steady_clock::now() + 4s;
    while (std::chrono::steady_clock::now() < end) {
        const auto parameter = site->GetDtm().As<IDtmOnlineParameter>();
        VARIANT_BOOL result = VARIANT_FALSE;
        // Of the 14 outcomes, 0 to 7 have one action each, 8 and 9 share the change of page, and
        // 10 to 13 fall to the default, so fields are edited most often.
        switch (roll(14)) {
            case 0:
                site->OpenControl(kOnlineFunction);
                break;
            case 1:
                site->OpenControl(kOfflineFunction);
                break;
            case 2:
                site->CloseControls();
                break;
            case 3:
                bench.channel->EndConnections();
                break;
            case 4:
                parameter->UploadRequest(_bstr_t(u"u").GetBSTR(), _bstr_t().GetBSTR(), &result);
                break;
            case 5:
                parameter->DownloadRequest(_bstr_t(u"d").GetBSTR(), _bstr_t().GetBSTR(), &result);
                break;
            case 6:
                // The release may be refused, and then the channel stays as it is. Only after a
                // release must setting it again succeed.
                if (!site->ReleaseCommunication()) break;
                EXPECT_TRUE(site->SetCommunication(bench.channel.Get()));
                break;
            case 7:
                user.Click(FindText(roll(3) == 0 ? u"Apply" : roll(2) == 0 ? u"OK" : u"Cancel"));
                break;
            case 8:
            case 9:
                PickPage(static_cast<uint64_t>(1 + roll(11)));
                break;
            default: {
                const HWND field =
                    FindValue(kFields[static_cast<size_t>(roll(static_cast<int32_t>(std::size(kFields))))]);
                user.Click(field);
                user.Press(roll(2) == 0 ? VK_DOWN : VK_BACK);
                // One text is a plain number, the other has a letter in it. Return follows in a
                // third of the cases; otherwise the entry is left open for the next action.
                user.Type(roll(2) == 0 ? u"5" : u"7x");
                if (roll(3) == 0) user.Press(VK_RETURN);
                break;
            }
        }
        breathe();
    }
    DiscardWhenAsked();
    user.Run();
    // CloseControls is called again and again until it returns true, as a single call may be
    // refused.
    EXPECT_TRUE(DtmSite::WaitUntil([&] { return site->CloseControls(); }, 10'000));
}

}  // namespace
