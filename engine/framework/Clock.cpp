#include "engine/framework/Clock.h"

#include <chrono>
#include <ctime>
#include <thread>

namespace kivo::sys {

double GetTimeMs() {
    using Clock = std::chrono::steady_clock;
    static const Clock::time_point first = Clock::now();
    return std::chrono::duration<double, std::milli>(Clock::now() - first).count();
}

LocalTime &GetLocalTime(LocalTime &out) {
    using namespace std::chrono;
    auto now = floor<milliseconds>(system_clock::now());
    std::time_t seconds = system_clock::to_time_t(floor<std::chrono::seconds>(now));
    std::tm local;
    localtime_r(&seconds, &local);
    out = {.year = local.tm_year + 1900,
           .month = local.tm_mon + 1,
           .day = local.tm_mday,
           .hour = local.tm_hour,
           .minute = local.tm_min,
           .second = local.tm_sec,
           .millisecond = int32_t(now.time_since_epoch().count() % 1000)};
    return out;
}

void Sleep(uint32_t milliseconds) { std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds)); }

} // namespace kivo::sys
