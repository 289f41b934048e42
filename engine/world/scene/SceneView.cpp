#include "engine/world/scene/SceneView.h"

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/render/IRenderer.h"
#include "engine/render/extended/IWaterTechnique.h"
#include "engine/render/target/IRenderCommand.h"
#include "engine/utils/profiling/PerfScope.h"
#include "engine/world/WorldState.h"
#include "engine/world/decal/IDecalObject.h"
#include "engine/world/objects/ICamera.h"
#include "engine/world/objects/ILight.h"
#include "engine/world/scene/CameraFrame.h"
#include "engine/world/scene/DrawCache.h"
#include "engine/world/scene/IScene.h"
#include "engine/world/sfx/ISfxBase.h"
#include "engine/world/space/SpaceNode.h"

#include <algorithm>
#include <cmath>

namespace kivo::world {

using common::g_interfaces;

namespace {

SpaceNode &NodeOf(const ISpaceObject &object) { return *SpaceNode::Of(object.GetSpaceNode()); }

// NaN would break the sorting.
float AsKey(float value) { return std::isnan(value) ? 0 : value; }

} // namespace

SceneView::SceneView(const DynamicGiMap &giMap, const PointCloudMgr &pointClouds)
    : objectLights_(giMap, pointClouds), context_(g_interfaces.renderer->CreateSceneContext()) {
    visible_.reserve(1024);
    transparent_.reserve(256);
    context_->SetEnvironment(&shownEnvironment_);
}

SceneView::~SceneView() = default;

template <class Visit>
void SceneView::ForEachUnsettled(Visit visit) {
    for (const uint32_t i : unsettled_)
        if (visible_[i].object) visit(*visible_[i].object);
}

void SceneView::UpdateCulling(BSHierarchy &hierarchy, const ICamera &camera, std::optional<float> fogDepth) {
    utils::PerfScope<"Culling"> scope;
    hits_.clear();
    visible_.clear();
    unsettled_.clear();
    clones_.clear();
    collected_.clear();
    decals_.clear();
    for (std::vector<ILight *> &lights : lights_) lights.clear();

    drawCache_ = &hierarchy.GetDrawCache();
    drawCache_->CheckMaterials();
    if (cloneRenderer_.ReleaseOldBatches()) drawCache_->DropAll();
    hierarchy.TestFrustum(camera.GetFrustum(), hits_);
    for (const SphereHandle hit : hits_) {
        const BSHierarchy::Entry &entry = hierarchy.GetEntry(hit);
        if (entry.typeId == TypeId::kModel)
            AddModel(static_cast<IModel &>(*entry.object), entry.instance, hit);
        else if (entry.typeId == TypeId::kLight)
            AddLight(static_cast<ILight &>(*entry.object));
        else
            visible_.push_back({entry.object->GetVisibleObject(), hit});
        if (entry.typeId == TypeId::kDecal) decals_.push_back(static_cast<IDecalObject *>(entry.object));
    }
    if (fogDepth) DropFoggedModels(NodeOf(camera).GetWorldMatrix(), *fogDepth);
    for (uint32_t i = 0; i < visible_.size(); ++i)
        if (!visible_[i].isSettled) unsettled_.push_back(i);
}

void SceneView::AddLight(ILight &light) {
    const int32_t usage = light.GetUsage();
    if ((usage & LightUse::kRealtime) && light.IsEnable()) lights_[kRealtime].push_back(&light);
    if (usage & LightUse::kStatic) lights_[kStatic].push_back(&light);
    if (usage & LightUse::kDeferredShadow)
        lights_[light.IsDeferedLitEnable() ? kDeferredLit : kDeferredUnlit].push_back(&light);
}

inline void SceneView::AddModel(IModel &model, int32_t instance, SphereHandle sphere) {
    if (drawCache_->GetDraw(sphere)) return visible_.push_back({&model, sphere, true, true});
    if (instance >= 0 || drawCache_->IsInstance(sphere)) return clones_.push_back({&model, instance, sphere});
    AddUnknownModel(model, sphere);
}

void SceneView::AddUnknownModel(IModel &model, SphereHandle sphere) {
    if (render::IRenderContext *draw = model.GetSettledDraw(&objectLights_.GetAll())) {
        visible_.push_back({&model, sphere, true, true});
        if (model.WatchDraw()) drawCache_->SetDraw(sphere, *draw);
    } else if (model.GetFlag() & IModel::kCollected) {
        collected_.push_back(&model);
    } else if (model.IsInstanced()) {
        clones_.push_back({&model, -1, sphere});
        if (model.WatchDraw()) cloneRenderer_.CacheInstance(model, sphere, *drawCache_);
    } else {
        visible_.push_back({&model, sphere, true});
    }
}

void SceneView::DropFoggedModels(const math3d::Matrix &cameraWorld, float depth) {
    const math3d::Vector3 eye = cameraWorld.GetRow(3), forward = cameraWorld.GetRow(2).Normalized();
    const auto isFogged = [&](const ISpaceObject &model) {
        const SpaceNode &node = NodeOf(model);
        return (node.GetFlag() & NodeFlag::kFog) &&
               forward.Dot(node.GetWorldCenter() - eye) > node.GetWorldRadius() + depth;
    };
    std::erase_if(visible_, [&](const Visible &entry) { return entry.isModel && isFogged(*entry.object); });
    std::erase_if(clones_, [&](const Clone &clone) { return clone.instance < 0 && isFogged(*clone.model); });
}

void SceneView::TurnBillboards(const CameraFrame &frame) {
    // Most games have no billboards, so avoid accessing all nodes.
    if (SpaceNode::GetBillboardCount() == 0) return;
    const auto turn = [&](const ISpaceObject &object) { frame.TurnBillboard(NodeOf(object)); };
    for (const Visible &entry : visible_)
        if (entry.object) turn(*entry.object);
    for (const Clone &clone : clones_)
        if (clone.model && clone.instance < 0) turn(*clone.model);
}

void SceneView::SortTransparent(const CameraFrame &frame, bool isOrtho) {
    const TransparentSort sort = isOrtho ? g_worldSettings.orthoCameraSort : g_worldSettings.perspectCameraSort;
    transparent_.clear();
    for (const uint32_t i : unsettled_) {
        IVisibleObject *object = visible_[i].object;
        if (!object || !object->IsTransparent()) continue;
        const float distance = sort == TransparentSort::ByDepth
                                   ? object->GetSortDistanceAlong(frame.GetPosition(), frame.GetForward())
                                   : object->GetSortDistance(frame.GetPosition());
        transparent_.push_back({-AsKey(distance), i});
    }
    std::sort(transparent_.begin(), transparent_.end());
}

void SceneView::PrepareObjects() {
    ForEachUnsettled([](IVisibleObject &object) { object.PrepareRender(); });
}

void SceneView::UpdateObjectLights(const CameraFrame &frame) {
    objectLights_.SetLights(lights_[kRealtime], frame.GetPosition());
    render::ILightUsage &realtime = context_->GetLightUsage(kRealtime);
    realtime.ClearLights();
    for (uint32_t i = 0; render::ILightBase *light = objectLights_.GetAll().GetLight(i); ++i) realtime.AddLight(light);

    const auto apply = [&](const Visible &entry) {
        if (!entry.object) return;
        if (entry.isModel)
            objectLights_.Apply(static_cast<IModel &>(*entry.object));
        else
            objectLights_.Apply(*entry.object);
    };
    if (objectLights_.ChoosesPerObject())
        std::ranges::for_each(visible_, apply);
    else // settled models already use the set of all lights
        for (const uint32_t i : unsettled_) apply(visible_[i]);
}

void SceneView::BeginScene(const SceneTarget &target, const ICamera &camera, const SceneEnvironment &environment) {
    render::IRenderer &renderer = *g_interfaces.renderer;
    environment_ = environment;
    environment_.Describe(shownEnvironment_);
    const bool hasCommands = target.viewport || target.hasBackground;
    if (hasCommands) {
        if (!commands_) commands_ = renderer.CreateRenderCommand();
        commands_->ClearCommands();
        commands_->SetOwnBackground(target.hasBackground, environment.HasChosenBackground());
        if (target.viewport) {
            commands_->SetViewport(*target.viewport);
            commands_->SetClearDepth(target.clearDepth, target.depth);
            commands_->SetClearStencil(target.clearDepth, 0); // the UI leaves values where it clips
        }
    }
    renderer.AddRenderStep(render::StepType::Default, target.id, context_.get(),
                           hasCommands ? commands_.get() : nullptr);

    context_->SetCamera(&camera.GetRenderCamera());
    context_->Reset();
    for (uint32_t set = kStatic; set < kLightSetCount; ++set) {
        render::ILightUsage &usage = context_->GetLightUsage(set);
        usage.ClearLights();
        for (const ILight *light : lights_[set]) usage.AddLight(&light->GetRenderLight());
    }
}

void SceneView::RenderOpaque() {
    const bool showsBatches = g_interfaces.renderer->GetDebugMode() == render::DebugMode::Batching;
    drawCache_->CheckMaterials();
    constexpr size_t kLookAhead = 8;
    for (size_t i = 0; i < visible_.size(); ++i) {
        // The draws are scattered in memory.
        if (i + kLookAhead < visible_.size())
            if (const render::IRenderContext *soon = drawCache_->GetDraw(visible_[i + kLookAhead].sphere))
                __builtin_prefetch(soon, 1);
        const Visible &entry = visible_[i];
        if (!entry.object) continue;
        if (entry.isModel && showsBatches) static_cast<IModel *>(entry.object)->SetMacro("KIVO_DEBUG_BATCH", "0");
        // The model may not be settled any more.
        if (render::IRenderContext *draw = entry.isSettled ? drawCache_->GetDraw(entry.sphere) : nullptr)
            context_->AddRenderContext(*draw);
        else
            entry.object->Render(*context_, RenderPass::Opaque);
    }
}

void SceneView::RenderModelExtras() {
    for (const uint32_t i : unsettled_)
        if (visible_[i].object && visible_[i].isModel) visible_[i].object->RenderExtra(*context_);
}

void SceneView::StepEmitters() {
    for (const Ranked &entry : transparent_)
        if (IVisibleObject *object = visible_[entry.index].object; object && object->GetTypeId() == TypeId::kSfx)
            emitterSteps_.Add(static_cast<ISfxBase &>(*object));
    emitterSteps_.Run();
}

void SceneView::RenderTransparent() {
    StepEmitters();
    mergedEffects_.Open();
    for (const Ranked &entry : transparent_)
        if (IVisibleObject *object = visible_[entry.index].object) object->Render(*context_, RenderPass::Transparent);
    mergedEffects_.Render(*context_);
}

void SceneView::RenderWater() {
    if (context_->GetExtItemCount(render::ext::AdvancedWater) == 0) return;
    auto *water = dynamic_cast<render::IWaterTechnique *>(
        g_interfaces.renderer->GetExtTechnique(render::ext::AdvancedWater, render::CapsCheck::Refuse));
    if (!water) return;
    for (render::ISceneContext *side : {water->GetReflectionContext(*context_), water->GetRefractionContext(*context_)})
        if (side) RenderInto(*side);
}

void SceneView::RenderInto(render::ISceneContext &side) {
    const auto draw = [&](const Visible &entry, RenderPass pass) {
        if (entry.object && (entry.isModel || entry.object->GetTypeId() == TypeId::kSfx))
            entry.object->Render(side, pass);
    };
    side.SetEnvironment(context_->GetEnvironment());
    side.Reset();
    for (const Visible &entry : visible_) draw(entry, RenderPass::Opaque);
    cloneRenderer_.RenderAgain(clones_, side, objectLights_);
    mergedEffects_.BeginRepeat();
    for (const Ranked &entry : transparent_) draw(visible_[entry.index], RenderPass::Transparent);
    mergedEffects_.Repeat(side);
}

void SceneView::RenderCollected() {
    const render::CollectMode mode = context_->GetCollectMode();
    context_->SetCollectMode(render::CollectMode::List);
    for (IModel *const &model : collected_) {
        if (model) model->PrepareRender();
        if (model) objectLights_.Apply(*model);
        if (model) model->Render(*context_, RenderPass::Opaque);
    }
    for (IModel *model : collected_)
        if (model) model->Render(*context_, RenderPass::Transparent);
    context_->SetCollectMode(mode);
}

void SceneView::Remove(ISpaceObject &object, bool isRendering) {
    const uint32_t typeId = object.GetTypeId();
    if (typeId == TypeId::kCamera && context_->GetCamera() == &static_cast<ICamera &>(object).GetRenderCamera()) {
        context_->SetCamera(nullptr);
        context_->Reset();
    }
    if (typeId == TypeId::kLight) {
        auto *light = static_cast<ILight *>(&object);
        objectLights_.RemoveLight(*light);
        for (uint32_t set = 0; set < kLightSetCount; ++set) {
            context_->GetLightUsage(set).RemoveLight(&light->GetRenderLight());
            std::erase(lights_[set], light);
        }
    }
    if (!isRendering) return;
    for (Visible &entry : visible_)
        if (entry.object == &object) entry.object = nullptr;
    for (Clone &clone : clones_)
        if (clone.model == &object) clone.model = nullptr;
    std::ranges::replace(collected_, AsModel(&object), nullptr);
}

} // namespace kivo::world
