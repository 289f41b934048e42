#pragma once

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/game/IFile.h"

#include <string>
#include <string_view>

namespace kivo::game {

// Is notified of each file that is opened, on the thread that opens it.
class IFileListener {
public:
    // `file` is null if nothing was found.
    virtual void OnFileOpened(std::string_view path, const IFile *file) = 0;

protected:
    ~IFileListener() = default;
};

// Combines folders and archives into one namespace. Two file systems are published: resources as "IFileSystem_1.8",
// scripts as "IScriptFileSystem_1.3". Paths are relative and may contain slashes and backslashes. A path with a space,
// a colon, or quotes never finds a file, and neither does one that leaves the root. Open and Exists may be called from
// any thread.
class IFileSystem {
public:
    static IFileSystem *&ServiceSlot() { return common::g_interfaces.fileSystem; }

    // Returns null if there is no such file. With `stream`, the content stays on disk if possible.
    virtual FilePtr Open(std::string_view path, bool stream = false) = 0;
    virtual bool Exists(std::string_view path) = 0;

    // The cache keeps whole files that have been read. It is initially off. Turning it off also empties it.
    virtual void EnableFileCache(bool on) = 0;
    virtual bool RemoveCachedFile(std::string_view name, std::string_view folder) = 0;
    // Removes the files that only the cache still uses.
    virtual void ReleaseUnusedCache() = 0;
    // Removes the files that have not been used for this time, then the oldest ones until the rest fits. 0 means no
    // limit. If both are 0, removes the files that have not been used for five minutes.
    virtual void RearrangeCache(float minutes, int32_t megabytes) = 0;

    // `path` is a package file or a folder from the configuration; its extension does not matter. Returns false if the
    // configuration does not contain it.
    virtual bool ReloadPackage(std::string_view path) = 0;
    virtual bool UnloadPackage(std::string_view path) = 0;

    // The working folder at the time when the file system was created.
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
