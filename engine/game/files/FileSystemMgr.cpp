#include "engine/game/files/FileSystemMgr.h"

#include "engine/common/log/LibraryMessages.h"
#include "engine/common/log/LogPrint.h"
#include "engine/filesystem/FileSystemLog.h"

namespace kivo::game {

FileSystemMgr::FileSystemMgr() { filesystem::SetLogInterface(std::make_shared<common::LibraryMessages<>>()); }

bool FileSystemMgr::Exists(std::string_view fileSystem, std::string_view path) {
    auto found = fileSystems_.find(fileSystem);
    return found != fileSystems_.end() && found->second.Exists(path);
}

FilePtr FileSystemMgr::Open(std::string_view fileSystem, std::string_view path, bool stream) {
    auto found = fileSystems_.find(fileSystem);
    return found == fileSystems_.end() ? nullptr : found->second.Open(path, stream);
}

bool FileSystemMgr::ReloadPackage(std::string_view path) {
    bool found = false;
    for (auto &[name, files] : fileSystems_) found |= files.ReloadPackage(path);
    if (!found)
        common::LogWarning("Package %.*s is not loaded: no file system looks for it there", int(path.size()),
                           path.data());
    return found;
}

bool FileSystemMgr::UnloadPackage(std::string_view path) {
    bool found = false;
    for (auto &[name, files] : fileSystems_) found |= files.UnloadPackage(path);
    return found;
}

} // namespace kivo::game
