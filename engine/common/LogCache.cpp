#include "engine/common/LogCache.h"

#include "engine/common/GlobalInterfaces.h"

#include <deque>
#include <mutex>

namespace kivo::common {

namespace {

constexpr size_t kKeptLines = 40;
constexpr size_t kLongestLine = 4095;

struct LineRing {
    std::mutex mutex;
    std::deque<std::string> lines;

    void Add(std::string line) {
        line.resize(std::min(line.size(), kLongestLine));
        std::lock_guard lock(mutex);
        if (lines.size() == kKeptLines) lines.pop_front();
        lines.push_back(std::move(line));
    }
};

// Never destroyed: lines come until the very end of the process.
LineRing &Ring() {
    static LineRing &ring = *new LineRing;
    return ring;
}

constinit LogCache cache;

} // namespace

constinit GlobalInterfaces g_interfaces{.log = &cache};

LogCache &LogCache::Instance() { return cache; }

void LogCache::Clear() {
    std::lock_guard lock(Ring().mutex);
    Ring().lines.clear();
}

void LogCache::WriteRaw(int channel, int level, std::string_view text) {
    if (IsOn(channel, level)) Ring().Add(std::string(text));
}

void LogCache::Write(int channel, int level, std::string_view text) {
    if (!IsOn(channel, level)) return;
    PrefixBuffer buffer;
    std::string line(FormatPrefix(buffer, channel, ' '));
    line += text;
    Ring().Add(std::move(line));
}

void LogCache::GetRecentLines(int, LineCallback callback, void *context) const {
    std::deque<std::string> lines;
    {
        std::lock_guard lock(Ring().mutex);
        lines = Ring().lines;
    }
    for (const std::string &line : lines) callback(line, context);
}

} // namespace kivo::common
