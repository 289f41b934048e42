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
// Entry `u` is the number of the parameter whose texture is bound to texture unit `u`, counted from 1. 0 means none.
using SamplerTextures = std::vector<uint32_t>;

// A compiled and linked pair of shaders, created by the device back end.
class IPipeline {
public:
    virtual ~IPipeline() = default;

    // Called once for a pass. Finds the parameters for the constants of the shaders by name. CommitParams later gets
    // the same list and uses positions.
    virtual void BindParams(const ParamVector &params, const SamplerTextures &samplerTextures) = 0;
    // Uploads the current values of the parameters and binds the textures. A source can name any parameter for a
    // texture unit, so do not bind parameters that are not textures. Hot path: runs for every pass that is drawn.
    virtual void CommitParams(const ParamVector &params, const SamplerTextures &samplerTextures) = 0;
    // Called directly after a draw with the same list, if only the parameters with these numbers can have changed. None
    // of them is a texture. Hot path.
    virtual void CommitChangedParams(const ParamVector &params, const SamplerTextures &samplerTextures,
                                     std::span<const uint32_t> /*numbers*/) {
        CommitParams(params, samplerTextures);
    }
    // Adds a parameter to the effect for each distinct constant of the shaders.
    virtual void ExportParams(Effect *effect) = 0;
    // Returns the compiled form for the pipeline cache, including the check code. Null if there is none.
    virtual std::shared_ptr<char> ToBinary(uint32_t *size) = 0;

    // The check code of the effect for which the pipeline was created. Back ends save and restore it with the compiled
    // form.
    const CheckCode &GetCheckCode() const { return checkCode_; }
    void SetCheckCode(const CheckCode &code) { checkCode_ = code; }

    // Names for messages: the effect's file, and "model.vs, model.ps". Empty unless an effect has set them.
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
