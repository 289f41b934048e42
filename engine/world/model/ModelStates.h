#pragma once

#include <cstdint>
#include <memory>

namespace kivo::fx {
struct States;
}

// Render states that all models share. Main thread only.

namespace kivo::world {

// For meshes whose materials cannot be loaded.
inline constexpr const char *kDefaultModelTechnique = "<ModelNormalTech>::TNoShader";

// The bits that a model writes into the stencil buffer, for later passes.
struct ModelStencil {
    static constexpr uint8_t kNoDecals = 0x80, kNoShadows = 0x40;
};

void InitModelRendering();
void ReleaseModelRendering();

// The sampler that the world controller sets for models. A sub-mesh gets it together with its material. Null if it is
// the renderer's default.
std::shared_ptr<const fx::States> GetModelSampler();
const std::shared_ptr<const fx::States> &GetModelStencilStates();

} // namespace kivo::world
