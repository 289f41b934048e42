#pragma once

#include "engine/filesystem/PathHash.h"

#include <chrono>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>

namespace kivo::filesystem {

class KVFile;
class KVMemoryFile;

// Keeps whole files that were read, by path. Holds the very object that the first taker got: while that one keeps it,
// the entry is locked and never dropped. Everybody later gets a clone. Any thread may call.
class KVFileCache {
public:
    using Clock = std::chrono::steady_clock;
    explicit KVFileCache(Clock::time_point (*now)() = Clock::now) : now_(now) {}

    // Streams are not cached, and a path that is there already keeps its file.
    bool Add(const std::string &path, const std::shared_ptr<KVFile> &file);
    // The cached object itself, for cloning.
    std::shared_ptr<KVMemoryFile> Find(const std::string &path);
    bool Remove(const std::string &path);

    // Drops unlocked files that were last used longer ago than `maxAge`, then the least recently used ones until the
    // rest fits. 0 means no such limit; both 0: what was not used for five minutes. A negative age drops all.
    void Rearrange(std::chrono::duration<double> maxAge, int32_t megabytes);

private:
    struct Entry {
        Clock::time_point lastUse;
        std::shared_ptr<KVMemoryFile> file;
    };

    Clock::time_point (*now_)();
    std::mutex mutex_;
    std::unordered_map<std::string, Entry, PathHash> entries_;
};

} // namespace kivo::filesystem
