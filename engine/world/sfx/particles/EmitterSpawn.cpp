// Spawning of an emitter's particles.

#include "engine/detour/ISceneDetour.h"
#include "engine/world/anim/Animator.h"
#include "engine/world/anim/Rig.h"
#include "engine/world/model/ModelSkeletal.h"
#include "engine/world/scene/IScene.h"
#include "engine/world/sfx/SfxGroup.h"
#include "engine/world/sfx/data/EmitterData.h"
#include "engine/world/sfx/particles/Emitter.h"

#include <cmath>

namespace kivo::world {

using math3d::Vector3;

namespace {

// Height of the scene's first navigation mesh at this position.
std::optional<float> FindGroundHeight(IScene *scene, float x, float z) {
    const detour::ISceneDetour *navigation = scene ? scene->GetDetourScene(false) : nullptr;
    float height;
    return navigation && navigation->GetFirstMeshHeight(x, z, height) ? std::optional(height) : std::nullopt;
}

} // namespace

void Emitter::Spawn(uint32_t count, float step) {
    const auto &record = GetRecord<EmitterData>();
    utils::Random &random = root_->GetRandom();
    const Transform placement = GetPlacement();
    // The node's scale does not change the speed, but a mirrored node mirrors the direction.
    const Vector3 signs = {std::copysign(1.f, placement.scale.x), std::copysign(1.f, placement.scale.y),
                           std::copysign(1.f, placement.scale.z)};
    const Vector3 inherited = GetInheritedVelocity(placement);
    const float radius = shape_.GetRadius(LifeFraction());
    ModelSkeletal *model = record.emissionType == EmissionShape::Bones ? FindBones() : nullptr;

    const auto draw = [&](uint32_t slot) -> SpawnPoint {
        if (record.emissionType != EmissionShape::Bones) {
            const auto [position, velocity] = SampleOrReuse(radius, inherited, slot);
            return {placement.TransformPoint(position), Rotated(Scaled(velocity, signs), placement.rotation)};
        }
        if (!model) return {placement.position, shape_.Sample(radius, random).velocity};
        const Vector3 onBone = GetReferencePlacement().InverseTransformPoint(SampleBonePosition(*model));
        const Vector3 direction = RandomDirection(random) + inherited;
        const float distance = random.NextFloat(0, radius);
        const float speed = random.NextFloat(record.minSpriteVelocity, record.maxSpriteVelocity);
        return {onBone + direction * distance, direction * speed};
    };

    particles_.Reserve(count);
    for (uint32_t born = 1; born <= count; ++born) {
        const uint32_t i = particles_.Add();
        auto [position, velocity] = draw(particles_.slot[i]);
        position += emitterSpeed_ * (step * float(born) / float(count));
        if (record.emitAtGround && space_ == EmitterSpace::World)
            position.y = FindGroundHeight(GetScene(), position.x, position.z).value_or(position.y);
        particles_.position[i] = position;
        particles_.velocity[i] = velocity;
        particles_.scale[i] = placement.scale;
        particles_.life[i] = random.NextFloat(record.minSpriteLifespan, record.maxSpriteLifespan);
        particles_.age[i] = 0;
        particles_.look[i] = {};
        InitParticle(i);
    }
}

Transform Emitter::GetPlacement() const {
    if (space_ == EmitterSpace::Local || !GetSpaceNode()) return {};
    Transform placement = GetSpaceNode()->GetWorldTransform();
    if (space_ != EmitterSpace::World) placement.CombineInverse(GetReferencePlacement());
    return placement;
}

Vector3 Emitter::GetInheritedVelocity(const Transform &placement) const {
    const auto &record = GetRecord<EmitterData>();
    if (!record.isDerive) return {};
    const Vector3 velocity = HasMissedTime() ? root_->GetTravelVelocity() : root_->GetVelocity();
    if (record.deriveValue <= math3d::kTolerance) return velocity;
    return Unscaled(InverseRotated(velocity, placement.rotation), placement.scale) * record.deriveValue;
}

// --- Anchors

SpawnPoint Emitter::SampleOrReuse(float radius, const Vector3 &inherited, uint32_t slot) {
    const auto wanted = size_t(std::max(GetRecord<EmitterData>().anchorSum, 0));
    utils::Random &random = root_->GetRandom();
    if (wanted > 0 && anchors_.size() == wanted) return anchors_[random.NextInt(0, 1'000'000) % wanted].point;

    SpawnPoint point = shape_.Sample(radius, random);
    point.velocity += inherited;
    if (wanted > 0) {
        anchorOfSlot_.resize(particles_.slot.size());
        anchorOfSlot_[slot] = uint32_t(anchors_.size());
        anchors_.push_back({point, slot});
    }
    return point;
}

void Emitter::DropAnchor(uint32_t slot) {
    const uint32_t index = slot < anchorOfSlot_.size() ? anchorOfSlot_[slot] : UINT32_MAX;
    if (index >= anchors_.size() || anchors_[index].slot != slot) return;
    anchors_[index] = anchors_.back();
    anchorOfSlot_[anchors_[index].slot] = index;
    anchors_.pop_back();
}

// --- Bones

// The model above the effect, if any of its bones has a parent.
ModelSkeletal *Emitter::FindBones() const {
    ModelSkeletal *model = ModelSkeletal::Of(GetParentModel());
    if (!model) return nullptr;
    const Rig &rig = model->GetAnimPlayer().GetRig();
    return rig.GetLinks().size() > rig.GetRootBones().size() ? model : nullptr;
}

// A world-space position between a bone and its parent, or at one of them.
Vector3 Emitter::SampleBonePosition(ModelSkeletal &model) {
    const auto &record = GetRecord<EmitterData>();
    utils::Random &random = root_->GetRandom();
    const std::span<const BoneLink> links = model.GetAnimPlayer().GetRig().GetLinks();
    const auto hasParent = [&](uint32_t bone) { return bone < links.size() && links[bone].parent != kNoBone; };

    uint32_t bone;
    if (record.bindBones.empty()) {
        // Give up at some point: the random numbers may repeat a cycle of root bones.
        int tries = 1000;
        do bone = random.NextInt(0, uint32_t(links.size()));
        while (!hasParent(bone) && --tries > 0);
    } else {
        bone = record.bindBones[random.NextInt(0, uint32_t(record.bindBones.size()))];
    }
    math3d::Matrix own, parent;
    if (!hasParent(bone) || !model.GetBoneMatrix(bone, own, BoundsSpace::World) ||
        !model.GetBoneMatrix(links[bone].parent, parent, BoundsSpace::World))
        return model.GetSpaceNode()->GetWorldPosition();
    const float share = record.bindBonesHead ? float(random.NextInt(0, 2)) : random.NextFloat(0, 1);
    return own.GetRow(3) + (parent.GetRow(3) - own.GetRow(3)) * share;
}

} // namespace kivo::world
