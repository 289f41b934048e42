/*
 * Provides a steady millisecond counter, the local calendar time and a sleep. GetLocalTime asks
 * the system for the offset from UTC, stores it in a shared atomic, and lets the crash variant do
 * the calculation from it. Before the first GetLocalTime call the offset is 0, so the crash
 * variant then returns UTC.
 */
#include "engine/framework/Clock.h"

#include <atomic>
#include <chrono>
#include <ctime>
#include <thread>

namespace kivo::sys {

double GetTimeMs() {
    using Clock = std::chrono::steady_clock;
    // Set before the second reading of the clock below, so the first result is not negative.
    static const Clock::time_point first = Clock::now();
    return std::chrono::duration<double, std::milli>(Clock::now() - first).count();
}

static std::atomic<int64_t> s_secondsEast = 0;

LocalTime &GetLocalTime(LocalTime &out) {
    std::time_t now = std::time(nullptr);
    std::tm local;
    localtime_r(&now, &local);
    s_secondsEast = local.tm_gmtoff;
    return GetLocalTimeInCrash(out);
}

LocalTime &GetLocalTimeInCrash(LocalTime &out) {
    using namespace std::chrono;
    // The offset is added before the split into date and time, so that the date follows it: 23:30
    // UTC with 3600 seconds becomes 00:30 on the next day.
    auto now = floor<milliseconds>(system_clock::now()) + seconds(s_secondsEast);
    auto midnight = floor<days>(now);
    year_month_day date(midnight);
    hh_mm_ss time(now - midnight);
    out = {.year = int(date.year()),
           .month = int32_t(unsigned(date.month())),
           .day = int32_t(unsigned(date.day())),
           .hour = int32_t(time.hours().count()),
           .minute = int32_t(time.minutes().count()),
           .second = int32_t(time.seconds().count()),
           .millisecond = int32_t(time.subseconds().count())};
    return out;
}

void Sleep(uint32_t milliseconds) { std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds)); }

} // namespace kivo::sys
