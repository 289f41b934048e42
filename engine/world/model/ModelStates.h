#pragma once

#include <cstdint>
#include <memory>

namespace kivo::fx {
struct States;
}

// The states that all models draw with. Main thread only.

namespace kivo::world {

// For meshes whose materials cannot be loaded.
inline constexpr const char *kDefaultModelTechnique = "<ModelNormalTech>::TNoShader";

// What a model writes into the stencil buffer, for the passes that are laid over it.
struct ModelStencil {
    static constexpr uint8_t kNoDecals = 0x80, kNoShadows = 0x40;
};

void InitModelRendering();
void ReleaseModelRendering();

// As the world controller has it now; a sub-mesh takes it with its material. Null while it is the renderer's preset.
std::shared_ptr<const fx::States> GetModelSampler();
const std::shared_ptr<const fx::States> &GetModelStencilStates();

} // namespace kivo::world
