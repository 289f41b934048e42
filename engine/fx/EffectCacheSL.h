#pragma once

#include "engine/fx/ShaderSource.h"

#include <cstdint>
#include <memory>
#include <string>

namespace kivo::fx {

// The names of cache files without their extensions: "<key>", and "<key>_<technique>_<pass>" for a pass.
std::string GetVariantName(uint64_t key);
std::string GetPassName(uint64_t key, uint32_t technique, uint32_t pass);

// Saves and loads the files that the effect factory keeps between runs. They are identified by the effect's path and
// the 64-bit key of the variant. Techniques and passes are numbered from 1. Called on any thread that creates effects.
class EffectCacheSL {
public:
    virtual ~EffectCacheSL() = default;

    virtual std::string GetEffectPath(const std::string &effect, uint64_t key) = 0;
    virtual std::string GetShaderPath(const std::string &effect, uint64_t key, uint32_t technique, uint32_t pass,
                                      bool pixel) = 0;
    virtual std::string GetPipelinePath(const std::string &effect, uint64_t key, uint32_t technique, uint32_t pass) = 0;

    // Returns null if the file cannot be read completely. For an empty file, returns a buffer of length 0.
    virtual std::shared_ptr<char> Load(const std::string &path, uint32_t *size) = 0;
    // Returns true if the file has been written completely.
    virtual bool Save(const std::string &path, const char *data, uint32_t size) = 0;
    // Removes every entry.
    virtual void Clear() = 0;
};

// Stores the files in a folder of its own: <folder>/<effect path>/<key>.kfxo and so on.
class DefaultEffectCacheSL : public EffectCacheSL {
public:
    // Used until another cache is installed.
    static std::shared_ptr<DefaultEffectCacheSL> Instance();

    explicit DefaultEffectCacheSL(std::string folder = "effect_cache") : folder_(std::move(folder)) {}

    std::string GetEffectPath(const std::string &effect, uint64_t key) override;
    std::string GetShaderPath(const std::string &effect, uint64_t key, uint32_t technique, uint32_t pass,
                              bool pixel) override;
    std::string GetPipelinePath(const std::string &effect, uint64_t key, uint32_t technique, uint32_t pass) override;
    std::shared_ptr<char> Load(const std::string &path, uint32_t *size) override;
    bool Save(const std::string &path, const char *data, uint32_t size) override;
    void Clear() override;

private:
    std::string folder_; // relative to the working directory
};

} // namespace kivo::fx
