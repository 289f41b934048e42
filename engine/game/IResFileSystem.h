#pragma once

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/game/IFile.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace kivo::game {

class IFileListener;

// The game's resources, with paths relative to their root folder. Published as "IResFileSystem_1.3".
// Open and Exists may be called from any thread.
class IResFileSystem {
public:
    static IResFileSystem *&ServiceSlot() { return common::g_interfaces.resFileSystem; }

    // Returns the root folder of a loader, or null if there is no loader with this index.
    virtual const char *GetResourceRoot(int32_t index) const = 0;
    virtual void SetResourceRoot(std::string_view folder) = 0;

    // Converts an absolute path to one that is relative to the resource root, with backslashes and, if necessary, with
    // "..". Leaves a relative path unchanged. If there is no relative path, returns false and leaves the path
    // unchanged, too.
    virtual bool MakeRelativePath(std::string &out, std::string_view path) const = 0;
    // Converts to an absolute path on disk, with '/' and without "." and "..". A relative path is relative to the
    // resource root.
    virtual bool GetAbsolutePath(std::string &out, std::string_view path) const = 0;
    // Returns the path on disk at which to write a resource of that name. It is in the resource root if one is set,
    // otherwise in the first resource folder within the game's folder, and if there is none, in the working folder.
    virtual std::string GetWritePath(std::string_view name) const = 0;
    virtual bool IsRelativePath(std::string_view path) const = 0;
    // Converts a path to the form under which files are found and cached. Leaves an invalid path unchanged.
    virtual void NormalizePath(std::string &out, std::string_view path) const = 0;
    // Whether the path is the resource root or below it. True for every path if no root is set.
    virtual bool IsInResourceRoot(std::string_view path) const = 0;

    virtual bool Exists(std::string_view path) = 0;
    // Returns null if there is no such file. With `stream`, the content stays on disk if possible.
    virtual FilePtr Open(std::string_view path, bool stream = false) = 0;

    virtual void SetResourceCache(bool on) = 0;
    virtual bool RemoveResCache(std::string_view name, std::string_view folder) = 0;
    // Removes the files that only the cache still uses.
    virtual void ClearResourceCache() = 0;

    // Symbolic links are not supported: both return false.
    virtual bool AddSymbolLink(std::string_view from, std::string_view to) = 0;
    virtual bool RemoveSymbolLink(std::string_view path) = 0;

    virtual void AddFileListener(IFileListener *listener) = 0;
    virtual void RemoveFileListener(IFileListener *listener) = 0;

    // Logs when this thread takes longer than the threshold to open a file.
    virtual void SetMainThreadId(uint32_t id) = 0;
    virtual void SetIoWarningThreshold(double milliseconds) = 0;

protected:
    ~IResFileSystem() = default;
};

} // namespace kivo::game
