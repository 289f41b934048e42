/*
 * Checks the conversion of floating-point numbers to integers, which drops the fraction towards
 * zero, for values where a plain cast would be undefined.
 */
#include "engine/common/Truncate.h"

#include <gtest/gtest.h>

#include <cmath>

namespace kivo::common {
namespace {

TEST(Truncate, AcceptsAnyNumber) {
    const struct {
        double value;
        int32_t within, withinTen;
    } cases[] = {{2.9, 2, 2},
                 {-2.9, -2, -2},
                 {10.5, 10, 10},
                 {-11, -11, -10},
                 {3e9, INT32_MAX, 10},
                 {-3e9, INT32_MIN, -10},
                 {INFINITY, INT32_MAX, 10},
                 {NAN, 0, 0}};
    for (const auto &[value, within, withinTen] : cases) {
        EXPECT_EQ(TruncateWithin(value), within) << value;
        EXPECT_EQ(TruncateWithin(value, -10, 10), withinTen) << value;
    }
    // Without limits, anything out of range gives INT32_MIN, even 3e9, whereas TruncateWithin
    // clamps to the nearer end and turns NAN into 0.
    for (const float outside : {3e9f, -3e9f, INFINITY, NAN})
        EXPECT_EQ(Truncate<int32_t>(outside), INT32_MIN) << outside;
    EXPECT_EQ(Truncate<int32_t>(-2.9f), -2);
}

} // namespace
} // namespace kivo::common
