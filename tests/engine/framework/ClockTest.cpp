#include "engine/framework/Clock.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <ctime>

namespace kivo::sys {
namespace {

TEST(Clock, CountsMilliseconds) {
    const auto begin = std::chrono::steady_clock::now();
    double before = GetTimeMs();
    Sleep(20);
    double passed = GetTimeMs() - before;
    EXPECT_GE(passed, 20);
    const std::chrono::duration<double, std::milli> outside = std::chrono::steady_clock::now() - begin;
    EXPECT_LE(passed, outside.count());
}

TEST(Clock, LocalTimeUsesTheTimeZone) {
    setenv("TZ", "XYZ-5", 1); // five hours ahead of UTC
    tzset();
    std::time_t before = std::time(nullptr);
    LocalTime local;
    EXPECT_EQ(&GetLocalTime(local), &local);
    std::time_t after = std::chrono::system_clock::to_time_t(std::chrono::system_clock::now()); // time() lags a little
    unsetenv("TZ");
    tzset();

    std::tm fields = {.tm_sec = local.second,
                      .tm_min = local.minute,
                      .tm_hour = local.hour,
                      .tm_mday = local.day,
                      .tm_mon = local.month - 1,
                      .tm_year = local.year - 1900};
    std::time_t seconds = timegm(&fields) - 5 * 3600;
    EXPECT_GE(seconds, before);
    EXPECT_LE(seconds, after);
    EXPECT_LT(local.millisecond, 1000);
}

} // namespace
} // namespace kivo::sys
