/*
 * Draws the layers of a scene context in a fixed order and runs extended techniques at set points
 * between them. StepQueue calls RenderDepends before the view's target is bound, then Render;
 * RenderAfterPostProcess follows directly if no post-process stages have run, and RenderLabels
 * comes after that. The class keeps no state, so everything comes from the StepView. Each method
 * makes the view's scene the active one for as long as it draws.
 */
#include "engine/render/pipeline/SceneForwardPipeline.h"

#include "engine/render/Renderer.h"
#include "engine/render/extended/ExtTechniqueRegistry.h"
#include "engine/render/extended/PlanarMirrorList.h"
#include "engine/render/font/TextItem.h"
#include "engine/render/pipeline/RenderMethodEffect.h"
#include "engine/render/pipeline/SceneContext.h"
#include "engine/render/postprocess/VFTechnique.h"
#include "engine/render/postprocess/VolumetricFogStep.h"
#include "engine/render/shadow/ShadowMapMgr.h"
#include "engine/render/target/RenderCommand.h"

namespace kivo::render {

static void RenderExtended(ext::Kind kind, SceneContext &scene) {
    // A technique that has not been initialized is skipped, so this costs such a kind only a
    // lookup.
    if (ExtTechnique *technique = ExtTechniqueRegistry::Instance().FindInitialized(kind)) technique->Render(scene);
}

// This technique is only requested by fog volumes, so initialize it here.
static void RenderVolumeFog(SceneContext &scene) {
    if (ExtTechnique *fog = ExtTechniqueRegistry::Instance().GetExtTechnique(ext::VolumeFog, CapsCheck::None))
        fog->Render(scene);
}

void SceneForwardPipeline::RenderDepends(const StepView &view) const {
    const bool isShown = view.IsBackBuffer();
    if (!view.isMainView && !view.scene.GetEnvironment()) return; // a canvas
    const RenderMethodEffect::SceneScope active(&view.scene);
    const DeviceEvent event(u"RenderDepends");
    // First, because water and mirrors show shadows, too.
    ShadowMapMgr::Instance().RenderShadowMaps(isShown ? nullptr : &view.scene);
    RenderExtended(ext::AdvancedWater, view.scene);
    if (isShown) ZRenderStep::Instance().Render(view.scene);
    if (view.isMainView) VolumetricFogStep::Instance().Render(view);
    PlanarMirrorList::Instance().RenderAll();
}

void SceneForwardPipeline::Render(const StepView &view) const {
    SceneContext &scene = view.scene;
    const bool isShown = view.IsBackBuffer();
    const RenderMethodEffect::SceneScope active(&scene);
    const DeviceEvent event(u"Scene");
    // With deferred lighting, StepQueue passes these commands without their clears, so the
    // surfaces that are already lit and their depth survive.
    if (view.commands) view.commands->Execute();
    scene.SortStages();

    RenderStages(scene, layer::Background - 8, layer::AlphaTest + 7);
    // The place matters: the copy holds the layers up to the alpha-tested band, but no x-ray, sky
    // or transparent items.
    if (view.isMainView && Renderer::Instance().IsCaptureScreenOpaqueMap()) Renderer::Instance().CopyBackBuffer();
    RenderExtended(ext::XRay, scene);
    RenderStages(scene, layer::Sky - 8, layer::Sky + 7);
    RenderExtended(ext::Outline, scene);
    if (isShown) RenderExtended(ext::ShadowOnPlane, scene);
    // The transparent band is split after its base layer. ShadowOnPlaneShader covers what is drawn
    // up to layer::Transparent, and items from the next layer on go over it.
    RenderStages(scene, layer::Transparent - 8, layer::Transparent);
    RenderExtended(ext::ShadowOnPlaneShader, scene);
    RenderStages(scene, layer::Transparent + 1, layer::LateTransparent + 7);
    RenderExtended(ext::Emphasize, scene);
    if (isShown && scene.HasVolumeFog()) RenderVolumeFog(scene);
    RenderStages(scene, layer::TopMost - 8, layer::Scene2D + 7);
    if (view.isMainView) RenderExtended(ext::Reflect, scene);
}

void SceneForwardPipeline::RenderAfterPostProcess(const StepView &view) const {
    const RenderMethodEffect::SceneScope active(&view.scene);
    const DeviceEvent event(u"PostPostProcess");
    if (view.commands) view.commands->WithoutClear(~0u).Execute(); // post-processing has used the whole window
    RenderStages(view.scene, layer::AfterPostProcess - 8, layer::AfterPostProcess + 7);
    // These techniques have already run in Render. This second call is for their items that are
    // not marked as visible with the scene.
    for (ext::Kind kind : {ext::Outline, ext::ShadowOnPlaneShader, ext::Emphasize})
        if (ExtTechnique *technique = ExtTechniqueRegistry::Instance().FindInitialized(kind))
            technique->RenderAfterPostProcess(view.scene);
}

void SceneForwardPipeline::RenderLabels(const StepView &view) const {
    // Returns before the commands run, so that a view without labels leaves the viewport as it is.
    if (view.scene.GetStage(TextItem::kLabelLayer).empty()) return;
    const RenderMethodEffect::SceneScope active(&view.scene);
    const DeviceEvent event(u"Labels");
    if (view.commands) view.commands->WithoutClear(~0u).Execute();
    RenderStages(view.scene, TextItem::kLabelLayer, TextItem::kLabelLayer);
}

} // namespace kivo::render
