#include "engine/gl/PowerOfTwo.h"

#include <gtest/gtest.h>

#include <utility>

namespace kivo::gl {
namespace {

TEST(PowerOfTwo, TestsAndRoundsUp) {
    for (int32_t value : {0, 1, 1024}) EXPECT_TRUE(IsPowerOfTwo(value)) << value;
    EXPECT_FALSE(IsPowerOfTwo(6));
    EXPECT_FALSE(IsPowerOfTwo(-2));
    for (auto [value, next] : {std::pair(0u, 1u), {1u, 1u}, {5u, 8u}, {8u, 8u}, {1u << 31, 1u << 31}})
        EXPECT_EQ(NextPowerOfTwo(value), next) << value;
}

} // namespace
} // namespace kivo::gl
