#pragma once

#include "engine/fx/ShaderSource.h"

#include <cstdint>
#include <memory>
#include <string>

namespace kivo::fx {

// How their files are called, without the extension: "<key>", and for a pass "<key>_<technique>_<pass>".
std::string GetVariantName(uint64_t key);
std::string GetPassName(uint64_t key, uint32_t technique, uint32_t pass);

// Saves and loads what the effect factory keeps between runs, as whole files named by the effect's path and the 64-bit
// key of the variant. Technique and pass numbers count from 1. Called from any thread that creates effects.
class EffectCacheSL {
public:
    virtual ~EffectCacheSL() = default;

    virtual std::string GetEffectPath(const std::string &effect, uint64_t key) = 0;
    virtual std::string GetShaderPath(const std::string &effect, uint64_t key, uint32_t technique, uint32_t pass,
                                      bool pixel) = 0;
    virtual std::string GetPipelinePath(const std::string &effect, uint64_t key, uint32_t technique, uint32_t pass) = 0;

    // Null when the file can't be read whole; an empty file gives a buffer of length 0.
    virtual std::shared_ptr<char> Load(const std::string &path, uint32_t *size) = 0;
    // True once the file is there, complete.
    virtual bool Save(const std::string &path, const char *data, uint32_t size) = 0;
    // Removes every entry.
    virtual void Clear() = 0;
};

// Keeps the files in a folder of their own: <folder>/<effect path>/<key>.kfxo and so on.
class DefaultEffectCacheSL : public EffectCacheSL {
public:
    // Serves until another cache is installed.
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
