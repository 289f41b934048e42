#pragma once

#include <cstdint>
#include <memory>
#include <string>

namespace kivo::filesystem {

class KVFile;
class KVRealFileOpener;

// Finds the files below one root, which is a folder or contains archives. Paths are relative to the root and normalized
// (see PathRules.h). Open and Exists are thread-safe, even while another thread calls Reload or Unload.
class KVFileLoader {
public:
    virtual ~KVFileLoader() = default;

    // Call once. Returns false if the loader is already initialized, or if it does not support the root.
    bool Init(std::shared_ptr<KVRealFileOpener> opener, const std::string &root, int32_t depth);

    // Returns null if the file does not exist. With `stream`, the content may remain on disk.
    virtual std::shared_ptr<KVFile> Open(const std::string &path, bool stream) = 0;
    virtual bool Exists(const std::string &path) = 0;
    // Seconds since 1970, or -1 if unknown.
    virtual int64_t GetLastWriteTime(const std::string &path) = 0;
    // Whether files that are written below the root can be opened.
    virtual bool ServesFolder() const { return false; }
    // Scans the root again.
    virtual void Reload() = 0;
    // Finds no files until the next Reload.
    virtual void Unload() = 0;
    // The same for a single archive below the root. `path` is absolute and has no extension. Returns false if the
    // loader does not have, and did not have, this archive.
    virtual bool ReloadArchive(const std::string &) { return false; }
    virtual bool UnloadArchive(const std::string &) { return false; }
    // Loads the archive with this path into memory, or releases that memory.
    virtual void EnableCache(const std::string &packagePath, bool enable) = 0;

    const std::shared_ptr<KVRealFileOpener> &GetOpener() const { return opener_; }
    // Absolute path, as returned by the opener.
    const std::string &GetRoot() const { return root_; }
    int32_t GetDepth() const { return depth_; }

protected:
    // Initializes the derived class. May change the root.
    virtual bool DoInit(const std::shared_ptr<KVRealFileOpener> &opener, std::string &root, int32_t depth) = 0;

private:
    std::shared_ptr<KVRealFileOpener> opener_;
    std::string root_;
    int32_t depth_ = 0;
    bool initialised_ = false;
};

} // namespace kivo::filesystem
