#include "engine/world/sfx/draw/SfxSharedRes.h"

#include "engine/device/VertexColor.h"
#include "engine/render/IRenderer.h"
#include "engine/render/effect/IParamTable.h"
#include "engine/render/effect/IShaderMacro.h"
#include "engine/render/effect/IStatesCache.h"
#include "engine/render/material/IMaterial.h"
#include "engine/render/pipeline/IRenderContext.h"
#include "engine/world/sfx/draw/SfxVertex.h"

namespace kivo::world {

using common::g_interfaces;
using render::BlendPreset;

namespace {

constexpr const char *kGpuParticleEffect = "shader\\gpu_particle.fx";

// Indexed by SfxSharedRes::Entry.
constexpr struct {
    const char *file, *name;
    const char *hsv = nullptr;
} kTechniques[] = {
    {"common/shader/sfx.fx", "TShader", "FALSE"}, {"common/shader/sfx_two_tex.fx", "TShader", "FALSE"},
    {"common/shader/sfx.fx", "TShader", "TRUE"},  {"common/shader/sfx_two_tex.fx", "TShader", "TRUE"},
    {"common/shader/blendadd.fx", "TWareframe"},  {"common/shader/blendadd.fx", "TOverdraw"},
    {kGpuParticleEffect, "TWareframe"},           {kGpuParticleEffect, "TOverdraw"},
};

constexpr const char *kColorModes[] = {"COLOR_CONTROL_WHOLE_TIME", "COLOR_CONTROL_LIFESPAN",
                                       "COLOR_CONTROL_MULTIPLY_WHOLE_PARTICLE", "COLOR_CONTROL_INTRP_WHOLE_PARTICLE"};
constexpr const char *kSheetModes[] = {"SPR_MODE_PARTICLE_LIFE", "SPR_MODE_SPR_LIFE", "SPR_MODE_NONE"};

struct Blending {
    BlendPreset preset;
    float colorFactor;
};

// clang-format off
constexpr Blending GetBlending(uint32_t mode) {
    switch (mode) {
    case 0: case 100:         return {BlendPreset::Alpha, 1};
    case 1:                   return {BlendPreset::SourceColor, 1};
    case 2: case 4: case 102: return {BlendPreset::Add, 1};
    case 3:                   return {BlendPreset::Multiply, 1};
    case 5: case 105:         return {BlendPreset::Add, 4};
    case 6: case 106:         return {BlendPreset::Alpha, 4};
    case 7:                   return {BlendPreset::Add, 2};
    case 8:                   return {BlendPreset::Alpha, 2};
    default:                  return {BlendPreset::Add, 100};
    }
}
// clang-format on

} // namespace

SfxSharedRes &SfxSharedRes::Instance() {
    static auto &resources = *new SfxSharedRes;
    return resources;
}

void SfxSharedRes::Init() { g_vertexColorsBeginWithRed = device::DoVertexColorsBeginWithRed(); }

void SfxSharedRes::Release() {
    techniques_ = {};
    gpuTechniques_.clear();
}

void SfxSharedRes::ReleaseShaders() {
    Release();
    for (const auto &technique : kTechniques) g_interfaces.renderer->InvalidateEffect(technique.file);
}

render::ITechnique *SfxSharedRes::Get(Entry entry) {
    if (!techniques_[entry]) {
        const auto &[file, name, hsv] = kTechniques[entry];
        const render::ShaderMacroPtr macros = hsv ? g_interfaces.renderer->CreateShaderMacro() : nullptr;
        if (macros) macros->AddMacro("USE_HSV_OFFSET_SWITCH", hsv);
        techniques_[entry] = g_interfaces.renderer->CreateTechniqueByFile(file, name, macros.get());
    }
    return techniques_[entry].get();
}

render::ITechnique *SfxSharedRes::GetGpuTechnique(uint32_t colorType, uint32_t sheetMode, bool wantsHsv) {
    render::TechniquePtr &technique = gpuTechniques_[{colorType, sheetMode, wantsHsv}];
    if (!technique) {
        const render::ShaderMacroPtr macros = g_interfaces.renderer->CreateShaderMacro();
        if (colorType < std::size(kColorModes)) macros->AddMacro("COLOR_CONTROL_MODE", kColorModes[colorType]);
        macros->AddMacro("USE_HSV_OFFSET_SWITCH", wantsHsv ? "TRUE" : "FALSE");
        if (sheetMode < std::size(kSheetModes)) macros->AddMacro("SPR_MODE", kSheetModes[sheetMode]);
        technique = g_interfaces.renderer->CreateTechniqueByFile(kGpuParticleEffect, "TShader", macros.get());
    }
    return technique.get();
}

render::ITechnique *SfxSharedRes::GetDebugTechnique(SfxPassKind kind, bool isForGpuParticles) {
    if (kind == SfxPassKind::Wireframe) return Get(isForGpuParticles ? kGpuWireframe : kWireframe);
    if (kind == SfxPassKind::Overdraw) return Get(isForGpuParticles ? kGpuOverdraw : kOverdraw);
    return nullptr;
}

void ApplySfxBlendMode(uint32_t mode, render::IRenderContext &item, render::IMaterial &material) {
    const Blending blending = GetBlending(mode);
    item.SetBlendStatesShared(g_interfaces.renderer->GetStatesCache().GetBlendPreset(blending.preset));
    material.GetParamTable()->SetInt("blend_mode", int32_t(mode));
    material.GetParamTable()->SetFloat("color_mul", blending.colorFactor);
}

} // namespace kivo::world
