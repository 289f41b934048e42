#pragma once

#include "engine/filesystem/PathHash.h"

#include <array>
#include <atomic>
#include <chrono>
#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <unordered_map>

namespace kivo::filesystem {

class KVFile;
class KVMemoryFile;

// Caches whole files by path. It stores the same object that the first user has received. While that user keeps it, the
// entry is locked and never removed. All later users get a clone. Thread-safe. Requests for different paths rarely
// block each other.
class KVFileCache {
public:
    using Clock = std::chrono::steady_clock;
    explicit KVFileCache(Clock::time_point (*now)() = Clock::now) : now_(now) {}

    // Disabled by default. Disabling the cache also clears it.
    void Enable(bool on);
    // Call when files may have changed.
    void Clear();

    // Identifies the state of the cache: 0 while it is disabled, and a new number after each Clear. Get the epoch
    // before you read a file.
    using Epoch = uint32_t;
    Epoch GetEpoch() const { return epoch_; }
    // Adds a file that was read in this epoch, so that no file from before a Clear is added. Streams are not cached. If
    // the path already exists, the old file is kept.
    bool Add(const std::string &path, const std::shared_ptr<KVFile> &file, Epoch epoch);
    // Returns the cached object itself. Callers must clone it.
    std::shared_ptr<KVMemoryFile> Find(const std::string &path);
    // Removes the path in any letter case, because the same file may have been read with different spellings. Checks
    // all entries.
    bool Remove(const std::string &path);

    // Removes unlocked files that have not been used for longer than `maxAge`. Then removes the least recently used
    // files, until the rest fits into `megabytes`. 0 means no limit. If both are 0, `maxAge` is five minutes. A
    // negative `maxAge` removes all unlocked files.
    void Rearrange(std::chrono::duration<double> maxAge, int32_t megabytes);

private:
    struct Entry {
        Clock::time_point lastUse;
        std::shared_ptr<KVMemoryFile> file;
    };
    using Entries = std::unordered_map<std::string, Entry, PathHash>;
    struct alignas(64) Shard { // aligned to its own cache line
        std::mutex mutex;
        Entries entries;
    };
    Shard &GetShard(const std::string &path);
    void ClearShards();

    Clock::time_point (*now_)();
    std::atomic<Epoch> epoch_ = 0;
    std::mutex epochMutex_; // held while the epoch changes
    Epoch lastEpoch_ = 0;
    std::array<Shard, 32> shards_;
};

} // namespace kivo::filesystem
