#pragma once

#include <string>

namespace kivo::common {

// A file of progress lines, apart from the engine's log: each program or library that links this has one of its own. A
// thread writes the lines, so that no caller waits for the disk. Any thread.

// Appends to the file. A log that is open stays as it is. True also when the file can't be opened.
bool TraceLogOpen(int threshold, const std::string &path);
// All lines are in the file when it returns.
void TraceLogClose();
// A line below the threshold is dropped. False, and nothing is written, for one of more than 1023 characters.
[[gnu::format(printf, 3, 4)]] bool TracePrintf(int level, bool flag, const char *format, ...);

// A line at the level that all are written with today.
template <class... Arguments>
void Trace(const char *format, Arguments... arguments) {
    if constexpr (sizeof...(arguments) == 0)
        TracePrintf(3, true, "%s", format);
    else
        TracePrintf(3, true, format, arguments...);
}

} // namespace kivo::common
