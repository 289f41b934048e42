#pragma once

#include <string>

// The trace file of a player program, which is shared by all its processes. Thread-safe, until the very end of the
// process.
namespace kivo::lanternplay::TraceLog {

inline constexpr int kInfo = 3; // lower levels are not written

// Does nothing if a file is already open. If the file is larger than 4 MiB, clears it first.
void Open(const std::string &path);
void Close();
// Writes a line that starts with the local time. The line is in the file when the function returns.
[[gnu::format(printf, 2, 3)]] void Write(int level, const char *format, ...);

} // namespace kivo::lanternplay::TraceLog
