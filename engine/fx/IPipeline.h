#pragma once

#include "engine/fx/CheckCode.h"

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

namespace kivo::fx {

class Effect;
class Param;

using ParamVector = std::vector<std::shared_ptr<Param>>;
// Entry u: 1-based number of the parameter whose texture is bound to texture unit u; 0 none.
using SamplerTextures = std::vector<uint32_t>;

// A compiled and linked pair of shaders, made by the device back end.
class IPipeline {
public:
    virtual ~IPipeline() = default;

    // Called once for a pass: matches the parameters, by name, to the constants of the shaders. CommitParams then gets
    // the same list and goes by position.
    virtual void BindParams(const ParamVector &params, const SamplerTextures &samplerTextures) = 0;
    // Uploads the parameters' current values and binds the textures. Sources may name any parameter for a texture unit:
    // one that is no texture must not be bound. Hot: runs for every pass that is drawn.
    virtual void CommitParams(const ParamVector &params, const SamplerTextures &samplerTextures) = 0;
    // Right after a draw with the same list, where only these numbers can have changed: none of them a texture. Hot.
    virtual void CommitChangedParams(const ParamVector &params, const SamplerTextures &samplerTextures,
                                     std::span<const uint32_t> /*numbers*/) {
        CommitParams(params, samplerTextures);
    }
    // Adds one parameter to the effect for each distinct constant of the shaders.
    virtual void ExportParams(Effect *effect) = 0;
    // The compiled form for the pipeline cache, check code included; null when there is none.
    virtual std::shared_ptr<char> ToBinary(uint32_t *size) = 0;

    // Of the effect that the pipeline was made for. Back ends store it in the compiled form and restore it on load.
    const CheckCode &GetCheckCode() const { return checkCode_; }
    void SetCheckCode(const CheckCode &code) { checkCode_ = code; }

    // Where it stands, for messages: the effect's file and "model.vs, model.ps". Empty for one that no effect has
    // named.
    const std::string &GetEffectPath() const { return effectPath_; }
    const std::string &GetFileNames() const { return fileNames_; }
    void SetOrigin(std::string effectPath, std::string fileNames) {
        effectPath_ = std::move(effectPath);
        fileNames_ = std::move(fileNames);
    }

private:
    CheckCode checkCode_{};
    std::string effectPath_, fileNames_;
};

} // namespace kivo::fx
