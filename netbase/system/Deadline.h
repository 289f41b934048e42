#pragma once

#include "netbase/system/Locks.h"

#include <chrono>

namespace kivo::netbase {

// For the library's own source files. kForever means 100 years, which does not cause overflows in later calculations.
inline std::chrono::steady_clock::time_point DeadlineIn(uint32_t milliseconds) {
    using namespace std::chrono;
    return steady_clock::now() + (milliseconds == kForever ? years(100) : std::chrono::milliseconds(milliseconds));
}

} // namespace kivo::netbase
