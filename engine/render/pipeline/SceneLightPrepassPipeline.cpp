/*
 * Splits the drawing of a view into a geometry pass and a light pass, around the step that draws
 * the remaining items. RenderGBuffer moves suitable items from the scene into surfaces_ and draws
 * them, together with the depth that the later passes share. Render then draws backdrop_ and
 * lights the surfaces with one quad. The items stay in these two lists until RestoreItems puts
 * them back, so each successful RenderGBuffer needs a RestoreItems before the next view. Init and
 * Release switch everything by creating and dropping material_, which is also the flag for being
 * enabled.
 */
#include "engine/render/pipeline/SceneLightPrepassPipeline.h"

#include "engine/device/KivoDevice.h"
#include "engine/framework/Path.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/math3d/ColorChannels.h"
#include "engine/render/D3DDevice.h"
#include "engine/render/Renderer.h"
#include "engine/render/effect/IParamTable.h"
#include "engine/render/effect/IShaderMacro.h"
#include "engine/render/effect/StatesCache.h"
#include "engine/render/effect/TechniqueMgr.h"
#include "engine/render/extended/IExtTechnique.h"
#include "engine/render/material/MaterialEpoch.h"
#include "engine/render/pipeline/DeferredParams.h"
#include "engine/render/pipeline/RenderContext.h"
#include "engine/render/pipeline/RenderMethodEffect.h"
#include "engine/render/pipeline/RenderStep.h"
#include "engine/render/pipeline/SceneContext.h"
#include "engine/render/pipeline/SlotWriter.h"
#include "engine/render/postprocess/PostProcessPipeline.h"
#include "engine/render/postprocess/StageGeometry.h"
#include "engine/render/target/RenderCommand.h"
#include "engine/render/target/RenderTargetMgr.h"

