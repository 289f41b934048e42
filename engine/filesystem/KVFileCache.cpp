#include "engine/filesystem/KVFileCache.h"

#include "engine/filesystem/KVFileSystemLogInterface.h"
#include "engine/filesystem/KVMemoryFile.h"

#include <algorithm>
#include <vector>

namespace kivo::filesystem {

bool KVFileCache::Add(const std::string &path, const std::shared_ptr<KVFile> &file) {
    auto memoryFile = std::dynamic_pointer_cast<KVMemoryFile>(file);
    if (!memoryFile) return false;
    std::lock_guard lock(mutex_);
    auto [entry, added] = entries_.try_emplace(path, Entry{{}, std::move(memoryFile)});
    entry->second.lastUse = now_();
    return added;
}

std::shared_ptr<KVMemoryFile> KVFileCache::Find(const std::string &path) {
    std::lock_guard lock(mutex_);
    auto entry = entries_.find(path);
    if (entry == entries_.end()) return {};
    entry->second.lastUse = now_();
    return entry->second.file;
}

bool KVFileCache::Remove(const std::string &path) {
    std::lock_guard lock(mutex_);
    return entries_.erase(path) != 0;
}

void KVFileCache::Rearrange(std::chrono::duration<double> maxAge, int32_t megabytes) {
    constexpr std::chrono::minutes kDefaultAge(5);
    constexpr uint64_t kMegabyte = 1 << 20;
    bool byAge = maxAge.count() != 0 || megabytes == 0;
    if (maxAge.count() == 0) maxAge = kDefaultAge;

    using Position = decltype(entries_)::iterator;
    std::vector<Position> rest; // unlocked and young enough
    std::vector<std::string> locked;
    uint64_t lockedSize = 0, cachedSize = 0, freedSize = 0;
    {
        std::lock_guard lock(mutex_);
        Clock::time_point now = now_();
        auto drop = [&](Position entry) {
            freedSize += entry->second.file->GetSize();
            return entries_.erase(entry);
        };
        for (Position entry = entries_.begin(); entry != entries_.end();) {
            uint32_t size = entry->second.file->GetSize();
            if (entry->second.file.use_count() != 1) {
                locked.push_back(entry->first);
                lockedSize += size;
            } else if (byAge && now - entry->second.lastUse > maxAge) {
                entry = drop(entry);
                continue;
            } else {
                rest.push_back(entry);
                cachedSize += size;
            }
            ++entry;
        }
        if (megabytes != 0) {
            std::ranges::sort(rest, {}, [](Position entry) { return entry->second.lastUse; });
            for (Position entry : rest) {
                if (megabytes > 0 && cachedSize <= uint64_t(megabytes) * kMegabyte) break;
                cachedSize -= entry->second.file->GetSize();
                drop(entry);
            }
        }
    }
    for (const std::string &path : locked) FsLog(0, "File \"%s\" is locked!", path.c_str());
    FsLog(0, "[FILE CACHE] Locked size: %lf(MB)", double(lockedSize) / kMegabyte);
    FsLog(0, "[FILE CACHE] Cached size: %lf(MB)", double(cachedSize) / kMegabyte);
    FsLog(0, "[FILE CACHE] Freed size: %lf(MB)", double(freedSize) / kMegabyte);
}

} // namespace kivo::filesystem
