#pragma once

#include <string>

// A player program's trace file, which all its runs share. Any thread, until the very end of the process.
namespace kivo::lanternplay::TraceLog {

inline constexpr int kInfo = 3; // the lowest level that is written

// Ignored while one is open. A file above 4 MiB is emptied.
void Open(const std::string &path);
void Close();
// One line, behind the local time. It is in the file when this returns.
[[gnu::format(printf, 2, 3)]] void Write(int level, const char *format, ...);

} // namespace kivo::lanternplay::TraceLog
