#pragma once

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/game/IFile.h"

#include <string>
#include <string_view>

namespace kivo::game {

// Hears of every open; called on the thread that opened.
class IFileListener {
public:
    // The file is null when nothing was found.
    virtual void OnFileOpened(std::string_view path, const IFile *file) = 0;

protected:
    ~IFileListener() = default;
};

// One namespace over folders and archives. Two are published: resources as "IFileSystem_1.8", scripts as
// "IScriptFileSystem_1.3". Paths are relative and may use '/' and '\'; one that holds a space, a colon, quotes
// or that leaves the top names no file. Open and Exists may be called from any thread.
class IFileSystem {
public:
    static IFileSystem *&ServiceSlot() { return common::g_interfaces.fileSystem; }

    // Null when there is no such file. With `stream` the content stays on the disk where it can.
    virtual FilePtr Open(std::string_view path, bool stream = false) = 0;
    virtual bool Exists(std::string_view path) = 0;

    // The cache keeps whole files that were read. Off at the start; turning it off drops them.
    virtual void EnableFileCache(bool on) = 0;
    virtual bool RemoveCachedFile(std::string_view name, std::string_view folder) = 0;
    // Drops what nobody but the cache holds.
    virtual void ReleaseUnusedCache() = 0;
    // Drops what was not used for so long, then the oldest until the rest fits. 0 means no such limit;
    // both 0: what was not used for five minutes.
    virtual void RearrangeCache(float minutes, int32_t megabytes) = 0;

    // For a package file or a folder that the configuration names; the extension does not matter. False when it
    // names none.
    virtual bool ReloadPackage(std::string_view path) = 0;
    virtual bool UnloadPackage(std::string_view path) = 0;

    // The current folder when the file system was made.
    virtual const std::string &GetWorkDir() const = 0;
    virtual const std::string &GetSearchRoot() const = 0;
    virtual bool IsAvailable() const = 0;

    // At start-up only.
    virtual void AddListener(IFileListener *listener) = 0;
    virtual void RemoveListener(IFileListener *listener) = 0;

protected:
    ~IFileSystem() = default;
};

} // namespace kivo::game
