#include "engine/world/model/ModelSkeletal.h"

#include "engine/collision/IColSystem.h"
#include "engine/game/IGame.h"
#include "engine/utils/profiling/PerfScope.h"
#include "engine/world/WorldState.h"
#include "engine/world/anim/Animator.h"
#include "engine/world/decal/IDecalObject.h"
#include "engine/world/mesh/MeshSkeletalData.h"
#include "engine/world/model/IAnimListener.h"
#include "engine/world/model/MeshSkelSegment.h"
#include "engine/world/space/GraphOperation.h"
#include "engine/world/space/SpaceNode.h"

namespace kivo::world {

using common::LogError;
using math3d::Matrix;

namespace {

constexpr uint32_t kKeepsPosition = 8, kBoneChildFlags = 0x78;
constexpr float kAutoAnimBlendTime = 200;

std::string_view GetGisName(const MeshSkeletalData &data) {
    const std::vector<SkelAnimsDataPtr> &files = data.GetAnimEntries().sets.files;
    return files.empty() ? "" : files[0]->GetName().View();
}

} // namespace

ModelSkeletal::ModelSkeletal(const ModelOptions &options)
    : Model(options), animator_(new Animator, python::ObjectDeleter()), updatesNormals_(g_worldSettings.updateNormals) {
    animator_->onTreeChange = [this] {
        RefreshPose(); // otherwise a hidden character would keep the pose in which it was last visible
        if (!animator_->IsPoseOfTree()) StopAnimation();
    };
}
// Scripts may keep the animator alive.
ModelSkeletal::~ModelSkeletal() { animator_->onTreeChange = nullptr; }

void ModelSkeletal::ReleaseResources() {
    ClearAllTriggers();
    seq_ = nullptr;
    rootTrack_.reset();
    animator_->Clear();
    if (game::IGame *game = common::g_interfaces.game) game->RemoveEvents(static_cast<IModel *>(this));
    Model::ReleaseResources();
}

// --- The skeleton

MeshSkelSegment &ModelSkeletal::GetSkelSegment(uint32_t mesh) const {
    return static_cast<MeshSkelSegment &>(*GetSegment(mesh));
}

MeshSkeletalData &ModelSkeletal::GetSkelData(uint32_t mesh) const {
    return static_cast<MeshSkeletalData &>(GetSegment(mesh)->GetMeshData());
}

std::unique_ptr<MeshSegment> ModelSkeletal::CreateSegment(MeshData &data) {
    return std::make_unique<MeshSkelSegment>(data, *animator_);
}

bool ModelSkeletal::CanAddMesh(const MeshData &data) {
    if (!data.IsSkeletal() || GetMeshCount() == 0) return false;
    if (GetGisName(static_cast<const MeshSkeletalData &>(data)) == GetGisName(GetSkelData(0))) return true;
    LogError("%s and %s have different skeletal animation file", GetResName().c_str(), data.GetName().c_str());
    return false;
}

bool ModelSkeletal::AddMeshData(MeshData &data) {
    if (!data.IsSkeletal()) return false;
    if (GetMeshCount() > 0) {
        Skeleton merged = animator_->GetRig().GetSkeleton();
        if (!Rig::Merge(merged, data.GetMeshFile().skeleton)) {
            LogError("Max bone count exceed when adding %s", data.GetName().c_str());
            return false;
        }
    }
    return Model::AddMeshData(data);
}

// Bones are never removed, so that attached objects keep their bones when a mesh is removed.
void ModelSkeletal::OnMeshesChanged() {
    if (animator_->GetBoneCount() == 0) animator_->SetRig(GetSkelData(0).GetRig());
    if (GetMeshCount() > 1) {
        Skeleton merged = animator_->GetRig().GetSkeleton();
        for (uint32_t mesh = 0; mesh < GetMeshCount(); ++mesh) Rig::Merge(merged, GetSkelData(mesh).GetSkeleton());
        if (merged.GetBoneCount() != animator_->GetBoneCount())
            animator_->SetRig(std::make_shared<Rig>(std::move(merged), animator_->GetRig().GetSets()));
    }
    const Rig &rig = animator_->GetRig();
    for (uint32_t mesh = 0; mesh < GetMeshCount(); ++mesh) {
        GetSkelSegment(mesh).BindSkeleton(rig);
        for (const auto &[hash, params] : GetSkelData(mesh).GetAnimEntries().jiggleBones)
            animator_->SetDynamicBone(rig.FindBoneByHash(hash), params);
    }
    for (const int32_t bone : GetSkelData(0).GetCutBones()) animator_->SetBoneDisconnected(uint32_t(bone), true);
    isDirty_ = true;
    OnPoseChanged();
}

// --- Node and scene

void ModelSkeletal::OnAttach(ISpaceNode &node) {
    Model::OnAttach(node);
    OnPoseChanged();
}

void ModelSkeletal::OnSceneMoved(const math3d::Vector3 &offset) { animator_->MoveWithScene(offset); }

// The node may outlive the animation that owns the track's keys.
void ModelSkeletal::OnDetach(ISpaceNode &node) {
    StopRootTrack();
    Model::OnDetach(node);
}

void ModelSkeletal::OnEnterScene(IScene &scene) {
    Model::OnEnterScene(scene);
    if (IsAttachedToObject() && IsOnRootTrack()) PlayRootTrack(); // an attached character ends its last motion at once
    const Rig &rig = animator_->GetRig();
    if (!g_worldSettings.autoAnim || rig.GetSetCount() == 0 || (GetSpaceNode()->GetFlag() & NodeFlag::kNoAutoAnim))
        return;
    const AnimIndex first = rig.GetSet(0).GetAgsFile().initAnim;
    if (first != kNoAnim && GetMover() == Mover::Clip) PlayAnimation(first, {{kAutoAnimBlendTime}});
}

// --- Every frame. Hot path

void ModelSkeletal::StepAnimator(bool withPose) {
    {
        const utils::PerfScope<"BoneUpdate"> scope;
        animator_->Update(withPose, GetSpaceNode()->GetWorldMatrix());
    }
    for (IAnimListener *listener : animListeners_) listener->OnAnimStep(*animator_);
}

void ModelSkeletal::Update() {
    if (!GetSpaceNode()) return;
    SetTimeScale(playRate_ * speedRequests_.Take());
    const auto isDue = [&] {
        return updateFrequency_ == 1 ||
               (int64_t(common::g_interfaces.game->GetFrameCount()) + GetSerial()) % updateFrequency_ == 0;
    };
    const bool evaluates = std::exchange(isDirty_, false) || (TakePoseRequest() && animator_->IsAnimating() && isDue());
    StepAnimator(evaluates);
    StepTriggers();
    Model::Update();
    StepSequence();
    if (evaluates) OnPoseChanged();
    // With a physics thread, the bones were placed before the object that carries this one has moved. So place them
    // again.
    if (IsPhysicsEnable() && common::g_interfaces.collision->IsPhysicsThreadEnabled())
        GetPhysicsListener()->SyncToModel();
}

void ModelSkeletal::UpdateBone() {
    if (!GetSpaceNode()) return;
    StepAnimator(true);
    OnPoseChanged();
}

void ModelSkeletal::OnShown(bool isVisible) {
    Model::OnShown(isVisible);
    if (isVisible) RefreshPose();
}

void ModelSkeletal::RefreshPose() {
    if (animator_->RefreshPose()) OnPoseChanged();
}

void ModelSkeletal::OnPoseChanged() {
    if (!GetSpaceNode() || GetMeshCount() == 0) return;
    GetSpaceNode()->SetBounding(TransformByBoundingBone(GetLocalBox()), BoundsSpace::Local);
    UpdateShadowRound();
    PlaceAttachedObjects();
    SyncCoarsePose();
}

void ModelSkeletal::CopyPose(const ModelSkeletal &other) {
    animator_->RetargetPose(*other.animator_);
    OnPoseChanged();
}

// The shadow is as wide as the skeleton, and below the center of the model's box.
void ModelSkeletal::UpdateShadowRound() {
    const IDecalObject *shadow = GetShadowRound();
    if (!shadow) return;
    math3d::Vector3 center, half;
    animator_->GetBounds(center, half);
    center = GetSpaceNode()->GetBounding(BoundsSpace::Local).GetCenter();
    ISpaceNode &node = *shadow->GetSpaceNode();
    node.SetScale({half.x + half.z, half.y, half.x + half.z});
    node.SetPosition({center.x, node.GetPosition().y, center.z});
}

AABB ModelSkeletal::TransformByBoundingBone(AABB box) const {
    const Rig &rig = animator_->GetRig();
    if (rig.GetBoneCount() == 0) return box;
    uint8_t bone = GetSkelSegment(0).GetModelBone(GetSkelData(0).GetBoundingBone());
    if (bone == kNoBone) bone = rig.GetRootBones()[0];
    box.Transform(Product(rig.GetSkeleton().inverseBindMatrices[bone], animator_->GetBoneMatrix(bone)));
    return box;
}

AABB ModelSkeletal::GetSubmeshBoundingRadius(uint32_t submesh, BoundsSpace space) const {
    if (submesh >= GetSubmeshCount()) {
        LogError("Invalid sub mesh index %d, model has only %d sub mesh", int(submesh), int(GetSubmeshCount()));
        return {};
    }
    AABB box = TransformByBoundingBone(Model::GetSubmeshBoundingRadius(submesh, BoundsSpace::Local));
    if (space != BoundsSpace::Local || !GetSpaceNode()) return ToSpace(box, space);
    // For characters, the local bounds of sub-meshes include the scale of the node.
    const math3d::Vector3 half = Scaled(box.half, Abs(GetSpaceNode()->GetScale()));
    return {box.GetCenter() + half, box.GetCenter() - half, half};
}

AABB ModelSkeletal::GetBoundingBox(BoundsSpace space) const {
    if (IsPhysicsEnable()) {
        AABB box = GetPhysicsListener()->GetBounds();
        if (space == BoundsSpace::World || !GetSpaceNode()) return box;
        box.min -= GetSpaceNode()->GetWorldPosition();
        box.max -= GetSpaceNode()->GetWorldPosition();
        return box;
    }
    return GetSpaceNode() ? GetSpaceNode()->GetBounding(space) : Model::GetBoundingBox(space);
}

void ModelSkeletal::RefreshSegments() {
    uint32_t mesh = 0;
    while (mesh < GetMeshCount() && GetSkelSegment(mesh).IsSkinned()) ++mesh;
    if (mesh == GetMeshCount()) return; // called several times per frame, and measuring takes time, too
    const utils::PerfScope<"CPUSkin"> scope;
    for (; mesh < GetMeshCount(); ++mesh)
        if (GetSkelSegment(mesh).Skin(updatesNormals_)) GetMeshRenderer().OnVerticesChanged();
}

bool ModelSkeletal::PrepareRender() {
    RefreshSegments();
    if (const ISpaceNode *parent = isCoarseModel_ ? GetSpaceNode()->GetParent() : nullptr)
        if (Model *whole = Model::Of(parent->GetObject())) whole->OnCoarseModelDrawn();
    return Model::PrepareRender();
}

void ModelSkeletal::Render(render::ISceneContext &context, RenderPass pass) {
    RefreshSegments();
    Model::Render(context, pass);
}

// --- Bones and sockets

bool ModelSkeletal::GetBoneMatrix(uint32_t bone, Matrix &out, BoundsSpace space, float time) {
    if (bone >= animator_->GetBoneCount()) return false;
    const auto matrixOf = [&](uint8_t one) {
        return time == -1 ? animator_->GetBoneMatrices()[one] : animator_->GetBoneMatrixAt(one, time);
    };
    out = matrixOf(uint8_t(bone));
    const ISpaceNode *node = GetSpaceNode();
    if (!node || space == BoundsSpace::Local) return true;
    const uint8_t parent = animator_->GetRig().GetLinks()[bone].parent;
    Matrix into = node->GetWorldMatrix();
    if (space == BoundsSpace::Parent && parent != kNoBone)
        (into = matrixOf(parent)).Inverse();
    else if (space == BoundsSpace::Parent)
        animator_->GetRig().GetRootBones().size() == 1 ? node->GetLocalMatrix(into) : into.SetIdentity();
    out.PostMultiply(into);
    return true;
}

void ModelSkeletal::SetBoneMatrix(uint32_t bone, const Matrix &world) {
    const ISpaceNode *node = GetSpaceNode();
    animator_->SetBoneMatrix(bone, node ? Product(world, Inverted(node->GetWorldMatrix())) : world);
    isDirty_ = true;
    OnPoseChanged();
}

Matrix ModelSkeletal::GetLocalSocketMatrix(uint32_t socket) const {
    const SocketData &data = *GetSocket(socket);
    uint32_t mesh = 0;
    while (socket >= GetSkelData(mesh).GetSockets().size()) socket -= uint32_t(GetSkelData(mesh++).GetSockets().size());
    Matrix matrix = data.matrixToBone;
    const uint8_t bone = GetSkelSegment(mesh).GetModelBone(uint8_t(data.bone));
    if (bone < animator_->GetBoneCount()) matrix.PostMultiply(animator_->GetBoneMatrices()[bone]);
    return matrix;
}

bool ModelSkeletal::GetAttachmentMatrix(Mode mode, uint16_t index, Matrix &out) {
    return mode == Mode::Bone ? GetBoneMatrix(index, out, BoundsSpace::World)
                              : Model::GetAttachmentMatrix(mode, index, out);
}

ISpaceNode *ModelSkeletal::AttachToBone(ISpaceObject *object, uint32_t bone, uint32_t bindType) {
    if (!object) {
        LogError("Model::AttachToBone failed: invalid child pointer!");
        return nullptr;
    }
    if (bone >= animator_->GetBoneCount()) {
        LogError("Model::AttachToBone failed: Invalid bone index %d", int(bone));
        return nullptr;
    }
    const GraphOperation operation;
    const uint32_t flags = bindType & ~kKeepsPosition;
    ISpaceNode *child = Carry(*object, {this, uint16_t(bone), ModelBinding::kNone, Mode::Bone},
                              (flags ? flags : Inherit::kPlacement) | kBoneChildFlags);
    if (child && !(bindType & kKeepsPosition)) child->SetPosition({});
    return child;
}

} // namespace kivo::world
