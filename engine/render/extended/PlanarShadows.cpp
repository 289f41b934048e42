#include "engine/render/extended/PlanarShadows.h"

#include "engine/render/Renderer.h"
#include "engine/render/effect/ParamTable.h"
#include "engine/render/effect/StatesCache.h"
#include "engine/render/extended/TechniqueStates.h"
#include "engine/render/pipeline/SceneContext.h"
#include "engine/render/pipeline/SlotWriter.h"

namespace kivo::render {

namespace {

constexpr uint8_t kMark = 1, kShaded = 64; // bits of the stencil buffer
constexpr float kTypicalAlpha = 0.375f;
constexpr float kDepthTolerance = 1.f / 65536;

} // namespace

// --- ShadowOnPlaneTechnique

ShadowOnPlaneTechnique &ShadowOnPlaneTechnique::Instance() {
    static ShadowOnPlaneTechnique &technique = *new ShadowOnPlaneTechnique;
    return technique;
}

bool ShadowOnPlaneTechnique::Init() {
    if (params_) return true;
    params_ = ParamTable::Create();
    params_->AddParam({.name = "Alpha", .type = ParamValueType::Float});
    return params_->SetFloat("Alpha", kTypicalAlpha);
}

void ShadowOnPlaneTechnique::Release() {
    technique_.reset();
    ExtTechnique::Release();
}

// A shadow is visible where its depth equals the ground's. But triangles in the same plane never have exactly the same
// depth, and no depth test has a tolerance. So one pass marks where the shadow is not behind the scene, and the next
// darkens where it is not in front of it.
void ShadowOnPlaneTechnique::Render(SceneContext &scene) {
    const std::span<ExtContext *const> records = scene.GetExtItems(GetKind());
    if (records.empty() || !params_) return;
    if (!technique_) {
        technique_ = Renderer::Instance().GetSimpleTechnique(SimplePosition::WorldInFog, SimpleColor::Constant);
        technique_->SetName("ShadowOnPlane");
    }
    StatesCache &states = StatesCache::Instance();
    RenderMethodEffect &method = RenderMethodEffect::Instance();
    const GeometryPass geometries({.depth = states.GetDepthPreset(DepthPreset::Test).get(),
                                   .stencil = GetStencilStates({.writeMask = kMark, .passOp = fx::StencilReplace}),
                                   .blend = GetNoColorStates(),
                                   .depthBias = -kDepthTolerance,
                                   .rasterizer = GetBothFacesStates(),
                                   .stencilRef = kMark});
    method.SetTechnique(technique_.get());
    DrawRecords(records, false);

    PassStates darkening = GetClearMarkStates(kMark);
    darkening.depth = states.GetDepthStates({.func = fx::CmpGEqual, .write = false}).get();
    darkening.blend = states.GetBlendPreset(BlendPreset::AlphaRGB).get();
    darkening.depthBias = kDepthTolerance;
    method.SetPassStates(darkening);
    DrawRecords(records, true);

    method.SetPassStates(GetClearMarkStates(kMark));
    DrawRecords(records, false);
}

void ShadowOnPlaneTechnique::DrawRecords(std::span<ExtContext *const> records, bool withAlpha) {
    const SlotWriter write(static_cast<EffectTechnique &>(*technique_));
    for (const ExtContext *record : records) {
        if (withAlpha) {
            SlotWriter::Four black{0, 0, 0, kTypicalAlpha};
            (record->params ? *record->params : *params_).GetFloat("Alpha", black[3]);
            write(ShaderSemantic::TFactor, black);
        }
        RenderMethodEffect::Instance().DrawGeometry(*record->geometry, {record->world});
    }
}

// --- ShadowOnPlaneShaderTechnique

ShadowOnPlaneShaderTechnique &ShadowOnPlaneShaderTechnique::Instance() {
    static ShadowOnPlaneShaderTechnique &technique = *new ShadowOnPlaneShaderTechnique;
    return technique;
}

// Sets two bits, to tell these marks from those of the models, which have to stay.
void ShadowOnPlaneShaderTechnique::RenderObjects(const SceneContext &scene, RecordPass pass) {
    const Records records = FindRecords(scene, pass);
    if (records.empty()) return;
    PassStates states = GetOverlayStates();
    states.stencil = GetStencilStates(
        {.readMask = kShaded, .writeMask = kShaded | kMark, .passOp = fx::StencilReplace, .func = fx::CmpNotEqual});
    states.rasterizer = GetBothFacesStates();
    states.stencilRef = kShaded | kMark;
    const GeometryPass geometries(states);
    DrawRecords(records, pass);
    RenderMethodEffect::Instance().SetPassStates(GetClearMarkStates(kShaded | kMark));
    DrawRecords(records, pass);
}

} // namespace kivo::render
