#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace kivo::filesystem {

class KVRealFile;

// One way to reach the files of the machine. Openers hold no state, exist once and serve every thread.
// Paths may use '/' and '\' and may be relative to the current folder; the paths that come back use '\'.
class KVRealFileOpener {
public:
    virtual ~KVRealFileOpener() = default;

    // Opens an existing file for reading; empty when there is none.
    virtual std::shared_ptr<KVRealFile> Open(const std::string &path) const = 0;
    virtual std::string GetTag() const = 0;

    virtual bool IsFile(const std::string &path) const = 0;
    virtual bool IsDirectory(const std::string &path) const = 0;
    // Absolute paths of the folder's entries, links as they are, in the order the system gives them.
    virtual std::vector<std::string> ListDirectory(const std::string &path) const = 0;
    // Without "." and ".."; empty when ".." climbs above the top. The path need not exist.
    virtual std::string GetAbsolutePath(const std::string &path) const = 0;
    // Seconds since 1970, -1 when unknown.
    virtual int64_t GetLastWriteTime(const std::string &path) const = 0;
    // False, with a warning, when nothing was created.
    virtual bool CreateDirectories(const std::string &path) const = 0;
};

} // namespace kivo::filesystem
