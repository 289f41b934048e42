#pragma once

namespace kivo::common {

// A line for whoever watches the program from outside (standard error), beside the log and before there is one. Cut at
// 2047 characters. Any thread may call.
[[gnu::format(printf, 1, 2)]] void DebugPrintf(const char *format, ...);

} // namespace kivo::common
