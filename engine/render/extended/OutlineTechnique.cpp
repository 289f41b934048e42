#include "engine/render/extended/OutlineTechnique.h"

#include "engine/common/ShaderTime.h"
#include "engine/common/log/LogPrint.h"
#include "engine/render/Renderer.h"
#include "engine/render/effect/StatesCache.h"
#include "engine/render/extended/ScopedRenderTarget.h"
#include "engine/render/extended/TechniqueStates.h"
#include "engine/render/pipeline/ICameraBase.h"
#include "engine/render/pipeline/SceneContext.h"
#include "engine/render/postprocess/PostProcessPipeline.h"

namespace kivo::render {

namespace {

constexpr const char *kEffect = "common/outline.fx";
constexpr uint8_t kMark = 1;

// Indexed by the parameter "Type".
constexpr DepthDesc kDepths[] = {{false, fx::CmpLess, false}, {true, fx::CmpLess, true}, {true, fx::CmpAlways, true}};
constexpr math3d::Vector2 kShifts[] = {{1, 1}, {-1, 1}, {0, -1}};

} // namespace

// --- OutlineTechnique

OutlineTechnique &OutlineTechnique::Instance() {
    static OutlineTechnique &technique = *new OutlineTechnique;
    return technique;
}

OutlineTechnique::OutlineTechnique() : VariantTechnique(ext::Outline, "<Outline>", "勾边", kEffect, "TNoShader") {}

bool OutlineTechnique::Init() {
    if (!VariantTechnique::Init()) return false;
    params_->SetTexture("TexDiffuse", GetWhiteTexture());
    return true;
}

void OutlineTechnique::RenderObjects(const SceneContext &scene, RecordPass pass) {
    const Records records = FindRecords(scene, pass);
    if (records.empty()) return;
    const Viewport area = GetLogicalViewport();
    pixel_ = {2 / float(area.width), 2 / float(area.height)};
    camera_ = scene.GetCamera();

    const GeometryPass geometries;
    const auto run = [&](OutlinePass outlinePass, const PassStates &states) {
        outlinePass_ = outlinePass;
        RenderMethodEffect::Instance().SetPassStates(states_ = states);
        DrawRecords(records, pass);
    };
    const fx::States *noDepth = StatesCache::Instance().GetDepthStates(kDepths[0]).get();
    // Mark pixels even if the depth test fails, as it does on the object's own pixels.
    const fx::States *marking =
        GetStencilStates({.writeMask = kMark, .passOp = fx::StencilReplace, .depthFailOp = fx::StencilReplace});
    const fx::States *outside = GetStencilStates({.readMask = kMark, .func = fx::CmpNotEqual});
    run(OutlinePass::Mark, {.depth = noDepth, .stencil = marking, .blend = GetNoColorStates(), .stencilRef = kMark});
    run(OutlinePass::Rim, {.depth = noDepth, .stencil = outside, .stencilRef = kMark});
    run(OutlinePass::Unmark, GetClearMarkStates(kMark));
}

void OutlineTechnique::OnValues(const ExtContext &, const IParamTable &given, IParamTable &values) {
    if (outlinePass_ == OutlinePass::Unmark) return;
    int32_t type = 0;
    given.GetInt("Type", type);
    // For an unknown type, keep the depth states of the previous object.
    const fx::States *depth =
        size_t(type) < std::size(kDepths) ? StatesCache::Instance().GetDepthStates(kDepths[type]).get() : states_.depth;
    if (std::exchange(states_.depth, depth) != depth) RenderMethodEffect::Instance().SetPassStates(states_);
    if (outlinePass_ != OutlinePass::Rim) return;
    if (!given.GetFloat("Width", width_)) width_ = 1;
    if (!given.GetFloat("OffsetZ", offsetZ_)) offsetZ_ = -0.01f;
    values.SetFloat("FrameTime", common::ToShaderTime(g_frameParams.runningTime / 1000));
}

// Lets the rim fade together with its object.
void OutlineTechnique::OnMaterial(const ExtContext &record, IParamTable &) {
    if (outlinePass_ != OutlinePass::Rim) return;
    constexpr BlendDesc kFading{
        .enable = true, .source = fx::FactorOne, .sourceAlpha = fx::FactorOne, .writeMask = fx::ColorMaskRGB};
    const bool isFading = std::abs(record.geometry->GetAlphaReference()) < 1;
    const fx::States *blend = isFading ? StatesCache::Instance().GetBlendStates(kFading).get() : nullptr;
    if (std::exchange(states_.blend, blend) != blend) RenderMethodEffect::Instance().SetPassStates(states_);
}

void OutlineTechnique::DrawRecord(const ExtContext &record) {
    if (outlinePass_ != OutlinePass::Rim) return VariantTechnique::DrawRecord(record);
    const float depth = std::max(camera_->WorldToCamera(record.world.GetRow(3)).z, 1.f);
    const float back = camera_->GetProjectionMatrix().m[3][2] * offsetZ_ / depth;
    const DrawTransform transform{record.world};
    for (const auto [x, y] : kShifts) {
        const math3d::Vector3 shift{x * width_ * pixel_.x, y * width_ * pixel_.y, back};
        RenderMethodEffect::Instance().DrawGeometry(*record.geometry, transform, {.clipShift = &shift});
    }
}

// --- SmoothOutline

SmoothOutline &SmoothOutline::Instance() {
    static SmoothOutline &technique = *new SmoothOutline;
    return technique;
}

SmoothOutline::SmoothOutline()
    : VariantTechnique(ext::SmoothOutline, "<SmoothOutline>", "勾边", kEffect, "TNoShader") {}

bool SmoothOutline::Init() {
    if (!VariantTechnique::Init()) return false;
    params_->SetTexture("TexDiffuse", GetWhiteTexture());
    return true;
}

void SmoothOutline::Render(SceneContext &scene) {
    const PostProcessPipeline &pipeline = PostProcessPipeline::Instance();
    PipelineTargetDesc *target =
        pipeline.IsStageActive("smooth_outline") ? ScopedRenderTarget::FindInUse("outline") : nullptr;
    if (!target) return;
    const bool testsDepth = Renderer::Instance().IsSmoothOutlineDepthTest();
    if (testsDepth && !pipeline.GetSceneDepthTexture())
        common::LogError("SmoothOutline require allow depth texture when enable depth texture!");

    const Records records = FindRecords(scene);
    const ScopedRenderTarget side;
    if (!side.BindMask(*target, !records.empty())) return;
    const PassStates overAll{.depth = StatesCache::Instance().GetDepthPreset(DepthPreset::Off).get()};
    const GeometryPass geometries(testsDepth ? GetOverlayStates() : overAll);
    DrawRecords(records);
}

} // namespace kivo::render
