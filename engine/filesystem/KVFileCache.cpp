/*
 * Keeps cached files in shards, each with its own map and mutex, and picks the shard by a hash of
 * the path. An epoch number ties a file to the state in which it was read: a reader takes the
 * epoch before reading and hands it to Add, which refuses the file if the cache was cleared or
 * disabled since. Where several locks are held, epochMutex_ comes first, and shards are locked by
 * ascending index.
 */
#include "engine/filesystem/KVFileCache.h"

#include "engine/filesystem/FileSystemLog.h"
#include "engine/filesystem/KVMemoryFile.h"
#include "platform/Files.h"

#include <algorithm>
#include <functional>
#include <vector>

namespace kivo::filesystem {

KVFileCache::Shard &KVFileCache::GetShard(const std::string &path) {
    return shards_[std::hash<std::string>()(path) % shards_.size()];
}

void KVFileCache::Enable(bool on) {
    std::lock_guard lock(epochMutex_);
    if (on == (epoch_ != 0)) return;
    // lastEpoch_ keeps counting while the cache is off. If epoch 1 is followed by off and on, the
    // new epoch is 2, so a file read in epoch 1 is still refused.
    epoch_ = on ? ++lastEpoch_ : 0;
    ClearShards();
}

void KVFileCache::Clear() {
    std::lock_guard lock(epochMutex_);
    if (epoch_ == 0) return;
    epoch_ = ++lastEpoch_;
    ClearShards();
}

// Call after changing the epoch. This makes sure that no old file is added to a shard that is already empty.
void KVFileCache::ClearShards() {
    for (Shard &shard : shards_) {
        std::lock_guard lock(shard.mutex);
        shard.entries.clear();
    }
}

bool KVFileCache::Add(const std::string &path, const std::shared_ptr<KVFile> &file, Epoch epoch) {
    auto memoryFile = std::dynamic_pointer_cast<KVMemoryFile>(file);
    if (!memoryFile) return false;
    Shard &shard = GetShard(path);
    std::lock_guard lock(shard.mutex);
    // Must be checked under the shard's mutex. Either this runs before ClearShards reaches the
    // shard, which then erases the new entry, or it runs after and sees the changed epoch.
    if (epoch == 0 || epoch != epoch_) return false;
    auto [entry, added] = shard.entries.try_emplace(path, Entry{{}, std::move(memoryFile)});
    // Also counts as a use if the path was already there and the old file stays.
    entry->second.lastUse = now_();
    return added;
}

std::shared_ptr<KVMemoryFile> KVFileCache::Find(const std::string &path) {
    if (epoch_ == 0) return {};
    Shard &shard = GetShard(path);
    std::lock_guard lock(shard.mutex);
    auto entry = shard.entries.find(path);
    if (entry == shard.entries.end()) return {};
    entry->second.lastUse = now_();
    return entry->second.file;
}

bool KVFileCache::Remove(const std::string &path) {
    size_t removed = 0;
    // The shard depends on the exact spelling, so other spellings of the path can be in any shard.
    for (Shard &shard : shards_) {
        std::lock_guard lock(shard.mutex);
        removed +=
            std::erase_if(shard.entries, [&](const auto &entry) { return platform::AreSameNoCase(entry.first, path); });
    }
    return removed != 0;
}

void KVFileCache::Rearrange(std::chrono::duration<double> maxAge, int32_t megabytes) {
    constexpr std::chrono::minutes kDefaultAge(5);
    constexpr int64_t kMegabyte = 1 << 20;
    // A size limit alone switches the age limit off: (0, 100) only checks the size, (0, 0) only
    // the default age.
    bool byAge = maxAge.count() != 0 || megabytes == 0;
    if (maxAge.count() == 0) maxAge = kDefaultAge;

    struct Item {
        Entries *shard;
        Entries::iterator entry;
        const Entry &Get() const { return entry->second; }
    };
    std::vector<Item> unlocked;
    std::vector<std::string> locked;
    int64_t lockedSize = 0, cachedSize = 0, freedSize = 0; // bytes
    {
        // All shards stay locked until the end of this block. This keeps the collected iterators
        // valid, and Find cannot hand out a file after its use count was found to be 1, which
        // means that only the cache holds it.
        std::vector<std::unique_lock<std::mutex>> locks;
        for (Shard &shard : shards_) {
            locks.emplace_back(shard.mutex);
            for (auto entry = shard.entries.begin(); entry != shard.entries.end(); ++entry) {
                bool isLocked = entry->second.file.use_count() != 1;
                (isLocked ? lockedSize : cachedSize) += entry->second.file->GetSize();
                if (isLocked)
                    locked.push_back(entry->first);
                else
                    unlocked.push_back({&shard.entries, entry});
            }
        }
        Clock::time_point now = now_();
        std::ranges::sort(unlocked, {}, [](const Item &item) { return item.Get().lastUse; });
        for (const Item &item : unlocked) {
            bool tooOld = byAge && now - item.Get().lastUse > maxAge;
            bool tooMuch = megabytes != 0 && cachedSize > megabytes * kMegabyte;
            // The oldest entries come first and cachedSize only shrinks, so no later entry can
            // qualify either. With a limit of 1 MB and three recent files of 600 KB, the total
            // goes from 1800 to 1200 to 600, and the third file stays.
            if (!tooOld && !tooMuch) break;
            cachedSize -= item.Get().file->GetSize();
            freedSize += item.Get().file->GetSize();
            // Erasing from an unordered_map invalidates only this iterator, so the remaining items
            // can still be used.
            item.shard->erase(item.entry);
        }
    }
    for (const std::string &path : locked) FsLog(0, "File \"%s\" is locked!", path.c_str());
    FsLog(0, "[FILE CACHE] Locked size: %lf(MB)", double(lockedSize) / kMegabyte);
    FsLog(0, "[FILE CACHE] Cached size: %lf(MB)", double(cachedSize) / kMegabyte);
    FsLog(0, "[FILE CACHE] Freed size: %lf(MB)", double(freedSize) / kMegabyte);
}

} // namespace kivo::filesystem
