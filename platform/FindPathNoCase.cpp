#include "platform/Files.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <dirent.h>
#include <memory>
#include <mutex>
#include <sys/stat.h>
#include <unistd.h>
#include <unordered_map>

namespace platform {
namespace {

using Nanoseconds = int64_t; // since 1970

struct Folder {
    Nanoseconds changed;
    std::unordered_map<std::string, std::string> names; // lower case to the disk's spelling
};

std::string ToLower(std::string text) {
    for (char &c : text)
        if (c >= 'A' && c <= 'Z') c = char(c + ('a' - 'A'));
    return text;
}

std::shared_ptr<const Folder> ReadFolder(const char *path, Nanoseconds changed) {
    auto folder = std::make_shared<Folder>();
    folder->changed = changed;
    DIR *entries = opendir(path);
    if (!entries) return folder;
    while (const dirent *entry = readdir(entries)) {
        std::string &spelling = folder->names[ToLower(entry->d_name)];
        // Of several candidates the first in byte order, so that every run takes the same.
        if (spelling.empty() || entry->d_name < spelling) spelling = entry->d_name;
    }
    closedir(entries);
    return folder;
}

class FolderListings {
public:
    // Empty when the path is not a folder.
    std::shared_ptr<const Folder> Get(const std::string &path) {
        struct stat status;
        if (stat(path.c_str(), &status) != 0 || !S_ISDIR(status.st_mode)) return {};
        Nanoseconds changed = status.st_mtim.tv_sec * 1'000'000'000 + status.st_mtim.tv_nsec;
        {
            std::lock_guard lock(mutex_);
            auto known = folders_.find(path);
            if (known != folders_.end() && known->second->changed == changed) return known->second;
        }
        Nanoseconds now = std::chrono::nanoseconds(std::chrono::system_clock::now().time_since_epoch()).count();
        std::shared_ptr<const Folder> folder = ReadFolder(path.c_str(), changed);
        // The disk's clock is coarse: a folder that changed just now may change again without a new time.
        if (std::abs(now - changed) > kClockStep) {
            std::lock_guard lock(mutex_);
            folders_[path] = folder;
        }
        return folder;
    }

private:
    static constexpr Nanoseconds kClockStep = 100'000'000;

    std::mutex mutex_;
    std::unordered_map<std::string, std::shared_ptr<const Folder>> folders_;
};

constexpr size_t kLongestPath = 4096; // the system refuses longer ones

} // namespace

std::string FindPathNoCase(const std::string &path) {
    static FolderListings listings;
    if (path.empty() || path.size() > kLongestPath) return {};
    if (access(path.c_str(), F_OK) == 0) return path;

    // Up to the nearest folder that is there as it is written, nearly always the file's own.
    std::string found;              // ends with '/' unless it is the current folder
    size_t begin = path.size() + 1; // of what is still to be found
    std::shared_ptr<const Folder> folder;
    while (!folder && begin > 0) {
        begin = begin < 2 ? 0 : path.rfind('/', begin - 2) + 1;
        found = path.substr(0, begin);
        folder = listings.Get(found.empty() ? "." : found);
    }
    while (folder) {
        size_t end = std::min(path.find('/', begin), path.size());
        auto entry = folder->names.find(ToLower(path.substr(begin, end - begin)));
        if (entry == folder->names.end()) break;
        found += entry->second;
        if (end == path.size()) return found;
        found += '/';
        begin = end + 1;
        folder = listings.Get(found);
    }
    return {};
}

} // namespace platform
