#include "core/Bench.h"

namespace {

// The worker goes on only when the frame has returned from hearing of the progress.
TEST(FrameCallsThreads, APrintoutThatIsAskedForWhileOneIsMadeIsRefused) {
    const Bench bench;
    const auto site = bench.MakeSite();
    ASSERT_TRUE(site->StartNew());
    ASSERT_NE(site->Print(kOfflineFunction), u"");
    std::vector<std::u16string> inBetween;
    site->onEvent = [&](const DtmEvent& event) {
        if (event.name == "OnProgress") inBetween.push_back(site->Print(kOfflineFunction));
    };
    EXPECT_NE(site->Print(kOfflineFunction), u"");
    site->onEvent = nullptr;
    ASSERT_FALSE(inBetween.empty());
    EXPECT_THAT(inBetween, testing::Each(u""));
    EXPECT_TRUE(site->ReleaseDtm());
}

// The thread that asks the frame may come too late for either, and for the frame's thread, too.
TEST(FrameCallsThreads, AControlMayAskToBeClosedWhileItsDTMGoes) {
    for (int32_t i = 0; i < 20; ++i) {
        const Bench bench;
        const auto site = bench.MakeSite();
        ASSERT_TRUE(site->StartNew());
        ASSERT_TRUE(site->OpenControl(kOfflineFunction));
        const auto services = site->GetDtm().As<IDTMBaseServices>();
        for (int32_t request = 0; request <= i % 3; ++request)
            services->CloseRequest(_bstr_t(u"control 1").GetBSTR());
        EXPECT_TRUE(site->ReleaseDtm());
        services->CloseRequest(_bstr_t(u"control 1").GetBSTR());
    }
}

}  // namespace
