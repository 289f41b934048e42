#pragma once

#include <string>

namespace kivo::common {

// A file with progress messages, separate from the engine's log. Each program or library that links this has its own
// file. A background thread writes it, so that callers do not wait for the disk. Thread-safe.

// Appends to the file. Does nothing if a log is already open. Returns true even if the file cannot be opened.
bool TraceLogOpen(int threshold, const std::string &path);
// Returns when all lines have been written.
void TraceLogClose();
// Ignores lines below the threshold. If a line has more than 1023 characters, writes nothing and returns false.
[[gnu::format(printf, 3, 4)]] bool TracePrintf(int level, bool flag, const char *format, ...);

// Writes a line at the level that is used for all lines today.
template <class... Arguments>
void Trace(const char *format, Arguments... arguments) {
    if constexpr (sizeof...(arguments) == 0)
        TracePrintf(3, true, "%s", format);
    else
        TracePrintf(3, true, format, arguments...);
}

} // namespace kivo::common
