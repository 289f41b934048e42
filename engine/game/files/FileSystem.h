#pragma once

#include "engine/filesystem/KVFileSystem.h"
#include "engine/game/IFileSystem.h"

#include <optional>
#include <vector>

namespace kivo::game {

// One of the game's file systems. Accepts paths as scripts and assets write them.
class FileSystem final : public IFileSystem {
public:
    FileSystem();

    // It is empty until its Init.
    filesystem::KVFileSystem &GetFiles() { return files_; }

    FilePtr Open(std::string_view path, bool stream = false) override;
    bool Exists(std::string_view path) override;
    void EnableFileCache(bool on) override { files_.EnableFileCache(on); }
    bool RemoveCachedFile(std::string_view name, std::string_view folder) override;
    void ReleaseUnusedCache() override;
    void RearrangeCache(float minutes, int32_t megabytes) override { files_.RearrangeCache(minutes, megabytes); }
    bool ReloadPackage(std::string_view path) override;
    bool UnloadPackage(std::string_view path) override;
    const std::string &GetWorkDir() const override { return workDir_; }
    const std::string &GetSearchRoot() const override { return workDir_; }
    bool IsAvailable() const override { return true; }
    void AddListener(IFileListener *listener) override { listeners_.push_back(listener); }
    void RemoveListener(IFileListener *listener) override;

    // Converts an absolute path that leads into one of the folders to a path relative to that folder. Leaves others
    // unchanged.
    std::string_view WithoutRoot(std::string_view path) const;

private:
    std::optional<std::string> Normalize(std::string_view path) const;

    std::string workDir_;
    std::vector<IFileListener *> listeners_;
    filesystem::KVFileSystem files_;
};

} // namespace kivo::game
