#include "engine/world/model/ModelStates.h"

#include "engine/render/IRenderer.h"
#include "engine/render/effect/IStatesCache.h"
#include "engine/render/effect/ITechnique.h"
#include "engine/world/WorldController.h"

namespace kivo::world {

using common::g_interfaces;

namespace {

struct ModelStates {
    render::StatesPtr stencil;
    render::TechniquePtr defaultTechnique; // so that it stays loaded
};

ModelStates &g_states = *new ModelStates;

} // namespace

void InitModelRendering() {
    g_states.defaultTechnique = g_interfaces.renderer->CreateTechniqueByName(kDefaultModelTechnique);
    g_states.stencil = g_interfaces.renderer->GetStatesCache().GetStencilStates(
        {.front = {.writeMask = ModelStencil::kNoDecals | ModelStencil::kNoShadows,
                   .test = true,
                   .passOp = fx::StencilReplace}});
}

void ReleaseModelRendering() { g_states = {}; }

render::StatesPtr GetModelSampler() {
    const render::SamplerDesc &desc = WorldController::Instance().GetSampler();
    return desc == render::SamplerDesc() ? nullptr : g_interfaces.renderer->GetStatesCache().GetSamplerStates(desc);
}

const render::StatesPtr &GetModelStencilStates() { return g_states.stencil; }

} // namespace kivo::world
