#pragma once

#include <cstdint>
#include <memory>
#include <string>

namespace kivo::filesystem {

class KVFile;
class KVRealFileOpener;

// Serves one root, a folder or the archives in it, as engine files. Paths are relative to the root and in the
// normal form of PathRules.h. Open and Exists may run on several threads, also while another one reloads or unloads.
class KVFileLoader {
public:
    virtual ~KVFileLoader() = default;

    // Once; false when it is initialised already or when the kind refuses the root.
    bool Init(std::shared_ptr<KVRealFileOpener> opener, const std::string &root, int32_t depth);

    // Empty when the root does not hold the path. With `stream` the content may stay on the disk.
    virtual std::shared_ptr<KVFile> Open(const std::string &path, bool stream) = 0;
    virtual bool Exists(const std::string &path) = 0;
    // Seconds since 1970, -1 when unknown.
    virtual int64_t GetLastWriteTime(const std::string &path) = 0;
    // Whether a file that is written below the root can be opened.
    virtual bool ServesFolder() const { return false; }
    // Looks at the root anew.
    virtual void Reload() = 0;
    // Answers nothing until the next Reload.
    virtual void Unload() = 0;
    // The same for one archive that is found below the root; its path is absolute and has no extension. False when the
    // loader neither has nor had such an archive.
    virtual bool ReloadArchive(const std::string &) { return false; }
    virtual bool UnloadArchive(const std::string &) { return false; }
    // Holds the archive at that path in memory, or lets go of it.
    virtual void EnableCache(const std::string &packagePath, bool enable) = 0;

    const std::shared_ptr<KVRealFileOpener> &GetOpener() const { return opener_; }
    // Absolute, as the opener gives it.
    const std::string &GetRoot() const { return root_; }
    int32_t GetDepth() const { return depth_; }

protected:
    // The kind's own set-up; may rewrite the root.
    virtual bool DoInit(const std::shared_ptr<KVRealFileOpener> &opener, std::string &root, int32_t depth) = 0;

private:
    std::shared_ptr<KVRealFileOpener> opener_;
    std::string root_;
    int32_t depth_ = 0;
    bool initialised_ = false;
};

} // namespace kivo::filesystem
