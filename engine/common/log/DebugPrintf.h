#pragma once

namespace kivo::common {

// Writes a line to standard error. It does not appear in the log, and works before the log exists. Lines are cut after
// 2047 characters. Thread-safe.
[[gnu::format(printf, 1, 2)]] void DebugPrintf(const char *format, ...);

} // namespace kivo::common
