#pragma once

#include "netbase/system/Locks.h"

#include <chrono>

namespace kivo::netbase {

// For the library's own files. Without a limit it lies a century ahead, which no arithmetic on it overflows.
inline std::chrono::steady_clock::time_point DeadlineIn(uint32_t milliseconds) {
    using namespace std::chrono;
    return steady_clock::now() + (milliseconds == kForever ? years(100) : std::chrono::milliseconds(milliseconds));
}

} // namespace kivo::netbase