namespace kivo::render {

namespace {

// The position in this list is the index of the G-buffer texture: DrawQuad binds texture 0 as
// TexAlbedo and texture 3 as TexEmissive. Keep the order in step with what the G-buffer shaders
// write.
constexpr const char *kTextureNames[] = {"TexAlbedo", "TexSpecular", "TexNormal", "TexEmissive"};
constexpr const char *kEffect = "common/pipeline/deferred_shading.fx";
constexpr uint32_t kDepthAndStencil = device::ClearDepth | device::ClearStencil;

// The G-buffer stores one surface per pixel, and the light pass derives its position from the scene's camera and depth.
// Draws that still wait for their G-buffer shaders are drawn without deferred lighting.
bool WritesGBuffer(const DrawItem &item) {
    const RenderContext &context = *item.context;
    const IMaterial *material = context.GetMaterial();
    // An item must pass all of these tests. One that fails stays in its layer, and the view's step
    // draws it after the light pass. The technique is tested for null before the last test
    // dereferences it.
    return material && material->IsDeferredEnabled() && context.GetEffectTechnique() && !material->IsTransparent() &&
           material->IsDepthWrite() && !context.GetStates(StateGroup::Blend) && !context.GetTransform().camera &&
           context.GetTransform().affectedByCamera &&
           !RenderMethodEffect::Instance().AreShadersPending(*context.GetEffectTechnique());
}

void RunCommands(const StepView &view, uint32_t leftOutClears) {
    if (view.commands) view.commands->WithoutClear(leftOutClears).Execute();
}

// Places the quad over the device's viewport, so that it reads the same pixels of textures that are as large as the
// target.
void FitToViewport(StageGeometry &quad, TextureSize target) {
    const device::Viewport area = D3DDevice::Instance().GetViewport();
    const auto width = float(target.width), height = float(target.height);
    const math3d::Rect part{float(area.left) / width, float(area.top) / height, float(area.right) / width,
                            float(area.bottom) / height};
    // Stretches a quad for the whole target so that its visible part matches the viewport. For a
    // target 1000 wide and a viewport from 250 to 750, part runs from 0.25 to 0.75 and across is
    // 4. The corners are then at -2 and 2, so the visible range from -1 to 1 shows exactly the
    // texture range from 0.25 to 0.75.
    const float across = 2 / (part.right - part.left), down = 2 / (part.bottom - part.top);
    const device::DeviceCaps &caps = device::KivoDevice::Current()->GetCaps();
    quad.SetQuads({.corners = {-1 - part.left * across, 1 + part.top * down, -1 + (1 - part.left) * across,
                               1 - (1 - part.top) * down},
                   .target = target,
                   .shown = {1, 1},
                   .halfPixel = caps.halfPixelOffset,
                   .bottomFirst = caps.bottomLeftTargets},
                  {&part, 1});
}

} // namespace

SceneLightPrepassPipeline &SceneLightPrepassPipeline::Instance() {
    // Allocated once and never deleted, so no destructor releases device objects while the program
    // exits.
    static SceneLightPrepassPipeline &pipeline = *new SceneLightPrepassPipeline;
    return pipeline;
}

SceneLightPrepassPipeline::SceneLightPrepassPipeline() = default;

// --- On and off

bool SceneLightPrepassPipeline::IsSupported() const { return D3DDevice::Instance().GetDeviceInfo().caps.lightPrepass; }

bool SceneLightPrepassPipeline::Init() {
    if (IsEnabled()) return true;
    // The write mask covers the top two bits of the stencil, so drawing a surface leaves the lower
    // six bits as they are.
    const StencilDesc marks{.front = {.writeMask = 0xc0, .test = true, .passOp = fx::StencilReplace}};
    stencil_ = StatesCache::Instance().GetStencilStates(marks).get();
    quad_ = StageGeometry::MakeQuads(MaskPosition, 1);
    LoadEffect();
    // CreateDeferredTechnique gives other results once IsEnabled has changed, so the epoch
    // advances here and in Release.
    MaterialEpoch::Advance();
    return true;
}

void SceneLightPrepassPipeline::LoadEffect() {
    Renderer &renderer = Renderer::Instance();
    material_ = renderer.CreateMaterialFromTechnique(*renderer.CreateTechniqueByFile(kEffect, "DeferredShading"));
}

void SceneLightPrepassPipeline::Release() {
    if (!IsEnabled()) return;
    material_.reset();
    quad_.reset();
    ReleaseGBuffer();
    MaterialEpoch::Advance();
}

void SceneLightPrepassPipeline::ReloadEffect() {
    if (!IsEnabled()) return;
    // Must come before LoadEffect, which would otherwise ask for a technique of the effect that is
    // still loaded. The new material needs no values here, because the background color and
    // textures are set again for each view.
    TechniqueMgr::Instance().InvalidateEffect(kEffect);
    LoadEffect();
}

TechniquePtr SceneLightPrepassPipeline::CreateDeferredTechnique(const IMaterial &material) const {
    const ITechnique *own = IsEnabled() && material.IsDeferredEnabled() ? material.GetTechnique() : nullptr;
    if (!own) return nullptr;
    std::string name = own->GetKeyText();
    // The key text is a file name, "::" and more. For "unit/rock.fx::Main", file is
    // "unit/rock.fx", and the suffix goes in after the nine characters of "unit/rock", which gives
    // "unit/rock_deferred.fx::Main". A name without an extension has no such twin.
    const std::string file = name.substr(0, name.find("::"));
    if (framework::ExtensionOf(file).empty()) return nullptr;
    name.insert(framework::WithoutExtension(file).size(), "_deferred");
    // The twin gets its own copy of the macros, so that it is built with the same settings without
    // sharing the set.
    TechniquePtr twin = Renderer::Instance().CreateTechniqueByName(name, own->GetMacroSet()->Clone().get());
    return twin && !twin->IsNull() ? std::move(twin) : nullptr;
}

// --- The G-buffer

// The G-buffer is as large as the scene's depth texture, which depends on the render rate, and is created again
// together with the pipeline's targets.
bool SceneLightPrepassPipeline::BindGBuffer() {
    PostProcessPipeline &postProcess = PostProcessPipeline::Instance();
    if (!postProcess.CanDraw()) return false;
    ITexture *depth = postProcess.GetSceneDepthTexture();
    if (!gBuffer_ || gBuffer_->GetSize() != depth->GetSize()) {
        // Lets go of the old target before the new one is created, so that both need not exist at
        // once.
        gBuffer_.reset();
        gBuffer_ =
            Own(RenderTargetMgr::Instance().CreateMultipleTarget("mrt_target", image::PF_A8R8G8B8, depth->GetSize()));
        if (!gBuffer_) return false;
        gBuffer_->SetClearColor(0);
        gBuffer_->UseWindowPixels();
        gBuffer_->SetDynamicResolution(true);
    }
    // Attached on every bind, not just after creation, because the depth texture may have been
    // replaced by another of the same size.
    return gBuffer_->SetDepthTexture(depth) && gBuffer_->Apply();
}

void SceneLightPrepassPipeline::ExtractItems(SceneContext &scene) {
    // Sorting comes first because extraction keeps the order, so surfaces_ arrives already sorted
    // by material.
    scene.SortStages();
    // Objects with an x-ray effect are in the sky's band, so that they are drawn after the x-ray.
    const bool keepsSkyBand = !scene.GetExtItems(ext::XRay).empty();
    for (uint8_t level = layer::Opaque - 8; level <= layer::Transparent + 7; ++level)
        if (!keepsSkyBand || level < layer::Sky - 8 || level > layer::Sky + 7)
            scene.ExtractItems(level, surfaces_, WritesGBuffer);
    // Backgrounds may be drawn without a depth test, so they must be there before the surfaces are lit.
    for (uint8_t level = layer::Background - 8; level <= layer::Background + 7 && !surfaces_.empty(); ++level)
        scene.ExtractItems(level, backdrop_, [](const DrawItem &) { return true; });
}

bool SceneLightPrepassPipeline::RenderGBuffer(const StepView &view) {
    // Fails before anything is taken out of the scene. The caller then draws the view without
    // deferred lighting and does not call RestoreItems.
    if (!quad_ || !BindGBuffer()) return false;
    const DeviceEvent event(u"GBuffer");
    ExtractItems(view.scene);
    SetOpaqueStates();
    // Without surfaces, Render skips the quad and nothing reads the colors, so only depth and
    // stencil are cleared.
    gBuffer_->SetClearFlags(kDepthAndStencil | (surfaces_.empty() ? 0u : device::ClearColor));
    gBuffer_->ForceClear();
    // The view's clears are split over two passes. Its color clear is left out here, as it would
    // fill the G-buffer, and Render leaves out depth and stencil, as that would erase the depth
    // drawn below.
    RunCommands(view, device::ClearColor);

    RenderMethodEffect &method = RenderMethodEffect::Instance();
    const RenderMethodEffect::Batch batch;
    ForEachDrawItem(surfaces_, [&](const DrawItem &item) {
        method.DrawContextWith(*item.context, item.instances, item.context->GetEffectTechnique(), stencil_);
    });
    return true;
}

void SceneLightPrepassPipeline::RestoreItems(SceneContext &scene) {
    for (std::vector<DrawItem> *taken : {&backdrop_, &surfaces_}) {
        scene.RestoreItems(*taken);
        // ExtractItems appends to these lists, so items left here would be drawn again with the
        // next view.
        taken->clear();
    }
}

// --- The light pass

void SceneLightPrepassPipeline::SetBackgroundColor(const math3d::Color32 *color) {
    background_ = color ? std::optional(*color) : std::nullopt;
    // The shader always gets a color, 0xff000000 if there is none. Render still passes null to the
    // target in that case, so background_ keeps the difference.
    material_->GetParamTable()->SetVector4("BKColor", math3d::ToChannels(background_.value_or(0xff000000)).data());
}

void SceneLightPrepassPipeline::Render(const StepView &view) {
    RestoreColorMask();
    const math3d::Color32 *color = background_ ? &*background_ : nullptr;
    if (!PostProcessPipeline::Instance().BindRedirectForced(color, view.IsPart())) return;
    RunCommands(view, kDepthAndStencil);
    for (const DrawItem &item : backdrop_) item.context->Commit(item.instances);
    // The quad goes over the backdrop. It needs the camera to derive positions from depth, and
    // without surfaces it would read G-buffer colors that were not cleared for this view.
    if (!surfaces_.empty() && view.scene.GetCamera()) DrawQuad(view.scene);
}

void SceneLightPrepassPipeline::DrawQuad(SceneContext &scene) {
    IParamTable &values = *material_->GetParamTable();
    SetDeferredParams(values, scene);
    for (uint32_t index = 0; const char *name : kTextureNames) values.SetTexture(name, gBuffer_->GetTexture(index++));
    // Reads the viewport that is set on the device now, so the target must be bound and the view's
    // commands must have run.
    FitToViewport(*quad_, gBuffer_->GetSize());
    quad_->Draw(*material_);
    for (const char *name : kTextureNames) values.SetTexture(name, nullptr); // or they would outlive the G-buffer
}

} // namespace kivo::render
