/*
 * Takes one DTM through communication, an upload and its release, and expects a data set to be
 * there and no lock to remain.
 */
#include "core/Bench.h"

namespace {

TEST(DtmLifeThreads, GoesThroughItsWholeLife) {
    const Bench bench;
    const auto site = bench.MakeSite();
    ASSERT_TRUE(site->StartNew());
    ASSERT_TRUE(site->SetCommunication(bench.channel.Get()));
    EXPECT_TRUE(site->Upload());
    EXPECT_FALSE(site->GetDataSet().empty());
    EXPECT_TRUE(site->ReleaseCommunication());
    EXPECT_TRUE(site->ReleaseDtm());
    EXPECT_EQ(site->locks, 0);
}

}  // namespace
