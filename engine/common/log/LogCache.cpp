#include "engine/common/log/LogCache.h"

#include "engine/common/log/RecentLines.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/framework/Mutex.h"

namespace kivo::common {

namespace {

constinit LogCache cache;

// Exists from the start to the end of the process.
constinit struct Kept {
    sys::Mutex mutex;
    RecentLines lines;

    void Add(std::string_view prefix, std::string_view text) {
        if (cache.IsInCrash()) return lines.Add(prefix, text);
        sys::MutexLock lock(mutex);
        lines.Add(prefix, text);
    }
} kept;

} // namespace

constinit GlobalInterfaces g_interfaces{.log = &cache};

LogCache &LogCache::Instance() { return cache; }

void LogCache::Clear() {
    sys::MutexLock lock(kept.mutex);
    kept.lines.Clear();
}

void LogCache::WriteRaw(int channel, int level, std::string_view text) {
    if (IsOn(channel, level)) kept.Add({}, text);
}

void LogCache::Write(int channel, int level, std::string_view text) {
    if (!IsOn(channel, level)) return;
    PrefixBuffer buffer;
    kept.Add(FormatPrefix(buffer, channel, ' '), text);
}

void LogCache::GetRecentLines(int, LineCallback callback, void *context) const {
    if (IsInCrash()) return kept.lines.ForEachNewest(RecentLines::kCapacity, callback, context);
    std::vector<std::string> lines;
    {
        sys::MutexLock lock(kept.mutex);
        lines = kept.lines.GetNewest(RecentLines::kCapacity);
    }
    for (const std::string &line : lines) callback(line, context);
}

} // namespace kivo::common
