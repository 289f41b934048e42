/*
 * Keeps the newest log lines in memory and serves as the log that g_interfaces contains from the
 * start. All access to the lines goes through one mutex.
 */
#include "engine/common/LogCache.h"

#include "engine/common/GlobalInterfaces.h"
#include "engine/common/RecentLines.h"
#include "engine/framework/Mutex.h"

namespace kivo::common {

namespace {

struct Kept {
    sys::Mutex mutex;
    RecentLines lines;

    void Add(std::string_view prefix, std::string_view text) {
        sys::MutexLock lock(mutex);
        lines.Add(prefix, text);
    }
};

// Never destroyed: lines come until the very end of the process.
Kept &GetKept() {
    static Kept &kept = *new Kept;
    return kept;
}

// Initialized at compile time, so that constructors of global objects can already log, whatever
// their order.
constinit LogCache cache;

} // namespace

constinit GlobalInterfaces g_interfaces{.log = &cache};

LogCache &LogCache::Instance() { return cache; }

void LogCache::Clear() {
    sys::MutexLock lock(GetKept().mutex);
    GetKept().lines.Clear();
}

void LogCache::WriteRaw(int channel, int level, std::string_view text) {
    if (IsOn(channel, level)) GetKept().Add({}, text);
}

void LogCache::Write(int channel, int level, std::string_view text) {
    if (!IsOn(channel, level)) return;
    PrefixBuffer buffer;
    // The prefix is formatted before Add takes the mutex, which keeps the locked part short.
    GetKept().Add(FormatPrefix(buffer, channel, ' '), text);
}

void LogCache::GetRecentLines(int, LineCallback callback, void *context) const {
    std::vector<std::string> lines;
    {
        sys::MutexLock lock(GetKept().mutex);
        // Copies the lines, so that the callbacks run without the mutex. A slow callback does not
        // block other threads that log, and new lines do not disturb the loop.
        lines = GetKept().lines.GetNewest(RecentLines::kCapacity);
    }
    for (const std::string &line : lines) callback(line, context);
}

} // namespace kivo::common
