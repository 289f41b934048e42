/*
 * Pins the generator's exact output for one seed and checks that ranged draws respect their bounds
 * and come close to both ends.
 */
#include "engine/utils/Random.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace kivo::utils {
namespace {

TEST(Random, TheSameSeedGivesTheSameSequence) {
    Random random;
    random.Seed(1234);
    EXPECT_EQ(random.Next(), 2148565103u);
    random.Advance();
    EXPECT_EQ(random.GetState(), 4195288690u);
    EXPECT_EQ(random.NextInt(20, 100), 83u);
}

TEST(Random, StaysInItsRange) {
    Random random;
    random.Seed(7);
    EXPECT_EQ(random.NextInt(5, 5), 5u);
    float least = 1, most = 0;
    // With even spreading, about 200 of 10000 draws fall into each outer 0.1 of this span of 5.
    for (int i = 0; i < 10000; ++i) {
        float value = random.NextFloat(-2, 3);
        least = std::min(least, value);
        most = std::max(most, value);
    }
    EXPECT_GE(least, -2);
    EXPECT_LT(least, -1.9f);
    EXPECT_LE(most, 3);
    EXPECT_GT(most, 2.9f);
}

} // namespace
} // namespace kivo::utils
