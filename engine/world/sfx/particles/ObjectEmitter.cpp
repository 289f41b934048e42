/*
 * Shows an object of the scene for each particle. InitSlots must come first, as it makes the slots
 * that Fill gives hidden objects to. Shape sets the rotation, spin and size of a new particle, and
 * Place moves its object and shows it every frame. When a particle dies or all are cleared, its
 * object is hidden but stays in its slot.
 */
#include "engine/world/sfx/particles/ObjectEmitter.h"

#include "engine/math3d/Angles.h"
#include "engine/world/sfx/SfxGroup.h"
#include "engine/world/sfx/data/EmitterData.h"
#include "engine/world/sfx/models/SfxModels.h"

namespace kivo::world {

using math3d::Matrix3;
using math3d::Vector3;

// --- The slots

void ObjectEmitter::InitSlots(const Birth &birth, float radius) {
    birth_ = birth;
    slots_ = std::make_unique<Slot[]>(size_t(GetParticleMaxCount()));
    EstimateBounds(radius * birth.maxSize);
}

bool ObjectEmitter::Fill(uint32_t slot, IVisibleObject *object) {
    if (!AddHidden(*this, object)) return false;
    ISpaceNode &node = *object->GetSpaceNode();
    // Place works out the whole transform itself, so the node must not inherit a placement as
    // well.
    node.SetInheritFlags(node.GetInheritFlags() & ~(Inherit::kPlacement | Inherit::kAnimation));
    slots_[slot].object.Watch(object);
    return true;
}

void ObjectEmitter::OnShown(bool visible) {
    for (uint32_t i = 0; i < particles_.count; ++i) Show(GetObject(particles_.slot[i]), visible && IsPlaying());
}

// --- Dead particles

void ObjectEmitter::Retire(IVisibleObject &object) { Show(&object, false); }

void ObjectEmitter::OnParticleDead(uint32_t index) {
    // The slot only watches its object, which may be gone by now.
    if (IVisibleObject *object = GetObject(particles_.slot[index])) Retire(*object);
}

void ObjectEmitter::ClearParticles() {
    // Must run before the base class clears the particles, since it needs their count and slots.
    for (uint32_t i = 0; i < particles_.count; ++i) OnParticleDead(i);
    Emitter::ClearParticles();
}

// --- New particles

void ObjectEmitter::Shape(uint32_t index, const Transform *pattern) {
    const auto &record = GetRecord<EmitterData>();
    utils::Random &random = root_->GetRandom();
    const float halfTurn = record.randomOrigRotate ? math3d::kPi : 0;
    ParticleLook &look = particles_.look[index];
    look.rotation =
        random.NextFloat(-record.origRotationRandom, record.origRotationRandom + halfTurn) + record.origRotation;
    // The record's spin is the angle for a whole life: 6 over a life of 2 s becomes 3 a second.
    // Life and velocity must be set before this. The random numbers come from the group, so
    // changing the order of the draws changes everything after them.
    look.spin = (random.NextFloat(-record.spinRandom, record.spinRandom) + record.spin) / particles_.life[index];

    Matrix3 &orientation = slots_[particles_.slot[index]].orientation;
    if (record.alongMoveDir)
        orientation.MakeDirectionRoll(particles_.velocity[index], look.rotation);
    else
        orientation = RandomOrientation(look.rotation, pattern);

    Vector3 &scale = particles_.scale[index];
    scale *= random.NextFloat(birth_.minSize, birth_.maxSize);
    // Gives the object the pattern's scale, with the emitter's own world scale taken out.
    if (pattern) scale = Unscaled(Scaled(scale, pattern->scale), GetSpaceNode()->GetWorldScale());
}

Matrix3 ObjectEmitter::RandomOrientation(float rotation, const Transform *pattern) const {
    Matrix3 orientation;
    orientation.MakeAxisAngle(birth_.spinAxis, rotation);
    if (GetRecord<EmitterData>().randomOrigRotate) {
        Matrix3 tumble;
        // The same angle is used twice, first about the spin axis and then about a random one.
        tumble.MakeAxisAngle(RandomDirection(root_->GetRandom()), rotation);
        orientation.PostMultiply(tumble);
    } else if (pattern) {
        orientation.PostMultiply(pattern->rotation);
        // The transpose of a rotation is its inverse, so this takes the emitter's world rotation
        // out again.
        orientation.PostMultiply(Transposed(GetSpaceNode()->GetWorldRotation()));
    } else if (rotation == 0 && birth_.takesEmitterRotation) {
        // At an angle of 0 the matrix is still the identity, so replacing it loses nothing.
        orientation = GetEmissionShape().GetFrame();
    }
    if (birth_.takesEmitterRotation) orientation.PostMultiply(GetPlacement().rotation);
    return orientation;
}

// --- Every frame

void ObjectEmitter::Place(uint32_t index) {
    // Bound by reference, so a new orientation stays in the slot. Without spin, the one from Shape
    // remains in use.
    auto &[object, orientation] = slots_[particles_.slot[index]];
    if (!object) return;
    if (const ParticleLook &look = particles_.look[index]; look.spin != 0) {
        const float angle = particles_.age[index] * look.spin;
        if (!GetRecord<EmitterData>().alongMoveDir)
            orientation.MakeAxisAngle(birth_.spinAxis, angle);
        else if (!particles_.velocity[index].IsZero())
            orientation.MakeDirectionRoll(particles_.velocity[index], look.rotation + angle);
    }
    Transform placement;
    placement.Set(GetDrawnPositions()[index], orientation, GetDrawnScales()[index]);
    placement.Combine(GetReferencePlacement());
    object->GetSpaceNode()->SetLocalTransform(placement);
    // Comes after the transform, so that a new object does not appear in an old place first.
    Show(object.Get(), IsPlaying());
}

} // namespace kivo::world
