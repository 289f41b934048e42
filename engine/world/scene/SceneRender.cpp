#include "engine/common/log/LogPrint.h"
#include "engine/render/IRenderer.h"
#include "engine/terrain/ITerrain.h"
#include "engine/utils/profiling/PerfScope.h"
#include "engine/world/WorldClock.h"
#include "engine/world/decal/DecalObjMgr.h"
#include "engine/world/label/SimUiObjectMgr.h"
#include "engine/world/label/TextObject.h"
#include "engine/world/model/SkyBox.h"
#include "engine/world/objects/ICamera.h"
#include "engine/world/scene/CameraFrame.h"
#include "engine/world/scene/ModelFader.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/scene/SceneBackground.h"
#include "engine/world/scene/SceneView.h"
#include "engine/world/sfx/LensFlareList.h"
#include "engine/world/shapes/PrimObject.h"
#include "engine/world/shapes/SpaceLines.h"
#include "engine/world/space/GraphOperation.h"
#include "engine/world/space/ISpaceNode.h"
#include "engine/world/vegetation/VegetationMgr.h"

namespace kivo::world {

render::ISceneContext *Scene::GetSceneContext() const { return view_ ? &view_->GetContext() : nullptr; }

// Shaders only read the shadow map of an object's first light.
bool Scene::ShowsShadowsOf(const render::ILightBase &light) const { return view_->GetObjectLights().IsFirst(light); }

void Scene::Render(const SceneTarget &target) {
    if (!GetActiveCamera() || !isRenderEnabled_ || isRendering_) return;
    GraphOperation operation;
    isRendering_ = true;
    DrawView();
    RenderView(target);
    isRendering_ = false;
}

void Scene::DrawView() {
    if (view_) common::g_interfaces.renderer->FlushQueuedDraws(view_->GetContext());
}

void Scene::RenderView(const SceneTarget &target) {
    const ICamera *camera = GetActiveCamera();
    if (!camera) return; // drawing the UI may have run scripts
    if (!view_) view_ = std::make_unique<SceneView>(*dynamicGi_, *pointClouds_);
    SceneView &view = *view_;
    lodGroup_.LookFrom(*camera);
    if (GetTerrain()) GetTerrain()->SelectLevels();
    LensFlareList::Instance().Place(*this, *camera);

    const CameraFrame frame(camera->GetSpaceNode()->GetWorldMatrix());
    const bool isOrtho = camera->IsOrtho();
    // This comes before the lists, because it hides models and makes them transparent. It uses real time, because the
    // player can look around while the game is paused.
    if (fader_) fader_->Step(groups_.GetAll(), GetRealMs());
    view.UpdateCulling(hierarchy_, *camera, look_.environment.GetFogCullingDepth());
    view.TurnBillboards(frame);
    if (auto *decals = FindManager<DecalObjMgr>(*this)) decals->BuildVertexDecals(view.GetDecals());
    view.SortTransparent(frame, isOrtho);
    view.PrepareObjects();
    view.UpdateObjectLights(frame);

    // Preparing an object may have removed the camera.
    if (!(camera = GetActiveCamera())) return;
    if (isActive_) view.GetContext().MakeCurrent();
    view.BeginScene(target, *camera, look_.environment);
    const ObjectLights &lights = view.GetObjectLights();
    if (SkyBox *sky = look_.GetSkyBox()) {
        sky->UpdateLights(&lights.GetAll());
        sky->Render(view.GetContext());
    }
    view.RenderOpaque();
    view.RenderClones();
    managers_.vegetation->Render(view.GetContext(), lights.ChoosesPerObject() ? nullptr : &lights.GetAll());
    look_.GetBackground().Render();
    view.RenderModelExtras();
    view.RenderTransparent();
    ground_.DrawDebug();
    RenderOverlays(target);
    view.RenderWater();
    RunRenderDependencies();
    view.RenderCollected();
}

void Scene::RenderOverlays(const SceneTarget &target) {
    if (auto *lines = FindManager<SpaceLinesMgr>(*this)) lines->Render();
    if (auto *primitives = FindManager<PrimObjectMgr>(*this)) primitives->DrawTopMost();
    if (auto *texts = FindManager<TextObjectMgr>(*this)) texts->Render(target.viewport);
    if (auto *panels = FindManager<SimUiObjectMgr>(*this)) panels->Render(target.viewport);
}

bool Scene::AddRenderDependency(IRenderDependency *dependency) {
    if (!dependency) common::LogError("NULL IRenderDependency pointer!");
    return dependencies_.Add(dependency);
}

bool Scene::RemoveRenderDependency(IRenderDependency *dependency) {
    if (!dependency) common::LogError("NULL IRenderDependency pointer!");
    return dependencies_.Remove(dependency);
}

void Scene::RunRenderDependencies() {
    utils::PerfScope<"Dependency"> scope;
    dependencies_.ForEach([](IRenderDependency &dependency) { dependency.Render(); });
}

} // namespace kivo::world
