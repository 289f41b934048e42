#pragma once

#include "engine/filesystem/KVRealFileOpener.h"

namespace platform {
class InputFile;
}

namespace kivo::filesystem {

struct OpenedFile {
    std::shared_ptr<const platform::InputFile> file; // empty when it could not be opened
    std::string machinePath;                         // absolute, with '/'; empty when there is no such path
};

// What the openers have in common: questions about the machine's paths.
// A name that is not there as it is written is looked for without regard to letter case.
class KVRealFileOpenerOS : public KVRealFileOpener {
public:
    bool IsFile(const std::string &path) const override;
    bool IsDirectory(const std::string &path) const override;
    std::vector<std::string> ListDirectory(const std::string &path) const override;
    std::string GetAbsolutePath(const std::string &path) const override;
    int64_t GetLastWriteTime(const std::string &path) const override;
    bool CreateDirectories(const std::string &path) const override;

    static OpenedFile OpenOnDisk(const std::string &path);
    // What KVRealFile::GetPath answers for that file.
    static std::string ResolveLinks(const std::string &machinePath);
};

} // namespace kivo::filesystem
