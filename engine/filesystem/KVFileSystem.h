#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace kivo::filesystem {

class KVFile;
class KVFileCache;
class KVFileLoader;

// What one entry of a configuration says about a loader.
struct LoaderEntry {
    std::string opener = "os";
    std::string loader = "discrete";
    std::string root;
    int32_t depth = 0; // folders that archives are looked for in; folder loaders ignore it
};

// One namespace over an ordered list of loaders: the first that holds a path serves it. Paths must be in the normal
// form of PathRules.h. Once initialised, every call may come from any thread.
class KVFileSystem {
public:
    KVFileSystem();
    ~KVFileSystem();

    // Entries that can't be served are left out with a warning. False when no loader came of it, or when it was
    // initialised already.
    bool Init(const std::vector<LoaderEntry> &entries);
    bool IsInitialised() const { return !loaders_.empty(); }

    bool Exists(const std::string &path) const;
    // Empty when nothing holds the path. With `stream` the content may stay on the disk; streams are not cached.
    std::shared_ptr<KVFile> Open(const std::string &path, bool stream) const;
    // Seconds since 1970, -1 when unknown.
    int64_t GetLastWriteTime(const std::string &path) const;

    // The cache keeps whole files that were read. Turning it off drops them.
    void EnableFileCache(bool on);
    bool RemoveCacheEntry(const std::string &path);
    // See KVFileCache::Rearrange.
    void RearrangeCache(float minutes, int32_t megabytes);

    // The loaders whose root is that path look at it anew, or answer nothing until they are reloaded; so does the
    // single archive that is found there below a root. Letter case does not count. False when there is neither.
    bool Reload(const std::string &path);
    bool Unload(const std::string &path);
    void ReloadLoader(size_t index);
    void UnloadLoader(size_t index);
    void ReloadAll();
    void UnloadAll();
    // Holds the archive at that path in memory, or lets go of it.
    void EnablePackageCache(const std::string &path, bool on);

    size_t GetLoaderCount() const { return loaders_.size(); }
    std::shared_ptr<KVFileLoader> GetLoader(size_t index) const; // empty past the end

private:
    // Of the loaders whose root is that path, or of the archive there.
    bool Change(const std::string &path, void (KVFileLoader::*changeRoot)(),
                bool (KVFileLoader::*changeArchive)(const std::string &));
    std::vector<std::shared_ptr<KVFileLoader>> loaders_; // fixed by Init
    std::unique_ptr<KVFileCache> cache_;
};

} // namespace kivo::filesystem
