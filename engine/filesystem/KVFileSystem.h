#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace kivo::filesystem {

class KVFile;
class KVFileCache;
class KVFileLoader;

// The description of a loader in a configuration.
struct LoaderEntry {
    std::string opener = "os";
    std::string loader = "discrete";
    std::string root;
    int32_t depth = 0; // levels of folders to search for archives; ignored for folders
};

// Combines an ordered list of loaders. If several loaders have a file, the first one is used. Paths must be normalized
// (see PathRules.h). Thread-safe after initialization.
class KVFileSystem {
public:
    KVFileSystem();
    ~KVFileSystem();

    // Logs a warning for each invalid entry and skips it. Returns false if no loader could be created, or if the file
    // system is already initialized.
    bool Init(const std::vector<LoaderEntry> &entries);
    bool IsInitialised() const { return !loaders_.empty(); }

    bool Exists(const std::string &path) const;
    // Returns null if the file does not exist. With `stream`, the content may remain on disk, and the file is not
    // cached.
    std::shared_ptr<KVFile> Open(const std::string &path, bool stream) const;
    // Seconds since 1970, or -1 if unknown.
    int64_t GetLastWriteTime(const std::string &path) const;

    // The cache stores whole files that have been read. Disabling it also clears it.
    void EnableFileCache(bool on);
    bool RemoveCacheEntry(const std::string &path);
    // See KVFileCache::Rearrange.
    void RearrangeCache(float minutes, int32_t megabytes);

    // Reload scans a root again, Unload hides its files until the next Reload. This affects all loaders with the root
    // `path`, and a single archive with this path below a root. Not case-sensitive. Returns false if there is neither.
    bool Reload(const std::string &path);
    bool Unload(const std::string &path);
    void ReloadLoader(size_t index);
    void UnloadLoader(size_t index);
    void ReloadAll();
    void UnloadAll();
    // Loads the archive with this path into memory, or releases that memory.
    void EnablePackageCache(const std::string &path, bool on);

    size_t GetLoaderCount() const { return loaders_.size(); }
    std::shared_ptr<KVFileLoader> GetLoader(size_t index) const; // null for an invalid index

private:
    // Implements Reload and Unload for the loaders with this root, or for the archive with this path.
    bool Change(const std::string &path, void (KVFileLoader::*changeRoot)(),
                bool (KVFileLoader::*changeArchive)(const std::string &));
    std::vector<std::shared_ptr<KVFileLoader>> loaders_; // not changed after Init
    std::unique_ptr<KVFileCache> cache_;
};

} // namespace kivo::filesystem
