#include "platform/Files.h"
#include "platform/Utf8.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <cwctype>
#include <dirent.h>
#include <memory>
#include <mutex>
#include <sys/stat.h>
#include <unistd.h>
#include <unordered_map>

namespace platform {
namespace {

using Nanoseconds = int64_t; // since 1970

// Removes the first character from `name` and returns it in a form that is the same for all letters that Windows treats
// as equal. A byte that is not valid UTF-8, as in names from an old code page, is returned as a character of its own.
char32_t TakeFolded(std::string_view &name) {
    constexpr char32_t kByte = 0x80000000; // above every character
    static const locale_t unicode = newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);
    const std::string_view before = name;
    const char32_t character = TakeUtf8Character(name);
    if (character < 0x80) return character >= 'a' && character <= 'z' ? character - ('a' - 'A') : character;
    if (before.size() - name.size() == 1) return kByte | uint8_t(before[0]);
    return unicode ? char32_t(towupper_l(wint_t(character), unicode)) : character;
}

std::u32string FoldCase(std::string_view name) {
    std::u32string folded;
    folded.reserve(name.size());
    while (!name.empty()) folded += TakeFolded(name);
    return folded;
}

struct Entry {
    std::u32string folded;
    std::string name; // as on disk
    auto operator<=>(const Entry &) const = default;
};

struct Folder {
    Nanoseconds changed;
    bool isReadable = false;
    // Sorted, so that of several spellings every run finds the same one first.
    std::vector<Entry> entries;
};

std::shared_ptr<const Folder> ReadFolder(const char *path, Nanoseconds changed) {
    auto folder = std::make_shared<Folder>();
    folder->changed = changed;
    DIR *entries = opendir(path);
    if (!entries) return folder;
    folder->isReadable = true;
    while (const dirent *entry = readdir(entries)) folder->entries.push_back({FoldCase(entry->d_name), entry->d_name});
    closedir(entries);
    std::ranges::sort(folder->entries);
    return folder;
}

class FolderListings {
public:
    // Null if the path is not a folder.
    std::shared_ptr<const Folder> Get(const std::string &path) {
        struct stat status;
        if (stat(path.c_str(), &status) != 0 || !S_ISDIR(status.st_mode)) return {};
        Nanoseconds changed = status.st_ctim.tv_sec * 1'000'000'000 + status.st_ctim.tv_nsec;
        {
            std::lock_guard lock(mutex_);
            auto known = folders_.find(path);
            if (known != folders_.end() && known->second->changed == changed) return known->second;
        }
        Nanoseconds now = std::chrono::nanoseconds(std::chrono::system_clock::now().time_since_epoch()).count();
        std::shared_ptr<const Folder> folder = ReadFolder(path.c_str(), changed);
        // File times are coarse: a folder that has just changed may change again without getting a new time. Do not
        // cache it yet.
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

constexpr size_t kMaxPathLength = 4096; // the system refuses longer ones
// Two links to a parent folder, `a` and `A`, would double the number of spellings with each part of the path "a/a/a".
constexpr size_t kMaxSpellings = 64;

bool Exists(const std::string &path) { return access(path.c_str(), F_OK) == 0; }

std::string WithSlashes(std::string path) {
    std::ranges::replace(path, '\\', '/');
    return path;
}

// Length of the first part of the path, which is taken as written. That is the current folder, where the game is, if
// the path is inside it. Otherwise, it is only the leading slash, or nothing for a relative path. The folders above a
// game belong to the machine, and some change all the time.
size_t GetTopLength(const std::string &path) {
    if (!path.starts_with('/')) return 0;
    char current[kMaxPathLength];
    const std::string_view top = getcwd(current, sizeof current) ? current : "";
    return path.starts_with(top) && path.size() > top.size() && path[top.size()] == '/' ? top.size() + 1 : 1;
}

} // namespace

bool AreSameNoCase(std::string_view first, std::string_view second) {
    while (!first.empty() && !second.empty())
        if (TakeFolded(first) != TakeFolded(second)) return false;
    return first.empty() && second.empty();
}

std::vector<std::string> FindPathsNoCase(const std::string &written) {
    static FolderListings &listings = *new FolderListings; // never destroyed, because files are still written at exit
    const std::string path = WithSlashes(written);
    if (path.empty() || path.size() > kMaxPathLength) return {};
    size_t begin = GetTopLength(path);
    std::vector<std::string> found = {path.substr(0, begin)}; // all end with '/'; the current folder is empty
    for (size_t end; begin < path.size(); begin = end + 1) {
        end = std::min(path.find('/', begin), path.size());
        const std::string part = path.substr(begin, end - begin);
        if (part.empty()) continue;
        const std::u32string folded = FoldCase(part);
        std::vector<std::string> next;
        for (const std::string &parent : found) {
            const std::shared_ptr<const Folder> folder = listings.Get(parent.empty() ? "." : parent);
            if (!folder) continue;
            const size_t first = next.size();
            for (const Entry &entry : std::ranges::equal_range(folder->entries, folded, {}, &Entry::folded))
                next.insert(entry.name == part ? next.begin() + ptrdiff_t(first) : next.end(), parent + entry.name);
            if (!folder->isReadable && Exists(parent + part)) next.push_back(parent + part);
        }
        if (next.size() > kMaxSpellings) next.resize(kMaxSpellings);
        if (end < path.size())
            for (std::string &folder : next) folder += '/';
        found = std::move(next);
    }
    return found;
}

std::string FindPathNoCase(const std::string &path) {
    if (!path.empty() && Exists(path)) return path;
    std::vector<std::string> found = FindPathsNoCase(path);
    return found.empty() ? std::string() : std::move(found.front());
}

std::string FindPathToWrite(const std::string &written) {
    const std::string path = Exists(written) ? written : WithSlashes(written);
    for (size_t end = path.size(); end != std::string::npos && end > 0; end = path.rfind('/', end - 1)) {
        std::string found = FindPathNoCase(path.substr(0, end));
        if (!found.empty()) return found + path.substr(end);
    }
    return path;
}

} // namespace platform
