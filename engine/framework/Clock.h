#pragma once

#include <cstdint>

namespace kivo::sys {

struct LocalTime {
    int32_t year;
    int32_t month; // 1 to 12
    int32_t day;
    int32_t hour;
    int32_t minute;
    int32_t second;
    int32_t millisecond;
};

// Milliseconds since the first call in this process. Never goes back.
double GetTimeMs();

// Fills and returns `out` with the current time in the user's time zone.
LocalTime &GetLocalTime(LocalTime &out);
// The same for a crash handler, where the time zone cannot be requested. Uses that of the last GetLocalTime call.
LocalTime &GetLocalTimeInCrash(LocalTime &out);

void Sleep(uint32_t milliseconds);

} // namespace kivo::sys
