#pragma once

#include "engine/game/IFileSystemMgr.h"
#include "engine/game/files/FileSystem.h"

#include <map>
#include <string>

namespace kivo::game {

// Owns the game's file systems. Its constructor also redirects the messages of the file system library to the log.
class FileSystemMgr final : public IFileSystemMgr {
public:
    FileSystemMgr();

    // Returns the file system with this name, which is created if necessary. At start-up only.
    FileSystem &Get(const std::string &name) { return fileSystems_[name]; }

    bool Exists(std::string_view fileSystem, std::string_view path) override;
    FilePtr Open(std::string_view fileSystem, std::string_view path, bool stream = false) override;
    bool ReloadPackage(std::string_view path) override;
    bool UnloadPackage(std::string_view path) override;

private:
    std::map<std::string, FileSystem, std::less<>> fileSystems_;
};

} // namespace kivo::game
