#pragma once

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/game/IFile.h"

#include <string_view>

namespace kivo::game {

// The file systems of the configuration by name; "res" and "script" are always there.
// Published as "IFileSystemMgr". Open and Exists may be called from any thread.
class IFileSystemMgr {
public:
    static IFileSystemMgr *&ServiceSlot() { return common::g_interfaces.fileSystemMgr; }

    virtual bool Exists(std::string_view name, std::string_view path) = 0;
    virtual FilePtr Open(std::string_view name, std::string_view path, bool stream = false) = 0;

    // In every file system; for a package file or a folder, the extension does not matter.
    virtual bool ReloadPackage(std::string_view path) = 0;
    virtual bool UnloadPackage(std::string_view path) = 0;

protected:
    ~IFileSystemMgr() = default;
};

} // namespace kivo::game
