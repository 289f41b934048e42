#include "client/LogTerminal.h"

#include "platform/Debug.h"

#include <string>

namespace kivo::client {

LogTerminal &LogTerminal::Instance() {
    static LogTerminal &output = *new LogTerminal;
    return output;
}

void LogTerminal::Write(int channel, std::string_view prefix, std::string_view text) {
    constexpr int scripts = 13;
    size_t begin = channel == scripts && !prefix.empty() ? 0 : text.npos; // only banners have no prefix
    // Lines from before the log was opened have their prefix in the text.
    for (const char *mark : {"[ERROR] ", "[WARNING] "}) begin = std::min(begin, text.find(mark));
    if (begin == text.npos) return;
    std::string line(text.substr(begin)); // in one piece, so that lines of two programs do not mix
    if (!line.ends_with('\n')) line += '\n';
    platform::DebugOutput(line);
}

} // namespace kivo::client
