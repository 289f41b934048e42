/*
 * Declares the one object through which game code and the toolkit reach resources: it implements
 * both IResFileSystem and toolkit::ResourceOpener on top of a single FileSystem. Its own state is
 * small, namely the resource root and the settings for reporting slow file access on the main
 * thread. Everything else, such as loaders, cache and listeners, belongs to the FileSystem.
 */
#pragma once

#include "engine/common/module/Published.h"
#include "engine/game/IResFileSystem.h"
#include "engine/toolkit/ResourceOpener.h"

namespace kivo::game {

class FileSystem;

// Gives access to the game's file system, relative to the resource root.
class ResFileSystem final : public IResFileSystem, public toolkit::ResourceOpener {
public:
    // Keeps only a reference, so `files` has to outlive this object.
    explicit ResFileSystem(FileSystem &files) : files_(files) {}

    const char *GetResourceRoot(int32_t index) const override;
    void SetResourceRoot(std::string_view folder) override;
    bool MakeRelativePath(std::string &out, std::string_view path) const override;
    bool GetAbsolutePath(std::string &out, std::string_view path) const override;
    std::string GetWritePath(std::string_view name) const override;
    bool IsRelativePath(std::string_view path) const override;
    void NormalizePath(std::string &out, std::string_view path) const override;
    bool IsInResourceRoot(std::string_view path) const override;
    bool Exists(std::string_view path) override;
    FilePtr Open(std::string_view path, bool stream = false) override;
    std::optional<Content> ReadResource(std::string_view path) override;
    void SetResourceCache(bool on) override;
    bool RemoveResCache(std::string_view name, std::string_view folder) override;
    void ClearResourceCache() override;
    // Links are not supported; both functions refuse every request.
    bool AddSymbolLink(std::string_view, std::string_view) override { return false; }
    bool RemoveSymbolLink(std::string_view) override { return false; }
    void AddFileListener(IFileListener *listener) override;
    void RemoveFileListener(IFileListener *listener) override;
    // Open reads this plain field on whichever thread calls it, so set it before other threads
    // open files.
    void SetMainThreadId(uint32_t id) override { mainThreadId_ = id; }
    void SetIoWarningThreshold(double milliseconds) override { ioWarningThreshold_ = milliseconds; }

private:
    std::string GetRoot() const;

    FileSystem &files_;
    common::Published<const std::string> root_; // absolute path on disk; empty until it is set
    // Open compares this with the id of the calling thread, so slow access is not reported for the
    // main thread until its id is set.
    uint32_t mainThreadId_ = 0;
    double ioWarningThreshold_ = 5; // milliseconds
};

} // namespace kivo::game
