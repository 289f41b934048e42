#pragma once

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/game/IFile.h"

#include <string_view>

namespace kivo::game {

// The file systems from the configuration, by name. "res" and "script" always exist.
// Published as "IFileSystemMgr". Open and Exists may be called from any thread.
class IFileSystemMgr {
public:
    static IFileSystemMgr *&ServiceSlot() { return common::g_interfaces.fileSystemMgr; }

    // `fileSystem` is the name of a file system. With `stream`, the file is read in parts instead of all at once. Open
    // returns null if there is no such file.
    virtual bool Exists(std::string_view fileSystem, std::string_view path) = 0;
    virtual FilePtr Open(std::string_view fileSystem, std::string_view path, bool stream = false) = 0;

    // These apply to every file system. `path` is a package file or a folder; its extension does not matter. They
    // return false if no file system has the package.
    virtual bool ReloadPackage(std::string_view path) = 0;
    virtual bool UnloadPackage(std::string_view path) = 0;

protected:
    ~IFileSystemMgr() = default;
};

} // namespace kivo::game
