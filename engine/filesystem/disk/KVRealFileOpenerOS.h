#pragma once

#include "engine/filesystem/KVRealFileOpener.h"

namespace platform {
class InputFile;
}

namespace kivo::filesystem {

struct OpenedFile {
    std::shared_ptr<const platform::InputFile> file; // null if it could not be opened
    std::string machinePath;                         // absolute, with '/'; empty if the path does not exist
};

// Base class of all openers for files on disk. If there is no file with exactly this name, looks for one that only
// differs in case.
class KVRealFileOpenerOS : public KVRealFileOpener {
public:
    bool IsFile(const std::string &path) const override;
    bool IsDirectory(const std::string &path) const override;
    std::vector<std::string> ListDirectory(const std::string &path) const override;
    std::string GetAbsolutePath(const std::string &path) const override;
    int64_t GetLastWriteTime(const std::string &path) const override;
    bool CreateDirectories(const std::string &path) const override;

    static OpenedFile OpenOnDisk(const std::string &path);
    // Returns the path for KVRealFile::GetPath.
    static std::string ResolveLinks(const std::string &machinePath);
};

} // namespace kivo::filesystem
