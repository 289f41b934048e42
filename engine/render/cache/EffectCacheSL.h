#pragma once

#include "engine/fx/EffectCacheSL.h"

namespace kivo::render {

// The files of compiled effects and programs, each effect's in a folder named after it. They are written to a folder on
// the disk. What is not there is read among the game's resources, below "effect_cache", so that a game can ship them in
// its packages.
// Keeps no state: any thread that compiles may call.
class EffectCacheSL final : public fx::EffectCacheSL {
public:
    static constexpr const char *kDefaultWriteFolder = "%WORK_DIR%\\res\\effect_cache";

    // The folder may name %WORK_DIR%, %DOC_DIR% and %APP_DIR%.
    explicit EffectCacheSL(const std::string &writeFolder);

    std::string GetEffectPath(const std::string &effect, uint64_t key) override;
    std::string GetShaderPath(const std::string &effect, uint64_t key, uint32_t technique, uint32_t pass,
                              bool pixel) override;
    std::string GetPipelinePath(const std::string &effect, uint64_t key, uint32_t technique, uint32_t pass) override;
    std::shared_ptr<char> Load(const std::string &path, uint32_t *size) override;
    bool Save(const std::string &path, const char *data, uint32_t size) override;
    // Deletes the kinds of file that Save writes, and the folders that this leaves empty. Prepared shader texts stay:
    // nothing could write them again.
    void Clear() override;

private:
    // Empty for a path that leads out of the folder: material files name the effect, and its path may hold "..".
    std::string GetWrittenPath(const std::string &path) const;

    std::string writeFolder_; // the machine's, with '/'
};

// One that writes to the folder of the setting render/EffectCache.
std::shared_ptr<EffectCacheSL> GetEffectCacheSL();

} // namespace kivo::render
