#include "engine/collision/ragdoll/Ragdoll.h"

#include "engine/collision/ragdoll/Joints.h"
#include "engine/common/log/LogOnce.h"
#include "engine/common/memory/Held.h"
#include "engine/world/space/Transform.h"

#include <BulletDynamics/ConstraintSolver/btGeneric6DofConstraint.h>

#include <cfloat>
#include <ranges>

namespace kivo::collision {

using world::BoundsSpace;
using world::kNoBone;

namespace {

constexpr float kMinScale = 1e-4f;

float Smallest(const Vector3 &v) { return std::min({v.x, v.y, v.z}); }

} // namespace

// --- Creation

Ragdoll::Ragdoll(world::IModel &model) : ModelPhysicsActor(model) {}
Ragdoll::~Ragdoll() = default;

Ragdoll *Ragdoll::Create(world::IModel &model, const RagdollConstructInfo &info) {
    common::Held<Ragdoll> ragdoll(new Ragdoll(model));
    for (const BodyRecord &body : info.bodies)
        if (!ragdoll->AddPart(body)) return nullptr;
    for (const ConstraintRecord &joint : info.constraints)
        if (ragdoll->AddJoint(joint)) ragdoll->jointRecords_.push_back(joint);
    ragdoll->activeSound_ = info.activeSound;
    ragdoll->bonePoses_.reserve(ragdoll->parts_.size());
    ragdoll->PlaceOnBones();
    return ragdoll.release();
}

// Skips a body if the model lacks its bone. The indices of later bodies then decrease by 1.
bool Ragdoll::AddPart(BodyRecord record) {
    int bone = kNoBone;
    Vector3 scale = {1, 1, 1};
    if (!record.boneName.empty()) {
        const world::IPhysicsBones *bones = model_.GetPhysicsBones();
        bone = bones ? bones->GetBoneIndex(record.boneName.c_str()) : -1;
        if (bone < 0) {
            common::WarnOnce(model_.GetResName().c_str() + (" has no bone " + record.boneName) + " for its ragdoll");
            return true;
        }
        bones->GetBoneMatrix(uint8_t(bone), BoundsSpace::Local).GetScale(scale);
        scale = Scaled(Abs(scale), record.scale);
    } else if (const world::ISpaceNode *node = model_.GetSpaceNode();
               node && Smallest(node->GetWorldScale()) >= kMinScale) {
        // Use only the proportions of the node's scale. Rescale applies its size, each time the ragdoll is activated.
        scale = node->GetWorldScale() / Smallest(node->GetWorldScale());
    }
    if (Smallest(record.size) >= 0) record.size = Scaled(record.size, Abs(scale));
    record.position = Scaled(record.position, scale);
    hasStaticPart_ |= record.mass == 0;
    return parts_.emplace_back(std::make_unique<RagdollPart>(*this, std::move(record), uint8_t(bone)))->Resize(1);
}

bool Ragdoll::AddJoint(const ConstraintRecord &record) {
    const auto a = size_t(record.a.body), b = size_t(record.b.body);
    if (a >= parts_.size() || b >= parts_.size() || a == b) {
        common::LogError("%s create ragdoll failed! invalid constraint!", model_.GetResName().c_str());
        return false;
    }
    std::unique_ptr<btTypedConstraint> joint =
        MakeJoint(record, *parts_[a], *parts_[b], builtScale_, model_.GetResName().c_str());
    return joint && joints_.emplace_back(std::move(joint));
}

void Ragdoll::Rescale() {
    const float scale = Smallest(model_.GetSpaceNode()->GetWorldScale());
    if (!IsWithinLimits(scale) || scale < kMinScale || std::abs(scale - builtScale_) < kMinScale) return;
    builtScale_ = scale;
    for (const auto &part : parts_) part->Resize(scale);
    joints_.clear();
    for (const ConstraintRecord &record : jointRecords_) AddJoint(record);
}

// --- Activation

Matrix Ragdoll::GetModelFrame(const RagdollPart &part) const {
    if (part.GetBone() != kNoBone) return model_.GetPhysicsBones()->GetBoneMatrix(part.GetBone(), BoundsSpace::World);
    if (const world::ISpaceNode *node = model_.GetSpaceNode()) return node->GetWorldMatrix();
    return ToWorld(btTransform::getIdentity(), {1, 1, 1});
}

bool Ragdoll::PlaceOnBones() {
    bool areAllPlaced = true;
    for (const auto &part : parts_) areAllPlaced &= part->PlaceOn(GetModelFrame(*part));
    return areAllPlaced;
}

void Ragdoll::Activate() {
    Rescale();
    if (world::IPhysicsBones *bones = model_.GetPhysicsBones()) {
        // ClearBoneMatrices may have moved them out of sight.
        if (!PlaceOnBones()) bones->ResetBones();
        std::vector<uint8_t> driven;
        for (const auto &part : parts_)
            if (part->GetBone() != kNoBone && !part->isStaticObject()) driven.push_back(part->GetBone());
        bones->AcquireBones(driven);
    }
    PlaceOnBones();
    for (const auto &part : parts_) {
        GetWorld().addRigidBody(part.get());
        part->Wake();
    }
    for (const auto &joint : joints_) GetWorld().addConstraint(joint.get(), true);
    scene_->GetActors().Add(*this);
    isStuckCheckPending_ = true;
    UpdateBounds();
}

void Ragdoll::Deactivate() {
    scene_->GetActors().Remove(*this);
    if (world::IPhysicsBones *bones = model_.GetPhysicsBones()) bones->ReleaseBones();
    for (const auto &joint : joints_) GetWorld().removeConstraint(joint.get());
    for (const auto &pin : std::exchange(pins_, {})) GetWorld().removeConstraint(pin.get());
    for (const auto &part : parts_) {
        GetWorld().removeRigidBody(part.get());
        // Otherwise the next fall would start with the velocities of this one.
        part->setLinearVelocity({0, 0, 0});
        part->setAngularVelocity({0, 0, 0});
    }
}

void Ragdoll::OnUnbind() {
    scene_->GetCommands().Remove(*this);
    recorder_.Stop();
    isRecorderQueued_ = false;
}

void Ragdoll::MoveWithScene(const Vector3 &offset) {
    ModelPhysicsActor::MoveWithScene(offset);
    const btVector3 step = ToPhysics(offset);
    for (const auto &part : parts_) part->MoveRest(step);
    for (const auto &pin : pins_) pin->getFrameOffsetA().getOrigin() += step;
    recorder_.Move(step);
}

const Ragdoll::Parts &Ragdoll::WaitForParts() const {
    GetColSystem().WaitForStep();
    return parts_;
}

void Ragdoll::ResetToBones() {
    for (const auto &part : WaitForParts())
        if (part->PlaceOn(GetModelFrame(*part))) part->Wake();
}

void Ragdoll::ClearBoneMatrices() {
    bonePoses_.clear();
    for (const auto &part : WaitForParts()) {
        if (part->isStaticObject() || part->GetBone() == kNoBone) continue;
        bonePoses_.push_back({part->GetBone(), part->GetFrame()});
        bonePoses_.back().world.SetRow(3, {FLT_MAX, FLT_MAX, FLT_MAX});
    }
    if (!bonePoses_.empty()) model_.GetPhysicsBones()->SetBones(bonePoses_);
}

// --- Physics step (hot path)

void Ragdoll::BeforeCommands() {
    hasJustExploded_ = false;
    if (std::exchange(isStuckCheckPending_, false)) CheckStucking();
}

// Ignores the first body.
void Ragdoll::UpdateBounds() {
    if (parts_.empty()) return bounds_.SetMinMax({-1, -1, -1}, {1, 1, 1});
    btVector3 low(FLT_MAX, FLT_MAX, FLT_MAX), high = -low, min, max;
    for (const auto &part : std::span(parts_).subspan(1)) {
        if (!IsWithinLimits(part->getWorldTransform().getOrigin())) {
            part->setActivationState(DISABLE_DEACTIVATION);
            continue;
        }
        part->getAabb(min, max);
        low.setMin(min);
        high.setMax(max);
    }
    bounds_ = low.x() <= high.x() ? ToWorldBox(low, high) : AABB{};
}

void Ragdoll::SyncToModel() {
    bonePoses_.clear();
    for (const auto &part : WaitForParts()) {
        if (!IsWithinLimits(part->GetShownPose())) continue;
        if (part->GetBone() != kNoBone) {
            bonePoses_.push_back({part->GetBone(), part->GetFrame()});
            continue;
        }
        // This body moves the whole model, including the bones of the bodies after it.
        if (world::ISpaceNode *node = model_.GetSpaceNode()) node->SetWorldMatrix(part->GetFrame());
        break;
    }
    if (!bonePoses_.empty()) model_.GetPhysicsBones()->SetBones(bonePoses_);
}

void Ragdoll::PostStepUpdate() {
    SyncToModel();
    // A ragdoll with a single body has no bounds, and the node keeps those of the pose.
    if (parts_.size() > 1 && !bounds_.half.IsZero()) model_.GetSpaceNode()->SetBounding(bounds_, BoundsSpace::World);
}

// --- Sounds

void Ragdoll::PlayActiveSound() {
    if (const world::ISpaceNode *node = model_.GetSpaceNode()) PlaySoundAt(activeSound_, node->GetWorldPosition());
}

void Ragdoll::ReloadSounds(const utils::XmlDoc &element) {
    const SoundNames names = SoundNames::Read(element);
    activeSound_ = names.active;
    for (size_t i = 0; i < std::min(WaitForParts().size(), names.bodies.size()); ++i)
        parts_[i]->SetSound(names.bodies[i]);
}

} // namespace kivo::collision
