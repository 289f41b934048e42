/*
 * Checks the random numbers against known results and their range, the power of two helpers at
 * their edges, and the length limit of debug output.
 */
#include "engine/common/PowerOfTwo.h"
#include "engine/common/Random.h"
#include "engine/common/log/DebugPrintf.h"

#include <gtest/gtest.h>

#include <string>

namespace kivo {
namespace {

TEST(Random, LikeSeedsGiveTheKnownSequence) {
    utils::Random random;
    random.Seed(1234);
    EXPECT_EQ(random.Next(), 2148565103u);
    random.Advance();
    EXPECT_EQ(random.GetState(), 4195288690u);
    EXPECT_EQ(random.NextInt(20, 100), 83u);
}

TEST(Random, StaysInItsRange) {
    utils::Random random;
    random.Seed(7);
    EXPECT_EQ(random.NextInt(5, 5), 5u);
    float least = 1, most = 0;
    for (int i = 0; i < 10000; ++i) {
        float value = random.NextFloat(-2, 3);
        least = std::min(least, value);
        most = std::max(most, value);
    }
    // The range is 5 wide, so about 200 of the 10000 values should fall within 0.1 of each end.
    // The fixed seed makes the outcome repeatable.
    EXPECT_GE(least, -2);
    EXPECT_LT(least, -1.9f);
    EXPECT_LE(most, 3);
    EXPECT_GT(most, 2.9f);
}

TEST(PowerOfTwo, TestsAndRaises) {
    // Zero passes as a power of two, yet NextPowerOfTwo raises it to 1.
    for (int32_t value : {0, 1, 1024}) EXPECT_TRUE(gl::IsPowerOfTwo(value)) << value;
    EXPECT_FALSE(gl::IsPowerOfTwo(6));
    EXPECT_FALSE(gl::IsPowerOfTwo(-2));
    for (auto [value, next] : {std::pair(0u, 1u), {1u, 1u}, {5u, 8u}, {8u, 8u}, {1u << 31, 1u << 31}})
        EXPECT_EQ(gl::NextPowerOfTwo(value), next) << value;
}

TEST(DebugPrintf, CutsLongLines) {
    testing::internal::CaptureStderr();
    common::DebugPrintf("%d %s", 5, std::string(5000, 'x').c_str());
    // The text is cut to 2047 characters, 2 + 2045, before the line end is added.
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "5 " + std::string(2045, 'x') + "\r\n");
}

} // namespace
} // namespace kivo
