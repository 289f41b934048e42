#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace kivo::filesystem {

class KVRealFile;

// Opens files on disk. Openers have no state, exist only once, and are thread-safe. Paths can contain '/' and '\',
// and can be relative to the current folder. Returned paths contain '\'.
class KVRealFileOpener {
public:
    virtual ~KVRealFileOpener() = default;

    // Opens an existing file for reading. Null if it does not exist.
    virtual std::shared_ptr<KVRealFile> Open(const std::string &path) const = 0;
    virtual std::string GetTag() const = 0;

    virtual bool IsFile(const std::string &path) const = 0;
    virtual bool IsDirectory(const std::string &path) const = 0;
    // Returns the absolute paths of all entries in a folder, in the order of the system. Does not follow links.
    virtual std::vector<std::string> ListDirectory(const std::string &path) const = 0;
    // Also resolves "." and "..". Returns an empty string if ".." goes above the root. The path does not have to exist.
    virtual std::string GetAbsolutePath(const std::string &path) const = 0;
    // Seconds since 1970, or -1 if unknown.
    virtual int64_t GetLastWriteTime(const std::string &path) const = 0;
    // If no folder was created, logs a warning and returns false.
    virtual bool CreateDirectories(const std::string &path) const = 0;
};

} // namespace kivo::filesystem
