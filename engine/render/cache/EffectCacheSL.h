#pragma once

#include "engine/fx/EffectCacheSL.h"

namespace kivo::render {

// Reads and writes the files of compiled effects and shader programs. Each effect has a folder, named after it. New
// files are written to a folder on disk. Files that are not there are read from the game's resources, below
// "effect_cache", so that a game can ship them in its packages.
// Has no state that changes, so any thread that compiles may call it.
class EffectCacheSL final : public fx::EffectCacheSL {
public:
    static constexpr const char *kDefaultWriteFolder = "%WORK_DIR%\\res\\effect_cache";

    // The folder may contain %WORK_DIR%, %DOC_DIR% and %APP_DIR%.
    explicit EffectCacheSL(const std::string &writeFolder);

    std::string GetEffectPath(const std::string &effect, uint64_t key) override;
    std::string GetShaderPath(const std::string &effect, uint64_t key, uint32_t technique, uint32_t pass,
                              bool pixel) override;
    std::string GetPipelinePath(const std::string &effect, uint64_t key, uint32_t technique, uint32_t pass) override;
    std::shared_ptr<char> Load(const std::string &path, uint32_t *size) override;
    bool Save(const std::string &path, const char *data, uint32_t size) override;
    // Deletes files of the kinds that Save writes, and the folders that become empty. Keeps prepared shader sources,
    // because nothing could create them again.
    void Clear() override;

private:
    // Returns the path on disk. Empty if `path` leads out of the folder: effect names come from material files and may
    // contain "..".
    std::string GetWrittenPath(const std::string &path) const;

    std::string writeFolder_; // native path, with '/'
};

// Creates a cache that writes to the folder from the setting render/EffectCache.
std::shared_ptr<EffectCacheSL> GetEffectCacheSL();

} // namespace kivo::render
