#pragma once

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/game/IFile.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace kivo::game {

class IFileListener;

// The game's resources, seen from their root folder. Published as "IResFileSystem_1.3".
// Open and Exists may be called from any thread.
class IResFileSystem {
public:
    static IResFileSystem *&ServiceSlot() { return common::g_interfaces.resFileSystem; }

    // Root of the index-th loader; null when there is none.
    virtual const char *GetResourceRoot(int32_t index) const = 0;
    virtual void SetResourceRoot(std::string_view folder) = 0;

    // How the resource root leads to an absolute path, with '\\'; a relative path comes back unchanged. False when
    // there is no such way; the path comes back unchanged then too.
    virtual bool MakeRelativePath(std::string &out, std::string_view path) const = 0;
    // A path of the machine, with '/' and without "." and "..". A relative path is taken from the resource root.
    virtual bool GetAbsolutePath(std::string &out, std::string_view path) const = 0;
    // Where a resource of that name is to be written, as a path of the machine: in the resource root, else in the first
    // of the game's folders that resources are read from, else in the current folder.
    virtual std::string GetWritePath(std::string_view name) const = 0;
    virtual bool IsRelativePath(std::string_view path) const = 0;
    // The form under which files are found and cached; a path without one comes back unchanged.
    virtual void NormalizePath(std::string &out, std::string_view path) const = 0;
    // The root itself or below it. True for every path while no root is set.
    virtual bool IsInResourceRoot(std::string_view path) const = 0;

    virtual bool Exists(std::string_view path) = 0;
    // Null when there is no such file. With `stream` the content stays on the disk where it can.
    virtual FilePtr Open(std::string_view path, bool stream = false) = 0;

    virtual void SetResourceCache(bool on) = 0;
    virtual bool RemoveResCache(std::string_view name, std::string_view folder) = 0;
    // Drops what nobody but the cache holds.
    virtual void ClearResourceCache() = 0;

    // There are no symbol links here: both answer false.
    virtual bool AddSymbolLink(std::string_view from, std::string_view to) = 0;
    virtual bool RemoveSymbolLink(std::string_view path) = 0;

    virtual void AddFileListener(IFileListener *listener) = 0;
    virtual void RemoveFileListener(IFileListener *listener) = 0;

    // Opens on this thread that take longer than the threshold are logged.
    virtual void SetMainThreadId(uint32_t id) = 0;
    virtual void SetIoWarningThreshold(double milliseconds) = 0;

protected:
    ~IResFileSystem() = default;
};

} // namespace kivo::game
