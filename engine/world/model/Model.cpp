#include "engine/world/model/Model.h"

#include "engine/world/model/BoneLinks.h"
#include "engine/world/model/MeshSegment.h"
#include "engine/world/model/ModelCollision.h"
#include "engine/world/model/ModelExtras.h"
#include "engine/world/model/ModelFactory.h"
#include "engine/world/model/ModelLod.h"
#include "engine/world/model/ModelStates.h"
#include "engine/world/scene/Scene.h"
#include "engine/world/space/SpaceNode.h"

namespace kivo::world {

Model::Model(const ModelOptions &options) : options_(options) {}

Model::~Model() { renderer_.Clear(); }

Model::Extras &Model::GetExtras() {
    if (!extras_) extras_ = std::make_unique<Extras>(*this);
    return *extras_;
}

// --- Life cycle

void Model::Release() {
    if (std::exchange(isReleased_, true)) return;
    PrepareRelease();
    ReleaseResources();
    ModelFactory::Instance().Destroy(*this);
}

void Model::ReleaseResources() {
    renderer_.Clear();
    renderer_.SetLights(nullptr, nullptr);
    RemoveBoneLinks(*this);
    if (IPhysicsListener *physics = GetPhysicsListener()) {
        SetPhysicsListener(nullptr);
        physics->Release();
    }
    collision_.reset();
    lod_.reset();
    hasMotion_ = hasPhysics_ = hasBoundObjects_ = false;
    segments_.clear();
    currentMesh_ = 0;
    showsTechniques_ = hasXRay_ = false;
    extras_.reset();
}

IModel *Model::CopyModel(bool naturalChildren) {
    Model *copy = ModelFactory::Instance().CreateModel(GetMeshData(0), {naturalChildren});
    if (!copy) return nullptr;
    for (uint32_t mesh = 1; mesh < GetMeshCount(); ++mesh) copy->AddMesh(GetMeshData(mesh));
    for (uint32_t i = 0; i < copy->GetSubmeshCount(); ++i) copy->SetSubmeshVisible(i, GetSubmeshVisible(i));
    if (!renderer_.HasOwnMaterials()) return copy;
    copy->GetMaterialGroup().Change([&] {
        for (uint32_t i = 0; i < copy->GetSubmeshCount(); ++i) {
            render::IMaterial *own = GetSubMaterial(i), *other = copy->GetSubMaterial(i);
            if (!own || !other) continue;
            other->CopyFrom(*own, false);
            other->SetTransparentMode(own->GetTransparentMode());
        }
    });
    return copy;
}

common::SharedString Model::GetResName() const {
    return segments_.empty() ? common::SharedString() : GetMeshData(0)->GetName();
}

// --- Node and scene

void Model::OnAttach(ISpaceNode &node) {
    VisibleObject::OnAttach(node);
    SetNodeFlag(NodeFlag::kFog, hasFog_);
    if (!segments_.empty()) node.SetBounding(GetLocalBox(), BoundsSpace::Local);
    UpdateMirroring();
    renderer_.InvalidateStates();
    CreateSocketObjects(0);
}

void Model::OnEnterScene(IScene &scene) {
    VisibleObject::OnEnterScene(scene);
    if (lod_) lod_->EnterScene(scene);
    EnterColScene(scene);
    if (extras_) extras_->surroundings.EnterScene(scene);
    ApplySceneMacros();
}

void Model::OnLeaveScene(IScene &scene) {
    RemoveBoneLinks(*this);
    LeaveColScene(scene);
    if (extras_) extras_->surroundings.LeaveScene(scene);
    renderer_.InvalidateLights(); // they belong to the scene
    VisibleObject::OnLeaveScene(scene);
    if (lod_) lod_->End();
}

void Model::ApplySceneMacros() {
    if (const Scene *scene = Scene::Of(GetScene())) scene->ApplyMacros(*this);
}

void Model::OnMoved() {
    renderer_.InvalidatePlace();
    UpdateMirroring();
    if (lod_) lod_->OnMoved();
    if (collision_) collision_->OnMoved();
    if (extras_) extras_->surroundings.OnMoved();
}

void Model::UpdateMirroring() {
    bool isMirrored = GetSpaceNode() && SpaceNode::Of(GetSpaceNode())->IsWorldMirrored();
    if (extras_ && !extras_->instances.empty()) isMirrored = extras_->instances.front().world.IsMirrored();
    if (std::exchange(isMirrored_, isMirrored) != isMirrored) renderer_.InvalidateStates();
}

void Model::SetNodeFlag(uint32_t flag, bool on) {
    if (ISpaceNode *node = GetSpaceNode()) node->SetFlag(on ? node->GetFlag() | flag : node->GetFlag() & ~flag);
}

// --- Appearance and draw order

void Model::OnLookChanged() {
    renderer_.SetOpacity(GetOpacity());
    if (lod_) lod_->SyncCoarseVisibility();
}

void Model::SetRenderLevel(int level) {
    VisibleObject::SetRenderLevel(level);
    UpdateLevels();
}

void Model::SetPostProcessEnable(bool enable) {
    hasPostProcess_ = enable;
    UpdateLevels();
}

void Model::UpdateLevels() {
    for (RenderOrder *record : renderer_.GetRenderRecords()) {
        record->bias = uint8_t(GetRenderLevel());
        if (!hasPostProcess_)
            record->level = render::layer::AfterPostProcess;
        else if (hasXRay_) // drawn after its x-ray, which would otherwise see the model itself as an obstacle
            record->level = render::layer::Sky;
        else if (record->level == render::layer::AfterPostProcess || record->level == render::layer::Sky)
            record->level = 0;
    }
    renderer_.OnSubMeshesChanged();
}

void Model::SetAffectByCamera(bool affected) {
    VisibleObject::SetAffectByCamera(affected);
    renderer_.InvalidateStates();
}

// --- Every frame. Hot path

render::IRenderContext *Model::GetSettledDraw(const render::ILightUsage *lights) {
    if ((flags_ & kCollected) || isBatched_ || choosesLights_ || hasAmbientCube_ || showsTechniques_) return nullptr;
    if (!renderer_.IsSettled(lights)) return nullptr;
    if (!renderer_.IsFresh()) UpdateRenderer(); // only the place is outdated
    return renderer_.GetOnlyItem();
}

bool Model::WatchDraw() {
    renderer_.Watch();
    return true;
}

bool Model::IsTransparent() {
    RefreshTraits();
    return renderer_.IsTransparent();
}

bool Model::IsOpaque() { return !IsTransparent() && GetAlpha().value_or(kFullAlpha) == kFullAlpha; }

bool Model::IsInstanced() {
    RefreshTraits();
    return isBatched_;
}

bool Model::PrepareRender() {
    if (!renderer_.IsFresh()) UpdateRenderer();
    return true;
}

void Model::UpdateRenderer() {
    if (const SpaceNode *node = SpaceNode::Of(GetSpaceNode()); node && renderer_.IsFreshButForPlace()) {
        math3d::Matrix world; // GetWorldMatrix would allocate memory in the node
        node->GetWorldTransform().ToMatrix(world);
        return renderer_.Place(world);
    }
    MeshRenderer::Placement placement = {.isMirrored = isMirrored_,
                                         .isAffectedByCamera = VisibleObject::IsAffectByCamera()};
    Model::GetInstanceRecord(-1, placement.record);
    const uint32_t flags = GetSpaceNode() ? SpaceNode::Of(GetSpaceNode())->GetFlag() : 0;
    if (!(flags & NodeFlag::kReceivesDecals)) placement.stencilRef |= ModelStencil::kNoDecals;
    if (!(flags & NodeFlag::kReceivesShadow)) placement.stencilRef |= ModelStencil::kNoShadows;
    renderer_.Update(placement);
}

void Model::UpdateLights(render::ILightUsage *lights) {
    if (choosesLights_ && lights) [[unlikely]]
        return ChooseLights(*lights);
    renderer_.SetLights(lights, nullptr);
}

void Model::Render(render::ISceneContext &context, RenderPass pass) {
    if (!renderer_.IsFresh()) UpdateRenderer();
    renderer_.Draw(context, pass);
}

} // namespace kivo::world
