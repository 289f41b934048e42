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

// Keeps whole files that were read, by path. Holds the very object that the first taker got: while that one keeps it,
// the entry is locked and never dropped. Everybody later gets a clone. Any thread may call, and two that ask for
// different paths rarely meet.
class KVFileCache {
public:
    using Clock = std::chrono::steady_clock;
    explicit KVFileCache(Clock::time_point (*now)() = Clock::now) : now_(now) {}

    // Off at the start. Turning it off drops everything.
    void Enable(bool on);
    // When files may have changed.
    void Clear();

    // Where the cache is in its life: 0 while it is off, another number after each Clear. Ask before reading a file.
    using Epoch = uint32_t;
    Epoch GetEpoch() const { return epoch_; }
    // Adds what was read in that epoch, so that no file from before a Clear gets in. Streams are not cached, and a path
    // that is there already keeps its file.
    bool Add(const std::string &path, const std::shared_ptr<KVFile> &file, Epoch epoch);
    // The cached object itself, for cloning.
    std::shared_ptr<KVMemoryFile> Find(const std::string &path);
    // Under every spelling: a loose file may have been read by several. Looks at all entries.
    bool Remove(const std::string &path);

    // Drops unlocked files that were last used longer ago than `maxAge`, then the least recently used ones until the
    // rest fits. 0 means no such limit; both 0: what was not used for five minutes. A negative age drops all.
    void Rearrange(std::chrono::duration<double> maxAge, int32_t megabytes);

private:
    struct Entry {
        Clock::time_point lastUse;
        std::shared_ptr<KVMemoryFile> file;
    };
    using Entries = std::unordered_map<std::string, Entry, PathHash>;
    struct alignas(64) Shelf { // a cache line of its own
        std::mutex mutex;
        Entries entries;
    };
    Shelf &GetShelf(const std::string &path);
    void EmptyShelves();

    Clock::time_point (*now_)();
    std::atomic<Epoch> epoch_ = 0;
    std::mutex epochMutex_; // for those who change the epoch
    Epoch lastEpoch_ = 0;
    std::array<Shelf, 32> shelves_;
};

} // namespace kivo::filesystem
